#pragma once

#include <optional>

#include "VexelCAD/reconstructions/engine/Workflow.h"

/// A step that several workflows have, each under a number of its own. Panels and exports ask for it.
struct SharedStep {
    const char *title, *panel;
};

namespace Steps {

// What a restoration stands on, and its shape.
extern const SharedStep TeethAssignment, MarginLines, ScanBodies, DigitalWaxup, WaxupEdit, Spacers, InsideParts,
    BottomMargins, GumProfiles, TeethPlacement, Modelation, ScrewAccesses;
// Whole crowns, joined where they touch or by connectors; cut back; milled; with a layer over them.
extern const SharedStep Anatomical, Connectors, ConnectedBridge, Shrink, ShrunkCrowns, ShrinkConnectors, ShrunkBridge,
    MillingDirection, MillingSubtraction, MillingEnd, Overpress;
// Bodies that carry crowns of their own.
extern const SharedStep Pillars, FinishedPillars, SplitCrowns, Abutments, AbutmentNotches, FinishedAbutments,
    CrownsOnAbutments, Thimbles, ThimbleBridge, CrownsOnThimbles;
extern const SharedStep ReinforcingBar, ModelSetup;

/// Its number there, or nothing.
std::optional<int> Find(const WorkflowTable& table, const SharedStep& step);

}  // namespace Steps
