/*
 * Proposes gum contours for the teeth that stand on a jaw. The teeth are sorted along the arch and
 * split into rows of direct neighbours, and each row gets its own outline on the blockout surface,
 * with the scan's rim handed over as a limit. The design is only read.
 */
#include "VexelCAD/reconstructions/digitalwaxups/GumContours.h"

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/guides/GuideOutline.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

using ml::vec3d, ml::vec3f;

/// Through the middles of neighbours. One tooth alone has a little of it, too.
static std::vector<vec3d> ArchOf(const std::vector<teeth::ToothPose>& row) {
    // A single tooth gives no line, so one of length 3 is laid through its middle along its y
    // axis.
    constexpr double Half = 1.5;
    if (row.size() == 1) return {row[0].origin - row[0].y * Half, row[0].origin + row[0].y * Half};
    std::vector<vec3d> arch;
    for (const teeth::ToothPose& tooth : row) arch.push_back(tooth.origin);
    return arch;
}

std::vector<std::vector<vec3f>> DigitalWaxup::ProposeContours(const SetupDesign& design, float height, int smoothness,
                                                              Job& job) {
    xPolyData* const surface = design.Mesh(Roles::BlockoutSurface);
    std::vector<std::vector<vec3f>> contours;
    if (!surface) return contours;
    std::map<int, teeth::ToothPose> standing;  // along the arch
    for (const SetupWorkflow::NeckLine& tooth : SetupWorkflow::FindNeckLines(design))
        standing[teeth::OrderOf(tooth.tooth)] = tooth.stands;
    std::vector<std::vector<teeth::ToothPose>> rows;
    // A new row starts wherever the order jumps. Orders 2, 3 and 5 give the rows {2, 3} and {5}.
    // Starting from -2 makes the first tooth open a row, provided that its order isn't -1.
    for (int before = -2; const auto& [order, stands] : standing) {
        if (order != before + 1) rows.emplace_back();
        rows.back().push_back(stands);
        before = order;
    }
    constexpr float Beside = 2;  // the patient's own teeth stand there
    OutlineNeeds needs = OutlineNeeds::At(height + Beside, smoothness);
    needs.Up = design.up;
    const xPolyDataPtr rim = MakePolyData();
    xMeshLibrary::BoundaryEdges(design.Mesh(Roles::Model), rim.get());
    if (rim->HasPointsLines()) xMeshLibrary::ExtractLongestCurve(rim.get(), false);  // the others are holes
    for (const vec3f& p : rim->Points()) needs.Rim.emplace_back(p);
    for (const auto& row : rows) {
        needs.Arch = ArchOf(row);
        // A row for which no outline is found is left out, and the others still get theirs.
        const auto outline = ProposeOutline(surface, needs, job);
        if (outline) contours.emplace_back(outline->begin(), outline->end());
    }
    return contours;
}
