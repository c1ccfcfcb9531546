/*
 * Lets derived panels move a workflow's jaws: it fills a layout with buttons, starts the tools for
 * placing and sculpting teeth, and has swept surfaces made over restorations. Teeth and sculpted
 * objects come from what GetCurrent gives, while sweeping works on the host workflow itself. The
 * constructor listens to the host so that an undo or redo leads to the derived panel's Reopen, and
 * the destructor ends both the listening and the tools.
 */
#include "VexelView/cad/articulator/JawMotionPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/dentures/DentureFiles.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/tools/teeth/xFreeTransformObjectsByTypeWidget.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelView/cad/articulator/CutByMovements.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TSelectActiveReconstructionWidget.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"

JawMotionPanel::JawMotionPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_form(form), m_items(new QVBoxLayout(this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    // The page follows the workflow that stands in for the step; what moves the jaws belongs to its host.
    m_workflow.RegisterLambda(this, [this] {
        // Reopen is handed to dispatch instead of being called in the middle of the workflow's
        // notification.
        if (&m_workflow.GetCurrent() != &m_workflow && xDocument::GetUndoManager()->IsUndoRedoInvoked())
            dispatch([this] { Reopen(); });
    });
}

JawMotionPanel::~JawMotionPanel() {
    // The callback holds this panel, so it has to go before the panel does.
    m_workflow.UnregisterLambda(this);
    EndTools();
}

void JawMotionPanel::EndTools() {
    if (const auto& input = xDocument::GetInputMode()) input->ResetTools(false);
    if (SurfaceColors::Get()) SurfaceColors::Get()->Hide();
}

void JawMotionPanel::AddAction(const char* name, const QString& text, const std::function<void()>& action) {
    // Queued, so the action starts after the click has been handled and may replace the panel that
    // holds the button.
    connect(page::Button(m_items, name, text), &QToolButton::clicked, this, action, Qt::QueuedConnection);
}

xReconstruction* JawMotionPanel::AskForOther(const std::function<bool(const xReconstruction&)>& has,
                                             const QString& nothing) const {
    // One filter serves twice: first to find out whether there is anything to offer, then to
    // narrow the choice in the dialog. The host itself is left out.
    const auto offers = [&](const xReconstructionBase& known) {
        const auto* const other = dynamic_cast<const xReconstruction*>(&known);
        return other && other != &m_workflow && has(*other);
    };
    const xDocument& document = *xDocument::GetInstance();
    if (std::ranges::none_of(document.GetReconstructions(), [&](const auto& known) { return offers(*known); }))
        return m_form.ShowInfo(nothing), nullptr;
    return dynamic_cast<xReconstruction*>(
        TSelectActiveReconstructionWidget::Ask(document, tr("Import From Reconstruction"), window(), offers));
}

bool JawMotionPanel::Sweep(const std::vector<teeth::ToothPose>& places, bool cut) const {
    const auto told = SweepRestorations(m_workflow, places, cut);
    if (!Succeeded(told, tr("Swept Surface"))) return false;
    // A sweep that succeeds can still bring a text; it is shown as information and the result
    // stays true.
    if (!told->isEmpty()) m_form.ShowInfo(*told);
    return true;
}

std::map<int, xMeshLabel*> JawMotionPanel::FindLooseTeeth() const {
    const xReconstruction& current = m_workflow.GetCurrent();
    const std::vector<xVisualObject*> made = current.GetFreeformObjects();
    std::map<int, xMeshLabel*> loose;
    // Goes through 32 tooth positions. Where a tooth has both a crown and a body that pass the
    // tests, the body comes second and takes the entry.
    for (int order = 0; order < 32; ++order)
        for (const Role& placed : {CrownWorkflow::Crown, SetupWorkflow::Body})
            if (xMeshLabel* const object = current.Find({placed, teeth::NumberOf(order)});
                object && object->GetVisibility() && std::ranges::count(made, object))
                loose[teeth::NumberOf(order)] = object;
    return loose;
}

void JawMotionPanel::PlaceTeeth(int tooth) {
    const auto loose = FindLooseTeeth();
    if (loose.empty()) return;
    std::vector<xTeethSetupWidget::Tooth> all;
    for (const auto& [number, object] : loose)
        all.push_back({number, object->GetId(), ml::vec3d(object->GetUndercutDirection())});
    const auto chosen = loose.find(tooth);
    // A number that isn't loose falls back to the lowest one, as the map is sorted: with 11 and 21
    // loose, 21 begins at 21, and 0 begins at 11.
    const xMeshLabel* const first = chosen == loose.end() ? loose.begin()->second : chosen->second;
    auto* const tool = StartStepTool<xFreeTransformObjectsByTypeWidget>(first);
    if (!tool) return;
    tool->SetTeeth(std::move(all));
    tool->ToothChosen = [this](int other, bool added) {
        // Choosing another tooth starts the tool anew with that one first. It is dispatched
        // because the callback belongs to the tool that is about to be replaced.
        if (!added) dispatch([this, other] { PlaceTeeth(other); });
    };
    const auto* const denture = dynamic_cast<const Reconstruction<DentureDesign>*>(&m_workflow.GetCurrent());
    if (denture && std::ranges::any_of(denture->Take(), DentureFiles::HasBoughtTeeth)) tool->DisableScaling();
    // The jaws' movements tell what collides.
    xFreeTransformAdditionalOptionsParams& options = tool->Options();
    options.SetMorphingVisible(false);
    options.SetCollisionOptionsVisible(false);
    options.SetResolveWithOcclusionVisible(false);
    options.SetResolveWithoutOcclusionVisible(false);
}

void JawMotionPanel::Sculpt(const std::vector<int>& objects) {
    xDocument::GetInputMode()->EnableFreeformTools(
        TToolLayer::Default, false, TFreeformTools{},
        [&current = m_workflow.GetCurrent(), objects]() -> std::unique_ptr<xObject> {
            // Begins with the first object, or -1 for an empty list. With objects 12 and 15, an
            // active tooth that has 15 gives 15; if it has neither, 12 stays.
            int chosen = objects.empty() ? -1 : objects.front();
            for (const auto& [tooth, place, object] : current.GetToothObjects())
                if (tooth == current.GetActiveTooth() && std::ranges::count(objects, object->GetId()))
                    chosen = object->GetId();
            return ToolFor(xDocument::GetInstance()->GetVisualObjectById(chosen));
        });
}

void JawMotionPanel::LookAtAll() {
    LookFromFront(40);
    xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
}
