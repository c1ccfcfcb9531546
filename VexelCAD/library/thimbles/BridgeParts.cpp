/*
 * Takes a bridge apart into crowns that no longer touch, and builds the room that such a crown
 * takes up over its thimble. PartBridge first finds a plane for each pair of neighbours that touch
 * and gives it to both, facing opposite ways. Only then does it cut, as a tooth in the middle
 * needs the planes of both neighbours, and it looks for each neck on the crown already cut.
 * RoomOver uses the same planes to stop short of the neighbours.
 */
#include "VexelCAD/library/thimbles/BridgeParts.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/abutments/Rings.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/library/bridges/SectionEdges.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "VexelCAD/library/teeth/ToothText.h"

namespace thimbles {

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Gap = 0.08;  // mm, from a crown to the middle of the joint
constexpr double Far = 15;    // beyond any tooth

/// How far a surface reaches along a way.
std::array<double, 2> Extent(xPolyData* surface, const vec3d& way) {
    double from = 1e9, to = -1e9;
    for (const vec3f& p : surface->Points())
        from = std::min(from, dot(vec3d(p), way)), to = std::max(to, dot(vec3d(p), way));
    return {from, to};
}

/// The plane between two neighbours that hold the same thin slice of their joint: across the way along which they
/// overlap least.
Side FindSide(xPolyData* first, xPolyData* second, const vec3d& up) {
    constexpr double Step = std::numbers::pi / 180, Most = 25;
    const vec3d line = vec3d(second->GetPointsCenter()) - vec3d(first->GetPointsCenter());
    // Both ways are at right angles to up, which has to be of unit length. So turning between them
    // only swings the plane around up and never tilts it.
    const vec3d along = ml::normalized(line - up * dot(line, up)), across = cross(up, along);
    Side side;
    double least = 1e9, place = 0;
    for (double turn = -Most; turn <= Most; ++turn) {
        const vec3d way = along * std::cos(turn * Step) + across * std::sin(turn * Step);
        // If the first tooth reaches to 6.2 and the second begins at 5.8, they overlap by 0.4 and
        // the plane goes to 6.
        const double to = Extent(first, way)[1], from = Extent(second, way)[0];
        if (to - from < least) least = to - from, place = (to + from) / 2, side.way = way;
    }
    const vec3d middle = (vec3d(first->GetPointsCenter()) + vec3d(second->GetPointsCenter())) / 2.;
    side.at = middle + side.way * (place - dot(middle, side.way));
    return side;
}

/// Puts the side into the middle of what has to stay of the joint, and finds the top of that.
vec3d Measure(Side& side, xPolyData* tooth, const vec3d& up, double wanted) {
    constexpr double Most = 0.75;  // of a joint: the crowns need the rest
    const auto edges = bridges::SectionEdges(tooth, side.at, side.way);
    const vec3d across = cross(up, side.way);
    double low = 1e9, high = -1e9;
    for (const auto& edge : edges)
        for (const vec3d& p : edge) low = std::min(low, dot(p, up)), high = std::max(high, dot(p, up));
    // Adds up signed strips between the edges and height zero, with all that is higher pressed
    // down to the height. For a square 2 wide from 0 to 3, a height of 1 gives 2 for the top and
    // nothing for the bottom and the upright sides: 2 mm2. The edges have to run the same way
    // around; which way doesn't matter.
    const auto areaBelow = [&](double height) {
        double area = 0;
        for (const auto& [from, to] : edges)
            area += (std::min(dot(from, up), height) + std::min(dot(to, up), height)) / 2 * dot(to - from, across);
        return std::abs(area);
    };
    // A joint of 8 mm2 that should keep 9 keeps only 6.
    wanted = std::min(wanted, Most * areaBelow(high));
    double from = low, to = high;
    // The area grows with the height, so the right one stays between the two. 20 halvings narrow 5
    // mm down to a few millionths.
    for (int halving = 0; halving < 20; ++halving) {
        const double middle = (from + to) / 2;
        (areaBelow(middle) < wanted ? from : to) = middle;
    }
    double left = 1e9, right = -1e9;
    for (const auto& edge : edges)
        for (const vec3d& p : edge)
            if (dot(p, up) < to) left = std::min(left, dot(p, across)), right = std::max(right, dot(p, across));
    if (left < right) {
        side.at += across * ((left + right) / 2);
        side.width = (right - left) / 2;
    }
    return side.at + up * to;
}

/// All that lies beyond the side.
xPolyDataPtr Beyond(const Side& side, const vec3d& up) {
    const vec3d across = cross(up, side.way);
    std::array<vec3f, 8> corners;
    auto corner = corners.begin();
    // Begins 0.08 before the plane. The neighbour is cut likewise from its own side, so about 0.16
    // stay open between the two crowns.
    for (const double away : {-Gap, Far})
        for (const auto& [a, b] : {std::pair(-1., -1.), {1., -1.}, {1., 1.}, {-1., 1.}})
            *corner++ = vec3f(side.at + side.way * away + across * (a * Far) + up * (b * Far));
    return MakeBlock(corners);
}

Result<xPolyDataPtr> CutFree(const BridgeTooth& tooth, const std::vector<Side>& sides, Job& job) {
    xPolyDataPtr whole = MakePolyData();
    xMeshLibrary::CopyMesh(tooth.outside, whole.get(), false, false);
    if (const Status closed = xMeshLibrary::FillAllHoles(whole.get(), {.taut = true}, job); !closed)
        return tl::unexpected(closed.error());
    // Two steps for each side: the cut, and the choice of the largest piece, which drops splinters
    // that the cut leaves loose.
    SolidChain chain(std::move(whole), 2 * static_cast<int>(sides.size()), job);
    for (const Side& side : sides)
        chain.Subtract("Cut", Beyond(side, ml::normalized(vec3d(tooth.direction))).get()).KeepLargest("Cut");
    return chain.Take().map([](xPolyDataPtr&& crown) {
        // Cuts leave large triangles.
        constexpr float Fine = 0.4f;
        std::vector<unsigned char> held(crown->Points().size());
        xMeshLibrary::Subdivide(crown.get(), held, nullptr, Fine, 6);
        return std::move(crown);
    });
}

/// Where the crown comes to its end, at even steps around.
std::vector<double> FindFoot(const BridgeTooth& tooth, xPolyData* crown, const ml::frame& frame) {
    constexpr double Collar = 0.7, UnderPontic = 1.5;  // mm
    double low = 1e9;
    for (const vec3f& p : crown->Points()) low = std::min(low, frame.In(p).z);
    std::vector<double> foot(abutments::Columns, low + UnderPontic);
    if (!tooth.seat) return foot;
    std::vector<vec3f> ways;
    std::vector<double> heights;
    for (const vec3f& p : crowns::BorderOf(tooth.seat)) {
        const vec3d own = frame.In(p);
        // On the unit circle the border points differ only by their turn, so the nearest is the
        // one in that direction, however far out it lies. Its index then finds its height.
        ways.emplace_back(ml::normalized(vec3d(own.x, own.y, 0)));
        heights.push_back(own.z);
    }
    const ml::rtree::points tree(ways);
    for (int i = 0; i < abutments::Columns; ++i) {
        const double turn = 2 * std::numbers::pi * i / abutments::Columns;
        foot[i] = heights[tree.closest(vec3f(vec3d(std::cos(turn), std::sin(turn), 0))).id] + Collar;
    }
    return foot;
}

Result<std::vector<vec3f>> FindNeck(const BridgeTooth& tooth, const BridgePart& part,
                                    const std::vector<vec3d>& joints) {
    constexpr double Beside = 0.2, Slope = 1.2;  // mm
    constexpr int Smoothed = 6;
    const vec3d up = ml::normalized(vec3d(tooth.direction));
    const ml::frame frame = ml::frame::upright(
        tooth.seat ? ml::crest::middle_of(crowns::BorderOf(tooth.seat)) : vec3d(part.crown->GetPointsCenter()), up);
    std::vector<double> heights = FindFoot(tooth, part.crown.get(), frame);
    const auto wayOut = [&](int i) {
        const double turn = 2 * std::numbers::pi * i / abutments::Columns;
        return frame.x * std::cos(turn) + frame.y * std::sin(turn);
    };
    for (std::size_t s = 0; s < part.sides.size(); ++s) {
        const Side& side = part.sides[s];
        const vec3d across = cross(up, side.way);
        const double top = dot(joints[s] - frame.origin, up), away = dot(side.at - frame.origin, side.way);
        for (int i = 0; i < abutments::Columns; ++i) {
            const vec3d out = wayOut(i);
            const double towards = dot(out, side.way);
            // Ways that lead away from the neighbour never meet the joint's plane, and a joint
            // lower than the foot must not pull the neck down.
            if (towards <= 0 || top < heights[i]) continue;
            // Follows the way out to the joint's plane, 5 mm for a plane 4 mm off and a slant of
            // 0.8, and takes how far beyond the half width that is. Within it, the result is
            // negative.
            const double off = std::abs(dot(frame.origin + out * (away / towards) - side.at, across)) - side.width;
            // Full height up to 0.2 beside the joint, then evenly down to nothing at 1.4. At 0.8
            // the share is 0.5: a foot at 1 and a top at 3 give 2.
            const double share = std::clamp(1 - (off - Beside) / Slope, 0., 1.);
            heights[i] = std::lerp(heights[i], top, share);
        }
    }
    const auto tree = part.crown->polygon_tree();
    std::vector<vec3f> neck;
    for (int i = 0; i < abutments::Columns; ++i) {
        double height = 0;
        // A mean of 13 columns, wrapped around the end, so that raised places rise and fall
        // gradually. The sums go elsewhere, so no column sees a smoothed one.
        for (int k = -Smoothed; k <= Smoothed; ++k)
            height += heights[(i + k + abutments::Columns) % abutments::Columns] / (2 * Smoothed + 1);
        const vec3d out = wayOut(i), at = frame.origin + up * height;
        // Comes from outside to meet the outer surface first, and stops at the axis so that the
        // far side of the crown is never taken.
        const auto hit = tree->first_hit({at + out * Far, -out}, 0, Far);
        if (!hit)
            return Fail(Failure::Kind::NoResult,
                        "The crown is too low there for a thimble, or its direction leans too far.");
        neck.emplace_back(hit.point);
    }
    return neck;
}

tl::unexpected<Failure> OfTooth(const BridgeTooth& one, Failure failure) {
    if (failure.kind != Failure::Kind::Cancelled)
        failure.text = "Tooth " + ToothText(one.tooth).toStdString() + ": " + failure.text;
    return tl::unexpected(std::move(failure));
}

}  // namespace

