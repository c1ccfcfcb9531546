#pragma once

#include "VexelView/cad/crowns/CrownPanel.h"

/// Writes each finished crown into an STL file of its own, named after its tooth, where the user says. Tells what was
/// written, or why not.
void ExportCrowns(const CrownReconstruction& workflow, TMainForm& form);
