/*
 * Finds neighbouring whole crowns that intersect although no planned bridge joins them, and asks
 * the user whether they may become one piece. Without such pairs it succeeds and asks nothing.
 */
#include "VexelCAD/reconstructions/crowns/ConfirmJoining.h"

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

Status CrownWorkflow::ConfirmJoining(CrownDesign& design, Job&) {
    QStringList pairs;
    const std::vector<int> row = design.Restored();
    for (std::size_t i = 0; i + 1 < row.size(); ++i) {
        xPolyData *const first = design.Mesh(Whole, row[i]), *const second = design.Mesh(Whole, row[i + 1]);
        // A distance of 0 finds only surfaces that really meet. The cheap look at the plan comes
        // before the search through both meshes.
        if (first && second && !std::ranges::count(design.BridgeOf(row[i]), row[i + 1]) &&
            !first->polygon_tree()->close_pairs(*second->polygon_tree(), 0).empty())
            pairs << TeethName({row[i], row[i + 1]});
    }
    if (pairs.isEmpty()) return {};
    return design.Confirm(QObject::tr("These crowns pass through each other and become one piece: %1. Where each is to "
                                      "go in alone, part them in the step \"Modelation\" first, with the cut "
                                      "\"Interdental\".\n\nDo you want to join them?")
                              .arg(pairs.join(", "))
                              .toStdString());
}
