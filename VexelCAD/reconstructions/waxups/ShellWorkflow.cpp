#include "VexelCAD/reconstructions/waxups/ShellWorkflow.h"

#include "VexelCAD/library/bottoms/Shell.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

namespace {

enum Own : int { Modelled = 0, Shell = 1, Joined = 2, JoinedShell = 3, Margins = 4, Inside = 5, Placement = 6 };

/// One by one, before they are joined: a hollow that went on into a pontic couldn't be filled.
Status HollowOut(CrownDesign& crowns, Job& job) {
    const auto& design = static_cast<const ShellDesign&>(crowns);
    return MakeForEach(design.Crowned(), crowns, Whole, [&](int tooth) {
        return crowns::MakeShell(design.Mesh(Whole, tooth), {design.Mesh(Bottom, tooth)}, design.DirectionOf(tooth),
                                 {design.shellThickness, design.shellMargin}, job);
    });
}

/// What fitted the teeth isn't there any more, so nothing is to be measured from it.
Status ForgetInsides(CrownDesign& design, Job&) {
    for (const int tooth : design.Crowned()) design.meshes.erase({Bottom, tooth});
    return {};
}

WorkflowTable Hollow(WorkflowTable table, int type, const char* element, const char* name, const char* jaws) {
    table.type = type;
    table.element = element;
    table.name = name;
    table.jaws = jaws;
    table.kind = &DesignKind::Of<ShellDesign>();
    table.steps.at(Modelled).panel = "ShellModelation";
    for (auto& way : table.steps.at(Modelled).ways) {  // the first act closes the crowns
        way.acts.insert(way.acts.begin() + 1, Workflow<CrownDesign>::Any(HollowOut));
        way.acts.push_back(Workflow<CrownDesign>::Any(ForgetInsides));
    }
    return table;
}

}  // namespace

const WorkflowTable& ShellWorkflow::FromLibrary() {
    static const WorkflowTable table = Hollow(CrownWorkflow::Table.Renumbered({{MarginLines, Margins},
                                                                               {InsideParts, Inside},
                                                                               {TeethPlacement, Placement},
                                                                               {Modelation, Modelled},
                                                                               {MergedBridge, Shell},
                                                                               {Connectors, Joined},
                                                                               {ConnectedBridge, JoinedShell}}),
                                              13, "CrownBridgeShellReconstruction", QT_TR_NOOP("Shell Teeth Library"),
                                              "CBSOpposingReconstructionsMap");
    return table;
}

const WorkflowTable& ShellWorkflow::FromWaxup() {
    static const WorkflowTable table =
        Hollow(WaxupWorkflow::MakeTable(
                   {{MarginLines, Margins}, {InsideParts, Inside}, {Modelation, Modelled}, {MergedBridge, Shell}},
                   {QT_TR_NOOP("Next Step"), QT_TR_NOOP("Modelation")}),
               19, "WaxupBridgeShellReconstruction", QT_TR_NOOP("Shell Waxup"), "WBSOpposingReconstructionsMap");
    return table;
}

Act<CrownDesign> ShellWorkflow::SetShell(float thickness, float margin) {
    return [=](CrownDesign& crowns, Job&) -> Status {
        auto& design = static_cast<ShellDesign&>(crowns);
        design.shellThickness = thickness;
        design.shellMargin = margin;
        return {};
    };
}

void ShellWorkflow::Register() {
    OfferCrowns<ShellDesign>(FromLibrary(), Margins, "Crowns",
                             QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with the prepared teeth"
                                        "<li>Scan of the other jaw, for the bite</ul>"),
                             CrownWorkflow::Begin);
    OfferCrowns<ShellDesign>(
        FromWaxup(), Margins, "Crowns",
        QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with the prepared teeth"
                   "<li>Scan of the waxup, matched to it<li>Scan of the other jaw, for the bite</ul>"),
        WaxupWorkflow::Begin);
}
