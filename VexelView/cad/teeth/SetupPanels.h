#pragma once

#include <QToolButton>
#include <QWidget>

#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "foundation/dispatch/dispatch.h"

class QHBoxLayout;
class QLabel;
class QVBoxLayout;
class TMainForm;
class TSelectTeethWidget;
class xSetTeethMarkersWidget;

using SetupReconstruction = Reconstruction<SetupDesign>;

/// What the steps of a setup have in common: the chart of the teeth, and the jaw that is worked on.
class SetupPanel : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT

protected:
    SetupPanel(SetupReconstruction& workflow, QWidget* parent);

    int Jaw() const;
    virtual void OnJawShown() = 0;
    void ShowJaw(int jaw);
    /// As one step of undo. Tells why it can't be done.
    bool Change(const QString& what, const Act<SetupDesign>& act);

    SetupReconstruction& m_workflow;
    QVBoxLayout* m_items;
    TSelectTeethWidget* m_chart;

private:
    std::map<int, QToolButton*> m_jaws;
};

/// Where teeth stand or are to stand.
class TSetTeethMarkersPanel : public SetupPanel {
public:
    TSetTeethMarkersPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~TSetTeethMarkersPanel() override;

private:
    xSetTeethMarkersWidget* Tool() const;
    void OnJawShown() override;
    /// For the teeth that were chosen before: where they stand in the CT, if they were taken out of it already, or
    /// where the scan tells their places, or else the CT.
    void PlaceMarkers();
    std::map<int, MeshPtr> FindInCt() const;
    void OnToothChosen();
    void ShowMenu(int tooth);
    static void Remove(TeethMarks& marks, int tooth);
    void Follow();

    TMainForm& m_form;
    QLabel* lblHelp;
    Preview m_preview;
};

/// The teeth are arranged.
class TTeethSetupPanel : public SetupPanel {
public:
    TTeethSetupPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~TTeethSetupPanel() override;

protected:
    /// Across a plane that the user places.
    virtual void Mirror();
    /// Where the gum begins on the teeth. Goes on until another tool is chosen.
    void EditNecks();
    /// Beside the modes: the tool for something else, on an object of the jaw. Null when it can't be started.
    template <class Tool>
    Tool* StartOther(const Part& part);
    /// For steps that don't need all of it.
    void HideButtons(std::initializer_list<const char*> names);
    /// Tools that sculpt the tooth that is held. Bought ones keep their shapes.
    void AddSculpting();

private:
    void OnJawShown() override;
    void OnToothChosen();
    /// Its tooth stands out in the view while the mouse is on the chart's.
    void OnToothPointed(int tooth);
    /// The one that the handles hold; 0: none.
    int Tooth() const;
    void ShowTeeth();
    void ShowHidden();
    void ShowMenu(int tooth);
    void Start(TTool tool);
    /// Changes teeth and starts their tool anew, for `then` or for those that are chosen. Both is one step of undo.
    void ChangeTeeth(const QString& what, const Act<SetupDesign>& act, const std::vector<int>& then);
    void Delete(const std::vector<int>& teeth);
    void CutOcclusion();
    void CutInterdental();
    void AddReferenceButton(QHBoxLayout* row, const Role& kind);
    void AddFollower(QHBoxLayout* row, const char* name, const QString& title, const char* element, const char* design);
    /// Reference planes that stand elsewhere in the plan may come back from there.
    void AskForPlannedPlanes();
    /// Teeth that were marked in the plan since, or taken out of it.
    void AskForPlannedTeeth();
    /// Before the project is saved, unless the plan has the teeth as they are.
    void GiveToPlan();
    /// What a mock-up has made of the teeth.
    void AskForWaxedTeeth();
    void Replace();

    TMainForm& m_form;
    std::map<TTool, QToolButton*> m_modes;
    std::unique_ptr<BorrowedLook> m_pointed;
};

template <class Tool>
Tool* TTeethSetupPanel::StartOther(const Part& part) {
    auto& input = *xDocument::GetInputMode();
    const xMeshLabel* const object = m_workflow.Find(part, Jaw());
    if (!object || !input.SetTool(Tool::Kind, ToolFor(object), TToolLayer::Default, true, nullptr, true))
        return nullptr;
    for (const auto& [kind, button] : m_modes) button->setChecked(false);
    return FindStepTool<Tool>();
}

/// For the steps whose table names this panel.
template <class Panel>
void RegisterSetupPanel(const char* name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new Panel(dynamic_cast<SetupReconstruction&>(workflow), form, parent);
    });
}

/// As one of the user's own libraries, under a name that he can change when it is taken.
void ExportTeethLibrary(SetupReconstruction& workflow, TMainForm& form);
void RegisterTeethLibraryPanels();

void RegisterTeethPanels();
