#pragma once

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"

/// The document's view in space; null when there is none.
inline xView* SpaceView() {
    const xScene* const scene = xDocumentContext::Get().scene;
    return scene ? scene->GetView(TViewMode::View3D) : nullptr;
}
