/*
 * Adds the steps and ways for abutments, thimbles, telescopic pillars, model setup and a
 * reinforcing bar to a workflow's RowTable. A way carries the acts that lead to its target and, in
 * places, a condition on the design. The functions name steps whether or not the row has them,
 * since RowTable drops ways to missing ones. Crowns on the finished bodies, model setup and the
 * bar are left to a guest workflow that the step opens. Ways are numbered as they are added, so
 * the order of the calls matters.
 */
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"
#include "VexelCAD/reconstructions/restorations/RowTable.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/reconstructions/steps/MarkerRemoval.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupLimits.h"
#include "VexelCAD/reconstructions/waxups/WaxupThimbles.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using namespace WaxupAbutments;
using Roles::Model;
using WaxupThimbles::Thimble;

namespace {

/// What fills a cavity carries nothing.
bool AreAllCores(const Design& design) {
    // The cast isn't checked, so the design has to be a CrownDesign. Off a stump, one crowned
    // tooth without an entry in posts is enough to refuse; a design with no crowned teeth passes.
    const auto& crowns = static_cast<const CrownDesign&>(design);
    return crowns.seat == crowns::Seat::Stump ||
           std::ranges::all_of(crowns.Crowned(), [&](int tooth) { return crowns.posts.count(tooth) > 0; });
}

/// Others may stand beside it.
RowTable::When OneCarries(const RowTable& table) {
    // An empty When stands for no condition. In a mixed row the kinds differ by tooth, so there at
    // least one tooth has to carry an abutment.
    return table.Is(Row::Mixed) ? HybridTeeth::Any(HybridTeeth::HasAbutment) : RowTable::When();
}

/// In two steps: its shape, and the finished body.
void AddBody(RowTable& table, const SharedStep& shape, const SharedStep& finished) {
    table.Add(shape, {WaxupAbutments::Abutment, Top}, {{Model, 1}, {Merged, 0.3}, {WaxupAbutments::Abutment, 1}});
    table.Add(finished, {}, {{Model, 1}, {WaxupAbutments::Abutment, 1}});
}

}  // namespace

// With screw accesses in the row two ways lead to the abutments, which differ only in what Shape
// is given. Without them there is one, open where AreAllCores holds, and it plans telescopes
// before shaping.
void AddAbutments(RowTable& table) {
    const SharedStep& shaped = table.Shaped();
    if (table.Has(Steps::ScrewAccesses)) {
        const RowTable::When oneCarries = OneCarries(table);
        table.Way(shaped, Steps::Abutments, QT_TR_NOOP("Custom/Robotic Abutments"),
                  {WaxupBridge::TakeHand, WaxupAbutments::Shape({})}, oneCarries);
        table.Way(shaped, Steps::Abutments, QT_TR_NOOP("Telescopic Pillars"),
                  {WaxupBridge::TakeHand, WaxupAbutments::Shape(Telescope)}, oneCarries);
    } else {
        table.Way(shaped, Steps::Abutments, QT_TR_NOOP("Custom/Robotic Abutments"),
                  {NeedMerged, PlanTelescopes, WaxupAbutments::Shape({})}, AreAllCores);
    }
    AddBody(table, Steps::Abutments, Steps::FinishedAbutments);
    // This way and the next have opposite conditions, so a design is offered one or the other as
    // its next step. They share a number: if this one gets 0, the next is added as 1 and Else sets
    // it back to 0.
    table.Way(Steps::Abutments, Steps::AbutmentNotches, QT_TR_NOOP("Next Step"),
              {WaxupLimits::NeedAbutments, ForgetNotches}, std::not_fn(IsTelescopic));
    table.Else(Steps::Abutments, Steps::FinishedAbutments, QT_TR_NOOP("Next Step"), {WaxupLimits::NeedAbutments},
               IsTelescopic);
    table.Add(Steps::AbutmentNotches, {AbutmentNotches::Notch},
              {{Model, 1}, {WaxupAbutments::Abutment, 1}, {AbutmentNotches::Notch, 0.5}});
    table.Way(Steps::AbutmentNotches, Steps::FinishedAbutments, QT_TR_NOOP("Next Step"), {CutNotches});
    table.Way(Steps::FinishedAbutments, Steps::CrownsOnAbutments, QT_TR_NOOP("Crowns"), {NeedShapes});
    table.Add(Steps::CrownsOnAbutments, {}, {});
    table[Steps::CrownsOnAbutments].guest = WaxupAbutments::Open;
}

