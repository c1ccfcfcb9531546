/*
 * Gathers what a review of crowns shows and offers: the finished bodies with their teeth, the
 * findings on connectors, bases and implants, and the actions for a tooth. The actions are put
 * together from the present state of the workflow but run later. Many lead the workflow page back
 * to a step first and go on in its panel, by pressing a button there or taking an entry from the
 * menu of an object. Since objects can be replaced in the meantime, such actions keep a part or an
 * id and look the object up when they run.
 */
#include "VexelView/cad/crowns/CrownReview.h"

#include <QAbstractButton>
#include <QCursor>
#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/abutments/BaseWay.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/ImplantClashes.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/views/menu/OfferedEntries.h"
#include "VexelView/cad/crowns/CrownMenu.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/crowns/OcclusionCut.h"
#include "VexelView/cad/crowns/SegmentFromScan.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"

using namespace CrownWorkflow;

namespace {

// The prepared tooth is left null where the crown comes off alone. The middle keeps its default if
// the tooth has none of the shapes tried at the end.
FinishedBody::Tooth Describe(const CrownDesign& design, int number) {
    FinishedBody::Tooth tooth{number,
                              normalized(design.DirectionOf(number)),
                              {},
                              design.Shared(Bottom, number),
                              design.ComesOffAlone(number) ? nullptr : design.Shared(Prepared, number),
                              design.BottomOf(number).MinimalThickness};
    // The blockout surface belongs to the whole body, but being cut back is a matter of the single
    // tooth. So within one bridge some teeth can get the overpress thickness while others keep the
    // minimal thickness of their bottom.
    if (design.Mesh(Overpress::BlockoutSurface, design.BodyOf(number)) && IsCutBack(design, number)) {
        tooth.thickness = Overpress::Thinnest;
        // The lambda holds its own copy of the design, so it can be called after the design passed
        // in is gone, and the thinnest place is only searched for on demand.
        tooth.layer = [design, number] { return Overpress::FindThinnest(design, number); };
    }
    // The order is the preference: the first shape that exists gives the middle, and the later
    // ones aren't looked at.
    for (const Role& role : {Whole, Merged, Crown})
        if (xPolyData* const shape = design.Mesh(role, number)) {
            tooth.middle = ml::vec3f(ml::vec3d(shape->GetPointsCenter()));
            break;
        }
    return tooth;
}

// The search goes through submenus as well, since findChildren is recursive. The text must match
// exactly and in the user's language, so callers pass translated text. Null if there is no such
// entry.
QAction* FindEntry(const QMenu& menu, const QString& text) {
    const QList<QAction*> entries = menu.findChildren<QAction*>();
    const auto found = std::ranges::find(entries, text, &QAction::text);
    return found == entries.end() ? nullptr : *found;
}

/// Takes an entry of the menu that the object has in this step.
void TakeEntry(const xMeshLabel* object, const QString& text) {
    // The object may have gone since the action was offered; then nothing happens.
    if (!object) return;
    QMenu menu;
    AddOfferedEntries(menu, *object);
    // An entry with a submenu opens it at the cursor, any other is triggered. Both happen before
    // the local menu, which holds the entries, is destroyed.
    if (QAction* const entry = FindEntry(menu, text))
        entry->menu() ? (void)entry->menu()->exec(QCursor::pos()) : entry->trigger();
}

/// What the menu of a crown has for its implant and for the kind of its tooth.
void AddFromMenu(CrownReconstruction& workflow, int tooth, std::vector<ReviewAction>& actions) {
    using enum ReviewAction::Place;
    // `entry` is the text in the menu of the object and must be the same as there, `text` is what
    // the review shows. "Marker Registration", for example, is offered as "Modify Marker
    // Registration".
    static constexpr struct {
        ReviewAction::Place place;
        const char *entry, *text;
    } Known[]{
        {Modify, QT_TR_NOOP("Toggle Abutment/Crown Type"), QT_TR_NOOP("Toggle Abutment/Crown Type")},
        {Modify, QT_TR_NOOP("Replace Implant Connection"), QT_TR_NOOP("Replace Implant Connection")},
        {Modify, QT_TR_NOOP("Marker Registration"), QT_TR_NOOP("Modify Marker Registration")},
        {Modify, QT_TR_NOOP("Implant Rotation"), QT_TR_NOOP("Modify Implant Rotation")},
        {Modify, QT_TR_NOOP("Bottom Margin"), QT_TR_NOOP("Modify Bottom Margin")},
        {Modify, QT_TR_NOOP("Emergence Profile"), QT_TR_NOOP("Modify Emergence Profile")},
        {ModifyAll, QT_TR_NOOP("Toggle Abutment/Crown Types"), QT_TR_NOOP("Toggle Abutment/Crown Types")},
        {ModifyAll, QT_TR_NOOP("Marker Registrations"), QT_TR_NOOP("Modify Marker Registrations")},
        {ModifyAll, QT_TR_NOOP("Implant Rotations"), QT_TR_NOOP("Modify Implant Rotations")},
        {ModifyAll, QT_TR_NOOP("Bottom Margins"), QT_TR_NOOP("Modify Bottom Margins")},
        {ModifyAll, QT_TR_NOOP("Emergence Profiles"), QT_TR_NOOP("Modify Emergence Profiles")},
    };
    // The menu is that of the merged crown if there is one, otherwise that of the bottom. With
    // neither there is nothing to offer.
    const Part part{workflow.Find({Merged, tooth}) ? Merged : Bottom, tooth};
    const xMeshLabel* const object = workflow.Find(part);
    if (!object) return;
    QMenu menu;
    AddOfferedEntries(menu, *object);
    // Only entries that the object has right now become actions. The menu made here is just for
    // asking; the action builds a new one when it runs.
    for (const auto& [place, entry, text] : Known)
        if (FindEntry(menu, QObject::tr(entry)))
            actions.push_back({place, QObject::tr(text), [part, entry = entry, &workflow] {
                                   // Found again by its part, because the object from above may
                                   // have been replaced before the user clicks.
                                   TakeEntry(workflow.Find(part), QObject::tr(entry));
                               }});
}

/// The last step in which the crowns don't have their shapes from the waxup yet.
std::optional<int> FindBeforeWaxed(const CrownReconstruction& workflow, int modelation) {
    // Three things must hold: the step has been passed, it doesn't make crowns itself, and one of
    // its ways leads directly to the modelation. The first such step in the order of the table is
    // taken.
    for (const auto& [number, step] : workflow.GetTable().steps)
        if (workflow.HasPassed(number) && !step.makes.count(Crown) &&
            std::ranges::count(step.ways, modelation, &WorkflowTable::Way::to))
            return number;
    return {};
}

/// Of the menu of a scan that the user can replace.
QStringList ScanActions() {
    // These texts serve twice, as titles of the actions and to find the entries in the menu of the
    // scan, so they must stay the same as the entries there.
    return {QObject::tr("Select From Imported"), QObject::tr("Import From File"), QObject::tr("Modify Placement"),
            QObject::tr("Matching")};
}

// Whatever isn't the maxilla gives the maxilla, so the argument has to be one of the two jaws.
int OtherJaw(int jaw) {
    return jaw == xDocument::Maxilla ? xDocument::Mandible : xDocument::Maxilla;
}

// Goes by the type of the roles in the workflow's table, not by a fixed role, and takes the first
// one that has an object in this jaw. The number 0 is used for objects of a whole jaw, as with the
// model and the antagonist.
std::optional<Part> FindWaxup(const CrownReconstruction& workflow, int jaw) {
    constexpr TCADObjectType Waxed{12};
    for (const Role& role : workflow.GetTable().GetRoles())
        if (role.type == Waxed && workflow.Find({role, 0}, jaw)) return Part{role, 0};
    return {};
}

}  // namespace

