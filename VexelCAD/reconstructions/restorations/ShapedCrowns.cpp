#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"
#include "VexelCAD/reconstructions/restorations/RowTable.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using namespace ScanAbutmentWorkflow;
using Roles::Model, Roles::Support;
using WaxupWorkflow::Waxup;

namespace {

bool HasWaxup(const Design& design) {
    return design.Mesh(Waxup);
}

Status ShapeAllCopings(CrownDesign& design, Job&) {
    return ShapeCopings(design);
}

/// What an act leaves behind belongs to the step that it leads to.
struct Made {
    Acts acts;
    std::set<Role> roles;
};

/// Once the step has what only the user can give.
Made Leave(const RowTable& table, const SharedStep& step, const SharedStep& to) {
    if (&step == &Steps::MarginLines)
        return {{NeedMargins, CutPreparedTeeth, NeedOwnMargins, FindDirections}, {Prepared}};
    if (&step == &Steps::ScanBodies) {
        // Spacers open the gum themselves.
        Acts acts = Acts{::ScanBodies::NeedImplants, ::ScanBodies::NeedSameScan} +
                    If(table.Has(Steps::BottomMargins), {::ScanBodies::RemoveMarkersFromModel}) +
                    Acts{::ScanBodies::RemoveMarkersFromAntagonist, ::ScanBodies::TakeJawScan};
        if (&to == &Steps::Spacers) return {acts, {}};
        std::set<Role> made = GetLibraryRoles();
        made.insert(Prepared);
        return {acts + Acts{LoadFromImplantLibrary}, made};
    }
    // Implants and abutments have directions of their own, but a bridge comes off along one.
    if (&step == &Steps::InsideParts || &step == &Steps::BottomMargins)
        return {If(table.IsGuest(), {FindDirections}) + Acts{NeedBottoms, ShowMinimalThickness}, {MinimalThickness}};
    return {};
}

Made Arrive(const RowTable& table, const SharedStep& step) {
    if (&step == &Steps::Spacers) return {{SpacerBridge::MakeSpacers}, {Prepared, ScrewAccess}};
    if (&step == &Steps::InsideParts) return {{}, {Bottom}};
    if (&step == &Steps::BottomMargins) return {{InitializeSupportBottoms, NeedBottoms}, {Bottom}};
    if (&step == &Steps::TeethPlacement) {
        if (table.Has(Steps::ScanBodies)) return {{PlaceCrowns, TakeShapes}, {Crown}};
        return {{PlaceCrowns}, {Crown, Merged}};  // they have their insides already
    }
    if (&step == &Steps::ScrewAccesses)
        return {Acts{NeedMerged} + table.OnImplants({PlaceScrewAccesses}), {ScrewAccess}};
    if (!table.Is(Row::Waxup)) return {If(table.Is(Row::Mixed), {ShapeAllCopings}) + Acts{NeedMerged}, {Merged}};
    const bool capped = table.Has(Steps::Spacers) && table.Has(Steps::InsideParts);
    return {Acts{WaxupWorkflow::TakeWaxup} + If(capped, {SpacerBridge::CoverSpacers}) + Acts{WaxupWorkflow::MergeWaxup},
            {Crown, Merged}};
}

void Show(RowTable& table) {
    std::map<Role, double> scans{{Model, 1}}, bodies{{Model, 1}, {Roles::ScanBody, 1}, {Roles::Implant, 1}};
    if (table.Is(Row::Waxup)) scans[Waxup] = bodies[Waxup] = 0;
    table.Add(Steps::MarginLines, {}, scans);
    table.Add(Steps::ScanBodies, {Roles::ScanBody, Roles::Implant, Roles::JawScan, WaxupWorkflow::Shaped}, bodies);
    table.Add(Steps::Spacers, {}, {{Model, 1}, {Prepared, 1}, {ScrewAccess, 0.5}});
    table.Add(Steps::InsideParts, {}, {{Model, 1}, {Bottom, 1}});
    table.Add(Steps::BottomMargins, {}, {{Model, 0.5}, {Support, 1}, {Bottom, 1}});
    if (table.Has(Steps::Spacers)) table[Steps::BottomMargins].shows[Prepared] = 1;
    std::map<Role, double> placed{{Model, 0.5}, {Antagonist, 1}, {Crown, 1}};
    if (table.Has(Steps::ScanBodies)) {
        placed.insert({{Roles::ScanBody, 1}, {Roles::Implant, 1}});
        for (const Role& role : GetLibraryRoles()) placed[role] = role == Interface ? 0.5 : 1;
    } else {
        placed.insert({{Bottom, 1}, {MinimalThickness, 0.5}, {Merged, 1}});
    }
    table.Add(Steps::TeethPlacement, {}, placed);
    table.Add(Steps::GumProfiles, {GumSteps::Profile}, {{Model, 1}, {Bottom, 1}, {GumSteps::Profile, 1}});
    if (table.Is(Row::Waxup)) table[Steps::GumProfiles].makes.insert(Crown);
    table.Add(Steps::Modelation, {}, {{Model, 1}, {Antagonist, 1}, {Bottom, 1}, {MinimalThickness, 0.5}, {Merged, 1}});
    table.Add(Steps::ScrewAccesses, {}, {{Bottom, 1}, {Merged, 0.5}, {ScrewAccess, 1}});
}

/// Who has no waxup designs one, before the usual way goes on.
void AddDigitalWaxup(RowTable& table, const SharedStep& next, const Acts& usual) {
    if (!table.Has(Steps::DigitalWaxup)) return;
    table.Add(Steps::DigitalWaxup, {}, {});
    table[Steps::DigitalWaxup].guest = WaxupWorkflow::DesignWaxup;
    table[Steps::MarginLines].ways.back().when = HasWaxup;
    table.Else(Steps::MarginLines, Steps::DigitalWaxup, QT_TR_NOOP("Digital Waxup"), {NeedMargins},
               std::not_fn(HasWaxup));
    table.Way(Steps::DigitalWaxup, next, QT_TR_NOOP("Next Step"), Acts{WaxupWorkflow::TakeDigitalWaxup} + usual);
}

/// The insides may lead through the gum first.
void AddProfiles(RowTable& table, const SharedStep& insides) {
    const bool waxed = table.Is(Row::Waxup);
    const bool capped = table.Has(Steps::Spacers) && table.Has(Steps::InsideParts);
    table.Way(insides, Steps::GumProfiles, QT_TR_NOOP("Emergence Profile"),
              Acts{NeedBottoms} + If(waxed && table.Is(Row::Mixed), {WaxupWorkflow::TakeWaxup}) +
                  table.OnImplants({GumSteps::FindProfiles}) + If(capped, {SpacerBridge::CoverSpacers}));
    table.Way(Steps::GumProfiles, Steps::Modelation, QT_TR_NOOP("Next Step"),
              Acts{GumSteps::LeadInsides, ShowMinimalThickness} + If(waxed, {WaxupWorkflow::TakeWaxup}) +
                  Acts{GumSteps::OpenWax} + (waxed ? Acts{WaxupWorkflow::MergeWaxup} : Acts{NeedMerged}));
}

}  // namespace

