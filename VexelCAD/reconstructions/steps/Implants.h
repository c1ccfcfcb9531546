#pragma once

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/reconstructions/engine/Design.h"

struct ScanBodyFit;
struct WorkflowCase;

/// A step that finds implants by their scan bodies, for any workflow. `design.implants` then has an implant for each
/// tooth but the pontics. Its panel is "ScanBodies":
///
///     .step(0, QT_TR_NOOP("Scan Bodies"), "ScanBodies").makes({Roles::ScanBody, Roles::Implant})
///         .shows({{Roles::Model, 1}, {Roles::ScanBody, 1}, {Roles::Implant, 1}})
///         .next(0, 1, QT_TR_NOOP("Next Step"), {ScanBodies::NeedImplants, ScanBodies::NeedSameScan})
namespace Roles {

/// Where they lie in the patient, by their teeth.
inline constexpr Role ScanBody{"MarkerId", TCADObjectType{14}, "Scan Body"};
inline constexpr Role Implant{"ImplantId", TCADObjectType{22}, "Implant"};
/// What the implant's library has for restorations to stand on.
inline constexpr Role Support{"SupportId", TCADObjectType{65}, "Support"};
/// The jaw without scan bodies, where they were scanned apart. Until they are found it waits.
inline constexpr Role JawScan{"JawScanId", TCADObjectType::Model, "Jaw Scan"};

}  // namespace Roles

namespace ScanBodies {

using ImplantPtr = std::shared_ptr<const xImplantLibraryEntry>;

/// Refuses while a tooth lacks its implant, and names it.
Status NeedImplants(Design& design, Job& job);
/// Refuses while the scan lies elsewhere than when an implant was found in it, and names the teeth.
Status NeedSameScan(Design& design, Job& job);

/// Whether the scan is known to show too little of the scan body to tell how the implant is turned.
inline bool IsTurnUncertain(const xMarkerRegistration& registration) {
    constexpr float Most = 0.5f;  // degrees; 0.04 mm at the margin of a crown
    return registration.turnError && *registration.turnError > Most;
}

/// Begins with a scan of its own that shows the scan bodies, if there is one. The jaw's takes its place on the way on:
/// the table names JawScan among what the step makes, and TakeJawScan after NeedSameScan.
void BeginOnMarkers(Design& design, const WorkflowCase& material);
Status TakeJawScan(Design& design, Job& job);
/// The same where the jaw was scanned only with them: they are taken out of its scan, and the gum under them closes.
Status RemoveMarkersFromModel(Design& design, Job& job);
/// And out of the scan of the jaw on the other side, where that has implants of the same workflow: teeth would be
/// placed against them.
Status RemoveMarkersFromAntagonist(Design& design, Job& job);

/// Such as "±0.3°"; empty where nothing is known.
QString TurnErrorText(const xMarkerRegistration& registration);

/// Holds the implant to where this scan lies now.
void Remember(xMarkerRegistration& registration, xPolyData& scan);

/// Implants of a maker's own library are what was screwed in: no other one takes their place.
bool IsImplantReplaceEnabled(const xMarkerRegistration* registration);

/// One of the implant's bodies where it lies in the patient; null when its library has none.
MeshPtr Placed(const xMarkerRegistration& registration, ImplantPart part);

// Acts for one tooth. Those that look at the scan refuse, and change nothing, when the scan body isn't there for sure.

/// `implant` has its meshes. `point`: on its scan body, in the patient.
Act<Design> Find(int tooth, const ImplantPtr& implant, const ml::vec3d& point, float searchHeight);
/// From about where the hand put it.
Act<Design> Refine(int tooth, const ImplantPtr& implant, const teeth::ToothPose& pose, float searchHeight);
/// Where the user agreed that it stands.
Act<Design> Place(int tooth, const ImplantPtr& implant, const ScanBodyFit& fit, float searchHeight);
/// Another implant in the same place; its scan body has to fit there too.
Act<Design> Replace(int tooth, const ImplantPtr& implant);
/// About its axis, in degrees.
Act<Design> Rotate(int tooth, double angle);
/// The connection's, where the library doesn't tell how it may be turned.
Act<Design> SetPolygonShape(int tooth, xImplantLibraryEntry::TPolygonShape shape);
Act<Design> Delete(int tooth);
/// A pontic has no implant. One tooth at least keeps one.
Act<Design> SetType(int tooth, Tooth::Type type);

}  // namespace ScanBodies
