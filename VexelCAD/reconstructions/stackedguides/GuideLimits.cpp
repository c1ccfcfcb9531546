/*
 * Turns the places of implants and pins into a middle line along the jaw, shows its two ends as
 * rectangles and cuts the guides there. The line in `design.middle` is what counts: SetLimits
 * replaces it together with both rectangles, and CutLimits reads the line, not the rectangles.
 */
#include "VexelCAD/reconstructions/stackedguides/GuideLimits.h"

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/stackedguides/GuideEnds.h"
#include "VexelCAD/reconstructions/stackedguides/Pieces.h"

using ml::vec3d;

namespace StackedGuideWorkflow {

Status InitializeLimits(StackedGuideDesign& design, Job& job) {
    std::vector<std::pair<vec3d, vec3d>> implants;
    std::vector<vec3d> pins;
    for (const int number : SitesOf(design, false)) {
        const GuideSleeve& sleeve = design.sites.at(number).sleeve;
        implants.emplace_back(sleeve.Origin, normalized(sleeve.Direction));
    }
    for (const int number : SitesOf(design, true)) pins.push_back(design.sites.at(number).sleeve.Origin);
    return SetLimits(stacked::ProposeEnds(implants, pins, LevelsOf(design)))(design, job);
}

// An empty line clears the middle and both limits, as the old meshes are erased before the line is
// looked at. Otherwise each end gets a rectangle of 30 by 20 mm in its own frame, made of two
// triangles that share the diagonal from corner 0 to 2.
Act<StackedGuideDesign> SetLimits(const std::vector<vec3d>& line) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        constexpr double Half = 15, Low = 10;
        design.middle.clear();
        for (const vec3d& place : line) design.middle.emplace_back(place);
        for (const int number : {0, EndLimit}) {
            design.meshes.erase({Limit, number});
            if (line.empty()) continue;
            const ml::frame end = stacked::EndOf(line, number == EndLimit, LevelsOf(design));
            const ml::vec3f corners[]{end.Out({-Half, -Low, 0}), end.Out({Half, -Low, 0}), end.Out({Half, Low, 0}),
                                      end.Out({-Half, Low, 0})};
            const ml::triangle_ids halves[]{{0, 1, 2}, {0, 2, 3}};
            design.Set(Limit, number, MakeMesh(corners, halves));
        }
        return {};
    };
}

// The design stores floats, so a line that went through SetLimits comes back rounded to those.
std::vector<vec3d> MiddleOf(const StackedGuideDesign& design) {
    std::vector<vec3d> line;
    for (const ml::vec3f& place : design.middle) line.emplace_back(place);
    return line;
}

Status CutLimits(stacked::GuidePieces& pieces, const StackedGuideDesign& design, Job& job) {
    constexpr double All = 100, Apart = 0.05;
    const stacked::MiddleLine line = MiddleOf(design);
    const stacked::GuideLevels levels = LevelsOf(design);
    // The elements of the list below are const, but `piece` is a reference, so assigning to it
    // still changes `pieces`. Guides without a height of their own are cut up to `All`.
    struct Guide {
        const Role& role;
        xPolyDataPtr& piece;
        double high = All;
    };
    // The pin guide lies on the whole ridge. Beneath that only thin prongs are left of it behind the ends.
    for (auto& [role, piece, high] : {Guide{Platform, pieces.Platform}, Guide{Carrier, pieces.Carrier},
                                      Guide{Base, pieces.Base}, Guide{PinGuide, pieces.PinGuide, levels.Gap - Apart}}) {
        // Sets need not have all four guides. A cut that fails ends the loop, with the pieces
        // before it already cut.
        if (!piece) continue;
        auto cut = stacked::CutEnds(std::move(piece), role.name, line, levels, job, high);
        if (!cut) return tl::unexpected(cut.error());
        piece = std::move(*cut);
    }
    return {};
}

}  // namespace StackedGuideWorkflow
