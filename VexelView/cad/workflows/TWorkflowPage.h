#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/cad/xVexelCADPlanner.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TBaseWizard.h"

class QLabel;
class QMenu;
class QStackedWidget;
class QToolButton;
class QVBoxLayout;
class HubVisit;
class TMultilineLabel;
class ToothNumberLabels;
class ToothSlices;
class TProjectSetupWizard;
class TReconstructionSetupWizard;
class xReconstructionBase;
class xVisualObject;

/// What a page of workflows is for.
struct WorkflowPlace {
    /// With an element's name the page is for that workflow alone: it takes up the one in the project or begins it with
    /// this case, and has no list of others.
    QString element = {};
    std::function<Result<WorkflowCase>()> begin = {};
    /// With some of them in the project: the number of the one to take up, -1 to begin another, nothing to leave the
    /// page. Without this the last one is taken up.
    std::function<std::optional<int>(const std::vector<xReconstruction*>& known)> choose = {};
    std::function<void(const xReconstruction& workflow)> begun = {};
};

/// The page that serves every workflow: the list of those in the project, and the steps of the one that is open. A
/// step's table names its title, its panel and its ways on.
class TWorkflowPage : public TBaseWizard {
    Q_OBJECT

public:
    TWorkflowPage(TMainForm& form, xVexelCADPlanner& cad, TLayoutType layout, WorkflowPlace place);
    /// Adds such a page to a window that has the CAD module. The record needs its mode, which has its own project
    /// files.
    static void Add(TMainForm& form, PlannerPage page, WorkflowPlace place = {});
    /// The one that the window shows; null while another page is open.
    static TWorkflowPage* FindOpen(TMainForm& form);
    ~TWorkflowPage() override;
    /// Of the area that the panel is scrolled in.
    static void ScrollToTop(const QWidget& panel);

    void onShow() override;
    /// Leads the open workflow back to a step on its way, once what asks for it is done. `arrived`, which may be empty,
    /// changes something there before the step's panel opens; `opened` gets that panel. "Apply Changes" then leads on
    /// again.
    void GoBackTo(int step, std::function<void()> arrived, std::function<void(QWidget& panel)> opened);
    /// From the hub of the open workflow (Workflow::hub) to the step where that choice leads.
    void OpenTool(int choice) {
        dispatch([this, choice] { Next(choice); });
    }
    /// From the step of a workflow to a new one; the step is there again when the user adds none. `design`: the key of
    /// the only one that is offered; empty: all are.
    void AddReconstruction(const QString& design = {});
    /// To the list of workflows.
    void LeaveWorkflow();
    /// Goes on with another workflow of the project.
    void OpenWorkflow(int id);
    /// Begins with a scan instead of a plan.
    void OpenScan(const QString& file);
    /// All tools for one object take the step's place until the user goes on.
    void EditObject(int id);
    /// What can be done with an object of the step that is open.
    void AddEntries(QMenu& menu, const xVisualObject& object);
    /// And with a workflow of the list.
    void AddEntries(QMenu& menu, const xReconstructionBase& design);

private:
    void Open();
    void Close();
    void AddActivation(QMenu& menu, const xReconstructionBase& owner);
    bool GoOn(int direction);
    void Next(int choice);
    void Return();
    /// Back from the first step. What was only begun doesn't stay in the project.
    void Abandon(xReconstruction& workflow);
    void Finish();
    void Rename(xReconstruction& workflow);
    void Leave();
    void Begin();
    std::vector<xReconstruction*> FindOwn() const;
    void ShowProject();
    void ShowSetup();
    void ShowStep();
    void ShowPanel();
    void ClosePanel();
    void ShowButtons();
    void Follow(xReconstruction* workflow);
    xVisualObject* Edited() const;
    void OpenAside(const WorkflowPanels::Aside* aside);
    void AddAsideButtons();
    /// The panel that stands in for the step's; null when there is none.
    const WorkflowPanels::Aside* Aside() const;
    /// Those that the button for the next step offers.
    std::map<int, QString> Ways() const;
    /// The open one; null while the list is shown.
    xReconstruction* Workflow() const;

    TMainForm& m_form;
    xVexelCADPlanner& m_cad;
    const TLayoutType m_layout;
    const WorkflowPlace m_place;
    QStackedWidget* m_pages;
    TReconstructionSetupWizard* m_setup;
    TProjectSetupWizard* m_project;
    QWidget* m_step;
    QLabel* m_title;
    TMultilineLabel* m_name;
    QToolButton *m_rename, *m_return;
    QVBoxLayout* m_items;
    QWidget *m_picture = nullptr, *m_panel = nullptr, *m_asides = nullptr;
    struct {
        const WorkflowPanels::Aside* panel = nullptr;
        int workflow = -1;
        QString step;  ///< it goes with the step
    } m_aside;
    struct {
        int workflow = -1, step = 0;
    } m_left;  ///< where the user went back from, for something else
    std::unique_ptr<ToothNumberLabels> m_numbers;
    std::unique_ptr<ToothSlices> m_slices;
    std::unique_ptr<HubVisit> m_visit;      ///< while a workflow with a hub is open
    int m_workflow = -1;                    ///< its number
    int m_begun = -1;                       ///< of one in which nothing was done yet
    xReconstruction* m_followed = nullptr;  ///< tells when it has changed
    bool m_asked = false;
};

/// Adds the page to planning windows that have the CAD module.
void RegisterWorkflowPage();
