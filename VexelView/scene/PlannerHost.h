#pragma once

#include <QColor>
#include <QString>
#include <functional>
#include <optional>

#include "VexelView/core/TUndoObject.h"
#include "VexelView/scene/ObjectTypes.h"
#include "VexelView/scene/PlannerViews.h"

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"  // the names say what is handed over

class TControl3DCollection;
class TObject3D;
class TObject3DCollection;
class TRawData;

/// What plan objects, controls and their collections ask of the planning window. The window answers what it
/// has; a host without windows, such as a test or an export, leaves the rest at its quiet default.
/// The host outlives everything that it was given to.
class PlannerHost {
public:
    virtual ~PlannerHost() = default;

    // What the window holds. Each may be missing.
    virtual TRawData* Volume() const { return nullptr; }
    virtual TObject3DCollection* Items3D() const { return nullptr; }  ///< implants, pins, nerves, curves, meshes
    virtual TObject3DCollection* Items2D() const { return nullptr; }  ///< measurements and annotations
    virtual TControl3DCollection* Controls() const { return nullptr; }
    virtual TObject3D* GetCurrentCPR() const { return nullptr; }  ///< the panoramic curve in use
    /// The selected implant (1) or pin (2) nearest to a point, with its upward direction; 0 when none is selected.
    virtual int GetClosestImplant(const VolumePoint& point, VolumePoint& origin, VolumeVector& up) const { return 0; }

    // The view layout.
    virtual TLayoutType GetLayoutType() const { return _NOT_DEFINED_TYPE; }
    virtual TDesktopView GetDesktopView() const { return _DEFAULT_DESK; }
    /// `anyState`: also a window that the present arrangement hides.
    virtual IxPresenterWindow* FindPresenterWindow(TImageType type, bool anyState) const { return nullptr; }
    virtual IxPresenterWindow* FindTMJWindow(TImageType type) const { return nullptr; }
    virtual bool IsCPRLayout() const { return false; }
    virtual bool IsMaxillaOrientation() const { return false; }

    // Redraw.
    virtual void Draw() {}               ///< every view
    virtual void SetIsSceneChanged() {}  ///< the next 3-D picture can't reuse the last
    virtual void UpdateToolbar() {}
    virtual void OnVolumeContrastChanged() {}  ///< of the 3-D picture, by dragging in it
    /// The panoramic curve is drawn on the main axial view, whose plane moved.
    virtual void OnCurveViewMoved() {}

    // What happened to an object.
    virtual void OnItemChange(TObject3D* item, bool updateGroups) {}
    virtual void OnItemAdded(TObject3D* item) {}
    virtual void OnItemMoved(TObject3D* item) {}
    /// Flagged as deleted and hidden; undo may bring it back.
    virtual void OnItemDeleted(TObject3D* item) {}
    /// Last call for references to an object that is about to be destroyed.
    virtual void OnItemDestroyed(TObject3D* item) {}
    virtual void OnItemSelect(TObject3D* item, bool updateLists) {}
    virtual void OnChangeItemCount() {}
    virtual void SetItemVisibility(TObject3D* item, bool visible) {}
    virtual void RemoveFromItemSelector(const QString& name) {}
    virtual void ClearItemSelector() {}

    // Bookmarks of the layout. Measurements have one each, under their name.
    virtual bool HasBookmark(const QString& name) const { return false; }
    virtual void SaveBookmark(const QString& name) {}
    virtual void RenameBookmark(const QString& from, const QString& to) {}
    virtual void DeleteBookmark(const QString& name) {}
    virtual void DeleteAllBookmarks() {}

    // Undo: start, change the object, end with the number that start gave.
    virtual int StartUndoOperation(TUndoObject* object, const QString& name, int kind = 0) { return 0; }
    virtual bool EndUndoOperation(int number, int kind = 0) { return false; }

    // Talking to the user.
    virtual void ShowInfo(const QString& text) {}  ///< in the status line; empty: nothing is to be done
    virtual void ShowProgress(int percent) {}
    virtual void ReportError(const QString& text) {}  ///< logs it and shows a box
    /// One gathered warning about the plan, such as implants that touch. It replaces the last one; empty takes it back.
    virtual void ShowWarning(const QString& text) {}
    /// `preview` hears every colour that the user points at. No value: cancelled.
    virtual std::optional<QColor> ChooseColor(const QColor& start, const std::function<void(const QColor&)>& preview) {
        return std::nullopt;
    }
    virtual std::optional<QString> ChooseText(const QString& caption, const QString& start) { return std::nullopt; }
    /// Where to write a file; empty when the user cancelled. `filter` as in file dialogs.
    virtual QString ChooseSaveFile(const QString& caption, const QString& start, const QString& filter) { return {}; }
    virtual bool Ask(const QString& title, const QString& question) { return false; }
    /// The same for what could harm a patient when it is agreed to unread: Enter says no.
    virtual bool AskCautiously(const QString& title, const QString& question) { return Ask(title, question); }

    // The project. Each window has a private folder, which goes with it.
    virtual QString ProjectName() const { return {}; }
    virtual QString ProjectFolder() const { return {}; }
    virtual QString PrivateFolder() const { return {}; }
    /// The plan was opened from a disc and can't lose implants or pins.
    virtual bool IsCDMode() const { return false; }
};

#pragma GCC diagnostic pop
