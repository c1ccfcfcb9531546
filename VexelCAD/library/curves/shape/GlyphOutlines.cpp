/*
 * Turns the outline of a FreeType glyph into closed polygons, grouped as outlines with their
 * holes. FreeType calls the four drawing functions, which collect contours in a `Builder` and cut
 * curved pieces into straight ones. Each contour becomes a `Shape` with its area, box and mean
 * point, and the number of larger shapes around it decides whether it is an outline or a hole.
 * Outlines open the groups first, then each hole joins the smallest outline directly around it.
 */
#include "VexelCAD/library/curves/shape/GlyphOutlines.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include "VexelCAD/library/curves/points/write.h"

namespace xMeshLibrary {
namespace {

// `Same` is a distance per axis and `LeastArea` an area, both in the units in which FreeType hands
// over the points.
constexpr double Same = 1e-6, LeastArea = 1e-3;

using point = std::array<double, 2>;
using contour = std::vector<point>;

bool AreSame(const point& a, const point& b) {
    return std::abs(a[0] - b[0]) <= Same && std::abs(a[1] - b[1]) <= Same;
}

/// Collects what FreeType draws. A drawing function returns 1 to stop it.
struct Builder {
    int steps;
    std::vector<contour> contours;

    // Leaves out a point that repeats the last one, which would give an edge without length.
    void Append(const point& p) {
        contour& c = contours.back();
        if (c.empty() || !AreSame(c.back(), p)) c.push_back(p);
    }
    /// A Bezier curve from the last point over `controls` to the last of them.
    int Draw(std::vector<point> controls) {
        // A curve needs a point to start from, so one that comes before any move stops the
        // drawing.
        if (contours.empty() || contours.back().empty()) return 1;
        controls.insert(controls.begin(), contours.back().back());
        // Repeated interpolation between neighbours (de Casteljau) serves both three and four
        // points. For (0, 0), (2, 4), (4, 0) at t = 0.5 it gives (1, 2) and (3, 2), then (2, 2). t
        // = 0 is left out because that point is already there, and the last step has t = 1 and
        // hits the end point exactly.
        for (int i = 1; i <= steps; ++i) {
            const double t = static_cast<double>(i) / steps;
            std::vector<point> p = controls;
            for (std::size_t left = p.size() - 1; left > 0; --left)
                for (std::size_t k = 0; k < left; ++k)
                    for (int axis = 0; axis < 2; ++axis) p[k][axis] = (1 - t) * p[k][axis] + t * p[k + 1][axis];
            Append(p[0]);
        }
        return 0;
    }
};

point From(const FT_Vector* v) {
    return {static_cast<double>(v->x), static_cast<double>(v->y)};
}

int MoveTo(const FT_Vector* to, void* data) {
    auto& builder = *static_cast<Builder*>(data);
    builder.contours.emplace_back();
    builder.Append(From(to));
    return 0;
}
int LineTo(const FT_Vector* to, void* data) {
    auto& builder = *static_cast<Builder*>(data);
    if (builder.contours.empty()) return 1;
    builder.Append(From(to));
    return 0;
}
int ConicTo(const FT_Vector* control, const FT_Vector* to, void* data) {
    return static_cast<Builder*>(data)->Draw({From(control), From(to)});
}
int CubicTo(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* data) {
    return static_cast<Builder*>(data)->Draw({From(control1), From(control2), From(to)});
}

// Twice the signed area of the triangle, positive when b lies to the left of the way from o to a.
double Cross(const point& o, const point& a, const point& b) {
    return (a[0] - o[0]) * (b[1] - o[1]) - (a[1] - o[1]) * (b[0] - o[0]);
}

struct Shape {
    contour points;
    point low, high, middle{};
    double area = 0;  // positive when counter-clockwise
    int depth = 0;    // how many others it lies in

