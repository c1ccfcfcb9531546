/*
 * Builds the step tables of three ways to copy an old prosthesis and registers each with a
 * function that turns the user's material into designs. The makers string together what differs,
 * while AddScans, AddBar and AddBridge add the stretches that several ways share. Steps are tied
 * by number: a way names the step it leads to and the acts that go with it, so neither the order
 * in the enum nor that in the code gives the path. Begin makes one CopyDesign for each jaw, puts
 * the old prosthesis under Waxup and picks the first step. From there on the acts pass the meshes
 * along within that design, from Model, Waxup and JawScan to the bar.
 */
#include "VexelCAD/reconstructions/copies/CopyWorkflow.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/bars/BarOnScanAbutments.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/copies/CompareWorkflow.h"
#include "VexelCAD/reconstructions/copies/CopyScans.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CopyWorkflow;
using CopyScans::HeldMarkers;
using CrownWorkflow::Antagonist;
using Roles::Implant;
using Roles::JawScan;
using Roles::Model;
using Roles::ScanBody;
using WaxupWorkflow::Waxup;

namespace {

// Begin puts this mesh into each design, but the steps in between let the user work on it. So it
// is asked for again wherever the following steps build on it.
Status NeedWaxup(CopyDesign& design, Job&) {
    if (design.Mesh(Waxup)) return {};
    return Fail(Failure::Kind::NotFound, QObject::tr("There is no scan of the old prosthesis any more.").toStdString());
}

// Start makes the bar's designs from those of the copy. The flag has to be set on each before Open
// takes them over, as the list is moved away there.
std::unique_ptr<xReconstruction> OpenBar(const WorkflowTable::Designs& hosts) {
    std::vector<BarDesign> start = BarOnScanAbutments::Start(hosts);
    for (BarDesign& bar : start) bar.isUnderBridge = true;
    return BarWorkflow::Open(std::move(start));
}

/// Where the steps lie that all have in common.
struct BarSteps {
    int waxup, margin, abutments, bar;
};

/// From the jaw without scan bodies on: telescopic pillars, and a bar over them, as for all implants with scan bodies.
void AddBar(Workflow<CopyDesign>& table, const BarSteps& at) {
    using namespace BarOnScanAbutments;
    // The shared table stays as it is: the act is copied out of it, and Renumbered returns a table
    // of its own that may be changed below.
    const WorkflowTable& bars = BarOnScanAbutments::Table();
    // Taken by its place, as the last act on the first way of that step. Who adds an act or a way
    // over there has to look whether this still gets the one that makes the profiles.
    const auto makeProfiles = bars.steps.at(BarOnScanAbutments::WaxupEdit).ways.front().acts.back();
    // The two copy ways have other numbers for the same steps: the margin is 15 over a bridge and
    // 14 over a denture, the bar 9 and 8. That's why the numbers come in by `at`.
    WorkflowTable own = bars.Renumbered(
        {{EditEmergenceProfile, at.margin}, {BarOnScanAbutments::Abutments, at.abutments}, {BarStep, at.bar}});
    auto& margin = own.steps.at(at.margin);
    margin.title = QT_TR_NOOP("Bottom Margin");
    // Only the way with choice 1 stays, and it becomes choice 0, which is the plain next step. The
    // two lines below need it to be there, since front() of an empty list is undefined.
    std::erase_if(margin.ways, [](const auto& way) { return way.choice != 1; });  // telescopic ones
    margin.ways.front().choice = 0;
    margin.ways.front().label = QT_TR_NOOP("Next Step");
    // Set before the merge, which moves the steps out of `own`. The bar is then opened by OpenBar
    // and so knows that it lies under a bridge.
    own.steps.at(at.bar).guest = OpenBar;
    // A step whose number the table already has isn't replaced by this: merge leaves it behind in
    // `own`.
    table.steps.merge(own.steps);
    table.step(at.waxup, QT_TR_NOOP("Waxup Modelation"), "WaxupModelation")
        .makes({Antagonist})
        .shows({{Model, 1}, {Waxup, 1}, {Antagonist, 0}})
        .next(0, at.margin, QT_TR_NOOP("Next Step"), {NeedWaxup});
    // Comes after next(), which makes the way that front() finds. Being appended, it stands behind
    // NeedWaxup in the list of acts.
    table.steps.at(at.waxup).ways.front().acts.push_back(makeProfiles);
    table.waxup = true;
}

// With these numbers ModelEdit 6 leads to WaxupModelation 7, that to BottomMargin 15, and then by
// way of Abutments 8 to BarConstruction 9. The margin comes before the abutments although its
// number is higher.
void AddBridge(Workflow<CopyDesign>& table) {
    AddBar(table, {WaxupModelation, BottomMargin, CopyWorkflow::Abutments, BarConstruction});
    // Both ways that use this have to lead to ModelEdit themselves, with the jaw in place by then,
    // as the other jaw follows it on leaving this step.
    table.step(ModelEdit, QT_TR_NOOP("Model Edit"), "ObjectEdit")
        .shows({{Model, 1}})
        .next(0, WaxupModelation, QT_TR_NOOP("Next Step"), {CopyScans::TakeAntagonist});
    table.markers = true;
}

// clang-format off
void AddScans(Workflow<CopyDesign>& table, int after) {
    table.step(ScanOrientering, QT_TR_NOOP("Scan Orientering"), "ScanOrientering")
            .shows({{Model, 1}, {Waxup, 1}, {JawScan, 1}, {Antagonist, 1}})
            .next(0, WaxupEdit, QT_TR_NOOP("Next Step"))
        .step(WaxupEdit, QT_TR_NOOP("Waxup Edit"), "WaxupEdit").shows({{Waxup, 1}})
            .next(0, after, QT_TR_NOOP("Next Step"), {NeedWaxup});
}

// What the steps show in which implants are registered. The tables are built at their first use
// and not as globals, so this is filled by then, as long as no initializer of another source file
// asks for one.
const std::map<Role, double> OnMarkers{{Model, 1}, {ScanBody, 1}, {Implant, 1}};

// The implants are first found in the scan with the scan bodies, after LayMarkers has brought it
// to the prosthesis, and then TakeJaw puts the jaw's own scan in its place. At MatchingModel the
// path forks: choice 0 keeps those implants and only checks them against the jaw, choice 1 has
// them registered anew in the jaw's scan, and LayJaw moves it to where the prosthesis holds them.
// Both meet again at ModelEdit.
Workflow<CopyDesign> MakeFromBridge() {
    using namespace CopyScans;
    const Act<CopyDesign> need = ScanBodies::NeedImplants, same = ScanBodies::NeedSameScan,
                          remove = ScanBodies::RemoveMarkersFromModel;
    Workflow<CopyDesign> table(55, "QuenraFromBridgeReconstruction", QT_TR_NOOP("Clarvet From Bridge"),
                               "QFBOpposingReconstructionsMap");
    table.step(MatchingWaxup, QT_TR_NOOP("Matching Waxup"), "MatchingWaxup").shows({{Model, 1}, {Waxup, 1}})
            .next(0, ScanOrientering, QT_TR_NOOP("Next Step"), {LayMarkers});
    AddScans(table, RegisterMarkers);
    table.step(RegisterMarkers, QT_TR_NOOP("Register Scan Abutment"), "ScanBodies").makes({ScanBody, Implant})
            .shows(OnMarkers)
            .next(0, MatchingModel, QT_TR_NOOP("Next Step"), {need, same, TakeJaw})
        .step(MatchingModel, QT_TR_NOOP("Matching Model"), "MatchingModel").makes({HeldMarkers})
            .shows({{Model, 1}, {HeldMarkers, 1}})
            .next(0, ReplaceScanAbutment, QT_TR_NOOP("Replace Existing Scan Abutment"), {KeepImplants})
            .next(1, RegisterScanAbutment, QT_TR_NOOP("Register New Scan Abutment"), {ForgetImplants})
        .step(ReplaceScanAbutment, QT_TR_NOOP("Replace Scan Abutment"), "ScanBodies").shows(OnMarkers)
            .next(0, ModelEdit, QT_TR_NOOP("Next Step"), {need, same, CheckImplants, remove})
        .step(RegisterScanAbutment, QT_TR_NOOP("Register Scan Abutment"), "ScanBodies").makes({ScanBody, Implant})
            .shows(OnMarkers)
            .next(0, ModelEdit, QT_TR_NOOP("Next Step"), {need, same, LayJaw, remove});
    AddBridge(table);
    return table;
}

// There is nothing to match, so the lowest step is ScanOrientering 1, and Begin starts there.
// WaxupEdit 2 then leads straight to 5. Over a bridge that step looks at implants that were kept,
// but here it is the first to register them, hence its other title and its makes().
Workflow<CopyDesign> MakeDirect() {
    const Act<CopyDesign> need = ScanBodies::NeedImplants, same = ScanBodies::NeedSameScan,
                          take = ScanBodies::TakeJawScan, remove = ScanBodies::RemoveMarkersFromModel;
    Workflow<CopyDesign> table(57, "QuenraDirectReconstruction", QT_TR_NOOP("Clarvet Direct"),
                               "QDOpposingReconstructionsMap");
    AddScans(table, ReplaceScanAbutment);
    table.step(ReplaceScanAbutment, QT_TR_NOOP("Register Scan Abutment"), "ScanBodies")
            .makes({ScanBody, Implant}).shows(OnMarkers)
            .next(0, ModelEdit, QT_TR_NOOP("Next Step"), {need, same, take, remove});
    AddBridge(table);
    return table;
}

// The jaw comes from the denture itself: DentureMarginLine makes Inside, and on leaving
// RegisterOnDenture it takes the place of the scan with the scan bodies. Until then Model is that
// scan, which is why need and same stand before TakeInside. AddBar follows directly, with 15, 14,
// 7 and 8 as its path.
Workflow<CopyDesign> MakeFromDenture() {
    using namespace CopyScans;
    const Act<CopyDesign> need = ScanBodies::NeedImplants, same = ScanBodies::NeedSameScan;
    Workflow<CopyDesign> table(54, "QuenraFromDentureReconstruction", QT_TR_NOOP("Clarvet From Denture"),
                               "QFDOpposingReconstructionsMap");
    table.step(MatchingDenture, QT_TR_NOOP("Matching Denture"), "MatchingDenture").shows({{Waxup, 1}, {Reference, 1}})
            .next(0, MatchingMarker, QT_TR_NOOP("Next Step"))
        .step(MatchingMarker, QT_TR_NOOP("Matching Marker"), "MatchingWaxup").shows({{Model, 1}, {Waxup, 1}})
            .next(0, DentureOrientering, QT_TR_NOOP("Next Step"), {LayMarkers})
        .step(DentureOrientering, QT_TR_NOOP("Scan Orientering"), "ScanOrientering")
            .shows({{Model, 1}, {Waxup, 1}, {Antagonist, 1}})
            .next(0, ScanEdit, QT_TR_NOOP("Next Step"))
        .step(ScanEdit, QT_TR_NOOP("Scan Edit"), "FreeformModels").shows({{Model, 1}, {Waxup, 1}})
            .next(0, DentureMarginLine, QT_TR_NOOP("Next Step"), {NeedWaxup})
        .step(DentureMarginLine, QT_TR_NOOP("Denture Margin Line"), "DentureMarginLine").makes({Inside})
            .shows({{Waxup, 1}})
            .next(0, DentureModelEdit, QT_TR_NOOP("Next Step"), {NeedInside})
        .step(DentureModelEdit, QT_TR_NOOP("Model Edit"), "FreeformModels").shows({{Inside, 1}})
            .next(0, RegisterOnDenture, QT_TR_NOOP("Next Step"), {NeedInside})
        .step(RegisterOnDenture, QT_TR_NOOP("Register Scan Abutment"), "ScanBodies").makes({ScanBody, Implant})
            .shows(OnMarkers)
            .next(0, DentureModelation, QT_TR_NOOP("Next Step"), {need, same, TakeInside});
    AddBar(table, {DentureModelation, DentureBottomMargin, DentureAbutments, DentureBar});
    return table;
}
// clang-format on

/// The first of the chosen objects that isn't a picture; below 0: there is none.
int FindReference(const WorkflowCase& material) {
    // Goes in the order of the list. An id that the document no longer knows is passed over like a
    // picture.
    for (const int id : material.companions)
        if (const xMeshLabel* const object = xDocument::GetInstance()->GetMeshLabelById(id);
            object && !IsPicture(object->GetType()))
            return id;
    return -1;
}

/// Each jaw that has chosen teeth, with its old prosthesis.
Result<WorkflowTable::Designs> Begin(const WorkflowCase& material, const WorkflowTable& table, bool needsMarkers) {
    // One jaw that fails is enough to give up the whole case, so no list with only some of the
    // jaws comes back.
    const auto start = AbutmentWorkflow::Begin(material);
    if (!start) return tl::unexpected(start.error());
    WorkflowTable::Designs designs;
    for (const AbutmentDesign& one : *start) {
        if (const Status several = BarWorkflow::NeedSeveral(one); !several) return tl::unexpected(several.error());
        const auto own = std::make_shared<CopyDesign>();
        // Only the base part is copied. What CopyDesign adds to it keeps its defaults until it is
        // set below.
        static_cast<AbutmentDesign&>(*own) = one;
        // The steps are sorted by number, so this is the lowest one: 0 over a bridge, 1 where the
        // scans lie together.
        own->step = table.steps.begin()->first;
        // Tables are told apart by address, which works because each is a single static object.
        // With a reference the work begins at 0, where the denture is matched to it, without one
        // at 1. Two jaws would both get the same reference.
        if (&table == &FromDenture()) {
            const int reference = FindReference(material);
            if (reference >= 0) own->used[{Reference, 0}] = reference;
            own->step = reference < 0 ? MatchingMarker : MatchingDenture;
        }
        const MeshPtr waxup = WaxupWorkflow::WaxupOf(material, one.jaw, start->size());
        if (!waxup) return Fail(Failure::Kind::BadInput, QObject::tr("Choose the scan of the waxup.").toStdString());
        own->meshes[{Waxup, 0}] = waxup;
        // JawScan can only have come with the base part that was copied above.
        if (needsMarkers && !own->Mesh(JawScan))
            return Fail(
                Failure::Kind::BadInput,
                QObject::tr("Choose the scan of the bridge with the scan bodies in it as the marker of its jaw.")
                    .toStdString());
        designs.push_back(own);
    }
    return designs;
}

// The table is captured by reference and has to outlive what is registered here; those passed in
// are static. `needsMarkers` is copied, since it is gone when this returns.
void Offer(const WorkflowTable& table, const char* picture, bool needsMarkers, const char* description) {
    Workflows::Register(
        {&table, [&table, needsMarkers](const WorkflowCase& material) { return Begin(material, table, needsMarkers); },
         picture, description,
         [](const WorkflowTable& t) { return std::make_unique<Reconstruction<AbutmentDesign>>(t); }});
}

}  // namespace

