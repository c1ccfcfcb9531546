/*
 * Lays a surface onto the edges of bright bodies in the CT. Around picks points with normals from
 * the mesh; from each, the volume is sampled along the normal for the steepest fall in brightness,
 * and the pairs of points and edges are weighted by how far they can be relied on. Approach
 * repeats pairing and fitting while the reach shrinks, then measures the result at the final
 * place. OutwardSide tells beforehand which way along the normals leads out of the body.
 */
#include <algorithm>
#include <map>
#include <optional>

#include "VexelCAD/library/curves/registration/FitLandmarks.h"
#include "VexelCAD/library/curves/registration/move.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/ItemMesh.h"
#include "VexelView/scans/SurfaceSteps.h"

using ml::vec3d;
using ml::vec3f;

namespace scanfit {

namespace {

constexpr std::size_t Samples = 6000;

/// Finds the edges of bright bodies in the volume, between the voxels.
class Edges {
public:
    // Keeps a reference, so the volume must outlive it.
    explicit Edges(const TRawData& volume) : m_volume(volume), m_step(volume.GetDataSpacing()) {}

    struct Edge {
        double Way;   ///< mm along the direction
        double Drop;  ///< how much darker it gets there
    };
    /// Where it gets darker most quickly on the way outwards. Nothing outside the volume.
    std::optional<Edge> Find(const vec3d& point, const vec3d& outwards, double reach) const {
        // One sample more than needed on each side, as a drop takes two neighbours. A reach of 2
        // mm with steps of 0.3 gives count 8 and 19 samples from -9 to 9.
        const int count = int(std::ceil(reach / m_step)) + 1;
        std::vector<double> values;
        for (int i = -count - 1; i <= count + 1; ++i) {
            const auto value = Value(point + outwards * (i * m_step));
            // A single sample outside the volume discards the whole point, as the steepest place
            // might lie there.
            if (!value) return std::nullopt;
            values.push_back(*value);
        }
        const auto drop = [&](int i) { return values[std::size_t(i) - 1] - values[std::size_t(i) + 1]; };
        int best = 1;
        const int last = int(values.size()) - 2;
        for (int i = 1; i <= last; ++i) {
            if (drop(i) > drop(best)) best = i;
        }
        double between = 0;
        if (best > 1 && best < last) {
            // The top of a parabola through the best drop and its neighbours places the edge
            // between samples. Drops of 40, 100 and 80 bend by -80 and move it by 0.25 of a step.
            // On a level stretch there is no bend and the sample itself counts.
            const double bend = drop(best - 1) - 2 * drop(best) + drop(best + 1);
            if (bend < 0) between = 0.5 * (drop(best - 1) - drop(best + 1)) / bend;
        }
        // Index count + 1 is the point itself, so that much comes off before steps become
        // millimetres.
        return Edge{(best - count - 1 + between) * m_step, drop(best)};
    }

private:
    std::optional<double> Value(const vec3d& mm) const {
        const VoxelPoint at = m_volume.Convert3D_Raw(m_volume.Convertmm_3D({{mm.x, mm.y, mm.z}}));
        int low[3];
        double part[3];
        for (int a = 0; a < 3; ++a) {
            // The last voxel of an axis is excluded because the one after it is read too. Written
            // as a negation, it also turns away NaN.
            if (!(at.v[a] >= 0 && at.v[a] < m_volume.GetRawDims()[a] - 1)) return std::nullopt;
            low[a] = int(at.v[a]);
            part[a] = at.v[a] - low[a];
        }
        double value = 0;
        // The bits of corner choose the low or high neighbour along x, y and z: corner 5 is high
        // in x and z, low in y. The eight weights add up to 1.
        for (int corner = 0; corner < 8; ++corner) {
            const int x = corner & 1, y = corner >> 1 & 1, z = corner >> 2;
            value += (x ? part[0] : 1 - part[0]) * (y ? part[1] : 1 - part[1]) * (z ? part[2] : 1 - part[2]) *
                     m_volume.GetPixelValue(low[0] + x, low[1] + y, low[2] + z);
        }
        return value;
    }

    const TRawData& m_volume;
    double m_step;
};

// The value at a given part of the sorted order, by default the median. It works on a copy, since
// nth_element reorders, and needs at least one value.
template <class T>
T Middle(std::vector<T> values, double part = 0.5) {
    const auto at = values.begin() + std::ptrdiff_t(part * double(values.size() - 1));
    std::nth_element(values.begin(), at, values.end());
    return *at;
}

/// Pairs of the surface's points with edges of the volume, as they lie now.
struct Pairs {
    // An index means the same pair in each of the lists. Weights stays empty when no point found
    // an edge.
    std::vector<vec3f> Points, Normals, Goals;
    std::vector<double> Ways;
    std::vector<float> Weights;

