#pragma once

#include "VexelCAD/reconstructions/steps/Implants.h"

/// Scan bodies and healing abutments leave the scans that show them.
namespace ScanBodies {

/// What a scan shows of the implant: the healing abutment that told of it, or its scan body.
ImplantPart ScannedPart(const xImplantLibraryEntry& implant);

/// As RemoveMarkersFromModel, but the user may leave them there, or say how far around them the gum is made anew.
Status RemoveMarkers(Design& design, Job& job);

/// Asks him: gets the question and the usual distance in mm, and returns his, or nothing when they are to stay. Without
/// it nobody is asked.
extern std::function<std::optional<float>(const QString&, float)> OnRemoveMarkersFromModel;
/// Whether that question of an act was the one above, which then has its answer.
bool AskAboutMarkers(const QString& question);

}  // namespace ScanBodies
