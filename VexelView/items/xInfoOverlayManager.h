#pragma once

#include <QPointer>
#include <map>

#include "VexelView/views/viewTypes.h"
#include "VexelView/views/xEventManager.h"

class TItem3DCollection;
class ViewHost;

/// Panels that tell of the implants, one in each view that shows them. They go with the implants, and glide to where
/// none covers another once the view stands still.
class xInfoOverlayManager : public IxViewWidgetCameraEvent {
public:
    enum Mode { Nothing = 0, Names = 1, Angles = 2 };

    xInfoOverlayManager(ViewHost& host, TItem3DCollection& plan);
    ~xInfoOverlayManager() override;

    void setMode(int mode);
    /// From any implant; cheap when several tell of the same frame.
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event);
    void OnCameraChanged(IxViewWidgetCameraEvent* sender, xViewWidgetBase* view) override;

private:
    class Panels;

    ViewHost& m_host;
    TItem3DCollection& m_plan;
    int m_mode = Names;
    std::map<xViewWidgetBase*, QPointer<Panels>> m_views;
};