    Pairs(const Surface& surface, const Edges& edges, const Matrix& move, double reach, double side) {
        std::vector<double> drops;
        for (std::size_t i = 0; i < surface.Points.size(); ++i) {
            const vec3f point = ml::registration::MovePoint(move, vec3f(surface.Points[i]));
            const vec3f normal = ml::registration::MoveNormal(move, vec3f(surface.Normals[i]));
            const auto edge = edges.Find(vec3d(point), vec3d(normal) * side, reach);
            // Find looks a little farther than reach, so what it found beyond is dropped here.
            if (!edge || std::abs(edge->Way) > reach) continue;
            Points.push_back(point);
            Normals.push_back(normal);
            Goals.emplace_back(vec3d(point) + vec3d(normal) * (side * edge->Way));
            Ways.push_back(edge->Way);
            drops.push_back(edge->Drop);
        }
        if (drops.empty()) return;
        // Teeth stand out clearly, where lips and gums touch there is no edge. What differs much from the rest is
        // another body's.
        const double clear = 0.4 * Middle(drops, 0.9);
        std::vector<double> distances;
        for (std::size_t i = 0; i < drops.size(); ++i) {
            if (drops[i] >= clear) distances.push_back(std::abs(Ways[i]));
        }
        // Three times the median distance, but at least 0.15 mm, so that a close fit doesn't begin
        // to throw out good pairs.
        const double limit = std::max(0.15, 3 * Middle(distances));
        for (std::size_t i = 0; i < drops.size(); ++i) {
            // The weight falls smoothly with distance: 1 at none, about 0.56 at half the limit and
            // 0 from the limit on.
            const double ratio = Ways[i] / limit, rest = std::max(0., 1 - ratio * ratio);
            Weights.push_back(drops[i] >= clear ? float(rest * rest) : 0);
        }
    }

    std::size_t Used() const {
        return std::size_t(std::count_if(Weights.begin(), Weights.end(), [](float w) { return w > 0; }));
    }
    /// How far whole pieces of the surface, as wide as a cusp, stay away on average. Noise and blur leave next to
    /// nothing of that; another patient's teeth do.
    double Misshape() const {
        constexpr double piece = 4;  // mm
        struct Sum {
            double Way = 0, Weight = 0;
        };
        std::map<std::array<int, 3>, Sum> sums;
        Sum all;
        for (std::size_t i = 0; i < Weights.size(); ++i) {
            if (Weights[i] <= 0) continue;
            std::array<int, 3> cell;
            // Rounded down with floor: a plain cast would join the pieces on both sides of 0 into
            // one of double width.
            for (std::size_t a = 0; a < 3; ++a) cell[a] = int(std::floor(Points[i][a] / piece));
            for (Sum* const sum : {&sums[cell], &all}) sum->Way += Ways[i] * Weights[i], sum->Weight += Weights[i];
        }
        const double usual = all.Way / std::max(1., all.Weight);  // the edge may lie a little outside or inside
        // Two pieces of equal weight that stay 0.3 and -0.1 mm away have 0.1 as the usual
        // distance, and each differs from it by 0.2.
        double away = 0, weight = 0;
        for (const auto& [cell, sum] : sums) {
            // Too few pairs to tell shape from noise.
            if (sum.Weight < 3) continue;
            away += std::abs(sum.Way / sum.Weight - usual) * sum.Weight, weight += sum.Weight;
        }
        // With no piece to judge, the answer is the worst and not a perfect 0.
        return weight > 0 ? away / weight : HUGE_VAL;
    }
    double MeanDistance() const {
        double sum = 0;
        for (std::size_t i = 0; i < Weights.size(); ++i) sum += Weights[i] > 0 ? std::abs(Ways[i]) : 0;
        return sum / double(std::max<std::size_t>(1, Used()));
    }
};

}  // namespace

// The axis may have any length but 0. Turns are right-handed, with the matrix by rows: 90 degrees
// about z take x to y.
Matrix Turn(const vec3d& axis, double degrees) {
    const vec3d u = normalized(axis);
    const double c = std::cos(degrees * M_PI / 180), s = std::sin(degrees * M_PI / 180), d = 1 - c;
    return {c + u.x * u.x * d,
            u.x * u.y * d - u.z * s,
            u.x * u.z * d + u.y * s,
            0,
            u.y * u.x * d + u.z * s,
            c + u.y * u.y * d,
            u.y * u.z * d - u.x * s,
            0,
            u.z * u.x * d - u.y * s,
            u.z * u.y * d + u.x * s,
            c + u.z * u.z * d,
            0,
            0,
            0,
            0,
            1};
}

// The product step times before: a point goes through before first. Swapping the two gives another
// place.
Matrix Then(const Matrix& step, const Matrix& before) {
    Matrix both{};
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column) {
            for (int k = 0; k < 4; ++k) both[4 * row + column] += step[4 * row + k] * before[4 * k + column];
        }
    }
    return both;
}

