#pragma once

#include <functional>
#include <optional>
#include <span>

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/volume/inside_rows.h"
#include "VexelCAD/library/volume/tiles.h"

class xPolyData;

namespace ml::voxel {

/// The distances of voxels to a surface, as far as they lie between two limits; beyond them it holds the limits
/// themselves. Only tiles that hold something between them take memory, so its size follows the surface, not the grid.
class distance_band {
public:
    struct surface {
        const rtree::triangles& tree;
        std::span<const vec3f> points;
        std::span<const triangle_ids> triangles;
        bool closed = true;  ///< distances are negative inside
    };
    /// Hears of the progress, from several threads, and stops the work with false.
    using go_on = std::function<bool(double)>;

    /// Nothing when it was stopped.
    static std::optional<distance_band> measure(const grid& g, const surface& s, float low, float high,
                                                const go_on& proceed) {
        return build(g, s, low, high, 0, proceed);
    }
    /// The thinnest band from which the surface at one distance can be extracted. Its distances are right only in
    /// whether they are smaller than that one, and else just near, which saves most searches.
    static std::optional<distance_band> measure_around(const grid& g, const surface& s, float distance,
                                                       const go_on& proceed);

    /// The surface of all places at that distance, which faces away from the lower ones. Of other bands it has to lie
    /// between the limits by the diagonal of a voxel.
    void extract(float distance, xPolyData* out) const;

    float at(int x, int y, int z) const;
    std::size_t bytes() const;

private:
    static std::optional<distance_band> build(const grid& g, const surface& s, float low, float high, float rim,
                                              const go_on& proceed);
    distance_band(const grid& g, float low, float high) : m_grid(g), m_tiles(g.size), m_low(low), m_high(high) {}

    grid m_grid;
    tiles m_tiles;
    buffer<float> m_values;
    float m_low, m_high;
};

}  // namespace ml::voxel
