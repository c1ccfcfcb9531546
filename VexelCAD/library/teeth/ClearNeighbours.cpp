/*
 * Moves a crown's points sideways out of its neighbours, and then back until it touches them.
 * ClearNeighbours sets up an upright frame at the crown's middle and a Rim from the border of its
 * inside, which serve the steps after that. Each neighbour, cut out of the scan by TakeBeside or
 * another new crown, goes through GiveWay first and Touch second, since Touch closes the gaps that
 * are left. StretchToNeighbours works alone and widens a pontic by its distance to the crowns
 * beside it.
 */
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
constexpr double kApart = .02;  ///< mm; new crowns that met would become one

/// Where a crown ends, seen from above.
class Rim {
public:
    Rim(xPolyData& inside, const ml::frame& tooth) : m_tooth(tooth) {
        std::vector<std::pair<int, int>> edges;
        xMeshLibrary::BoundaryEdges(&inside, edges);
        std::vector<std::array<int, 2>> ends;
        for (const auto& [a, b] : edges) ends.push_back({a, b});
        m_line = {inside.Points(), ends};
        for (const auto& [a, b] : edges) {
            m_edges.push_back({tooth.In(inside.Points()[a]), tooth.In(inside.Points()[b])});
            m_top = std::max(m_top, m_edges.back()[0].z);
        }
    }
    double Top() const { return m_top; }
    /// 0 on it, and 1 from some way on.
    float Away(const vec3f& p) const {
        constexpr float Edge = 0.6f;  // mm
        const auto near = m_line.closest(p, Edge * Edge);
        return near ? std::sqrt(near.distance2) / Edge : 1;
    }
    bool Encloses(const vec3f& point) const {
        const vec3d p = m_tooth.In(point);
        // Counts the edges that a ray along x crosses, seen from above: in a square from 0 to 2,
        // (1, 1) crosses one and is within, (-1, 1) crosses two and isn't. An edge that runs along
        // x fails the first test, so nothing is divided by 0.
        bool within = false;
        for (const auto& [a, b] : m_edges)
            if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) within = !within;
        return within;
    }

private:
    ml::frame m_tooth;
    ml::rtree::segments m_line;
    std::vector<std::array<vec3d, 2>> m_edges;
    // Lies below any height in mm, so that the first edge sets it. An inside without a border
    // keeps this value, and then no point is too low.
    double m_top = -1e9;
};

