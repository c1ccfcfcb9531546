#include "VexelCAD/tools/barparts/PlacingTool.h"

#include <vtkAppendPolyData.h>
#include <vtkMatrix4x4.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"
#include "VexelCAD/views/xViewWidget.h"

PlacingTool::PlacingTool(TCADObjectType look, const QString& hint) : xWidget(false) {
    m_actors.Add(m_shape, xColor::Palette(look));
    m_actors.SetVisibility(false);
    m_parts.Add(m_actors);
    SetHint(hint);
}

void PlacingTool::Follow(params::Switch& option) {
    option.ChangedCallback = [this](bool, bool) {
        SetOptions();
        xDocument::GetDocumentState()->SceneRefresh();
    };
}

void PlacingTool::SetStanding(const std::vector<Parts>& standing) {
    for (const auto* const one : m_handles) m_parts.Remove(one);
    m_handles.clear();
    for (const Parts& parts : standing) {
        auto* const handles =
            m_handles.emplace_back(m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(parts.front())));
        std::vector<int> others;
        for (const xMeshLabel* const part : parts)
            if (part != parts.front()) others.push_back(part->GetId());
        LetFollow(*handles, [this, others] {
            std::vector<xVisualObject*> found;
            for (const int id : others)
                if (xMeshLabel* const part = m_document->GetMeshLabelById(id)) found.push_back(part);
            return found;
        });
    }
    SetOptions();
    xDocument::GetDocumentState()->SceneRepaint();
}

void PlacingTool::SetOptions() const {
    constexpr int All = 15, OnlyAxis = 4;
    for (xMeshLabelTransformWidget* const handles : m_handles) {
        handles->SetScaleOptions(MayScale() ? All : 0);
        handles->SetRotationOptions(IsAxisLocked() ? OnlyAxis : All);
    }
}

void PlacingTool::Place(const std::vector<std::shared_ptr<xPolyData>>& meshes, std::vector<vtkActor*> bodies,
                        const ml::vec3d& axis) {
    SetStanding({});  // their handles would take the click
    vtkNew<vtkAppendPolyData> all;
    for (const auto& mesh : meshes) all->AddInputData(mesh.get());
    shapes::Join(m_shape, all);
    m_bodies = std::move(bodies);
    m_place = ml::frame::upright({}, normalized(axis));
}

void PlacingTool::EndPlacing() {
    m_bodies.clear();
    m_actors.SetVisibility(false);
}

bool PlacingTool::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!IsPlacing()) return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    if (!view->IsViewMode3D() || !view->Pick(x, y, m_bodies, m_place.origin)) return false;
    if (Fit) m_place = Fit(m_place.origin);
    vtkNew<vtkMatrix4x4> there;
    for (int row = 0; row < 3; ++row) {
        const ml::vec3d* const columns[]{&m_place.x, &m_place.y, &m_place.z, &m_place.origin};
        for (int column = 0; column < 4; ++column) there->SetElement(row, column, (*columns[column])[row]);
    }
    m_actors.Get(0)->SetUserMatrix(there);
    m_actors.SetVisibility(true);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool PlacingTool::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!IsPlacing()) return xWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    if (!OnMouseMove(x, y, x, y, keys, view)) return false;
    EndPlacing();
    if (Placed) Placed(m_place);
    return true;
}
