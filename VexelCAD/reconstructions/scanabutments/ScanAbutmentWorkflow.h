#pragma once

#include "VexelCAD/reconstructions/waxups/SpacerBridge.h"

/// Crowns and bridges on the bases of implants, or on spacers over these.
struct ScanAbutmentDesign : SpacerBridgeDesign {
    Result<xPolyDataPtr> Prepare(int tooth, Job& job) const override;
    MeshPtr StumpOf(int tooth) const override;
    Result<std::vector<ml::vec3f>> NeckOf(int tooth) const override;
    /// Glued onto its base from below, it is screwed on with it.
    bool ComesOffAlone(int tooth) const override;
};

/// What the implants' libraries have for crowns and bridges, with teeth of the library or a waxup.
namespace ScanAbutmentWorkflow {

/// Between a base and what it stands on.
inline constexpr Role Interface{"InterfaceId", TCADObjectType{99}, "Interface"};
/// What the implants' libraries have, beside scan bodies and the implants themselves.
std::set<Role> GetLibraryRoles();
/// All that the implants' libraries have, in its place, and the crowns' seats on it.
Status LoadFromImplantLibrary(CrownDesign& design, Job& job);
/// The usual values for insides, which are to be made anew with them.
Status InitializeSupportBottoms(CrownDesign& design, Job& job);
/// As the implants' libraries have them, along the implants' axes.
Status PlaceScrewAccesses(CrownDesign& design, Job& job);

/// Whether the library lets crowns have an edge of their own around that support.
bool AllowsBorder(const CrownDesign& design, int tooth);
bool HasBorder(const TMilledBottomParams& params);
/// Ends flush with its support.
TMilledBottomParams WithoutBorder(TMilledBottomParams params);
/// As it is before the user changes anything.
TMilledBottomParams UsualBottom(const CrownDesign& design, int tooth);

/// What stands on implants that were turned follows them.
Status TurnSupports(CrownDesign& design, Job& job);

}  // namespace ScanAbutmentWorkflow
