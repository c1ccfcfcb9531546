/*
 * Holds the list of crown and bridge workflows as plain data and turns it into the tables that the
 * program runs. Rows() describes each one by its type, names, traits and numbered steps, and
 * Tables() passes each row through MakeTable once, on first use, and keeps the results until the
 * program ends. Table() looks them up by type. Register() hands the tables that stand in for steps
 * of others to Guests, and offers the rest to the user with a picture, a text of needs and a
 * function that begins the designs.
 */
#include "VexelCAD/reconstructions/restorations/Rows.h"

#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/restorations/Row.h"
#include "VexelCAD/reconstructions/scanabutments/ScanAbutmentWorkflow.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/ShellWorkflow.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

namespace {

// The first four rows share this name. The other nine each carry one of their own, so a new row
// must choose knowingly whether to share.
constexpr const char* Jaws = "OpposingReconstructionsMap";

// clang-format off
const std::vector<Row>& Rows() {
    using namespace Steps;
    using Steps::Overpress, Steps::ScanBodies;
    // Two rows with different design kinds use this list, so a change here reaches both. It begins
    // with InsideParts, which is what makes RowTable::IsGuest() true for them. ScanBodies is also
    // the name of a global namespace, and the using-declaration above makes it mean the step
    // within this function.
    static const std::vector<std::pair<const SharedStep*, int>> onAbutments{
        {&InsideParts, 1}, {&TeethPlacement, 16}, {&Modelation, 2}, {&Anatomical, 3}, {&Connectors, 4},
        {&ConnectedBridge, 5}, {&Shrink, 6}, {&ShrinkConnectors, 7}, {&ShrunkCrowns, 9}, {&ShrunkBridge, 13},
        {&MillingDirection, 12}, {&MillingSubtraction, 10}, {&MillingEnd, 11}, {&Overpress, 14}};
    // In each list of steps the order is the one they are walked in, while the number beside a
    // step is the one it is known by. The two are independent: Shells starts at MarginLines with
    // number 4, though its Modelation has number 0. Whoever inserts a step puts it where it
    // belongs in the order and gives it a number that the row hasn't used, leaving the others
    // alone. The first step matters twice: Offer() begins there, and InsideParts in that place
    // marks a guest.
    static const std::vector<Row> rows{
        {Restorations::Crowns, "CrownBridgeReconstruction", QT_TR_NOOP("Crowns"), Jaws,
         &DesignKind::Of<WaxupBridgeDesign>(), 0,
         {{&MarginLines, 0}, {&InsideParts, 2}, {&TeethPlacement, 3}, {&Modelation, 4}, {&Anatomical, 5},
          {&Connectors, 6}, {&ConnectedBridge, 7}, {&Shrink, 8}, {&ShrinkConnectors, 9}, {&ShrunkCrowns, 11},
          {&ShrunkBridge, 20}, {&MillingDirection, 19}, {&MillingSubtraction, 17}, {&MillingEnd, 18}, {&Overpress, 21},
          {&GumProfiles, 13}, {&Pillars, 15}, {&FinishedPillars, 16}, {&ModelSetup, 22}},
         {{&InsideParts, QT_TR_NOOP("Regular Bridge")},
          {&Modelation, QT_TR_NOOP("Regular Bridge")},
          {&Pillars, QT_TR_NOOP("Telescope Design Abutments")}}},

        {Restorations::WaxedOnBases, "WaxupBridgeReconstruction", QT_TR_NOOP("Scanned TiBase Waxup"), Jaws,
         &DesignKind::Of<WaxupBridgeDesign>(), Row::Waxup,
         {{&MarginLines, 0}, {&DigitalWaxup, 1}, {&InsideParts, 2}, {&GumProfiles, 4}, {&Modelation, 5},
          {&ScrewAccesses, 6}, {&Anatomical, 7}, {&Abutments, 9}, {&AbutmentNotches, 10}, {&FinishedAbutments, 11},
          {&CrownsOnAbutments, 12}, {&Shrink, 13}, {&ShrunkCrowns, 14}, {&MillingDirection, 18},
          {&MillingSubtraction, 15}, {&MillingEnd, 16}, {&Overpress, 21}, {&Thimbles, 22}, {&ThimbleBridge, 24},
          {&CrownsOnThimbles, 25}, {&ModelSetup, 23}},
         {{&InsideParts, QT_TR_NOOP("Regular Bridge")}, {&Modelation, QT_TR_NOOP("Modelation")}}},

        {Restorations::OnImplants, "ScanAbutmentReconstruction", QT_TR_NOOP("Scan Abutment Teeth Library"), Jaws,
         &DesignKind::Of<ScanAbutmentDesign>(), 0,
         {{&ScanBodies, 0}, {&TeethPlacement, 1}, {&BottomMargins, 2}, {&GumProfiles, 4}, {&Modelation, 5},
          {&ScrewAccesses, 6}, {&Anatomical, 7}, {&Connectors, 8}, {&ConnectedBridge, 9}, {&Shrink, 10},
          {&ShrinkConnectors, 11}, {&ShrunkCrowns, 12}, {&ShrunkBridge, 24}, {&Abutments, 14}, {&AbutmentNotches, 17},
          {&FinishedAbutments, 16}, {&CrownsOnAbutments, 18}, {&MillingDirection, 23}, {&MillingSubtraction, 20},
          {&MillingEnd, 21}, {&Overpress, 27}, {&ModelSetup, 28}},
         {{&TeethPlacement, QT_TR_NOOP("Regular Bridge")},
          {&Modelation, QT_TR_NOOP("Modelation")},
          {&Anatomical, QT_TR_NOOP("Anatomical Crowns")}}},

        {Restorations::Waxed, "CrownBridgeWaxupReconstruction", QT_TR_NOOP("Stumps Waxup"), Jaws,
         &DesignKind::Of<WaxupBridgeDesign>(), Row::Waxup,
         {{&MarginLines, 0}, {&DigitalWaxup, 1}, {&InsideParts, 2}, {&Modelation, 3}, {&Anatomical, 4}, {&Shrink, 5},
          {&ShrunkCrowns, 6}, {&GumProfiles, 8}, {&Pillars, 10}, {&FinishedPillars, 11}, {&MillingDirection, 14},
          {&MillingSubtraction, 12}, {&MillingEnd, 13}, {&Overpress, 15}, {&ModelSetup, 16}},
         {{&InsideParts, QT_TR_NOOP("Regular Waxup")}, {&Modelation, QT_TR_NOOP("Regular Waxup")}}},

        {Restorations::WaxedOnImplants, "ScanAbutmentWaxupReconstruction", QT_TR_NOOP("Scan Abutment Waxup"),
         "SAWOpposingReconstructionsMap", &DesignKind::Of<ScanAbutmentDesign>(), Row::Waxup,
         {{&ScanBodies, 0}, {&BottomMargins, 1}, {&GumProfiles, 3}, {&Modelation, 4}, {&ScrewAccesses, 5},
          {&Anatomical, 6}, {&Abutments, 8}, {&AbutmentNotches, 9}, {&FinishedAbutments, 10}, {&CrownsOnAbutments, 11},
          {&Shrink, 12}, {&ShrunkCrowns, 13}, {&MillingDirection, 17}, {&MillingSubtraction, 14}, {&MillingEnd, 15},
          {&Overpress, 20}, {&Thimbles, 21}, {&ThimbleBridge, 26}, {&CrownsOnThimbles, 27}, {&ModelSetup, 23}},
         {{&BottomMargins, QT_TR_NOOP("Regular Waxup")}, {&Modelation, QT_TR_NOOP("Modelation")}}},

        {Restorations::OnAbutments, "CrownBridgeAbutmentReconstruction", QT_TR_NOOP("Crowns"),
         "CBAOpposingReconstructionsMap", &DesignKind::Of<CrownDesign>(), 0, onAbutments},

        {Restorations::OnAbutments, "ImplantCrownReconstruction", QT_TR_NOOP("Crowns"),
         "ImplantCrownOpposingReconstructionsMap", &DesignKind::Of<ImplantCrownDesign>(), 0, onAbutments},

        {Restorations::WaxedOnAbutments, "CrownBridgeWaxupAbutmentReconstruction", QT_TR_NOOP("Abutment Waxup"),
         "CBWAOpposingReconstructionsMap", &DesignKind::Of<WaxupBridgeDesign>(), Row::Waxup,
         {{&InsideParts, 1}, {&Modelation, 2}, {&Anatomical, 3}, {&Shrink, 4}, {&ShrunkCrowns, 5},
          {&MillingDirection, 8}, {&MillingSubtraction, 6}, {&MillingEnd, 7}, {&Overpress, 9}}},

        {Restorations::WaxedOnSpacers, "WaxupBridgeILWithoutBarReconstruction", QT_TR_NOOP("Manual Implant Waxup"),
         "WBILOpposingReconstructionsMap", &DesignKind::Of<SpacerBridgeDesign>(), Row::Waxup,
         {{&ScanBodies, 12}, {&Spacers, 0}, {&InsideParts, 1}, {&GumProfiles, 3}, {&WaxupEdit, 4}, {&Modelation, 5},
          {&Anatomical, 6}, {&Shrink, 7}, {&ShrunkCrowns, 8}, {&Thimbles, 9}, {&ThimbleBridge, 13},
          {&CrownsOnThimbles, 14}},
         {{&WaxupEdit, QT_TR_NOOP("Waxup Edit")}}},

        {Restorations::Shells, "CrownBridgeShellReconstruction", QT_TR_NOOP("Shell Teeth Library"),
         "CBSOpposingReconstructionsMap", &DesignKind::Of<ShellDesign>(), Row::Hollow,
         {{&MarginLines, 4}, {&InsideParts, 5}, {&TeethPlacement, 6}, {&Modelation, 0}, {&Anatomical, 1},
          {&Connectors, 2}, {&ConnectedBridge, 3}}},

        {Restorations::WaxedShells, "WaxupBridgeShellReconstruction", QT_TR_NOOP("Shell Waxup"),
         "WBSOpposingReconstructionsMap", &DesignKind::Of<ShellDesign>(), Row::Waxup | Row::Hollow,
         {{&MarginLines, 4}, {&InsideParts, 5}, {&Modelation, 0}, {&Anatomical, 1}},
         {{&Modelation, QT_TR_NOOP("Modelation")}}},

        {Restorations::LocatorOverdenture, "ScanAbutmentLocatorWaxupReconstruction", QT_TR_NOOP("Locator Overdenture"),
         "SALWOpposingReconstructionsMap", &DesignKind::Of<ScanAbutmentDesign>(), Row::Waxup,
         {{&ScanBodies, 0}, {&Spacers, 2}, {&BottomMargins, 3}, {&GumProfiles, 5}, {&Modelation, 6},
          {&ScrewAccesses, 7}, {&Anatomical, 8}, {&Shrink, 9}, {&ShrunkCrowns, 10}, {&MillingDirection, 13},
          {&MillingSubtraction, 11}, {&MillingEnd, 12}, {&Overpress, 14}, {&Thimbles, 15}, {&ThimbleBridge, 21},
          {&CrownsOnThimbles, 22}, {&ReinforcingBar, 16}, {&ModelSetup, 17}},
         {{&Spacers, QT_TR_NOOP("Spacers")}, {&Modelation, QT_TR_NOOP("Modelation")}}},

        // Nothing is pressed over a provisional.
        {Restorations::WaxedProvisional, "ScanAbutmentImplantWaxupReconstruction",
         QT_TR_NOOP("Parametric Provisional Waxup Post-Surgery"), "SAIWOpposingReconstructionsMap",
         &DesignKind::Of<ScanAbutmentDesign>(), Row::Waxup,
         {{&ScanBodies, 0}, {&Spacers, 2}, {&BottomMargins, 3}, {&GumProfiles, 5}, {&Modelation, 6},
          {&ScrewAccesses, 7}, {&Anatomical, 8}, {&Shrink, 9}, {&ShrunkCrowns, 10}, {&MillingDirection, 13},
          {&MillingSubtraction, 11}, {&MillingEnd, 12}, {&Thimbles, 15}, {&ThimbleBridge, 21}, {&CrownsOnThimbles, 22},
          {&ReinforcingBar, 16}, {&ModelSetup, 17}},
         {{&Spacers, QT_TR_NOOP("Spacers")}, {&Modelation, QT_TR_NOOP("Modelation")}}},
    };
    return rows;
}
// clang-format on

const std::vector<WorkflowTable>& Tables() {
    // Built on the first call and never changed afterwards, so references into it stay valid.
    // Rows() is complete before this vector is, and therefore outlives it when the program ends.
    // The tables keep the order of the rows, on which Table() relies for types that occur twice.
    static const std::vector<WorkflowTable> tables = [] {
        std::vector<WorkflowTable> made;
        for (const Row& row : Rows()) made.push_back(MakeTable(row));
        return made;
    }();
    return tables;
}

using Begin = Result<std::vector<CrownDesign>> (*)(const WorkflowCase&);

// Prepares each design that a beginning has made for work on scan bodies. A failed start passes
// through as it is, with its error, so callers needn't check before they wrap it.
Result<std::vector<CrownDesign>> OnMarkers(Result<std::vector<CrownDesign>> start, const WorkflowCase& material) {
    if (start)
        for (CrownDesign& design : *start) ::ScanBodies::BeginOnMarkers(design, material);
    return start;
}

// Has the shape of Begin, a plain function pointer, which is why the wrapping is a named function
// and not a lambda with captures.
Result<std::vector<CrownDesign>> BeginOnImplants(const WorkflowCase& material) {
    return OnMarkers(CrownWorkflow::Begin(material), material);
}

// Like the one above, but through WaxupWorkflow::Begin and not BeginAnyhow, as the rows that use
// it have no DigitalWaxup step in which a waxup could be made.
Result<std::vector<CrownDesign>> BeginWaxedOnImplants(const WorkflowCase& material) {
    return OnMarkers(WaxupWorkflow::Begin(material), material);
}

// D is the design that the offer is made for and should agree with the DesignKind in the row, as
// nothing here compares them. Types in one call share picture, needs and beginning.
template <class D>
void Offer(std::initializer_list<Restorations::Type> types, const char* picture, const char* needs, Begin begin) {
    for (const Restorations::Type type : types) {
        // Each type must have a row, since the result is dereferenced without a check. The number
        // of the row's first step says where work starts: for WaxedOnSpacers that is 12, its
        // ScanBodies, and not 0, which is its Spacers.
        const Row& row = *std::ranges::find(Rows(), int{type}, &Row::type);
        OfferCrowns<D>(Restorations::Table(type), row.steps.front().second, picture, needs, begin);
    }
}

}  // namespace

