#pragma once

#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"

/// Teeth of a denture that become bridges before they get their base. Their connectors are shaped like those of crowns,
/// in a workflow that stands in for the step.
namespace TeethConnectors {

/// Begins with a connector between each two neighbours.
std::unique_ptr<xReconstruction> Open(const std::vector<DentureDesign>& hosts);
/// Makes one body of the bridges and single teeth of a jaw. The remarks tell what stays apart.
Status Join(DentureDesign& design, Job& job);

/// A bridge, or a tooth that nothing joins.
struct Piece {
    xPolyDataPtr body;
    std::vector<int> teeth;  ///< along the arch
};
/// None when the teeth weren't joined.
std::vector<Piece> PiecesOf(const SetupDesign& design);

/// The way out of its pocket that leaves each tooth and bridge the fewest undercuts there, unless it has one.
Status FindDirections(DentureDesign& design, Job& job);

void Register();

}  // namespace TeethConnectors
