/*
 * Builds the model builder's panels, sets up their mesh tools and registers both by name, together
 * with the question asked between steps and the hand-over to the plan. The design data stays in
 * the workflow: panels and tool callbacks read it with Take or TakeJaw, write it as named changes,
 * and then give the stored result back to the open tool. A panel starts its tool in a dispatched
 * call and ends it in its destructor, because the tool's callbacks point into the panel. ClipsOf
 * and ProblemsOf turn designs into what the tools and labels show.
 */
#include "VexelView/cad/models/BuilderPanels.h"

#include <QToolButton>

#include "VexelCAD/library/dies/xStumpFixation.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/models/xGingivaFixationsWidget.h"
#include "VexelCAD/tools/models/xGingivaSlotsWidget.h"
#include "VexelCAD/tools/models/xILProvisionalMarginLinesWidget.h"
#include "VexelCAD/tools/models/xImplantAnalogSetupWidget.h"
#include "VexelCAD/tools/models/xOcclusorWidget.h"
#include "VexelCAD/tools/models/xStumpDiesWidget.h"
#include "VexelCAD/tools/models/xStumpSlotsWidget.h"
#include "VexelCAD/tools/models/xSupportPinsWidget.h"
#include "VexelView/cad/models/SlotLibrary.h"
#include "VexelView/cad/models/StampOutOptions.h"
#include "VexelView/cad/models/StumpSlotsPanel.h"
#include "VexelView/cad/models/ValuesPanel.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/window/TMainForm.h"

class xGingivaFixationsParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(GingivaFixation, tr("With Gingiva Fixation"), false, 0)
    PARAM_COMBOBOX(FixationShape, tr("Fixation Shape"), {}, {}, 0, 1)
    PARAM_NUMBER(float, FixationOffset, tr("Fixation Offset"), "mm", 0, -0.25f, 0.25f, 0.001f, 2)
    PARAM_NUMBER(float, FixationMinThickness, tr("Fixation Minimal Thickness"), "mm", 0, 0, 0.5f, 0.05f, 3)
    PARAM_NUMBER(float, FixationProtection, tr("Fixation Protection"), "mm", 1, 0.5f, 2, 0.01f, 4)
    PARAM_LABEL(NoGap, tr("An offset of 0 mm leaves no gap: printed fixations jam."), 5)

public:
    // The visibility of the rows follows from the switch's value alone, so this has to run again
    // after each change of that value. The constructor and Changed both call it.
    void ShowWhatCounts() {
        const bool on = GingivaFixation.Value;
        SetFixationShapeVisible(on);
        SetFixationOffsetVisible(on);
        SetFixationMinThicknessVisible(on);
        SetFixationProtectionVisible(on);
        SetNoGapVisible(on);
    }
};

