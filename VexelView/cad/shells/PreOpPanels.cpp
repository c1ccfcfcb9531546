/*
 * Builds the panels for planning shells before the teeth are prepared, and registers them by name
 * for the workflow's steps. The panels read copies of a jaw's design, edit it through Change() and
 * then show what the design holds. They deal in CrownDesign, so DesignOf() fetches the fuller
 * PreOpDesign where kinds of teeth, preparations or the shell thickness are needed. The virtual
 * preparations use the common ThimblesPanel, to which PreparationsOf() gives what is special about
 * them.
 */
#include "VexelView/cad/shells/PreOpPanels.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/reconstructions/shells/EggShell.h"
#include "VexelCAD/reconstructions/shells/EggShellPreOp.h"
#include "VexelCAD/reconstructions/shells/PreOpSteps.h"
#include "VexelCAD/reconstructions/shells/ThimblePreOp.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelView/cad/crowns/RegisterCrownPanel.h"
#include "VexelView/cad/shells/CrownPlanesPanel.h"
#include "VexelView/cad/waxups/ThimblesPanel.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/pages/PageForm.h"

using CrownWorkflow::Natural;
using CrownWorkflow::Prepared;

namespace {

/// With all that these workflows know of the jaw.
PreOpDesign DesignOf(const xReconstruction& workflow, int jaw) {
    // The static_cast checks nothing, so the workflow must be one whose designs are PreOpDesigns.
    // The result is a copy, and changing it doesn't reach the workflow. A jaw that isn't there
    // gives an empty design.
    for (const auto& design : workflow.Take())
        if (design->jaw == jaw) return static_cast<const PreOpDesign&>(*design);
    return {};
}

}  // namespace

ToothTypesPanel::ToothTypesPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent, true) {
    for (const auto& [kind, name, text] :
         {std::tuple(ShellTooth::SegmentedCrown, "btnSegmentedCrown", tr("Segmented Crown")),
          {ShellTooth::SegmentedPontic, "btnSegmentedPontic", tr("Segmented Pontic")},
          {ShellTooth::LibraryCrown, "btnLibraryCrown", tr("Crown Form Library")},
          {ShellTooth::LibraryPontic, "btnLibraryPontic", tr("Pontic From Library")},
          {ShellTooth::Skip, "btnSkip", tr("Skip")}}) {
        m_kinds[kind] = page::Button(m_items, name, text, true);
        // Queued, so the change is made after the click has been handled. `kind` is copied,
        // because the loop's variable is gone by then.
        connect(
            m_kinds[kind], &QToolButton::clicked, this,
            [this, kind = kind] {
                Change(tr("Tooth Type"), {PreOpSteps::SetKind(Tooth(), kind)});
                // Checks the buttons by the design again, which also puts them back if the change
                // failed.
                OnToothChosen();
            },
            Qt::QueuedConnection);
    }
    m_items->addStretch();
    ShowTeeth();
    OnToothChosen();
}

PreOpDesign ToothTypesPanel::Own() const {
    return DesignOf(m_workflow, Jaw());
}

void ToothTypesPanel::OnToothChosen() {
    const PreOpDesign design = Own();
    // Without a mesh of the natural tooth, the library pontic and Skip remain; even the crown from
    // the library needs the tooth.
    const bool standing = design.Mesh(Natural, Tooth());
    for (const auto& [kind, button] : m_kinds) {
        button->setChecked(kind == design.KindOf(Tooth()));
        button->setEnabled(standing || kind == ShellTooth::LibraryPontic || kind == ShellTooth::Skip);
    }
}

bool ToothTypesPanel::IsDone(const CrownDesign& design, int tooth) const {
    // Looked up by the jaw of the given design, which needn't be the one shown. A skipped tooth
    // doesn't count as done.
    return DesignOf(m_workflow, design.jaw).KindOf(tooth) != ShellTooth::Skip;
}

PreOpDirectionsPanel::PreOpDirectionsPanel(CrownReconstruction& workflow, QWidget* parent)
    : CrownPanel(workflow, parent) {
    // `turn` makes its act at the click, so the view and the marked teeth count as they are then,
    // not as they were when the panel was built.
    const auto button = [this](const char* name, const QString& text, const std::function<Act<CrownDesign>()>& turn) {
        connect(
            page::Button(m_items, name, text), &QToolButton::clicked, this, [this, turn] { Turn(turn()); },
            Qt::QueuedConnection);
    };
    // With nothing marked, this means the chosen tooth, whereas the selection based button falls
    // back to all crowned teeth. With 14 chosen and crowns on 14 and 15, the view's direction goes
    // to 14 alone, but the best direction is sought for both.
    const auto chosen = [this] { return Marked().empty() ? std::vector{Tooth()} : Marked(); };
    button("btnDirectionFromView", tr("Set Insert Direction From View"),
           [chosen] { return CrownWorkflow::SetDirection(TowardsViewer(), chosen()); });
    button("btnBestDirection", tr("Selection Based Best Direction"),
           [this] { return PreOpSteps::FindBestDirection(Marked().empty() ? Design().Crowned() : Marked()); });
    button("btnToothBestDirection", tr("Single Tooth Best Direction"),
           [this] { return PreOpSteps::FindBestDirection({Tooth()}); });
    m_leaning = page::Text(m_items, "lblLeaning", {});
    m_leaning->setWordWrap(true);
    m_items->addStretch();
    LetMarkTeeth();
    ShowTeeth();
    ShowDirection();
}

