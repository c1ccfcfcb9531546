/*
 * Copies a box of voxels row by row between two blocks that may be laid out differently in memory.
 * Volumes are first described as plain blocks, so that every overload ends in the same routine.
 * That one checks the box against both blocks, turns their increments into bytes, and copies the
 * rows in parallel. All checks come before the first write, so a rejected box leaves the
 * destination untouched.
 */
#include "VexelCAD/library/volume/CopySubVolume.h"

#include <cstring>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/xUtil.h"
#include "foundation/log/xLog.h"

namespace xVolumeLibrary {
namespace {

using Steps = std::array<std::int64_t, 3>;

void Log(const QString& text) {
    logging::xGlobalLogger::GetLogger()->WriteString(text);
}

// The sum is taken in 64 bits, as a large offset and range would overflow an int. In a dimension
// of 10, offset 6 with range 4 just fits, and offset 7 doesn't.
bool Fits(int offset, int range, int dimension) {
    return offset >= 0 && std::int64_t{offset} + range <= dimension;
}

/// Whether there is something to copy. Writes down what is wrong.
bool IsSound(const CopySubVolumeData& source, const CopySubVolumeData& destination,
             const CopySubImageDataConfig& config) {
    if (!source.ScalarPointer || !destination.ScalarPointer) return false;
    if (source.ScalarSize < 1 || destination.ScalarSize < 1) {
        Log("Invalid scalar size in CopySubVolume.");
        return false;
    }
    for (int d = 0; d < 3; ++d) {
        const int range = config.Range[d];
        const auto exceeds = [&](const char* text, int offset, int dimension) {
            if (Fits(offset, range, dimension)) return false;
            Log(QString(text).arg(offset).arg(range).arg(dimension));
            return true;
        };
        if (range < 0) {
            Log(QString("Invalid range %1 for dimension %2 in CopySubVolume.").arg(range).arg(d));
            return false;
        }
        if (exceeds("Source offset %1 or range %2 exceeds source image dimensions %3.", config.SourceOffset[d],
                    source.Dimensions[d]) ||
            exceeds("Destination offset %1 or range %2 exceeds destination image dimensions %3.",
                    config.DestinationOffset[d], destination.Dimensions[d]))
            return false;
        // An empty box is no error and isn't logged, but its offsets have been checked by now.
        if (range == 0) return false;
    }
    return true;
}

// Increments below 1 are refused, so blocks that run backwards can't be copied. A float volume
// with three components and an x increment of 3 gets steps of 3 * 4 = 12 bytes.
std::optional<Steps> ByteSteps(const CopySubVolumeData& block, const char* complaint) {
    Steps steps;
    for (int d = 0; d < 3; ++d) {
        if (block.Increments[d] < 1) {
            Log(complaint);
            return std::nullopt;
        }
        steps[d] = block.Increments[d] * block.ScalarSize;
    }
    return steps;
}

char* First(const CopySubVolumeData& block, const std::array<std::int32_t, 3>& offset, const Steps& steps) {
    return static_cast<char*>(block.ScalarPointer) + offset[0] * steps[0] + offset[1] * steps[1] + offset[2] * steps[2];
}

}  // namespace

CopySubVolumeData CopySubVolumeData::From(vtkImageData* volume) {
    CopySubVolumeData block;
    // The scalar pointer stays null, at which IsSound gives up without a message.
    if (!volume) return block;
    std::copy_n(volume->GetDimensions(), 3, block.Dimensions.begin());
    std::copy_n(volume->GetIncrements(), 3, block.Increments.begin());
    block.ScalarSize = volume->GetScalarSize();
    block.ScalarPointer = xUtil::detail::Scalars(volume);
    return block;
}

void CopySubVolume(CopySubVolumeData source, CopySubVolumeData destination, const CopySubImageDataConfig& config) {
    if (!IsSound(source, destination, config)) return;
    const auto from = ByteSteps(source, "Invalid source increments in CopySubVolume.");
    if (!from) return;
    const auto to = ByteSteps(destination, "Invalid destination increments in CopySubVolume.");
    if (!to) return;
    // Rows are copied as raw bytes, so a voxel must take as many on both sides. The types
    // themselves aren't compared: one float passes for two shorts.
    if ((*from)[0] != (*to)[0]) {
        Log(QString("CopySubVolume rejected mismatched scalar layout. Source x-byte increment: %1, destination x-byte "
                    "increment: %2")
                .arg((*from)[0])
                .arg((*to)[0]));
        return;
    }
    const char* first = First(source, config.SourceOffset, *from);
    char* target = First(destination, config.DestinationOffset, *to);
    const long rows = config.Range[1];
    ml::alg::parallel_for(
        rows * config.Range[2],
        [&](long i) {
            // One index counts the rows of all slices, so that even a box of one slice is shared
            // out. With 4 rows to a slice, index 9 is row 1 of slice 2. IsSound has ruled out zero
            // rows, by which this would divide.
            const long y = i % rows, z = i / rows;
            std::memcpy(target + y * (*to)[1] + z * (*to)[2], first + y * (*from)[1] + z * (*from)[2],
                        config.Range[0] * (*from)[0]);
        },
        64);
}

void CopySubVolume(vtkImageData* source, vtkImageData* destination, const CopySubImageDataConfig& config) {
    CopySubVolume(CopySubVolumeData::From(source), CopySubVolumeData::From(destination), config);
}
void CopySubVolume(vtkImageData* source, const CopySubVolumeData& destination, const CopySubImageDataConfig& config) {
    CopySubVolume(CopySubVolumeData::From(source), destination, config);
}
void CopySubVolume(const CopySubVolumeData& source, vtkImageData* destination, const CopySubImageDataConfig& config) {
    CopySubVolume(source, CopySubVolumeData::From(destination), config);
}

}  // namespace xVolumeLibrary
