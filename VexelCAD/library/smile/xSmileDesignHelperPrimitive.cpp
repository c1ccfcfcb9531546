/*
 * Makes the guides that lie over a patient's photograph, derives from them lines to draw and thin
 * plates in space, and changes them by mouse drags. A guide is a few points, two directions of its
 * own and the frame of its photograph; GetLines and MakePlanes work from these on each call, so a
 * change needs no update elsewhere. MakePlanes builds on GetLines and gives an empty mesh where
 * that finds no line. CreateSmileDesignHelperPrimitives lays the first guides onto the jaws and
 * sets planeEdge, which must be above zero for plates.
 */
#include "VexelCAD/library/smile/xSmileDesignHelperPrimitive.h"

#include <algorithm>
#include <limits>

#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/turned.h"
#include "VexelCAD/library/models/OrientedBox.h"

using ml::vec3d;
using ml::vec3f;
using Type = xSmileDesignHelperPrimitive::TPrimitiveType;

namespace {

/// From border to border of the photograph; empty when the line passes it by.
std::vector<vec3f> Across(const smile::PictureFrame& frame, const vec3f& from, const vec3f& along) {
    float least = std::numeric_limits<float>::lowest(), most = std::numeric_limits<float>::max();
    for (const auto& [axis, high, low] : {std::tuple(frame.horizontal, frame.bounds[0], -frame.bounds[1]),
                                          {frame.vertical, frame.bounds[2], -frame.bounds[3]}}) {
        const float start = dot(from - frame.middle, axis), speed = dot(along, axis);
        // Parallel to this pair of borders the line never crosses them, and the division below
        // would have no meaning.
        if (std::abs(speed) < 1e-6f) {
            if (start > high || start < low) return {};
            continue;
        }
        const auto [near, far] = std::minmax({(low - start) / speed, (high - start) / speed});
        least = std::max(least, near);
        most = std::min(most, far);
    }
    if (!(least < most)) return {};
    return {from + along * most, from + along * least};
}

/// Around its middle, with one edge along each unit vector.
xPolyDataPtr MakePlate(const vec3d& middle, const std::array<vec3d, 3>& axes, const vec3d& size) {
    const vec3d at(dot(middle, axes[0]), dot(middle, axes[1]), dot(middle, axes[2]));
    return MakeBoxes({{at - size / 2., at + size / 2.}}, axes);
}

}  // namespace

// Resetting the guide's own directions undoes the turn of a line or grid. A curve keeps its turn,
// because Rotate puts that into the points.
void xSmileDesignHelperPrimitive::SetDirections(const smile::PictureFrame& frame) {
    picture = frame;
    horizontal = frame.horizontal;
    vertical = frame.vertical;
}

std::vector<std::vector<vec3f>> xSmileDesignHelperPrimitive::GetLines() const {
    if (points.empty()) return {};
    const vec3f& base = points.front();
    switch (type) {
        case Type::HorizontalLine:
            return {Across(picture, base, horizontal)};
        case Type::VerticalLine:
            return {Across(picture, base, vertical)};
        case Type::Curve: {
            constexpr int Samples = 200;
            if (points.size() < 3) return {};
            auto line = xMeshLibrary::SampleSpline(points, Samples, false, SplineKochanek, true);
            line.push_back(points.back());
            return {line};
        }
        case Type::ProportionGrid: {
            // With the default scaling the uprights stand at 0, 16.18 and 26.18 to both sides, and
            // the level line reaches 29.18 each way.
            constexpr float Height = 50, Beyond = 3;
            std::vector<std::vector<vec3f>> lines{{base, base + vertical * Height}};
            const vec3f side = horizontal * (scaling[1] + Beyond);
            lines.push_back({base + side, base - side});
            for (const float away : {scaling[0], scaling[1], -scaling[0], -scaling[1]})
                lines.push_back({base + horizontal * away, base + horizontal * away + vertical * Height});
            return lines;
        }
    }
    return {};
}

