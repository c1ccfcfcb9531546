/*
 * Edits how detachable dies are made, one jaw at a time, and shows the dies, cones, replicas and
 * implant analogs that result. The controls mirror the die values of the shown jaw: Show fills
 * them from the design, and an edit goes through Keep back into it. The gap around the dies is
 * stored apart from those values. The step tool adds arrows to turn dies and handles to move
 * fixations. Follow brings visibility and handles in line with the design, so it runs after each
 * change and each switch of jaw.
 */
#include "VexelCAD/library/dies/xStumpFixation.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/base/PreSetLibrary.h"
#include "VexelCAD/tools/models/xStumpDiesWidget.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/models/BuilderPanels.h"
#include "VexelView/cad/models/FlatText.h"
#include "VexelView/cad/models/StumpSlotsPanel.h"
#include "VexelView/cad/models/ValuesPanel.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"

using ml::vec3d;
using ml::vec3f;

/// Of all dies of the design.
class xStumpDiesParams : public QObject {
    Q_OBJECT
    PARAM_LABEL(NoGap, tr("An offset of 0 mm leaves no gap: printed dies and fixations jam."), 0)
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
    PARAM_SWITCH(ShowReplica, tr("Show Replica"), false, 21)
    PARAM_NUMBER(float, SocketOffset, tr("Socket Offset"), "mm", 1, 0, 2, 0.1f, 22)
    PARAM_NUMBER(float, SocketHeight, tr("Socket Height"), "mm", 10, 0, 20, 0.1f, 23)
    PARAM_NUMBER(float, TextSize, tr("Text Size"), "mm", 1, 0, 2, 0.1f, 24)
    PARAM_NUMBER(float, TextDepth, tr("Text Depth"), "mm", 1, 0, 2, 0.1f, 25)
    PARAM_NUMBER(float, TextSpacing, tr("Text Spacing"), "mm", 0.25f, 0, 1, 0.1f, 26)
    PARAM_SWITCH(WithFixation, tr("With Die Fixation"), false, 27)
    PARAM_COMBOBOX(FixationShape, tr("Fixation Shape"), {}, {}, 0, 28)
    PARAM_NUMBER(float, FixationHeight, tr("Fixation Height"), "mm", 2, 0, 20, 0.01f, 29)
    PARAM_NUMBER(float, FixationOffset, tr("Fixation Offset"), "mm", 0, -0.25f, 0.25f, 0.001f, 30)
    PARAM_NUMBER(float, FixationMinThickness, tr("Fixation Minimal Thickness"), "mm", 0, 0, 0.5f, 0.05f, 31)
    PARAM_NUMBER(float, FixationProtection, tr("Fixation Protection"), "mm", 1, 0.5f, 2, 0.01f, 32)

public:
    // The two lists belong together by position: the second item is Large in both. The box itself
    // knows only the index.
    xStumpDiesParams() {
        SetFixationShapeItems({xStumpFixation::Short, xStumpFixation::Large, xStumpFixation::Regular},
                              {tr("Short"), tr("Large"), tr("Regular")});
    }

    /// Calls `visit(element, member of TStumpDieParams)` for each but the shape of the fixation. `notify` tells the
    /// panel of a value.
    void Visit(auto&& visit) {
// Element, member and setter are all made from one word, so the names must agree in both types.
// VISIT(PinHeight) passes PinHeight, &TStumpDieParams::PinHeight and a call of SetPinHeightEmit.
#define VISIT(Name) visit(Name, &TStumpDieParams::Name, [this](auto value) { Set##Name##Emit(value, false); })
        // Reading, showing and reacting to edits all go through this list. A value left out of it
        // would be neither stored nor shown. StumpDieOffset is absent because it is no member of
        // TStumpDieParams.
        VISIT(WithConcavity);
        VISIT(MarginExtrusion);
        VISIT(DitchWidth);
        VISIT(DitchDeepness);
        VISIT(ShaftTaper);
        VISIT(TaperHeight);
        VISIT(ReductionHeight);
        VISIT(ReductionAngle);
        VISIT(ReductionOffset);
        VISIT(WithDiePin);
        VISIT(PinHeight);
        VISIT(SittingWidth);
        VISIT(WithCuttingCone);
        VISIT(ConeHorizontalOffset);
        VISIT(ConeVerticalOffset);
        VISIT(ConeAngle);
        VISIT(ConeExtrusion);
        VISIT(ShowReplica);
        VISIT(SocketOffset);
        VISIT(SocketHeight);
        VISIT(TextSize);
        VISIT(TextDepth);
        VISIT(TextSpacing);
        VISIT(WithFixation);
        VISIT(FixationHeight);
        VISIT(FixationOffset);
        VISIT(FixationMinThickness);
        VISIT(FixationProtection);
#undef VISIT
    }

