#include "host/plugins/updates/signature.h"

#include <openssl/pem.h>

#include <algorithm>
#include <QFile>
#include <QProcess>
#include <QSslCertificate>
#include <QStandardPaths>
#include <QTemporaryDir>

namespace {

constexpr auto verifier = "osslsigncode";
constexpr int verifierLimit = 30'000;  // milliseconds

struct Outcome {
    bool isGood = false;
    QByteArray output;
};

Outcome runVerifier(const QStringList& arguments) {
    QProcess process;
    process.start(QStandardPaths::findExecutable(verifier), arguments);
    if (!process.waitForFinished(verifierLimit)) return {};  // the verifier ends with the process object
    const bool isGood = process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0;
    return {isGood, process.readAllStandardOutput()};
}

// The certificates that a signature brings along: the signer's and others. They prove nothing yet.
QList<QSslCertificate> certificatesIn(const QByteArray& signature) {
    const std::unique_ptr<BIO, decltype(&BIO_free)> text{BIO_new_mem_buf(signature.data(), int(signature.size())),
                                                         BIO_free};
    const std::unique_ptr<PKCS7, decltype(&PKCS7_free)> message{
        PEM_read_bio_PKCS7(text.get(), nullptr, nullptr, nullptr), PKCS7_free};
    if (!message || !PKCS7_type_is_signed(message.get())) return {};
    const auto* all = message->d.sign->cert;
    QList<QSslCertificate> certificates;
    for (int i = 0; i < sk_X509_num(all); ++i) {
        uchar* encoded = nullptr;
        const int size = i2d_X509(sk_X509_value(all, i), &encoded);
        if (size > 0) certificates << QSslCertificate{QByteArray{reinterpret_cast<char*>(encoded), size}, QSsl::Der};
        OPENSSL_free(encoded);
    }
    return certificates;
}

}  // namespace

// The verifier proves that the file is whole and who signed it; it is told which certificate that has to be.
bool isSignedBy(const Publisher& publisher, const QString& file) {
    const QTemporaryDir folder;
    QFile signature{folder.filePath("signature")};
    if (!runVerifier({"extract-signature", "-pem", "-in", file, "-out", signature.fileName()}).isGood) return false;
    if (!signature.open(QFile::ReadOnly)) return false;

    QStringList check{"verify", "-in", file};
    if (!publisher.authorities.isEmpty()) check << "-CAfile" << publisher.authorities;
    // Newer verifiers look for revoked certificates on the web, and would refuse every file while the line is down.
    constexpr auto withoutLine = "-ignore-cdp";
    if (runVerifier({"verify", "--help"}).output.contains(withoutLine)) check << withoutLine;
    return std::ranges::any_of(certificatesIn(signature.readAll()), [&](const QSslCertificate& each) {
        const QString print = each.digest(QCryptographicHash::Sha256).toHex();
        return each.subjectInfo(QSslCertificate::Organization).contains(publisher.name) &&
               runVerifier(check + QStringList{"-require-leaf-hash", "sha256:" + print}).isGood;
    });
}
