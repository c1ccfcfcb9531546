/*
 * Grows the body of a guide as a volume over a region of a surface. MakeGuideBody parts the
 * surface along the curves with Cut, and Depths gives each point a value from 0 at the border to 1
 * in the middle, which RoundOff has smoothed. The distance volume uses these values to vary the
 * thickness, and the body is then limited to the region, grown by the caller's function, smoothed
 * and closed. Up to the change of sign near the end the body lies below 0, afterwards above. The
 * gap to the patient is put back after the steps that may harm it.
 */
#include "VexelCAD/library/guides/GuideBody.h"

#include <vtkImageData.h>
#include <vtkPoints.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/CotangentConnectivity.h"
#include "VexelCAD/library/deform/cholesky.h"
#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/guides/RegionLimit.h"
#include "VexelCAD/library/guides/VolumeMask.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/SwapMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/shells/xCutSelection.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"
#include "VexelCAD/library/volume/SmoothVolume.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/grid.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// The radius of the rim's edges for each step of its smoothness, in mm.
constexpr float RoundingStep = 0.15f;

auto NoBody(const char* why) {
    return Fail(Failure::Kind::BadInput, why);
}

/// The part of the surface that the guide covers, and the rest of it.
struct Region {
    xPolyDataPtr Inside = MakePolyData(), Rest = MakePolyData();
};

/// What a curve encloses is the smaller part, as the tools that draw it show it, or the one that has the place.
Status Cut(xPolyData* surface, vtkPoints* curve, xPolyData* inside, xPolyData* rest,
           const std::optional<vec3f>& place = {}) {
    vtkNew<vtkPoints> loop;
    xMeshLibrary::CopyPoints(curve, loop);
    xCutSelection cut(surface, inside, rest, loop, xCutSelection::ExtractInsideLoop);
    if (Status done = cut.CutMeshInsideLoop(false); !done) return done;
    const auto away = [&](xPolyData* part) { return part->polygon_tree()->closest(*place).distance2; };
    // True when the wanted part has landed in `rest`. Openings come without a place, so their
    // smaller part is the hole.
    const bool other = place ? away(inside) > away(rest) : inside->ComputeArea() > rest->ComputeArea();
    if (other) xMeshLibrary::SwapMesh(inside, rest, false);
    return {};
}

/// The depths of a region meet in a ridge, which would be a crease on the body: this spreads them over `radius`.
/// `border` are the points of depth 0.
void RoundOff(xPolyData* region, const std::vector<long long>& border, std::vector<float>& depths, float radius) {
    // Solves one implicit step of diffusion: area times new depth, plus radius squared times the
    // cotangent differences to the neighbours, equals area times old depth. Being implicit, it is
    // one linear system however large the radius. If the counts don't match or the matrix can't be
    // factored, the depths stay as they were.
    const auto around = xMeshLibrary::BuildCotangentPointConnectivity(region);
    const int count = around.Size();
    if (count != std::ssize(depths)) return;
    std::vector<double> areas(count);
    const auto points = region->Points();
    for (const auto& [a, b, c] : region->Triangles()) {
        // The cross product is twice the area, and each corner gets a third of that area, hence
        // the 6.
        const double third = length(cross(points[b] - points[a], points[c] - points[a])) / 6;
        for (const long long id : {a, b, c}) areas[id] += third;
    }
    std::vector<unsigned char> fixed(count);
    for (const long long id : border) fixed[id] = 1;
    std::vector<Eigen::Triplet<double>> entries;
    Eigen::MatrixXd values(count, 1);
    for (int i = 0; i < count; ++i) {
        // A point without area would leave an empty row. It is held at 0 like the border, with 1
        // on the diagonal.
        fixed[i] |= areas[i] <= 0;
        double own = fixed[i] ? 1 : areas[i];
        for (int k = around.Offsets[i]; !fixed[i] && k < around.Offsets[i + 1]; ++k) {
            const double weight = around.Neighbors[k].Weight * radius * radius;
            // The weight counts on the diagonal for fixed neighbours too. Their depth is 0, so
            // they pull the point down but need no entry of their own.
            own += weight;
            const int other = around.Neighbors[k].Id;
            // The matrix is symmetric, and the solver gets its lower half.
            if (other < i && !fixed[other] && areas[other] > 0) entries.emplace_back(i, other, -weight);
        }
        entries.emplace_back(i, i, own);
        values(i) = fixed[i] ? 0 : areas[i] * depths[i];
    }
    Eigen::SparseMatrix<double> lower(count, count);
    lower.setFromTriplets(entries.begin(), entries.end());
    ml::sparse::cholesky solver;
    if (!solver.factor(lower)) return;
    solver.solve(values);
    // Cotangent weights can be negative at obtuse angles, and the result may then dip below 0.
    for (int i = 0; i < count; ++i) depths[i] = std::max(static_cast<float>(values(i)), 0.f);
}

