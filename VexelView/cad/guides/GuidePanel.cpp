/*
 * Finds the scan or prosthesis that a guide rests on and gives the panels of both steps their
 * common base. GuidePanel reads the plan's sleeves, compares the plan with the design, and tells
 * differences in a notice line above the controls. ShowPlan and UpdateSleeves both refill
 * m_sleeves: the first keeps an error for the notice, the second shows it at once and reports
 * failure to its caller. ShowOutdated puts m_problem into words and therefore has to run after
 * either of them.
 */
#include "VexelView/cad/guides/GuidePanel.h"

#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelView/cad/workflows/DesignSources.h"
#include "VexelView/cad/workflows/ImportButton.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"

/// Also one that was scanned twice, which its markers brought to its place.
static bool IsProsthesis(const TSurface& object) {
    return object.GetType() == _PROSTHESIS_OBJECT || !object.Record.Markers.isEmpty();
}

/// A guide or printed model of a set that stacks. Such a set puts them into the plan, beside the scans.
static bool IsPieceOfSet(const TSurface& object) {
    constexpr int pieces[]{204, 205, 206, 207, 208, 216, 217, 218, 219, 225, 226, 234, 238, 239};
    // Both are needed: an object with a negative CadDesign is an ordinary scan here, whatever its
    // type says.
    return object.Record.CadDesign >= 0 && std::ranges::count(pieces, object.Record.CadType) > 0;
}

std::vector<TSurface*> FindGuideScans(const TMainForm& form) {
    std::vector<TSurface*> found;
    for (TSurface* const object : planmesh::All(form))
        if (!object->isTrackedObject() && !IsProsthesis(*object) && !IsPieceOfSet(*object)) found.push_back(object);
    // Pairs sort by their first part, and false comes before true, so "Anatomy" leads. The
    // negative count puts larger meshes first: Anatomy with 50000 triangles gives (false, -50000)
    // and precedes (true, -200000). Equal ones keep their order in the plan.
    const auto weight = [](const TSurface* scan) {
        return std::pair(scan->GetName() != "Anatomy",
                         -static_cast<long>(scan->GetPolyObjectVTK()->Mesh().Triangles().size()));
    };
    std::ranges::stable_sort(found, {}, weight);
    return found;
}

TSurface* FindProsthesis(const TMainForm& form) {
    for (TSurface* const object : planmesh::All(form))
        if (IsProsthesis(*object)) return object;
    return nullptr;
}

TSurface* FindGuideBase(const GuideDesign& design, const TMainForm& form) {
    if (design.prosthesis) return FindProsthesis(form);
    const auto scans = FindGuideScans(form);
    // An empty name fits the first scan, which is the usual one after sorting. A named scan that
    // is gone gives null and isn't replaced by another.
    const auto isIt = [&](const TSurface* scan) {
        return design.scan.isEmpty() || scan->GetDisplayText() == design.scan;
    };
    const auto found = std::ranges::find_if(scans, isIt);
    return found == scans.end() ? nullptr : *found;
}

QStringList FindGuideChanges(const xReconstruction& workflow, const TMainForm& form) {
    const GuideDesign design = dynamic_cast<const Reconstruction<GuideDesign>&>(workflow).Take().front();
    // Before a guide is made there is nothing that could be outdated, so the list is empty.
    return design.Mesh(GuideWorkflow::Guide) ? designsources::Changes(workflow, design.plan, form) : QStringList();
}

