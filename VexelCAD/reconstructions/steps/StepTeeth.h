#pragma once

#include "VexelCAD/reconstructions/engine/xReconstruction.h"

/// Steps may be about some of the teeth only, in workflows whose teeth are of several kinds.
namespace StepTeeth {

/// Tells it for the step with that panel.
using IsAbout = bool (*)(const Design& design, const QString& panel, int tooth);
/// For workflows with that kind of design.
void Register(const DesignKind& kind, IsAbout isAbout);
/// Where nothing is registered each step is about all teeth.
bool Has(const xReconstruction& workflow, int tooth);

}  // namespace StepTeeth
