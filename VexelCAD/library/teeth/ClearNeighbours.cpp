#include "VexelCAD/library/teeth/ClearNeighbours.h"

#include <algorithm>
#include <array>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/teeth/AdaptToBite.h"

namespace teeth {
namespace {

using ml::vec3d;
using ml::vec3f;

constexpr double kDeepest = 1;  ///< mm; what is deeper in a neighbour was meant to be

/// Where a crown ends, seen from above.
class Rim {
public:
    Rim(xPolyData& inside, const ml::frame& tooth) : m_tooth(tooth) {
        std::vector<std::pair<int, int>> edges;
        xMeshLibrary::BoundaryEdges(&inside, edges);
        for (const auto& [a, b] : edges) {
            m_edges.push_back({tooth.In(inside.Points()[a]), tooth.In(inside.Points()[b])});
            m_top = std::max(m_top, m_edges.back()[0].z);
        }
    }
    double Top() const { return m_top; }
    bool Encloses(const vec3f& point) const {
        const vec3d p = m_tooth.In(point);
        bool within = false;
        for (const auto& [a, b] : m_edges)
            if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) within = !within;
        return within;
    }

private:
    ml::frame m_tooth;
    std::vector<std::array<vec3d, 2>> m_edges;
    double m_top = -1e9;
};

/// The scan's teeth near the crown that lie on that side of it.
xPolyDataPtr TakeBeside(xPolyData& jaw, const Rim& rim, const ml::frame& tooth, const vec3d& way) {
    constexpr double Gum = .7, Near = 10;  // mm
    std::vector<ml::triangle_ids> beside;
    const std::span<const vec3f> points = jaw.Points();
    for (const ml::triangle_ids& t : jaw.Triangles()) {
        const vec3f& p = points[t[0]];
        const vec3d from = vec3d(p) - tooth.origin;
        if (ml::length(from) > Near || ml::dot(from, way) < 0 || tooth.In(p).z < rim.Top() + Gum || rim.Encloses(p))
            continue;
        beside.push_back(t);
    }
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(jaw.GetPoints());
    mesh->SetPolys(ml::vtk::memory::make_polys(beside));
    return mesh;
}

}  // namespace

void ClearNeighbours(xPolyData& crown, xPolyData& inside, const vec3d& up, xPolyData& jaw,
                     std::span<xPolyData* const> crowns) {
    const vec3d middle(crown.GetPointsCenter());
    const ml::frame tooth = ml::frame::upright(middle, ml::normalized(up));
    const Rim rim(inside, tooth);
    const vec3d inwards = vec3d(jaw.GetPointsCenter()) - middle;
    const vec3d along = ml::normalized(ml::cross(tooth.z, inwards));
    for (const vec3d& way : {along, -along}) {
        const xPolyDataPtr scan = TakeBeside(jaw, rim, tooth, way);
        if (scan->HasPointsPolys()) AdaptToBite(crown, way, std::array{scan.get()}, 0.f, kDeepest);
    }
    for (xPolyData* const other : crowns) {
        const vec3d way = vec3d(other->GetPointsCenter()) - middle;
        AdaptToBite(crown, way - tooth.z * ml::dot(way, tooth.z), std::array{other}, 0.f, kDeepest);
    }
}

}  // namespace teeth
