#pragma once

#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

/// Crowns and bridges on the bases of implants.
struct ScanAbutmentDesign : WaxupBridgeDesign {
    Result<xPolyDataPtr> Prepare(int tooth, Job& job) const override;
};

/// From scan bodies to crowns and bridges that are screwed onto implants, with teeth of the library or a waxup. To
/// panels they are a Reconstruction<CrownDesign>.
namespace ScanAbutmentWorkflow {

/// What the implant's library has for restorations to stand on.
inline constexpr Role Support{"SupportId", TCADObjectType{65}, "Support"};

const WorkflowTable& Table();
const WorkflowTable& WaxupTable();

/// Whether the library lets crowns have an edge of their own around that support.
bool AllowsBorder(const CrownDesign& design, int tooth);
bool HasBorder(const TMilledBottomParams& params);
/// Ends flush with its support.
TMilledBottomParams WithoutBorder(TMilledBottomParams params);
/// As it is before the user changes anything.
TMilledBottomParams UsualBottom(const CrownDesign& design, int tooth);

void Register();

}  // namespace ScanAbutmentWorkflow