WorkflowTable::Guest Restorations::OpenReinforcingBar;

// The first match wins. OnAbutments has two tables, and this gives the one for CrownDesign, as its
// row comes before the one for ImplantCrownDesign. The type must have a row here too.
const WorkflowTable& Restorations::Table(Type type) {
    return *std::ranges::find(Tables(), int{type}, &WorkflowTable::type);
}

void Restorations::Register() {
    // This goes through the tables and not through Table(), or the second one of OnAbutments would
    // be missed. Three tables are registered so, and none of them is offered below, because they
    // begin on parts that another workflow has made.
    for (const WorkflowTable& table : Tables())
        if (table.type == OnAbutments || table.type == WaxedOnAbutments) Guests::Register<CrownDesign>(table);

    // QT_TR_NOOP only marks the text for translation and leaves the pointer as it is, so the
    // literal must stay whole inside the macro.
    const char* const onStumps = QT_TR_NOOP(
        "<b>Requirements:<ul><li>Scan of the jaw with the prepared teeth"
        "<li>Scan of the other jaw, for the bite</ul>");
    Offer<WaxupBridgeDesign>({Crowns}, "Crowns", onStumps, CrownWorkflow::Begin);
    Offer<ShellDesign>({Shells}, "Crowns", onStumps, CrownWorkflow::Begin);
    // BeginAnyhow goes with the promise in the text that a missing waxup can be designed. That
    // holds for Waxed and WaxedOnBases, whose rows have a DigitalWaxup step. A row without that
    // step has to use Begin.
    Offer<WaxupBridgeDesign>({Waxed}, "Crowns",
                             QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with the prepared teeth"
                                        "<li>Scan of the waxup, matched to it. Without one you design it"
                                        "<li>Scan of the other jaw, for the bite</ul>"),
                             WaxupWorkflow::BeginAnyhow);
    // The waxup is required here: this row has no DigitalWaxup, so there is no way to make one
    // later.
    Offer<ShellDesign>({WaxedShells}, "Crowns",
                       QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with the prepared teeth"
                                  "<li>Scan of the waxup, matched to it<li>Scan of the other jaw, for the bite</ul>"),
                       WaxupWorkflow::Begin);
    Offer<WaxupBridgeDesign>({WaxedOnBases}, "Crowns",
                             QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with titanium bases on its implants"
                                        "<li>Scan of the waxup, matched to it. Without one you design it"
                                        "<li>Scan of the other jaw, for the bite</ul>"),
                             WaxupWorkflow::BeginAnyhow);
    // Shared by four types, all of which start at ScanBodies and take their shapes from wax. A
    // change of the text must hold for each of them.
    const char* const withWaxup = QT_TR_NOOP(
        "<b>Requirements:<ul><li>Scan of the jaw with scan bodies on its implants"
        "<li>Scan of the waxup, matched to it<li>Scan of the other jaw, for the bite</ul>");
    Offer<SpacerBridgeDesign>({WaxedOnSpacers}, "CustomAbutment", withWaxup, BeginWaxedOnImplants);
    Offer<ScanAbutmentDesign>({OnImplants}, "ScanAbutment",
                              QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with scan bodies on its implants"
                                         "<li>Scan of the other jaw, for the bite</ul>"),
                              BeginOnImplants);
    Offer<ScanAbutmentDesign>({WaxedOnImplants}, "ScanAbutment", withWaxup, BeginWaxedOnImplants);
    // Two types in one call, as their rows differ in little but Overpress, which the provisional
    // doesn't have.
    Offer<ScanAbutmentDesign>({WaxedProvisional, LocatorOverdenture}, "ImmediateLoadProvisional", withWaxup,
                              BeginWaxedOnImplants);
}