// Gives one entry for each finished mesh, not for each tooth: a restored tooth without a mesh of
// its own is skipped, and TeethOf brings in the teeth that share the body. A bridge over 35, 36
// and 37 with a blockout surface thus is one body with three teeth and may have three pieces.
std::vector<FinishedBody> TakeFinishedBodies(const CrownReconstruction& workflow) {
    std::vector<FinishedBody> bodies;
    // The Take of the base class is named outright, because the one of CrownReconstruction hides
    // it. It gives pointers to the general type, hence the cast, which relies on this workflow
    // holding crown designs only.
    for (const auto& one : workflow.xReconstruction::Take()) {
        const auto& design = static_cast<const CrownDesign&>(*one);
        for (const int tooth : design.Restored()) {
            xPolyData* const mesh = design.Mesh(Finished, tooth);
            if (!mesh) continue;
            FinishedBody& body = bodies.emplace_back();
            for (const int one : design.TeethOf(tooth)) body.teeth.push_back(Describe(design, one));
            // The body gets a mesh object of its own instead of the one in the design.
            xPolyDataPtr copy = MakePolyData();
            xMeshLibrary::CopyMesh(mesh, copy.get(), false, false);
            body.body = std::move(copy);
            body.jaw = design.Shared(Roles::Model);
            body.antagonist = design.Shared(Antagonist);
            body.seat = design.SeatKindOf(tooth);
            // Between the teeth of a bridge the framework may be bare.
            if (design.Mesh(Overpress::BlockoutSurface, tooth)) body.pieces = static_cast<int>(body.teeth.size());
        }
    }
    return bodies;
}

