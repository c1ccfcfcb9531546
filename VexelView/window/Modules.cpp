/*
 * Builds the plan's collections and the panoramic window from the modules' concrete classes, so
 * that callers see only the base types, and passes registration on to each module.
 */
#include "VexelView/window/Modules.h"

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/measure/Measuring.h"
#include "VexelView/measure/TItem2DCollection.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TPresenterWindowCPR.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/ViewHost.h"

std::unique_ptr<TObject3DCollection> modules::MakeItems3D(ViewHost& host) {
    return std::make_unique<TItem3DCollection>(host);
}

std::unique_ptr<TObject3DCollection> modules::MakeItems2D(ViewHost& host) {
    return std::make_unique<TItem2DCollection>(host);
}

TPresenterWindow2D* modules::MakePanoramaWindow(ViewHost& host, QWidget* parent) {
    return new TPresenterWindowCPR(host, parent);
}

// Both collections are taken by reference, so they must exist already; TMainForm creates them just
// before this call.
void modules::Register(ViewHost& host, TObject3DCollection& items, TControl3DCollection& controls) {
    RegisterPanorama(host, items, controls);
    RegisterItems(host);
    RegisterMeasuring(host);
}
