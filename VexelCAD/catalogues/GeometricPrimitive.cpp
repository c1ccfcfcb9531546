/*
 * Builds closed triangle meshes of simple bodies by turning a profile of distances and heights
 * about the upright axis. MakeMesh checks the sizes that GetNames lists for the type, shapes a
 * profile from them and hands it to Revolve; a custom cross-section first goes through the
 * overload that cuts it at the axis. Profiles must run upwards on the outside, since the winding
 * of the triangles, and so which side faces out, follows from that order.
 */
#include "VexelCAD/catalogues/GeometricPrimitive.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/bars/BarShape.h"
#include "VexelCAD/library/mesh/poly_copy.h"

namespace {

using Type = TGeometricPrimitiveType;
/// Distances from the axis, and heights: upwards on the outside.
using Profile = std::vector<std::array<double, 2>>;
// Steps in a full turn, 3.6 degrees each. Shorter arcs take their share: Fine / 2 for a half turn,
// Fine / 4 for a quarter.
constexpr int Fine = 100;

// On the unit circle with both ends included, so steps + 1 points. A full turn therefore repeats
// its first point at the end.
Profile Arc(double from, double to, int steps) {
    Profile arc;
    for (int i = 0; i <= steps; ++i) {
        const double angle = from + (to - from) * i / steps;
        arc.push_back({std::cos(angle), std::sin(angle)});
    }
    return arc;
}

/// Turns the profile about the axis. An open one begins and ends on it.
xPolyDataPtr Revolve(const Profile& profile, bool isClosed, int sides, const std::array<double, 3>& scale = {1, 1, 1},
                     double start = 0) {
    vtkNew<vtkPoints> points;
    const auto add = [&](double radius, double height, double angle) {
        points->InsertNextPoint(scale[0] * radius * std::cos(angle), scale[1] * radius * std::sin(angle),
                                scale[2] * height);
    };
    const int count = static_cast<int>(profile.size());
    // The two ends of an open profile become single points instead of rings: the 51 points of a
    // sphere's half circle give 49 rings.
    const int first = isClosed ? 0 : 1, rings = isClosed ? count : count - 2;
    for (int ring = 0; ring < rings; ++ring)
        for (int k = 0; k < sides; ++k)
            add(profile[first + ring][0], profile[first + ring][1], start + 2 * std::numbers::pi * k / sides);
    std::vector<ml::triangle_ids> triangles;
    // Both indices wrap, which closes the seams without doubled points: with 4 sides, k = 4 is k =
    // 0 again, and after the last ring of a closed profile comes the first.
    const auto id = [&](int ring, int k) { return ml::triangle_ids::value_type{ring % rings * sides + k % sides}; };
    for (int ring = 0; ring < (isClosed ? rings : rings - 1); ++ring)
        for (int k = 0; k < sides; ++k) {
            triangles.push_back({id(ring, k), id(ring, k + 1), id(ring + 1, k + 1)});
            triangles.push_back({id(ring, k), id(ring + 1, k + 1), id(ring + 1, k)});
        }
    // The end points follow after the rings, at rings * sides and one further. Just their heights
    // count, so a cosine that isn't quite zero can't push them off the axis. The fans wind in
    // opposite ways, as one faces down and the other up.
    if (!isClosed) {
        const ml::triangle_ids::value_type bottom{rings * sides}, top{rings * sides + 1};
        add(0, profile.front()[1], 0);
        add(0, profile.back()[1], 0);
        for (int k = 0; k < sides; ++k) {
            triangles.push_back({bottom, id(0, k + 1), id(0, k)});
            triangles.push_back({top, id(rings - 1, k), id(rings - 1, k + 1)});
        }
    }
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}

/// What a closed outline encloses when it is turned. Where it crosses the axis, what lies beyond is cut off; nothing
/// when that happens more than once, or all lies beyond.
xPolyDataPtr Revolve(const bars::Outline& outline, double offset, int sides) {
    Profile profile;
    for (const auto& [x, y] : outline) profile.push_back({offset - x, y});
    std::reverse(profile.begin(), profile.end());  // the mirrored outline turned right
    const std::size_t count = profile.size();
    // Distances are negative beyond the axis. Points that all but touch it count as on it, so that
    // they make no tiny rings.
    const auto isOut = [&](std::size_t i) { return profile[i % count][0] > 1e-4; };
    std::vector<std::size_t> leaves, returns;  // the last points before it crosses the axis
    for (std::size_t i = 0; i < count; ++i)
        if (isOut(i) != isOut(i + 1)) (isOut(i) ? returns : leaves).push_back(i);
    // Without a crossing all points lie on one side, and the first one tells which.
    if (leaves.empty()) return count > 2 && isOut(0) ? Revolve(profile, true, sides) : nullptr;
    if (leaves.size() > 1) return nullptr;
    const auto onAxis = [&](std::size_t i) {
        const auto &a = profile[i], &b = profile[(i + 1) % count];
        // The height at which the edge meets the axis: from (-1, 0) to (3, 8) it is 0 + 8 * -1 /
        // -4 = 2. Just one of the two ends is out, so the divisor can't be zero.
        return std::array{0., a[1] + (b[1] - a[1]) * a[0] / (a[0] - b[0])};
    };
    Profile cut{onAxis(leaves[0])};
    // May run past the end of the profile, so the index wraps. It stops because a closed outline
    // that leaves the axis also returns to it.
    for (std::size_t i = leaves[0] + 1; isOut(i); ++i) cut.push_back(profile[i % count]);
    cut.push_back(onAxis(returns[0]));
    return Revolve(cut, false, sides);
}

}  // namespace