/// The scan's teeth near the crown that lie on that side of it.
xPolyDataPtr TakeBeside(xPolyData& jaw, const Rim& rim, const ml::frame& tooth, const vec3d& way) {
    constexpr double Gum = .7, Near = 10;  // mm
    std::vector<ml::triangle_ids> beside;
    const std::span<const vec3f> points = jaw.Points();
    for (const ml::triangle_ids& t : jaw.Triangles()) {
        // The first corner decides for the whole triangle. The height keeps out the gum: with the
        // rim's top at -4, what lies below -3.3 is left out. Encloses keeps out the crown's own
        // tooth.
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

/// What is in the neighbour gives way, except at the crown's edge, where its inside begins.
void GiveWay(xPolyData& crown, const Rim& rim, const vec3d& way, xPolyData* neighbour) {
    const std::vector<vec3f> before(crown.Points().begin(), crown.Points().end());
    if (!AdaptToBite(crown, way, std::array{neighbour}, 0.f, kDeepest)) return;
    const std::span<vec3f> points = crown.Points();
    // Each point keeps as much of its move as its old place is away from the rim: nothing on it,
    // half at .3 mm, the whole from .6 mm on. So the edge stays where it was.
    for (std::size_t i = 0; i < before.size(); ++i)
        points[i] = before[i] + (points[i] - before[i]) * rim.Away(before[i]);
    crown.PointsModified();
    crown.ComputeNormals(false);
}

double GapTo(std::span<const vec3f> points, const vec3d& way, xPolyData* other) {
    return std::ranges::min(WaysToBite(points, way, std::array{other}, kDeepest));
}

/// Leads the side of the crown back to the neighbour that the placed one touched. Its edge stays. `all`: what the
/// neighbour belongs to, also where the crown's own tooth hides it from above.
void Touch(xPolyData& crown, xPolyData& placed, const Rim& rim, const ml::frame& tooth, const vec3d& towards,
           xPolyData* neighbour, xPolyData& all, double apart) {
    constexpr double Touching = .5, Most = .6, Wide = 3.5, Edge = .6, Least = .005;  // mm
    const vec3d way = ml::normalized(towards);
    if (GapTo(placed.Points(), way, neighbour) > Touching) return;
    const auto surface = all.polygon_tree();
    for (int round = 0; round < 4; ++round) {
        const std::vector<float> ways = WaysToBite(crown.Points(), way, std::array{neighbour}, kDeepest);
        const auto nearest = std::ranges::min_element(ways);
        double gap = *nearest;
        if (gap > Most) return;
        // The closest place in any direction is no farther than the one along the way, so a push
        // by this distance doesn't carry a measured point through the surface. It can leave a
        // rest, which the next round takes up.
        for (const vec3f& p : crown.Points())
            if (tooth.In(p).z > rim.Top() + Edge && dot(vec3d(p) - tooth.origin, way) > 0)
                if (const auto other = surface->closest(p, static_cast<float>(Most * Most)))
                    gap = std::min<double>(gap, std::sqrt(other.distance2));
        gap -= apart;
        if (gap < Least) return;
        // A copy, because the loop moves this very point and the distances must be taken from its
        // old place.
        const vec3f contact = crown.Points()[nearest - ways.begin()];
        for (vec3f& p : crown.Points()) {
            // A smooth bump, full at the contact and gone 3.5 mm from it: at 1.75 mm the weight is
            // .5, so a gap of .2 mm moves a point there by .1. Towards the rim's top the other
            // factor falls to 0 and holds the edge.
            const double near = std::clamp(1 - ml::distance(p, contact) / Wide, 0., 1.);
            const double above = std::clamp((tooth.In(p).z - rim.Top()) / Edge, 0., 1.);
            p += vec3f(way * (gap * near * near * (3 - 2 * near) * above));
        }
        crown.PointsModified();
        crown.ComputeNormals(false);
    }
}

}  // namespace

void ClearNeighbours(xPolyData& crown, xPolyData& inside, const vec3d& up, xPolyData& jaw,
                     std::span<xPolyData* const> crowns, xPolyData& placed) {
    const vec3d middle(crown.GetPointsCenter());
    const ml::frame tooth = ml::frame::upright(middle, ml::normalized(up));
    const Rim rim(inside, tooth);
    const vec3d inwards = vec3d(jaw.GetPointsCenter()) - middle;
    const vec3d along = ml::normalized(ml::cross(tooth.z, inwards));
    for (const vec3d& way : {along, -along}) {
        const xPolyDataPtr scan = TakeBeside(jaw, rim, tooth, way);
        if (!scan->HasPointsPolys()) continue;
        GiveWay(crown, rim, way, scan.get());
        Touch(crown, placed, rim, tooth, way, scan.get(), jaw, 0);
    }
    for (xPolyData* const other : crowns) {
        const vec3d between = vec3d(other->GetPointsCenter()) - middle, way = between - tooth.z * dot(between, tooth.z);
        GiveWay(crown, rim, way, other);
        Touch(crown, placed, rim, tooth, way, other, *other, kApart);
    }
}

void StretchToNeighbours(xPolyData& pontic, const vec3d& up, std::span<xPolyData* const> crowns) {
    constexpr double Most = 2;  // mm
    const vec3d middle(pontic.GetPointsCenter()), upright = ml::normalized(up);
    for (xPolyData* const other : crowns) {
        const vec3d between = vec3d(other->GetPointsCenter()) - middle;
        const vec3d way = ml::normalized(between - upright * dot(between, upright));
        const double gap = GapTo(pontic.Points(), way, other);
        // A pontic that already reaches the crown isn't drawn back, and one more than 2 mm away
        // stays as it is.
        if (gap <= 0 || gap > Most) continue;
        double reach = 0;
        for (const vec3f& p : pontic.Points()) reach = std::max(reach, dot(vec3d(p) - middle, way));
        // The half towards the crown is stretched in proportion: with a gap of 1 mm and a reach of
        // 4, a point 4 mm out moves by 1 and one 2 mm out by .5. What lies behind the middle
        // stays.
        for (vec3f& p : pontic.Points())
            p += vec3f(way * (gap * std::clamp(dot(vec3d(p) - middle, way) / reach, 0., 1.)));
    }
    pontic.PointsModified();
    pontic.ComputeNormals(false);
}

}  // namespace teeth
