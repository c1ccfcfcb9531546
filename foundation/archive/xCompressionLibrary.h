#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

/// Zstandard frames that carry the size and a checksum of their content, singly or a chunk each in
/// parallel. Every failure is thrown as a `CompressionException`.
namespace xCompressionLibrary {

class CompressionException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

using Bytes = std::span<const std::byte>;
using WritableBytes = std::span<std::byte>;

/// Bytes that aren't cleared before they are written.
class Buffer {
public:
    Buffer() = default;
    explicit Buffer(std::size_t size) { resize(size); }
    /// The old content is lost when the buffer has to grow.
    void resize(std::size_t size);
    std::byte* data() { return m_data.get(); }
    const std::byte* data() const { return m_data.get(); }
    std::size_t size() const { return m_size; }
    bool empty() const { return m_size == 0; }
    operator Bytes() const { return {m_data.get(), m_size}; }
    operator WritableBytes() { return {m_data.get(), m_size}; }

private:
    std::unique_ptr<std::byte[]> m_data;
    std::size_t m_size = 0;
    std::size_t m_capacity = 0;
};

struct Configuration {
    int level;
    int threads;
};
/// Leaves two hardware threads for the windows.
extern const Configuration DefaultConfiguration;

Buffer Compress(Bytes data, int level, int threads);
/// One frame a chunk, at most `threads` at a time.
std::vector<Buffer> Compress(const std::vector<Bytes>& chunks, int level, int threads);

Buffer Decompress(Bytes data);
Buffer Decompress(Bytes data, std::size_t originalSize);
void Decompress(Bytes data, Buffer& out, std::size_t originalSize);
/// `out` has to have exactly the size of the content.
void Decompress(Bytes data, WritableBytes out);
std::vector<Buffer> Decompress(const std::vector<Bytes>& chunks, int threads);
std::vector<Buffer> Decompress(const std::vector<Bytes>& chunks, const std::vector<std::size_t>& originalSizes,
                               int threads);
void Decompress(const std::vector<Bytes>& chunks, const std::vector<WritableBytes>& outs, int threads);

/// The content's size as the frame states it; one that so few bytes can't hold is refused.
std::size_t InitialSize(Bytes data);

struct ChunkSize {
    std::uint64_t bytes;
};
struct NumChunks {
    int count;
};
std::vector<Bytes> SplitDataIntoChunks(Bytes data, ChunkSize size);
/// The lengths differ by at most one byte.
std::vector<Bytes> SplitDataIntoChunks(Bytes data, NumChunks chunks);

/// Whether the data begin with the mark of the older compressed container.
bool IsCompressed(Bytes data);

}  // namespace xCompressionLibrary

/// One frame for a byte string.
namespace xZstd {

std::vector<char> ZstdCompress(const char* bytes, std::size_t count);
std::vector<char> ZstdCompress(const std::string& text);
std::vector<char> ZstdDecompress(const char* bytes, std::size_t count);
std::vector<char> ZstdDecompress(const std::string& text);

}  // namespace xZstd
