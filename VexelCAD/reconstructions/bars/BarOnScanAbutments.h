#pragma once

#include "VexelCAD/reconstructions/bars/BarDesign.h"
#include "VexelCAD/reconstructions/engine/Workflow.h"

/// Implants that are found by their scan bodies get abutments, and these a bar.
namespace BarOnScanAbutments {

enum Step : int {
    RegisterScanAbutment = 0,
    EditEmergenceProfile = 4,
    Abutments = 7,
    BarStep = 8,
    Telescopic = 24,
    WaxupEdit = 26,
    DigitalWaxup = 31,
    ModelBuilder = 32
};

const WorkflowTable& Table();
/// What its bars begin with. `hosts`: with finished abutments.
std::vector<BarDesign> Start(const WorkflowTable::Designs& hosts);
void Register();

}  // namespace BarOnScanAbutments
