/*
 * Builds the small meshes and point sets that the tests share. MakeBall, MakeCube and
 * MakeCrackedCube fill a list of points and a list of triangles and hand both to MakeMesh. The
 * order of points and triangles is part of the contract: tests name cube corners by id, and
 * MakeCrackedCube removes triangles by their place in the list.
 */
#pragma once

#include <cmath>
#include <random>
#include <vector>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"

using ml::vec3f;

// Points keep their order and equal ones are not united, so the ids in the triangles are places in
// the given list.
inline xPolyDataPtr MakeMesh(const std::vector<vec3f>& points, const std::vector<ml::triangle_ids>& triangles) {
    xPolyDataPtr mesh = MakePolyData();
    vtkNew<vtkPoints> coordinates;
    for (const vec3f& p : points) coordinates->InsertNextPoint(p.x, p.y, p.z);
    mesh->SetPoints(coordinates);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}

/// A closed ball of `rings` x 2 `rings` patches whose surface waves a little, like a scan's.
inline xPolyDataPtr MakeBall(int rings, float radius = 10, vec3f center = {}, float wave = 0) {
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    const int around = 2 * rings;
    const auto add = [&](double polar, double azimuth) {
        // The whole factors make the wave meet itself after a full turn and vanish at both poles,
        // so the surface closes.
        const double r = radius + wave * std::sin(7 * polar) * std::sin(9 * azimuth);
        points.push_back(center + vec3f(ml::vec3d(r * std::sin(polar) * std::cos(azimuth),
                                                  r * std::sin(polar) * std::sin(azimuth), r * std::cos(polar))));
    };
    // Point 0 is one pole, the rings follow and the other pole comes last; id() below counts on
    // this order. At least two rings are needed, or there is no ring for the poles to join.
    add(0, 0);
    for (int i = 1; i < rings; ++i)
        for (int k = 0; k < around; ++k) add(M_PI * i / rings, 2 * M_PI * k / around);
    add(M_PI, 0);
    // Rings count from 1, and k wraps so that the last patch ends at the first point. With 10
    // rings there are 20 points around: id(2, 0) is 21 and id(1, 20) is 1 again.
    const auto id = [&](int ring, int k) { return ml::triangle_ids::value_type{1 + (ring - 1) * around + k % around}; };
    const long long last = static_cast<long long>(points.size()) - 1;
    for (int k = 0; k < around; ++k) {
        triangles.push_back({0, id(1, k), id(1, k + 1)});
        triangles.push_back({last, id(rings - 1, k + 1), id(rings - 1, k)});
        for (int i = 1; i + 1 < rings; ++i) {
            triangles.push_back({id(i, k), id(i + 1, k), id(i + 1, k + 1)});
            triangles.push_back({id(i, k), id(i + 1, k + 1), id(i, k + 1)});
        }
    }
    return MakeMesh(points, triangles);
}

/// Eight corners, two triangles a side.
inline xPolyDataPtr MakeCube() {
    std::vector<vec3f> points;
    // The bits of the id are the coordinates, x lowest: corner 5 is binary 101 and lies at (1, 0,
    // 1).
    for (int i = 0; i < 8; ++i) points.emplace_back(float(i & 1), float(i >> 1 & 1), float(i >> 2));
    // Corners are ordered so that each triangle faces outwards, which makes the volume positive.
    return MakeMesh(points, {{0, 2, 3},
                             {0, 3, 1},
                             {4, 5, 7},
                             {4, 7, 6},
                             {0, 1, 5},
                             {0, 5, 4},
                             {2, 6, 7},
                             {2, 7, 3},
                             {0, 4, 6},
                             {0, 6, 2},
                             {1, 3, 7},
                             {1, 7, 5}});
}

/// The same, whose upper side has `pieces` x `pieces` squares with points of their own, a hair's breadth beside the
/// other sides' corners.
inline xPolyDataPtr MakeCrackedCube(int pieces) {
    const xPolyDataPtr cube = MakeCube();
    std::vector<vec3f> points(cube->Points().begin(), cube->Points().end());
    std::vector<ml::triangle_ids> triangles(cube->Triangles().begin(), cube->Triangles().end());
    // Triangles 2 and 3 are the cube's upper side, so this depends on the order in MakeCube.
    triangles.erase(triangles.begin() + 2, triangles.begin() + 4);
    const auto first = static_cast<long long>(points.size());
    for (int i = 0; i <= pieces; ++i)
        for (int k = 0; k <= pieces; ++k) {
            points.emplace_back(float(i) / float(pieces), float(k) / float(pieces), 1.00001f);
            // One step in i passes pieces + 1 points. With 2 pieces, i = 1 and k = 1 give a = 8 +
            // 3 + 1 = 12 and b = 15.
            const long long a = first + i * (pieces + 1) + k, b = a + pieces + 1;
            // The last row and column add points but begin no square.
            if (i == pieces || k == pieces) continue;
            triangles.push_back({a, b, b + 1});
            triangles.push_back({a, b + 1, a + 1});
        }
    return MakeMesh(points, triangles);
}

inline std::vector<vec3f> RandomPoints(int count, float size, unsigned seed = 1) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<float> place(-size, size);
    std::vector<vec3f> points(count);
    // The braces fix the order of the three draws, so the same seed fills x, y and z in the same
    // sequence.
    for (vec3f& p : points) p = {place(random), place(random), place(random)};
    return points;
}
