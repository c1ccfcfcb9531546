/*
 * Turns what the user marked on the scan into areas for the guide, or computes a border as a
 * proposal. Both functions show a message when there is nothing to work with and then return an
 * empty optional, so a caller only has to stop. ProposeRegion collects the arch, the caller's
 * additions and the scan's rim in that order, and hands them to ProposeOutline as one job.
 */
#include "VexelView/cad/guides/RegionDrawing.h"

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

/// A hole in the region that the brush left by chance.
constexpr double smallestOpening = 3;

// Only the given segments count: a line of no or one point has length 0, and the gap between last
// and first point isn't added.
double Length(const std::vector<ml::vec3f>& line) {
    double length = 0;
    for (std::size_t i = 1; i < line.size(); ++i) length += ml::length(line[i] - line[i - 1]);
    return length;
}

}  // namespace

std::optional<std::vector<GuideWorkflow::Area>> TakeMarkedAreas(xDrawSurgicalGuideWidget* tool) {
    std::vector<GuideWorkflow::Area> areas;
    if (tool && tool->GetArea().IsSelectionValid())
        for (const auto& borders : tool->GetArea().GetBorders()) {
            // The first border is the outer one, the rest are holes in it. With holes of length 12
            // and 2, only the 12 exceeds the limit and becomes an opening; the other is filled.
            GuideWorkflow::Area& area = areas.emplace_back(GuideWorkflow::Area{borders.front(), {}});
            for (std::size_t i = 1; i < borders.size(); ++i)
                if (Length(borders[i]) > smallestOpening) area.Openings.push_back(borders[i]);
        }
    if (!areas.empty()) return areas;
    const bool spline = !tool || tool->GetArea().GetMode() == TAreaSelectionMode::Spline;
    xError::ShowError(
        spline ? QObject::tr("At least 3 contour points have to be defined!") : QObject::tr("Select a region first!"),
        QObject::tr("Warning"));
    return {};
}

std::optional<std::vector<ml::vec3d>> ProposeRegion(const TMainForm& form, xPolyData* scan, xPolyData* surface,
                                                    OutlineNeeds needs,
                                                    const std::function<void(OutlineNeeds&)>& addMore) {
    const TCPRCurve* const curve = FindCurrentCPR(*form.Item3DCollection);
    // A curve needs two points to give an arch. If it has them, the scan isn't searched for teeth.
    if (curve && curve->InputSpline().Count() > 1)
        for (const VolumePoint& p : curve->InputSpline().Points())
            needs.Arch.push_back(planmesh::InCad(p, *form.Volume()));
    else if (scan)
        needs.Arch = FindArch(scan, needs.Up);
    if (needs.Arch.empty()) {
        xError::ShowError(QObject::tr("The scan doesn't tell where its teeth are. Draw the panoramic curve first."),
                          QObject::tr("Warning"));
        return {};
    }
    // Comes after the check above, so the callback can rely on an arch that isn't empty.
    if (addMore) addMore(needs);
    const auto border = MakePolyData();
    xMeshLibrary::BoundaryEdges(scan, border.get());
    if (border->HasPointsLines()) xMeshLibrary::ExtractLongestCurve(border.get(), false);
    for (const ml::vec3f& p : border->Points()) needs.Rim.emplace_back(p);
    auto outline = RunWithProgress(QObject::tr("Assisted Region Generation"),
                                   [&](Job& job) { return ProposeOutline(surface, needs, job); });
    if (!Succeeded(outline)) return {};
    return std::move(*outline);
}
