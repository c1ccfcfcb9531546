#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/xDom/xDomDocument.h"

/// The files of a typed document P: the JSON text P.json, whose strings carry the values behind a
/// prefix, and the folder P.json.data with a file for each large value.
namespace xDomSerialization {

/// All or nothing: what was saved before stays until the whole new document lies on the disk.
xDomResult<void> SaveJson(const xDomDocument* document, const std::filesystem::path& path);
/// Reads the plain and the enciphered form.
xDomResult<xDomDocument> LoadJson(const std::filesystem::path& path);
xDomResult<void> DeleteJsonAndBinaries(const std::filesystem::path& path);

enum class DataType : int { Unknown, Base64, Base64Enc, Base64Zstd, Base64ZstdEnc, BinOffset, Bin, BinZstd };
struct TypedValue {
    DataType type;
    std::string_view payload;
};
/// Splits a value at its first "=".
TypedValue parseDataType(std::string_view value);

/// The enciphered form of the JSON file: this mark, a header and the text.
inline constexpr std::string_view BINARY_HEADER = "QVbin---";
enum class EncryptionType : unsigned { None, Aes256, Rsa };

bool VerifyStaticHeader(const std::vector<char>& bytes);
xDomResult<std::vector<char>> LoadEncryptedJsonBuffer(const std::filesystem::path& file);
xDomResult<void> WriteJsonFileEncrypted(std::string_view json, const std::filesystem::path& file);
xDomResult<void> WriteJsonFilePlaintext(std::string_view json, const std::filesystem::path& file);
/// Both are empty after a failure, which is logged.
std::vector<char> encryptData(const std::vector<char>& bytes, EncryptionType type);
std::vector<char> decryptData(const char* bytes, std::size_t count, EncryptionType type);

}  // namespace xDomSerialization