/// For each point how far inside the region it lies: from 0 at its border and outside to 1 in the middle.
std::vector<float> Depths(xPolyData* mesh, xPolyData* inside, std::span<const std::array<vec3f, 2>> border) {
    vtkNew<vtkPoints> line;
    for (const auto& [a, b] : border) line->InsertNextPoint(a.data());
    std::vector<long long> ids;
    xMeshLibrary::PointOnMeshIds(inside, line, ids);
    std::vector<float> distances;
    constexpr float Unreached = 1000;
    xMeshLibrary::ComputeDistanceFieldFromPoints(inside, ids, distances, Unreached);
    const auto deepest = [&] {
        float most = 0;
        // Unreached points are left out here, or 1000 would become the greatest depth. The loop
        // after it brings them down to the true one.
        for (const float distance : distances)
            if (distance < Unreached) most = std::max(most, distance);
        return most;
    };
    float most = deepest();
    for (float& distance : distances) distance = std::min(distance, most);
    constexpr float Rounded = 0.25f;  // of the greatest depth
    RoundOff(inside, ids, distances, Rounded * most);
    // Smoothing lowers the ridge, so the greatest depth is taken again; the middle would else stay
    // below 1 and the body below its full thickness.
    most = deepest();
    std::vector<float> depths(mesh->Points().size());
    xMeshLibrary::PointOnMeshIds(mesh, inside->GetPoints(), ids);
    // From the points of the region to those of the whole mesh; others keep 0.
    for (std::size_t i = 0; i < ids.size(); ++i) depths[ids[i]] = most > 0 ? std::min(distances[i] / most, 1.f) : 0;
    return depths;
}

/// How far a curve gets from its middle.
double Spread(vtkPoints* curve) {
    double b[6];
    curve->GetBounds(b);
    return std::max({b[1] - b[0], b[3] - b[2], b[5] - b[4]}) / 2;
}

}  // namespace

