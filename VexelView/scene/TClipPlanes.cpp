/*
 * Crops the 3-D view's rendering to a box: Reset makes the box the volume's extent, and SetEnabled
 * lifts it or puts it back without giving a new one.
 */
#include "VexelView/scene/TClipPlanes.h"

#include "VexelView/core/TRawData.h"

TClipPlanes::TClipPlanes(PlannerHost& host) : TControl3D(host) {
    SetType(_CLIP_PLANES_OBJECT);
    // The base version sets the state alone; the override would go on to the view.
    TObject3D::SetEnabled(false);
}

void TClipPlanes::Reset(int) {
    const TRawData* volume = Host().Volume();
    if (!View3D() || !volume) return;
    const auto extent = volume->Get3DDims();
    View3D()->SetClippingPlanes(true, &extent);
}

void TClipPlanes::SetEnabled(bool on) {
    TObject3D::SetEnabled(on);
    if (!View3D()) return;
    View3D()->SetClippingPlanes(on, nullptr);
    View3D()->Render3DLow();
    View3D()->Render3DHigh();
}

void TClipPlanes::UpdateStatusInfo(Object3DMode mode) {
    if (mode == _MOVE_MODE) Host().ShowInfo(tr("Clip planes object move"));
}