void AddShapedCrowns(RowTable& table) {
    Show(table);
    if (table.IsGuest()) {
        // What it begins with goes with it.
        table[Steps::InsideParts].makes = {Prepared, Bottom, ScrewAccess};
        if (table.Is(Row::Waxup))
            table[Steps::InsideParts].makes.insert(
                {Model, Antagonist, Waxup, WaxupWorkflow::Shaped, WaxupAbutments::Abutment});
        for (const SharedStep* const step : {&Steps::TeethPlacement, &Steps::Modelation})
            table[*step].shows[ScrewAccess] = 0.5;
    }
    std::vector<const SharedStep*> road;
    for (const auto& [step, number] : table.row.steps)
        if (std::ranges::count(
                std::array{&Steps::MarginLines, &Steps::ScanBodies, &Steps::Spacers, &Steps::InsideParts,
                           &Steps::BottomMargins, &Steps::TeethPlacement, &Steps::Modelation, &Steps::ScrewAccesses},
                step))
            road.push_back(step);
    const auto connect = [&](const SharedStep& from, const SharedStep& to, const char* label) {
        const Made left = Leave(table, from, to), made = Arrive(table, to);
        table.Way(from, to, label, left.acts + made.acts,
                  &to == &Steps::ScrewAccesses && table.Is(Row::Mixed) ? HybridTeeth::Any(HybridTeeth::IsScrewed)
                                                                       : RowTable::When());
        for (const auto* const roles : {&left.roles, &made.roles}) table[to].makes.insert(roles->begin(), roles->end());
        if (&from == &Steps::MarginLines) AddDigitalWaxup(table, to, left.acts + made.acts);
    };
    for (std::size_t i = 1; i < road.size(); ++i) {
        const SharedStep &from = *road[i - 1], &to = *road[i];
        const bool isBeforeCrowns = &from == &Steps::InsideParts || &from == &Steps::BottomMargins;
        const bool isLed = isBeforeCrowns && table.IsScrewed() && table.Has(Steps::GumProfiles);
        if (isLed) AddProfiles(table, from);
        connect(from, to, QT_TR_NOOP("Next Step"));
        // Back must leave what was there before.
        if (isLed) table[to].makes.erase(Crown);
        if (&from == &Steps::ScanBodies && &to == &Steps::Spacers && table.Has(Steps::BottomMargins)) {
            connect(from, Steps::BottomMargins, QT_TR_NOOP("Supports"));
            table[Steps::BottomMargins].makes.erase(Prepared);
        }
    }
}
