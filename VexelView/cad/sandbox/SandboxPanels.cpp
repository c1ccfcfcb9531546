/*
 * Tells WorkflowPanels how to make the panels of the sandbox's steps, and holds those that need
 * more than ObjectToolPanel offers by itself. The ones for booleans, volumes and texts override
 * Start: the base begins the tool for the object, then FindStepTool gets hold of it for further
 * setup, and nothing is set up when it returns null. The panels for bars and slots stand on their
 * own; the first runs a single tool, the second changes the design of its workflow. When the
 * sandbox ends, planobjects::Give carries the results into the plan.
 */
#include "VexelView/cad/sandbox/SandboxPanels.h"

#include <QListWidget>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/gui/edit/TModelEditPanel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/sandbox/SandboxWorkflow.h"
#include "VexelCAD/reconstructions/sandbox/SplittingWorkflow.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/registration/xMeshAlignmentWidget.h"
#include "VexelCAD/tools/repair/xMeshBooleanWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelCAD/tools/voxels/xVolumeBarConstructionWidget.h"
#include "VexelCAD/tools/voxels/xVolumeEditWidget.h"
#include "VexelView/cad/sandbox/ConnectorsPanel.h"
#include "VexelView/cad/sandbox/HubPanel.h"
#include "VexelView/cad/sandbox/MergePanels.h"
#include "VexelView/cad/sandbox/ObjectToolPanel.h"
#include "VexelView/cad/sandbox/PlanObjects.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

/// With what cuts and offsets take off as objects of their own.
QWidget* MakeSandboxEditPanel(xVisualObject& object, QWidget* parent) {
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(new TFreeformToolsPalette(new TActiveToolWidget(nullptr), panel));
    // Find without a predicate returns just what IsMesh accepts, so the casts hold; with another
    // predicate they might not. Being a function, it collects the objects anew at each call.
    const auto others = [] {
        std::vector<xMeshLabel*> all;
        for (xVisualObject* const one : sandboxobjects::Find()) all.push_back(static_cast<xMeshLabel*>(one));
        return all;
    };
    column->addWidget(
        new TModelEditPanel(
            &object, {.keepParts = true, .closeHole = false, .modelFromScan = {}, .mergeCandidates = others}, panel),
        1);
    return panel;
}

/// What the user has chosen stays when he goes on with another object.
class BooleanPanel : public ObjectToolPanel {
public:
    explicit BooleanPanel(QWidget* parent)
        : ObjectToolPanel({.kind = xMeshBooleanWidget::Kind,
                           .label = QObject::tr("Object A:"),
                           .suits = Suits,
                           .namesObjects = true},
                          parent) {}

private:
    static bool Suits(const xVisualObject& object) {
        return sandboxobjects::IsMesh(object) && xMeshBooleanWidget::IsFor(object);
    }
    void Start(const xVisualObject& object) override {
        // The choice is copied before the base starts the tool again. Afterwards the old tool may
        // be gone, so before is then merely tested for null and no longer followed.
        const auto* const before = FindStepTool<xMeshBooleanWidget>();
        auto choice = before ? before->GetChoice() : xMeshBooleanWidget::Choice();
        // An object can't be both operands, so the two change places: with 4 as own and 7 as
        // other, opening 7 makes 4 the other. m_own must still hold the previous object here,
        // hence it is set after this line.
        if (choice.other == object.GetId()) choice.other = m_own;
        m_own = object.GetId();
        ObjectToolPanel::Start(object);
        auto* const tool = FindStepTool<xMeshBooleanWidget>();
        if (!tool) return;
        static_cast<xMeshBooleanParams*>(tool->GetParams().front().mParams)->Roundness.Label =
            QObject::tr("Intersection Roundness");
        // The label was changed directly in the tool's parameters, so whoever shows them has to be
        // told.
        xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, TToolLayer::Default);
        if (before) tool->SetChoice(choice);
        // Opening another object begins the tool anew, so this goes through dispatch and isn't
        // done right inside the callback of the tool that is to be replaced.
        tool->OwnChosen = [this](int id) { dispatch([this, id] { Open(id); }); };
    }
    int m_own = -1;
};

