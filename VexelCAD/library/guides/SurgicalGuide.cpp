#include "VexelCAD/library/guides/SurgicalGuide.h"

#include <vtkImageData.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/guides/VolumeMask.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"

using ml::vec3d;

namespace {

constexpr double AccessLength = 20;

/// Room for the supports in the volume of the body.
GuideShape WithRoomForSupports(GuideShape shape, xPolyData* surface, vtkPoints* outline,
                               const std::vector<GuideSupport>& supports) {
    double b[6];
    outline->GetBounds(b);
    for (const GuideSupport& support : supports) {
        const GuideSleeve& sleeve = support.Sleeve;
        const vec3d end = sleeve.Origin + normalized(sleeve.Direction) * SupportHeight(surface, sleeve);
        for (int k = 0; k < 3; ++k) {
            const double radius = sleeve.Diameter / 2 + 2;
            const double low = std::min(sleeve.Origin[k], end[k]) - radius;
            const double high = std::max(sleeve.Origin[k], end[k]) + radius;
            shape.Margins[2 * k] = std::max(shape.Margins[2 * k], static_cast<float>(b[2 * k] - low));
            shape.Margins[2 * k + 1] = std::max(shape.Margins[2 * k + 1], static_cast<float>(high - b[2 * k + 1]));
        }
    }
    return shape;
}

tl::unexpected<Failure> NoBore(const GuideSupport& support, const std::string& why) {
    return Fail(Failure::Kind::NoResult, "The guide has no free bore for " + support.Name + ": " + why);
}

}  // namespace

double SupportHeight(xPolyData* surface, const GuideSleeve& sleeve) {
    constexpr int Around = 20;
    const vec3d z = normalized(sleeve.Direction), x = normalized(sleeve.Across - z * dot(sleeve.Across, z));
    const vec3d y = cross(z, x);
    const auto tree = surface->polygon_tree();
    std::vector<double> distances;
    for (int i = -1; i < Around; ++i) {
        const double angle = 2 * M_PI * i / Around, radius = i < 0 ? 0 : sleeve.Diameter / 2;
        const vec3d from = sleeve.Origin + (x * std::cos(angle) + y * std::sin(angle)) * radius;
        if (const auto hit = tree->first_hit({from, z})) distances.push_back(hit.t);
    }
    if (distances.empty()) return sleeve.Height;
    const double mean = std::accumulate(distances.begin(), distances.end(), 0.) / static_cast<double>(distances.size());
    return std::max({sleeve.Height, distances.front(), mean});
}

Result<xPolyDataPtr> MakeSurgicalGuide(xPolyData* surface, vtkPoints* outline, const std::vector<vtkPoints*>& openings,
                                       const GuideDesign& design, Job& job) {
    if (!surface || !surface->HasPointsPolys() || !outline)
        return Fail(Failure::Kind::BadInput, "Draw a region on the surface first.");
    const GuideShape shape = WithRoomForSupports(design.Shape, surface, outline, design.Supports);
    const auto body = MakeGuideBody(surface, outline, openings, shape, job);
    if (!body) return tl::unexpected(body.error());

    const xPolyDataPtr shell = MakePolyData(), border = MakePolyData();
    xVolumeLibrary::MeshReconstruct(body->Volume, 0, shell.get(), xVolumeLibrary::Inside::Above);
    SleeveCarver carver(body->Volume);
    for (const GuideSupport& support : design.Supports) {
        SleeveCarver::Shape column;
        column.Length = SupportHeight(surface, support.Sleeve);
        column.Angle = support.Angle;
        carver.AddSupport(support.Sleeve, column, shell.get(), nullptr);
    }
    SleeveCarver::Shape access;
    access.Length = AccessLength;
    access.Angle = design.AccessAngle;
    for (const GuideSupport& support : design.Supports) carver.ClearAccess(support.Sleeve, access);
    carver.SmoothChanges();
    if (job.IsCancelled()) return Cancelled();

    auto* const voxels = static_cast<float*>(body->Volume->GetScalarPointer());
    const float outside = *std::min_element(voxels, voxels + body->Volume->GetNumberOfPoints());
    xVolumeLibrary::CloseUndercutVolume(body->Volume.Get(), outside, true, true);
    if (design.ProtectTops)
        for (const GuideSupport& support : design.Supports) carver.ClearAccess(support.Sleeve, access);
    xVolumeLibrary::ApplyVolumeMask(body->Volume, body->Mask);

    xPolyDataPtr guide = MakePolyData();
    const Status built = xVolumeLibrary::MeshVolumeReconstruct(guide.get(), body->Volume, 0, false, nullptr, false,
                                                               xVolumeLibrary::Inside::Above, job);
    if (!built) return tl::unexpected(built.error());
    for (const GuideSupport& support : design.Supports) {
        for (xPolyData* const bore : support.Bores) {
            if (job.IsCancelled()) return Cancelled();
            if (!xMeshLibrary::IsMeshClosed(bore)) return NoBore(support, "the sleeve's body isn't closed.");
            const Status cut = xMeshLibrary::Combine(guide.get(), bore, BooleanDifference, job);
            if (!cut && cut.error().kind == Failure::Kind::Cancelled) return Cancelled();
            if (!cut) return NoBore(support, cut.error().text);
        }
    }
    if (!guide->HasPolys() || !xMeshLibrary::IsMeshClosed(guide.get()))
        return Fail(Failure::Kind::NoResult, "The guide doesn't come out as one closed body.");
    return guide;
}
