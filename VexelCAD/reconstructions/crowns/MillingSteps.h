#pragma once

#include "VexelCAD/library/milling/MillingCut.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Finished bodies are milled along curves, seen from where the tool comes.
namespace CrownWorkflow {

/// Between those in which the crowns come off, unless the user has set it.
Status FindMillingDirection(CrownDesign& design, Job& job);
/// Milling works on copies, so that the way back leads to the bodies as they were.
Status CopyBodies(CrownDesign& design, Job& job);
/// Leads out of the teeth, against the tool.
Act<CrownDesign> SetMillingDirection(const ml::vec3f& direction);

/// What became of the bodies, by their teeth.
struct MillingReport {
    QStringList cut, refused;
    QStringList sharp;    ///< have edges that couldn't be rounded
    QStringList thinned;  ///< are cut into what their walls need at least
};
/// Mills those of the jaw that the tool touches. Refused ones stay as they were.
Act<CrownDesign> MillAlong(int jaw, const milling::path& way, const TMillingSubtractorParams& tool,
                           std::shared_ptr<MillingReport> report);

}  // namespace CrownWorkflow