Result<GuideBody> MakeGuideBody(xPolyData* surface, vtkPoints* outline, const std::vector<vtkPoints*>& openings,
                                const GuideShape& shape, Job& job) {
    if (!surface || !surface->HasPointsPolys() || !outline || outline->GetNumberOfPoints() < 4)
        return NoBody("Draw a region on the surface first.");
    const float thickest = std::max(shape.MaxThickness, shape.PerimeterThickness);
    const float thinnest = std::min(shape.MaxThickness, shape.PerimeterThickness);
    if (!(thinnest > 0) || !(shape.Offset >= 0)) return NoBody("It needs a thickness.");

    constexpr double Smallest = 2;
    // Half the longest side of the bounding box is measured, so a curve less than 4 mm across is
    // refused.
    if (Spread(outline) < Smallest) return NoBody("The region is too small.");

    Region region;
    if (Status cut = Cut(surface, outline, region.Inside.get(), region.Rest.get(), shape.Inside); !cut)
        return tl::unexpected(cut.error());
    for (vtkPoints* opening : openings) {
        xPolyDataPtr hole = MakePolyData(), around = MakePolyData();
        if (Status cut = Cut(region.Inside.get(), opening, hole.get(), around.get()); !cut)
            return tl::unexpected(cut.error());
        // What is left around the hole becomes the region, and the next opening is cut from that.
        // The hole joins the rest, so its rim is part of the border found below.
        region.Inside.swap(around);
        xMeshLibrary::MergePolys({region.Rest.get(), hole.get()}, region.Rest.get(), false, false);
    }
    const auto border = SharedBorder(region.Inside.get(), region.Rest.get());
    if (border.empty()) return NoBody("The region has no border.");
    const xPolyDataPtr mesh = MakePolyData();
    xMeshLibrary::MergePolys({region.Inside.get(), region.Rest.get()}, mesh.get(), false, false);
    const std::vector<float> depths = Depths(mesh.get(), region.Inside.get(), border);

    // Distances from the surface, and with them how much thicker the shell is than at its border.
    GuideBody body{vtkSmartPointer<vtkImageData>::New(), nullptr};
    vtkNew<vtkImageData> distances;
    const float more = shape.MaxThickness - shape.PerimeterThickness, reach = shape.Offset + thickest;
    xVolumeLibrary::OffsetOptions options;
    options.weightStart = [&](vtkImageData* plain) { xVolumeLibrary::CopyVolume(plain, distances, false); };
    options.weight = [&](float a, float b, float c, float sum, const long long* ids, double value, float& weight) {
        // The shares of the triangle's corners blend their depths, with ids that refer to `mesh`.
        // At depth 1 and `more` = 1 the distance shrinks by 1 mm, so the later threshold lies 1 mm
        // farther out.
        weight = sum == 0 ? 0 : (a * depths[ids[0]] + b * depths[ids[1]] + c * depths[ids[2]]) / sum;
        return value - double{weight * more};
    };
    double bounds[6];
    region.Inside->GetBounds(bounds);
    double longest = 0;
    for (int k = 0; k < 3; ++k)
        longest = std::max(longest, bounds[2 * k + 1] - bounds[2 * k] + std::max(shape.Margins[2 * k], reach) +
                                        std::max(shape.Margins[2 * k + 1], reach));
    // At least three voxels through the thinnest wall. For 90 mm and 2 mm that needs 136, and 350
    // stays; at 0.5 mm it needs 545.
    const int samples = std::max(shape.Samples, static_cast<int>(std::lround(longest / (0.33 * thinnest))));
    const auto laid = xVolumeLibrary::MeshVolumeOffset(mesh.get(), body.Volume, reach, true, shape.Margins.data(),
                                                       samples, options, job, bounds);
    if (!laid) return tl::unexpected(laid.error());

    const ml::voxel::grid g(body.Volume);
    auto* const voxels = static_cast<float*>(body.Volume->GetScalarPointer());
    const auto* const plain = static_cast<const float*>(distances->GetScalarPointer());
    ml::alg::parallel_for(g.count(), [&](long i) {
        // The larger value keeps what satisfies both: beyond the gap and within the thickness.
        // With a gap of 0.1, a border of 2 and 1 more in the middle, a sample 1.5 mm above the
        // middle gets max(-1.4, -1.6) = -1.4 and is inside.
        voxels[i] = std::max(shape.Offset - plain[i], voxels[i] - shape.Offset - shape.PerimeterThickness);
    });
    body.Mask = xVolumeLibrary::MakeVolumeMask(distances, shape.Offset);

    // A smoothness of 2 gives 0.3 mm. Half the thinnest wall is the limit, as the roundings from
    // both sides meet there.
    const float rounding = std::min(RoundingStep * shape.BorderSmoothness, thinnest / 2);
    if (Status cut = LimitToRegion(body.Volume, region.Inside.get(), region.Rest.get(), border, reach, rounding, job);
        !cut)
        return tl::unexpected(cut.error());
    if (std::all_of(voxels, voxels + g.count(), [](float v) { return v >= 0; }))
        return NoBody("There is no room over the region.");
    // `voxels` is used again after the call, so Grow has to write into the samples that are there
    // and not replace them. The gap is then cut out anew.
    if (shape.Grow) {
        shape.Grow(body.Volume);
        ml::alg::parallel_for(g.count(), [&](long i) { voxels[i] = std::max(shape.Offset - plain[i], voxels[i]); });
    }

    ml::alg::parallel_for(g.count(), [&](long i) { voxels[i] = -voxels[i]; });
    if (shape.Smoothness > 1)
        xVolumeLibrary::SmoothVolume(body.Volume, static_cast<int>(std::lround(shape.Smoothness)));
    // After the change of sign the lowest value is the farthest outside, which closes the body at
    // the volume's ends.
    xVolumeLibrary::CloseUndercutVolume(body.Volume, *std::min_element(voxels, voxels + g.count()), true, true);
    // Comes last, so that it undoes what smoothing did to the side on the patient.
    if (shape.ProtectBottom)
        xVolumeLibrary::ApplyVolumeMask(body.Volume, body.Mask);
    else
        body.Mask = nullptr;
    return body;
}
