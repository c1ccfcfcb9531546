#pragma once

#include <functional>
#include <limits>
#include <memory>

#include "VexelCAD/library/deform/RidgeRegion.h"
#include "VexelCAD/library/ml/topology.h"

namespace xMeshLibrary {

/// The surroundings of a grabbed point, and the patch in them that can move.
class ridge_patch {
public:
    static constexpr float Unreached = std::numeric_limits<float>::max();

    ridge_patch(xPolyData* mesh, const TRidgeSurface& surface, int seed, float radius);

    std::span<const int> neighbours(int point) const { return (*m_direct)[point]; }
    ml::vec3f place(int point) const;
    bool is_protected(int point) const { return m_protects && m_surface.protection[point]; }
    bool is_reached(int point) const { return distance[point] < Unreached; }
    bool is_ridge(int point) const { return is_reached(point) && ridge[index[point]]; }
    /// It could belong to the patch.
    bool is_free(int point) const {
        return is_reached(point) && distance[point] < radius && !is_protected(point) && !ridge[index[point]];
    }
    float height(int point) const { return ml::dot(place(point) - m_origin, m_normal); }

    const int seed;
    const float radius;
    const float tolerance;
    const float core;  ///< what is as near as this moves fully

    std::vector<float> distance;       ///< of every point from the seed, along edges
    std::vector<int> region;           ///< the reached points, the nearest first
    std::vector<int> index;            ///< their places there
    std::vector<unsigned char> ridge;  ///< for each of them: it belongs to a crest that ends the patch
    std::vector<int> handle;           ///< the patch
    std::vector<int> handleIndex;      ///< the place there of every point, or -1

private:
    void Search();
    bool IsSeedCusp() const;
    std::vector<float> Intensity(bool cusp) const;
    void FindRidges(bool cusp);
    void GrowRidges(const std::vector<float>& reach);
    void FindHandle();
    void TakeInPockets();
    bool IsOnBorder(int point) const;
    void Join(int point);
    /// Collects what is connected with `start` among points that pass the test; `met` grows by them.
    std::vector<int> Spread(int start, std::vector<unsigned char>& met, const std::function<bool(int)>& test) const;

    const TRidgeSurface& m_surface;
    const bool m_protects;
    std::span<const ml::vec3f> m_points;
    std::span<const ml::triangle_ids> m_triangles;
    std::shared_ptr<const ml::topology::point_point_connectivity> m_direct;
    std::shared_ptr<const ml::topology::point_poly_connectivity> m_around;
    ml::vec3f m_origin, m_normal;
};

}  // namespace xMeshLibrary
