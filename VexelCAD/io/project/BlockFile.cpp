/*
 * Takes a block file apart from its end and builds the footer that Split looks for there. The
 * footer is the hash, its length in 8 bytes, then the marker. The parts are views into the
 * caller's bytes, which have to outlive them.
 */
#include "VexelCAD/io/project/BlockFile.h"

#include "foundation/archive/xCompressionLibrary.h"
#include "foundation/crypto/CryptoUtil.h"

BlockFile::FileBodyAndFooter BlockFile::Split(std::span<const char> file) {
    const std::string& marker = CryptoUtil::GetMagicHeader();
    const std::size_t frame = marker.size() + sizeof(std::uint64_t);
    if (file.size() < frame || !std::equal(marker.begin(), marker.end(), file.end() - static_cast<long>(marker.size())))
        return {file, {}, {}};
    std::uint64_t length = 0;
    std::memcpy(&length, file.data() + file.size() - frame, sizeof length);
    // Compared by subtraction, since frame + length could wrap around for a damaged length.
    if (length > file.size() - frame) return {file, {}, {}};
    const auto footer = file.last(frame + length);
    return {file.first(file.size() - footer.size()), footer, std::string(footer.data(), length)};
}

std::string BlockFile::MakeFooter(const std::string& hash) {
    const std::uint64_t length = hash.size();
    return hash + std::string(reinterpret_cast<const char*>(&length), sizeof length) + CryptoUtil::GetMagicHeader();
}

bool BlockFile::IsCompressed(std::span<const char> body) {
    return xCompressionLibrary::IsCompressed(std::as_bytes(body));
}
