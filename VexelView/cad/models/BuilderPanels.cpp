#include "VexelView/cad/models/BuilderPanels.h"

#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/library/dies/xStumpFixation.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/models/xGingivaSlotsWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/libraries/AnalogCatalogue.h"
#include "VexelView/cad/models/StumpSlotsPanel.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/CadModule.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/dispatch/dispatch.h"
#include "foundation/widgets/Succeeded.h"

using ModelBuilder = Reconstruction<ModelBuilderDesign>;

class ModelAnalogsParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, AnalogOffset, tr("Analog Offset"), "mm", 0.05f, 0, 1, 0.01f, 1)
    PARAM_SWITCH(DetachableGingiva, tr("Detachable Gingiva"), false, 2)
    PARAM_NUMBER(float, DetachableGingivaOffset, tr("Detachable Gingiva Offset"), "mm", 0, 0, 1, 0.01f, 3)
};

class SupportPinsParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, PinLedgeLength, tr("Pin Ledge Length"), "mm", 6, 4, 12, 0.5f, 1)
    PARAM_BUTTON(Add, tr("Add Support Pins"), 2)
    PARAM_BUTTON(Delete, tr("Delete Support Pins"), 3)
};

/// Of all dies of the design.
class StumpDiesParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, StumpDieOffset, tr("Detachable Die Offset"), "mm", 0, 0, 1, 0.01f, 1)
    PARAM_BUTTON(SetStumpDiesDirectionFromView, tr("Set Detachable Die Direction From View"), 2)
    PARAM_BUTTON(ResetStumpDiesDirection, tr("Reset Detachable Die Direction"), 3)
    PARAM_SWITCH(WithConcavity, tr("With Concavity"), false, 4)
    PARAM_NUMBER(float, MarginExtrusion, tr("Margin Extrusion"), "mm", 0.3f, 0, 2.5f, 0.1f, 5)
    PARAM_NUMBER(float, DitchWidth, tr("Ditch Width"), "mm", 0.7f, 0, 2.5f, 0.1f, 6)
    PARAM_NUMBER(float, DitchDeepness, tr("Ditch Deepness"), "mm", 0.35f, 0, 2.5f, 0.1f, 7)
    PARAM_NUMBER(float, ShaftTaper, tr("Shaft Taper"), "°", 7, 0, 30, 1, 8)
    PARAM_NUMBER(float, TaperHeight, tr("Taper Height"), "mm", 2, 0, 4, 0.1f, 9)
    PARAM_NUMBER(float, ReductionHeight, tr("Reduction Height"), "mm", 0, 0, 10, 0.1f, 10)
    PARAM_NUMBER(float, ReductionAngle, tr("Reduction Angle"), "°", 15, 5, 50, 1, 11)
    PARAM_NUMBER(float, ReductionOffset, tr("Reduction Offset"), "mm", 0, 0, 3, 0.1f, 12)
    PARAM_SWITCH(WithDiePin, tr("With Die Pin"), false, 13)
    PARAM_NUMBER(float, PinHeight, tr("Pin Height"), "mm", 1, 0, 10, 0.1f, 14)
    PARAM_NUMBER(float, SittingWidth, tr("Sitting Width"), "mm", 1, 0, 5, 0.1f, 15)
    PARAM_SWITCH(WithCuttingCone, tr("Show Cutting Cone"), false, 16)
    PARAM_NUMBER(float, ConeHorizontalOffset, tr("Base Horizontal Offset"), "mm", 0, 0, 2.5f, 0.1f, 17)
    PARAM_NUMBER(float, ConeVerticalOffset, tr("Base Vertical Offset"), "mm", 0, 0, 2.5f, 0.1f, 18)
    PARAM_NUMBER(float, ConeAngle, tr("Apex Angle"), "°", 0, 0, 60, 1, 19)
    PARAM_NUMBER(float, ConeExtrusion, tr("Extrusion"), "mm", 0, 0, 5, 0.1f, 20)
    PARAM_SWITCH(StampOut, tr("Stamp-out"), false, 21)
    PARAM_NUMBER(float, StampOutOffset, tr("Stamp-out Offset"), "mm", 0.1f, 0, 1, 0.01f, 22)
    PARAM_SWITCH(WithFixation, tr("With Die Fixation"), false, 27)
    PARAM_COMBOBOX(FixationShape, tr("Fixation Shape"), {}, {}, 0, 28)
    PARAM_NUMBER(float, FixationHeight, tr("Fixation Height"), "mm", 2, 0, 20, 0.01f, 29)
    PARAM_NUMBER(float, FixationOffset, tr("Fixation Offset"), "mm", 0, -0.25f, 0.25f, 0.001f, 30)

