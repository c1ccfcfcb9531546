/*
 * Calls Show once, a little later, for a burst of scene repaints and changes of the active tooth.
 */
#include "VexelView/cad/workflows/ActiveToothFollower.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"

ActiveToothFollower::ActiveToothFollower(std::function<const xReconstruction*()> find) : m_find(std::move(find)) {
    xDocumentState& state = *xDocument::GetDocumentState();
    state.xSceneEventSource::Register(this);
    state.xReconstructionActiveToothSource::Register(this);
}

ActiveToothFollower::~ActiveToothFollower() {
    const auto& state = xDocument::GetDocumentState();
    if (!state) return;
    state->xSceneEventSource::Unregister(this);
    state->xReconstructionActiveToothSource::Unregister(this);
}

void ActiveToothFollower::Follow() {
    if (std::exchange(m_waiting, true)) return;
    dispatch([this] {
        // Cleared before Show, so that a change that comes while it runs queues another call
        // instead of being lost.
        m_waiting = false;
        Show(m_find());
    });
}