    TStumpDieParams Get() {
        TStumpDieParams values;
        Visit([&](const auto& element, auto member, auto&&) { values.*member = element.Value; });
        // The box holds an index, while the design holds the shape itself. Index 0 gives Short.
        values.FixationShape = FixationShape.Items[FixationShape.Selected];
        return values;
    }
    void Show(const TStumpDieParams& values) {
        Visit([&](const auto&, auto member, auto&& show) { show(values.*member); });
        SetFixationShapeSelectedItemEmit(values.FixationShape, false);
        // Which rows are shown depends on the switches, so this comes after all values are in.
        ShowWhatCounts();
    }
    /// A cone, a replica or a fixation leaves no room for the other two.
    void ShowWhatCounts() {
        // Only visibility and enabling change here; the values stay. With the replica on, the
        // switches for concavity, pin, cone and fixation are locked, its own can still be turned
        // off, and the rows for socket and text appear.
        const bool concave = WithConcavity.Value, cone = WithCuttingCone.Value, replica = ShowReplica.Value,
                   fixed = WithFixation.Value;
        // Concavity swaps two groups of rows: margin, ditch and taper when it is on, reduction
        // when it is off.
        SetMarginExtrusionVisible(concave);
        SetDitchWidthVisible(concave);
        SetDitchDeepnessVisible(concave);
        SetShaftTaperVisible(concave);
        SetTaperHeightVisible(concave);
        SetReductionHeightVisible(!concave);
        SetReductionAngleVisible(!concave);
        SetReductionOffsetVisible(!concave);
        SetWithConcavityEnable(!cone && !replica);
        SetWithDiePinEnable(!fixed && !cone && !replica);
        SetWithCuttingConeEnable(!replica);
        SetShowReplicaEnable(!cone && !fixed);
        SetWithFixationEnable(!cone && !replica);
        // A fixation hides the rows of the pin even while its switch is still on, and they come
        // back when the fixation is turned off.
        SetPinHeightVisible(WithDiePin.Value && !fixed);
        SetSittingWidthVisible(WithDiePin.Value && !fixed);
        SetConeHorizontalOffsetVisible(cone);
        SetConeVerticalOffsetVisible(cone);
        SetConeAngleVisible(cone);
        SetConeExtrusionVisible(cone);
        SetSocketOffsetVisible(replica);
        SetSocketHeightVisible(replica);
        SetTextSizeVisible(replica);
        SetTextDepthVisible(replica);
        SetTextSpacingVisible(replica);
        SetFixationShapeVisible(fixed);
        SetFixationHeightVisible(fixed);
        SetFixationOffsetVisible(fixed);
        SetFixationMinThicknessVisible(fixed);
        SetFixationProtectionVisible(fixed);
    }
};

namespace {

/// Values that the user keeps by name.
struct TStumpDiePreSetParams : TStumpDieParams {
    QString Name;
    float OffsetStumpDie = 0;  ///< the gap around the dies