namespace {

/// The clips stand in the half transparent models, where the mouse moves them.
class GingivaFixationsPanel : public ValuesPanel<xGingivaFixationsParams> {
public:
    GingivaFixationsPanel(ModelBuilder& workflow, QWidget* parent)
        : ValuesPanel(workflow, parent, [] { return BuilderActs{ModelBuilderWorkflow::PlaceGumClips}; }) {
        // One pass over the designs collects the jaws for the buttons and finds out whether the
        // gum comes off anywhere. A single jaw with a gingiva or a gingiva slot is enough: if the
        // lower has neither and the upper has one slot, comesOff is true.
        std::vector<int> jaws;
        bool comesOff = false;
        for (const ModelBuilderDesign& design : workflow.Take()) {
            jaws.push_back(design.jaw);
            comesOff = comesOff || design.gingiva || !design.gingivaSlots.empty();
        }
        // The buttons only report a jaw; ShowJaw does the switching and checks the button itself,
        // so a jaw chosen by code looks the same as one that was clicked.
        m_column->addWidget(m_jaws = new JawButtons(
                                jaws, [this](int jaw) { ShowJaw(jaw); }, this));
        Bind(
            m_params.GingivaFixation, [](auto& design) -> auto& { return design.gumFixation.ApplyFixation; });
        Bind(
            m_params.FixationOffset, [](auto& design) -> auto& { return design.gumFixation.FixationOffset; });
        Bind(
            m_params.FixationMinThickness,
            [](auto& design) -> auto& { return design.gumFixation.FixationMinThickness; });
        Bind(
            m_params.FixationProtection, [](auto& design) -> auto& { return design.gumFixation.FixationProtection; });
        m_params.SetFixationShapeItems({xStumpFixation::Short, xStumpFixation::Large, xStumpFixation::Regular},
                                       {QObject::tr("Short"), QObject::tr("Large"), QObject::tr("Regular")});
        // The panel has one value for all jaws, and the first design supplies it, so there must be
        // at least one design. The items have to be set before this, as Find searches them.
        m_params.FixationShape.Selected =
            m_params.FixationShape.Find(workflow.Take().front().gumFixation.FixationShape);
        // The box holds an index while the design holds a shape, so this field isn't bound like
        // the others but translated here. With the items above, index 1 stores Large. The order of
        // shapes and the order of texts must therefore stay the same.
        m_params.FixationShape.ChangedCallback = [this](int now, int) {
            Set(
                m_params.FixationShape.Label, [](auto& design) -> auto& { return design.gumFixation.FixationShape; },
                m_params.FixationShape.Items[now]);
        };
        // Where no gum comes off there is nothing to fix, so the switch can't be used then.
        m_params.SetGingivaFixationEnable(comesOff);
        m_params.ShowWhatCounts();
        // Visibility is brought up to date first, then the clips in the tool, since a changed
        // shape, offset or thickness alters how ClipsOf describes them.
        Changed = [this] {
            m_params.ShowWhatCounts();
            Follow();
        };
        Show();
        // The first jaw is captured by value because the vector it comes from is local to the
        // constructor. ShowJaw runs even if no tool was started, so the view and the buttons are
        // right in either case.
        dispatch([this, jaw = jaws.front()] {
            if (auto* const tool = StartStepTool<xGingivaFixationsWidget>(m_workflow.Find({Roles::Model, 0}, jaw)))
                tool->GetClips().Moved = [this](int number, const ml::vec3d& way) {
                    // Uses m_jaw at the time of the move and not the jaw captured above, so that
                    // after a switch of jaws the clip is moved in the jaw that is being shown.
                    Do(QObject::tr("Move Fixation"),
                       ModelBuilderWorkflow::MoveClip(m_jaw, number, true, ml::vec3f(way)));
                };
            ShowJaw(jaw);
        });
    }
    // The tool goes first: its Moved callback holds a pointer to this panel and must not outlive
    // it.
    ~GingivaFixationsPanel() override {
        EndStepTool<xGingivaFixationsWidget>();
        Close();
    }

private:
    // m_jaw has to be set before Follow, which reads the clips of that jaw.
    void ShowJaw(int jaw) {
        m_jaw = jaw;
        m_jaws->Check(jaw);
        ShowOneJaw(m_workflow, jaw);
        LookAtJaw(jaw);
        Follow();
    }
    // Reads the clips from the workflow again instead of patching those in the tool, so the
    // handles can't drift from the design. Does nothing while the tool isn't open.
    void Follow() {
        if (auto* const tool = FindStepTool<xGingivaFixationsWidget>())
            tool->GetClips().Show(ClipsOf(m_workflow.TakeJaw(m_jaw), true));
    }

