#include "VexelCAD/library/teeth/PlaceCrowns.h"

#include <algorithm>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/library/teeth/placement/seats.h"

namespace teeth {
namespace {

using ml::vec3d;
using ml::vec3f;

constexpr double kFar = 1.5;                      ///< what is farther away isn't a neighbour to touch
constexpr double kNarrowest = .4, kLowest = .25;  ///< of a crown's usual size; less is no crown

/// The room that a crown fills, in the seat's frame.
struct Room {
    vec3d low, high;
};
Room BoxOf(auto&& points) {
    Room box{vec3d(points[0]), vec3d(points[0])};
    for (const auto& p : points)
        for (int axis = 0; axis < 3; ++axis) {
            box.low[axis] = std::min<double>(box.low[axis], p[axis]);
            box.high[axis] = std::max<double>(box.high[axis], p[axis]);
        }
    return box;
}

/// As the gap and the margin ask for it.
Room FirstRoom(const Seat& seat, const Room& crown) {
    const Room line = BoxOf(seat.line);
    const vec3d size = crown.high - crown.low, middle = (line.low + line.high) / 2;
    const double usual = std::max(line.high.y - line.low.y + 1.5, size.y * .8);
    double from = seat.low, to = seat.high;
    if (!seat.hasLow && !seat.hasHigh)
        from = middle.y - usual / 2, to = middle.y + usual / 2;
    else if (!seat.hasLow)
        from = std::min(to - usual, line.low.y - .5);
    else if (!seat.hasHigh)
        to = std::max(from + usual, line.high.y + .5);
    const double width = (to - from) / size.y;
    const double top = seat.top > kLeastHeight ? seat.top : size.z * width;
    const double depth = std::max(size.x * std::clamp(width, .85, 1.15), line.high.x - line.low.x + 1);
    return {{middle.x - depth / 2, from, std::max(0.0, top - 1.4 * size.z)}, {middle.x + depth / 2, to, top}};
}
ToothPose Fill(const Room& room, const Room& crown) {
    ToothPose pose;
    for (int axis = 0; axis < 3; ++axis) {
        const double scale = (room.high[axis] - room.low[axis]) / (crown.high[axis] - crown.low[axis]);
        (axis == 0 ? pose.x : axis == 1 ? pose.y : pose.z)[axis] = scale;
        pose.origin[axis] = room.low[axis] - scale * crown.low[axis];
    }
    return pose;
}

/// How far the crown's upper part can go in a direction until it touches; below 0 when it has to go back. `axis`
/// is the one of the tooth that looks there.
double FreeWay(std::span<const vec3f> points, const Room& crown, const ToothPose& pose, const vec3d& start,
               const vec3d& way, int axis, const std::vector<const ml::rtree::triangles*>& others) {
    const vec3d along = axis == 1 ? pose.y : pose.z;
    const double sign = ml::dot(along, way) > 0 ? 1 : -1;
    const vec3d middle = (crown.low + crown.high) / 2, half = (crown.high - crown.low) / 2;
    return ml::alg::parallel_reduce(
        static_cast<long>(points.size()), kFar,
        [&](long begin, long end, double least) {
            for (long i = begin; i < end; ++i) {
                const vec3d p(points[i]);
                if ((p[axis] - middle[axis]) * sign < half[axis] * (axis == 1 ? .6 : 0)) continue;
                if (p.z < middle.z - half.z * .6) continue;
                // From the middle of the place, so that nothing is too deep in the crown to be seen.
                const vec3d place = pose(p);
                const double inside = ml::dot(place - start, way);
                const vec3d from = place - way * inside;
                for (const auto* other : others)
                    if (const auto hit = other->first_hit({from, way}, 0, inside + least))
                        least = std::min(least, hit.t - inside);
            }
            return least;
        },
        [](double a, double b) { return std::min(a, b); }, 512);
}

/// Widens or narrows the crown until it touches its neighbours, and lowers it until it is clear of the other jaw.
Result<ToothPose> Touch(const Seat& seat, xPolyData* body, const std::vector<const ml::rtree::triangles*>& beside,
                        const ml::rtree::triangles* opposite) {
    const std::span<const vec3f> points = body->Points();
    const Room crown = BoxOf(points);
    Room room = FirstRoom(seat, crown);
    for (int round = 0; round < 6; ++round) {
        const ToothPose pose = seat.frame * Fill(room, crown);
        const double right = FreeWay(points, crown, pose, seat.frame.origin, seat.frame.y, 1, beside);
        const double left = FreeWay(points, crown, pose, seat.frame.origin, -seat.frame.y, 1, beside);
        const double over =
            opposite ? FreeWay(points, crown, pose, seat.frame.origin, seat.frame.z, 2, {opposite}) : kFar;
        if (right < kFar) room.high.y += right;
        if (left < kFar) room.low.y -= left;
        if (over < 0) room.high.z += over;
    }
    const vec3d usual = crown.high - crown.low, found = room.high - room.low;
    if (found.y < usual.y * kNarrowest)
        return Fail(Failure::Kind::NoResult,
                    "There is no room for tooth " + ToothText(seat.tooth).toStdString() + " between its neighbours.");
    if (found.z < usual.z * kLowest)
        return Fail(Failure::Kind::NoResult,
                    "There is no room for tooth " + ToothText(seat.tooth).toStdString() + " before the other jaw.");
    return seat.frame * Fill(room, crown);
}

}  // namespace

Result<std::vector<ToothPose>> PlaceCrowns(std::span<const CrownSite> sites, xPolyData* jaw, xPolyData* antagonist,
                                           Job& job) {
    if (!jaw || !jaw->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan of the jaw is empty.");
    const auto seats = FindSeats(sites, jaw, job);
    if (!seats) return tl::unexpected(seats.error());
    const auto opposite = antagonist && antagonist->HasPointsPolys() ? antagonist->polygon_tree() : nullptr;
    std::vector<const ml::rtree::triangles*> beside{&seats->neighbours};
    std::vector<std::shared_ptr<const ml::rtree::triangles>> placed;
    std::vector<ToothPose> poses;
    for (const Seat& seat : seats->all) {
        if (job.IsCancelled()) return Cancelled();
        const auto tooth = FindLibraryTooth(seat.tooth);
        if (!tooth) return tl::unexpected(tooth.error());
        xPolyData* const body = (seat.isPontic ? (*tooth)->pontic : (*tooth)->crown).get();
        const auto pose = Touch(seat, body, beside, opposite.get());
        if (!pose) return tl::unexpected(pose.error());
        poses.push_back(*pose);
        beside.push_back(placed.emplace_back(PlacedTooth(body, *pose)->polygon_tree()).get());
    }
    return poses;
}

}  // namespace teeth
