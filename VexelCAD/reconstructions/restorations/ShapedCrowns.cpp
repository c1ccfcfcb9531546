/*
 * Builds the stretch of a workflow table that leads from the user's first input to crowns in their
 * shapes. AddShapedCrowns first describes the steps with Show, then takes the row's steps in order
 * as a road and lets LeadOn join each one to those that may follow it. Connect adds a single way,
 * whose acts Lead gathers from what leaving one step (Leave) and reaching the next (Arrive)
 * require. Rows with Mixed get conditional ways past steps that a jaw has no teeth for, other rows
 * just join neighbours. Gum profiles and the digital waxup are side branches beside that road.
 */
#include <span>

#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/restorations/HybridTeeth.h"
#include "VexelCAD/reconstructions/restorations/RowTable.h"
#include "VexelCAD/reconstructions/steps/MarkerRemoval.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupLimits.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;
using namespace ScanAbutmentWorkflow;
using HybridTeeth::HasBase, HybridTeeth::HasInside;
using HybridTeeth::HasLine, HybridTeeth::HasScanBody, HybridTeeth::IsScrewed;
using Roles::Model, Roles::Support;
using WaxupWorkflow::Waxup;

namespace {

// Asks for the scan of the whole jaw, so the role comes without a tooth.
bool HasWaxup(const Design& design) {
    return design.Mesh(Waxup);
}

// The second condition may be empty, which means no further condition, but the first one must be
// callable. Both are copied into the result, so it may outlive the arguments.
RowTable::When Both(const RowTable::When& one, const RowTable::When& other) {
    if (!other) return one;
    return [=](const Design& design) { return one(design) && other(design); };
}

// A plain function, because RowTable::On takes a function pointer.
bool IsInlay(ToothKind kind) {
    return kind == ToothKind::Inlay;
}

// Gives ShapeCopings the signature that acts have.
Status ShapeAllCopings(CrownDesign& design, Job&) {
    return ShapeCopings(design);
}

/// The wax may have changed since they were taken from it.
Status ForgetParts(CrownDesign& design, Job&) {
    // Only Crown goes, tooth by tooth. It runs as WaxupEdit is left, before Arrive has TakeWaxup
    // cut the parts anew, so old parts can't survive a change of the wax.
    for (const int tooth : design.Restored()) design.meshes.erase({Crown, tooth});
    return {};
}

/// What an act leaves behind belongs to the step that it leads to.
struct Made {
    // Acts run in this order, so += puts the later ones behind. Roles are a set, and one that
    // several steps leave behind counts once.
    Acts acts;
    std::set<Role> roles;
    Made& operator+=(const Made& more) {
        acts = acts + more.acts;
        roles.insert(more.roles.begin(), more.roles.end());
        return *this;
    }
};

/// Once the step has what only the user can give.
Made Leave(const RowTable& table, const SharedStep& step, const SharedStep& to) {
    // Where teeth on implants may stand beside the others, directions are found once all is known of them.
    const Acts turn = If(table.Is(Row::Mixed), {FindDirections});
    // Needs nothing but a crown, and leaves no roles.
    if (&step == &Steps::TeethAssignment) return {{HybridTeeth::NeedCrown}, {}};
    if (&step == &Steps::MarginLines)
        return {table.On(HasLine, {NeedMargins, CutPreparedTeeth, NeedOwnMargins}) +
                    If(!table.Is(Row::Mixed), {FindDirections}),
                {Prepared}};
    if (&step == &Steps::ScanBodies) {
        // Spacers open the gum themselves.
        const Acts acts =
            table.On(HasScanBody, Acts{::ScanBodies::NeedImplants, ::ScanBodies::NeedSameScan} +
                                      If(table.Has(Steps::BottomMargins), {::ScanBodies::RemoveMarkers})) +
            Acts{::ScanBodies::RemoveMarkersFromAntagonist, ::ScanBodies::TakeJawScan};
        // Spacers make Prepared and the screw accesses on arrival, so nothing is loaded from the
        // library on this way and no roles are claimed.
        if (&to == &Steps::Spacers) return {acts, {}};
        std::set<Role> made = GetLibraryRoles();
        made.insert(Prepared);
        return {acts + If(table.Is(Row::Mixed), table.On(HybridTeeth::IsStock, {HybridTeeth::NeedStock})) +
                    table.On(HasScanBody, {LoadFromImplantLibrary}) + turn,
                made};
    }
    // Crowns stay in rows with Mixed, where Show doesn't let WaxupEdit make them either.
    if (&step == &Steps::WaxupEdit)
        return {Acts{WaxupWorkflow::NeedWaxup} + If(!table.Is(Row::Mixed), {ForgetParts}), {}};
    // Only the bottoms of teeth with insides are ready here. The minimal thickness waits until
    // BottomMargins is left, when all bottoms exist.
    if (&step == &Steps::InsideParts && &to == &Steps::BottomMargins) return {table.On(HasInside, {NeedBottoms}), {}};
    // Implants and abutments have directions of their own, but a bridge comes off along one.
    if (&step == &Steps::InsideParts || &step == &Steps::BottomMargins)
        return {If(table.IsGuest(), {FindDirections}) + Acts{NeedBottoms, ShowMinimalThickness}, {MinimalThickness}};
    return {};
}

// What has to be there when a step opens, whichever way led to it. Steps that aren't named here
// need nothing.
Made Arrive(const RowTable& table, const SharedStep& step) {
    if (&step == &Steps::Spacers) return {{SpacerBridge::MakeSpacers}, {Prepared, ScrewAccess, SpacerBridge::Locator}};
    if (&step == &Steps::InsideParts) return {If(table.Is(Row::Mixed), table.On(HasInside, {NeedBottoms})), {Bottom}};
    // Supports get their first bottoms before NeedBottoms asks for them. In the other order it
    // would ask for something that nobody has made yet.
    if (&step == &Steps::BottomMargins)
        return {table.On(HasBase, {InitializeSupportBottoms}) + Acts{NeedBottoms}, {Bottom}};
    if (&step == &Steps::TeethPlacement) {
        if (table.Has(Steps::ScanBodies)) return {{PlaceCrowns}, {Crown}};
        return {{PlaceCrowns}, {Crown, Merged}};  // they have their insides already
    }
    // The crowns are merged first, then the accesses are placed, and just for teeth that are
    // screwed.
    if (&step == &Steps::ScrewAccesses)
        return {Acts{NeedMerged} + table.On(IsScrewed, {PlaceScrewAccesses}), {ScrewAccess}};
    if (&step != &Steps::Modelation) return {};
    if (!table.Is(Row::Waxup))
        return {If(table.Is(Row::Mixed), table.On(IsInlay, {HybridTeeth::FitInlays}) + Acts{ShapeAllCopings}) +
                    Acts{NeedMerged},
                {Merged}};
    // Holds for WaxedOnSpacers, which has both steps. LocatorOverdenture has Spacers but no
    // InsideParts, so its spacers aren't covered here. Covering comes after the wax is taken and
    // before it is merged, or the merged body would lack the covers.
    const bool capped = table.Has(Steps::Spacers) && table.Has(Steps::InsideParts);
    return {Acts{WaxupWorkflow::TakeWaxup} + If(capped, {SpacerBridge::CoverSpacers}) + Acts{WaxupWorkflow::MergeWaxup},
            {Crown, Merged}};
}

// Describes every step that a row might have, without asking which ones it does have, since
// entries for absent steps go nowhere. It must run before ways are added, because Connect and
// AddShapedCrowns extend and correct these entries.
void Show(RowTable& table) {
    std::map<Role, double> scans{{Model, 1}}, bodies{{Model, 1}, {Roles::ScanBody, 1}, {Roles::Implant, 1}};
    // The wax is listed with 0 and not left out. Rows without wax don't list it at all.
    if (table.Is(Row::Waxup)) scans[Waxup] = bodies[Waxup] = 0;
    table.Add(Steps::MarginLines, {}, scans);
    // Older projects may hold crowns there that were to keep their shapes.
    table.Add(Steps::ScanBodies, {Roles::ScanBody, Roles::Implant, Roles::JawScan, WaxupWorkflow::Shaped}, bodies);
    if (table.Is(Row::Mixed)) {
        // It isn't the first one, so Back leaves the scans that the work began with.
        table[Steps::ScanBodies].makes.erase(Roles::JawScan);
        table[Steps::ScanBodies].shows.insert({{Roles::JawScan, 0}, {Prepared, 0}});
        table.Add(Steps::TeethAssignment, {WaxupWorkflow::Shaped}, {{Model, 1}, {Antagonist, 0}});
    }
    // Connect later takes Crown away from this step or the one after it, depending on who really
    // brings the crowns.
    table.Add(Steps::WaxupEdit, table.Is(Row::Mixed) ? std::set<Role>() : std::set{Crown}, {{Model, 0.5}, {Waxup, 1}});
    table.Add(Steps::Spacers, {}, {{Model, 1}, {Prepared, 0.6}, {SpacerBridge::Locator, 1}, {ScrewAccess, 0.5}});
    table.Add(Steps::InsideParts, {}, {{Model, 1}, {Bottom, 1}});
    table.Add(Steps::BottomMargins, {}, {{Model, 0.5}, {Support, 1}, {Bottom, 1}});
    if (table.Has(Steps::Spacers)) table[Steps::BottomMargins].shows[Prepared] = 1;
    std::map<Role, double> placed{{Model, 0.5}, {Antagonist, 1}, {Crown, 1}};
    // With scan bodies, crowns are placed before any bottoms exist, so implants and library parts
    // are shown instead of bottoms and merged crowns.
    if (table.Has(Steps::ScanBodies)) {
        placed.insert({{Roles::ScanBody, 1}, {Roles::Implant, 1}});
        for (const Role& role : GetLibraryRoles()) placed[role] = role == Interface ? 0.5 : 1;
    } else {
        placed.insert({{Bottom, 1}, {MinimalThickness, 0.5}, {Merged, 1}});
    }
    table.Add(Steps::TeethPlacement, {}, placed);
    table.Add(Steps::GumProfiles, {GumSteps::Profile}, {{Model, 1}, {Bottom, 1}, {GumSteps::Profile, 1}});
    // In waxed rows the crowns belong to the profiles, so Connect erases Crown from the step that
    // follows the insides directly.
    if (table.Is(Row::Waxup)) table[Steps::GumProfiles].makes.insert(Crown);
    table.Add(Steps::Modelation, {}, {{Model, 1}, {Antagonist, 1}, {Bottom, 1}, {MinimalThickness, 0.5}, {Merged, 1}});
    table.Add(Steps::ScrewAccesses, {}, {{Model, 1}, {Bottom, 1}, {Merged, 0.5}, {ScrewAccess, 1}});
    if (table.Has(Steps::ScanBodies)) {
        constexpr TCADObjectType Connection{16};
        table[Steps::ScrewAccesses].shows.insert({{Roles::Implant, 1}, {Interface, 0.5}});
        // Of the library's roles only those of this type are set to 1, besides Interface, which
        // has its 0.5 from above.
        for (const Role& role : GetLibraryRoles())
            if (role.type == Connection) table[Steps::ScrewAccesses].shows[role] = 1;
    }
}

/// Who has no waxup designs one, before the usual way goes on.
void AddDigitalWaxup(RowTable& table, const SharedStep& next, const Acts& usual) {
    // Call this right after the way from MarginLines to the next step is added, because it changes
    // the last one in the list. The condition set here replaces any other, and the way below has
    // the opposite one, so just one of the two is open.
    table[Steps::MarginLines].ways.back().when = HasWaxup;
    table.Else(Steps::MarginLines, Steps::DigitalWaxup, QT_TR_NOOP("Digital Waxup"), {NeedMargins},
               std::not_fn(HasWaxup));
    // The usual acts run only now, after the designed wax is taken. On the way to DigitalWaxup
    // nothing but the margins was asked for.
    table.Way(Steps::DigitalWaxup, next, table.Label(next, QT_TR_NOOP("Next Step")),
              Acts{WaxupWorkflow::TakeDigitalWaxup} + usual);
}

/// The insides may lead through the gum first.
void AddProfiles(RowTable& table, const SharedStep& insides, decltype(&RowTable::Way) add, const RowTable::When& when) {
    // Way and Else have the same signature, so the caller can choose between them by pointer.
    // Default arguments don't work through it, which is why the condition is always passed, even
    // when empty.
    const bool capped = table.Has(Steps::Spacers) && table.Has(Steps::InsideParts);
    (table.*add)(insides, Steps::GumProfiles, QT_TR_NOOP("Emergence Profile"),
                 Acts{NeedBottoms} + If(table.Is(Row::Waxup) && table.Is(Row::Mixed), {WaxupWorkflow::TakeWaxup}) +
                     table.On(IsScrewed, {GumSteps::FindProfiles}) + If(capped, {SpacerBridge::CoverSpacers}),
                 when);
}

// Insides are led through the gum before the minimal thickness is shown, as that depends on them.
// The wax is taken, then opened, then merged. This goes straight to Modelation, even in rows with
// a WaxupEdit.
void LeaveProfiles(RowTable& table) {
    const bool waxed = table.Is(Row::Waxup);
    table.Way(Steps::GumProfiles, Steps::Modelation, QT_TR_NOOP("Next Step"),
              Acts{WaxupLimits::NeedProfiles, GumSteps::LeadInsides, ShowMinimalThickness} +
                  If(waxed, {WaxupWorkflow::TakeWaxup}) + Acts{GumSteps::OpenWax} +
                  (waxed ? Acts{WaxupWorkflow::MergeWaxup} : Acts{NeedMerged}));
}

using IsOne = bool (*)(ToothKind);

/// Of which teeth a jaw must have one, or there is no such step; null: it is always there.
IsOne TeethOf(const RowTable& table, const SharedStep& step) {
    // Null for each step of a row without Mixed, which makes LeadOn stop at the direct neighbour.
    if (!table.Is(Row::Mixed)) return nullptr;
    if (&step == &Steps::MarginLines) return HasLine;
    if (&step == &Steps::ScanBodies) return HasScanBody;
    if (&step == &Steps::InsideParts) return HasInside;
    if (&step == &Steps::BottomMargins) return HasBase;
    return &step == &Steps::ScrewAccesses ? IsScrewed : nullptr;
}

/// The steps in which crowns get their shapes, one after the other.
std::vector<const SharedStep*> RoadOf(const Row& row) {
    // The order comes from the row, not from the array below, which only says what belongs to the
    // road. OnImplants gives ScanBodies, TeethPlacement, BottomMargins, Modelation, ScrewAccesses.
    // GumProfiles and DigitalWaxup are left out, as they get their ways elsewhere.
    std::vector<const SharedStep*> road;
    for (const auto& [step, number] : row.steps)
        if (std::ranges::count(
                std::array{&Steps::TeethAssignment, &Steps::MarginLines, &Steps::ScanBodies, &Steps::WaxupEdit,
                           &Steps::Spacers, &Steps::InsideParts, &Steps::BottomMargins, &Steps::TeethPlacement,
                           &Steps::Modelation, &Steps::ScrewAccesses},
                step))
            road.push_back(step);
    return road;
}

/// With all that happens from the first of these steps to the last one.
Made Lead(const RowTable& table, std::span<const SharedStep* const> steps) {
    // Steps in between count as both reached and left, so a way past them still runs their acts.
    // Acts under On then find no teeth, but others matter: in rows with Mixed, FindDirections
    // comes from leaving ScanBodies, even if the jaw has no scan body.
    Made made;
    for (std::size_t i = 1; i < steps.size(); ++i) {
        made += Leave(table, *steps[i - 1], *steps[i]);
        made += Arrive(table, *steps[i]);
    }
    return made;
}

/// Leads from the first one to the last. Those between are about teeth that no jaw has then.
void Connect(RowTable& table, std::span<const SharedStep* const> steps, const RowTable::When& when = {}) {
    // Needs at least two steps. A longer span must follow directly after the shorter one from the
    // same step, because Else takes the place of the way before it.
    const SharedStep &from = *steps.front(), &to = *steps.back();
    const bool isNext = steps.size() == 2;
    const auto add = isNext ? &RowTable::Way : &RowTable::Else;
    const Made made = Lead(table, steps);
    std::set<Role>& makes = table[to].makes;
    // In rows with Mixed a step can be reached past others, so what came along isn't claimed as
    // its own but listed with 0. Insert leaves values that Show has set. Elsewhere only the way
    // from the neighbour decides what a step makes.
    if (table.Is(Row::Mixed) && &to != &Steps::Modelation && &to != &Steps::ScrewAccesses)
        for (const Role& role : made.roles) table[to].shows.insert({role, 0});  // goes as it came
    else if (isNext)
        makes.insert(made.roles.begin(), made.roles.end());

    const bool isInside = &from == &Steps::InsideParts || &from == &Steps::BottomMargins;
    if (&to == &Steps::WaxupEdit && !isInside) {
        (table.*add)(from, to, table.Label(to, QT_TR_NOOP("Next Step")), made.acts, Both(HasWaxup, when));
        // Added with Way, not Else, and without HasWaxup, so a waxup can be designed even if there
        // is a scan of one.
        table.Way(from, Steps::DigitalWaxup, QT_TR_NOOP("Digital Waxup"), made.acts, when);
        return;
    }
    if (isInside && (&to == &Steps::Modelation || &to == &Steps::WaxupEdit) && table.IsScrewed() &&
        table.Has(Steps::GumProfiles)) {
        // Here the insides have two ways: through the profiles, if a tooth is screwed, and
        // directly on. The first one takes the chosen kind, Way or Else, and the direct one stays
        // beside it.
        AddProfiles(table, from, add, table.Is(Row::Mixed) ? Both(HybridTeeth::Any(IsScrewed), when) : when);
        table.Way(from, to, table.Label(to, QT_TR_NOOP("Next Step")), made.acts, when);
        makes.erase(Crown);  // Back must leave what was there before
        return;
    }
    const bool isOther = &from == &Steps::InsideParts && &to == &Steps::BottomMargins;
    (table.*add)(from, to, isOther ? QT_TR_NOOP("Bottom Margin") : table.Label(to, QT_TR_NOOP("Next Step")), made.acts,
                 when);
    if (&from == &Steps::WaxupEdit && !table.Is(Row::Mixed)) makes.erase(Crown);  // profiles lead there with theirs
    if (&from == &Steps::MarginLines && table.Has(Steps::DigitalWaxup) && !table.Has(Steps::WaxupEdit))
        AddDigitalWaxup(table, to, made.acts);
}

/// From there to whatever step follows for the teeth that there are. Every crown stands on a line or on a scan body.
void LeadOn(RowTable& table, std::span<const SharedStep* const> road) {
    // The kind of teeth that the jaw surely has once this step is reached, or null if nothing is
    // known yet. The loop uses it to see when a further step can't be missing.
    IsOne here = TeethOf(table, *road.front());
    RowTable::When without;
    // With a road of MarginLines, ScanBodies, InsideParts in a row with Mixed, the first round
    // adds a way to ScanBodies for jaws with scan bodies. The second adds one to InsideParts for
    // those without: teeth with lines are known to be there, so the step is certain and the search
    // ends.
    for (std::size_t length = 2; length <= road.size(); ++length) {
        const IsOne own = TeethOf(table, *road[length - 1]);
        const bool isThere = !own || own == here || (here == HasLine && own == HasInside);
        // From TeethAssignment even the last candidate isn't certain, since a jaw may have pontics
        // alone. So it keeps its condition, and a further way leads such jaws straight to
        // Modelation.
        const bool onlyPontics = isThere && road.front() == &Steps::TeethAssignment && !table.Is(Row::Waxup);
        Connect(table, road.first(length), isThere && !onlyPontics ? without : Both(HybridTeeth::Any(own), without));
        if (onlyPontics)  // there is nothing to trace or to find for them
            table.Else(*road.front(), Steps::Modelation, QT_TR_NOOP("Next Step"), {NeedMerged},
                       Both(HybridTeeth::None(own), without));
        if (isThere) return;
        // Each skipped step adds to the condition, so a longer way opens only if teeth for all the
        // steps it passes are absent.
        without = Both(HybridTeeth::None(own), without);
        if (own == HasInside)
            here = HasBase;  // none is cemented, then
        else if (!here)
            here = own == HasLine ? HasScanBody : HasLine;
    }
}

}  // namespace