    JawButtons* m_jaws;
    // Stays -1 until the dispatched first call of ShowJaw.
    int m_jaw = -1;
};

QWidget* MakeGingivaFixationsPanel(ModelBuilder& workflow, QWidget* parent) {
    return new GingivaFixationsPanel(workflow, parent);
}

/// The tool has the controls; the page adds the usual pins at once.
class SupportPinsPanel : public QWidget, public qv::enable_dispatch_t {
public:
    SupportPinsPanel(ModelBuilder& workflow, QWidget* parent) : QWidget(parent), m_workflow(workflow) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        // The act is copied into the slot, since the parameter is gone once the constructor
        // returns, and it is dispatched instead of being run inside the clicked signal.
        const auto button = [&](const char* name, const QString& text, const std::function<void()>& act) {
            connect(page::Button(column, name, text), &QToolButton::clicked, this, [this, act] { dispatch(act); });
        };
        button("btnAddPins", tr("Add Support Pins"), [this] {
            xPolyData *lower = nullptr, *upper = nullptr;
            // A local copy, so that the designs stay alive while the raw mesh pointers taken from
            // them are in use.
            const auto designs = m_workflow.Take();
            // Any jaw that isn't the maxilla counts as the lower one. A jaw without a design
            // leaves its pointer null.
            for (const ModelBuilderDesign& design : designs)
                (design.jaw == xDocument::Maxilla ? upper : lower) = design.Mesh(Roles::Model);
            const auto* const tool = FindStepTool<xSupportPinsWidget>();
            // Pins stand between two models and take their shape from the tool, so without either
            // model or without the tool the button does nothing.
            if (lower && upper && tool) Keep(PlaceSupportPins(lower, upper, tool->GetShape()), tr("Add Support Pins"));
        });
        // Deleting is keeping an empty list, so it takes the same path as every other change of
        // the pins and gets its own step name.
        button("btnDeletePins", tr("Delete Support Pins"), [this] { Keep({}, tr("Delete Support Pins")); });
        auto* const controls = new TActiveToolWidget(this);
        controls->SetEnabledFor({xSupportPinsWidget::Kind});
        column->addWidget(controls);
        m_problems = page::Text(column, "lblProblems", {});
        m_problems->setWordWrap(true);
        column->addStretch();
        dispatch([this] { StartTool(); });
    }
    ~SupportPinsPanel() override { EndStepTool<xSupportPinsWidget>(); }

private:
    // Without an upper model no tool is started, and without a tool there is nothing to set up.
    // The models are handed over before the pins.
    void StartTool() {
        xMeshLabel* const lower = m_workflow.Find({Roles::Model, 0}, xDocument::Mandible);
        xMeshLabel* const upper = m_workflow.Find({Roles::Model, 0}, xDocument::Maxilla);
        auto* const tool = upper ? StartStepTool<xSupportPinsWidget>(lower) : nullptr;
        if (!tool) return;
        tool->SetModels(lower, upper);
        // SetPins in Keep names no jaw, so the pins are read from the first design alone.
        tool->SetPins(m_workflow.Take().front().pins);
        // The tool passes references, which needn't last until the dispatched call runs; hence the
        // copies of the pins and the step name.
        tool->Keep = [this](const std::vector<SupportPin>& pins, const QString& step) {
            dispatch([this, pins, step] { Keep(pins, step); });
        };
    }
    // The one way in which pins change, from the buttons as well as from the tool. Afterwards the
    // tool gets the pins that the design now holds, not those asked for, so both agree whatever
    // became of the change. The problems are read last, since the change may have altered them; an
    // empty text clears the label.
    void Keep(const std::vector<SupportPin>& pins, const QString& step) {
        Succeeded(m_workflow.Change(step, {ModelBuilderWorkflow::SetPins(pins)}), step);
        if (auto* const tool = FindStepTool<xSupportPinsWidget>()) tool->SetPins(m_workflow.Take().front().pins);
        m_problems->setText(ProblemsOf(m_workflow));
    }

    ModelBuilder& m_workflow;
    QLabel* m_problems;
};

QWidget* MakePinsPanel(ModelBuilder& workflow, QWidget* parent) {
    return new SupportPinsPanel(workflow, parent);
}