/// Edits closed bodies as volumes, as fine as the user has asked for.
class VolumePanel : public ObjectToolPanel {
public:
    // With nothing chosen, each closed body suits and first is -1. With 5 and 9 chosen, these two
    // suit as long as they are closed, and 5 comes first. The lambda keeps its own copy of the
    // list, because the caller's may be gone when objects are checked later.
    VolumePanel(const std::vector<int>& chosen, QWidget* parent)
        : ObjectToolPanel({.kind = xVolumeEditWidget::Kind,
                           .label = QObject::tr("Select closed (without holes) STL file to edit"),
                           .suits =
                               [chosen](const xVisualObject& object) {
                                   return (chosen.empty() || std::ranges::count(chosen, object.GetId())) &&
                                          sandboxobjects::IsClosedBody(object);
                               },
                           .first = chosen.empty() ? -1 : chosen.front(),
                           .nothing = sandboxobjects::NothingClosed()},
                          parent) {}

private:
    void Start(const xVisualObject& object) override {
        ObjectToolPanel::Start(object);
        // Read at each start, so a resolution set in the meantime counts from the next object on.
        if (auto* const tool = FindStepTool<xVolumeEditWidget>()) tool->SetResolution(sandboxobjects::GetResolution());
    }
};

/// Each text begins the tool again.
class TextPanel : public ObjectToolPanel {
public:
    explicit TextPanel(QWidget* parent)
        : ObjectToolPanel({.kind = xVolumeAddTextWidget::Kind, .isOnce = true}, parent) {}

private:
    void Start(const xVisualObject& object) override {
        ObjectToolPanel::Start(object);
        if (auto* const tool = FindStepTool<xVolumeAddTextWidget>()) tool->OfferObject();
    }
};

/// Bars are laid over all that is shown.
class BarPanel : public QWidget, public AsksBeforeNext, public qv::enable_dispatch_t {
public:
    explicit BarPanel(QWidget* parent) : QWidget(parent) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        column->addWidget(new TActiveToolWidget(this));
        column->addStretch();
        dispatch([] { xDocument::GetInputMode()->SetTool(xVolumeBarConstructionWidget::Kind); });
    }
    ~BarPanel() override {
        // Without this the bar tool would stay active after its panel is gone. The input mode
        // itself may be null by then.
        if (const auto& input = xDocument::GetInputMode()) input->ResetTool(TToolLayer::Default);
    }
    bool MayGoOn() override {
        // Find needs IsBar here, since by default it asks for mesh surfaces of nearly any type.
        // Hidden bars count, too. The comma first shows the error and then yields false, which
        // keeps the user at this step.
        return !sandboxobjects::Find(IsBar).empty() ||
               (xError::ShowError(tr("Bar has to be constructed first."), tr("Custom Bar")), false);
    }

private:
    static bool IsBar(const xVisualObject& object) {
        constexpr TCADObjectType VolumeBar{166};
        return object.GetType() == VolumeBar;
    }
};

