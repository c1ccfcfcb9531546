/*
 * Picks points by giving each a score and letting lowest_score from best.h find the lowest, which
 * is why a wish for the largest value appears as a negated score. Distances are compared squared,
 * and the root is taken just for the distance handed back. FarthestCorrespondingPointPair and
 * ClosestPoints walk through the points themselves, since the first judges pairs and the second
 * depends on where the previous search ended. CollectPointTreeIdsInBounds leaves the search to a
 * tree and only merges the ids.
 */
#include "VexelCAD/library/curves/points/ClosestPoints.h"

#include "VexelCAD/library/curves/points/best.h"
#include "VexelCAD/library/curves/points/write.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/views.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;
using ml::alg::lowest_score;
using ml::vtk::range::points;

long Count(std::span<const vec3f> all) {
    return static_cast<long>(all.size());
}

ml::alg::best_element<float> Closest(std::span<const vec3f> all, const vec3f& position) {
    return lowest_score<float>(Count(all), [&](long i) { return distance2(all[i], position); });
}

}  // namespace

long long FindClosestPoint(vtkPoints* set, const float* position, float& distance) {
    const auto best = Closest(points(set), vec3f(position));
    if (best.id >= 0) distance = std::sqrt(best.score);
    return best.id;
}

long long FindClosestPoint(vtkPoints* set, const double* position, double& distance) {
    const auto best = Closest(points(set), vec3f(position));
    if (best.id >= 0) distance = std::sqrt(best.score);
    return best.id;
}

long long FindClosestPoint(vtkPoints* set, const float* position) {
    return Closest(points(set), vec3f(position)).id;
}

long long FindClosestPoint(vtkPoints* set, const double* position) {
    return Closest(points(set), vec3f(position)).id;
}

long long FindClosestPointOnLine(vtkPoints* set, const float* origin, const float* direction,
                                 const float* planeNormal) {
    const auto all = points(set);
    const vec3f o(origin), d(direction), n = planeNormal ? vec3f(planeNormal) : vec3f();
    const float size2 = length2(d);
    // Written as a negation so that a NaN length is turned away along with zero; the score divides
    // by it.
    if (!(size2 > 0)) return -1;
    return lowest_score<float>(Count(all),
                               [&](long i) {
                                   // Takes the part along the normal out of the offset. Without a
                                   // normal, n is zero and the offset stays whole. The direction
                                   // itself is not flattened.
                                   const vec3f offset = all[i] - o, seen = offset - dot(n, offset) * n;
                                   return (length2(cross(d, seen)) / size2 + 1) * (length2(seen) + 1);
                               })
        .id;
}

long long FindClosestPointOnLineSegment(vtkPoints* set, const float* a, const float* b) {
    const auto all = points(set);
    const vec3f start(a), way = vec3f(b) - start;
    const float size2 = length2(way);
    return lowest_score<float>(Count(all),
                               [&](long i) {
                                   // Clamping keeps the foot of the perpendicular on the segment:
                                   // for a segment from x = 0 to 10 and a point at x = 14, t is
                                   // 1.4 and becomes 1, so the distance to b counts. A segment
                                   // without length is treated as the point a.
                                   const float t =
                                       size2 > 0 ? std::clamp(dot(all[i] - start, way) / size2, 0.f, 1.f) : 0.f;
                                   return distance2(all[i], start + t * way);
                               })
        .id;
}

void MaxPointAlongAxis(vtkPoints* set, const float* axis, float* point, bool reverse, const float* weights) {
    const auto all = points(set);
    ml::vec3d center;
    PointsCenter(set, center.data());
    const ml::vec3d unit = normalized(ml::vec3d(axis)) * (reverse ? -1. : 1.);
    const long id = lowest_score<float>(Count(all), [&](long i) {
                        const float offset = static_cast<float>(dot(ml::vec3d(all[i]) - center, unit));
                        // Negated, as the lowest score wins: offset 2 with weight 3 gives -6 and
                        // beats offset 5 with weight 1.
                        return weights ? -weights[i] * offset : -offset;
                    }).id;
    if (id >= 0) std::copy_n(all[id].data(), 3, point);
}