// Lists what was made and offers ways back to earlier steps. The text is put together once, when
// the panel is built, and doesn't follow later changes of the workflow.
QWidget* MakeReviewPanel(ModelBuilder& workflow, TMainForm& form, QWidget* parent) {
    using namespace ModelBuilderWorkflow;
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    QString previous;
    // There is no break, so the last passed step in this list wins: if DetachableDies and AddText
    // were both passed, the text names AddText. The order of the list matters for that reason.
    for (const int step : {DetachableDies, DieGingivaSlots, GingivaFixations, AddText, SupportPins, Occlusors})
        if (workflow.HasPassed(step)) previous = QObject::tr(Table.steps.at(step).title);
    page::Text(column, "lblReview",
               QObject::tr("Review the modified and newly created objects, then either finalize or return to the "
                           "previous %1 step.")
                   .arg(previous))
        ->setWordWrap(true);
    QStringList made;
    // Each jaw gives one line for its model and then one for each die, replica, gingiva or
    // fixation. Meshes of other kinds, such as analogs, are left out.
    for (const ModelBuilderDesign& design : workflow.Take()) {
        made << QObject::tr(Roles::Model.name) + ": " + xDocument::GetBoneType(design.jaw);
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Die || part.first == Replica || part.first == Gingiva || part.first == Fixation)
                made << QObject::tr(part.first.name) + ' ' + ToothText(part.second);
    }
    page::Text(column, "lblMade", made.join('\n'))->setWordWrap(true);
    if (const QString problems = ProblemsOf(workflow); !problems.isEmpty())
        page::Text(column, "lblProblems", problems)->setWordWrap(true);
    // Null if no wizard page is open; then none of the buttons below are made, as they would have
    // nowhere to lead.
    TWorkflowPage* const wizard = TWorkflowPage::FindOpen(form);
    // Adds a button only for a step that was really passed. The click runs long after this
    // function has returned, so the slot holds copies, and the wizard as context object ends the
    // connection when it is destroyed.
    const auto lead = [&](int step, const char* name, const QString& text, std::function<void()> then = {}) {
        if (!wizard || !workflow.HasPassed(step)) return;
        QObject::connect(page::Button(column, name, text), &QToolButton::clicked, wizard,
                         [wizard, step, then] { wizard->GoBackTo(step, then, {}); });
    };
    // Workflow and form are captured by reference and must outlive the button. The choice is
    // offered tooth by tooth, under the same condition by which LacksAnalog decides that an
    // implant needs an analog.
    lead(ImplantAnalogs, "btnReviewAnalogType", QObject::tr("Review Analog Type"), [&workflow, &form] {
        for (const ModelBuilderDesign& design : workflow.Take())
            for (const auto& [tooth, found] : design.implants)
                if (found.IsRegistered() && design.teeth.count(tooth)) ChooseAnalogFor(workflow, tooth, &form);
    });
    lead(ImplantExtrusions, "btnReviewExtrusions", QObject::tr("Review Implant Extrusions"));
    lead(ImplantAnalogs, "btnReviewAnalogGap", QObject::tr("Review Implant Analogs"));
    lead(DetachableDies, "btnReviewStumpParameters", QObject::tr("Review Stump Parameters"));
    lead(GingivaSlots, "btnReviewGingivaGap", QObject::tr("Review Gingiva Gap"));
    column->addStretch();
    return panel;
}