Result<std::vector<BridgePart>> PartBridge(const std::vector<BridgeTooth>& row, double joint, Job& job) {
    std::vector<BridgePart> parts(row.size());
    std::vector<std::vector<vec3d>> joints(row.size());
    for (std::size_t i = 1; i < row.size(); ++i) {
        if (row[i - 1].outside->polygon_tree()->close_pairs(*row[i].outside->polygon_tree(), 0).empty()) continue;
        const vec3d up = ml::normalized(vec3d(row[i - 1].direction + row[i].direction));
        Side side = FindSide(row[i - 1].outside, row[i].outside, up);
        const vec3d top = Measure(side, row[i].outside, up, joint);
        parts[i - 1].sides.push_back(side);
        parts[i].sides.push_back({side.at, -side.way, side.width});
        // FindNeck pairs tops with sides by their index, so both lists must grow together.
        joints[i - 1].push_back(top), joints[i].push_back(top);
    }
    for (std::size_t i = 0; i < row.size(); ++i) {
        auto crown = CutFree(row[i], parts[i].sides, job);
        if (!crown) return OfTooth(row[i], crown.error());
        parts[i].crown = std::move(*crown);
        auto neck = FindNeck(row[i], parts[i], joints[i]);
        if (!neck) return OfTooth(row[i], neck.error());
        parts[i].neck = std::move(*neck);
    }
    return parts;
}

