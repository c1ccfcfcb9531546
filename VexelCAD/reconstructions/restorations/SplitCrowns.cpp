/*
 * Adds the step of split crowns to a workflow table: one way leads there from the screw accesses,
 * and three lead on to the abutments, where Need runs before an abutment is shaped. A table
 * without that step stays as it is.
 */
#include "VexelCAD/reconstructions/restorations/RowTable.h"
#include "VexelCAD/reconstructions/waxups/EmergenceMargins.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"

void AddSplitCrowns(RowTable& table) {
    constexpr int Later = 21;  // projects know the other ways by their numbers
    if (!table.Has(Steps::SplitCrowns)) return;
    table.Way(Steps::ScrewAccesses, Steps::SplitCrowns, QT_TR_NOOP("Splitted Abutment"), {WaxupBridge::TakeHand},
              [](const Design& design) { return !EmergenceMargins::TeethOf(design).empty(); });
    // `back()` is the way added just above, so no other way may be added to the screw accesses
    // between the two lines.
    table[Steps::ScrewAccesses].ways.back().choice = Later;
    table.Add(Steps::SplitCrowns, {EmergenceMargins::Above}, {{CrownWorkflow::Merged, 1}});
    table.Way(Steps::SplitCrowns, Steps::Abutments, QT_TR_NOOP("Custom/Robotic Abutments"),
              {EmergenceMargins::Need, WaxupAbutments::Shape({})});
    table.Way(Steps::SplitCrowns, Steps::Abutments, QT_TR_NOOP("Telescopic Pillars"),
              {EmergenceMargins::Need, WaxupAbutments::Shape(WaxupAbutments::Telescope)});
    table.Way(Steps::SplitCrowns, Steps::Abutments, QT_TR_NOOP("Anatomical Abutments"),
              {EmergenceMargins::Need, WaxupAbutments::Shape(WaxupAbutments::Anatomical)});
}
