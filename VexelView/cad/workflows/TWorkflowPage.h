#pragma once

#include "VexelView/cad/xVexelCADPlanner.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class QLabel;
class QStackedWidget;
class QVBoxLayout;
class TReconstructionSetupWizard;
class xReconstruction;

/// The page of the CAD project: the list of its workflows, and the steps of the one that is open. It serves every
/// workflow. A step's table names its title, its panel and its ways on.
class TWorkflowPage : public TBaseWizard {
    Q_OBJECT

public:
    TWorkflowPage(TMainForm& form, xVexelCADPlanner& cad);
    ~TWorkflowPage() override;

    void onShow() override;

private:
    void Open();
    void Close();
    bool GoOn(int direction);
    void Next(int choice);
    void Finish();
    void ShowSetup();
    void ShowStep();
    void ShowPanel();
    void ClosePanel();
    void ShowButtons();
    void Follow(xReconstruction* workflow);
    /// The open one; null while the list is shown.
    xReconstruction* Workflow() const;

    TMainForm& m_form;
    xVexelCADPlanner& m_cad;
    QStackedWidget* m_pages;
    TReconstructionSetupWizard* m_setup;
    QLabel *m_title, *m_name;
    QVBoxLayout* m_items;
    QWidget* m_panel = nullptr;
    int m_workflow = -1;                    ///< its number
    xReconstruction* m_followed = nullptr;  ///< tells when it has changed
    bool m_asked = false;
};

/// Adds the page to planning windows that have the CAD module.
void RegisterWorkflowPage();