public:
    void ShowWhatCounts() {
        const bool concave = WithConcavity.Value, pin = WithDiePin.Value, cone = WithCuttingCone.Value;
        SetMarginExtrusionVisible(concave);
        SetDitchWidthVisible(concave);
        SetDitchDeepnessVisible(concave);
        SetShaftTaperVisible(concave);
        SetTaperHeightVisible(concave);
        SetReductionHeightVisible(!concave);
        SetReductionAngleVisible(!concave);
        SetReductionOffsetVisible(!concave);
        SetWithConcavityEnable(!cone);
        SetWithDiePinEnable(!WithFixation.Value && !cone);
        SetWithFixationEnable(!cone);
        SetPinHeightVisible(pin && !WithFixation.Value);
        SetSittingWidthVisible(pin && !WithFixation.Value);
        SetConeHorizontalOffsetVisible(cone);
        SetConeVerticalOffsetVisible(cone);
        SetConeAngleVisible(cone);
        SetConeExtrusionVisible(cone);
        SetFixationShapeVisible(WithFixation.Value);
        SetFixationHeightVisible(WithFixation.Value);
        SetFixationOffsetVisible(WithFixation.Value);
    }
};

namespace {

using Acts = std::vector<Act<ModelBuilderDesign>>;

/// Elements that follow the values of the design; each change is a step of undo, with all that hangs on it.
template <class Params>
class ValuesPanel : public QWidget, public qv::enable_dispatch_t {
public:
    ValuesPanel(ModelBuilder& workflow, QWidget* parent, Acts then)
        : QWidget(parent), m_workflow(workflow), m_start(workflow.Take().front()), m_then(std::move(then)) {
        m_column = new QVBoxLayout(this);
        m_column->setContentsMargins(0, 0, 0, 0);
    }
    ~ValuesPanel() override { delete m_controls; }

    /// `value` finds it in a design.
    template <class Element, class Value>
    void Bind(Element& element, Value value) {
        element.Value = value(m_start);
        element.ChangedCallback = [=, this, &element](auto now, auto) { Set(element.Label, value, now); };
    }
    template <class Value>
    void Set(const QString& what, Value value, auto now) {
        dispatch([=, this] {
            Acts acts{[=](ModelBuilderDesign& design, Job&) -> Status { return value(design) = now, Status(); }};
            acts.insert(acts.end(), m_then.begin(), m_then.end());
            Succeeded(m_workflow.Change(what, acts), what);
            ShowProblems();
        });
    }
    /// With all that hangs on it.
    void Do(const QString& what, const Act<ModelBuilderDesign>& act) {
        dispatch([=, this] {
            Acts acts{act};
            acts.insert(acts.end(), m_then.begin(), m_then.end());
            Succeeded(m_workflow.Change(what, acts), what);
            ShowProblems();
        });
    }
    void Show() {
        m_column->addWidget(m_controls = new TActiveToolWidget(&m_params, this));
        m_problems = page::Text(m_column, "lblProblems", {});
        m_problems->setWordWrap(true);
        m_column->addStretch();
        ShowProblems();
    }
    void ShowProblems() {
        QStringList lines;
        for (const ModelBuilderDesign& design : m_workflow.Take())
            if (!design.problems.isEmpty()) lines << design.problems;
        m_problems->setText(lines.join('\n'));
        m_problems->setVisible(!lines.isEmpty());
    }

