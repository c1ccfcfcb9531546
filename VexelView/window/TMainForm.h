#pragma once

#include <QMainWindow>
#include <QTemporaryDir>
#include <functional>
#include <memory>
#include <optional>

#include "VexelView/core/TUndoList.h"
#include "VexelView/core/VolumeSource.h"
#include "VexelView/entry/PlannerEntry.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TObject3D.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/ViewHost.h"
#include "foundation/dispatch/dispatch.h"

class CadModule;
class IxPlannerProject;
class PlannerPages;
class ReplayParticipant;
class T3DEngine;
class TLayoutManager;
class TMainTabWidget;
class TUpperToolbar;
class WarningBar;
class vtkTransform;
struct PlannerPage;

/// What the browser shares with the planning window. The pointers may be null.
struct PlannerServices {
    ssc::Client* Client = nullptr;
    STLLibraryManager* Library = nullptr;
    ProjectController* Projects = nullptr;
    ProjectExtraInfo Extra;
    EProjectSaveMode SaveMode = EProjectSaveMode::Ordinary;
    int Flags = 0;
    /// Hidden while the planner is open; shown again when it closes.
    QPointer<QWidget> Browser;
};

/// The planning window, one for each opened study. It owns the volume, the plan and the views, and answers what they
/// and the modules above it ask. The order of its start: construct, LoadRawData, ShowForTheFirstTime.
class TMainForm : public QMainWindow, public ViewHost, public qv::enable_dispatch_t {
    Q_OBJECT

public:
    explicit TMainForm(PlannerServices services = {}, QWidget* parent = nullptr);
    ~TMainForm() override;

    // Start.
    Status LoadRawData(VolumeSource source);
    void ShowForTheFirstTime();
    /// The patient as the browser or a project has him.
    void parseAllDicomData(const QString& text, bool fromProject);

    // The plan and the views. Names are shared by everything that works with the window.
    std::unique_ptr<TObject3DCollection> Item3DCollection, Item2DCollection;
    std::unique_ptr<TControl3DCollection> Control3DCollection;
    std::unique_ptr<TLayoutManager> LayoutManager;  ///< null until the window is shown
    TUpperToolbar* UpperToolbar = nullptr;
    TMainTabWidget* MainTabWidget = nullptr;
    const std::unique_ptr<PlannerPages> Pages;  ///< what the window knows of them
    /// The one that is open.
    const PlannerPage& GetPage() const;
    std::unique_ptr<IxPlannerProject> Project;  ///< null: nothing can be saved
    std::unique_ptr<CadModule> Cad;             ///< null: there is none
    PlannerServices Services;
    /// Takes a scan's file into the CAD project. Null: there is no CAD module.
    std::function<void(const QString& file)> OpenScan;
    QWidget* ViewArea() const { return m_viewArea; }
    T3DEngine* Engine() const { return m_engine.get(); }
    TUndoList& UndoList() { return m_undo; }

    QString ProjectFileName, StudyUid;
    QString DicomPatientName, DicomBirthDate, DicomReferringPhysician, DicomStudyDate;
    void SetProject(const QString& folder, const QString& name);
    /// The device's grey values can be read as densities.
    bool BoneDensityShown = true;

    // Commands.
    /// Empty: under the present name. False when it wasn't saved; the user knows why.
    bool SaveProjectFile(const QString& name = {});
    bool IsModified() const;
    bool Undo();  ///< whether more can be undone
    void Redo();
    void ClearUndoStack();
    /// Brings the buttons in line with the plan's history.
    void ShowUndo();
    void ChooseLayout();
    void FinishCPRCurve() override;
    void FinishPoly() override;

    // What the layout manager and the pages report.
    void AfterDesktopViewChange();
    /// The volume was flipped, turned or resampled: plan objects follow `transform`, the views show it.
    void AfterDatasetModified(vtkTransform* transform);
    void UpdateCursorTool();
    void UpdateProjectInfo();

