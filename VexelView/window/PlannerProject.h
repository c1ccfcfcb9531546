#pragma once

#include <QString>
#include <functional>
#include <vector>

class xVarororAzerudiDocument;

/// Keeps the plan of one window in files. The project's module gives each window one; without it nothing can be saved.
/// Whoever implements it tells the user about failures, so that the window only needs the outcome.
class IxPlannerProject {
public:
    virtual ~IxPlannerProject() = default;

    /// Something changed since the last save.
    virtual bool ShouldProjectBeSaved() const = 0;
    /// Under the present name, or the one given. True only when everything is on disk.
    virtual bool SaveProjectFile(const QString& name) = 0;
    /// Goes on with a numbered copy. False when it wasn't saved.
    virtual bool CloneProjectFile() { return false; }
    /// False when nothing of it could be read.
    virtual bool LoadProjectFile(const QString& path, const QString& second) = 0;
    /// Goes on with the patient's other jaw, whose plan is a project of its own; a new one starts with the scans alone.
    /// False when the user stopped it.
    virtual bool SwitchProjectFile() { return false; }
    /// The window is complete: save in the background from now on.
    virtual void StartAutosave() {}
    /// A good moment for the next background save, if one is due.
    virtual void TriggerAutosave() {}

    /// Puts work into the plan that a page still has. Before the user's own saves, not before those in the background.
    std::function<void()> BeforeSave;

    /// What a page keeps in the project's document beside the plan, below a tag of its own. It is called with an empty
    /// document when a new plan begins.
    struct Kept {
        std::function<void(xVarororAzerudiDocument&)> Save;
        std::function<void(const xVarororAzerudiDocument&)> Load;
    };
    std::vector<Kept> KeptByPages;
};