    Params m_params;

private:
    ModelBuilder& m_workflow;
    const ModelBuilderDesign m_start;
    const Acts m_then;
    QVBoxLayout* m_column;
    QWidget* m_controls = nullptr;
    QLabel* m_problems = nullptr;
};

void ChangeAnalog(ModelBuilder& workflow, int tooth, QWidget* parent) {
    const QString what = QObject::tr("Implant Analog") + ' ' + ToothText(tooth);
    for (const ModelBuilderDesign& design : workflow.Take()) {
        const xMarkerRegistration* const found = design.implants.Registered(tooth);
        if (!found) continue;
        const auto with = std::make_shared<xImplantLibraryEntry>(*found->implant);
        const QString path = ChooseAnalog(*with, what, parent);
        if (!path.isEmpty() && Succeeded(with->Replace(ImplantPart::Analog, path), what))
            Succeeded(workflow.Change(what, {ModelBuilderWorkflow::SetAnalog(tooth, with)}), what);
        return;
    }
}

QWidget* MakeAnalogsPanel(ModelBuilder& workflow, QWidget* parent) {
    auto* const panel = new ValuesPanel<ModelAnalogsParams>(workflow, parent, {});
    ModelAnalogsParams& params = panel->m_params;
    panel->Bind(
        params.AnalogOffset, [](auto& design) -> auto& { return design.analogOffset; });
    panel->Bind(
        params.DetachableGingiva, [](auto& design) -> auto& { return design.gingiva; });
    panel->Bind(
        params.DetachableGingivaOffset, [](auto& design) -> auto& { return design.gingivaOffset; });
    panel->Show();
    auto* const analogs = new QVBoxLayout;
    static_cast<QVBoxLayout*>(panel->layout())->insertLayout(0, analogs);
    for (const ModelBuilderDesign& design : workflow.Take())
        for (const auto& [tooth, found] : design.implants) {
            if (!found.IsRegistered() || !design.teeth.count(tooth)) continue;
            const QString text = QObject::tr("Implant Analog") + ' ' + ToothText(tooth);
            QObject::connect(
                page::Button(analogs, ("btnAnalog" + QByteArray::number(tooth)).constData(), text),
                &QToolButton::clicked, panel, [&workflow, panel, tooth = tooth] {
                    panel->dispatch([&workflow, panel, tooth] { ChangeAnalog(workflow, tooth, panel->window()); });
                });
        }
    return panel;
}

/// Which can be cut out of the models.
bool HasRestorations(const ModelBuilder& workflow) {
    for (const ModelBuilderDesign& design : workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == ModelBuilderWorkflow::Restoration) return true;
    return false;
}

QWidget* MakePinsPanel(ModelBuilder& workflow, QWidget* parent) {
    auto* const panel = new ValuesPanel<SupportPinsParams>(workflow, parent, {});
    SupportPinsParams& params = panel->m_params;
    params.Add.InvokeCallback = [&workflow, &params, panel] {
        xPolyData *lower = nullptr, *upper = nullptr;
        const auto designs = workflow.Take();
        for (const ModelBuilderDesign& design : designs)
            (design.jaw == xDocument::Maxilla ? upper : lower) = design.Mesh(Roles::Model);
        if (lower && upper)
            panel->Do(QObject::tr("Add Support Pins"),
                      ModelBuilderWorkflow::SetPins(PlaceSupportPins(lower, upper, params.PinLedgeLength.Value / 2)));
    };
    params.Delete.InvokeCallback = [panel] {
        panel->Do(QObject::tr("Delete Support Pins"), ModelBuilderWorkflow::SetPins({}));
    };
    panel->Show();
    return panel;
}

QWidget* MakeDiesPanel(ModelBuilder& workflow, QWidget* parent) {
    auto* const panel = new ValuesPanel<StumpDiesParams>(workflow, parent, {ModelBuilderWorkflow::MakeDies});
    StumpDiesParams& params = panel->m_params;
    panel->Bind(
        params.StumpDieOffset, [](auto& design) -> auto& { return design.dieOffset; });
    panel->Bind(
        params.StampOut, [](auto& design) -> auto& { return design.stampOut; });
    panel->Bind(
        params.StampOutOffset, [](auto& design) -> auto& { return design.stampOutOffset; });
    const auto turn = [panel](params::Button& button, auto&& way) {
        button.InvokeCallback = [panel, way, &button] {
            panel->Do(button.Label, ModelBuilderWorkflow::SetDieDirection(way()));
        };
    };
    turn(params.SetStumpDiesDirectionFromView, [] {
        auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
        return view ? -ml::vec3f(ml::vec3d(view->GetCamera()->GetDirectionOfProjection())) : ml::vec3f();
    });
    turn(params.ResetStumpDiesDirection, [] { return ml::vec3f(); });
    const bool hasCrowns = HasRestorations(workflow);
    params.SetStampOutVisible(hasCrowns);
    params.SetStampOutOffsetVisible(hasCrowns);
#define BIND(Name) \
    panel->Bind(   \
        params.Name, [](auto& design) -> auto& { return design.die.Name; })
    BIND(WithConcavity);
    BIND(MarginExtrusion);
    BIND(DitchWidth);
    BIND(DitchDeepness);
    BIND(ShaftTaper);
    BIND(TaperHeight);
    BIND(ReductionHeight);
    BIND(ReductionAngle);
    BIND(ReductionOffset);
    BIND(WithDiePin);
    BIND(PinHeight);
    BIND(SittingWidth);
    BIND(WithCuttingCone);
    BIND(ConeHorizontalOffset);
    BIND(ConeVerticalOffset);
    BIND(ConeAngle);
    BIND(ConeExtrusion);
    BIND(WithFixation);
    BIND(FixationHeight);
    BIND(FixationOffset);
#undef BIND
    params.SetFixationShapeItems({xStumpFixation::Short, xStumpFixation::Large, xStumpFixation::Regular},
                                 {QObject::tr("Short"), QObject::tr("Large"), QObject::tr("Regular")});
    params.FixationShape.Selected = workflow.Take().front().die.FixationShape;
    params.FixationShape.ChangedCallback = [panel](int now, int) {
        panel->Set(
            QObject::tr("Fixation Shape"), [](auto& design) -> auto& { return design.die.FixationShape; }, now);
    };
    for (auto* const choice :
         {&params.WithConcavity, &params.WithDiePin, &params.WithCuttingCone, &params.WithFixation})
        choice->ChangedCallback = [&params, then = choice->ChangedCallback](bool now, bool before) {
            params.ShowWhatCounts();
            then(now, before);
        };
    params.ShowWhatCounts();
    panel->Show();
    return panel;
}

QWidget* MakeReviewPanel(ModelBuilder& workflow, TMainForm& form, QWidget* parent) {
    using namespace ModelBuilderWorkflow;
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    QStringList made, problems;
    for (const ModelBuilderDesign& design : workflow.Take()) {
        made << QObject::tr(Roles::Model.name) + ": " + xDocument::GetBoneType(design.jaw);
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Die || part.first == Gingiva || part.first == Fixation)
                made << QObject::tr(part.first.name) + ' ' + ToothText(part.second);
        if (!design.problems.isEmpty()) problems << design.problems;
    }
    page::Text(column, "lblMade", made.join('\n'))->setWordWrap(true);
    if (!problems.isEmpty()) page::Text(column, "lblProblems", problems.join('\n'))->setWordWrap(true);
    for (const auto& [step, name, text] :
         {std::tuple(ImplantAnalogs, "btnReviewAnalogGap", QObject::tr("Review Implant Analogs")),
          {DetachableDies, "btnReviewStumpParameters", QObject::tr("Review Stump Parameters")},
          {GingivaSlots, "btnReviewGingivaGap", QObject::tr("Review Gingiva Gap")}}) {
        if (!workflow.HasPassed(step)) continue;
        // The panel goes with the first step back.
        QObject::connect(
            page::Button(column, name, text), &QToolButton::clicked, &form,
            [&workflow, &form, step = step] {
                while (workflow.HasPassed(step) && form.Cad->GoOn(-1)) {
                }
            },
            Qt::QueuedConnection);
    }
    column->addStretch();
    return panel;
}