xPolyDataPtr xSmileDesignHelperPrimitive::MakePlanes() const {
    constexpr double Thickness = 0.3;
    const auto lines = GetLines();
    // Guards the use of points below: where there are lines there is a first point, and a curve
    // has at least three. A line that misses the photograph comes as one empty entry, hence the
    // second test.
    if (lines.empty() || lines.front().size() < 2 || !(planeEdge > 0)) return MakePolyData();
    const vec3d origin(planeOrigin), base(points.front()), across(horizontal), up(vertical);
    const double edge = planeEdge;
    if (type == Type::ProportionGrid) {
        const vec3d depth = normalized(cross(up, across));
        // Just the part along the depth is taken, so the boxes stay in line with what is drawn.
        const vec3d middle = depth * dot(origin - base, depth);
        const std::array<vec3d, 3> axes{normalized(across), depth, normalized(cross(normalized(across), depth))};
        std::vector<Box> boxes;
        for (const auto& line : lines) {
            const vec3d at = (vec3d(line[0]) + vec3d(line[1])) / 2. + middle, way = vec3d(line[1]) - vec3d(line[0]);
            const bool isLevel = std::abs(dot(way, axes[0])) > length(way) / 2;
            const vec3d half = vec3d(isLevel ? length(way) : Thickness, edge, isLevel ? Thickness : length(way)) / 2.;
            const vec3d place(dot(at, axes[0]), dot(at, axes[1]), dot(at, axes[2]));
            boxes.push_back({place - half, place + half});
        }
        return MakeBoxes(boxes, axes);
    }
    const vec3d along = type == Type::VerticalLine ? up : across;
    vec3d thin = type == Type::HorizontalLine ? up : across;
    if (type == Type::Curve) thin = cross(vec3d(points[1]) - base, vec3d(points[2]) - base);
    thin = normalized(thin);
    if (length(thin) == 0) return MakePolyData();
    // For a curve, across may lean out of its plane; that part is taken off to keep the axes at
    // right angles.
    const vec3d x = normalized(along - thin * dot(along, thin));
    // The middle is the foot of the perpendicular from planeOrigin: with base at height 5 and the
    // origin at -3, a level plate lies 8 straight above the origin.
    return MakePlate(origin + thin * dot(base - origin, thin), {x, thin, cross(x, thin)}, {edge, Thickness, edge});
}

void xSmileDesignHelperPrimitive::Translate(const vec3f& from, const vec3f& to) {
    vec3f way = to - from;
    if (type == Type::HorizontalLine || type == Type::VerticalLine) {
        const bool level = type == Type::HorizontalLine;
        const vec3f& axis = level ? picture.vertical : picture.horizontal;
        const float at = dot(points.front() - picture.middle, axis);
        const float high = picture.bounds[level ? 2 : 0], low = -picture.bounds[level ? 3 : 1];
        // Held between the photograph's borders, along its own axis even if the line was turned:
        // at 20 with the border at 30, a drag of 15 moves it by 10. The max is there because
        // std::clamp needs ordered limits.
        way = axis * (std::clamp(at + dot(way, axis), low, std::max(low, high)) - at);
    }
    for (vec3f& p : points) p += way;
}

void xSmileDesignHelperPrimitive::Scale(const vec3f& from, const vec3f& to) {
    constexpr float Narrowest = 1;  // mm
    if (type != Type::ProportionGrid) return;
    // One factor changes both distances, so their ratio stays: a drag of 3.82 turns 16.18 and
    // 26.18 into 20 and 32.36. The lower limit also keeps the next division off zero.
    const float inner = std::max(Narrowest, scaling[0] + dot(to - from, horizontal));
    scaling = {inner, scaling[1] * inner / scaling[0]};
}

