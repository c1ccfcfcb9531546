#pragma once

#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

/// A bridge that was modelled in wax becomes thimbles in one piece, each of which carries a crown in the wax's shape.
namespace WaxupThimbles {

/// What such a crown sits on.
inline constexpr Role Thimble{"ThimbleId", TCADObjectType{106}, "Thimble"};

/// For all teeth, in their usual shape.
Status Begin(CrownDesign& design, Job& job);
/// The bridge goes on as it was cut back, but nowhere by more than thimbles and their crowns leave.
Status TakeShrunk(CrownDesign& design, Job& job);
/// Takes the room for the crowns off the finished bridges, and keeps their shapes.
Status CutThimbles(CrownDesign& design, Job& job);
/// Brushes may have changed the bridge since.
Status NeedThimbles(CrownDesign& design, Job& job);
/// Opens the workflow of the crowns.
std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts);

/// Makes that tooth's thimble anew, or all. Those that stand keep their directions.
Act<CrownDesign> Shape(const TAbutmentParams& params, std::optional<int> tooth = {});
/// That tooth's, as it was made.
std::optional<abutments::Plan> Find(const xReconstruction& workflow, int tooth);
/// Its crown comes off along another one.
Act<CrownDesign> Redirect(int tooth, const ml::vec3f& direction);
/// Whether their crowns are open to the screws, and by how much wider.
Act<CrownDesign> OpenCrowns(bool open, float tolerance);
std::pair<bool, float> AreCrownsOpen(const xReconstruction& workflow);

}  // namespace WaxupThimbles