/// The step "Subtract Slots".
class SubtractSlotsPanel : public QWidget, public qv::enable_dispatch_t {
public:
    // The workflow is held by reference and must outlive the panel. Follow has to come last,
    // because it uses the list and all three buttons.
    SubtractSlotsPanel(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent)
        : QWidget(parent), m_workflow(workflow) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        column->addWidget(m_list = Named(new QListWidget, "lstItemList"));
        connect(m_list, &QListWidget::currentItemChanged, this, [this] { ShowSlots(); });
        const auto button = [&](const char* name, const QString& text, const std::function<void()>& press) {
            QToolButton* const made = page::Button(column, name, text);
            // press is captured by value, since the functions handed to button are temporaries
            // that don't outlive the constructor.
            connect(made, &QToolButton::clicked, this, [this, press] { dispatch(press); });
            return made;
        };
        m_one = button("btnSubtractSelectedSlot", tr("Subtract Selected Slot"), [this] {
            if (const QListWidgetItem* const chosen = m_list->currentItem())
                Apply(tr("Subtract Selected Slot"), SplittingWorkflow::Subtract({chosen->data(Qt::UserRole).toInt()}));
        });
        m_all = button("btnSubtractAllSlots", tr("Subtract All Slots"), [this] {
            Apply(tr("Subtract All Slots"), SplittingWorkflow::Subtract(SplittingWorkflow::Left(Design())));
        });
        m_reject = button("btnRejectAllSubtractions", tr("Reject All Subtractions"),
                          [this] { Apply(tr("Reject All Subtractions"), SplittingWorkflow::RejectAll); });
        page::Text(column, "lblHelp", tr("Slot is subtracted from visible objects only."))->setWordWrap(true);
        column->addStretch();
        Follow();
    }

private:
    // A copy, which has to be taken again after each change of the workflow.
    ModelBuilderDesign Design() const { return m_workflow.Take().front(); }
    void Apply(const QString& what, const Act<ModelBuilderDesign>& act) {
        Succeeded(m_workflow.Change(what, {act}), what);
        // Done whether or not the change succeeded, as the list is built from what the design
        // holds now and not from what was asked for.
        Follow();
    }
    void Follow() {
        // With slots 1, 2 and 3, of which 1 is subtracted, left holds 2 and 3: row 1 is disabled,
        // the row of 2 becomes current, and rejecting is possible because 2 is less than 3.
        const ModelBuilderDesign design = Design();
        const std::vector<int> left = SplittingWorkflow::Left(design);
        m_list->clear();
        for (const auto& [number, line] : design.gingivaSlots) {
            auto* const item = new QListWidgetItem(tr("Slot %1").arg(number), m_list);
            // Must be set before the row becomes current: setCurrentItem calls ShowSlots through
            // the signal, and that reads the number.
            item->setData(Qt::UserRole, number);
            if (!std::ranges::count(left, number))
                item->setFlags(Qt::NoItemFlags);
            else if (!m_list->currentItem())
                m_list->setCurrentItem(item);
        }
        m_one->setEnabled(!left.empty());
        m_all->setEnabled(!left.empty());
        m_reject->setEnabled(left.size() < design.gingivaSlots.size());
        // The signal isn't enough: when all slots are subtracted, no row becomes current, and the
        // last slot could stay visible.
        ShowSlots();
    }
    /// Those that are left, the chosen one in the colour of gum.
    void ShowSlots() const {
        constexpr TCADObjectType Chosen{15}, Other{56};
        for (int row = 0; row < m_list->count(); ++row) {
            const QListWidgetItem* const item = m_list->item(row);
            xMeshLabel* const slot = m_workflow.Find({SplittingWorkflow::Drawn, item->data(Qt::UserRole).toInt()});
            if (!slot) continue;
            // Follow takes the flags from the rows of subtracted slots, so these are the ones that
            // get hidden.
            slot->SetVisibility(item->flags() != Qt::NoItemFlags, false);
            slot->SetColor(xColor::Palette(item == m_list->currentItem() ? Chosen : Other), false);
        }
        xDocument::GetDocumentState()->SceneRepaint();
    }

    Reconstruction<ModelBuilderDesign>& m_workflow;
    QListWidget* m_list;
    QToolButton *m_one, *m_all, *m_reject;
};

// tool is captured by value, because the registered function runs after this one has returned, and
// makes a new panel each time.
void RegisterObjectTool(const char* name, const ObjectToolPanel::Tool& tool) {
    WorkflowPanels::Register(name, [tool](xReconstruction&, TMainForm&, QWidget* parent) -> QWidget* {
        return new ObjectToolPanel(tool, parent);
    });
}

