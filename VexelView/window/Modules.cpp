#include "VexelView/window/Modules.h"

#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/ViewHost.h"

std::unique_ptr<TObject3DCollection> modules::MakeItems3D(ViewHost& host) {
    return std::make_unique<TObject3DCollection>(host);
}

std::unique_ptr<TObject3DCollection> modules::MakeItems2D(ViewHost& host) {
    return std::make_unique<TObject3DCollection>(host);
}

TPresenterWindow2D* modules::MakePanoramaWindow(ViewHost& host, QWidget* parent) {
    return new TPresenterWindow2D(host, parent);
}

void modules::RegisterControls(TControl3DCollection&) {}
void modules::RegisterTools(ViewHost&) {}