std::pair<long long, long long> FindClosestPairBetweenPoints(vtkPoints* a, vtkPoints* b) {
    const auto all = points(a);
    const ml::rtree::points tree(points(b));
    if (tree.empty()) return {-1, -1};
    // The score holds just the distance, so the partner in b is looked up once more for the
    // winner.
    const long id = lowest_score<float>(Count(all), [&](long i) { return tree.closest(all[i]).distance2; }).id;
    return id < 0 ? std::pair(-1LL, -1LL) : std::pair<long long, long long>(id, tree.closest(all[id]).id);
}

// A pair is worth the smaller of its two squared distances: 9 in one set and 4 in the other count
// as 4, which a threshold of 4 still rejects. Of equal pairs the first found stays. The work grows
// with the square of the number of points.
std::pair<long long, long long> FarthestCorrespondingPointPair(vtkPoints* a, vtkPoints* b, double threshold) {
    std::pair<long long, long long> best{-1, -1};
    if (!a || !b || a->GetNumberOfPoints() != b->GetNumberOfPoints()) return best;
    const long long count = a->GetNumberOfPoints();
    const auto apart = [](vtkPoints* set, long long i, long long k) {
        double p[3], q[3];
        set->GetPoint(i, p);
        set->GetPoint(k, q);
        return distance2(ml::vec3d(p), ml::vec3d(q));
    };
    double most = threshold;
    for (long long i = 0; i < count; ++i)
        for (long long k = i + 1; k < count; ++k) {
            const double inA = apart(a, i, k), inB = apart(b, i, k);
            if (!std::isfinite(inA) || !std::isfinite(inB) || !(std::min(inA, inB) > most)) continue;
            most = std::min(inA, inB);
            best = {i, k};
        }
    return best;
}

void ClosestPoints(vtkPoints* reference, vtkPoints* set) {
    constexpr std::size_t Ahead = 25;
    const auto wanted = points(reference), all = points(set);
    if (wanted.empty() || all.empty()) return;
    // The chosen points are gathered apart, because `all` is a view of the set that is overwritten
    // at the end.
    std::vector<vec3f> chosen;
    chosen.reserve(wanted.size());
    std::size_t best = 0;
    for (const vec3f& r : wanted) {
        double nearest = distance2(ml::vec3d(all[best]), ml::vec3d(r));
        // The window reaches 24 points past the best one and moves on with it: from 10 it covers
        // 11 to 34, and once 12 proves nearer it runs to 36. As `best` never goes back, the chosen
        // points keep the order of the curve, and one may be chosen repeatedly.
        for (std::size_t i = best + 1; i < std::min(best + Ahead, all.size()); ++i) {
            const double d = distance2(ml::vec3d(all[i]), ml::vec3d(r));
            if (d >= nearest) continue;
            nearest = d;
            best = i;
        }
        chosen.push_back(all[best]);
    }
    ml::write_points(chosen, set);
}

bool CollectPointTreeIdsInBounds(const ml::rtree::points& tree, const float* bounds, long long idLimit,
                                 ml::buffer<int>& ids) {
    if (!bounds || idLimit < 1 || tree.empty()) return false;
    // The bounds come as low and high for each axis in turn, while the box wants its two corners.
    const std::vector<int> found =
        tree.within(ml::box3f{{bounds[0], bounds[2], bounds[4]}, {bounds[1], bounds[3], bounds[5]}});
    std::vector<int> all(ids.begin(), ids.end());
    all.insert(all.end(), found.begin(), found.end());
    // Ids that were in the list before are held to the limit too: {7, 2} with 2 and 9 found and a
    // limit of 8 becomes {2, 7}. Sorting has to come before `unique`, which drops only
    // neighbouring duplicates.
    std::erase_if(all, [&](int id) { return id < 0 || id >= idLimit; });
    std::sort(all.begin(), all.end());
    all.erase(std::unique(all.begin(), all.end()), all.end());
    ids.assign(all.begin(), all.end());
    return true;
}

}  // namespace xMeshLibrary
