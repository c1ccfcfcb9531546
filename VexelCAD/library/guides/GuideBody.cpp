#include "VexelCAD/library/guides/GuideBody.h"

#include <vtkFloatArray.h>
#include <vtkImageData.h>
#include <vtkPointData.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/guides/VolumeMask.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/shells/xCutOffsetProgress.h"
#include "VexelCAD/library/shells/xCutSelection.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/SmoothVolume.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/grid.h"

using ml::vec3d;
using ml::vec3f;

namespace {

auto NoBody(const char* why) {
    return Fail(Failure::Kind::BadInput, why);
}

/// The part of the surface that the guide covers, the rest of it, and walls along its border.
struct Region {
    xPolyDataPtr Inside = MakePolyData(), Rest = MakePolyData(), Walls = MakePolyData();
};

Status Cut(xPolyData* surface, vtkPoints* curve, double thickness, xPolyData* inside, xPolyData* rest,
           xPolyData* wall) {
    vtkNew<vtkPoints> loop;
    xMeshLibrary::CopyPoints(curve, loop);
    xCutSelection cut(surface, inside, rest, loop, xCutSelection::ExtractInsideLoop);
    if (Status done = cut.CutMeshInsideLoop(false); !done) return done;
    // The wall is to follow the border as it was cut.
    const xPolyDataPtr border = MakePolyData();
    xMeshLibrary::BoundaryEdges(inside, border.get());
    if (!border->HasPoints()) return NoBody("The region has no border.");
    xMeshLibrary::ExtractClosestCurve(border.get(), loop, false, 50);
    xCutSelection::BorderParams profile;
    profile.Width = thickness;
    profile.ThicknessOffset = std::min(10., 2 * profile.Radius - thickness);
    profile.SubBorderAngleSpan = M_PI / 2;
    xCutSelection along(surface, inside, nullptr, border->GetPoints(), xCutSelection::ExtractInsideLoop);
    return along.GenerateBorder(surface, wall, profile, nullptr, nullptr);
}

/// For each point how far inside the region it lies: from 0 at its border and outside to 1 in the middle.
std::vector<float> Depths(xPolyData* mesh, xPolyData* inside, int& deepest) {
    const xPolyDataPtr border = MakePolyData();
    xMeshLibrary::BoundaryEdges(inside, border.get());
    std::vector<long long> ids;
    xMeshLibrary::PointOnMeshIds(inside, border->GetPoints(), ids);
    std::vector<float> distances;
    xMeshLibrary::ComputeDistanceFieldFromPoints(inside, ids, distances, 1000);
    const auto most = std::ranges::max_element(distances);
    std::vector<float> depths(mesh->Points().size());
    xMeshLibrary::PointOnMeshIds(mesh, inside->GetPoints(), ids);
    for (std::size_t i = 0; i < ids.size(); ++i) depths[ids[i]] = *most > 0 ? distances[i] / *most : 0;
    deepest = static_cast<int>(ids[most - distances.begin()]);
    return depths;
}

}  // namespace

