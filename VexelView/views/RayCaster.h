#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "VexelView/views/SliceSampler.h"

/// How a value of the volume looks: colour from 0 to 1 and opacity of one volume unit.
struct RayColor {
    float Red = 0, Green = 0, Blue = 0, Alpha = 0;
};

struct RayLook {
    /// From the value -32768 up.
    std::vector<RayColor> Colors = std::vector<RayColor>(65536);
    bool Maximum = false;  ///< the brightest value along the ray instead of a solid picture
    bool Shade = false;
    float Ambient = 0.1f, Diffuse = 0.9f, Specular = 0.2f, Power = 10;
    float Opacity = 1;        ///< of the whole picture, where geometry lies behind it
    float Threshold = 1e-4f;  ///< less opacity than this counts as none
};

/// A view of the volume. Points are volume units.
struct RayView {
    int Width = 0, Height = 0;
    /// Where the ray of pixel (0, 0) starts, and the way to the next pixel and row.
    std::array<double, 3> Corner{}, Right{}, Up{};
    /// Parallel rays share this unit direction. In perspective all rays start at Eye and pass Corner + ...
    std::array<double, 3> Direction{};
    bool Perspective = false;
    std::array<double, 3> Eye{};
    double Length = 1e9;  ///< of a ray
    static constexpr float NoDepth = 1e9f;
    /// Length of each pixel's ray, or NoDepth where nothing solid ends it. Below 0: the volume before it stays solid,
    /// whatever the look's opacity.
    const float* Depth = nullptr;
    /// Marks the pixels that stay as they are. Null: all are cast.
    const char* Kept = nullptr;
    std::array<double, 3> Low{}, High{};  ///< only this box is seen
    struct Plane {
        std::array<double, 3> Origin, Normal;
        bool operator==(const Plane&) const = default;
    };
    std::vector<Plane> Clipping;  ///< only what lies on the side of each normal is seen
    double Step = 1;              ///< volume units between samples
    bool Smooth = true;           ///< better normals, at twice the time

    bool operator==(const RayView&) const = default;
};

/// Renders a volume on the processor, straight from the voxels. Beside them it keeps a small map of where
/// nothing is to be seen, so that rays pass empty space in few steps.
class RayCaster {
public:
    /// `unitsPerVoxel`: how many volume units a voxel spans on each axis.
    RayCaster(const VoxelGrid& grid, const std::array<double, 3>& unitsPerVoxel);
    ~RayCaster();

    void SetLook(RayLook look);
    /// Another number for each look of each volume.
    std::uint64_t Revision() const { return m_revision; }
    /// RGBA with premultiplied colour, row 0 first. On all cores.
    void Cast(const RayView& view, std::vector<std::uint32_t>& pixels) const;

private:
    struct Ray;

    void FindRanges();
    void FindEmptySpace();
    bool Clip(Ray& ray, const RayView& view) const;
    float Sample(const float* p, float* gradient) const;
    void Surroundings(const float* p, float* slope) const;
    RayColor Between(int from, int to) const;
    RayColor March(const Ray& ray, const RayView& view) const;
    RayColor Brightest(const Ray& ray, const RayView& view) const;
    void Light(RayColor& color, const float* p, const float* gradient, const Ray& ray, bool smooth) const;
    float Leap(const Ray& ray, float t, const int* block, int reach) const;

    static constexpr int Shift = 3, Size = 1 << Shift;  // voxels along a block

    VoxelGrid m_grid;
    std::array<float, 3> m_scale;  // voxels for one unit
    std::array<int, 3> m_blocks{};
    std::vector<std::array<short, 2>> m_ranges;  // smallest and largest value that a sample in the block can have
    std::vector<std::array<double, 4>> m_sums;   // opacity and weighted colours of all values below each
    std::vector<std::uint8_t> m_empty;           // blocks to the nearest visible one, 0 for a visible one
    RayLook m_look;
    std::uint64_t m_revision = 0;
};
