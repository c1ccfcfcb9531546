#include "VexelCAD/library/teeth/PlaceCrowns.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <ranges>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/AdaptToBite.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/library/teeth/placement/depths.h"

namespace teeth {
namespace {

using ml::vec3d;
using ml::vec3f;

constexpr double kFar = 1.5;                      ///< what is farther away isn't a neighbour to touch
constexpr double kDeepest = 4;                    ///< that a crown is looked for in the other jaw
constexpr double kNarrow = .7, kWide = 1.3;       ///< from cheek to tongue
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

bool IsFront(int tooth) {
    return tooth % 10 <= 3;
}

/// As the gap, the margin and the neighbours' sides ask for it.
Room FirstRoom(const Seat& seat, const Room& crown, std::span<const vec3f> points) {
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
    // Crowns narrow towards their necks. One that ended above the margin would be drawn out to it again, with a waist.
    // Of a back tooth the gum hides the rest: pressed into what is seen it would be as wide at its cusps as below.
    constexpr double Hidden = .65;
    double neck = std::max(line.low.z, top - 1.4 * size.z);
    if (!IsFront(seat.tooth) && !seat.isPontic) neck = std::min(neck, top - Hidden * size.z);
    if (seat.bulk) {
        // A low crown would stand upright up to its cusps, and be thicker there than its neighbours are.
        const std::vector<vec3d> all(points.begin(), points.end());
        const double row = (crown.low.y + crown.high.y) / 2;
        const auto usual = DepthOf(all, row), own = DepthOf(all, row, (top - neck) / size.z);
        if (usual && own) {
            const double scale = std::clamp(*seat.bulk * usual->Size() / own->Size(), kNarrow, kWide);
            const double origin = middle.x - own->Middle() * scale;
            return {{origin + crown.low.x * scale, from, neck}, {origin + crown.high.x * scale, to, top}};
        }
    }
    // Front teeth hardly bulge over their necks.
    const double bulge = IsFront(seat.tooth) ? .6 : 1;
    const double depth = std::max(.8 * size.x * std::clamp(width, .85, 1.15), line.high.x - line.low.x + bulge);
    return {{middle.x - depth / 2, from, neck}, {middle.x + depth / 2, to, top}};
}
/// `lean`: how far the crown leads to the tongue on each mm upwards.
ToothPose Fill(const Room& room, const Room& crown, double lean = 0) {
    ToothPose pose;
    for (int axis = 0; axis < 3; ++axis) {
        const double scale = (room.high[axis] - room.low[axis]) / (crown.high[axis] - crown.low[axis]);
        (axis == 0 ? pose.x : axis == 1 ? pose.y : pose.z)[axis] = scale;
        pose.origin[axis] = room.low[axis] - scale * crown.low[axis];
    }
    pose.z.x = lean * pose.z.z;
    pose.origin.x += lean * pose.origin.z;
    return pose;
}

/// How far the crown can go along the row until it touches; below 0 when it has to go back. `lowest`: above the margin,
/// from where on neighbours count, and not the gum.
double FreeWay(std::span<const vec3f> points, const Room& crown, const ToothPose& pose, const ToothPose& seat,
               const vec3d& way, double lowest, const std::vector<const ml::rtree::triangles*>& others) {
    const double sign = ml::dot(pose.y, way) > 0 ? 1 : -1;
    const double middle = (crown.low.y + crown.high.y) / 2, half = (crown.high.y - crown.low.y) / 2;
    return ml::alg::parallel_reduce(
        static_cast<long>(points.size()), kFar,
        [&](long begin, long end, double least) {
            for (long i = begin; i < end; ++i) {
                const vec3d p(points[i]);
                if ((p.y - middle) * sign < half * .6) continue;
                const vec3d place = pose(p);
                if (ml::dot(place - seat.origin, seat.z) < lowest) continue;
                // From the middle of the place, so that nothing is too deep in the crown to be seen.
                const double inside = ml::dot(place - seat.origin, way);
                const vec3d from = place - way * inside;
                for (const auto* other : others)
                    if (const auto hit = other->first_hit({from, way}, 0, inside + least))
                        least = std::min(least, hit.t - inside);
            }
            return least;
        },
        [](double a, double b) { return std::min(a, b); }, 512);
}

/// The value that this share of all falls below.
double Quantile(std::vector<double>& values, double share) {
    const auto at = values.begin() + static_cast<long>(share * static_cast<double>(values.size() - 1));
    std::ranges::nth_element(values, at);
    return *at;
}

/// How far the crown has to go down so that the other jaw isn't in the way of all that faces it. The rest gives way
/// later: a cusp that meets a fissure would make a whole crown too short.
double TooHigh(std::span<const vec3f> points, const Room& crown, const ToothPose& pose, xPolyData* opposite) {
    constexpr double Most = .75, Deepest = 8;
    std::vector<vec3f> upper;
    for (const vec3f& p : points)
        if (p.z > (crown.low.z + crown.high.z) / 2) upper.push_back(vec3f(pose(vec3d(p))));
    std::vector<double> ways;
    for (const float way : WaysToBite(upper, pose.z, std::array{opposite}, Deepest))
        if (way < kFar) ways.push_back(way);
    return ways.size() < upper.size() / 20 ? 0 : std::max(0.0, -Quantile(ways, Most));
}

/// How much higher a back tooth has to be to bite on the other jaw. 0 where that is too far away to be closed.
double TooLow(std::span<const vec3f> placed, const vec3d& up, xPolyData* opposite) {
    constexpr double Most = 1.2;  // mm
    const double way = std::ranges::min(WaysToBite(placed, up, std::array{opposite}, kDeepest));
    return way < Most ? std::max(0., way) : 0;
}
double TooLow(std::span<const vec3f> points, const ToothPose& pose, xPolyData* opposite) {
    std::vector<vec3f> placed;
    for (const vec3f& p : points) placed.push_back(vec3f(pose(vec3d(p))));
    return TooLow(placed, pose.z, opposite);
}

/// Upper front teeth pass in front of the lower ones. `inwards`: to the tongue.
vec3d TowardsOtherJaw(int tooth, const vec3d& inwards) {
    return ml::normalized(inwards) * (IsUpper(tooth) ? 1. : -1.);
}

/// How much a front tooth has to lean so that it passes the other jaw's. 0 where that bites on its edge, or in front.
double FindLean(const Seat& seat, std::span<const vec3f> points, const ToothPose& pose, xPolyData* opposite) {
    constexpr double Least = 1.5, Most = .35, Few = .02;
    std::vector<vec3f> upper;
    std::vector<double> heights, leans;
    const ToothPose back = seat.frame.Inverse();
    for (const vec3f& p : points) {
        const vec3d place = pose(vec3d(p));
        const double height = back(place).z;
        if (height < Least) continue;
        upper.push_back(vec3f(place));
        heights.push_back(height);
    }
    const std::vector<float> ways = WaysToBite(upper, TowardsOtherJaw(seat.tooth, pose.x), std::array{opposite}, 3);
    for (std::size_t i = 0; i < ways.size(); ++i)
        if (ways[i] < kFar) leans.push_back(ways[i] / heights[i]);
    if (leans.empty()) return 0;
    const double lean = std::min(0.0, Quantile(leans, Few));
    return lean < -Most ? 0 : lean * (IsUpper(seat.tooth) ? 1 : -1);
}

/// The same that brings its edge into the row of the others'.
double LeanInRow(const Seat& seat, std::span<const vec3f> points, const ToothPose& pose) {
    constexpr double Most = .35, Below = .5;  // of 1; and mm
    if (!seat.edge) return 0;
    const ToothPose place = seat.frame.Inverse() * pose;
    double top = 0, edge = 0;
    int count = 0;
    for (const vec3f& p : points) top = std::max(top, place(vec3d(p)).z);
    for (const vec3f& p : points)
        if (const vec3d q = place(vec3d(p)); q.z > top - Below) edge += q.x, ++count;
    return std::clamp((*seat.edge - edge / count) / top, -Most, Most);
}

/// Widens or narrows the crown until it touches its neighbours, and finds its height in the bite.
Result<ToothPose> Touch(const Seat& seat, xPolyData* body, std::vector<const ml::rtree::triangles*> beside,
                        xPolyData* opposite) {
    const std::span<const vec3f> points = body->Points();
    const Room crown = BoxOf(points);
    // Of the scan a pontic would only touch the gum, into which it may reach.
    if (seat.isPontic) beside.erase(beside.begin());
    Room room = FirstRoom(seat, crown, points);
    double lean = LeanInRow(seat, points, seat.frame * Fill(room, crown));
    const auto touchNeighbours = [&] {
        for (int round = 0; round < 6; ++round) {
            const ToothPose pose = seat.frame * Fill(room, crown, lean);
            // Between short crowns the gum reaches far up.
            const double lowest = std::max(.2 * room.high.z, std::min(1.5, .4 * room.high.z));
            const double right = FreeWay(points, crown, pose, seat.frame, seat.frame.y, lowest, beside);
            const double left = FreeWay(points, crown, pose, seat.frame, -seat.frame.y, lowest, beside);
            if (right < kFar) room.high.y = std::min(room.high.y + right, seat.mostHigh);
            if (left < kFar) room.low.y = std::max(room.low.y - left, seat.leastLow);
        }
    };
    touchNeighbours();
    if (opposite && IsFront(seat.tooth)) {
        const double more = FindLean(seat, points, seat.frame * Fill(room, crown, lean), opposite);
        lean += more;
        if (more != 0) touchNeighbours();
    }
    const vec3d usual = crown.high - crown.low;
    if (room.high.y - room.low.y < usual.y * kNarrowest)
        return Fail(Failure::Kind::NoResult,
                    "There is no room for tooth " + ToothText(seat.tooth).toStdString() + " between its neighbours.");
    for (int round = 0; opposite && round < 3; ++round)
        room.high.z -= TooHigh(points, crown, seat.frame * Fill(room, crown, lean), opposite);
    for (int round = 0; opposite && !IsFront(seat.tooth) && round < 3; ++round)
        room.high.z += TooLow(points, seat.frame * Fill(room, crown, lean), opposite);
    if (room.high.z - std::max(0., room.low.z) < usual.z * kLowest)
        return Fail(Failure::Kind::NoResult,
                    "There is no room for tooth " + ToothText(seat.tooth).toStdString() + " before the other jaw.");
    return seat.frame * Fill(room, crown, lean);
}

}  // namespace

Result<std::vector<ToothPose>> PlaceCrowns(std::span<const CrownSite> sites, xPolyData* jaw, xPolyData* antagonist,
                                           Job& job) {
    if (!jaw || !jaw->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan of the jaw is empty.");
    const auto seats = FindSeats(sites, jaw, job);
    if (!seats) return tl::unexpected(seats.error());
    xPolyData* const opposite = antagonist && antagonist->HasPointsPolys() ? antagonist : nullptr;
    std::vector<const ml::rtree::triangles*> beside{&seats->neighbours};
    std::vector<std::shared_ptr<const ml::rtree::triangles>> placed;
    std::vector<ToothPose> poses;
    for (const Seat& seat : seats->all) {
        if (job.IsCancelled()) return Cancelled();
        const auto tooth = FindLibraryTooth(seat.tooth);
        if (!tooth) return tl::unexpected(tooth.error());
        xPolyData* const body = (seat.isPontic ? (*tooth)->pontic : (*tooth)->crown).get();
        const auto pose = Touch(seat, body, beside, opposite);
        if (!pose) return tl::unexpected(pose.error());
        poses.push_back(*pose);
        beside.push_back(placed.emplace_back(PlacedTooth(body, *pose)->polygon_tree()).get());
    }
    return poses;
}

void ReachBite(xPolyData& crown, const vec3d& up, xPolyData* antagonist) {
    if (!antagonist || !antagonist->HasPointsPolys()) return;
    const vec3d way = ml::normalized(up);
    const std::span<vec3f> points = crown.Points();
    for (int round = 0; round < 3; ++round) {
        const double more = TooLow(points, way, antagonist);
        const auto [low, high] =
            std::ranges::minmax(points | std::views::transform([&](const vec3f& p) { return dot(vec3d(p), way); }));
        for (vec3f& p : points) p += vec3f(way * (more * (dot(vec3d(p), way) - low) / (high - low)));
    }
    crown.PointsModified();
    crown.ComputeNormals(false);
}

void ClearBite(xPolyData& crown, int tooth, const vec3d& up, const vec3d& inwards, xPolyData* antagonist) {
    if (!antagonist || !antagonist->HasPointsPolys()) return;
    constexpr double Overbite = 1.5;  // mm; deeper there may be gum
    if (IsFront(tooth)) AdaptToBite(crown, TowardsOtherJaw(tooth, inwards), std::array{antagonist}, 0.f, Overbite);
    AdaptToBite(crown, up, std::array{antagonist}, 0.f, kDeepest);
}

namespace {

/// How far an outline reaches around its middle, by directions across the tooth.
class Outline {
public:
    Outline(const ml::frame& tooth, std::span<const vec3f> points) {
        for (const vec3f& p : points) m_middle += Flat(tooth, p) / static_cast<double>(points.size());
        for (const vec3f& p : points) {
            const vec3d way = Flat(tooth, p) - m_middle;
            double& reach = m_reach[At(way)];
            reach = std::max(reach, ml::length(way));
        }
        for (int round = 0; round < 4; ++round) {
            const auto before = m_reach;
            for (int i = 0; i < Ways; ++i) {
                double sum = 0;
                int count = 0;
                for (int k = -1; k <= 1; ++k)
                    if (const double own = before[(i + k + Ways) % Ways]; own > 0) sum += own, ++count;
                if (count > 0) m_reach[i] = sum / count;
            }
        }
    }
    static vec3d Flat(const ml::frame& tooth, const vec3f& p) {
        const vec3d own = tooth.In(p);
        return {own.x, own.y, 0};
    }
    const vec3d& Middle() const { return m_middle; }
    /// Between two directions it changes evenly.
    double Reach(const vec3d& way) const {
        const double at = Turn(way), part = at - std::floor(at);
        const int i = static_cast<int>(at) % Ways;
        return m_reach[i] * (1 - part) + m_reach[(i + 1) % Ways] * part;
    }

private:
    static constexpr int Ways = 36;
    static double Turn(const vec3d& way) { return (std::atan2(way.y, way.x) / (2 * std::numbers::pi) + 1) * Ways; }
    static int At(const vec3d& way) { return static_cast<int>(std::lround(Turn(way))) % Ways; }
    vec3d m_middle;
    std::array<double, Ways> m_reach{};
};

/// The lower half of a crown gets wider or narrower towards the margin. Else it would have a waist above that.
void FitNeck(xPolyData& crown, const CrownSite& site, const vec3d& up) {
    const std::span<const vec3f> margin = site.margin;
    constexpr double Least = .7, Most = 1.6, Edge = .3, Below = .5;  // shares; mm
    const ml::frame tooth = ml::frame::upright({}, ml::normalized(up));
    const std::span<vec3f> points = crown.Points();
    const auto heights = std::ranges::minmax(points, {}, [&](const vec3f& p) { return dot(vec3d(p), tooth.z); });
    double line = 0, low = dot(vec3d(heights.min), tooth.z);
    for (const vec3f& p : margin) line += dot(vec3d(p), tooth.z) / static_cast<double>(margin.size());
    std::vector<vec3f> neck;
    if (!site.isWhole && line > low + Below) {  // it goes on below the margin
        low = line;
        for (const vec3f& p : points)
            if (std::abs(dot(vec3d(p), tooth.z) - line) < Below / 2) neck.push_back(p);
    } else {
        std::vector<std::pair<int, int>> rim;
        xMeshLibrary::BoundaryEdges(&crown, rim);
        for (const auto& [a, b] : rim) neck.push_back(points[a]);
    }
    const double half = (dot(vec3d(heights.max), tooth.z) - low) / 2;
    if (neck.size() < 12 || margin.size() < 12 || !(half > 0)) return;
    const Outline from(tooth, neck), to(tooth, margin);
    for (vec3f& p : points) {
        const double below = std::clamp(1 - (dot(vec3d(p), tooth.z) - low) / half, 0., 1.);
        if (below == 0) continue;
        const double part = below * below * (3 - 2 * below);
        const vec3d way = Outline::Flat(tooth, p) - from.Middle();
        const double reach = from.Reach(way);
        const double wider = reach > 0 ? std::clamp((to.Reach(way) + Edge) / reach, Least, Most) : 1;
        const vec3d move = (way * (wider - 1) + to.Middle() - from.Middle()) * part;
        p += vec3f(tooth.x * move.x + tooth.y * move.y);
    }
    crown.PointsModified();
    crown.ComputeNormals(false);
}

}  // namespace

xPolyDataPtr PlacedCrown(const CrownSite& site, xPolyData* shape, const ToothPose& pose, xPolyData* antagonist) {
    xPolyDataPtr crown = PlacedTooth(shape, pose);
    if (!site.margin.empty()) FitNeck(*crown, site, pose.z);
    ClearBite(*crown, site.tooth, pose.z, pose.x, antagonist);
    return crown;
}

}  // namespace teeth