/// The tool of both steps, on one jaw's model.
void BeginGingivaSlots(xReconstruction& any, int jaw, xToolBase& started) {
    auto& workflow = dynamic_cast<ModelBuilder&>(any);
    auto& tool = dynamic_cast<xGingivaSlotsWidget&>(started);
    ShowOneJaw(workflow, jaw);
    LookAtJaw(jaw);
    // A copy, used only to fill the tool. The callbacks below don't capture it, as it would be out
    // of date after the first change; they go through the workflow.
    const ModelBuilderDesign design = workflow.TakeJaw(jaw);
    tool.TakeFromLibrary = [] { return slotlibrary::Choose(frmmainform); };
    tool.SaveToLibrary = [](const xGingivaSlotsWidget::Slot& slot) { slotlibrary::Save(slot, frmmainform); };
    tool.SetUp(ModelWorkflow::ShapeOf(design, design.Mesh(Roles::Model)).Up);
    if (workflow.GetElementName() != ModelBuilderWorkflow::Table.element) tool.SplitBodies();
    xGingivaSlotsWidget::Slots lines;
    // Heights belong to slots by position, bottoms by number. With slots 3 and 7, one height and a
    // bottom for 7, slot 3 gets the height and slot 7 the bottom, while the other values keep
    // their defaults.
    for (const auto& [number, slot] : design.gingivaSlots) {
        lines.push_back({slot});
        if (lines.size() <= design.gingivaHeights.size()) lines.back().height = design.gingivaHeights[lines.size() - 1];
        if (const auto bottom = design.gingivaBottoms.find(number); bottom != design.gingivaBottoms.end())
            lines.back().below = bottom->second;
    }
    tool.SetSlots(std::move(lines));
    std::vector<xMarginLine> margins;
    // Every stump must have a margin here, because at throws for a missing one. In the step
    // DieGingivaSlots the tool gets an empty list.
    if (workflow.GetWizardStep() != ModelBuilderWorkflow::DieGingivaSlots)  // those of the dies that are made stay
        for (const int tooth : design.Stumps()) margins.push_back(design.margins.at(tooth));
    tool.SetMargins(std::move(margins));
    tool.KeepMargin = [&workflow](const xMarginLine& line, const QString& step) {
        Succeeded(workflow.Change(step, {ModelBuilderWorkflow::SetMargin(line)}), step);
    };
    // The tool's values are the cone settings plus the offset, which the design keeps in two
    // fields. The cast fills just the base part, and the offset is added after it.
    TGingivaSlotPreSetParams values;
    static_cast<TGingivaSlotParams&>(values) = design.gumCones;
    values.OffsetSlot = design.gingivaOffset;
    tool.SetValues(values);
    // Splits the slots into lists that run in parallel: entry i of heights and of bottoms belongs
    // to slot i. All three go into one change, so they can't come apart.
    tool.Keep = [&workflow, jaw](const xGingivaSlotsWidget::Slots& now, const QString& step) {
        std::vector<float> heights;
        std::vector<std::vector<ml::vec3f>> bottoms;
        for (const auto& slot : now) {
            heights.push_back(slot.height);
            bottoms.push_back(slot.below);
        }
        const auto set = ModelBuilderWorkflow::SetGingivaSlots(jaw, {now.begin(), now.end()}, heights, bottoms);
        Succeeded(workflow.Change(step, {set}), step);
    };
    tool.KeepValues = [&workflow](const TGingivaSlotPreSetParams& now, const QString& step) {
        // Unlike the slots, which are kept for one jaw, this act looks at no jaw. It undoes the
        // joining above: the cones take the base part of the values, and the offset goes back to
        // its own field.
        const Act<ModelBuilderDesign> set = [=](ModelBuilderDesign& each, Job&) -> Status {
            each.gumCones = {now};
            each.gingivaOffset = now.OffsetSlot;
            return {};
        };
        (void)workflow.Change(step, {set});  // can't fail
    };
}

// True as soon as one registered implant, whose tooth is among the design's teeth, has no analog
// mesh. Implants at other teeth don't count.
bool LacksAnalog(const ModelBuilder& workflow) {
    for (const ModelBuilderDesign& design : workflow.Take())
        for (const auto& [tooth, found] : design.implants)
            if (found.IsRegistered() && design.teeth.count(tooth) && !design.Mesh(ModelBuilderWorkflow::Analog, tooth))
                return true;
    return false;
}

// Adapts makers that need no form to the signature the registry expects. The function pointer is
// captured by value, so a lambda passed here must not capture anything, or it wouldn't convert.
void RegisterPanel(const char* name, QWidget* (*make)(ModelBuilder&, QWidget*)) {
    WorkflowPanels::Register(name, [make](xReconstruction& workflow, TMainForm&, QWidget* parent) {
        return make(dynamic_cast<ModelBuilder&>(workflow), parent);
    });
}

}  // namespace

std::vector<ClipHandles::Clip> ClipsOf(const ModelBuilderDesign& design, bool ofGum) {
    std::vector<ClipHandles::Clip> clips;
    for (const ClipPlace& clip : design.clips) {
        // The flag is made a bool first, so that any nonzero value equals true in the comparison.
        if (bool(clip.isGum) != ofGum) continue;
        // Place and number belong to the single clip, but shape, offset and thickness are shared
        // by all clips of a kind: gum clips take them from gumFixation, the others from die.
        const auto [shape, offset, thickness] =
            ofGum ? std::tuple(design.gumFixation.FixationShape, design.gumFixation.FixationOffset,
                               design.gumFixation.FixationMinThickness)
                  : std::tuple(design.die.FixationShape, design.die.FixationOffset, design.die.FixationMinThickness);
        // Half the offset is added to the thickness: 0.4 mm with an offset of 0.2 mm gives 0.5 mm,
        // and with -0.2 mm it gives 0.3 mm.
        clips.push_back(
            {clip.number, ml::vec3d(clip.bottom), ml::vec3d(clip.out), clip.height, shape, thickness + offset / 2});
    }
    return clips;
}

