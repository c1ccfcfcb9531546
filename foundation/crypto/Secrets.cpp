/*
 * Supplies two passwords and an RSA key pair as text. Each getter works its value out once, on the
 * first call, in a function-local static, which C++ lets one thread initialise while others wait;
 * a setting changed later has no effect until the program restarts. The public key is derived from
 * the private one, so the two match whichever source the private key came from.
 */
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/rsa.h>

#include "foundation/crypto/CryptoUtil.h"
#include "foundation/crypto/ProtectedValues.h"
#include "foundation/settings/xIni.h"

namespace CryptoUtil {
namespace {

/// The setting of that name, else what this installation made up earlier, else a new secret. Nothing
/// when a new one can't be kept: what it enciphers could never be read again.
template <class Make>
std::string Secret(const char* name, const Make& make) {
    // A value from the settings wins and isn't copied to the protected values, so removing the
    // setting brings a secret stored earlier back.
    const QString setting = ReadStringSetting("Encryption", name, {});
    if (!setting.isEmpty()) return setting.toStdString();
    const QString stored = ReadProtectedValue(name);
    if (!stored.isEmpty()) return stored.toStdString();
    const std::string made = make();
    return WriteProtectedValue(name, QString::fromStdString(made)) ? made : std::string();
}

std::string RandomText(std::size_t length) {
    constexpr std::string_view kLetters = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
    std::string text(length, '\0');
    if (RAND_bytes(reinterpret_cast<unsigned char*>(text.data()), static_cast<int>(length)) != 1) return {};
    // The 64 letters divide the 256 byte values evenly, so each is equally likely: byte 200 gives
    // 200 % 64 = 8, an "I". Another count of letters could favour some.
    for (char& c : text) c = kLetters[static_cast<unsigned char>(c) % kLetters.size()];
    return text;
}

template <class Write>
std::string Pem(const Write& write) {
    const std::unique_ptr<BIO, decltype(&BIO_free)> out(BIO_new(BIO_s_mem()), &BIO_free);
    char* text = nullptr;
    if (!out || write(out.get()) != 1) return {};
    const long length = BIO_get_mem_data(out.get(), &text);
    // The text belongs to the BIO; the string copies it before `out` frees it.
    return {text, static_cast<std::size_t>(length)};
}

std::string NewPrivateKey() {
    const RsaKey key(EVP_RSA_gen(2048), &EVP_PKEY_free);
    if (!key) return {};
    return Pem(
        [&](BIO* out) { return PEM_write_bio_PrivateKey(out, key.get(), nullptr, nullptr, 0, nullptr, nullptr); });
}

}  // namespace

const std::string& GetCADEncryptionPassword() {
    static const std::string password = Secret("CADPassword", [] { return RandomText(25); });
    return password;
}

const std::string& GetCADESTLEncryptionPassword() {
    static const std::string password = Secret("ESTLPassword", [] { return RandomText(30); });
    return password;
}

const std::string& GetVarororAzerudiPrivKey() {
    static const std::string testKeyPriv = Secret("DocumentKey", NewPrivateKey);
    return testKeyPriv;
}

const std::string& GetVarororAzerudiPubKey() {
    static const std::string testKeyPub = [] {
        const auto key = readRsaKey(GetVarororAzerudiPrivKey(), false);
        return key ? Pem([&](BIO* out) { return PEM_write_bio_PUBKEY(out, key->get()); }) : std::string();
    }();
    return testKeyPub;
}

}  // namespace CryptoUtil
