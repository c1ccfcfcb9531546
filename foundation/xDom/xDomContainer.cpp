#include <cstdint>
#include <cstring>

#include "foundation/crypto/CryptoUtil.h"
#include "foundation/xDom/xDomDocumentBinaryReader.h"
#include "foundation/xDom/xDomDocumentBinaryWriter.h"
#include "foundation/xDom/xDomLogger.h"
#include "foundation/xDom/xDomSerialization.h"

namespace xDomSerialization {
namespace {

/// What follows the mark. The words in the middle have no reader.
struct Header {
    std::uint32_t version = 1;
    std::uint32_t rest = 20;
    std::uint32_t words[4] = {1, 51, 1, 1};
    std::uint32_t encryption = 0;
};
static_assert(sizeof(Header) == 28);

std::vector<char> Plain(const std::optional<CryptoUtil::Bytes>& bytes, const char* failure) {
    if (bytes) return {bytes->begin(), bytes->end()};
    xDomLogger::LogError(failure);
    return {};
}

std::vector<char> Unsupported(EncryptionType type) {
    xDomLogger::LogError("unsupported encryption type: " + std::to_string(static_cast<unsigned>(type)));
    return {};
}

xDomResult<void> WriteContainer(const std::vector<char>& text, EncryptionType type, const std::filesystem::path& file) {
    Header header;
    header.encryption = static_cast<std::uint32_t>(type);
    std::vector<char> bytes(BINARY_HEADER.begin(), BINARY_HEADER.end());
    const char* start = reinterpret_cast<const char*>(&header);
    bytes.insert(bytes.end(), start, start + sizeof header);
    bytes.insert(bytes.end(), text.begin(), text.end());
    return xDomDocumentBinaryWriter::WriteSingleArray(bytes.data(), bytes.size(), file, false)
        .map_error([](const std::string& error) {
            return xDomError{0, error};
        });
}

}  // namespace

std::vector<char> encryptData(const std::vector<char>& bytes, EncryptionType type) {
    const auto* data = reinterpret_cast<const unsigned char*>(bytes.data());
    switch (type) {
        case EncryptionType::None:
            return bytes;
        case EncryptionType::Aes256:
            return Plain(CryptoUtil::encryptBytesAes256(data, bytes.size(), CryptoUtil::GetCADEncryptionPassword(),
                                                        CryptoUtil::GetCADEncryptionAlgorithm()),
                         "encrypt error");
        case EncryptionType::Rsa:
            return Plain(CryptoUtil::encryptBytesRsa(data, bytes.size(), CryptoUtil::GetVarororAzerudiPubKey()),
                         "encrypt error");
    }
    return Unsupported(type);
}

std::vector<char> decryptData(const char* bytes, std::size_t count, EncryptionType type) {
    const auto* data = reinterpret_cast<const unsigned char*>(bytes);
    if (type == EncryptionType::Aes256)
        return Plain(CryptoUtil::decryptBytesAes256(data, count, CryptoUtil::GetCADEncryptionPassword(),
                                                    CryptoUtil::GetCADEncryptionAlgorithm()),
                     "decrypt error");
    if (type == EncryptionType::Rsa)
        return Plain(CryptoUtil::decryptBytesRsa(data, count, CryptoUtil::GetVarororAzerudiPrivKey()), "decrypt error");
    return Unsupported(type);
}

bool VerifyStaticHeader(const std::vector<char>& bytes) {
    return std::string_view(bytes.data(), bytes.size()).starts_with(BINARY_HEADER);
}

xDomResult<std::vector<char>> LoadEncryptedJsonBuffer(const std::filesystem::path& file) {
    const auto bytes = xDomDocumentBinaryReader::ReadFile(file, false);
    if (!bytes) return DomFailure("error reading file: " + file.string());
    if (!VerifyStaticHeader(*bytes)) return DomFailure("unsupported file format");
    Header header;
    const std::size_t start = BINARY_HEADER.size() + sizeof header;
    const std::size_t present = std::min(bytes->size(), start) - BINARY_HEADER.size();
    header.version = 0;
    std::memcpy(&header, bytes->data() + BINARY_HEADER.size(), present);
    if (header.version != 1) return DomFailure("unsupported file version");
    if (present < sizeof header || header.rest != 20) return DomFailure("header size error");
    return decryptData(bytes->data() + start, bytes->size() - start, static_cast<EncryptionType>(header.encryption));
}

xDomResult<void> WriteJsonFileEncrypted(std::string_view json, const std::filesystem::path& file) {
    const std::vector<char> text = encryptData({json.begin(), json.end()}, EncryptionType::Rsa);
    if (text.empty()) return DomFailure("encrypt error");
    return WriteContainer(text, EncryptionType::Rsa, file);
}

xDomResult<void> WriteJsonFilePlaintext(std::string_view json, const std::filesystem::path& file) {
    return WriteContainer({json.begin(), json.end()}, EncryptionType::None, file);
}

}  // namespace xDomSerialization
