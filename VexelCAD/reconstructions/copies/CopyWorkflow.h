#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"

/// New work from the prosthesis that a patient has on his implants: a bar, and over it the old one as it was, with ways
/// for the screws.
namespace CopyWorkflow {

/// Of the way over a bridge that was scanned with scan bodies in it.
enum BridgeStep : int {
    MatchingWaxup = 0,
    ScanOrientering = 1,
    WaxupEdit = 2,
    RegisterMarkers = 3,
    MatchingModel = 4,
    ReplaceScanAbutment = 5,
    ModelEdit = 6,
    WaxupModelation = 7,
    Abutments = 8,
    BarConstruction = 9,
    BottomMargin = 15,
    RegisterScanAbutment = 18,
};

/// Of the way over a denture.
enum DentureStep : int {
    MatchingDenture = 0,  ///< for who has something that the denture is to lie on
    MatchingMarker = 1,
    DentureOrientering = 2,
    ScanEdit = 3,
    DentureMarginLine = 4,
    DentureModelEdit = 5,
    RegisterOnDenture = 6,
    DentureAbutments = 7,
    DentureBar = 8,
    DentureBottomMargin = 14,
    DentureModelation = 15,
};

/// An object of the user.
inline constexpr Role Reference{"ReferenceId", TCADObjectType::Generic, "Reference"};

const WorkflowTable& FromBridge();
/// The side of a denture that lies on the gum becomes the jaw.
const WorkflowTable& FromDenture();
/// All scans lie together already, and the jaw's own one shows the scan bodies.
const WorkflowTable& Direct();
void Register();

}  // namespace CopyWorkflow
