/*
 * Connects the design of surgical guides with the planner: it starts a design from the plan's
 * scans or prosthesis, chooses between existing designs, and puts a finished guide into the plan.
 * RegisterGuideDesign hands these functions to the workflow page and the panel registry, which
 * call them later. Begin supplies the meshes, Choose picks the design to go on with, and HandOver
 * finishes the body and swaps the plan's objects. HandOver touches the plan only after all checks
 * and questions have passed, so a hand-over that stops early leaves the previous guide in place.
 */
#include "VexelView/cad/guides/GuidePage.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/guides/SurgicalGuide.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelView/cad/guides/BodyPanel.h"
#include "VexelView/cad/guides/UndercutPanel.h"
#include "VexelView/cad/workflows/TImportFromPlannerUpdatedWidget.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

// Dialogs pass this through tr, while HandOver gives it to the plan's item as it is. Unused
// searches by the same untranslated name.
constexpr auto guideName = "Surgical Guide";

constexpr auto prosthesisGuideName = "Prosthesis Surgical Guide";
constexpr int undercutType = static_cast<int>(GuideWorkflow::Undercut.type),
              indexType = static_cast<int>(GuideWorkflow::Index.type),
              textType = static_cast<int>(GuideWorkflow::Text.type);

// Used both to store a guide and to find it again, so the two can't disagree about the type.
int TypeOfGuide(const GuideDesign& design) {
    return static_cast<int>(design.prosthesis ? TCADObjectType::ProsthesisGuide : TCADObjectType::Guide);
}

Result<WorkflowCase> Begin(TMainForm& form) {
    const auto scans = FindGuideScans(form);
    const TSurface* const prosthesis = FindProsthesis(form);
    // From here on there is a scan or a prosthesis, which the choice of the jaw below relies on
    // when it dereferences one of them.
    if (scans.empty() && !prosthesis)
        return Fail(Failure::Kind::NotFound,
                    QObject::tr("A surgical guide is made on a scan of the jaw. Import one first.").toStdString());
    WorkflowCase begin;
    // The first scan decides the jaw, as FindGuideScans puts the usual one in front. The
    // prosthesis decides only when there is no scan.
    begin.isUpper = IsForUpperJaw(form, scans.empty() ? *prosthesis : *scans.front());
    // The steps name them, and no guide is made as long as one lacks its sleeve.
    if (!GuideSupports(form, begin.isUpper))
        xError::ShowError(
            QObject::tr("Unassigned sleeves detected. Please check if all sleeves are assigned correctly."),
            QObject::tr("Warning"));
    // Only the jaw that the guide is for gets a mesh, converted from the plan's coordinates to
    // those of the design.
    if (!scans.empty())
        (begin.isUpper ? begin.upperJaw : begin.lowerJaw) = planmesh::InCad(*scans.front(), *form.Volume());
    // Without a scan the prosthesis is the only possible body and is taken without asking. With
    // both, the user decides, and the scan stays in the case either way.
    if (prosthesis &&
        (scans.empty() || xError::ShowError(QObject::tr("Do you want to use the prosthesis as a surgical guide body?"),
                                            QObject::tr(prosthesisGuideName), true, &form, true) == 0))
        begin.prosthesis = planmesh::InCad(*prosthesis, *form.Volume());
    return begin;
}

/// The guide that a workflow has put into the plan.
TObject3D* FindInPlan(const xReconstruction& workflow, const TMainForm& form) {
    // The cast is to a reference, so a workflow of another kind throws instead of giving null.
    const auto found = FindGiven(
        workflow, form, TypeOfGuide(dynamic_cast<const Reconstruction<GuideDesign>&>(workflow).Take().front()));
    return found.empty() ? nullptr : found.front();
}

