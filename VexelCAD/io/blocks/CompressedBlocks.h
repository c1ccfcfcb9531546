#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/buffer.h"

class QDataStream;

/// Any number of blocks as one compressed container; reading gives them back joined.
namespace xFileUtils {

/// False when the stream didn't take everything. `clearSources` frees each block as soon as it was taken over.
/// Throws xCompressionLibrary::CompressionException before anything is written.
bool WriteCompressed(QDataStream& stream, std::vector<ml::buffer<char>>& blocks, bool clearSources);

/// False when the input is no sound container. Throws xCompressionLibrary::CompressionException for damaged content;
/// the output is useless then.
bool ReadCompressed(std::span<const char> input, ml::buffer<char>& output);

}  // namespace xFileUtils
