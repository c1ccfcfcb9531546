#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"

/// What is made over a scanned structure is screwed down through it: another work of the project may know the ways.
namespace ScrewSources {

struct Source {
    QString name;
    AbutmentPlans channels;  ///< of both jaws, those that are open
};
/// All but the work itself that have any.
std::vector<Source> Find(const xReconstruction& own);

/// The ways of a WaxupBridgeDesign go to where those of the same teeth are.
Act<CrownDesign> Import(const AbutmentPlans& channels);
/// That of the line's tooth goes through the opening that the line runs around.
Act<CrownDesign> Detect(const xMarginLine& rim);

}  // namespace ScrewSources