GuidePanel::GuidePanel(Reconstruction<GuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_form(form), m_items(new QVBoxLayout(this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    m_notice = page::Text(m_items, "lblOutdated", {});
    m_notice->setWordWrap(true);
    m_import = AddImportButton(m_items, form);
    PlanLink::Of(workflow).isTold = true;
    // The notice and the import button have to exist by now, as ShowOutdated sets both. ShowPlan
    // comes first because it finds m_problem.
    ShowPlan();
    ShowOutdated();
}

bool GuidePanel::IsUpper() const {
    return Design().jaw == xDocument::Maxilla;
}

void GuidePanel::ShowPlan() {
    // A failure isn't shown in a dialog here, since this also runs while the panel is being built.
    // The sleeves are then empty and the reason waits in m_problem.
    auto sleeves = GuideSupports(m_form, IsUpper(), LeftOut());
    m_problem = sleeves ? QString() : QString::fromStdString(sleeves.error().text);
    m_sleeves = sleeves ? std::move(*sleeves) : std::vector<PlannedSleeve>();
    // emplace destroys the previous bodies before it makes the new ones, so the two sets don't
    // exist side by side.
    m_bodies.emplace(*xDocument::GetInstance(), m_sleeves);
    LookAtJaw(Design().jaw);
}

GuidePanel::~GuidePanel() = default;

bool GuidePanel::Change(const QString& what, const std::vector<Act<GuideDesign>>& acts) {
    return Succeeded(m_workflow.Change(what, acts), what);
}

bool GuidePanel::UpdateSleeves() {
    auto sleeves = GuideSupports(m_form, IsUpper(), LeftOut());
    // On failure the earlier sleeves stay, and callers have to stop. On success the notice keeps
    // its old text until ShowOutdated runs.
    if (!Succeeded(sleeves, tr("Surgical Guide"))) return false;
    m_sleeves = std::move(*sleeves);
    m_problem.clear();
    return true;
}

MeshPtr GuidePanel::FindChangedBase() const {
    const GuideDesign design = Design();
    const TSurface* const base = FindGuideBase(design, m_form);
    // Null here means that the base is gone, not that it is unchanged. FindMissingBase tells the
    // two apart.
    if (!base) return nullptr;
    const MeshPtr surface = planmesh::InCad(*base, *m_form.Volume());
    xPolyData* const known = design.Mesh(design.prosthesis ? GuideWorkflow::Prosthesis : Roles::Model);
    constexpr float Same = 0.001f;  // mm, by rounding
    // The order matters: a design without the mesh counts as changed and isn't dereferenced, and
    // the quick comparison of counts comes before that of the points.
    const bool isKnown =
        known && known->GetNumberOfPolys() == surface->GetNumberOfPolys() && HaveSamePoints(*known, *surface, Same);
    return isKnown ? nullptr : surface;
}

QString GuidePanel::FindMissingBase() const {
    const GuideDesign design = Design();
    if (FindGuideBase(design, m_form)) return {};
    return design.prosthesis ? tr("The prosthesis isn't in the plan any more. Begin a new guide.")
           : design.scan.isEmpty()
               ? tr("The scan isn't in the plan any more. Import one first.")
               : tr("The scan %1 isn't in the plan any more. Choose another one for the undercut.").arg(design.scan);
}

void GuidePanel::ShowOutdated() {
    const QStringList changes = FindGuideChanges(m_workflow, m_form);
    // Either of these can be empty. Empty ones are removed below, so the notice has no blank lines
    // and hides when nothing is left.
    QStringList notes{m_problem, FindMissingBase()};
    if (!changes.isEmpty())
        notes << tr("The guide is outdated. Changed since it was created: %1").arg(changes.join(", "));
    notes.removeAll(QString());
    for (const Role& role : {Roles::Model, GuideWorkflow::Undercut})
        if (xMeshLabel* const jaw = Find(role)) jaw->SetColor(xColor(0.93f, 0.83f, 0.62f), false);
    m_notice->setVisible(!notes.isEmpty());
    m_notice->setText(notes.join('\n'));
    // Importing helps only where the usual scan is missing. A scan chosen by name has to be
    // replaced in the undercut step, and a missing prosthesis calls for a new guide.
    m_import->setVisible(!FindMissingBase().isEmpty() && Design().scan.isEmpty() && !Design().prosthesis);
    // Red marks a guide that no longer fits the plan, and the palette's colour returns once there
    // are no changes.
    if (xMeshLabel* const guide = Find(GuideWorkflow::Guide))
        guide->SetColor(changes.isEmpty() ? xColor::Palette(TCADObjectType::Guide) : xColor(0.8f, 0.2f, 0.2f), false);
}

void GuidePanel::AddControls(QObject& params) {
    // The widget holds a pointer to params, so whoever owns them has to delete the widget first.
    // The order of the calls is the order in the layout and in m_controls.
    m_items->addWidget(m_controls.emplace_back(new TActiveToolWidget(&params, this)));
}