/// What there is to say where nothing is left to do.
void RegisterText(const char* name, const QString& text) {
    WorkflowPanels::Register(name, [text](xReconstruction&, TMainForm&, QWidget* parent) -> QWidget* {
        auto* const panel = new QWidget(parent);
        auto* const column = new QVBoxLayout(panel);
        column->setContentsMargins(0, 0, 0, 0);
        page::Text(column, "lblText", text)->setWordWrap(true);
        column->addStretch();
        return panel;
    });
}

}  // namespace

void RegisterSandboxPanels() {
    RegisterMeshTool<xConnectorsWidget>();
    WorkflowPanels::Register("Sandbox", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new HubPanel(workflow, form, parent);
    });
    WorkflowPanels::RegisterEnd(SandboxWorkflow::Table.element, [](xReconstruction&, TMainForm& form) {
        // Give returns 0 when just the visibility of objects was carried over, so that brings no
        // message.
        if (const int given = planobjects::Give(form))
            form.ShowInfo(QObject::tr("%n object(s) went into the plan.", nullptr, given));
    });
    WorkflowPanels::Register("SandboxBoolean", [](xReconstruction&, TMainForm&, QWidget* parent) -> QWidget* {
        return new BooleanPanel(parent);
    });
    RegisterObjectTool("SandboxAlignment", {.kind = xMeshAlignmentWidget::Kind});
    WorkflowPanels::Register(
        "SandboxText", [](xReconstruction&, TMainForm&, QWidget* parent) -> QWidget* { return new TextPanel(parent); });
    WorkflowPanels::Register("SandboxVolumes", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        // chosen is copied out of a temporary design. The cast to a reference throws std::bad_cast
        // if the panel is ever made for a workflow with another design.
        const auto chosen = dynamic_cast<Reconstruction<SandboxDesign>&>(workflow).Take().front().chosen;
        return new VolumePanel(chosen, parent);
    });
    RegisterObjectTool("SandboxEdit", {.panel = MakeSandboxEditPanel});
    using Panel = QWidget*;
    WorkflowPanels::Register("SandboxPrimitives", [](xReconstruction&, TMainForm& form, QWidget* parent) -> Panel {
        return MakePrimitivesPanel(form, parent);
    });
    WorkflowPanels::Register("SandboxMergeTeeth", [](xReconstruction&, TMainForm&, QWidget* parent) -> Panel {
        return MakeMergeTeethPanel(parent);
    });
    WorkflowPanels::Register("SandboxContouring", [](xReconstruction&, TMainForm&, QWidget* parent) -> Panel {
        return MakeContouringPanel(parent);
    });
    WorkflowPanels::Register(
        "SandboxBar", [](xReconstruction&, TMainForm&, QWidget* parent) -> Panel { return new BarPanel(parent); });
    WorkflowPanels::Register("SandboxCrownRootMerge", [](xReconstruction&, TMainForm&, QWidget* parent) -> Panel {
        return MakeCrownRootPanel(parent);
    });
    RegisterBlockoutPanel<SandboxBlockoutDesign>("SandboxBlockout");
    WorkflowPanels::Register("Connectors", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> Panel {
        return new SandboxConnectorsPanel(dynamic_cast<Reconstruction<ConnectorsDesign>&>(workflow), parent);
    });
    // The same editor as in SandboxEdit, limited to type 109, which is also one of
    // sandboxobjects::SingleTeeth.
    RegisterObjectTool("SandboxMergedTeeth", {.panel = MakeSandboxEditPanel, .suits = [](const xVisualObject& object) {
                                                  constexpr TCADObjectType MergedTooth{109};
                                                  return object.GetType() == MergedTooth;
                                              }});
    // Translated here, at registration, and not when the panel opens as in the classes above, so a
    // translator installed later doesn't change this text.
    RegisterText("MergedConnectors", QObject::tr("Each object has its half of the connectors now."));
    WorkflowPanels::Register("SubtractSlots", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> Panel {
        return new SubtractSlotsPanel(dynamic_cast<Reconstruction<ModelBuilderDesign>&>(workflow), parent);
    });
}