/// All of them: how much is enough depends on the material, and only the user knows that.
static void FindConnections(const CrownDesign& design, std::vector<Finding>& found) {
    // Joints that are switched off or have no section yet are left out. The others are listed even
    // if they are large enough; the flag marks those below the minimum. It compares the unrounded
    // values: with a minimum of 9, a section of 8.96 is flagged although the text shows 9.0 for
    // both.
    for (const auto& [tooth, joint] : design.joints)
        if (joint.enabled && joint.section > 0)
            found.push_back({tooth, joint.section < design.minimalArea,
                             QObject::tr("connector to %1 of %2 mm², needs %3 mm²")
                                 .arg(ToothText(joint.next))
                                 .arg(joint.section, 0, 'f', 1)
                                 .arg(design.minimalArea, 0, 'f', 1),
                             joint.shape.points[1]});
    // A parting has no joint to point at, so the finding is placed at the centre of the finished
    // body that the tooth belongs to.
    for (const auto& [tooth, next] : FindPartings(design))
        found.push_back({tooth, true, QObject::tr("isn't joined to %1: the bridge is in pieces").arg(ToothText(next)),
                         ml::vec3f(ml::vec3d(design.Mesh(Finished, design.BodyOf(tooth))->GetPointsCenter()))});
}

// Gaps up to 0.1 mm are passed over: 0.08 gives no finding, 0.25 gives one that says "0.25 mm".
// The edge needs at least one point, as its first one becomes the place of the finding.
void AddOpenBase(int tooth, xPolyData* body, std::span<const ml::vec3f> edge, std::vector<Finding>& found) {
    constexpr float Seen = 0.1f;
    if (const float gap = abutments::FindOpenShoulder(body, edge); gap > Seen)
        found.push_back(
            {tooth, true, QObject::tr("stays %1 mm away from the edge of its base").arg(gap, 0, 'f', 2), edge.front()});
}

// Only teeth with a registered implant are checked, and only once the finished body, the prepared
// base and a defined margin line are all there. The margin line serves as the edge of the base. In
// a bridge each such tooth is measured against the common body.
static void FindOpenBases(const CrownDesign& design, std::vector<Finding>& found) {
    for (const auto& [tooth, line] : design.margins) {
        xPolyData* const body = design.Mesh(Finished, design.BodyOf(tooth));
        if (body && design.implants.Registered(tooth) && design.Mesh(Prepared, tooth) && line.IsDefined())
            AddOpenBase(tooth, body, line.points, found);
    }
}

