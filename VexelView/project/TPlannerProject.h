#pragma once

#include <functional>
#include <future>
#include <memory>

#include "VexelView/project/PlanContent.h"
#include "VexelView/project/SaveNameDialog.h"
#include "VexelView/window/PlannerProject.h"
#include "foundation/dispatch/dispatch.h"

class TMainForm;
class IxCadProject;
class TProjectAutoSave;

/// Saves and opens the plan of one window. Every save replaces all files of a project or none.
class TPlannerProject : public IxPlannerProject, public qv::enable_dispatch_t {
public:
    explicit TPlannerProject(TMainForm& form);
    ~TPlannerProject() override;
    TMainForm& Form() const { return m_form; }

    bool ShouldProjectBeSaved() const override;
    /// Without a name the user is asked for one, and before he loses an older project.
    bool SaveProjectFile(const QString& name) override;
    bool LoadProjectFile(const QString& path, const QString& second) override;
    bool SwitchProjectFile() override;
    /// What the project of the other jaw is called.
    static QString OppositeName(const QString& name, bool maxilla);
    /// Under the next numbered name.
    bool CloneProjectFile() override;
    static QString CloneName(const QString& name);

    void StartAutosave() override;
    void TriggerAutosave() override;
    /// Writes the plan as it is now under another name, in the background. `done` is called when that went well and the
    /// user hasn't saved since.
    void SaveAside(const QString& name, std::function<void()> done);
    /// Waits for the background.
    void FinishWriting();

private:
    IxCadProject* Cad() const;  ///< null: nothing is designed
    OrderedProject OrderOf() const;
    void UpdateOrder();
    bool MayReplace(const QString& name, bool chosen);
    bool Write(const QString& name);
    void Report(const Failure& failure);
    void ShareCustomViews(const QString& folder);

    TMainForm& m_form;
    PlanContent m_content;
    VoxelFile m_voxels, m_asideVoxels;
    QString m_damaged;         ///< name of the project that was opened with parts missing
    bool m_viewsRead = false;  ///< the named views of the patient are in the window
    bool m_reported = false;
    int m_saves = 0;  ///< by the user
    std::future<void> m_writing;
    std::unique_ptr<TProjectAutoSave> m_autosave;
};

/// Gives every planning window its keeper. `main` calls it before the first one opens.
void RegisterProject();