    // PlannerHost.
    TRawData* Volume() const override { return m_volume.get(); }
    TObject3DCollection* Items3D() const override { return Item3DCollection.get(); }
    TObject3DCollection* Items2D() const override { return Item2DCollection.get(); }
    TControl3DCollection* Controls() const override { return Control3DCollection.get(); }
    TObject3D* GetCurrentCPR() const override;
    int GetClosestImplant(const VolumePoint& point, VolumePoint& origin, VolumeVector& up) const override;
    bool IsMaxillaOrientation() const override;
    TLayoutType GetLayoutType() const override;
    TDesktopView GetDesktopView() const override;
    IxPresenterWindow* FindPresenterWindow(TImageType type, bool anyState) const override;
    IxPresenterWindow* FindTMJWindow(TImageType type) const override;
    bool IsCPRLayout() const override;
    void Draw() override;
    void SetIsSceneChanged() override;
    void OnCurveViewMoved() override;
    void UpdateToolbar() override;
    void OnItemChange(TObject3D* item, bool updateGroups) override;
    void OnItemAdded(TObject3D* item) override;
    void OnItemMoved(TObject3D* item) override;
    void OnItemDeleted(TObject3D* item) override;
    void OnItemDestroyed(TObject3D* item) override;
    void OnItemSelect(TObject3D* item, bool interactive) override;
    void OnChangeItemCount() override;
    void SetItemVisibility(TObject3D* item, bool visible) override;
    bool HasBookmark(const QString& name) const override;
    void SaveBookmark(const QString& name) override;
    void RenameBookmark(const QString& from, const QString& to) override;
    void DeleteBookmark(const QString& name) override;
    void DeleteAllBookmarks() override;
    int StartUndoOperation(TUndoObject* object, const QString& name, int kind = 0) override;
    bool EndUndoOperation(int number, int kind = 0) override;
    void ShowInfo(const QString& text) override;
    void ReportError(const QString& text) override;
    void ShowWarning(const QString& text) override;
    std::optional<QColor> ChooseColor(const QColor& start, const std::function<void(const QColor&)>& preview) override;
    std::optional<QString> ChooseText(const QString& caption, const QString& start) override;
    QString ChooseSaveFile(const QString& caption, const QString& start, const QString& filter) override;
    bool Ask(const QString& title, const QString& question) override;
    bool AskCautiously(const QString& title, const QString& question) override;
    QString ProjectName() const override { return m_projectName; }
    QString ProjectFolder() const override { return m_projectFolder; }
    QString PrivateFolder() const override { return m_private.path() + '/'; }
    bool IsCDMode() const override { return Services.Flags & 1; }

    // ViewHost.
    QWidget* CreateToolbar(TPresenterWindow* window, ToolbarKind kind) override;
    void UpdateToolbar(TPresenterWindow* window) override;
    void ShowContextMenu(TPresenterWindow* window, QPoint global) override;
    bool ShowObjectPopup(TObject3D* object, QPoint global) override;
    void ClearSelection() override;
    /// Set while data sets are matched by points: takes the place that the user clicked.
    std::function<void(int x, int y, xViewWidgetBase* view)> PointMatching;
    bool IsPointMatchingMode() const override { return PointMatching != nullptr; }
    void AddMarker(int x, int y, xViewWidgetBase* view) override { PointMatching(x, y, view); }

public slots:
    void InfoChangeOnButtonEnter();

signals:
    /// The window accepts its end and will be deleted.
    void closed();

protected:
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool InitLayout();
    TObject3D* Curve(TObjectType subType) const;
    void FollowCurve();
    void FollowCross();

    std::unique_ptr<TRawData> m_volume;
    std::unique_ptr<T3DEngine> m_engine;
    TUndoList m_undo;
    QWidget* m_viewArea = nullptr;
    WarningBar* m_warning = nullptr;
    QTemporaryDir m_private;
    std::unique_ptr<ReplayParticipant> m_replay;
    QString m_projectFolder, m_projectName;
    bool m_alongCurve = false;  ///< upright slices stand across a panoramic curve
};
