#include "host/plugins/updates/signature.h"

#include <windows.h>

#include <softpub.h>
#include <wintrust.h>

#include <QDir>

namespace {

// The organisation that the signer's certificate names.
QString signerOf(HANDLE check) {
    CRYPT_PROVIDER_DATA* known = WTHelperProvDataFromStateData(check);
    CRYPT_PROVIDER_SGNR* signer = known ? WTHelperGetProvSignerFromChain(known, 0, FALSE, 0) : nullptr;
    const CRYPT_PROVIDER_CERT* certificate = signer ? WTHelperGetProvCertFromChain(signer, 0) : nullptr;
    if (!certificate) return {};
    wchar_t name[256];
    char organisation[] = szOID_ORGANIZATION_NAME;
    CertGetNameStringW(certificate->pCert, CERT_NAME_ATTR_TYPE, 0, organisation, name, std::size(name));
    return QString::fromWCharArray(name);
}

}  // namespace

bool isSignedBy(const Publisher& publisher, const QString& program) {
    const std::wstring path = QDir::toNativeSeparators(program).toStdWString();
    WINTRUST_FILE_INFO file{};
    file.cbStruct = sizeof file;
    file.pcwszFilePath = path.c_str();
    WINTRUST_DATA check{};
    check.cbStruct = sizeof check;
    check.dwUIChoice = WTD_UI_NONE;
    check.fdwRevocationChecks = WTD_REVOKE_NONE;  // that would ask the web, and refuse all while the line is down
    check.dwProvFlags = WTD_CACHE_ONLY_URL_RETRIEVAL;
    check.dwUnionChoice = WTD_CHOICE_FILE;
    check.pFile = &file;
    check.dwStateAction = WTD_STATEACTION_VERIFY;
    GUID kind = WINTRUST_ACTION_GENERIC_VERIFY_V2;
    const auto none = static_cast<HWND>(INVALID_HANDLE_VALUE);
    const bool isGood =
        WinVerifyTrust(none, &kind, &check) == ERROR_SUCCESS && signerOf(check.hWVTStateData) == publisher.name;
    check.dwStateAction = WTD_STATEACTION_CLOSE;
    WinVerifyTrust(none, &kind, &check);
    return isGood;
}
