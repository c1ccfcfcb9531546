#include "VexelCAD/library/guides/SurgicalGuide.h"

#include <vtkImageData.h>

#include <algorithm>
#include <cmath>
#include <numeric>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/guides/VolumeMask.h"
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

/// The axes of a sleeve, to look around in it.
struct Around {
    explicit Around(const GuideSleeve& sleeve)
        : origin(sleeve.Origin),
          z(normalized(sleeve.Direction)),
          x(normalized(sleeve.Across - z * dot(sleeve.Across, z))),
          y(cross(z, x)) {}

    vec3d Side(int step) const {
        const double angle = 2 * M_PI * step / Steps;
        return x * std::cos(angle) + y * std::sin(angle);
    }

    static constexpr int Steps = 24;
    vec3d origin, z, x, y;
};

/// Whether the body lies under most of the sleeve's support.
bool IsOver(const ml::rtree::triangles& body, const GuideSleeve& sleeve, double reach) {
    const Around frame(sleeve);
    int met = 0;
    for (int i = 0; i < Around::Steps; ++i)
        met += bool(body.first_hit({frame.origin + frame.Side(i) * (sleeve.Diameter / 4), frame.z}, 0, reach));
    return 2 * met > Around::Steps;
}

/// Why a finished guide doesn't hold a sleeve; null when it does.
const char* FaultAt(const ml::rtree::triangles& guide, const GuideSleeve& sleeve) {
    constexpr double Beyond = 15, Wall = 0.5;
    constexpr int Levels = 3;
    const Around frame(sleeve);
    if (guide.first_hit({frame.origin - frame.z * Beyond, frame.z}, 0, Beyond + sleeve.Height))
        return "something blocks the way of the drill.";
    int held = 0;
    for (int level = 1; level <= Levels; ++level) {
        const vec3d at = frame.origin + frame.z * (sleeve.Height * level / (Levels + 1));
        for (int i = 0; i < Around::Steps; ++i) {
            const auto walls = guide.hits({at, frame.Side(i)}, 0, sleeve.Diameter);
            held += walls.size() > 1 && walls[0].t < sleeve.Diameter / 2 && walls[1].t - walls[0].t > Wall;
        }
    }
    // A neighbouring tooth may stand where a part of the wall would be.
    return 2 * held > Levels * Around::Steps ? nullptr : "it has too little of a wall around the sleeve.";
}

std::string Join(const std::vector<std::string>& names) {
    std::string all;
    for (const std::string& name : names) all += (all.empty() ? "" : ", ") + name;
    return all;
}

Result<xPolyDataPtr> Checked(Result<xPolyDataPtr> guide, const std::vector<GuideSupport>& supports) {
    if (!guide) return guide;
    const auto tree = (*guide)->polygon_tree();
    for (const GuideSupport& support : supports)
        if (const char* const fault = FaultAt(*tree, support.Sleeve))
            return Fail(Failure::Kind::NoResult, "The guide can't hold the sleeve of " + support.Name + ": " + fault);
    return guide;
}

/// The sleeves must stand over the region.
Status CheckPlaces(xPolyData* surface, xPolyData* shell, const std::vector<GuideSupport>& supports) {
    const auto tree = shell->polygon_tree();
    std::vector<std::string> outside;
    for (const GuideSupport& support : supports)
        if (!IsOver(*tree, support.Sleeve, SupportHeight(surface, support.Sleeve) + 5)) outside.push_back(support.Name);
    if (outside.empty()) return {};
    return Fail(Failure::Kind::BadInput, "The region doesn't reach under the sleeves of: " + Join(outside) +
                                             ". Draw it around them, or hide them in the plan.");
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
                                       const GuideRecipe& design, Job& job) {
    if (!surface || !surface->HasPointsPolys() || !outline)
        return Fail(Failure::Kind::BadInput, "Draw a region on the surface first.");
    const GuideShape shape = WithRoomForSupports(design.Shape, surface, outline, design.Supports);
    const auto body = MakeGuideBody(surface, outline, openings, shape, job);
    if (!body) return tl::unexpected(body.error());

    const xPolyDataPtr shell = MakePolyData();
    xVolumeLibrary::MeshReconstruct(body->Volume, 0, shell.get(), xVolumeLibrary::Inside::Above);
    if (Status placed = CheckPlaces(surface, shell.get(), design.Supports); !placed)
        return tl::unexpected(placed.error());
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
    int steps = 1;
    for (const GuideSupport& support : design.Supports) steps += 2 * static_cast<int>(support.Bores.size());
    SolidChain chain(std::move(guide), steps, job);
    for (const GuideSupport& support : design.Supports)
        for (xPolyData* const bore : support.Bores) {
            const std::string step = "The sleeve of " + support.Name;
            if (!xMeshLibrary::IsMeshClosed(bore))
                return Fail(Failure::Kind::BadInput, step + " has a body that isn't closed.");
            chain.Subtract(step, bore).KeepLargest(step);
        }
    return Checked(chain.Take(), design.Supports);
}

Result<xPolyDataPtr> FinishGuide(xPolyData* guide, const std::vector<GuideSupport>& supports,
                                 const std::vector<GuideText>& texts, const std::vector<SleeveIndex>& indexes,
                                 Job& job) {
    xPolyDataPtr body = MakePolyData();
    body->ShallowCopy(guide);
    SolidChain chain(std::move(body), 2 * static_cast<int>(texts.size()) + 2, job);
    for (const GuideText& text : texts) {
        const std::string step = "Text \"" + text.Name + '"';
        xPolyDataPtr letters = MakePolyData();
        letters->ShallowCopy(text.Letters);
        if (const Status sound = UniteOverlaps(letters.get(), job); !sound)
            return Fail(sound.error().kind, step + ": " + sound.error().text);
        if (text.Engraved) {
            chain.Subtract(step, letters.get());
            continue;
        }
        SolidChain free(std::move(letters), static_cast<int>(supports.size()), Job::Silent());
        for (const GuideSupport& support : supports)
            for (xPolyData* const bore : support.Bores) free.Subtract(support.Name, bore);
        const auto rest = free.Take();
        if (!rest) return Fail(rest.error().kind, step + ": " + rest.error().text);
        chain.Unite(step, rest->get());
    }
    const auto slots = MakeSleeveIndexes(indexes, job);
    if (!slots) return tl::unexpected(slots.error());
    chain.Subtract("Sleeve Index", slots->get()).KeepLargest("Surgical Guide");
    return Checked(chain.Take(), supports);
}
