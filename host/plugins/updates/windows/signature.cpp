#include "host/plugins/updates/signature.h"

#include <windows.h>

#include <softpub.h>
#include <wintrust.h>

#include <algorithm>
#include <memory>
#include <QDir>
#include <QSslCertificate>

namespace {

struct FreeChain {
    void operator()(const CERT_CHAIN_CONTEXT* chain) const { CertFreeCertificateChain(chain); }
};

// Whether this computer, or the publisher's authorities, vouch for a certificate that signs programs and was valid
// then.
bool isVouchedFor(const Publisher& publisher, const CERT_CONTEXT* certificate, FILETIME time) {
    char use[] = szOID_PKIX_KP_CODE_SIGNING;
    char* uses[]{use};
    CERT_CHAIN_PARA wanted{};
    wanted.cbSize = sizeof wanted;
    wanted.RequestedUsage.Usage = {1, uses};
    const CERT_CHAIN_CONTEXT* found = nullptr;
    if (!CertGetCertificateChain(nullptr, certificate, &time, certificate->hCertStore, &wanted, 0, nullptr, &found))
        return false;
    const std::unique_ptr<const CERT_CHAIN_CONTEXT, FreeChain> chain{found};
    const DWORD faults = chain->TrustStatus.dwErrorStatus;
    if (publisher.authorities.isEmpty()) return faults == CERT_TRUST_NO_ERROR;

    const CERT_SIMPLE_CHAIN& links = *chain->rgpChain[0];
    const CERT_CONTEXT* last = links.rgpElement[links.cElement - 1]->pCertContext;
    const QByteArray authority{reinterpret_cast<const char*>(last->pbCertEncoded), qsizetype(last->cbCertEncoded)};
    return (faults & ~DWORD{CERT_TRUST_IS_UNTRUSTED_ROOT}) == CERT_TRUST_NO_ERROR &&
           std::ranges::any_of(QSslCertificate::fromPath(publisher.authorities),
                               [&](const QSslCertificate& known) { return known.toDer() == authority; });
}

QString organisationIn(const CERT_CONTEXT* certificate) {
    wchar_t name[256];
    char organisation[] = szOID_ORGANIZATION_NAME;
    CertGetNameStringW(certificate, CERT_NAME_ATTR_TYPE, 0, organisation, name, std::size(name));
    return QString::fromWCharArray(name);
}

bool isBy(const Publisher& publisher, HANDLE check) {
    CRYPT_PROVIDER_DATA* known = WTHelperProvDataFromStateData(check);
    CRYPT_PROVIDER_SGNR* signer = known ? WTHelperGetProvSignerFromChain(known, 0, FALSE, 0) : nullptr;
    const CRYPT_PROVIDER_CERT* own = signer ? WTHelperGetProvCertFromChain(signer, 0) : nullptr;
    return own && organisationIn(own->pCert) == publisher.name &&
           isVouchedFor(publisher, own->pCert, signer->sftVerifyAsOf);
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
    check.fdwRevocationChecks = WTD_REVOKE_NONE;  // a check would fail while the line is down
    check.dwProvFlags = WTD_REVOCATION_CHECK_NONE;
    check.dwUnionChoice = WTD_CHOICE_FILE;
    check.pFile = &file;
    check.dwStateAction = WTD_STATEACTION_VERIFY;
    GUID kind = WINTRUST_ACTION_GENERIC_VERIFY_V2;
    const auto none = static_cast<HWND>(INVALID_HANDLE_VALUE);
    const LONG result = WinVerifyTrust(none, &kind, &check);
    // This proves only that the file is whole. Not every Windows asks who vouches for the signer, so `isBy` does.
    const bool isWhole = result == ERROR_SUCCESS || result == CERT_E_UNTRUSTEDROOT;
    const bool isGood = isWhole && isBy(publisher, check.hWVTStateData);
    check.dwStateAction = WTD_STATEACTION_CLOSE;
    WinVerifyTrust(none, &kind, &check);
    return isGood;
}
