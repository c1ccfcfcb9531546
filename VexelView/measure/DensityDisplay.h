#pragma once

#include <map>
#include <memory>

#include "VexelView/views/viewTypes.h"

class ViewHost;
class xViewWidgetBase;

/// Colours the bone around every implant by its density, in the slices that run across or along the implant.
class DensityDisplay {
public:
    explicit DensityDisplay(ViewHost& host);
    ~DensityDisplay();

    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event);

private:
    class Overlay;
    ViewHost& m_host;
    std::map<xViewWidgetBase*, std::unique_ptr<Overlay>> m_overlays;
};