QStringList GeometricPrimitive::GetNames(Type type) {
    switch (type) {
        case Type::Sphere:
            return {"Radius"};
        case Type::Cylinder:
        case Type::Cone:
            return {"Radius", "Height", "Sides"};
        case Type::TruncatedCone:
            return {"Top_Radius", "Bottom_Radius", "Height", "Sides"};
        case Type::Torus:
            return {"Radius", "Width"};
        case Type::Tube:
            return {"Inner_Radius", "Outer_Radius", "Height", "Sides"};
        case Type::Box:
        case Type::Ellipsoid:
        case Type::HalfEllipsoid:
            return {"Size_X", "Size_Y", "Size_Z"};
        case Type::CustomCrossSection:
            return {"Offset", "Sides"};
        case Type::None:
            break;
    }
    return {};
}

xPolyDataPtr GeometricPrimitive::MakeMesh() const {
    constexpr double quarter = std::numbers::pi / 2;
    const QStringList names = GetNames(type);
    // Makes sure that at() below finds each size. An offset may be 0; another size of 0, a
    // negative one or a type without names gives null.
    if (names.isEmpty() || !std::all_of(names.begin(), names.end(), [&](const QString& name) {
            const auto found = parameters.find(name);
            return found != parameters.end() && (found->second > 0 || (found->second == 0 && name == "Offset"));
        }))
        return nullptr;
    const auto size = [&](const char* name) { return static_cast<double>(parameters.at(name)); };
    // Rounded, and at least 3: 5.6 gives 6, and 1 gives 3.
    const auto sides = [&] { return std::max(static_cast<int>(std::lround(size("Sides"))), 3); };
    const auto upright = [&](double bottom, double top) {
        const double half = size("Height") / 2;
        Profile profile{{0, -half}, {bottom, -half}, {top, half}, {0, half}};
        // A cone ends in the axis point itself. A ring of radius 0 would add triangles without
        // area.
        if (top == 0) profile.pop_back();
        return Revolve(profile, false, sides());
    };
    switch (type) {
        case Type::Sphere: {
            const double radius = size("Radius");
            return Revolve(Arc(-quarter, quarter, Fine / 2), false, Fine, {radius, radius, radius});
        }
        case Type::Box:
            // A turn with four sides. Starting at 45 degrees, the radius sqrt(0.5) puts the
            // corners at 0.5 to either side, which makes a unit cube for the sizes to scale.
            return Revolve({{0, -0.5}, {std::sqrt(0.5), -0.5}, {std::sqrt(0.5), 0.5}, {0, 0.5}}, false, 4,
                           {size("Size_X"), size("Size_Y"), size("Size_Z")}, quarter / 2);
        case Type::Cylinder:
            return upright(size("Radius"), size("Radius"));
        case Type::Cone:
            return upright(size("Radius"), 0);
        case Type::TruncatedCone:
            return upright(size("Bottom_Radius"), size("Top_Radius"));
        case Type::Ellipsoid:
            return Revolve(Arc(-quarter, quarter, Fine / 2), false, Fine,
                           {size("Size_X") / 2, size("Size_Y") / 2, size("Size_Z") / 2});
        case Type::HalfEllipsoid: {
            Profile half = Arc(0, quarter, Fine / 4);
            // The centre of the base closes the body below. The sizes scale a unit radius here, so
            // a Size_X of 4 reaches from -4 to 4, where the full ellipsoid reaches from -2 to 2.
            half.insert(half.begin(), {0, 0});
            return Revolve(half, false, Fine, {size("Size_X"), size("Size_Y"), size("Size_Z")});
        }
        case Type::Torus: {
            Profile ring = Arc(0, 4 * quarter, Fine);
            // Repeats the first point, to which a closed profile returns by itself.
            ring.pop_back();
            for (auto& [radius, height] : ring) {
                // Radius goes to the middle of the ring: with 10 and a width of 4 it reaches from
                // 8 to 12.
                radius = size("Radius") + radius * size("Width") / 2;
                height *= size("Width") / 2;
            }
            return Revolve(ring, true, Fine);
        }
        case Type::Tube: {
            // The radii may come in either order; equal ones leave no wall to build.
            const auto [inner, outer] = std::minmax({size("Inner_Radius"), size("Outer_Radius")});
            const double half = size("Height") / 2;
            if (inner == outer) return nullptr;
            return Revolve({{outer, -half}, {outer, half}, {inner, half}, {inner, -half}}, true, sides());
        }
        case Type::CustomCrossSection:
            return Revolve(bars::Resampled(section.GetOutline(), Fine), size("Offset"), sides());
        case Type::None:
            break;
    }
    return nullptr;
}