/// Ways out through the points of a neck around the frame's axis. They never turn back, also where the neck climbs
/// along a joint: walls along them would pass through each other.
static std::vector<vec3d> WaysOut(const std::vector<vec3f>& neck, const ml::frame& frame) {
    constexpr double Round = 2 * std::numbers::pi, Even = 0.01;
    std::vector<double> turns;
    for (const vec3f& p : neck) {
        const vec3d own = frame.In(p);
        const double turn = std::atan2(own.y, own.x);
        // Takes the shorter way around from the last turn, so the numbers run on where atan2
        // jumps: after 3.1, a -3.1 becomes 3.18.
        turns.push_back(turns.empty() ? turn : turns.back() + std::remainder(turn - turns.back(), Round));
    }
    const double start = turns.front(), sense = turns.back() < start ? -1 : 1;
    std::vector<double> least(turns.size()), most(turns.size());
    double highest = 0, lowest = Round;
    for (std::size_t i = 0, back = turns.size(); i < turns.size(); ++i) {
        // One pass from the front keeps the highest turn so far, one from the back the lowest
        // still to come. Their mean never falls: 0, 0.3, 0.2, 0.4 gives 0, 0.25, 0.25, 0.4.
        least[i] = highest = std::max(highest, (turns[i] - start) * sense);
        --back;
        most[back] = lowest = std::min(lowest, (turns[back] - start) * sense);
    }
    std::vector<vec3d> ways;
    for (std::size_t i = 0; i < turns.size(); ++i) {
        const double even = Round * static_cast<double>(i) / static_cast<double>(turns.size());
        // Equal neighbours would share a way; the hundredth of even steps mixed in keeps each one
        // ahead of the last.
        const double turn = start + sense * ((1 - Even) * (least[i] + most[i]) / 2 + Even * even);
        ways.push_back(frame.x * std::cos(turn) + frame.y * std::sin(turn));
    }
    return ways;
}

