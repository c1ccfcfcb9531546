/*
 * Holds the panels in which the user picks the surfaces for a bone graft, grid, guide or volume
 * and has the part made. GridObjectsPanel merges up to two objects into the model and opens the
 * undercut controls for it below. GraftPanel sets one object as the base, starts the graft tool on
 * it and passes the tool's orders to the workflow. In both, the design is the truth and the lists
 * are filled from it. Work that needs the finished panel is dispatched from the constructors. The
 * registration at the end ties the panels to their step names.
 */
#include "VexelView/cad/grafts/GraftPanels.h"
#include "VexelView/cad/grafts/CtBodyPanel.h"

#include <QComboBox>
#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/grafts/GraftWorkflow.h"
#include "VexelCAD/tools/bones/xBoneGraftWidget.h"
#include "VexelView/cad/sandbox/PlanObjects.h"
#include "VexelView/cad/sandbox/SandboxObjects.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"
#include "VexelView/cad/workflows/ImportButton.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"

using namespace GraftWorkflow;

namespace {

// Lets through every mesh that isn't of the type Nerve, so not bones alone.
bool IsBone(const xVisualObject& object) {
    constexpr TCADObjectType Nerve{98};
    return sandboxobjects::IsMesh(object) && object.GetType() != Nerve;
}

/// What a grid lies on, over the controls for its undercuts.
class GridObjectsPanel : public QWidget, public AsksBeforeNext, public qv::enable_dispatch_t {
public:
    GridObjectsPanel(Reconstruction<GraftDesign>& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent), m_workflow(workflow), m_form(form), m_column(new QVBoxLayout(this)) {
        m_column->setContentsMargins(0, 0, 0, 0);
        for (QComboBox*& list : m_lists) {
            const bool isFirst = &list == m_lists.data();
            page::Text(m_column, isFirst ? "lblFirst" : "lblSecond",
                       isFirst ? tr("First Object") : tr("Second Object"));
            m_column->addWidget(list = Named(new QComboBox, isFirst ? "cmbFirst" : "cmbSecond"));
            list->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
            // activated comes from the user's choice alone. Fill can therefore set the rows
            // without starting a merge for each.
            connect(list, qOverload<int>(&QComboBox::activated), this, [this] { dispatch([this] { Merge(); }); });
        }
        m_nothing = page::Text(m_column, "lblNothing", tr("There is no surface to work on. Import one first."));
        m_nothing->setWordWrap(true);
        m_import = AddImportButton(m_column, form);
        // The plan's objects are brought in before the lists are filled, and just when the
        // document has nothing suitable.
        dispatch([this] {
            if (sandboxobjects::Find(IsBone).empty()) planobjects::Import(m_form, *xDocument::GetInstance());
            Fill();
        });
    }
    bool MayGoOn() override {
        // Null without undercut controls, or when they have no say in going on; then nothing holds
        // the user back.
        auto* const undercuts = dynamic_cast<AsksBeforeNext*>(m_undercuts);
        return !undercuts || undercuts->MayGoOn();
    }

private:
    // Runs once per panel and relies on the lists being empty.
    void Fill() {
        constexpr int None = -1;
        constexpr TCADObjectType Graft{87};
        const auto objects = sandboxobjects::Find(IsBone);
        const GraftDesign design = m_workflow.Take().front();
        // Just the second object may be left out. This shifts its rows by one against the first
        // list, which is why rows are looked up by id below.
        m_lists[1]->addItem(tr("None"), None);
        for (const xVisualObject* const object : objects)
            for (QComboBox* const list : m_lists) list->addItem(object->GetDisplayText(), object->GetId());
        m_nothing->setVisible(objects.empty());
        m_import->setVisible(objects.empty());
        // Coming back to a finished merge shows what was merged and doesn't repeat it, so work on
        // the undercuts isn't started over. An object that has been deleted since isn't found, and
        // its list shows no choice.
        if (design.Mesh(Roles::Model)) {
            for (std::size_t i = 0; i < std::min(design.merged.size(), m_lists.size()); ++i)
                m_lists[i]->setCurrentIndex(m_lists[i]->findData(design.merged[i]));
            return ShowUndercuts();
        }
        // Usually a grid holds a graft on its bone.
        const auto isGraft = [](const xVisualObject* object) {
            return object->GetType() == Graft || object->GetDisplayText().startsWith(tr("Bone Graft"));
        };
        const auto graft = std::ranges::find_if(objects, isGraft), bone = std::ranges::find_if_not(objects, isGraft);
        if (bone != objects.end()) m_lists[0]->setCurrentIndex(m_lists[0]->findData((*bone)->GetId()));
        // The graft goes second if there is a bone for the first place. With grafts alone, the
        // first list stays on its first row and the second on "None".
        if (graft != objects.end() && bone != objects.end())
            m_lists[1]->setCurrentIndex(m_lists[1]->findData((*graft)->GetId()));
        Merge();
    }
    void Merge() {
        std::vector<const xMeshLabel*> chosen;
        for (const QComboBox* const list : m_lists)
            if (const xMeshLabel* const object =
                    xDocument::GetInstance()->GetMeshLabelById(list->currentData().toInt());
                object && !std::ranges::count(chosen, object))
                chosen.push_back(object);
        // The controls belong to the model before this merge, so they go first. The pointer is
        // null before the deletion starts.
        delete std::exchange(m_undercuts, nullptr);
        if (chosen.empty()) return;
        if (Succeeded(m_workflow.Change(tr("Merge Objects"), {GraftWorkflow::Merge(chosen)}), tr("Merge Objects")))
            xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
        // Also after a failed merge: if an earlier model is still there, its controls come back.
        ShowUndercuts();
    }
    // Expects m_undercuts to be null, since it puts a new widget into the column. Merge clears it,
    // and Fill comes here before there is any.
    void ShowUndercuts() {
        if (m_workflow.Find({Roles::Model, 0}))
            m_column->addWidget(m_undercuts = WorkflowPanels::Open("GridBlockout", m_workflow, m_form, this), 1);
    }