// Connectors and bases come first, jaw by jaw; the implant clashes of all designs follow in a
// second pass, so they stand together at the end of the list.
std::vector<Finding> FindKnown(const CrownReconstruction& workflow) {
    std::vector<Finding> found;
    for (const CrownDesign& design : workflow.Take()) {
        FindConnections(design, found);
        FindOpenBases(design, found);
    }
    for (const CrownDesign& design : workflow.Take())
        for (const ImplantClash& clash : FindImplantClashes(design))
            found.push_back({clash.tooth, true,
                             QObject::tr("doesn't go in together with %1: the implants lie at %2° to each other, and "
                                         "their connections can't turn")
                                 .arg(ToothText(clash.other))
                                 .arg(clash.angle, 0, 'f', 1),
                             ml::vec3f(design.implants.at(clash.tooth).GetOrigin())});
    return found;
}

// Takes the first step in the order of the table whose panel fits and that the user has passed or
// is in now. Steps still ahead don't count, so the result is one that the page can go back to.
static std::optional<int> FindStepIf(const CrownReconstruction& workflow, auto&& fits) {
    for (const auto& [number, step] : workflow.GetTable().steps)
        if (fits(step.panel) && (workflow.HasPassed(number) || workflow.GetWizardStep() == number)) return number;
    return {};
}

std::optional<int> FindStep(const CrownReconstruction& workflow, const QString& panel) {
    return FindStepIf(workflow, [&](const char* own) { return own == panel; });
}

std::optional<int> FindModelation(const CrownReconstruction& workflow) {
    return FindStepIf(workflow, IsModelation);
}

// The lines of all jaws in one list, as copies and without their tooth numbers. Lines that aren't
// defined yet are not filtered out.
std::vector<xMarginLine> FindMargins(const CrownReconstruction& workflow) {
    std::vector<xMarginLine> lines;
    for (const CrownDesign& design : workflow.Take())
        for (const auto& [tooth, line] : design.margins) lines.push_back(line);
    return lines;
}

// Changes the design as part of going back to the modelation, or within the current step if no
// modelation has been reached. A `tooth` of 0 leaves the active tooth as it is. Without an open
// workflow page nothing is changed.
void ChangeShapedTeeth(CrownReconstruction& workflow, const QString& what, const std::vector<Act<CrownDesign>>& acts,
                       int tooth, TMainForm& form) {
    TWorkflowPage* const page = TWorkflowPage::FindOpen(form);
    if (!page) return;
    // Shared by the two callbacks: the change writes the result, and the one that gets the panel
    // reports it. Both copy the pointer, so it lives on after this function returns.
    const auto done = std::make_shared<Status>();
    const auto change = [=, &workflow] {
        *done = workflow.Change(what, acts);
        if (*done && tooth) workflow.SetActiveTooth(tooth);
    };
    page->GoBackTo(FindModelation(workflow).value_or(workflow.GetWizardStep()), change,
                   [=](QWidget&) { Succeeded(*done, what); });
}

// No `kind` means that the tooth is removed. In that case 0 is passed on as the tooth to make
// active, since the removed one can't be worked on.
void ChangeReviewedTooth(CrownReconstruction& workflow, int tooth, std::optional<::Tooth> kind, TMainForm& form) {
    const CrownDesign design = workflow.TakeJaw(JawOf(tooth));
    const auto known = design.teeth.find(tooth);
    if (kind && known != design.teeth.end() && known->second == *kind) return;  // its crown would be made anew
    ChangeShapedTeeth(workflow, kind ? QObject::tr("Set Type") : QObject::tr("Remove Tooth"),
                      {ChangeTooth(tooth, kind)}, kind ? tooth : 0, form);
}

// Works the panel as the user would: the tooth is made active, then the button with this object
// name is clicked. The order matters, because the click acts on whatever tooth is active. If the
// panel has no such button, only the step and the tooth change.
void PressInModelation(CrownReconstruction& workflow, int tooth, const char* button, TMainForm& form) {
    // Insides can also be changed where the crowns are cut back.
    const std::optional<int> step = workflow.Panel() == "CrownShrink" && button == QString("btnModifyBottoms")
                                        ? workflow.GetWizardStep()
                                        : FindModelation(workflow);
    TWorkflowPage* const page = TWorkflowPage::FindOpen(form);
    if (!page || !step) return;
    page->GoBackTo(
        *step, [tooth, &workflow] { workflow.SetActiveTooth(tooth); },
        [button](QWidget& panel) {
            if (auto* const found = panel.findChild<QAbstractButton*>(button)) found->click();
        });
}

