#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/EditTools.h"

RingsWidget::RingsWidget(xMeshLabel* surface) : xMeshEditWidget(surface, false) {
    m_actors.Add(m_following, surface->GetColor());
    m_parts.Add(m_actors, m_handles);
    m_handles.Changed = [this](const abutments::Rings& rings) { ShowFollowing(rings); };
    m_handles.Released = [this](const abutments::Rings& rings) {
        ShowObject();
        // What keeps it may end this tool.
        dispatch([this, rings] {
            if (Keep) Keep(rings);
        });
    };
}

RingsWidget::~RingsWidget() {
    ShowObject();
}

void RingsWidget::ShowFollowing(const abutments::Rings& rings) {
    const xPolyDataPtr surface = Follow ? Follow(rings) : nullptr;
    if (!surface) return;
    surface->ComputeNormals(false);
    m_following->ShallowCopy(surface.get());
    if (!std::exchange(m_hidden, true)) m_object->SetVisibility(false, false);
    xDocument::GetDocumentState()->SceneRefresh();
}

void RingsWidget::ShowObject() {
    if (!std::exchange(m_hidden, false) || !IsObjectAlive()) return;
    m_following->Initialize();
    m_object->SetVisibility(true, false);
}

void RegisterAbutmentTools() {
    RegisterMeshTool<xEditEmergencyProfilesWidget>();
    RegisterMeshTool<xCrownBridgeAbutmentsWidget>();
}
