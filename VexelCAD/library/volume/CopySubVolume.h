#pragma once

#include <array>
#include <cstdint>

class vtkImageData;

/// Copies boxes of voxels as they are, between volumes and plain memory.
namespace xVolumeLibrary {

/// A block of voxels in somebody's memory. Increments count elements of `ScalarSize` bytes.
struct CopySubVolumeData {
    std::array<std::int32_t, 3> Dimensions{};
    std::array<std::int64_t, 3> Increments{};
    std::int32_t ScalarSize = 1;
    void* ScalarPointer = nullptr;

    /// An empty block for a null volume.
    static CopySubVolumeData From(vtkImageData* volume);
};

struct CopySubImageDataConfig {
    std::array<std::int32_t, 3> SourceOffset{};
    std::array<std::int32_t, 3> DestinationOffset{};
    std::array<std::int32_t, 3> Range{};
};

/// A box that doesn't fit into both blocks, or voxels of different sizes, are written to the log, and nothing is
/// copied. The two boxes mustn't overlap.
void CopySubVolume(CopySubVolumeData source, CopySubVolumeData destination, const CopySubImageDataConfig& config);
void CopySubVolume(vtkImageData* source, vtkImageData* destination, const CopySubImageDataConfig& config);
void CopySubVolume(vtkImageData* source, const CopySubVolumeData& destination, const CopySubImageDataConfig& config);
void CopySubVolume(const CopySubVolumeData& source, vtkImageData* destination, const CopySubImageDataConfig& config);

}  // namespace xVolumeLibrary