/// A guide that isn't finished is gone on with. Finished ones stay as they are unless the user edits them.
std::optional<int> Choose(const std::vector<xReconstruction*>& known, TMainForm& form) {
    std::vector<TSurface*> guides;
    // The first design without an object in the plan is returned at once and no question is asked.
    // When the loop runs through, guides[i] belongs to known[i], which the lookup at the end
    // depends on.
    for (const xReconstruction* const guide : known) {
        auto* const finished = dynamic_cast<TSurface*>(FindInPlan(*guide, form));
        if (!finished) return guide->GetId();
        guides.push_back(finished);
    }
    const int answer = xError::AskQuestion(
        QObject::tr("Surgical Guide already exists."), QObject::tr(guideName),
        QStringList{QObject::tr("Create new Guide"), QObject::tr("Edit existing Guide"), QObject::tr("Cancel")}, &form);
    // An id of -1 asks for a new design, and no value means that the user called it off. Whatever
    // isn't one of the first two answers counts as cancelling.
    if (answer == 0) return -1;
    if (answer != 1) return std::nullopt;
    if (known.size() == 1) return known.front()->GetId();
    const TSurface* const chosen =
        TImportFromPlannerUpdatedWidget::AskForOne(form, QObject::tr("Select Guide to edit"), guides);
    // A cancelled selection gives null, which is not among the guides and so ends as no value.
    // Otherwise the position in guides is also the position in known.
    const auto place = std::ranges::find(guides, chosen);
    return place == guides.end() ? std::nullopt
                                 : std::optional(known[static_cast<std::size_t>(place - guides.begin())]->GetId());
}

Result<MeshPtr> Finished(const xReconstruction& workflow, const GuideDesign& design, TMainForm& form, QString& teeth) {
    if (!design.Mesh(GuideWorkflow::Guide))
        return Fail(Failure::Kind::BadInput,
                    (design.prosthesis ? QObject::tr("Please create a prosthesis surgical guide object.")
                                       : QObject::tr("Please create a surgical guide object."))
                        .toStdString());
    // Checked before the costly work, so that supports from the present plan aren't joined to a
    // body that was shaped for an older one.
    if (const QStringList changes = FindGuideChanges(workflow, form); !changes.isEmpty())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("The plan changed since the guide was created: %1. Create the guide anew.")
                        .arg(changes.join(", "))
                        .toStdString());
    // Leaves out the same sleeves as the panel did, read from the same text with one name per
    // line.
    const auto sleeves =
        GuideSupports(form, design.jaw == xDocument::Maxilla, design.leftOut.split('\n', Qt::SkipEmptyParts));
    if (!sleeves) return tl::unexpected(sleeves.error());
    QStringList names;
    // With one index, section runs from that word to the end. For a pin, -1 keeps just the last
    // word, so "Pin 2" gives "2", while 0 keeps an implant's name whole.
    for (const PlannedSleeve& planned : *sleeves)
        names << QString::fromStdString(planned.Support.Name).section(' ', planned.IsPin ? -1 : 0);
    teeth = names.join('-');
    // An error from Finish passes through map unchanged, and only a finished body is converted to
    // the common mesh type.
    return RunWithProgress(QObject::tr(guideName), [&](Job& job) {
        return GuideWorkflow::Finish(design, SupportsOf(*sleeves), job).map([](xPolyDataPtr&& made) {
            return MeshPtr(std::move(made));
        });
    });
}

/// A text that no other guide has.
QString Unused(const QString& text, const QString& name, const TMainForm& form) {
    // The number is added to the original text and not to the last attempt: if "11-21" and
    // "11-21_1" are taken, the result is "11-21_2".
    QString free = text;
    for (int n = 1; form.Item3DCollection->FindItem(name, free, _STL_OBJECT); ++n)
        free = text + '_' + QString::number(n);
    return free;
}

/// Regions drawn apart give pieces that nothing holds together, which may be meant.
bool MayBeInPieces(xPolyData& guide, TMainForm& form) {
    // A guide in one piece is accepted without a question. With more, only the first answer goes
    // on.
    const int pieces = guide.GetNumberOfRegions();
    return pieces < 2 ||
           xError::AskQuestion(QObject::tr("The guide has %1 separate pieces.").arg(pieces), QObject::tr(guideName),
                               QStringList{QObject::tr("Finalize"), QObject::tr("Back")}, &form) == 0;
}