    const QString& GetName() const { return Name; }
    // Stores the two values added here and then all those of the base, so a pre-set holds
    // everything that Apply needs.
    static void Fields(auto&& field) {
        field("Name", &TStumpDiePreSetParams::Name);
        field("OffsetStumpDie", &TStumpDiePreSetParams::OffsetStumpDie);
        TStumpDieParams::Fields(field);
    }
};

class StumpDiesPanel : public ValuesPanel<xStumpDiesParams> {
public:
    StumpDiesPanel(ModelBuilder& workflow, QWidget* parent)
        : ValuesPanel(workflow, parent, [this] { return MakeDies(); }),
          m_preSets(
              "StumpDiePreSetDatabase", [this] { return GetValues(); },
              [this](const TStumpDiePreSetParams& chosen) { Apply(chosen); }) {
        // Only jaws with stumps get a button.
        std::vector<int> jaws;
        for (const int jaw : {xDocument::Mandible, xDocument::Maxilla})
            if (!workflow.TakeJaw(jaw).Stumps().empty()) jaws.push_back(jaw);
        m_column->addWidget(m_jaws = new JawButtons(
                                jaws, [this](int jaw) { ShowJaw(jaw); }, this));
        // Without stumps in either jaw the first design's jaw is used, so that there are always
        // values to show.
        m_jaw = jaws.empty() ? workflow.Take().front().jaw : jaws.front();

        Bind(
            m_params.StumpDieOffset, [](auto& one) -> auto& { return one.dieOffset; });
        // Filled before the callbacks below are set, so the first values can't be taken for an
        // edit.
        m_params.Show(workflow.TakeJaw(m_jaw).die);
        // An edit may be of a switch, so the rows are sorted out before the values are kept. The
        // label of the control names the change.
        const auto follow = [this](const QString& label) {
            m_params.ShowWhatCounts();
            Keep(label);
        };
        m_params.Visit([&](auto& element, auto, auto&&) {
            // The element is held by reference. It is part of m_params and so lives as long as its
            // callback.
            element.ChangedCallback = [follow, &element](auto, auto) { follow(element.Label); };
        });
        // Visit leaves the shape out, so it gets its own callback. No row depends on it, hence no
        // ShowWhatCounts.
        m_params.FixationShape.ChangedCallback = [this](int, int) { Keep(m_params.FixationShape.Label); };
        const auto turn = [this](params::Button& button, auto&& way) {
            // The direction is asked for at the press and not when the button is set up, so the
            // view counts as it stands at that moment.
            button.InvokeCallback = [this, way, &button] {
                Do(button.Label, InJaw(ModelBuilderWorkflow::SetDieDirection(way())));
            };
        };
        turn(m_params.SetStumpDiesDirectionFromView, TowardsViewer);
        // Reset goes the same way, with a zero vector in place of a direction.
        turn(m_params.ResetStumpDiesDirection, [] { return vec3f(); });
        m_preSets.Show();
        Show(&m_preSets.Params);
        Changed = [this] { Follow(); };
        // What the panel looks at enters the views only after it.
        dispatch([this] {
            StartTool();
            // Replicas may be switched on in the design without having their names yet. Keeping
            // the same values once more sends the jaw through a change again.
            if (m_params.ShowReplica.Value && !m_workflow.TakeJaw(m_jaw).hasNamedReplicas)
                Keep(m_params.ShowReplica.Label);
        });
    }
    ~StumpDiesPanel() override {
        // The tool's callbacks hold this panel, so it is ended first.
        EndStepTool<xStumpDiesWidget>();
        Close();
    }

private:
    void StartTool() {
        if (auto* const tool = StartStepTool<xStumpDiesWidget>(m_workflow.Find({Roles::Model, 0}, m_jaw))) {
            // All arrows turned together go into one change. The list is copied into the act,
            // which stops at the first die that fails and returns that failure.
            tool->GetArrows().Turned = [this](const std::vector<ArrowHandles::Arrow>& turned) {
                Do(QObject::tr("Detachable Die Direction"), [turned](ModelBuilderDesign& design, Job& job) -> Status {
                    for (const ArrowHandles::Arrow& arrow : turned)
                        if (const Status done =
                                ModelBuilderWorkflow::SetDieDirection(vec3f(arrow.out), arrow.number)(design, job);
                            !done)
                            return done;
                    return {};
                });
            };
            tool->GetClips().Moved = [this](int tooth, const vec3d& way) {
                // The jaw is read when a fixation is moved, so the callback stays right after a
                // switch of jaw.
                Do(QObject::tr("Move Fixation"), ModelBuilderWorkflow::MoveClip(m_jaw, tooth, false, vec3f(way)));
            };
        }
        // Comes last and also when no tool was started: through Follow it fills the new tool and
        // sets the visibility of the parts.
        ShowJaw(m_jaw);
    }
    void ShowJaw(int jaw) {
        // Set before anything else, because Follow and the acts go by it.
        m_jaw = jaw;
        m_jaws->Check(jaw);
        m_params.Show(m_workflow.TakeJaw(jaw).die);
        m_preSets.Show();
        ShowOneJaw(m_workflow, jaw);
        LookAtJaw(jaw);
        Follow();
    }
    /// Shows what was made for the jaw: arrows for its dies, and replicas in their place.
    void Follow() {
        using namespace ModelBuilderWorkflow;
        // Collects arrows for the shown jaw only, but walks through both jaws, since the parts of
        // the other one have to be hidden.
        std::vector<ArrowHandles::Arrow> dies;
        for (const ModelBuilderDesign& design : m_workflow.Take())
            for (const DieWay& way : design.dieWays) {
                const bool isShown = design.jaw == m_jaw, hasReplica = m_workflow.Find({Replica, way.tooth});
                if (isShown) dies.push_back({way.tooth, vec3d(way.middle), vec3d(way.out), ToothText(way.tooth)});
                // A replica takes the place of its die. If tooth 36 of the shown jaw has one,
                // Replica and Cone are visible and Die is hidden; in the other jaw all three are
                // hidden.
                for (const Role& role : {Die, Cone, Replica})
                    if (xMeshLabel* const part = m_workflow.Find({role, way.tooth}))
                        part->SetVisibility(isShown && !(hasReplica && role == Die), false);
            }
        // Implants count only where the design has the tooth and an analog is in the scene.
        std::vector<ToolLabels::Label> analogs;
        for (const ModelBuilderDesign& design : m_workflow.Take())
            for (const auto& [tooth, found] : design.implants)
                if (xMeshLabel* const analog = design.teeth.count(tooth) ? m_workflow.Find({Analog, tooth}) : nullptr) {
                    // The name floats this far from the implant's origin along its axis: an origin
                    // of (0, 0, 0) with the axis (0, 0, 1) puts it at (0, 0, 4).
                    constexpr double Above = 4;
                    analog->SetVisibility(design.jaw == m_jaw, false);
                    if (design.jaw == m_jaw)
                        analogs.push_back({ToothText(tooth), found.GetOrigin() + found.GetAxis() * Above});
                }
        // Visibility is set above even without the tool; names, arrows and clips need it.
        if (auto* const tool = FindStepTool<xStumpDiesWidget>()) {
            tool->GetNames().Show(analogs);
            tool->GetArrows().Show(std::move(dies));
            tool->GetClips().Show(ClipsOf(m_workflow.TakeJaw(m_jaw), false));
        }
    }