void xSmileDesignHelperPrimitive::Rotate(const vec3f& from, const vec3f& to) {
    const vec3f centre = points[type == Type::Curve ? 1 : 0];
    const vec3d axis = normalized(cross(vec3d(vertical), vec3d(horizontal)));
    const vec3d a(from - centre), b(to - centre);
    // The parts of a and b along the axis are left out, so a difference in depth between the two
    // mouse places doesn't change the angle.
    const double angle = std::atan2(dot(cross(a, b), axis), dot(a, b) - dot(a, axis) * dot(b, axis));
    const auto turn = [&](const vec3f& v) { return vec3f(ml::turned(vec3d(v), axis, angle)); };
    if (type == Type::Curve) {
        for (vec3f& p : points) p = centre + turn(p - centre);
    } else {
        horizontal = turn(horizontal);
        vertical = turn(vertical);
    }
}

namespace {

/// The foremost place of the jaws behind a point of the photograph, or the one that is seen next to it.
vec3f OntoJaws(const vec3f& point, const vec3d& front, const std::vector<xPolyData*>& jaws) {
    constexpr double Reach = 100;
    const vec3d start = vec3d(point) + front * Reach;
    // The ray runs from 100 before the point to 100 behind it. A hit shortens it for the jaws that
    // follow, so a later one wins just where it lies further to the front.
    double nearest = 2 * Reach;
    vec3f found = point;
    for (xPolyData* const jaw : jaws)
        if (const auto hit = jaw->polygon_tree()->first_hit({start, -front}, 0, nearest)) {
            nearest = hit.t;
            found = vec3f(hit.point);
        }
    if (nearest < 2 * Reach) return found;
    // No ray hit, so the jaw point with the least distance across the view is taken, whatever its
    // depth. Without jaw points the given point is returned.
    double least = std::numeric_limits<double>::max();
    for (xPolyData* const jaw : jaws)
        for (const vec3f& p : jaw->Points()) {
            const vec3d way = vec3d(p - point);
            if (const double away = length2(way - front * dot(way, front)); away < least) least = away, found = p;
        }
    return found;
}

}  // namespace

std::vector<xSmileDesignHelperPrimitive> smile::CreateSmileDesignHelperPrimitives(const PictureFrame& frame,
                                                                                  const std::vector<xPolyData*>& jaws) {
    const vec3f &c = frame.middle, &h = frame.horizontal, &v = frame.vertical;
    const vec3d front = normalized(cross(vec3d(h), vec3d(v)));
    ml::box3f room;
    for (xPolyData* const jaw : jaws)
        for (const vec3f& p : jaw->Points()) room.add(p);
    if (room.empty()) {
        constexpr float Around = 30;
        room.add(c);
        room.grow(Around);
    }
    std::vector<xSmileDesignHelperPrimitive> all;
    const auto add = [&](Type type, std::vector<vec3f> points, const std::array<float, 3>& color) {
        xSmileDesignHelperPrimitive& one = all.emplace_back();
        one.type = type;
        one.points = std::move(points);
        one.SetDirections(frame);
        one.planeOrigin = room.center();
        // The box's diagonal is long enough for a plane in any direction to cover its whole cut
        // through the box.
        one.planeEdge = length(room.max - room.min);
        one.color = color;
    };
    constexpr std::array<float, 3> red{1, 0, 0}, green{0, 1, 0}, blue{0, 0, 1}, magenta{1, 0, 1};
    constexpr float Side = 30, Corner = 20, Below = 10;
    for (const float height : {2.f, 8.f}) {
        constexpr float Sag = 5;
        const vec3f first = OntoJaws(c - h * Side + v * height, front, jaws);
        const vec3f low = OntoJaws(c + v * (height - Sag), front, jaws);
        // The third point mirrors the first, at its height and depth: with the first at -26 and
        // the low one at 0 along h, it stands at 26.
        add(Type::Curve, {first, low, first + h * (2 * std::abs(dot(low - first, h)))}, blue);
    }
    add(Type::HorizontalLine, {c}, magenta);
    add(Type::VerticalLine, {c}, magenta);
    add(Type::VerticalLine, {c + h * Corner}, red);
    add(Type::VerticalLine, {c - h * Corner}, red);
    add(Type::ProportionGrid, {c - v * Below}, green);
    return all;
}
