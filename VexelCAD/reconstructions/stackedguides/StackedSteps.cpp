/*
 * Holds the steps of both kinds of guide sets in one ordered list and derives from it which step
 * can follow which. MakeTable picks the steps of one set and links each of them to the later ones
 * that could come next, passing over those whose condition fails. The conditions read nothing but
 * the design, so the user's answers steer the way by setting flags there, such as hasWells or
 * pillarsOnly. An answer is first tried on a copy of the design to see whether its way is open,
 * and its act is put in front of the others when the way is built.
 */
#include "VexelCAD/reconstructions/stackedguides/StackedSteps.h"

#include "VexelCAD/reconstructions/stackedguides/AbutmentIndexes.h"
#include "VexelCAD/reconstructions/stackedguides/GuideLimits.h"
#include "VexelCAD/reconstructions/stackedguides/Natural.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyBars.h"
#include "VexelCAD/reconstructions/stackedguides/OsteotomyGuides.h"
#include "VexelCAD/reconstructions/stackedguides/PinHoleModel.h"
#include "VexelCAD/reconstructions/stackedguides/Reduction.h"
#include "VexelCAD/reconstructions/stackedguides/Reinforcement.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"
#include "VexelCAD/reconstructions/stackedguides/StackedPillars.h"
#include "VexelCAD/reconstructions/stackedguides/Wells.h"

using namespace StackedGuideWorkflow;
using Roles::BlockoutSurface;
using Roles::Model;

namespace {

using D = StackedGuideDesign;

bool IsLite(const D& design) {
    return design.kind == D::Kind::Lite;
}

bool IsNotLite(const D& design) {
    return !IsLite(design);
}

bool HasProsthesis(const D& design) {
    return design.TakesProsthesis();
}
// The flag is the reverse of the argument. With false, HasProsthesis fails, so ProsthesisEdit is
// passed over and the pillars stand on another piece.
Act<D> TakeProsthesis(bool take) {
    return [take](D& design, Job&) -> Status { return design.pillarsOnly = !take, Status(); };
}
Act<D> FromProsthesis(bool isWanted) {
    return [isWanted](D& design, Job&) -> Status { return design.isFromProsthesis = isWanted, Status(); };
}
// Two steps ask for this, and a set passes only one of them: ProsthesisReinforcementBars if it is
// natural, CarrierModelation if it has a carrier guide. Both answers write the flag, so an earlier
// yes doesn't stay.
Act<D> WithModel(bool isWanted) {
    return [isWanted](D& design, Job&) -> Status { return design.hasPinHoleModel = isWanted, Status(); };
}
bool HasPinHoleModel(const D& design) {
    return design.hasPinHoleModel;
}
// The guest of PillarConstruction gets its teeth from the implants, so without any the step is
// passed over.
bool HasImplants(const D& design) {
    return !design.implants.empty();
}
bool KnowsKind(const D& design) {
    return design.isKindKnown;
}
// The reverse of KnowsKind: PathOfInsertion offers either the kinds to choose from or a plain way
// on, never both.
bool AsksKind(const D& design) {
    return !KnowsKind(design);
}
bool HasWells(const D& design) {
    return design.hasWells;
}
bool HasCarrier(const D& design) {
    return !IsNatural(design);
}
// Z2OWellDesign is only in the table that isn't for bone reduction. In the other one this answer
// would set hasWells without leading to a step for them.
bool MayHaveWells(const D& design) {
    return design.TakesProsthesis() && !design.isReduction;
}
// No is written as well as yes, so that going through PillarConstruction again can take the wells
// back.
Act<D> TakeWells(bool take) {
    return [take](D& design, Job&) -> Status { return design.hasWells = take, Status(); };
}

const std::map<Role, double> Planned{{BlockoutSurface, 1}, {Plane, 0.5}, {Pin, 1}, {Implant, 1}, {Sleeve, 1}};
const std::map<Role, double> Reduced{{BoneAnatomy, 0}, {BoneBlockout, 1}, {Plane, 0.3}, {Pin, 1}, {Sleeve, 1}};
// Listed by the step after the one that runs CreateGuides on leaving: PinSupportDesign in one
// table, BoneProsthesisEdit in that for bone reduction.
const std::set<Role> Split{PinGuide, Base, Platform, Carrier, ReducedModel};
const std::map<Role, double> Pinned{{PinGuide, 0.5}, {Base, 1}, {ReducedModel, 1}, {PinSupport, 0.5},
                                    {Connector, 1},  {Pin, 1},  {Sleeve, 1}};
const std::map<Role, double> Sleeved{{Base, 1},    {Platform, 1}, {ReducedModel, 1}, {SleeveSupport, 0.5},
                                     {Implant, 1}, {Sleeve, 1}};
// One list serves both tables: Scallop and Reinforcement come only from steps of the one,
// BoneProsthesis only from a step of the other.
const std::map<Role, double> Finished{{PinGuide, 0},       {Base, 1},           {Platform, 1},     {Carrier, 1},
                                      {BonePiece, 0},      {BoneModel, 0},      {ReducedModel, 1}, {ConnectorPins, 1},
                                      {Prosthesis, 0.5},   {BoneProsthesis, 0}, {Scallop, 1},      {Reinforcement, 1},
                                      {DirudProsthesis, 0}};

// Works on a copy, so the shared maps stay as they are. A role that is already listed loses its
// own number: Plane in Planned would go from 0.5 to 1.
std::map<Role, double> With(std::map<Role, double> shown, const Role& role) {
    shown[role] = 1;
    return shown;
}

std::set<Role> With(std::set<Role> made, const std::set<Role>& more) {
    made.insert(more.begin(), more.end());
    return made;
}

/// A step that follows another one when these hold and none of the steps between them applies.
bool Follows(const D& design, std::span<const StackedStep> between, const StackedStep& next) {
    // A step without a condition applies to any design.
    const auto applies = [&](const StackedStep& step) { return !step.when || step.when(design); };
    // Since the steps between must all fail, an answer has at most one open way: that to the first
    // step that applies. With nothing between, only the condition of the next step counts.
    return applies(next) && std::ranges::none_of(between, applies);
}

}  // namespace

