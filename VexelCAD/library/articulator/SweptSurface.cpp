/*
 * Samples how low a moving surface comes over some bodies, makes a sheet of the samples, and
 * presses meshes back to such a sheet. The sampling shoots one ray along `up` from each point of a
 * grid below the bodies, against the surface in each of its places. PressBelow shoots from the
 * points of one mesh at the other instead and moves them in place. ShareWay calls it with both
 * meshes in either role, so it changes the sheet as well as the bodies.
 */
#include "VexelCAD/library/articulator/SweptSurface.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <vector>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/parallel.h"

namespace articulator {

using ml::vec3d;
using ml::vec3f;

Result<xPolyDataPtr> SweptSurface(xPolyData& moving, std::span<const teeth::ToothPose> places,
                                  std::span<xPolyData* const> bodies, const vec3d& up, Job& job) {
    constexpr double Step = 0.1, Beside = 3, Below = 10, Above = 10;  // mm
    // Marks for grid points beside the boxes and for rays that hit nothing. Hits lie from 0 to
    // `reach`, so neither is mistaken for one.
    constexpr float Outside = -1, None = 1e9f;
    const ml::frame f = ml::frame::upright({}, normalized(up));
    std::vector<ml::box3d> boxes;
    ml::box3d all;
    for (xPolyData* const body : bodies) {
        ml::box3d& box = boxes.emplace_back();
        for (const vec3f& p : body->Points()) box.add(f.In(p));
        box.min -= vec3d(Beside, Beside, Below);
        box.max += vec3d(Beside, Beside, Above);
        all.add(box.min);
        all.add(box.max);
    }
    if (boxes.empty()) return MakePolyData();
    // One more for the fence post and one for the rest that the cast cuts off: 14.05 mm gives 140
    // + 2 columns, which reach to 14.1 mm.
    const long columns = static_cast<long>((all.max.x - all.min.x) / Step) + 2,
               rows = static_cast<long>((all.max.y - all.min.y) / Step) + 2;
    const double reach = all.max.z - all.min.z;
    std::vector<teeth::ToothPose> back;
    for (const teeth::ToothPose& place : places) back.push_back(place.Inverse());

    const auto at = [&](long i) {
        return vec3d(all.min.x + Step * static_cast<double>(i % columns),
                     all.min.y + Step * static_cast<double>(i / columns), all.min.z);
    };
    std::vector<float> height(static_cast<std::size_t>(columns * rows), Outside);
    const auto tree = moving.polygon_tree();
    std::atomic<long> done = 0;
    // Each row writes only its own part of `height`, so just the count of finished rows has to be
    // atomic.
    ml::alg::parallel_for(rows, [&](long row) {
        for (long i = row * columns; i < (row + 1) * columns && !job.IsCancelled(); ++i) {
            const vec3d p = at(i);
            if (std::ranges::none_of(boxes, [&](const ml::box3d& box) {
                    return p.x >= box.min.x && p.x <= box.max.x && p.y >= box.min.y && p.y <= box.max.y;
                }))
                continue;
            // The surface stays, and the ray moves.
            const vec3d from(f.Out(p));
            double nearest = None;
            // Rigid places keep lengths, so `t` is the same in the surface's own frame and one
            // tree serves them all. Each hit shortens the rays that follow.
            for (const teeth::ToothPose& pose : back)
                if (const auto hit = tree->first_hit({pose(from), pose.Turn(f.z)}, 0, std::min(reach, nearest)))
                    nearest = hit.t;
            height[static_cast<std::size_t>(i)] = static_cast<float>(nearest);
        }
        job.Report(static_cast<double>(++done) / static_cast<double>(rows));
    });
    if (job.IsCancelled()) return Cancelled();

    std::vector<vec3f> points;
    std::vector<long long> ids(height.size(), -1);
    for (std::size_t i = 0; i < height.size(); ++i) {
        if (height[i] == Outside || height[i] == None) continue;
        ids[i] = static_cast<long long>(points.size());
        points.push_back(f.Out(at(static_cast<long>(i)) + vec3d(0, 0, height[i])));
    }
    std::vector<ml::triangle_ids> triangles;
    for (long i = 0; i + columns + 1 < static_cast<long>(ids.size()); ++i) {
        // The last column has no neighbour to the right; i + 1 would be the start of the next row.
        if (i % columns == columns - 1) continue;
        const std::array<long long, 4> corners{ids[i], ids[i + 1], ids[i + columns + 1], ids[i + columns]};
        // A cell that lacks a corner stays open, which gives the sheet its border and holes.
        if (std::ranges::min(corners) < 0) continue;
        // The corners run counterclockwise as seen from above; taking them the other way round
        // makes the sheet face down to the bodies.
        triangles.push_back({corners[0], corners[2], corners[1]});
        triangles.push_back({corners[0], corners[3], corners[2]});
    }
    return MakeMesh(points, triangles);
}

std::size_t PressBelow(xPolyData& scan, xPolyData& sheet, const vec3d& up, double part) {
    if (!sheet.HasPointsPolys()) return 0;
    constexpr double Deepest = 5;  // mm; farther down lies another side of the scan
    const vec3d down = -normalized(up);
    const auto tree = sheet.polygon_tree();
    const auto points = scan.Points();
    std::atomic<std::size_t> moved = 0;
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        vec3f& p = points[static_cast<std::size_t>(i)];
        // A hit on the way down means that the point is behind the sheet. At z = 4 over a sheet at
        // z = 2 it moves to 2, or to 3 with a `part` of 0.5.
        const auto hit = tree->first_hit({vec3d(p), down}, 0, Deepest);
        if (!hit) return;
        p = vec3f(vec3d(p) + down * (hit.t * part));
        ++moved;
    });
    if (!moved) return 0;
    // The points were written directly, so the mesh has to be told before its normals are made
    // anew.
    scan.PointsModified();
    scan.ClearNormals();
    scan.ComputeNormals(false);
    return moved;
}

void ShareWay(xPolyData& sheet, std::span<xPolyData* const> bodies, const vec3d& up, xPolyData* natural) {
    // The order counts. Where the sheet is at 2 inside a body that ends at 4, it first rises to 3.
    // A natural sheet at 2 then takes it back to 2, and only after that are the bodies cut down to
    // it.
    for (xPolyData* const body : bodies) PressBelow(sheet, *body, -up, 0.5);
    if (natural) PressBelow(sheet, *natural, up);
    for (xPolyData* const body : bodies) PressBelow(*body, sheet, up);
}

}  // namespace articulator
