/*
 * Carries changes to the callbacks and listeners of the document and drawing requests to the
 * scene. Object and tooth changes go to the callbacks first, then to the listeners of the base
 * source. Drawing goes to the scene in the shared context, if there is one, and then to the
 * scene's listeners, who are told even without a scene.
 */
#include "VexelCAD/document/observers/xDocumentState.h"

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"

void xDocumentState::NotifyObjectsChange(IxObjectsChangeEvent* sender, TVisualObjectEvent event, int objectId) {
    Announce(event, objectId);
    // The base class has to be named: a plain call would come back to this override and never end.
    xObjectsChangeEventSource::NotifyObjectsChange(sender, event, objectId);
}

void xDocumentState::NotifyObjectsPropertyChange(IxObjectsChangeEvent* sender, xVisualObject* object,
                                                 TVisualObjectProperty property, bool senderToo) {
    // Callbacks get neither the sender nor senderToo; both matter to listeners only.
    Announce(object, property);
    xObjectsChangeEventSource::NotifyObjectsPropertyChange(sender, object, property, senderToo);
}

void xDocumentState::NotifyActiveToothChange(IxReconstructionActiveToothEvent* sender,
                                             xReconstructionBase* reconstruction) {
    // Here the sender is part of the callback's signature, unlike in the two methods above.
    Announce(sender, reconstruction);
    xReconstructionActiveToothSource::NotifyActiveToothChange(sender, reconstruction);
}

void xDocumentState::SceneRepaint(bool resetCamera, const TViewTarget& target,
                                  const std::function<void(xView*, TViewEvent)>& callback) {
    if (xScene* scene = xDocumentContext::Get().scene) scene->SceneRepaint(resetCamera, target, callback);
    NotifySceneRepaint(nullptr);
}

void xDocumentState::SceneRefresh(const TViewTarget& target) {
    if (xScene* scene = xDocumentContext::Get().scene) scene->SceneRefresh(target);
    NotifySceneRefresh(nullptr);
}

void xDocumentState::SceneReset(double zoom, const TViewTarget& target) {
    if (xScene* scene = xDocumentContext::Get().scene) scene->SceneReset(zoom, target);
    NotifySceneReset(nullptr);
}

void xDocumentState::SceneReset(const double* bounds, const TViewTarget& target) {
    if (xScene* scene = xDocumentContext::Get().scene) scene->SceneReset(bounds, target);
    NotifySceneReset(nullptr);
}

void xDocumentState::SceneLock(bool lock, const TViewTarget& target) const {
    // Locking is passed on to the scene only; no listener is told.
    if (xScene* scene = xDocumentContext::Get().scene) scene->SceneLock(lock, target);
}

void xDocumentState::SetSceneRenderQuality(TRenderQuality quality, const TViewTarget& target) const {
    if (xScene* scene = xDocumentContext::Get().scene) scene->SetSceneRenderQuality(quality, target);
}