/// The plan gets the guide, and what belongs to it, in place of what the same workflow put there before.
void HandOver(xReconstruction& workflow, TMainForm& form) {
    const GuideDesign design = dynamic_cast<Reconstruction<GuideDesign>&>(workflow).Take().front();
    QString teeth;
    const auto mesh = Finished(workflow, design, form, teeth);
    if (!Succeeded(mesh, QObject::tr(guideName))) return;
    if (!MayBeInPieces(**mesh, form)) return;
    // Deleted only now that the new body exists and is accepted. It also has to come before
    // Unused, or the guide's own earlier text would count as taken and each new hand-over would
    // add a number.
    for (const int type : {TypeOfGuide(design), undercutType, indexType, textType})
        for (TObject3D* const object : FindGiven(workflow, form, type)) form.Item3DCollection->DeleteItem(object, true);

    const QString name = design.prosthesis ? prosthesisGuideName : guideName, shown = Unused(teeth, name, form);
    // The inner pointer doesn't own the body, which stays with the design or the finished mesh.
    // Both live until HandOver returns. Only the guide itself is shown at first and carries the
    // record of its sources, by which later changes in the plan can be found.
    const auto put = [&](xPolyData& body, const QString& what, int type, const QColor& color, const QString& text) {
        const MeshPtr placed = InPlan(workflow, MeshPtr(MeshPtr(), &body));
        planmesh::Add(form, *placed, what, color, [&](TSurface& object) {
            const bool isGuide = type == TypeOfGuide(design);
            object.SetCADItem(type, PlanNumber(workflow));
            object.SetDisplayText(text);
            object.SetVisible(isGuide);
            if (isGuide) object.Record.Sources = design.plan;
        });
    };
    put(**mesh, name, TypeOfGuide(design), Qt::white, shown);
    // A guide made of a prosthesis isn't accompanied by an undercut, even if the design has one.
    if (xPolyData* const undercut = design.Mesh(GuideWorkflow::Undercut); undercut && !design.prosthesis)
        put(*undercut, "Undercut", undercutType, Qt::white, shown);
    std::vector<xPolyData*> indexes;
    for (const auto& [part, index] : design.meshes)
        if (part.first == GuideWorkflow::Index) indexes.push_back(index.get());
    // The indexes of all sleeves become one object in the plan. Without an index nothing is added,
    // so no empty object appears.
    if (const xPolyDataPtr all = MakePolyData(); !indexes.empty()) {
        xMeshLibrary::MergePolys(indexes, all.get(), false, false);
        put(*all, "Sleeve Index", indexType, xColor::Palette(GuideWorkflow::Index.type).GetQColor(), shown);
    }
    // Each text is an object of its own, labelled with what it says instead of the teeth, and red
    // if engraved, otherwise green. A text that has no mesh is passed over.
    for (const auto& [number, text] : placedtexts::Read(design.texts))
        if (xPolyData* const letters = design.Mesh(GuideWorkflow::Text, number))
            put(*letters, "Text", textType, text.engraved ? Qt::red : Qt::green, text.text);
    // Told once, after the last object is in place, before the view turns to the export.
    form.OnChangeItemCount();
    form.LayoutManager->SetLayoutType(_WIZARD_REPORTS_EXPORT);
}

// Makes the factory for a step's panel. The registry knows workflows only by their base, so the
// cast to the guide's kind is made here, and a wrong one throws.
template <class Panel>
void RegisterPanel(const char* name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new Panel(dynamic_cast<Reconstruction<GuideDesign>&>(workflow), form, parent);
    });
}

}  // namespace

void RegisterGuideDesign() {
    RegisterPanel<UndercutPanel>("GuideUndercut");
    RegisterPanel<BodyPanel>("GuideBody");
    // HandOver is tied to the same table element as the page below, so the end of a guide workflow
    // leads to it.
    WorkflowPanels::RegisterEnd(GuideWorkflow::Table.element, HandOver);
    RegisterPlannerPart("guide", 60, [](TMainForm& form) {
        TWorkflowPage::Add(form,
                           {.layout = _WIZARD_CAD_GUIDE_DESIGN,
                            .tab = TabWidgetTab::GuideDesign,
                            .title = QObject::tr("Surgical Guide"),
                            .icon = "ik_guide",
                            .autosave = false,
                            .unsavable = TMainForm::tr("Please exit Guide Design wizard before saving project."),
                            .cadMode = TMode::CAD_SURGICAL_GUIDE},
                           {GuideWorkflow::Table.element, [&form] { return Begin(form); },
                            [&form](const auto& known) { return Choose(known, form); }});
    });
}
