#pragma once

#include <QPoint>
#include <QSize>

#include "VexelView/scene/PlannerHost.h"
#include "VexelView/views/viewTypes.h"
#include "VexelView/views/xActiveToolManager.h"
#include "VexelView/views/xEventManager.h"

class QWidget;
class TPresenterWindow;
class vtkProp;

#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"  // the names say what is handed over

/// What the views and their tools ask of the planning window, beyond what plan objects do. The window derives
/// from it; the defaults let views work on their own. It outlives the views.
class ViewHost : public PlannerHost {
public:
    xEventManager Events;
    xActiveToolManager Tools;

    /// A view was shown, hidden or drawn afresh, or is about to go. Every plan item hears of it here.
    virtual void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event);
    /// The camera moved: texts that the layout places in the view follow.
    virtual void CalcTextPosition(xViewWidgetBase* view) {}

    /// The plan object that a picked prop belongs to.
    virtual TObject3D* GetImplantFromVTKProp(vtkProp* prop) const;
    /// Shows an object's context menu. False when it has none.
    virtual bool ShowObjectPopup(TObject3D* object, QPoint global) { return false; }
    virtual void ShowContextMenu(TPresenterWindow* window, QPoint global) {}
    virtual void ClearSelection() {}

    /// The user ends an outline with the button over the view in which it is drawn.
    virtual void FinishPoly() {}
    virtual void FinishCPRCurve() {}
    /// While two data sets are matched by points, a click marks one, in slices with the space bar held.
    virtual bool IsPointMatchingMode() const { return false; }
    virtual void AddMarker(int x, int y, xViewWidgetBase* view) {}

    /// Toolbars that float over a window's views; null for none. The window becomes their parent.
    enum class ToolbarKind { Objects, Zapper };
    virtual QWidget* CreateToolbar(TPresenterWindow* window, ToolbarKind kind) { return nullptr; }
    using PlannerHost::UpdateToolbar;
    virtual void UpdateToolbar(TPresenterWindow* window) {}
};

#pragma GCC diagnostic pop
