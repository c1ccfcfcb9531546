/*
 * Gives tests a prepared tooth whose outline can be calculated anywhere. `At` walks from the
 * margin over shoulder, fillet, wall and rounding to the flat top, `Length` tells how long that
 * way is, and `Scan` turns points along it around the z axis into a mesh. The fillet's 0.3 mm
 * stands in both `At` and `Length` and has to be the same there.
 */
#pragma once

#include <cmath>
#include <functional>
#include <vector>

#include "VexelCAD/library/tests/shapes.h"

/// A prepared tooth by formulas: a body of revolution with a flat shoulder, walls of a given taper and a round top.
/// The margin is a circle in the plane z = 0.
struct Stump {
    double taper = 6, margin = 4, shoulder = 0.8, height = 4.5, round = 0.8;

    struct Place {
        double r, z;    ///< on the outline
        double nr, nz;  ///< looks out of the tooth
    };
    /// The outline `s` mm from the margin.
    Place At(double s) const {
        const double t = taper * M_PI / 180, fillet = 0.3, turn = M_PI / 2 - t;
        // Takes up to `length` off `s`, so the calls have to follow the outline. Once `s` is zero,
        // the place lies in the piece just taken: of s = 0.7 the shoulder takes 0.5, and 0.2
        // remains for the fillet. A shoulder below 0.3 would make the first piece negative.
        const auto step = [&](double length) {
            const double part = std::min(s, length);
            s -= part;
            return part;
        };
        const double flat = step(shoulder - fillet);
        if (s <= 0) return {margin - flat, 0, 0, 1};
        const double first = step(fillet * turn) / fillet, r0 = margin - shoulder + fillet;
        // The arc's middle lies outside the tooth, at radius `r0` and height `fillet`. At a =
        // `turn` the normal is that of the wall, so the two join without an edge.
        const auto corner = [&](double a) {
            return Place{r0 - fillet * std::sin(a), fillet * (1 - std::cos(a)), std::sin(a), std::cos(a)};
        };
        if (s <= 0) return corner(first);
        const Place foot = corner(turn);
        const double wall = step(Wall());
        if (s <= 0) return {foot.r - wall * std::sin(t), foot.z + wall * std::cos(t), std::cos(t), std::sin(t)};
        const Place top{foot.r - wall * std::sin(t), foot.z + wall * std::cos(t), std::cos(t), std::sin(t)};
        const double a = t + step(round * turn) / round, cr = top.r - round * top.nr, cz = top.z - round * top.nz;
        if (s <= 0) return {cr + round * std::cos(a), cz + round * std::sin(a), std::cos(a), std::sin(a)};
        return {std::max(cr - s, 0.), cz + round, 0, 1};
    }
    // Measured along the slope, so that the wall rises by exactly `height`: 4.5 gives 4.52.
    double Wall() const { return height / std::cos(taper * M_PI / 180); }
    double Length() const {
        // Everything before the flat top. The radius just past it is the way left to the axis:
        // 6.64 + 1.93 = 8.57 with the default sizes.
        const double turn = M_PI / 2 - taper * M_PI / 180, before = shoulder - 0.3 + 0.3 * turn + Wall() + round * turn;
        return before + At(before + 1e-9).r;
    }

    xPolyDataPtr Scan(double step = 0.1) const {
        std::vector<vec3f> points;
        std::vector<ml::triangle_ids> triangles;
        const int rings = static_cast<int>(Length() / step), around = static_cast<int>(2 * M_PI * margin / step);
        for (int i = 0; i < rings; ++i)
            for (int k = 0; k < around; ++k) {
                // Ring 0 is the margin. The last ring stops one step before the axis, which gets a
                // single point after the loops.
                const Place p = At(Length() * i / rings);
                const double turn = 2 * M_PI * k / around;
                points.push_back(vec3f(ml::vec3d(p.r * std::cos(turn), p.r * std::sin(turn), p.z)));
            }
        points.emplace_back(0.f, 0.f, static_cast<float>(At(Length()).z));
        const long long last = static_cast<long long>(points.size()) - 1;
        for (int k = 0; k < around; ++k) {
            const auto id = [&](int i, int n) { return 1LL * i * around + n % around; };
            for (int i = 0; i + 1 < rings; ++i) {
                triangles.push_back({id(i, k), id(i, k + 1), id(i + 1, k + 1)});
                triangles.push_back({id(i, k), id(i + 1, k + 1), id(i + 1, k)});
            }
            triangles.push_back({id(rings - 1, k), id(rings - 1, k + 1), last});
        }
        return MakeMesh(points, triangles);
    }
};