xPolyDataPtr RoomOver(xPolyData* thimble, const BridgePart& part, const vec3f& direction) {
    constexpr double Clear = 0.5, Over = Gap / 2, Above = 3;  // mm
    crowns::sheet room(thimble);
    const crowns::loop border = crowns::LongestBorder(room);
    const std::vector<vec3f> neck = room.At(border);
    const ml::frame frame = ml::frame::upright(ml::crest::middle_of(neck), ml::normalized(vec3d(direction)));
    double wide = 0, high = 0;
    for (const vec3f& p : part.crown->Points()) {
        const vec3d own = frame.In(p);
        wide = std::max(wide, std::hypot(own.x, own.y)), high = std::max(high, own.z);
    }
    std::vector<vec3f> floor, top;
    const std::vector<vec3d> ways = WaysOut(neck, frame);
    for (std::size_t i = 0; i < neck.size(); ++i) {
        const vec3d own = frame.In(neck[i]), &out = ways[i];
        const double radius = std::hypot(own.x, own.y);
        double reach = wide + Clear;
        // At a joint the room goes 0.04 past the plane: beyond its own crown, which ends 0.08
        // before it, and still short of the neighbour's. With the plane 4 off and a slant of 0.8
        // the reach is 5.05.
        for (const Side& side : part.sides)
            if (const double towards = dot(out, side.way); towards > 0)
                reach = std::min(reach, (dot(side.at - frame.origin, side.way) + Over) / towards);
        // Stays at least 0.02 outside the neck, or the floor could turn inwards under the thimble.
        const vec3d end = frame.origin + out * std::max(reach, radius + Over / 2);
        floor.emplace_back(end + frame.z * own.z);
        top.emplace_back(end + frame.z * (high + Above));
    }
    // Everything faces into the room first.
    const crowns::loop bottom = room.Add(floor), lid = room.Add(top);
    room.JoinPairs(border, bottom);
    room.JoinPairs(bottom, lid);
    const vec3f tip(frame.origin + frame.z * (high + Above));
    const int middle = room.Add({&tip, 1}).front();
    for (std::size_t i = 0; i < lid.size(); ++i) room.triangles.push_back({middle, lid[(i + 1) % lid.size()], lid[i]});
    // Swapping two corners turns a triangle around, so the whole body faces outwards at the end,
    // the thimble's part included.
    for (ml::triangle_ids& t : room.triangles) std::swap(t[0], t[1]);
    return room.ToMesh();
}

}  // namespace thimbles