void AddShapedCrowns(RowTable& table) {
    Show(table);
    // A guest has no earlier step to bring its parts, so its first one claims them all. This
    // replaces what Show has set and must come after it.
    if (table.IsGuest()) {
        // What it begins with goes with it.
        table[Steps::InsideParts].makes = {Prepared, Bottom, ScrewAccess};
        if (table.Is(Row::Waxup))
            table[Steps::InsideParts].makes.insert(
                {Model, Antagonist, Waxup, WaxupWorkflow::Shaped, WaxupAbutments::Abutment});
        for (const SharedStep* const step : {&Steps::TeethPlacement, &Steps::Modelation})
            table[*step].shows[ScrewAccess] = 0.5;
    }
    const std::vector<const SharedStep*> road = RoadOf(table.row);
    for (std::size_t i = 0; i + 1 < road.size(); ++i) {
        LeadOn(table, std::span(road).subspan(i));
        // Holds for LocatorOverdenture and WaxedProvisional, where Spacers can be left out on the
        // way to the supports.
        if (road[i] != &Steps::ScanBodies || road[i + 1] != &Steps::Spacers || !table.Has(Steps::BottomMargins))
            continue;
        const std::array past{&Steps::ScanBodies, &Steps::BottomMargins};
        const Made made = Lead(table, past);
        table.Way(Steps::ScanBodies, Steps::BottomMargins, QT_TR_NOOP("Supports"), made.acts);
        table[Steps::BottomMargins].makes.insert(made.roles.begin(), made.roles.end());
        // Spacers make Prepared too and also lead here. If this step claimed it, going back to
        // them would take away what they had made.
        table[Steps::BottomMargins].makes.erase(Prepared);
    }
    // Keep the order of these calls when you add ways, as projects know ways by their numbers.
    // Rows without GumProfiles lose nothing here, since ways from absent steps go nowhere.
    if (table.IsScrewed()) LeaveProfiles(table);
    if (table.Has(Steps::DigitalWaxup)) {
        table.Add(Steps::DigitalWaxup, {}, {});
        table[Steps::DigitalWaxup].guest = WaxupWorkflow::DesignWaxup;
    }
    // Brings the designed wax back to the road. WaxedOnSpacers has WaxupEdit but no DigitalWaxup,
    // so there this adds nothing.
    if (table.Has(Steps::WaxupEdit))
        table.Way(Steps::DigitalWaxup, Steps::WaxupEdit, QT_TR_NOOP("Next Step"), {WaxupWorkflow::TakeDigitalWaxup});
}