// Null until OfferKinds is called; then types are first asked for through this function. There is
// one for all workflows, and a later call replaces it.
static ChooseKind chooseKind = nullptr;

void OfferKinds(ChooseKind choose) {
    chooseKind = choose;
}

/// What a tooth can be, to be chosen in a menu.
static void AskForType(CrownReconstruction& workflow, int tooth, TMainForm& form) {
    // True means that the choice has been dealt with there. Otherwise the small menu below asks
    // for crown or pontic.
    if (chooseKind && chooseKind(workflow, form)) return;
    const CrownDesign design = workflow.TakeJaw(JawOf(tooth));
    const auto known = design.teeth.find(tooth);
    QMenu menu;
    for (const auto& [text, type] :
         {std::pair(QObject::tr("Crown"), ::Tooth::Type::Crown), {QObject::tr("Pontic"), ::Tooth::Type::Pontic}}) {
        QAction* const entry = menu.addAction(text);
        entry->setCheckable(true);
        entry->setChecked(known != design.teeth.end() && known->second.type == type);
        // The references are good because the menu runs and closes within this function. The type
        // has to be copied, since the loop variable is gone by the time an entry is clicked.
        QObject::connect(entry, &QAction::triggered, entry,
                         [&, type = type] { ChangeReviewedTooth(workflow, tooth, ::Tooth{type}, form); });
    }
    menu.exec(QCursor::pos());
}

/// One of those that no design uses; -1: none.
static int AskForScan() {
    // A single scan is taken without asking. With none the menu is empty and nothing is chosen,
    // which gives -1, as does closing the menu.
    const std::vector<const xMeshLabel*> scans = FindImported();
    if (scans.size() == 1) return scans.front()->GetId();
    QMenu menu;
    for (const xMeshLabel* const scan : scans) menu.addAction(scan->GetDisplayText())->setData(scan->GetId());
    const QAction* const chosen = menu.exec(QCursor::pos());
    return chosen ? chosen->data().toInt() : -1;
}

// Asks for the scan only if there is a page and a modelation to go back to, so the user isn't
// asked in vain. The tooth is passed twice: as the one to be made and as the one to look for in
// the scan.
void SegmentCrown(CrownReconstruction& workflow, int tooth, TMainForm& form) {
    const std::optional<int> step = FindModelation(workflow);
    TWorkflowPage* const page = TWorkflowPage::FindOpen(form);
    const int scan = page && step ? AskForScan() : -1;
    if (scan >= 0)
        page->GoBackTo(*step, {}, [=, &workflow](QWidget&) { SegmentFromScan(workflow, tooth, scan, tooth); });
}

void SegmentFromModel(CrownReconstruction& workflow, int tooth, TMainForm& form) {
    const std::optional<int> step = FindModelation(workflow);
    const xMeshLabel* const model = workflow.Find({Roles::Model, 0}, JawOf(tooth));
    TWorkflowPage* const page = TWorkflowPage::FindOpen(form);
    if (!page || !step || !model) return;
    QMenu menu;
    // The shape can come from the mirrored tooth or from the tooth's own place on the model; the
    // number travels in the data of the entry.
    for (const int from : {teeth::MirroredNumber(tooth), tooth})
        menu.addAction(QObject::tr("Tooth %1").arg(ToothText(from)))->setData(from);
    // The id of the model is kept rather than its pointer, as the segmentation starts only after
    // the page has changed its step.
    if (const QAction* const chosen = menu.exec(QCursor::pos()))
        page->GoBackTo(*step, {}, [=, &workflow, scan = model->GetId(), from = chosen->data().toInt()](QWidget&) {
            SegmentFromScan(workflow, tooth, scan, from);
        });
}