Result<GuideBody> MakeGuideBody(xPolyData* surface, vtkPoints* outline, const std::vector<vtkPoints*>& openings,
                                const GuideShape& shape, Job& job) {
    if (!surface || !surface->HasPointsPolys() || !outline || outline->GetNumberOfPoints() < 4)
        return NoBody("Draw a region on the surface first.");
    const float thickest = std::max(shape.MaxThickness, shape.PerimeterThickness);
    const float thinnest = std::min(shape.MaxThickness, shape.PerimeterThickness);
    if (!(thinnest > 0) || !(shape.Offset >= 0)) return NoBody("The guide needs a thickness.");

    Region region;
    if (Status cut =
            Cut(surface, outline, shape.Offset + thickest, region.Inside.get(), region.Rest.get(), region.Walls.get());
        !cut)
        return tl::unexpected(cut.error());
    for (vtkPoints* opening : openings) {
        xPolyDataPtr hole = MakePolyData(), around = MakePolyData(), wall = MakePolyData();
        if (Status cut =
                Cut(region.Inside.get(), opening, shape.Offset + thickest, hole.get(), around.get(), wall.get());
            !cut)
            return tl::unexpected(cut.error());
        region.Inside.swap(around);
        xMeshLibrary::MergePolys({region.Rest.get(), hole.get()}, region.Rest.get(), false, false);
        xMeshLibrary::MergePolys({region.Walls.get(), wall.get()}, region.Walls.get(), true, false);
    }
    const xPolyDataPtr mesh = MakePolyData();
    xMeshLibrary::MergePolys({region.Inside.get(), region.Rest.get()}, mesh.get(), false, false);
    int deepest = 0;
    const std::vector<float> depths = Depths(mesh.get(), region.Inside.get(), deepest);

    // Distances from the surface, and with them how much thicker the shell is than at its border.
    GuideBody body{vtkSmartPointer<vtkImageData>::New(), nullptr};
    vtkNew<vtkImageData> distances;
    const float more = shape.MaxThickness - shape.PerimeterThickness, reach = shape.Offset + thickest;
    xVolumeLibrary::OffsetOptions options;
    options.weightStart = [&](vtkImageData* plain) { xVolumeLibrary::CopyVolume(plain, distances, false); };
    options.weight = [&](float a, float b, float c, float sum, const long long* ids, double value, float& weight) {
        weight = sum == 0 ? 0 : (a * depths[ids[0]] + b * depths[ids[1]] + c * depths[ids[2]]) / sum;
        return value - double{weight * more};
    };
    double bounds[6];
    region.Inside->GetBounds(bounds);
    double longest = 0;
    for (int k = 0; k < 3; ++k)
        longest = std::max(longest, bounds[2 * k + 1] - bounds[2 * k] + std::max(shape.Margins[2 * k], reach) +
                                        std::max(shape.Margins[2 * k + 1], reach));
    const int samples = std::max(shape.Samples, static_cast<int>(std::lround(longest / (0.33 * thinnest))));
    const auto laid = xVolumeLibrary::MeshVolumeOffset(mesh.get(), body.Volume, reach, true, shape.Margins.data(),
                                                       samples, options, job, bounds);
    if (!laid) return tl::unexpected(laid.error());

    const ml::voxel::grid g(body.Volume);
    auto* const voxels = static_cast<float*>(body.Volume->GetScalarPointer());
    const auto* const plain = static_cast<const float*>(distances->GetScalarPointer());
    ml::alg::parallel_for(g.count(), [&](long i) {
        voxels[i] = std::max(shape.Offset - plain[i], voxels[i] - shape.Offset - shape.PerimeterThickness);
    });
    body.Mask = xVolumeLibrary::MakeVolumeMask(distances, shape.Offset);

    // From the middle of the region, halfway through the shell, all that can be reached between the walls.
    vec3f normal;
    const auto points = mesh->Points();
    for (const int t : (*mesh->point_poly_connectivity())[deepest]) {
        const auto& [a, b, c] = mesh->Triangles()[t];
        normal += cross(points[b] - points[a], points[c] - points[a]);
    }
    vec3d start(points[deepest] + normalized(normal) * (shape.Offset + shape.MaxThickness / 2));
    TSeed seed;
    xVolumeLibrary::Point2Index(body.Volume, &start.x, seed.index);
    if (voxels[g.index(seed.index[0], seed.index[1], seed.index[2])] > 0)
        return NoBody("There is no room for a guide over the middle of the region.");
    float lower = 0, upper = 0;
    xCutOffsetProgress cut(region.Walls.get(), body.Volume, lower, upper, static_cast<int>(shape.BorderSmoothness),
                           false, seed);
    cut.Execute();
    if (cut.GetLastInsideSeed().index[0] < 0) return NoBody("The border of the region can't be cut.");
    if (job.IsCancelled()) return Fail(Failure::Kind::Cancelled, "");

    ml::alg::parallel_for(g.count(), [&](long i) { voxels[i] = -voxels[i]; });
    if (shape.Smoothness > 1)
        xVolumeLibrary::SmoothVolume(body.Volume, static_cast<int>(std::lround(shape.Smoothness)));
    xVolumeLibrary::CloseUndercutVolume(body.Volume, *std::min_element(voxels, voxels + g.count()), true, true);
    xVolumeLibrary::ApplyVolumeMask(body.Volume, body.Mask);
    return body;
}