/// The tool of the step, on one jaw's model.
void BeginGingivaSlots(xReconstruction& any, int jaw, xToolBase& started) {
    auto& workflow = dynamic_cast<ModelBuilder&>(any);
    auto& tool = dynamic_cast<xGingivaSlotsWidget&>(started);
    ShowModelOf(workflow, jaw);
    const ModelBuilderDesign design = workflow.TakeJaw(jaw);
    xGingivaSlotsWidget::Slots lines;
    for (const auto& [number, slot] : design.gingivaSlots) lines.push_back(slot);
    tool.SetSlots(std::move(lines));
    tool.SetOffset(design.gingivaOffset);
    tool.Keep = [&workflow, jaw](const xGingivaSlotsWidget::Slots& now, const QString& step) {
        Succeeded(workflow.Change(step, {ModelBuilderWorkflow::SetGingivaSlots(jaw, now)}), step);
    };
    tool.KeepOffset = [&workflow](float offset) {
        const Act<ModelBuilderDesign> set = [=](ModelBuilderDesign& each, Job&) -> Status {
            return each.gingivaOffset = offset, Status();
        };
        (void)workflow.Change(QObject::tr("Offset Slot"), {set});  // can't fail
    };
}

void RegisterPanel(const char* name, QWidget* (*make)(ModelBuilder&, QWidget*)) {
    WorkflowPanels::Register(name, [make](xReconstruction& workflow, TMainForm&, QWidget* parent) {
        return make(dynamic_cast<ModelBuilder&>(workflow), parent);
    });
}

}  // namespace

