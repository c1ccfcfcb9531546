/*
 * Lays a grid of round or square holes over a flattened surface and turns such holes into closed
 * bodies. The grid is laid out in the plane of the patch, and Lift carries centres and corners
 * back to the surface. Holes too near the border are dropped whole; the others have their
 * directions averaged with those of neighbouring cells and their outlines flattened to match.
 * MakeHoleBodies then extends each outline along its direction from one height to another.
 */
#include "VexelCAD/library/grafts/xMeshPattern.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>

#include "VexelCAD/library/mesh/MakeMesh.h"

using ml::vec3f;

namespace {

using Flat = FlatPatch::Flat;
using Cell = std::pair<int, int>;

// A hole of size 0.5 gets a cell of 1.67, so about 0.67 remains between neighbouring square holes.
constexpr float Share = 0.3f;  ///< of a cell, from its middle to the edge of its hole
// Outline puts 10 corners on each of the four sides of a square and has that 10 written out, so
// the two must change together.
constexpr int Corners = 40;

/// About the origin, with size 1.
std::array<Flat, Corners> Outline(xMeshPattern::PatternType type) {
    std::array<Flat, Corners> outline;
    for (int i = 0; i < Corners; ++i) {
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) / Corners;
        const float along = 1 - 2 * static_cast<float>(i % 10) / 10;
        // Each side starts exactly on a corner of the square and stops one step before the next.
        // For i = 10, along is 1 again and the second side begins at (-1, 1). Both shapes run
        // counterclockwise.
        const Flat sides[]{{along, 1}, {-1, along}, {-along, -1}, {1, -along}};
        outline[i] = type == xMeshPattern::PatternType::Circle ? Flat{std::cos(angle), std::sin(angle)} : sides[i / 10];
    }
    return outline;
}

/// Neighbours lead out nearly the same way, so that they don't run into each other above a hollow.
void SmoothWays(std::map<Cell, GraftHole>& holes) {
    constexpr int Passes = 2;
    for (int pass = 0; pass < Passes; ++pass) {
        // Sums are taken from a copy, so the result doesn't depend on the order in which cells are
        // visited.
        const auto before = holes;
        for (auto& [cell, hole] : holes) {
            vec3f sum;
            for (int i = -1; i <= 1; ++i)
                for (int k = -1; k <= 1; ++k)
                    if (const auto next = before.find({cell.first + i, cell.second + k}); next != before.end())
                        sum += next->second.out;
            // The hole's own direction is part of the sum. Where directions cancel out, it keeps
            // the one it had.
            if (length2(sum) > 0) hole.out = normalized(sum);
        }
    }
}

/// Exactly as large as it should be, whatever the surface does there.
void Straighten(GraftHole& hole, xMeshPattern::PatternType type, float size) {
    for (vec3f& p : hole.outline) {
        // Moves the corner along the hole's direction into the plane through its middle, which
        // needs a direction of unit length. Only circles are then set to their exact radius, while
        // squares keep their projected corners.
        p -= hole.out * dot(p - hole.middle, hole.out);
        if (type == xMeshPattern::PatternType::Circle) p = hole.middle + normalized(p - hole.middle) * size;
    }
}

}  // namespace

std::vector<GraftHole> xMeshPattern::GetHoles(const Layout& layout) const {
    const float cell = layout.shapeSize / Share;
    const Flat middle{m_patch->GetMiddle()[0] + layout.shift[0], m_patch->GetMiddle()[1] + layout.shift[1]};
    const float c = std::cos(layout.turn), s = std::sin(layout.turn);
    const auto at = [&](float x, float y) { return Flat{middle[0] + c * x - s * y, middle[1] + s * x + c * y}; };
    float farthest = 0;
    for (const Flat& p : m_patch->GetPlaces())
        farthest = std::max(farthest, std::hypot(p[0] - middle[0], p[1] - middle[1]));
    // Rounded up so that the grid covers the farthest place however it is turned. With 4 mm and
    // cells of 1.67 this gives 3, hence 7 by 7 cells to try.
    const int reach = static_cast<int>(farthest / cell) + 1;
    const auto outline = Outline(layout.type);
    std::map<Cell, GraftHole> holes;
    for (int row = -reach; row <= reach; ++row)
        for (int column = -reach; column <= reach; ++column) {
            const float x = static_cast<float>(column) * cell, y = static_cast<float>(row) * cell;
            const auto centre = m_patch->Lift(at(x, y));
            if (!centre || centre->toBorder <= layout.boundaryDistance) continue;
            GraftHole hole;
            for (const Flat& p : outline) {
                const auto corner = m_patch->Lift(at(x + layout.shapeSize * p[0], y + layout.shapeSize * p[1]));
                // Stopping here leaves the outline short of Corners, and the check after the loop
                // then drops the whole hole.
                if (!corner || corner->toBorder <= layout.boundaryDistance) break;
                hole.outline.push_back(corner->place);
                // The middle is the mean of the lifted corners, so on a curved surface it can lie
                // off the lifted centre.
                hole.middle += corner->place * (1.f / Corners);
                hole.out += corner->normal;
            }
            if (hole.outline.size() < Corners || !(length2(hole.out) > 0)) continue;
            hole.out = normalized(hole.out);
            holes.emplace(Cell(row, column), std::move(hole));
        }
    // Needs the complete grid, and must come before Straighten, which flattens each outline across
    // its final direction.
    SmoothWays(holes);
    std::vector<GraftHole> all;
    for (auto& [place, hole] : holes) {
        Straighten(hole, layout.type, layout.shapeSize);
        all.push_back(std::move(hole));
    }
    return all;
}

xPolyDataPtr MakeHoleBodies(const std::vector<GraftHole>& holes, float bottom, float top) {
    if (holes.empty()) return nullptr;
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const GraftHole& hole : holes) {
        const int first = static_cast<int>(points.size()), count = static_cast<int>(hole.outline.size());
        // The sum points to the side from which the outline runs counterclockwise, and its sign
        // against out decides the order of corners in the triangles.
        vec3f turn;
        for (int i = 0; i < count; ++i)
            turn += cross(hole.outline[i] - hole.middle, hole.outline[(i + 1) % count] - hole.middle);
        const bool left = dot(turn, hole.out) > 0;
        // Each height adds a ring and its middle. With 40 corners, the bottom ring is 0 to 39 and
        // its middle 40, and the top ring is 41 to 80 and its middle 81, all counted from first.
        for (const float height : {bottom, top}) {
            for (const vec3f& p : hole.outline) points.push_back(p + hole.out * height);
            points.push_back(hole.middle + hole.out * height);
        }
        // Corners are given as for a counterclockwise outline, and swapping two of them turns the
        // triangle over for the other kind. Faces point outward as long as bottom is less than
        // top.
        const auto add = [&](int a, int b, int c) {
            triangles.push_back(left ? ml::triangle_ids{first + a, first + b, first + c}
                                     : ml::triangle_ids{first + b, first + a, first + c});
        };
        for (int i = 0; i < count; ++i) {
            const int next = (i + 1) % count, above = count + 1;
            // The bottom fan runs against the outline and the top fan along it, so they face
            // opposite ways. Two more triangles close the wall between this corner and the next.
            add(next, i, count);
            add(above + i, above + next, above + count);
            add(i, next, above + next);
            add(i, above + next, above + i);
        }
    }
    return MakeMesh(points, triangles);
}