// clang-format off
const std::vector<StackedStep>& StackedSteps::All() {
    // The order here is the order of the workflow; the numbers only name the steps, as EditObject
    // with 13 comes first. A step that differs between the sets stands here twice under one
    // number, once with Others and once with Reduction. The order within leave counts too:
    // PillarConstruction brings the channels into the design before the prosthesis is finished.
    // QT_TR_NOOP only marks a text for translation and leaves it untranslated. The list is built
    // at the first call and shared from then on.
    static const std::vector<StackedStep> steps{
        {.number = EditObject, .title = QT_TR_NOOP("Edit Object"), .panel = "StackedObject",
         .makes = {Pin, Implant, Sleeve, Bore, Hole, BoneBase}, .shows = {{Model, 1}}},
        {.number = PathOfInsertion, .title = QT_TR_NOOP("Pin Guide Path of Insertion"), .panel = "StackedBlockout",
         .makes = {BlockoutSurface}, .shows = {{Model, 1}, {BlockoutSurface, 1}},
         .leave = {Blockout::Need<D>}, .sets = StackedStep::Others,
         .answers = {{0, QT_TR_NOOP("VeruraZEDOZ Standard"), SetKind(0), AsksKind},
                     {1, QT_TR_NOOP("VeruraZEDOZ Natural FP1"), SetKind(1), AsksKind},
                     {2, QT_TR_NOOP("VeruraZEDOZ LITE"), SetKind(2), AsksKind},
                     {3, QT_TR_NOOP("RuvodAzoza Standard"), SetKind(3), AsksKind},
                     {4, QT_TR_NOOP("RuvodAzoza LITE"), SetKind(4), AsksKind},
                     {5, QT_TR_NOOP("Next Step"), {}, KnowsKind}}},
        {.number = PathOfInsertion, .title = QT_TR_NOOP("Pin Guide Path of Insertion"), .panel = "StackedBlockout",
         .makes = {BlockoutSurface}, .shows = {{Model, 1}, {BlockoutSurface, 1}},
         .leave = {SetKind(0), Blockout::Need<D>}, .sets = StackedStep::Reduction},
        {.number = GuidePlanes, .title = QT_TR_NOOP("Set Guide Planes"), .panel = "StackedPlanes",
         .makes = {Plane}, .shows = Planned, .leave = {NeedPlane, FollowPlane, CreateBoneModels},
         .sets = StackedStep::Others,
         .answers = {{0, QT_TR_NOOP("Pin Guide From Blockout"), FromProsthesis(false)},
                     {1, QT_TR_NOOP("Pin Guide From Prosthesis"), FromProsthesis(true)}}},
        {.number = GuidePlanes, .title = QT_TR_NOOP("Set Guide Planes"), .panel = "StackedPlanes",
         .makes = {Plane}, .shows = Planned, .leave = {NeedPlane, FollowPlane, CreateBoneModels},
         .sets = StackedStep::Reduction},
        {.number = BoneModelUndercut, .title = QT_TR_NOOP("Bone Model Undercut"), .panel = "StackedBoneBlockout",
         .makes = {BonePiece, BoneModel, BoneAnatomy, BoneBlockout}, .shows = Reduced,
         .arrive = {CreateBoneAnatomy}, .leave = {NeedBoneBlockout}, .sets = StackedStep::Reduction},
        {.number = CreateFixationGuide, .title = QT_TR_NOOP("Create Fixation Guide"), .panel = "StackedShell",
         .makes = {BoneShell}, .shows = With(Reduced, BoneShell), .leave = {NeedFixationGuide},
         .sets = StackedStep::Reduction},
        {.number = CreatePinGuide, .title = QT_TR_NOOP("Create Pin Guide"), .panel = "StackedShell",
         .makes = {Shell, BonePiece, BoneModel, Limit, Appliance},
         .shows = With(With(With(Planned, Shell), Limit), Appliance),
         .arrive = {InitializeLimits, InitializeAppliance}, .leave = {CreateGuides, InitializePinSupports}, .sets = StackedStep::Others},
        {.number = CreatePinGuide, .title = QT_TR_NOOP("Create Pin Guide"), .panel = "StackedShell",
         .makes = {Shell, BoneProsthesis}, .shows = With(With(Planned, Shell), BoneShell),
         .leave = {NeedBoneProsthesis, CreateGuides}, .sets = StackedStep::Reduction},
        {.number = BoneProsthesisEdit, .title = QT_TR_NOOP("Bone Prosthesis Edit"), .panel = "StackedBoneProsthesis",
         .makes = Split, .shows = {{BoneProsthesis, 1}, {BoneModel, 1}},
         .leave = {FinishBoneProsthesis, InitializePinSupports}, .sets = StackedStep::Reduction},
        {.number = PinSupportDesign, .title = QT_TR_NOOP("Pin Support Design"), .panel = "StackedPins",
         .makes = With(Split, {PinSupport, Clearance, Connector}), .shows = Pinned,
         .leave = {AttachPinSupports, InitializeImplantSupports}, .sets = StackedStep::Others},
        {.number = PinSupportDesign, .title = QT_TR_NOOP("Pin Support Design"), .panel = "StackedPins",
         .makes = {PinSupport, Clearance, BoneClearance, Connector}, .shows = Pinned,
         .leave = {AttachPinSupports, InitializeImplantSupports}, .sets = StackedStep::Reduction},
        {.number = SleeveIndexing, .title = QT_TR_NOOP("Sleeve Indexing"), .panel = "StackedSleeves",
         .makes = {SleeveSupport, ConnectorPins},
         .shows = Sleeved, .leave = {NeedSleeve}, .sets = StackedStep::Others},
        {.number = SleeveIndexing, .title = QT_TR_NOOP("Sleeve Indexing"), .panel = "StackedSleeves",
         .makes = {SleeveSupport, ConnectorPins}, .shows = Sleeved, .leave = {NeedSleeve}, .sets = StackedStep::Reduction,
         .answers = {{0, QT_TR_NOOP("Prosthesis"), TakeProsthesis(true)},
                     {1, QT_TR_NOOP("Pillar Construction"), TakeProsthesis(false)}}},
        {.number = ConnectorBars, .title = QT_TR_NOOP("Osteotomy Connector Bar Design"), .panel = "StackedBars",
         .makes = {Bar}, .shows = {{Base, 1}, {Platform, 1}, {ReducedModel, 0.5}, {SleeveSupport, 1}, {Bar, 1}},
         .arrive = {InitializeBars}, .leave = {AttachBars}, .when = IsNotLite},
        {.number = NaturalUndercut, .title = QT_TR_NOOP("Natural FP1 Undercut"), .panel = "StackedNaturalBlockout",
         .makes = {NaturalAnatomy, NaturalBlockout}, .shows = {{NaturalAnatomy, 1}, {NaturalBlockout, 1}},
         .arrive = {CreateNaturalAnatomy}, .leave = {CreateNaturalShell}, .when = IsNatural, .sets = StackedStep::Others},
        {.number = ProsthesisEdit, .title = QT_TR_NOOP("Prosthesis Edit"), .panel = "StackedProsthesis",
         .makes = {NaturalShell}, .shows = {{Prosthesis, 1}, {Implant, 1}}, .arrive = {NeedProsthesis}, .leave = {NeedProsthesisDown},
         .when = HasProsthesis},
        {.number = NaturalUndercutEdit, .title = QT_TR_NOOP("Natural FP1 Undercut Edit"), .panel = "StackedNaturalShell",
         .makes = {}, .shows = {{NaturalShell, 1}, {Prosthesis, 1}, {Plane, 0.5}},
         .leave = {CreateScallopGuide}, .when = IsNatural, .sets = StackedStep::Others},
        {.number = ScallopGuideEdit, .title = QT_TR_NOOP("Scallop Guide Edit"), .panel = "StackedScallop",
         .makes = {Scallop}, .shows = {{Scallop, 1}, {Prosthesis, 0.5}}, .when = IsNatural, .sets = StackedStep::Others},
        {.number = ScallopGuideOutline, .title = QT_TR_NOOP("Scallop Guide Outline"), .panel = "StackedOutline",
         .makes = {ScallopPlane}, .shows = {{Scallop, 1}, {ScallopPlane, 0.5}, {Connector, 1}},
         .arrive = {ShowScallopPlane}, .leave = {AttachScallopOutline}, .when = IsNatural, .sets = StackedStep::Others},
        {.number = PillarConstruction, .title = QT_TR_NOOP("Pillar Construction"), .panel = "",
         .makes = {Pillars, UnopenedProsthesis}, .shows = {{Prosthesis, 1}, {Carrier, 1}, {Implant, 1}},
         .leave = {StackedPillars::Take, StackedPillars::FinishProsthesis}, .when = HasImplants,
         .answers = {{0, nullptr, TakeWells(false)},
                     {1, QT_TR_NOOP("Z2O Well Design"), TakeWells(true), MayHaveWells}},
         .guest = StackedPillars::Open},
        {.number = Z2OWellDesign, .title = QT_TR_NOOP("Z2O Well Design"), .panel = "StackedWells",
         .makes = {Well}, .shows = {{Prosthesis, 0.5}, {Well, 1}}, .arrive = {InitializeWells}, .when = HasWells,
         .sets = StackedStep::Others},
        {.number = ReinforcementPlaneStep, .title = QT_TR_NOOP("Prosthesis Reinforcement Plane"),
         .panel = "StackedReinforcementPlane", .makes = {ReinforcementPlane},
         .shows = {{Prosthesis, 1}, {Pillars, 1}, {ReinforcementPlane, 0.5}}, .arrive = {CreateReinforcementPlane},
         .leave = {CreateReinforcementRings}, .when = IsNatural, .sets = StackedStep::Others},
        {.number = ReinforcementOutline, .title = QT_TR_NOOP("Prosthesis Reinforcement Outline"), .panel = "StackedOutline",
         .makes = {Reinforcement}, .shows = {{Prosthesis, 0.5}, {Reinforcement, 1}, {ReinforcementPlane, 0.5}},
         .leave = {CreateReinforcementSlot}, .when = IsNatural, .sets = StackedStep::Others},
        {.number = ReinforcementProsthesisEdit, .title = QT_TR_NOOP("Prosthesis Edit"), .panel = "StackedNaturalProsthesis",
         .makes = {ReinforcementSlot}, .shows = {{Prosthesis, 1}, {ReinforcementSlot, 1}, {Pillars, 1}},
         .when = IsNatural, .sets = StackedStep::Others},
        {.number = ProsthesisConnectorBars, .title = QT_TR_NOOP("Prosthesis Connector Bar Design"), .panel = "StackedGuides",
         .makes = {ProsthesisBar}, .shows = {{Prosthesis, 1}, {Base, 1}, {Connector, 1}, {ProsthesisBar, 1}},
         .arrive = {InitializeProsthesisBars}, .leave = {FinishNaturalProsthesis}, .when = IsNatural,
         .sets = StackedStep::Others},
        {.number = ProsthesisReinforcementBars, .title = QT_TR_NOOP("Prosthesis Reinforcement Bar Design"),
         .panel = "StackedGuides", .makes = {ReinforcementBar, DirudProsthesis},
         .shows = {{Reinforcement, 1}, {ReinforcementBar, 1}}, .arrive = {InitializeReinforcementBar},
         .leave = {FinishReinforcement}, .when = IsNatural, .sets = StackedStep::Others,
         .answers = {{0, QT_TR_NOOP("Next Step"), WithModel(false)},
                     {1, QT_TR_NOOP("Select Pin Hole Model"), WithModel(true)}}},
        {.number = CarrierOutline, .title = QT_TR_NOOP("Carrier Guide Outline"), .panel = "StackedOutline",
         .makes = {CarrierPlane},
         .shows = {{Base, 1}, {Carrier, 1}, {ReducedModel, 1}, {SleeveSupport, 0.5}, {Prosthesis, 0.3}, {CarrierPlane, 0.3}},
         .arrive = {ShowCarrierPlane}, .leave = {AttachOutline}, .when = HasCarrier, .sets = StackedStep::Others},
        {.number = CarrierOutline, .title = QT_TR_NOOP("Carrier Guide Outline"), .panel = "StackedOutline",
         .makes = {CarrierPlane},
         .shows = {{Base, 1}, {ReducedModel, 1}, {SleeveSupport, 0.5}, {Prosthesis, 0.3}, {CarrierPlane, 0.3}},
         .arrive = {ShowCarrierPlane}, .leave = {NeedOutline}, .sets = StackedStep::Reduction},
        {.number = ISGBarDesign, .title = QT_TR_NOOP("ISG Bar Design"), .panel = "StackedPlatformBar",
         .makes = {PlatformBar}, .shows = {{Base, 1}, {ReducedModel, 0.5}, {SleeveSupport, 1}, {PlatformBar, 1}},
         .arrive = {InitializePlatformBar}, .leave = {AttachPlatformBar}, .sets = StackedStep::Reduction},
        {.number = OsteotomyGuideSleeveSelection, .title = QT_TR_NOOP("Osteotomy Guide Sleeve Selection"),
         .panel = "StackedGuides", .makes = {}, .shows = {{Base, 1}, {Platform, 1}, {ReducedModel, 0.5}, {SleeveSupport, 0.5}},
         .arrive = {InitializeGuides}, .leave = {AttachSleeves}, .when = IsLite},
        {.number = CarrierModelation, .title = QT_TR_NOOP("Carrier Guide Modelation"), .panel = "StackedCarrier",
         .makes = {Cone, Index},
         .shows = {{Base, 1}, {Carrier, 1}, {Prosthesis, 0.5}, {Cone, 1}, {Index, 1}, {Pillars, 1}},
         .arrive = {OpenCarrier, InitializeIndexes},
         .leave = {AttachCarrierCones, SubtractIndexes, MakeSecondProsthesis}, .when = HasCarrier, .sets = StackedStep::Others,
         .answers = {{0, QT_TR_NOOP("Next Step"), WithModel(false)},
                     {1, QT_TR_NOOP("Select Pin Hole Model"), WithModel(true)}}},
        {.number = CarrierModelation, .title = QT_TR_NOOP("Carrier Guide Modelation"), .panel = "StackedCarrier",
         .makes = {Cone, Index},
         .shows = {{Base, 1}, {Carrier, 1}, {Prosthesis, 0.5}, {Cone, 1}, {Index, 1}, {Pillars, 1}},
         .arrive = {OpenCarrier, InitializeIndexes}, .leave = {AttachCarrierCones, SubtractIndexes}, .sets = StackedStep::Reduction},
        {.number = SelectPinHoleModel, .title = QT_TR_NOOP("Select Pin Hole Model"), .panel = "",
         .makes = {PinHoleModel::Scan},
         .shows = {}, .leave = {PinHoleModel::Take}, .when = HasPinHoleModel, .sets = StackedStep::Others,
         .guest = PinHoleModel::Open},
        {.number = EditGuides, .title = QT_TR_NOOP("Edit Guides & Add Text"), .panel = "StackedEdit",
         .makes = {Letters, Indexes, PinHoleModel::ToothModel}, .shows = With(Finished, Letters), .arrive = {OpenReducedModel}, .leave = {AttachTexts, FinishPieces}},
        {.number = ExportData, .title = QT_TR_NOOP("Export Data"), .panel = "StackedExport",
         .makes = {}, .shows = Finished}};
    return steps;
}
// clang-format on

