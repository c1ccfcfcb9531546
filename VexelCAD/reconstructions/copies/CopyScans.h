#pragma once

#include "VexelCAD/reconstructions/copies/CopyDesign.h"

/// How the scans of an old prosthesis, of its scan bodies and of the jaw come together.
namespace CopyScans {

/// The scan bodies as the prosthesis holds them.
inline constexpr Role HeldMarkers{"ReverseMarkersId", TCADObjectType::Generic, "Reverse Markers"};

/// Of a denture: what it lies on.
inline constexpr Role Inside{"DentureModelId", TCADObjectType::Model, "Denture Model"};

/// The scan with the scan bodies goes to the prosthesis, which stays where it was scanned in its bite. It may also show
/// the gum on which a denture lies. Where they can't be matched the user is asked whether he has done that.
Status LayMarkers(CopyDesign& design, Job& job);
/// The jaw's own scan takes the place of the one with the scan bodies. Where it shows the same ones, it goes to them.
Status TakeJaw(CopyDesign& design, Job& job);
/// The implants stay as the prosthesis holds them.
Status KeepImplants(CopyDesign& design, Job& job);
/// They are looked for in the jaw's scan, about there.
Status ForgetImplants(CopyDesign& design, Job& job);
/// Asks where the jaw's scan shows them elsewhere, or not at all.
Status CheckImplants(CopyDesign& design, Job& job);
/// The jaw goes, with the implants that were found in it, to where the prosthesis holds them. Asks where that doesn't
/// fit.
Status LayJaw(CopyDesign& design, Job& job);
/// In the place that the other jaw has got, and without its scan bodies.
Status TakeAntagonist(CopyDesign& design, Job& job);

/// `sides`: of that jaw's denture, by a border that was drawn on it, see dentures::TakeJawFromDenture.
Act<CopyDesign> SetInside(int jaw, const std::vector<float>& sides);
Status NeedInside(CopyDesign& design, Job& job);
/// It takes the place of the scan with the scan bodies.
Status TakeInside(CopyDesign& design, Job& job);

}  // namespace CopyScans