// Jaws without problems add no blank line, so the result is empty exactly when no jaw has any.
// MakeReviewPanel relies on that to leave out its label.
QString ProblemsOf(const ModelBuilder& workflow) {
    QStringList lines;
    for (const ModelBuilderDesign& design : workflow.Take())
        if (!design.problems.isEmpty()) lines << design.problems;
    return lines.join('\n');
}

void RegisterModelBuilderPanels() {
    using namespace ModelBuilderWorkflow;
    RegisterPanel("StumpSlots", [](ModelBuilder& workflow, QWidget* parent) -> QWidget* {
        return new StumpSlotsPanel(workflow, parent);
    });
    RegisterPanel("StumpDies", MakeStumpDiesPanel);
    RegisterPanel("ImplantExtrusions", MakeImplantExtrusionsPanel);
    RegisterPanel("ModelAnalogs", MakeAnalogsPanel);
    RegisterPanel("SupportPins", MakePinsPanel);
    RegisterPanel("Occlusors", MakeOcclusorPanel);
    RegisterPanel("GingivaFixations", MakeGingivaFixationsPanel);
    // Registered directly and not through RegisterPanel, since this maker needs the form, both to
    // find the wizard and as parent of the analog dialogs.
    WorkflowPanels::Register("ModelReview", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) {
        return MakeReviewPanel(dynamic_cast<ModelBuilder&>(workflow), form, parent);
    });
    RegisterMeshTool<xGingivaSlotsWidget>();
    RegisterMeshTool<xGingivaFixationsWidget>();
    RegisterMeshTool<xStumpDiesWidget>();
    RegisterMeshTool<xStumpSlotsWidget>();
    RegisterMeshTool<xSupportPinsWidget>();
    RegisterMeshTool<xILProvisionalMarginLinesWidget>();
    RegisterMeshTool<xImplantAnalogSetupWidget>();
    xOcclusorWidget::Register();
    // This step has a tool page instead of a panel: the page finds the model of the jaw, and
    // BeginGingivaSlots fills the tool once it has started.
    RegisterToolPage("GingivaSlots", {.tool = xGingivaSlotsWidget::Kind,
                                      .object = [](const xReconstruction& workflow, int jaw) -> xVisualObject* {
                                          return workflow.Find({Roles::Model, 0}, jaw);
                                      },
                                      .nothing = QObject::tr("There is no scan of the jaw any more."),
                                      .started = BeginGingivaSlots});
    // Warns first and shows the options second, so a user who declines at the warning isn't asked
    // about options for a way not taken.
    WorkflowPanels::RegisterQuestion(Table.element, [](xReconstruction& any, TMainForm& form, int choice) {
        auto& workflow = dynamic_cast<ModelBuilder&>(any);
        const int step = workflow.GetWizardStep();
        if (step == ImplantAnalogs && LacksAnalog(workflow) &&
            !form.AskCautiously(QObject::tr("Warning"), QObject::tr("Implant analogs have not been imported.") +
                                                            "\n\n" + QObject::tr("Do you want to proceed anyway?")))
            return false;
        // From these three steps the models exist already, so the options would come too late.
        // From an earlier step they are shown if there are restorations and the chosen way leads
        // to one of the four steps below.
        const bool areMade = step == AddText || step == SupportPins || step == Occlusors;
        for (const auto& way : Table.steps.at(step).ways)
            if (way.choice == choice && !areMade && HasRestorations(workflow) &&
                (way.to == AddText || way.to == Review || way.to == SupportPins || way.to == Occlusors))
                ShowStampOutOptions(workflow, &form);  // the models are made on that way
        return true;
    });
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form,
               {{Roles::Model, "Model"},
                {Die, QObject::tr(Die.name)},
                {Replica, QObject::tr(Replica.name)},
                {Gingiva, QObject::tr(Gingiva.name)},
                {Fixation, QObject::tr(Fixation.name)},
                {OcclusorPart, QObject::tr(OcclusorPart.name)}},
               QObject::tr("The models are in the plan. Their files are written on the export page."));
    });
}

#include "BuilderPanels.moc"
