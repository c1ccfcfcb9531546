#pragma once

#include <QWidget>

#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"
#include "VexelCAD/tools/base/Preview.h"
#include "foundation/dispatch/dispatch.h"

class QHBoxLayout;
class QLabel;
class QToolButton;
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
    void OnJawShown() override { Follow(); }
    void OnToothChosen();
    void ShowMenu(int tooth);
    static void Remove(TeethMarks& marks, int tooth);
    void Follow();

    QLabel* lblHelp;
    Preview m_preview;
};

/// The teeth are arranged.
class TTeethSetupPanel : public SetupPanel {
public:
    TTeethSetupPanel(SetupReconstruction& workflow, TMainForm& form, QWidget* parent);
    ~TTeethSetupPanel() override;

private:
    void OnJawShown() override;
    void OnToothChosen();
    /// The one that the handles hold; 0: none.
    int Tooth() const;
    void ShowTeeth();
    void ShowMenu(int tooth);
    void Start(TTool tool);
    /// Beside the modes: the tool for something else, on an object of the jaw. Null when it can't be started.
    template <class Tool>
    Tool* StartOther(const Part& part);
    void Delete(const std::vector<int>& teeth);
    void Mirror();
    void CutOcclusion();
    /// Where the gum begins on the teeth. Goes on until another tool is chosen.
    void EditNecks();
    void AddReferenceButton(QHBoxLayout* row, const Role& kind);
    /// Reference planes that stand elsewhere in the plan may come back from there.
    void AskForPlannedPlanes();
    void Replace();
    void Export();

    TMainForm& m_form;
    std::map<TTool, QToolButton*> m_modes;
};

void RegisterTeethPanels();
