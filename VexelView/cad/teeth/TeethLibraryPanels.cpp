/*
 * Gives four steps of the teeth library workflow their side panels and registers each under its
 * step name. Three panels take their behaviour from TTeethSetupPanel and differ in the buttons
 * they hide and in what they start at once, while the insert direction panel works with a chart
 * and one undercut tool. Meshes and directions are read from the design through TakeJaw, and edits
 * go back to it through Change. Tools are looked up when needed instead of being kept in members.
 */
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelCAD/tools/teeth/xTeethLibraryPlacementWidget.h"
#include "VexelView/cad/teeth/SetupPanels.h"
#include "VexelView/cad/teeth/choice/TSelectTeethWidget.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"

using namespace TeethLibraryWorkflow;
using SetupWorkflow::Body;
using SetupWorkflow::Gum;

namespace {

/// The teeth of one side are put right beside the plane that will mirror them.
class TTeethLibraryPlacementPanel : public TTeethSetupPanel, public AsksBeforeNext {
public:
    TTeethLibraryPlacementPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent)
        : TTeethSetupPanel(workflow, form, parent) {
        HideButtons({"btnReplace", "btnGingivalAttachments", "btnReferencePlanes", "btnReferenceLines",
                     "btnExportTeethLibrary"});
        dispatch([this] { Mirror(); });
    }

private:
    // Gives the Body meshes of the shown jaw to the placement tool, with the mirror plane now in
    // the design. A jaw without such meshes starts no tool. The pointers in side are borrowed from
    // the design's meshes.
    void Mirror() override {
        const SetupDesign design = m_workflow.TakeJaw(Jaw());
        std::vector<xPolyData*> side;
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Body) side.push_back(mesh.get());
        auto* const tool = side.empty() ? nullptr : StartOther<xTeethLibraryPlacementWidget>({Gum, 0});
        if (!tool) return;
        tool->SetTeeth(side, {design.mirrorPlace, design.mirrorNormal});
        tool->OnPlaced = [this](const teeth::Midline& plane) { Change(tr("Mirror Teeth"), SetMirror(plane)); };
    }
    // Stores the plane as it stands in the open tool before the step is left, and the result of
    // Change decides whether it may be left. Without a tool there is nothing to store.
    bool MayGoOn() override {
        auto* const tool = FindStepTool<xTeethLibraryPlacementWidget>();
        return !tool || Change(tr("Mirror Teeth"), SetMirror(tool->GetMidline()));
    }
};

// Hides the mirroring button besides those hidden for the placement step; everything else comes
// from TTeethSetupPanel.
class TTeethLibraryChainPanel : public TTeethSetupPanel {
public:
    TTeethLibraryChainPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent)
        : TTeethSetupPanel(workflow, form, parent) {
        HideButtons({"btnReplace", "btnMirrorTeeth", "btnGingivalAttachments", "btnReferencePlanes",
                     "btnReferenceLines", "btnExportTeethLibrary"});
    }
};

class TTeethLibraryGingivalAttachmentsPanel : public TTeethSetupPanel {
public:
    TTeethLibraryGingivalAttachmentsPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent)
        : TTeethSetupPanel(workflow, form, parent) {
        HideButtons({"btnReplace", "btnDeleteTooth", "btnMirrorTeeth", "btnGingivalAttachments", "btnReferencePlanes",
                     "btnReferenceLines", "btnManualMode", "btnChainMode", "btnAnatomicalMode", "btnReorientate",
                     "btnInterdentalCut", "btnOcclusionCut", "btnExportTeethLibrary"});
        // Neck editing is started by the panel itself, so its button is among the hidden ones.
        dispatch([this] { EditNecks(); });
    }
};

/// An arrow for each tooth, along which it comes off, with what is hidden from there.
class TTeethLibraryInsertDirectionsPanel : public SetupPanel {
public:
    TTeethLibraryInsertDirectionsPanel(SetupReconstruction& workflow, TMainForm&, QWidget* parent)
        : SetupPanel(workflow, parent) {
        page::Text(m_items, "lblHelp", tr("Drag the arrow to where the tooth comes off, or look at it from there."))
            ->setWordWrap(true);
        // The queued connection runs act from the event loop, after the button has finished
        // handling its click.
        const auto button = [this](const char* name, const QString& text, const std::function<void()>& act) {
            connect(page::Button(m_items, name, text), &QToolButton::clicked, this, act, Qt::QueuedConnection);
        };
        button("btnFromView", tr("Set Insert Direction From View"), [this] {
            if (!Tool()) return;
            // The tool turns first and is then read back, so what is stored is what it shows.
            Tool()->SetInsertDirectionFromView();
            Keep(Tool()->GetDirection());
        });
        button("btnReset", tr("Reset Insert Direction"), [this] {
            Keep({});
            Follow();
        });
        m_items->addStretch();
        m_chart->SetSingleSelection();
        m_chart->SelectionChanged = [this] { Follow(); };
        ShowJaw(Jaw());
    }
    // Dragged captures this panel, so it is emptied here in case the tool outlives the panel.
    ~TTeethLibraryInsertDirectionsPanel() override {
        if (Tool()) Tool()->Dragged = {};
    }

private:
    static xVolumeUndercutWidget* Tool() { return FindStepTool<xVolumeUndercutWidget>(); }
    // 0 means that no tooth is selected; it can't clash with a tooth, as the numbers start at 11.
    int Tooth() const { return m_chart->GetSelection().empty() ? 0 : m_chart->GetSelection().front(); }
    // SetSelectable drops a selected tooth that this jaw lacks. With 11 selected and a lower jaw
    // whose first Body is 31, the selection becomes empty and 31 is chosen. SetSelection doesn't
    // call SelectionChanged, hence the call of Follow.
    void OnJawShown() override {
        std::vector<int> present;
        for (const auto& [part, mesh] : m_workflow.TakeJaw(Jaw()).meshes)
            if (part.first == Body) present.push_back(part.second);
        m_chart->SetPresent(present);
        m_chart->SetSelectable(present);
        if (!Tooth() && !present.empty()) m_chart->SetSelection({present.front()});
        Follow();
    }
    void Follow() {
        auto* const tool = StartStepTool<xVolumeUndercutWidget>(m_workflow.Find({Body, Tooth()}, Jaw()));
        if (!tool) return;
        tool->SetDirection(DirectionOf(m_workflow.TakeJaw(Jaw()), Tooth()));
        tool->Dragged = [this] {
            // The tool is looked up again inside the dispatched call, not captured, so one that
            // has gone by then isn't touched.
            dispatch([this] {
                if (Tool()) Keep(Tool()->GetDirection());
            });
        };
    }
    // The direction goes to the tooth selected at the time of this call.
    void Keep(const ml::vec3d& direction) { Change(tr("Insert Direction"), SetDirection(Jaw(), Tooth(), direction)); }
};

}  // namespace

void RegisterTeethLibraryPanels() {
    RegisterSetupPanel<TTeethLibraryPlacementPanel>("TeethLibraryPlacement");
    RegisterSetupPanel<TTeethLibraryChainPanel>("TeethLibraryChain");
    RegisterSetupPanel<TTeethLibraryInsertDirectionsPanel>("TeethLibraryInsertDirections");
    RegisterSetupPanel<TTeethLibraryGingivalAttachmentsPanel>("TeethLibraryGingivalAttachments");
    // The cast to a reference throws std::bad_cast for another kind of workflow, so Table.element
    // must belong to a SetupReconstruction.
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ExportTeethLibrary(dynamic_cast<SetupReconstruction&>(workflow), form);
    });
}