// The actions keep references to the workflow and the form and a pointer to the page, so they must
// not outlive them. What is offered depends on the state at this moment; after a change the list
// has to be asked for again.
std::vector<ReviewAction> GetTeethReviewActions(CrownReconstruction& workflow, int tooth, TMainForm& form) {
    using enum ReviewAction::Place;
    std::vector<ReviewAction> actions;
    TWorkflowPage* const page = TWorkflowPage::FindOpen(form);
    if (!page) return actions;
    const std::optional<int> modelation = FindModelation(workflow);
    // `button` is kept as a bare pointer until the action runs, so it has to be a string literal
    // or live as long.
    const auto press = [&](ReviewAction::Place place, const QString& text, const char* button) {
        actions.push_back({place, text, [=, &workflow, &form] { PressInModelation(workflow, tooth, button, form); }});
    };
    // The title of the action is also the text of the menu entry to be taken, so both must be the
    // same. The part is looked up after the step has been changed, when the objects are those of
    // that step.
    const auto take = [&](ReviewAction::Place place, const QString& text, const Part& part, int step) {
        actions.push_back({place, text, [=, &workflow] {
                               page->GoBackTo(step, {}, [=, &workflow](QWidget&) {
                                   TakeEntry(workflow.Find(part, JawOf(tooth)), text);
                               });
                           }});
    };
    // Unlike the others this one changes the design right away, without sending the page to
    // another step.
    const auto change = [&](const QString& text, const Act<CrownDesign>& act) {
        actions.push_back({Teeth, text, [text, act, &workflow] { Succeeded(workflow.Change(text, {act}), text); }});
    };
    // Without a text of its own the action is named after the title of the step in the workflow's
    // table.
    const auto lead = [&](int step, const QString& text = {}) {
        const QString title = text.isEmpty() ? QObject::tr(workflow.GetTable().steps.at(step).title) : text;
        actions.push_back({Teeth, title, [page, step] { page->GoBackTo(step, {}, {}); }});
    };
    if (modelation) {
        const bool isThere = workflow.GetWizardStep() == *modelation;
        const CrownDesign design = workflow.TakeJaw(JawOf(tooth));
        if (!isThere)
            actions.push_back(
                {Tooth, QObject::tr("Edit Crown"), [page, step = *modelation] { page->GoBackTo(step, {}, {}); }});
        // Once merged, the merged crown stands for the tooth, and its menu is the one that is
        // used.
        const Part crown{design.Mesh(Merged, tooth) ? Merged : Crown, tooth};
        take(Replace, QObject::tr("Tooth From Library"), crown, *modelation);
        if (workflow.Find({Merged, teeth::MirroredNumber(tooth)}))
            take(Replace, QObject::tr("Mirror Modelled Crown"), crown, *modelation);
        actions.push_back({Replace, QObject::tr("Segment From Intraoral Model"),
                           [tooth, &workflow, &form] { SegmentFromModel(workflow, tooth, form); }});
        if (!FindImported().empty())
            actions.push_back({Replace, QObject::tr("Segment From Intraoral Object/Situ"),
                               [tooth, &workflow, &form] { SegmentCrown(workflow, tooth, form); }});
        take(Replace, QObject::tr("Select From Imported"), crown, *modelation);
        take(Replace, QObject::tr("Import From File"), crown, *modelation);
        // The margin line is offered only for a tooth without an implant. The entry for all teeth
        // further down is stricter: a single implant in the jaw removes it. With an implant at 36
        // only, 35 still has its own entry, but there is none for all.
        if (std::ranges::count(design.Crowned(), tooth)) {
            if (!design.implants.count(tooth)) press(Modify, QObject::tr("Modify Margin Line"), "btnModifyMarginLine");
            for (const QString& text : {QObject::tr("Modify Insert Direction"), QObject::tr("Modify Bottom"),
                                        QObject::tr("Change Minimal Thickness")})
                press(Modify, text, "btnModifyBottoms");
        }
        if (workflow.GetTable().pontics)
            actions.push_back({Modify, QObject::tr("Modify Reconstruction Type"),
                               [tooth, &workflow, &form] { AskForType(workflow, tooth, form); }});
        if (FindStep(workflow, "TeethAssignment"))
            actions.push_back({ModifyAll, QObject::tr("Modify Reconstruction Types"),
                               [&workflow, &form] { chooseKind(workflow, form); }});
        // The last tooth can't be removed, so the entry needs at least two.
        if (design.teeth.size() > 1)
            actions.push_back({Remove, QObject::tr("Remove Tooth"),
                               [tooth, &workflow, &form] { ChangeReviewedTooth(workflow, tooth, {}, form); }});
        AddFromMenu(workflow, tooth, actions);
        if (design.teeth.size() > 1) take(Teeth, QObject::tr("Remove Teeth"), crown, *modelation);
        // One of three: from another step the user is led to the modelation to add teeth; in the
        // modelation itself the crowns can be merged, or the merge undone if this tooth already
        // has a merged crown.
        if (!isThere)
            lead(*modelation, QObject::tr("Add Teeth"));
        else if (design.Mesh(Merged, tooth))
            change(QObject::tr("Reset Merge"), ResetMerge());
        else
            change(QObject::tr("Merge"), Merge(design.preservation));
        take(ReplaceAll, QObject::tr("Teeth From Library"), crown, *modelation);
        if (design.implants.empty()) press(ModifyAll, QObject::tr("Modify Margin Lines"), "btnModifyMarginLine");
        for (const QString& text : {QObject::tr("Modify Insert Directions"), QObject::tr("Modify Bottoms"),
                                    QObject::tr("Change Minimal Thicknesses")})
            press(ModifyAll, text, "btnModifyBottoms");
        // Both ReviewAction::Place and CrownWorkflow have an Antagonist, so each is written with
        // its scope.
        if (MayReplaceAntagonist(workflow))
            for (const QString& text :
                 {QObject::tr("Edit"), QObject::tr("Select From Imported"), QObject::tr("Import From File"),
                  QObject::tr("Modify Placement"), QObject::tr("Matching")})
                take(ReviewAction::Place::Antagonist, text, {CrownWorkflow::Antagonist, 0}, *modelation);
        // With designs in both jaws it wouldn't be clear which gingiva is the other one, so these
        // actions are for work on one jaw only.
        if (workflow.Take().size() == 1)
            for (const auto& [place, jaw] : {std::pair(Gingiva, design.jaw), {OtherGingiva, OtherJaw(design.jaw)}})
                if (const xMeshLabel* const gum = FindGingiva(jaw))
                    for (const QString& text : ScanActions())
                        actions.push_back({place, text, [=, id = gum->GetId(), step = *modelation] {
                                               // A gingiva is found by its id here, not by a part
                                               // of the workflow.
                                               page->GoBackTo(step, {}, [=](QWidget&) {
                                                   TakeEntry(xDocument::GetInstance()->GetMeshLabelById(id), text);
                                               });
                                           }});
        actions.push_back({Teeth, QObject::tr("Occlusion Cut"), [page, &workflow, step = *modelation] {
                               page->GoBackTo(step, {}, [&workflow](QWidget& panel) {
                                   (new xOcclusionCutWidget(workflow, panel))->show();
                               });
                           }});
    }
    const int jaw = JawOf(tooth);
    // The waxup is changed in the step before the crowns take their shapes from it, or in the
    // current step as long as no modelation has been reached. If there is no such step, its
    // actions are left out.
    const auto before = modelation ? FindBeforeWaxed(workflow, *modelation) : workflow.GetWizardStep();
    if (const auto waxup = FindWaxup(workflow, jaw); waxup && before)
        for (const QString& text : ScanActions()) take(ReviewAction::Place::Waxup, text, *waxup, *before);
    // Steps the user hasn't reached, or that this workflow doesn't have, are left out by FindStep.
    // Someone who is in "CrownShrink" with "CrownConnectors" still ahead gets an entry for the
    // former only.
    for (const char* const panel :
         {"WaxupAbutments", "WaxupNotches", "CrownShrink", "CrownConnectors", "CrownMillingDirection", "CrownMilling"})
        if (const auto step = FindStep(workflow, panel)) lead(*step);
    return actions;
}