void RegisterModelBuilderPanels() {
    using namespace ModelBuilderWorkflow;
    RegisterPanel("StumpSlots", [](ModelBuilder& workflow, QWidget* parent) -> QWidget* {
        return new StumpSlotsPanel(workflow, parent);
    });
    RegisterPanel("StumpDies", MakeDiesPanel);
    RegisterPanel("ModelAnalogs", MakeAnalogsPanel);
    RegisterPanel("SupportPins", MakePinsPanel);
    WorkflowPanels::Register("ModelReview", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) {
        return MakeReviewPanel(dynamic_cast<ModelBuilder&>(workflow), form, parent);
    });
    RegisterMeshTool<xGingivaSlotsWidget>();
    RegisterToolPage("GingivaSlots", {.tool = xGingivaSlotsWidget::Kind,
                                      .object = [](const xReconstruction& workflow, int jaw) -> xVisualObject* {
                                          return workflow.Find({Roles::Model, 0}, jaw);
                                      },
                                      .nothing = QObject::tr("There is no scan of the jaw any more."),
                                      .started = BeginGingivaSlots});
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form,
               {{Roles::Model, "Model"},
                {Die, QObject::tr(Die.name)},
                {Gingiva, QObject::tr(Gingiva.name)},
                {Fixation, QObject::tr(Fixation.name)}},
               QObject::tr("The models are in the plan. Their files are written on the export page."));
    });
}

#include "BuilderPanels.moc"