    /// The other jaw's dies have values of their own.
    Act<ModelBuilderDesign> InJaw(const Act<ModelBuilderDesign>& act) const {
        // The jaw is copied when the act is made, so a later switch can't turn it to the other
        // one. A design of another jaw is left as it is and reported as done.
        return [act, jaw = m_jaw](ModelBuilderDesign& design, Job& job) -> Status {
            return design.jaw == jaw ? act(design, job) : Status();
        };
    }
    // Gives the steps that make the dies from the values now in the panel. The letters are built
    // here and handed over as finished meshes by tooth number.
    BuilderActs MakeDies() {
        std::map<int, MeshPtr> letters;
        const TStumpDieParams values = m_params.Get();
        // Only replicas carry text. Without them the map stays empty, and a tooth for which no
        // text could be made is missing from it.
        if (values.ShowReplica)
            for (const ModelBuilderDesign& design : m_workflow.Take())
                for (const int tooth : design.Stumps())
                    if (xPolyDataPtr text =
                            MakeFlatText(ToothText(tooth), values.TextSize, values.TextDepth, values.TextSpacing))
                        letters[tooth] = std::move(text);
        // Letters are passed on for the teeth of both jaws, but dies are made only in the shown
        // one.
        return {ModelBuilderWorkflow::WithLetters(letters), InJaw(ModelBuilderWorkflow::MakeDies)};
    }
    // Takes all values at once, whichever control was touched, and replaces the whole die record
    // of the shown jaw.
    void Keep(const QString& what) {
        Do(what, InJaw([values = m_params.Get()](ModelBuilderDesign& design, Job&) -> Status {
               // The comma first assigns and then returns an empty status, which means success.
               return design.die = {values}, Status();
           }));
    }

    // The name is left empty here; the offset is added because Get doesn't cover it.
    TStumpDiePreSetParams GetValues() { return {{m_params.Get()}, {}, m_params.StumpDieOffset.Value}; }
    void Apply(const TStumpDiePreSetParams& chosen) {
        // The controls are filled first and the act then reads from them, so panel and design end
        // up with the same values.
        m_params.Show(chosen);
        m_params.SetStumpDieOffsetEmit(chosen.OffsetStumpDie, false);
        // Die values and offset go into a single change. The die values are for the shown jaw
        // only, while the offset is set in whatever design the act is given.
        Do(QObject::tr("Pre-Set Library"),
           [jaw = m_jaw, values = m_params.Get(), offset = m_params.StumpDieOffset.Value](ModelBuilderDesign& design,
                                                                                          Job&) -> Status {
               if (design.jaw == jaw) design.die = {values};
               design.dieOffset = offset;
               return {};
           });
    }

    PreSetLibrary<TStumpDiePreSetParams> m_preSets;
    JawButtons* m_jaws;  ///< that have stumps
    // No jaw until the constructor has picked one.
    int m_jaw = -1;
};

}  // namespace

QWidget* MakeStumpDiesPanel(ModelBuilder& workflow, QWidget* parent) {
    return new StumpDiesPanel(workflow, parent);
}

#include "StumpDiesPanel.moc"