    // Needs at least one point, which `MoveTo` sees to. FreeType draws each contour back to its
    // start, so the repeated end is dropped and the last edge closes by wrapping round.
    explicit Shape(contour all) : points(std::move(all)) {
        while (points.size() > 1 && AreSame(points.front(), points.back())) points.pop_back();
        low = high = points[0];
        for (std::size_t i = 0; i < points.size(); ++i) {
            const point &p = points[i], &next = points[(i + 1) % points.size()];
            // The shoelace sum: the square (0, 0), (2, 0), (2, 2), (0, 2) adds 0, 2, 2 and 0 to 4,
            // and run the other way it gives -4.
            area += (p[0] * next[1] - p[1] * next[0]) / 2;
            for (int axis = 0; axis < 2; ++axis) {
                low[axis] = std::min(low[axis], p[axis]);
                high[axis] = std::max(high[axis], p[axis]);
                middle[axis] += p[axis] / static_cast<double>(points.size());
            }
        }
    }
    bool Holds(const point& p) const {
        bool inside = false;
        for (std::size_t i = 0, before = points.size() - 1; i < points.size(); before = i++) {
            const point &a = points[before], &b = points[i];
            const double dx = b[0] - a[0], dy = b[1] - a[1], along = (p[0] - a[0]) * dx + (p[1] - a[1]) * dy;
            // A point on an edge counts as inside. It must be in line with the edge, and `along`
            // must lie between 0 and the squared length of the edge.
            if (std::abs(Cross(a, p, b)) <= Same && along >= -Same && along <= dx * dx + dy * dy + Same) return true;
            // Of an edge's two ends only one side of the comparison includes equality, so a corner
            // shared by two edges is not counted twice. Level edges fail the first test, which
            // also keeps the division from being by zero.
            if ((p[1] < b[1]) != (p[1] < a[1]) && p[0] < (p[1] - b[1]) * (a[0] - b[0]) / (a[1] - b[1]) + b[0])
                inside = !inside;
        }
        return inside;
    }
    bool Holds(const Shape& other) const {
        for (int axis = 0; axis < 2; ++axis)
            if (other.low[axis] < low[axis] - Same || other.high[axis] > high[axis] + Same) return false;
        return Holds(other.middle);
    }
    GlyphOutlineGroup::Contour ToPoints() const {
        std::vector<ml::vec3f> all;
        for (const point& p : points) all.emplace_back(static_cast<float>(p[0]), static_cast<float>(p[1]), 0.f);
        GlyphOutlineGroup::Contour result(vtkPoints::New());
        ml::write_points(all, result.get());
        return result;
    }
};

}  // namespace

std::vector<GlyphOutlineGroup> BuildGlyphOutlineGroups(FT_GlyphSlot slot, unsigned short curveSteps) {
    if (!slot || slot->format != FT_GLYPH_FORMAT_OUTLINE) return {};
    // At least one step, as with zero a curved piece would add no points at all.
    Builder builder{std::max<int>(1, curveSteps), {}};
    const FT_Outline_Funcs functions{MoveTo, LineTo, ConicTo, CubicTo, 0, 0};
    if (FT_Outline_Decompose(&slot->outline, &functions, &builder) != 0) return {};

    std::vector<Shape> shapes;
    for (contour& c : builder.contours)
        if (Shape shape(std::move(c)); shape.points.size() > 2 && std::abs(shape.area) > LeastArea)
            shapes.push_back(std::move(shape));
    // The larger area needed here keeps a shape from holding itself, and two equal contours from
    // holding each other.
    for (Shape& inner : shapes)
        for (const Shape& outer : shapes)
            if (std::abs(outer.area) > std::abs(inner.area) + LeastArea && outer.Holds(inner)) ++inner.depth;

    std::vector<GlyphOutlineGroup> groups;
    std::vector<const Shape*> outers;
    for (Shape& shape : shapes) {
        // Nesting decides, not the direction in which the font draws. In a letter inside a ring,
        // the ring's outer edge has depth 0, its inner edge 1, the letter 2 and an opening in the
        // letter 3.
        const bool isHole = shape.depth % 2 == 1;
        // Done before `ToPoints`, which keeps the order, and for holes too. `area` keeps its old
        // sign, but from here on only its size is used.
        if ((shape.area > 0) == isHole) std::reverse(shape.points.begin(), shape.points.end());
        if (isHole) continue;
        groups.push_back({shape.ToPoints(), {}});
        outers.push_back(&shape);
    }
    // A second pass, because a hole can come before its outline. `groups` and `outers` share their
    // indices.
    for (const Shape& hole : shapes) {
        if (hole.depth % 2 == 0) continue;
        long parent = -1;
        for (std::size_t i = 0; i < outers.size(); ++i)
            if (outers[i]->depth + 1 == hole.depth && outers[i]->Holds(hole) &&
                (parent < 0 || std::abs(outers[i]->area) < std::abs(outers[parent]->area)))
                parent = static_cast<long>(i);
        if (parent >= 0) groups[parent].holes.push_back(hole.ToPoints());
    }
    return groups;
}

}  // namespace xMeshLibrary