    Reconstruction<GraftDesign>& m_workflow;
    TMainForm& m_form;
    QVBoxLayout* m_column;
    std::array<QComboBox*, 2> m_lists;
    QLabel* m_nothing;
    QToolButton* m_import;
    QWidget* m_undercuts = nullptr;
};

/// Chooses the bone, on which the tool then works.
class GraftPanel : public QWidget, public qv::enable_dispatch_t, private IxObjectsChangeEvent {
public:
    GraftPanel(Reconstruction<GraftDesign>& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent),
          m_workflow(workflow),
          m_name(workflow.GetElementName() == Table.element          ? Name::Graft
                 : workflow.GetElementName() == GridTable().element  ? Name::Grid
                 : workflow.GetElementName() == GuideTable().element ? Name::Guide
                                                                     : Name::Volume) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        page::Text(column, "lblObject", tr("Object"));
        column->addWidget(m_objects = Named(new QComboBox, "cmbObject"));
        m_objects->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        m_nothing = page::Text(column, "lblNothing", tr("There is no surface to work on. Import one first."));
        m_nothing->setWordWrap(true);
        m_import = AddImportButton(column, form);
        auto* const controls = new TActiveToolWidget(this);
        controls->SetEnabledFor({xBoneGraftWidget::Kind});
        column->addWidget(controls);
        column->addStretch();
        connect(m_objects, qOverload<int>(&QComboBox::activated), this,
                [this](int row) { dispatch([this, id = m_objects->itemData(row).toInt()] { Choose(id); }); });
        xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
        // The tool must find the panel on the screen.
        dispatch([this, &form] {
            if (m_name == Name::Graft && FindBases().empty()) planobjects::Import(form, *xDocument::GetInstance());
            m_workflow.WizardShow();
            if (m_name == Name::Guide) ShowSlots();
            Fill();
            // Fill has to come first, because its current row becomes the base when the design has
            // none. An existing base is kept, and the tool just starts on it.
            m_workflow.Find({Base, 0}) ? Start() : Choose(m_objects->currentData().toInt());
        });
    }
    ~GraftPanel() override {
        // The document may be gone before the panel, and its state with it.
        if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
        EndStepTool<xBoneGraftWidget>();
    }

private:
    using Name = xBoneGraftWidget::Name;

    /// With the bones that were segmented in the CT, though a design has them.
    static std::vector<xVisualObject*> FindBases() {
        constexpr TCADObjectType Segmented{45};
        std::vector<xVisualObject*> bases = sandboxobjects::Find(IsBone);
        for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
            if (object->GetType() == Segmented && IsBone(*object) && !std::ranges::count(bases, object.get()))
                bases.push_back(object.get());
        return bases;
    }

    /// The guide has to reach around the slots that the workflow has placed, which this one works for.
    void ShowSlots() const {
        constexpr TCADObjectType Slot{175};
        constexpr double Faint = 0.6;
        xDocument& document = *xDocument::GetInstance();
        for (const auto& known : document.GetReconstructions()) {
            const auto* const host = dynamic_cast<const xReconstruction*>(known.get());
            // Just the workflow that has this one as its current part is of interest; this one
            // itself and all others are passed over.
            if (!host || host == &m_workflow || &host->GetCurrent() != &m_workflow) continue;
            for (const auto& object : document.GetVisualObjects())
                if (object->GetType() == Slot && host->ContainsObject(object->GetId())) {
                    object->SetVisibility(true, false);
                    object->SetOpacity(Faint, false);
                }
        }
    }

