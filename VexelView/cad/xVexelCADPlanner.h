#pragma once

#include <QPointer>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/io/StudyFrame.h"
#include "VexelCAD/io/project/TMode.h"
#include "VexelView/project/CadFiles.h"
#include "VexelView/window/CadModule.h"

class GuideRegion;
class PatientPicture;
class PlanVolume;
class ReviewTools;
class SurfaceColors;
class TMainForm;
class T3DToolbarCAD;
class TObjectsTreeListWidget;
class TToolPanel;
class ToolPanelInput;
struct PlannerPage;
class xDataset;
class xDocument;
class xViewLayout;
class xViewWidget;

/// The CAD module in a planning window. Its views stand over the planner's while a step of CAD work is open. The
/// document stays loaded, with its history, as long as the steps that are opened share a mode. What they design is
/// there again when the mode is opened the next time, and goes into the project.
class xVexelCADPlanner : public CadModule, public IxCadProject, private IxUndoManagerEvent {
public:
    /// What a page does in the module. Its mode is in the window's record of it.
    struct Step {
        std::function<void()> opened = {}, closed = {};  ///< each time; the document and the views are there
        std::function<bool(int direction)> goOn = {};    ///< see CadModule::GoOn
        bool passing = false;                            ///< nothing of it is kept
        std::function<bool()> mayLeave = {};             ///< see CadModule::MayLeave
        /// Before `opened`, but only the first time after the document was loaded: brings it in line with the plan.
        std::function<void()> loaded = {};
        const PlannerPage* page = nullptr;  ///< set by AddStep
    };

    explicit xVexelCADPlanner(TMainForm& form);
    ~xVexelCADPlanner() override;
    /// The window's; null without the module.
    static xVexelCADPlanner* Of(TMainForm& form);

    /// For a page that the window knows.
    void AddStep(TLayoutType layout, Step step);
    xDocument& GetDocument() const { return *m_document; }
    /// Null while it isn't loaded.
    xViewLayout* GetViews() const { return m_views; }

    void EnterStep(TLayoutType step) override;
    bool IsLoaded() const override { return m_views != nullptr; }
    bool GoOn(int direction) override;
    bool MayLeave() override;
    void Undo() override;
    void Redo() override;
    void ResetView() override;
    void SetContrastMode(bool on) override;
    void SetInfoVisibility(bool visible) override;
    void ChooseLayout() override;
    /// The CT in the space view; null without one.
    PlanVolume* GetVolume() const { return m_volume.get(); }

    bool IsModified() const override;
    void SetSaved() override;
    std::pair<QString, QString> GetOpenStep() const override;
    Result<std::vector<DesignRecord>> GetDesigns() const override;
    Result<cadfiles::Snapshot> TakeFiles() override;
    Status OpenFiles(const QString& folder, const QString& name) override;

private:
    void Load(const Step& step);
    /// From a step to another one of its mode.
    void Switch(const Step& step);
    void Open(const Step& step);
    /// Puts into a view what all of its kind have.
    void Dress(xViewWidget& view);
    void Unload(bool keep);
    /// What the window designed so far lies in its private folder.
    QString Folder() const;
    /// How the plan lay when the newest design was begun: so the module shows it.
    std::optional<studyframe::Matrix> FindBegun(TMode mode) const;
    void LoadDesign();
    Status StoreDesign();
    /// Adds the panorama along the plan's curve. False when there is none.
    bool AddPanorama();
    void ShowUndo();
    void OnUndoManagerChange(IxUndoManagerEvent*, TUndoManager) override { ShowUndo(); }
    void OnUndoManagerPop(IxUndoManagerEvent*) override { ShowUndo(); }

    TMainForm& m_form;
    std::map<TLayoutType, Step> m_steps;
    std::unique_ptr<xDocument> m_document;
    std::unique_ptr<xDataset> m_dataset;
    std::unique_ptr<ToolPanelInput> m_panels;
    std::unique_ptr<GuideRegion> m_region;
    QPointer<T3DToolbarCAD> m_toolbar;
    QPointer<TObjectsTreeListWidget> m_tree;
    QPointer<TToolPanel> m_tools;
    QPointer<ReviewTools> m_review;
    std::unique_ptr<SurfaceColors> m_colors;
    std::unique_ptr<PlanVolume> m_volume;
    std::unique_ptr<PatientPicture> m_picture;
    QPointer<QWidget> m_cover;
    xViewLayout* m_views = nullptr;
    const Step* m_open = nullptr;
    std::set<const Step*> m_greeted;           ///< have seen the document since it was loaded
    std::optional<TViewLayout> m_chosenViews;  ///< by the user
    bool m_modified = false;
    unsigned long long m_unchanged = 0;  ///< the document's revision that needs no saving
};

/// Adds the module to planning windows.
void RegisterCadModule();
