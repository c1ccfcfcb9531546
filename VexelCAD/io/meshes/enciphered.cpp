/*
 * Deciphers mesh files and builds the X3D container. Decipher picks the way by the kind of secret:
 * the container has its own layout and key, the other two kinds differ only in the password.
 * MakeX3dContainer and OpenContainer are mirror images, so a change to layout, key or cipher has
 * to be made in both.
 */
#include "VexelCAD/io/meshes/enciphered.h"

#include <openssl/rand.h>

#include "VexelCAD/io/blocks/cursor.h"
#include "foundation/crypto/Cipher.h"
#include "foundation/settings/xGUI.h"

namespace xFileUtils {
namespace {

using Plain = std::vector<unsigned char>;

// Making and opening both use this key; after the setting changes, containers made before no
// longer open.
std::string ContainerKey() {
    return xGUI::ReadGlobalStringSetting("Encryption", "X3D_CONTAINER_KEY", "K7QW3NBX5TRM8VZH6LPC2YGS4EJA9UDN")
        .toStdString();
}

std::optional<Plain> DecipherContainer(Bytes iv, Bytes text, std::size_t size) {
    const std::string key = ContainerKey();
    const CryptoUtil::CipherContext context = CryptoUtil::NewContext();
    const auto bytes = [](const auto& from) { return reinterpret_cast<const unsigned char*>(from.data()); };
    // OpenSSL reads 32 key bytes and 16 IV bytes without knowing how many there are, so the
    // lengths are checked first.
    if (!context || key.size() != 32 || iv.size() != 16 ||
        EVP_DecryptInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, bytes(key), bytes(iv)) != 1)
        return {};
    // Deciphering may write up to one block of 16 bytes beyond the input's length.
    Plain plain(text.size() + 16);
    const auto written = CryptoUtil::Update(context.get(), bytes(text), text.size(), plain.data());
    int last = 0;
    if (!written || EVP_DecryptFinal_ex(context.get(), plain.data() + *written, &last) != 1) return {};
    plain.resize(*written + static_cast<std::size_t>(last));
    // A wrong key can by chance leave valid padding, so the length noted in the container is
    // compared as well.
    if (plain.size() != size) return {};
    return plain;
}

Result<Plain> OpenContainer(Bytes file) {
    ReadCursor in(file);
    const Bytes magic = in.Take(3, 1);
    if (std::string_view(magic.data(), magic.size()) != "X3D")
        return Fail(Failure::Kind::BadFile, "X3D files must start with X3D");
    if (in.Get<std::uint64_t>() != 1)
        return Fail(Failure::Kind::BadFile, "Versions different from 1 are not supported");
    // The order is that of the file: 3 bytes of magic, four 8-byte numbers, the IV from byte 35
    // and the text from byte 51.
    const auto size = in.Get<std::uint64_t>(), ivSize = in.Get<std::uint64_t>(), textSize = in.Get<std::uint64_t>();
    const Bytes iv = in.Take(static_cast<long long>(ivSize), 1), text = in.Take(static_cast<long long>(textSize), 1);
    auto plain = in.Good() ? DecipherContainer(iv, text, size) : std::nullopt;
    if (!plain) return Fail(Failure::Kind::BadFile, "it can't be deciphered");
    return std::move(*plain);
}

}  // namespace

std::vector<char> MakeX3dContainer(std::string_view text) {
    const std::string key = ContainerKey();
    const CryptoUtil::CipherContext context = CryptoUtil::NewContext();
    std::array<unsigned char, 16> iv{};
    const auto bytes = [](const auto& from) { return reinterpret_cast<const unsigned char*>(from.data()); };
    // A new random IV each time, so the same text gives a different file on every call.
    if (!context || key.size() != 32 || RAND_bytes(iv.data(), static_cast<int>(iv.size())) != 1 ||
        EVP_EncryptInit_ex(context.get(), EVP_aes_256_cbc(), nullptr, bytes(key), iv.data()) != 1)
        return {};
    // Padding adds 1 to 16 bytes: 100 bytes of text become 112, and the whole file 163.
    std::vector<unsigned char> secret(text.size() + 16);
    const auto written = CryptoUtil::Update(context.get(), bytes(text), text.size(), secret.data());
    int last = 0;
    if (!written || EVP_EncryptFinal_ex(context.get(), secret.data() + *written, &last) != 1) return {};
    secret.resize(*written + static_cast<std::size_t>(last));

    const std::array<std::uint64_t, 4> head{1, text.size(), iv.size(), secret.size()};
    std::vector<char> file{'X', '3', 'D'};
    const auto add = [&](const auto& values) {
        const auto* const begin = reinterpret_cast<const char*>(values.data());
        file.insert(file.end(), begin, begin + values.size() * sizeof(values[0]));
    };
    add(head);
    add(iv);
    add(secret);
    return file;
}

// A failure of any kind counts as a bad file; ReadMeshFile puts the file's name in front of its
// text.
Result<Plain> Decipher(Bytes file, Secret secret) {
    if (secret == Secret::X3d) return OpenContainer(file);
    auto plain = CryptoUtil::decryptBytesAes256(
        reinterpret_cast<const unsigned char*>(file.data()), file.size(),
        secret == Secret::Cad ? CryptoUtil::GetCADEncryptionPassword() : CryptoUtil::GetCADESTLEncryptionPassword(),
        CryptoUtil::GetCADEncryptionAlgorithm());
    if (!plain) return Fail(Failure::Kind::BadFile, "it can't be deciphered");
    return std::move(*plain);
}

}  // namespace xFileUtils
