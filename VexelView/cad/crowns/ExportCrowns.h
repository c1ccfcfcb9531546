#pragma once

#include <optional>

#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"
#include "VexelView/cad/crowns/CrownPanel.h"
#include "VexelView/cad/workflows/ExportParts.h"

/// Writes each finished crown into an STL file of its own, named after its tooth, where the user says. `metadata`: with
/// a file beside it that tells a milling partner what it is. Tells what was written, or why not.
void ExportCrowns(const CrownReconstruction& workflow, TMainForm& form,
                  std::optional<ConstructionFormat> metadata = {});
/// What the crowns stand on is exported with them. `outside`: teeth for which it may not be.
using FindUnder = std::vector<ExportPart> (*)(const CrownReconstruction& workflow,
                                              std::optional<ConstructionFormat> metadata, QStringList& outside);
void ExportWithCrowns(FindUnder find);
