/*
 * Supplies the registration tests with partial scans and with a measure of how well a known move
 * was undone. MakePartOfScan cuts a range out of a synthetic scan, and two overlapping ranges give
 * a pair to register. The test moves one part, runs the registration, and builds a Misfit from the
 * moved part, the result and the move.
 */
#pragma once

#include <vtkTransform.h>

#include "VexelCAD/library/curves/registration/xIterativeClosestPointTransform.h"
#include "VexelCAD/library/curves/tests/curves.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "testing/phantom/head.h"

/// The part of a jaw's scan from the quantile `from` to `to` of its width.
inline xPolyDataPtr MakePartOfScan(const phantom::Head& head, const phantom::ScanOptions& options, double from,
                                   double to) {
    const phantom::Mesh scan = head.Scan(options);
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    std::vector<float> across;
    for (const auto& p : scan.points) {
        points.emplace_back(p[0], p[1], p[2]);
        across.push_back(p[0]);
    }
    std::sort(across.begin(), across.end());
    // Picks by rank and rounds down: with 101 points, 0.588 gives entry 58. Ranges thus stand for
    // shares of the points, however unevenly these are spread.
    const auto at = [&](double part) { return across[static_cast<std::size_t>(part * double(across.size() - 1))]; };
    const float low = at(from), high = at(to);
    std::vector<unsigned char> keepTriangles, keepPoints(points.size());
    for (const auto& t : scan.triangles) {
        triangles.push_back({t[0], t[1], t[2]});
        // A triangle stays only if all its corners are in range, and a point only if a kept
        // triangle uses it, so the part has neither missing corners nor loose points.
        keepTriangles.push_back(
            std::all_of(t.begin(), t.end(), [&](auto id) { return points[id].x >= low && points[id].x <= high; }));
        if (keepTriangles.back())
            for (const auto id : t) keepPoints[id] = 1;
    }
    const xPolyDataPtr all = MakeMesh(points, triangles);
    xPolyDataPtr part = MakePolyData();
    ml::vtk::poly::subset_polys(all.get(), part.get(), ml::alg_r::mapping_from_mask(keepTriangles),
                                ml::alg_r::mapping_from_mask(keepPoints), false);
    return part;
}

/// How far a registration is from undoing `moved`: in mm at the middle of the source, and in degrees.
struct Misfit {
    double distance, angle;

    Misfit(xPolyData* source, vtkLinearTransform* found, vtkTransform* moved) {
        vtkNew<vtkMatrix4x4> both;
        // Applies the move first and the registration second; a perfect result gives the identity.
        vtkMatrix4x4::Multiply4x4(found->GetMatrix(), moved->GetMatrix(), both);
        double off2 = 0;  // from no rotation; tells small angles better than the trace
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                off2 += std::pow(both->GetElement(row, column) - (row == column), 2);
        // For a rotation by t, the squared differences from the identity add up to 8 * sin(t /
        // 2)^2, which is solved for t here. One degree gives about 0.00061. The minimum keeps
        // rounding from pushing the argument of asin above 1.
        angle = 2 * std::asin(std::min(1., std::sqrt(off2 / 8))) * 180 / M_PI;
        vtkNew<vtkTransform> back;
        back->SetMatrix(moved->GetMatrix());
        back->Inverse();
        double center[3], before[3], after[3];
        // The source has already been moved, so its centre is compared where the exact inverse and
        // the found transform take it. Measured at the origin, a small error in angle could look
        // like a large shift.
        std::copy_n(source->GetPointsCenter(), 3, center);
        back->TransformPoint(center, before);
        found->TransformPoint(center, after);
        distance = ml::distance(vec3d(before), vec3d(after));
    }
};
