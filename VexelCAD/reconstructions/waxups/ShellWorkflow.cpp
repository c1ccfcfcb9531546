#include "VexelCAD/reconstructions/waxups/ShellWorkflow.h"

#include "VexelCAD/library/bottoms/Shell.h"
#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/waxups/Folds.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

namespace {

/// Only on the way to the finished shells.
constexpr Role ShellBottom{"ShellBottomId", TCADObjectType{3}, "Shell Bottom"};

/// What a shell has within its edge, seen from the tooth. `crown`: the outside of the crown that it was.
xPolyDataPtr InsideOf(xPolyData* shell, const crowns::sheet& crown) {
    constexpr float On = 0.01f;
    const xPolyDataPtr outside = crown.ToMesh();
    crowns::sheet hollow(shell);
    std::erase_if(hollow.triangles, [&, tree = outside->polygon_tree()](const ml::triangle_ids& triangle) {
        return std::ranges::all_of(triangle, [&](auto id) { return bool(tree->closest(hollow.points[id], On * On)); });
    });
    xPolyDataPtr inside = crowns::OutsideOf(hollow, {}).ToMesh();  // without the points of what went
    xMeshLibrary::ExtractBiggestMesh(inside.get(), inside.get(), nullptr, false);
    inside->ReversePolys();
    return inside;
}

/// Where crowns are made thicker, they get what the shell's margin takes off again.
Act<Design> WithRoomForMargin(const Act<Design>& finish) {
    return [=](Design& shells, Job& job) {
        auto& design = static_cast<ShellDesign&>(shells);
        const auto asked = design.bottoms;
        for (auto& [tooth, bottom] : design.bottoms) bottom.MinimalThickness += design.shellMargin;
        Status done = finish(design, job);
        design.bottoms = asked;
        return done;
    };
}

/// One by one, before they are joined: a hollow that went on into a pontic couldn't be filled.
Status HollowOut(CrownDesign& crowns, Job& job) {
    auto& design = static_cast<ShellDesign&>(crowns);
    const ShellDesign solid = design;
    const Status made = MakeForEach(solid.Crowned(), design, Whole, [&](int tooth) {
        return crowns::MakeShell(solid.Mesh(Whole, tooth), {solid.Mesh(Bottom, tooth)}, solid.DirectionOf(tooth),
                                 {solid.shellThickness, solid.shellMargin}, job)
            .map([&](xPolyDataPtr&& shell) { return WithoutFolds(std::move(shell), job); });
    });
    if (!made) return made;
    for (const int tooth : solid.Crowned()) {
        const crowns::sheet crown(solid.Mesh(Whole, tooth));
        design.Set(ShellBottom, tooth,
                   InsideOf(design.Mesh(Whole, tooth), crowns::OutsideOf(crown, {solid.Mesh(Bottom, tooth)})));
    }
    return {};
}

/// Walls are measured from there. What fitted the teeth is gone, and how a shell fits is judged when it is lined.
Status TakeInsides(CrownDesign& design, Job&) {
    constexpr float Grid = 0.02f;  // shells are that uneven
    const float wall = static_cast<const ShellDesign&>(design).shellThickness - Grid;
    for (const int tooth : design.Crowned()) {
        design.meshes[{Bottom, tooth}] = design.meshes.at({ShellBottom, tooth});
        for (const Role& role : {ShellBottom, Prepared}) design.meshes.erase({role, tooth});
        float& least = design.bottoms[tooth].MinimalThickness;
        least = std::min(least, wall);
    }
    return {};
}

}  // namespace

void ShellWorkflow::MakeHollow(WorkflowTable& table, int modelled) {
    table.steps.at(modelled).panel = "ShellModelation";
    for (auto& way : table.steps.at(modelled).ways) {  // the first act closes the crowns
        way.acts.front() = WithRoomForMargin(way.acts.front());
        way.acts.insert(way.acts.begin() + 1, Workflow<CrownDesign>::Any(HollowOut));
        way.acts.push_back(Workflow<CrownDesign>::Any(TakeInsides));
    }
}

Act<CrownDesign> ShellWorkflow::SetShell(float thickness, float margin) {
    return [=](CrownDesign& crowns, Job&) -> Status {
        auto& design = static_cast<ShellDesign&>(crowns);
        design.shellThickness = thickness;
        design.shellMargin = margin;
        return {};
    };
}