Workflow<StackedGuideDesign> StackedSteps::MakeTable(bool isReduction) {
    Workflow<D> table(isReduction ? 53 : 49, isReduction ? "BRGPluginReconstruction" : "VadoraPluginReconstruction",
                      isReduction ? QT_TR_NOOP("BRG Reconstruction") : QT_TR_NOOP("VeruraZEDOZ Reconstruction"));
    std::vector<StackedStep> steps;
    // All goes into both tables, Others and Reduction into one each: for bone reduction, a step
    // with Others gives false == true and is dropped. So a number like GuidePlanes, twice in the
    // full list, is left once.
    for (const StackedStep& step : All())
        if (step.sets == StackedStep::All || (step.sets == StackedStep::Reduction) == isReduction)
            steps.push_back(step);
    // Ways lead only forward in the list, so the last step gets none.
    for (std::size_t i = 0; i < steps.size(); ++i) {
        const StackedStep& here = steps[i];
        table.step(here.number, here.title, here.panel).makes(here.makes).shows(here.shows);
        if (here.guest) table.guest(here.guest);
        auto answers = here.answers;
        // A step that asks nothing still needs one answer, or the loop below would give it no way
        // on.
        if (answers.empty()) answers.push_back({0, QT_TR_NOOP("Next Step"), {}});
        // Each way out of a step needs a number of its own. From CarrierModelation to
        // SelectPinHoleModel, answers 0 and 1 stay 0 and 1; to EditGuides, one step further, they
        // become 10 and 11. An answer's own number must therefore stay below 10, as a 10 would
        // meet the 0 of the next distance.
        constexpr int Apart = 10;  // between the choices of one answer that lead to different steps
        for (std::size_t next = i + 1; next < steps.size(); ++next) {
            // Conditions are compared as functions, not by their results. Steps that share one
            // must name the same function; another with an equal body would count as a different
            // condition.
            const auto sameAs = [&](const StackedStep& step) { return step.when && step.when == steps[next].when; };
            // If the condition holds, the earlier step is entered, and if not, neither is. So
            // SleeveIndexing gets a way to NaturalUndercut, but none to NaturalUndercutEdit, which
            // has IsNatural as well.
            if (std::any_of(steps.begin() + i + 1, steps.begin() + next, sameAs)) continue;  // that comes first
            // The search ends at such a step, as none behind it can be the next. From
            // NaturalUndercut it ends at NaturalUndercutEdit, with ProsthesisEdit between them.
            // This counts on a step not turning off the condition under which it was entered.
            const bool isAlways = !steps[next].when || sameAs(here);                         // it has led here, too
            // Only the direct neighbour is sure; a farther step also depends on those between not
            // applying.
            const bool isSure = isAlways && next == i + 1;
            for (const auto& [choice, label, take, isOpen] : answers) {
                // The answer's act goes to the front, then come the acts for leaving, then those
                // for arriving at this next step. So TakeWells sets hasWells before
                // FinishProsthesis reads it.
                std::vector<Act<D>> acts = here.leave;
                if (take) acts.insert(acts.begin(), take);
                acts.insert(acts.end(), steps[next].arrive.begin(), steps[next].arrive.end());
                // An answer without a label shows the title of the step it leads to: answer 0 of
                // PillarConstruction reads Prosthesis Reinforcement Plane on the way there, and
                // Carrier Guide Outline on the way to CarrierOutline.
                table.next(choice + Apart * static_cast<int>(next - i - 1), steps[next].number,
                           label ? label : steps[next].title, acts);
                // Such a way is open to any design, as from GuidePlanes to its neighbour. An
                // answer with a test of its own still gets one below, as the kinds in
                // PathOfInsertion do.
                if (isSure && !isOpen) continue;
                // The test holds copies, because the local steps and answers end with this
                // function while the table keeps the test. It names no way itself, so it has to
                // come right after the call that added its way.
                table.when([=, isOpen = isOpen, between = std::vector(steps.begin() + i + 1, steps.begin() + next),
                            to = steps[next], take = take](const D& design) {
                    // Asking may not change the design, yet the answer can decide which steps
                    // apply, so it is tried on a copy. At CarrierModelation, answer 1 sets
                    // hasPinHoleModel there: way 1 to SelectPinHoleModel opens, and way 11 to
                    // EditGuides is shut, because the other step now applies between them. With
                    // answer 0 it is way 10 that opens.
                    D asked = design;
                    // The answer's own test sees the design as it is, before the answer. An answer
                    // that fails shuts its way. Acts for leaving aren't tried here, so a flag that
                    // steers the way has to be set by an answer.
                    return (!isOpen || isOpen(design)) && (!take || take(asked, Job::Silent())) &&
                           Follows(asked, between, to);
                });
            }
            if (isAlways) break;
        }
    }
    return table;
}