void AddThimbles(RowTable& table) {
    table.Way(table.Shaped(), Steps::Thimbles, QT_TR_NOOP("Thimble"),
              If(table.Has(Steps::ScrewAccesses), {WaxupBridge::TakeHand}) +
                  Acts{WaxupBridge::KeepOpenChannels, WaxupThimbles::Begin});
    table.Add(Steps::Thimbles, {Thimble}, {{Merged, 0.1}, {Bottom, 1}, {Thimble, 1}});
    // Finishing and joining stand before the cuts, so that the thimbles and screw accesses are cut
    // from what JoinTouching leaves.
    table.Way(
        Steps::Thimbles, Steps::ThimbleBridge, QT_TR_NOOP("Next Step"),
        {FinishCrowns(Whole), JoinTouching, WaxupWorkflow::ClearSeats, WaxupThimbles::CutThimbles, CutScrewAccesses});
    table.Add(Steps::ThimbleBridge, {Whole, Finished, WaxupWorkflow::Shaped},
              {{Model, 0.5}, {Finished, 1}});  // the edges may lie below the gum
    // Qt takes a single ampersand in a button or menu label as the mark of a shortcut key, so it
    // is doubled to show as one.
    table.Way(Steps::ThimbleBridge, Steps::CrownsOnThimbles, QT_TR_NOOP("Crown && Bridge"),
              {WaxupThimbles::NeedThimbles});
    table.Add(Steps::CrownsOnThimbles, {}, {});
    table[Steps::CrownsOnThimbles].guest = WaxupThimbles::Open;
}

/// On prepared teeth, in place of crowns.
void AddPillars(RowTable& table) {
    // Way would leave out the pillars by itself, but the way to GumProfiles below would still be
    // added in a row that has that step without pillars.
    if (!table.Has(Steps::Pillars)) return;
    const bool placed = table.Has(Steps::TeethPlacement);
    // The check in need belongs to the step chosen here: merged crowns after placing teeth,
    // bottoms after the inside parts. Change both together.
    const SharedStep& from = placed ? Steps::TeethPlacement : Steps::InsideParts;
    const Acts need = placed ? Acts{NeedMerged} : Acts{NeedBottoms};
    table.Way(from, Steps::Pillars, table.Label(Steps::Pillars, QT_TR_NOOP("Telescopic Pillars")),
              need + Acts{PlanTelescopes, WaxupAbutments::Shape(Telescope)});
    AddBody(table, Steps::Pillars, Steps::FinishedPillars);
    table.Way(Steps::Pillars, Steps::FinishedPillars, QT_TR_NOOP("Next Step"), {});

    table.Way(from, Steps::GumProfiles, QT_TR_NOOP("Emergence Profile"), need + Acts{GumSteps::FindProfiles});
    table.Way(Steps::GumProfiles, Steps::Pillars, QT_TR_NOOP("Next Step"),
              {GumSteps::LeadInsides, PlanTelescopes, GumSteps::OpenWax, WaxupAbutments::Shape(Telescope)});
}

void AddModelSetup(RowTable& table) {
    const bool marked = table.Has(Steps::ScanBodies);
    if (table.Is(Row::Mixed))
        table.Way(Steps::MarginLines, Steps::ModelSetup, QT_TR_NOOP("Model Setup"), {NeedMargins},
                  HybridTeeth::None(HybridTeeth::HasScanBody));
    table.Way(marked ? Steps::ScanBodies : Steps::MarginLines, Steps::ModelSetup, QT_TR_NOOP("Model Setup"),
              marked ? Acts{ModelWorkflow::NeedsScan, ::ScanBodies::TakeJawScan} : Acts{NeedMargins});
    table.Add(Steps::ModelSetup, {}, {});
    // Mixed is tested first, as a mixed row may have scan bodies too and would otherwise get the
    // setup for abutments.
    table[Steps::ModelSetup].guest = table.Is(Row::Mixed) ? HybridTeeth::SetUpModel
                                     : marked             ? AbutmentWorkflow::SetUpModel
                                                          : WaxupWorkflow::SetUpModel;
}

void AddLaterWays(RowTable& table) {
    // A way added after 0 to 3 would get 4. Here it gets 20 instead, and one added to the same
    // step afterwards gets 21, as Way counts on from the last.
    constexpr int Later = 20;
    if (table.Has(Steps::ScrewAccesses) && table.Has(Steps::Abutments)) {
        table.Way(Steps::ScrewAccesses, Steps::Abutments, QT_TR_NOOP("Anatomical Abutments"),
                  {WaxupBridge::TakeHand, WaxupAbutments::Shape(WaxupAbutments::Anatomical)}, OneCarries(table));
        table[Steps::ScrewAccesses].ways.back().choice = Later;
    }
    for (const SharedStep* const cut : {&Steps::Shrink, &Steps::ShrunkCrowns})
        if (table.Has(Steps::Thimbles) && table.Has(*cut)) {
            // The check for Thimbles above is needed: Way adds nothing where the target is
            // missing, and back() would then renumber another way.
            table.Way(*cut, Steps::Thimbles, QT_TR_NOOP("Thimble"),
                      {WaxupThimbles::TakeShrunk, WaxupBridge::KeepOpenChannels, WaxupThimbles::Begin});
            table[*cut].ways.back().choice = Later;
        }
    table.Way(Steps::ScanBodies, Steps::ReinforcingBar, QT_TR_NOOP("Reinforcing Bar"),
              {::ScanBodies::NeedImplants, ::ScanBodies::NeedSameScan, ::ScanBodies::RemoveMarkers,
               ::ScanBodies::RemoveMarkersFromAntagonist, ::ScanBodies::TakeJawScan});
    table.Add(Steps::ReinforcingBar, {}, {});
    table[Steps::ReinforcingBar].guest = [](const WorkflowTable::Designs& hosts) {
        return Restorations::OpenReinforcingBar(hosts);
    };
}