Surface Around(const ItemMesh& mesh, const std::vector<vec3d>& marked, double radius) {
    const auto points = mesh.Points();
    // Without marks every point counts as near and the radius plays no part.
    std::vector<char> near(points.size(), marked.empty());
    for (std::size_t i = 0; i < points.size(); ++i) {
        for (const vec3d& centre : marked) near[i] |= distance2(vec3d(points[i]), centre) <= radius * radius;
    }
    std::vector<vec3d> normals(points.size());
    for (const ml::triangle_ids& ids : mesh.Triangles()) {
        const vec3d corner(points[ids[0]]);
        // Left unnormalised, its length is twice the triangle's area, so larger triangles weigh
        // more in the normals of their corners.
        const vec3d normal = cross(vec3d(points[ids[1]]) - corner, vec3d(points[ids[2]]) - corner);
        for (const auto id : ids) normals[id] += normal;
    }
    std::vector<std::size_t> chosen;
    for (std::size_t i = 0; i < points.size(); ++i) {
        // Points that belong to no triangle, or whose normals cancel out, have no direction to
        // search along.
        if (near[i] && length2(normals[i]) > 0) chosen.push_back(i);
    }
    Surface surface;
    // Keeps the result at 6000 points or fewer: 15000 chosen ones give every third, which is 5000.
    const std::size_t each = chosen.size() / Samples + 1;
    for (std::size_t i = 0; i < chosen.size(); i += each) {
        surface.Points.emplace_back(points[chosen[i]]);
        surface.Normals.push_back(normalized(normals[chosen[i]]));
    }
    return surface;
}

// Adds up the drops along the normals and against them, on every tenth point, and takes the side
// where brightness falls more. A tie goes to the normals as they are. The place must already be
// roughly right, as edges are sought within about 2 mm.
double OutwardSide(const Surface& surface, const TRawData& volume, const Matrix& place) {
    const Edges edges(volume);
    const auto contrast = [&](double side) {
        double sum = 0;
        for (std::size_t i = 0; i < surface.Points.size(); i += 10) {
            const vec3f at = ml::registration::MovePoint(place, vec3f(surface.Points[i]));
            const vec3f normal = ml::registration::MoveNormal(place, vec3f(surface.Normals[i]));
            if (const auto edge = edges.Find(vec3d(at), vec3d(normal) * side, 2)) sum += edge->Drop;
        }
        return sum;
    };
    return contrast(1) >= contrast(-1) ? 1 : -1;
}

std::optional<Fit> Approach(const Surface& surface, const TRawData& volume, Matrix place, double side, double reach) {
    const Edges edges(volume);
    constexpr int steps = 16;
    for (int step = 0; step < steps; ++step) {
        // The reach shrinks so that far edges draw the surface in at first and don't disturb it
        // later. From 3 mm it comes down to the least reach of 0.7 at the tenth step and stays
        // there.
        const Pairs pairs(surface, edges, place, std::max(0.7, reach * (1 - step / (0.7 * steps))), side);
        if (pairs.Used() < 50) return std::nullopt;
        const auto move = ml::registration::fit_planes(pairs.Points, pairs.Goals, pairs.Normals, pairs.Weights);
        if (!move) return std::nullopt;
        // The pairs were made with points already in place, so the new move comes after the old
        // one.
        place = Then(*move, place);
    }
    // Paired once more at the final place and with the full reach, so that the figures returned
    // belong to the place returned.
    const Pairs left(surface, edges, place, reach, side);
    const double share = double(left.Used()) / double(surface.Points.size());
    // Fewer than 12 percent of the points on an edge is no fit, however close those few are.
    return share < 0.12 ? std::nullopt : std::optional(Fit{place, left.MeanDistance(), share, 0, left.Misshape()});
}

double AlikeWithin(const TRawData& volume) {
    // Measured on scans of the same patient and of others, in voxels from 0.2 to 1 mm.
    const double voxel = volume.GetMaxSpacing();
    // Grows with the square of the voxel: 1 mm gives 0.08, while 0.3 mm would give 0.0163 and is
    // raised to 0.02.
    return std::max(0.02, 0.01 + 0.07 * voxel * voxel);
}

}  // namespace scanfit
