#pragma once

#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/shells/PreOpDesign.h"

/// How designs begin whose teeth aren't prepared yet: they are separated from the scan, and each gets its own shape or
/// one from the library.
namespace PreOpSteps {

enum Step : int { CrownSegmentation = 0, ToothTypeSelection = 1, TeethPlacement = 2, InsertDirections = 3 };

/// The ways on from the last of them are the caller's.
void Add(WorkflowTable& table);
/// In which crowns come off these teeth and their bridges once they are prepared.
Act<CrownDesign> FindBestDirection(const std::vector<int>& teeth);
/// The teeth whose directions lean more than theirs usually do, and by how many degrees: their necks may be hidden.
std::map<int, int> FindLeaning(const CrownDesign& design);

/// Refuses the shape of a tooth that the scan doesn't have.
Act<CrownDesign> SetKind(int tooth, ShellTooth kind);

/// The jaw without the teeth that are replaced, and with gum over their places.
Result<xPolyDataPtr> MakeGum(const CrownDesign& design, Job& job);

/// Crowns end flush with their teeth there, with nothing around the margin.
inline constexpr TMilledBottomParams FlushBottom{.HorizontalOffset = 0.01f, .AngledLength = 0.01f};

inline PreOpDesign& Own(CrownDesign& design) {
    return static_cast<PreOpDesign&>(design);
}

}  // namespace PreOpSteps