// Returns the one table and not a copy, as its address serves to find it again among the
// registered ones and in Begin.
const WorkflowTable& CopyWorkflow::FromBridge() {
    static const Workflow<CopyDesign> table = MakeFromBridge();
    return table;
}

const WorkflowTable& CopyWorkflow::Direct() {
    static const Workflow<CopyDesign> table = MakeDirect();
    return table;
}

const WorkflowTable& CopyWorkflow::FromDenture() {
    static const Workflow<CopyDesign> table = MakeFromDenture();
    return table;
}

// Only the way over a bridge insists on a marker scan. QT_TR_NOOP just marks the texts for
// translation, so who shows them has to translate them.
void CopyWorkflow::Register() {
    Offer(FromDenture(), "FromDenture", false,
          QT_TR_NOOP("<b>Requirements:<ol><li>Jaw: soft tissue with scan bodies<li>Denture: all-around scan of "
                     "it<li>Scan of the other jaw, for the bite<li>If the denture is to lie on something, that object, "
                     "ticked</ol>"));
    CompareWorkflow::Register();
    Offer(
        FromBridge(), "FromBridge", true,
        QT_TR_NOOP("<b>Requirements:<ol><li>Jaw: soft tissue with scan bodies<li>Waxup: the bridge placed in the oral "
                   "cavity<li>Marker: all-around scan of the bridge with scan bodies in it<li>Scan of the other jaw, "
                   "for the bite</ol>"));
    Offer(
        Direct(), "Direct", false,
        QT_TR_NOOP("<b>Requirements:<ol><li>Jaw: soft tissue with scan bodies<li>Waxup: the bridge placed in the oral "
                   "cavity<li>Marker, if the jaw was scanned without scan bodies<li>Scan of the other jaw, for the "
                   "bite</ol>All scans lie together already."));
}
