#pragma once

#include "VexelCAD/reconstructions/engine/Workflow.h"

/// The workflows of crowns and bridges that are made of shared steps. To panels each is a Reconstruction<CrownDesign>.
namespace Restorations {

/// As projects number them.
enum Type : int {
    Crowns = 0,
    WaxedOnBases = 3,
    OnImplants = 4,
    Waxed = 6,
    WaxedOnImplants = 7,
    OnAbutments = 8,  ///< these two stand in for steps of others
    WaxedOnAbutments = 9,
    WaxedOnSpacers = 10,
    Shells = 13,
    WaxedShells = 19,
    LocatorOverdenture = 26,
    WaxedProvisional = 27,
};

const WorkflowTable& Table(Type type);

/// A provisional with a bar, on the implants that the hosts have found. Whoever makes these puts it here.
extern WorkflowTable::Guest OpenReinforcingBar;

void Register();

}  // namespace Restorations
