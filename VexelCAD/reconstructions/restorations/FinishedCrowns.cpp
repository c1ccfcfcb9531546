/*
 * Lays out how shaped crowns become finished ones and what may follow. From the shaped step the
 * ways lead to fully anatomical or to shrunk crowns, with a detour over connectors for several
 * teeth. The finished steps lead on to milling, and the shrunk ones also straight to overpressing.
 * AddFinishedCrowns lets Show describe the steps and then adds the ways, whose acts are put
 * together from short lists that depend on the row.
 */
#include "VexelCAD/reconstructions/crowns/Attachments.h"
#include "VexelCAD/reconstructions/crowns/ConfirmJoining.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"
#include "VexelCAD/reconstructions/restorations/RowTable.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupShrink.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using Roles::Model;

namespace {

// Pontics are entries in teeth too, so one crown and one pontic are enough.
bool HasSeveral(const Design& design) {
    return design.teeth.size() > 1;
}

bool HasCutBack(const Design& design) {
    const auto& crowns = static_cast<const CrownDesign&>(design);
    return std::ranges::any_of(crowns.Restored(), [&](int tooth) { return IsCutBack(crowns, tooth); });
}

// Add replaces a step's roles as a whole, so the extra role for waxups has to be entered after it.
void Show(RowTable& table) {
    const std::map<Role, double> finished{{Model, 1}, {Finished, 1}},
        connected{{Model, 1}, {Whole, 1}, {ConnectorBody, 1}};
    table.Add(Steps::Anatomical, {Whole, Finished}, finished);
    table.Add(Steps::Connectors, {Whole, ConnectorBody}, connected);
    table.Add(Steps::ConnectedBridge, {Finished}, finished);
    table.Add(Steps::Shrink, {ShrinkBase, Shrunk, Protection},
              {{Model, 1}, {Bottom, 1}, {ShrinkBase, 0.5}, {Shrunk, 1}, {ScrewAccess, 1}, {Protection, 0.5}});
    table.Add(Steps::ShrunkCrowns, {Whole, Finished}, finished);
    if (table.Is(Row::Waxup)) {
        table[Steps::ShrunkCrowns].makes.insert(WaxupWorkflow::Reduction);
        table[Steps::ShrunkCrowns].shows[WaxupWorkflow::Reduction] = 0;
    }
    table.Add(Steps::ShrinkConnectors, {Whole, ConnectorBody}, connected);
    table.Add(Steps::ShrunkBridge, {Finished}, finished);
    if (table.IsGuest())
        for (const SharedStep* const last :
             {&Steps::Anatomical, &Steps::ConnectedBridge, &Steps::ShrunkCrowns, &Steps::ShrunkBridge})
            table[*last].ends = true;
}

}  // namespace

void AddFinishedCrowns(RowTable& table) {
    Show(table);
    const bool waxed = table.Is(Row::Waxup);
    const SharedStep& shaped = table.Shaped();
    // The ways below share these lists. A waxup to which all of them apply gets for Anatomical:
    // TakeHand, KeepOpenChannels, FinishCrowns, JoinTouching, ClearSeats, CutScrewAccesses. A row
    // that is no waxup and has neither screws nor channels gets FinishCrowns, ConfirmJoining,
    // JoinTouching.
    const Acts leave = If(table.Has(Steps::ScrewAccesses), {WaxupBridge::TakeHand}) +
                       If(table.HasChannels(), {WaxupBridge::KeepOpenChannels});
    const Acts clear = If(waxed, {WaxupWorkflow::ClearSeats}), open = If(table.IsScrewed(), {CutScrewAccesses});
    // A waxup shows itself what belongs together.
    const Acts join = If(!waxed, {ConfirmJoining}) + Acts{JoinTouching};

    table.Way(shaped, Steps::Shrink, QT_TR_NOOP("Reduced/Shrink Crowns"),
              leave + If(table.IsGuest() && waxed, {WaxupAbutments::CoverAbutments}) + Acts{BeginShrinking} +
                  If(waxed, {WaxupWorkflow::KeepJoints}));
    // The condition is asked of a design, not while the table is built. So this way takes up a
    // number even for a single tooth, and the way after it has the same number for all designs of
    // the row.
    table.Way(shaped, Steps::Connectors, QT_TR_NOOP("Fully Anatomical Connectors"),
              leave + Acts{FinishCrowns(Whole), FindConnectors}, HasSeveral);
    table.Way(shaped, Steps::Anatomical, table.Label(Steps::Anatomical, QT_TR_NOOP("Fully Anatomical")),
              leave + Acts{FinishCrowns(Whole)} + join + clear + open);
    table.Way(Steps::Connectors, Steps::ConnectedBridge, QT_TR_NOOP("Next Step"), Acts{CreateBridges} + open);

    table.Way(Steps::Shrink, Steps::ShrinkConnectors, QT_TR_NOOP("Shrinking Connectors"),
              {FinishShrunkCrowns(Whole), FindConnectors}, HasSeveral);
    table.Way(Steps::Shrink, Steps::ShrunkCrowns, QT_TR_NOOP("Shrunk Crowns"),
              Acts{FinishShrunkCrowns(Whole)} + join + Acts{KeepProtections} + clear +
                  If(waxed, {WaxupWorkflow::TakeReduction}) + open);
    table.Way(Steps::ShrinkConnectors, Steps::ShrunkBridge, QT_TR_NOOP("Next Step"),
              Acts{CreateBridges, KeepProtections} + open);
}

void AddMilling(RowTable& table) {
    // Finished steps that the row lacks need no test here: RowTable puts their ways on a spare
    // step outside the table.
    for (const SharedStep* const finished :
         {&Steps::Anatomical, &Steps::ConnectedBridge, &Steps::ShrunkCrowns, &Steps::ShrunkBridge})
        table.Way(*finished, Steps::MillingDirection, QT_TR_NOOP("Parallelometer Milling"), {FindMillingDirection});
    table.Add(Steps::MillingDirection, {}, {{Model, 1}, {Finished, 1}});
    table.Way(Steps::MillingDirection, Steps::MillingSubtraction, QT_TR_NOOP("Next Step"), {CopyBodies});
    table.Add(Steps::MillingSubtraction, {Attachment, AttachmentHousing, AttachmentMatrix},
              {{Finished, 1}, {Attachment, 1}, {AttachmentHousing, 0.5}, {AttachmentMatrix, 0.5}});
    table.Way(Steps::MillingSubtraction, Steps::MillingEnd, QT_TR_NOOP("Finalize"), {NeedNoAttachments});
    table.Add(Steps::MillingEnd, {}, {{Model, 1}, {Finished, 1}});

    for (const SharedStep* const cut : {&Steps::ShrunkCrowns, &Steps::ShrunkBridge})
        table.Way(*cut, Steps::Overpress, QT_TR_NOOP("Overpress"), {});
    // Milling is also reached from crowns that were never shrunk, so this way asks for at least
    // one cut-back tooth. The ways from the shrunk steps above have no such condition.
    table.Way(Steps::MillingSubtraction, Steps::Overpress, QT_TR_NOOP("Overpress"), {NeedNoAttachments}, HasCutBack);
    table.Add(Steps::Overpress, {}, {});
    table[Steps::Overpress].guest = table.Is(Row::Waxup) ? Overpress::OverWaxup : Overpress::OverCrowns;
}
