/*
 * Cuts restored crowns at a scan, along a plane or apart from their neighbours, and keeps the
 * painted areas that limit the cut. Acts that are given a jaw leave a design of another one
 * unchanged. SetCutArea stores what CutIntersections reads, so it has to run earlier. A cut starts
 * from the tooth's present Merged mesh and replaces it through Take, so that cuts add up, while
 * the shared report collects the outcome.
 */
#include "VexelCAD/reconstructions/crowns/CutSteps.h"

#include <set>

#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

using namespace CrownWorkflow;
using Roles::Model;

namespace {

bridges::Shape ShapeOf(const CrownDesign& design, int tooth) {
    return {design.Mesh(Merged, tooth), design.Mesh(Bottom, tooth), design.DirectionOf(tooth),
            design.OutsideSeatOf(tooth), design.BottomOf(tooth).MinimalThickness};
}

void Take(CrownDesign& design, int tooth, xPolyDataPtr cut, bool protect) {
    // The new points have to be found before Set replaces the old mesh. A point counts as old only
    // if its coordinates are exactly equal, so whatever the cut moved or added joins those of
    // earlier cuts in cutSurfaces.
    if (protect) {
        std::set<std::array<float, 3>> before;
        for (const ml::vec3f& p : design.Mesh(Merged, tooth)->Points()) before.insert({p.x, p.y, p.z});
        std::vector<ml::vec3f>& surface = design.cutSurfaces[tooth];
        for (const ml::vec3f& p : cut->Points())
            if (!before.count({p.x, p.y, p.z})) surface.push_back(p);
    }
    design.Set(Merged, tooth, std::move(cut));
}

Status CutApart(CrownDesign& design, const CutParams& params, CutReport& report, Job& job) {
    // Smaller offsets, also 0 and negative ones, are raised to this, while 0.2 stays.
    constexpr float Least = 0.005f;
    const std::vector<int> row = design.Restored();
    for (std::size_t i = 0; i + 1 < row.size(); ++i) {
        const int tooth = row[i], next = row[i + 1];
        // Neighbours in the row needn't stand side by side: places 3 and 5 in the tooth order
        // differ by 2, so there is a gap and nothing to part.
        if (teeth::OrderOf(next) - teeth::OrderOf(tooth) > 1 || !design.Mesh(Merged, tooth) ||
            !design.Mesh(Merged, next))
            continue;
        // In a row A, B, C the cut between B and C starts from the B that was already cut against
        // A.
        auto parted = bridges::CutInterdental(ShapeOf(design, tooth), ShapeOf(design, next),
                                              std::max(params.offset, Least), params.roundness, job);
        if (job.IsCancelled()) return Cancelled();
        if (!parted) {
            report.refused << TeethName({tooth, next});
            continue;
        }
        report.cut << TeethName({tooth, next});
        Take(design, tooth, std::move((*parted)[0]), params.protect);
        Take(design, next, std::move((*parted)[1]), params.protect);
    }
    return {};
}

}  // namespace

std::vector<float> CutAreas::*CrownWorkflow::AreaOf(TCutIntersections kind) {
    // Interdental and Plane have no painted area, so callers have to test for null.
    return kind == TCutIntersections::Pontic              ? &CutAreas::pontic
           : kind == TCutIntersections::Occlusal          ? &CutAreas::occlusal
           : kind == TCutIntersections::Approximal        ? &CutAreas::approximal
           : kind == TCutIntersections::ApproximalGingiva ? &CutAreas::approximalGingiva
                                                          : nullptr;
}

Act<CrownDesign> CrownWorkflow::SetCutArea(int jaw, TCutIntersections kind, const std::vector<float>& area) {
    return [=](CrownDesign& design, Job&) -> Status {
        if (const auto own = AreaOf(kind); own && design.jaw == jaw) design.cutAreas[0].*own = area;
        return {};
    };
}

Act<CrownDesign> CrownWorkflow::AnticipateThickness(bool on) {
    return [on](CrownDesign& design, Job&) -> Status {
        design.anticipatesThickness = on;
        return {};
    };
}

MeshPtr CrownWorkflow::PaintedPart(const MeshPtr& whole, const std::vector<float>& area) {
    if (!whole) return {};
    // There is one value for each scan point: {0.2, -1, -0.5} becomes the mask {0, 1, 1}. If no
    // value is negative or their number differs from that of the points, the whole scan is
    // returned, not a copy.
    std::vector<int> painted;
    for (const float value : area) painted.push_back(value < 0);
    if (static_cast<vtkIdType>(area.size()) != whole->GetNumberOfPoints() || std::ranges::count(painted, 1) == 0)
        return whole;
    xPolyDataPtr part = MakePolyData();
    xMeshLibrary::ExtractMeshFromMask(whole.get(), part.get(), painted.data(), 1);
    return MeshPtr(std::move(part));
}

Act<CrownDesign> CrownWorkflow::CutIntersections(int jaw, TCutIntersections kind, const CutParams& params,
                                                 std::shared_ptr<CutReport> report) {
    return [=](CrownDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        if (kind == TCutIntersections::Interdental) return CutApart(design, params, *report, job);
        const bool occlusal = kind == TCutIntersections::Occlusal;
        const auto areas = design.cutAreas.find(0);
        const auto own = AreaOf(kind);
        const MeshPtr surface =
            PaintedPart(params.surface ? params.surface : design.Shared(occlusal ? Antagonist : Model),
                        own && areas != design.cutAreas.end() ? areas->second.*own : std::vector<float>());
        if (!surface) return Fail(Failure::Kind::NotFound, "There is no scan to cut at.");
        for (const int tooth : design.Restored()) {
            if (!design.Mesh(Merged, tooth)) continue;
            const bridges::Shape shape = ShapeOf(design, tooth);
            auto cut = params.plane ? bridges::CutByPlane(shape, *params.plane, params.roundness, job)
                                    : bridges::CutAtSurface(shape, surface.get(), occlusal, params.offset,
                                                            params.roundness, job);
            if (job.IsCancelled()) return Cancelled();
            // An error leaves the crown as it is and the loop goes on. An empty result means no
            // change and appears in neither list. After a cancel, the crowns cut before it stay
            // cut in this design.
            if (!cut) {
                report->refused << ToothText(tooth) + ": " + QString::fromStdString(cut.error().text);
            } else if (*cut) {
                report->cut << ToothText(tooth);
                Take(design, tooth, std::move(**cut), params.protect);
            }
        }
        return {};
    };
}