bool PreOpDirectionsPanel::IsDone(const CrownDesign& design, int tooth) const {
    const auto margin = design.margins.find(tooth);
    // A margin may have an entry without a direction; length 0 means that none is set.
    return margin != design.margins.end() && ml::length(margin->second.direction) > 0;
}

void PreOpDirectionsPanel::Turn(const Act<CrownDesign>& turn) {
    Change(tr("Insert Direction"), {turn});
    ShowDirection();
}

void PreOpDirectionsPanel::ShowDirection() {
    QStringList leaning;
    // Lists the leaning teeth of the whole design, not just the chosen one. With none, the text
    // becomes empty. This comes before the returns below, so it is renewed even if the chosen
    // tooth has no prepared mesh.
    for (const auto& [tooth, angle] : PreOpSteps::FindLeaning(Design()))
        leaning << tr("%1 leans by %2\u00b0 from the way the jaw bites. Check its direction.").arg(tooth).arg(angle);
    m_leaning->setText(leaning.join('\n'));
    xMeshLabel* const tooth = Find(Prepared);
    if (!tooth) return;
    tooth->SetUndercutDirection(ml::vec3d(Design().DirectionOf(Tooth())).data());
    auto* const arrow = StartStepTool<xVolumeUndercutWidget>(tooth);
    if (!arrow) return;
    // The tooth's number is fixed when the arrow is set up, and the direction is read before
    // dispatching. Choosing another tooth in between therefore can't turn the wrong one.
    arrow->Dragged = [this, arrow, number = Tooth()] {
        dispatch([this, number, direction = ml::vec3f(arrow->GetDirection())] {
            Turn(CrownWorkflow::SetDirection(direction, {number}));
        });
    };
}

/// How much the virtual preparations take off.
static ThimbleSource PreparationsOf(const CrownReconstruction& workflow) {
    // The source keeps a reference to the workflow, which must outlive the panel that uses it.
    return {Prepared,
            [&workflow](int tooth) -> std::optional<abutments::Plan> {
                const PreOpDesign own = DesignOf(workflow, JawOf(tooth));
                const auto known = own.preparations.find(tooth);
                // A tooth without a preparation gives no plan, rather than one with default
                // values.
                if (known == own.preparations.end()) return {};
                abutments::Plan plan = known->second;
                // The direction comes from the design and not from the stored plan, so a turn made
                // in the directions step counts here as well.
                plan.direction = own.DirectionOf(tooth);
                return plan;
            },
            ThimblePreOp::Shrink, ThimblePreOp::Redirect, true};
}

PreOpShellsPanel::PreOpShellsPanel(CrownReconstruction& workflow, QWidget* parent) : ModelationPanel(workflow, parent) {
    // Filled in before the callback is attached, so showing the stored thickness makes no change
    // of the workflow.
    m_shell.SetThicknessEmit(DesignOf(workflow, Jaw()).shellThickness, false);
    m_shell.Thickness.ChangedCallback = [this](float, float) {
        // The value is read when the dispatched call runs, so the latest one counts if it has
        // moved on since.
        dispatch([this] { Change(tr("Shell"), {EggShellPreOp::SetThickness(m_shell.Thickness.Value)}); });
    };
    QWidget* const controls = AddControls(m_shell);
    // The base panel's button is found by its object name, so this place depends on that name.
    m_items->insertWidget(m_items->indexOf(findChild<QToolButton*>("btnModifyMarginLine")), controls);
}

static void RegisterEditPage(const char* name, const Role& role) {
    RegisterToolPage(name, {.object =
                                [role](const xReconstruction& workflow, int jaw) {
                                    // Looked up by role and jaw on demand instead of being kept,
                                    // as the model may have been deleted; `nothing` is the text
                                    // for that.
                                    return workflow.Find({role, 0}, jaw);
                                },
                            .nothing = QObject::tr("There is no model of the jaw any more."),
                            .panel = MakeEditPanel});
}

void RegisterPreOpPanels() {
    RegisterCrownPanel<ToothTypesPanel>("PreOpToothTypes");
    RegisterCrownPanel<PreOpDirectionsPanel>("PreOpDirections");
    WorkflowPanels::Register("PreOpAbutments", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        // The cast to a reference throws if a workflow of another kind uses this name.
        auto& crowns = dynamic_cast<CrownReconstruction&>(workflow);
        return new ThimblesPanel(crowns, PreparationsOf(crowns), parent);
    });
    RegisterCrownPanel<PreOpShellsPanel>("PreOpShells");
    WorkflowPanels::Register("CrownPlanes", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new CrownPlanesPanel(dynamic_cast<AbutmentReconstruction&>(workflow), parent);
    });
    RegisterBlockoutPanel<EggShellDesign>("ShellBlockout");
    RegisterEditPage("ThimbleModelation", ThimblePreOp::Thimble);
    RegisterEditPage("ThimbleModel", ThimblePreOp::PrintedModel);
}
