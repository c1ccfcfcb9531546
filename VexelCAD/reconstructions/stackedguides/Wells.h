#pragma once

#include "VexelCAD/library/stackedguides/Piece.h"
#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// Round-ended holes over the implants, which the prosthesis may have in place of the ways of its screws.
namespace StackedGuideWorkflow {

/// By the numbers of their implants. They stand where the user has moved them.
inline constexpr Role Well{"DIRUDPillars", TCADObjectType{223}, "DIRUD Pillar"};
/// With the ways of the screws, where the other one has what the user chose.
inline constexpr Role DirudProsthesis{"DirudProsthesisId", TCADObjectType{216}, "Dirud Prosthesis"};
/// On the carrier guide, before it was opened for anything; only with wells.
inline constexpr Role UnopenedProsthesis{"UnopenedProsthesisId", TCADObjectType{30}, "Prosthesis"};

Status InitializeWells(StackedGuideDesign& design, Job& job);

/// The ways of the screws as closed bodies, named after their implants.
struct ScrewWays {
    std::vector<xPolyDataPtr> bodies;
    std::vector<stacked::NamedBody> ways;
    explicit ScrewWays(const StackedGuideDesign& design, float wider = 0);
};

/// The prosthesis on the carrier guide as two: with the ways of the screws, and with wells if there are any, which ends
/// where the guides do.
Status MakeSecondProsthesis(StackedGuideDesign& design, Job& job);

/// Frees the ways of the screws, or the wells in their place.
Result<xPolyDataPtr> OpenForScrews(const StackedGuideDesign& design, xPolyData* prosthesis, bool wells, Job& job);

}  // namespace StackedGuideWorkflow
