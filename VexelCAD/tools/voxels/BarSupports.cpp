/*
 * Finds the axis of a support from its mesh, and bends the line of a bar so that it meets the
 * supports within reach. RestOnSupports first chooses its targets along the unchanged line, then
 * moves each chosen point to its target and lets the neighbours follow, less so the further away
 * they are.
 */
#include "VexelCAD/tools/voxels/BarSupports.h"

#include <map>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/library/curves/points/PrincipalAxes.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// How far a support may be from the line, and how far the line bends on both sides of it, in mm.
constexpr double Reach = 6;

struct Target {
    vec3d place;
    double away;  ///< from the line as it was
};

}  // namespace

std::optional<BarSupport> FindBarSupport(const xVisualObject& object) {
    if (!object.GetMesh()->HasPoints()) return {};
    std::vector<std::array<float, 3>> directions;  // that of the greatest spread first
    xMeshLibrary::PointsEigenVectors(object.GetMesh()->GetPoints(), directions);
    const vec3d middle(object.GetMesh()->GetPointsCenter()), axis(directions.front().data());
    double low = 0, high = 0;
    for (const vec3f& p : object.GetMesh()->Points()) {
        // Measured in the object's frame; only the two ends are taken to the world. Values from -4
        // to 6 give an axis of length 10, whose centre isn't middle.
        const double along = dot(vec3d(p) - middle, axis);
        low = std::min(low, along);
        high = std::max(high, along);
    }
    constexpr double Shortest = 1e-3;
    // A mesh without extent gives no axis, as RestOnSupports divides by the squared length.
    if (!(high - low > Shortest)) return {};
    BarSupport support{middle + axis * low, middle + axis * high};
    for (vec3d* const end : {&support.from, &support.to})
        object.GetTransform()->TransformPoint(end->data(), end->data());
    return support;
}

void RestOnSupports(BarLine& line, const std::vector<BarSupport>& supports, const PlaceOnSupport& place) {
    const long count = std::ssize(line.points);
    std::map<long, Target> targets;
    for (const BarSupport& support : supports) {
        const vec3d way = support.to - support.from;
        long nearest = -1;
        double least = Reach;
        vec3d on;
        for (long i = 0; i < count; ++i) {
            const vec3d point(line.points[i]);
            // Kept within the support, so for a point beyond its end the end itself counts.
            const double share = std::clamp(dot(point - support.from, way) / length2(way), 0., 1.);
            const vec3d there = support.from + way * share;
            if (distance(there, point) >= least) continue;
            least = distance(there, point);
            nearest = i;
            on = there;
        }
        const auto known = targets.find(nearest);
        // A point of the line serves one support: the nearer one, or the earlier one if both are
        // equally near.
        if (nearest < 0 || (known != targets.end() && known->second.away <= least)) continue;
        targets[nearest] = {place(support, nearest, on), least};
    }

    const std::vector<vec3f> before = line.points;
    for (const auto& [point, target] : targets) {
        const vec3d shift = target.place - vec3d(before[point]);
        line.points[point] = vec3f(target.place);
        for (const long step : {-1L, 1L}) {
            std::vector<std::pair<long, double>> bent;  // with their way along the line
            double along = 0, reach = Reach;
            for (long i = point, n = 1; n < count; ++n) {
                const long next = line.closed ? (i + step + count) % count : i + step;
                if (next < 0 || next >= count) break;
                along += distance(before[next], before[i]);
                i = next;
                // Other targets and open ends must stay where they are, so the bend runs out
                // there. Its reach is thus known only after the walk, which is why the points are
                // collected first.
                const bool stays = targets.contains(i) || (!line.closed && (i == 0 || i == count - 1));
                if (stays) reach = std::min(reach, along);
                if (along >= reach) break;
                bent.emplace_back(i, along);
            }
            for (const auto& [i, away] : bent) {
                // Falls from 1 to 0 and is level at both ends. With a reach of 6 and a shift of 2,
                // a point 3 away has t = 0.5 and moves by 0.25 * 2 of the shift, which is 1.
                // Between two targets both bends add up.
                const double t = away / reach;
                line.points[i] += vec3f(shift * ((1 - t) * (1 - t) * (1 + 2 * t)));
            }
        }
    }
}