    void Fill() {
        const GraftDesign design = m_workflow.Take().front();
        // A given base has no id of an object, just a mesh. The list then holds nothing but its
        // name, added below, and is locked.
        const bool isGiven = design.base < 0 && design.Mesh(Base);  // by the workflow that it is made for
        const auto objects = isGiven ? std::vector<xVisualObject*>() : FindBases();
        m_objects->clear();
        for (const xVisualObject* const object : objects) m_objects->addItem(object->GetDisplayText(), object->GetId());
        // With base 7 no longer in the document, findData gives -1, and an entry with the stored
        // name and the id 7 keeps the choice visible. A given base gets its only entry the same
        // way.
        if (design.Mesh(Base) && m_objects->findData(design.base) < 0)
            m_objects->addItem(design.baseName, design.base);  // it was deleted meanwhile
        if (design.Mesh(Base)) m_objects->setCurrentIndex(m_objects->findData(design.base));
        // Once there is a graft, its base can't be exchanged. Deleting the graft opens the list
        // again, since Delete calls Fill.
        m_objects->setEnabled(!isGiven && !design.Mesh(Graft));
        m_objects->setVisible(m_objects->count() > 0);
        m_nothing->setVisible(m_objects->count() == 0);
        m_import->setVisible(m_objects->count() == 0);
    }

    void Choose(int id) {
        const xMeshLabel* const object = xDocument::GetInstance()->GetMeshLabelById(id);
        if (!object) return;
        // The tool works on the old base object, which the change replaces.
        EndStepTool<xBoneGraftWidget>();
        if (Succeeded(m_workflow.Change(tr("Object"), {SetBase(*object)}))) {
            xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
            Start();
        }
        // Also after a failure, so that the list goes back to the base that the design really has.
        Fill();
    }

    // Needs the base in the workflow, as the tool is started on its object. Without a tool nothing
    // is connected.
    void Start() {
        auto* const tool = StartStepTool<xBoneGraftWidget>(m_workflow.Find({Base, 0}));
        if (!tool) return;
        const Role& role = m_name == Name::Graft   ? Graft
                           : m_name == Name::Grid  ? Grid
                           : m_name == Name::Guide ? Guide
                                                   : Volume;
        const QString name = tr(role.name);
        // The role and the name are copied, since the callback is called long after Start has
        // returned.
        tool->Create = [this, role, name](const xBoneGraftWidget::Order& order) {
            // Shape and marks are stored as a step of their own, and the part is made from the
            // design after that. If storing fails, nothing is made.
            const bool made = Succeeded(m_workflow.Change(tr("Region"), {Mark(order.shape, order.marks)}), name) &&
                              Succeeded(m_workflow.Change(name, {Make(role, order.areas, order.holes)}), name);
            Fill();
            return made;
        };
        tool->Marked = [this](const GraftMarks& marks) {
            // Takes the shape from the present design, so that just the marks change.
            Succeeded(m_workflow.Change(tr("Area selection"), {Mark(m_workflow.Take().front(), marks)}));
        };
        tool->Delete = [this, name] {
            const bool gone = Succeeded(m_workflow.Change(tr("Delete %1").arg(name), {Remove}), name);
            Fill();
            return gone;
        };
        const GraftDesign design = m_workflow.Take().front();
        // Comes last, when the callbacks are in place. The tool gets the state of the design as it
        // is now, whether new or reopened.
        tool->Begin(design, design.ProtectBottom, design.Mesh(Graft), m_name);
    }

    void OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) override {
        // Many changes in a row lead to one Fill: the first dispatches it, and the others find
        // m_waiting set.
        if (std::exchange(m_waiting, true)) return;
        dispatch([this] {
            // Reset before Fill, so that a change during it is not missed. The document may have
            // been closed since the event.
            m_waiting = false;
            if (xDocument::GetInstance()) Fill();
        });
    }

    Reconstruction<GraftDesign>& m_workflow;
    const Name m_name;
    QComboBox* m_objects;
    QLabel* m_nothing;
    QToolButton* m_import;
    bool m_waiting = false;
};

}  // namespace

void RegisterGraftPanels() {
    RegisterBoneTools();
    RegisterBonePanels();
    RegisterToothPanels();
    WorkflowPanels::Register("BoneGraft", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new GraftPanel(dynamic_cast<Reconstruction<GraftDesign>&>(workflow), form, parent);
    });
    WorkflowPanels::Register(
        "GridObjects", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
            return new GridObjectsPanel(dynamic_cast<Reconstruction<GraftDesign>&>(workflow), form, parent);
        });
    // ShowUndercuts opens this panel by the same name, so the two have to match.
    RegisterBlockoutPanel<GraftDesign>("GridBlockout");
    RegisterToolPage("GraftModeling", {.object =
                                           [](const xReconstruction& workflow, int jaw) {
                                               return workflow.Find({Graft, 0}, jaw);
                                           },
                                       .panel = MakeCtBodyPanel});
    // Just grafts and grids get an end here that puts the result into the plan. Each is bound to
    // its table's element, the name that GraftPanel compares as well.
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Graft, QObject::tr("Bone Graft")}},
               QObject::tr("The bone graft is in the plan. Its file is written on the export page."));
    });
    WorkflowPanels::RegisterEnd(GridTable().element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Grid, QObject::tr("Bone Grid")}},
               QObject::tr("The bone grid is in the plan. Its file is written on the export page."));
    });
}
