#pragma once

#include "VexelCAD/library/stackedguides/Piece.h"
#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// The pieces of a set, a row each: what one leaves free, and what it is put onto. A new piece is a new row.
namespace StackedGuideWorkflow {

/// What stays free in a piece, whatever is added to it.
enum PieceWay : unsigned {
    PinWays = 1,     ///< of the pins into the bone
    SleeveWays = 2,  ///< through the implants' sleeves
    PillarWays = 4,  ///< of what the prosthesis stands on
    LockWays = 8,    ///< of the pins that lock the pieces to the base
    Sockets = 16,    ///< for the rails of the pieces above
    OffBase = 32     ///< the way onto the base and off it
};

struct PieceRow {
    Role role;
    const char* reductionName = nullptr;  ///< in sets for bone reduction; null: as in others
    unsigned ways = 0;
    std::vector<Role> on = {};  ///< it comes off these along the way out of the jaw
    bool isNamed = true;        ///< texts may be put on it
    unsigned natural = 0;       ///< the ways in sets whose prosthesis stands on the base
    unsigned WaysIn(const StackedGuideDesign& design) const {
        const unsigned all = design.kind == StackedGuideDesign::Kind::Natural ? ways | natural : ways;
        return design.opensCarrier ? all : all & ~PillarWays;
    }
};
/// In the order in which they are shown and exported.
const std::vector<PieceRow>& Pieces();
const PieceRow& PieceOf(const Role& role);

/// Gives a piece more bodies, and frees all its ways again. The design keeps its piece when one doesn't fit, and the
/// failure names it.
Status Join(StackedGuideDesign& design, const PieceRow& row, const std::vector<stacked::NamedBody>& added, Job& job,
            int body = 0);
/// What is wrong with a finished piece, a line each.
QStringList FindFaults(const StackedGuideDesign& design, const PieceRow& row);
/// The same for all that the set has.
QStringList FindFaults(const StackedGuideDesign& design);

/// The pins or implants whose supports are made, as the library needs them; of a guide only those that it holds. They
/// name bodies of the design, or their own ones here.
struct Held {
    std::vector<stacked::Support> supports;
    std::vector<xPolyDataPtr> holes;
};
Held HeldBy(const StackedGuideDesign& design, bool pins, const OsteotomyGuide* guide = nullptr);
/// Their numbers; implants in the order in which teeth stand.
std::vector<int> SitesOf(const StackedGuideDesign& design, bool pins);
/// Where a connector stands, with its sizes.
Result<stacked::PlacedConnector> Place(const StackedGuideDesign& design, const StackedConnector& connector);
Result<std::vector<stacked::PlacedConnector>> PlaceAll(const StackedGuideDesign& design);

}  // namespace StackedGuideWorkflow
