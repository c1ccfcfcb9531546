#pragma once

#include <array>
#include <cstdint>
#include <vector>

/// A volume of signed 16-bit voxels that somebody else owns, x fastest.
struct VoxelGrid {
    const short* Voxels = nullptr;
    std::array<int, 3> Dims{};
};

/// A parallel picture of a volume: pixel (i, j) shows what lies at Corner + i * Right + j * Up, in voxel
/// indices. A slab takes `Samples` steps of `Through` from there.
struct SliceFrame {
    std::array<double, 3> Corner{}, Right{}, Up{}, Through{};
    int Width = 0;
    int Height = 0;
    int Samples = 1;
    enum class Slab { Maximum, Mean, Minimum, Radiograph } Kind = Slab::Maximum;
    /// A radiograph sums up how dense the way is: nothing below `Clear`, all above `Dense`.
    float Clear = -1000, Dense = -1000;

    friend bool operator==(const SliceFrame&, const SliceFrame&) = default;
};

/// Marks pixels outside the volume. No voxel of a scan has this value.
constexpr short OutsideVolume = -32768;

/// Cuts the volume with linear interpolation, on all cores. `out` takes Width * Height values, row 0 first.
void SampleSlice(const VoxelGrid& grid, const SliceFrame& frame, std::vector<short>& out);

/// Values as opaque grey RGBA pixels: black below the window, white above it.
struct GreyWindow {
    double Width = 4000, Level = 1000;
    /// Values above `Above` get a red tint when set.
    bool Tint = false;
    double Above = 0;

    friend bool operator==(const GreyWindow&, const GreyWindow&) = default;
};
void PaintGrey(const std::vector<short>& values, const GreyWindow& window, std::vector<std::uint32_t>& rgba);
/// The same as a screen's picture: rows of `width` pixels from the top down, blue in the lowest bits.
void PaintScreen(const std::vector<short>& values, const GreyWindow& window, int width, std::uint32_t* pixels);
