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
    const auto at = [&](double part) { return across[static_cast<std::size_t>(part * double(across.size() - 1))]; };
    const float low = at(from), high = at(to);
    std::vector<unsigned char> keepTriangles, keepPoints(points.size());
    for (const auto& t : scan.triangles) {
        triangles.push_back({t[0], t[1], t[2]});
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
        vtkMatrix4x4::Multiply4x4(found->GetMatrix(), moved->GetMatrix(), both);
        const double trace = both->GetElement(0, 0) + both->GetElement(1, 1) + both->GetElement(2, 2);
        angle = std::acos(std::clamp((trace - 1) / 2, -1., 1.)) * 180 / M_PI;
        vtkNew<vtkTransform> back;
        back->SetMatrix(moved->GetMatrix());
        back->Inverse();
        double center[3], before[3], after[3];
        std::copy_n(source->GetPointsCenter(), 3, center);
        back->TransformPoint(center, before);
        found->TransformPoint(center, after);
        distance = ml::distance(vec3d(before), vec3d(after));
    }
};
