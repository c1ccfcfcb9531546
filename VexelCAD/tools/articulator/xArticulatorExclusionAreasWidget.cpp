#include "VexelCAD/tools/articulator/xArticulatorExclusionAreasWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelCAD/views/xViewWidget.h"

xArticulatorExclusionAreasWidget::xArticulatorExclusionAreasWidget() : xWidget(false) {
    Bind(m_params.Mandible, [this] { Open(0); });
    Bind(m_params.Maxilla, [this] { Open(1); });
    Bind(m_params.Clear, [this] {
        if (m_brush) m_brush->ClearSelection();
        Keep();
    });
    m_params.ToolSize.ChangedCallback = [this](float now, float) {
        if (m_brush) m_brush->SetToolSize(now / 2);
    };
    SetHint(QObject::tr("Paint what doesn't count when the jaws meet. With Control held the brush wipes."));
}

void xArticulatorExclusionAreasWidget::Begin(const std::array<int, 2>& scans, const Areas& areas) {
    m_scans = scans;
    m_areas = areas;
    Open(0);
}

/// Whatever else is to be seen would cover the teeth.
void xArticulatorExclusionAreasWidget::Open(std::size_t jaw) {
    xMeshLabel* const scan = m_document->GetMeshLabelById(m_scans[jaw]);
    if (!scan) return;
    m_jaw = jaw;
    m_params.SetMandibleState(jaw == 0);
    m_params.SetMaxillaState(jaw == 1);
    if (m_brush) m_parts.Remove(std::exchange(m_brush, nullptr));
    m_hidden.clear();
    for (const auto& object : m_document->GetVisualObjects())
        if (object.get() != scan && object->GetVisibility())
            m_hidden.push_back(std::make_unique<BorrowedLook>(object.get(), HideObject));
    m_brush = m_parts.Own(std::make_unique<xAreaSelectionWidget>(scan, this, TAreaSelectionMode::Brush));
    m_brush->SetToolSize(m_params.ToolSize.Value / 2);
    if (static_cast<vtkIdType>(m_areas[jaw].size()) == scan->GetMesh()->GetNumberOfPoints())
        m_brush->SetScalars(m_areas[jaw]);
    xDocument::GetDocumentState()->SceneRepaint();
    auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    if (!view) return;
    view->SetViewOrientation(jaw ? TViewOrientation::Bottom : TViewOrientation::Top);
    xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
}

bool xArticulatorExclusionAreasWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const bool used = xWidget::OnMouseLeftEndDrag(x, y, keys, view);
    if (used) Keep();
    return used;
}

void xArticulatorExclusionAreasWidget::Keep() {
    if (!m_brush) return;
    m_areas[m_jaw] = m_brush->IsSelectionValid() ? m_brush->GetScalars() : std::vector<float>();
    if (Changed) Changed(m_areas);
}

std::shared_ptr<xPolyData> xArticulatorExclusionAreasWidget::WhatCounts(std::shared_ptr<xPolyData> scan,
                                                                        const std::vector<float>& painted) {
    // Areas of a scan that was replaced mean nothing on the new one.
    if (!scan || painted.empty() || static_cast<vtkIdType>(painted.size()) != scan->GetNumberOfPoints()) return scan;
    std::vector<int> counts;
    for (const float value : painted) counts.push_back(value >= 0);
    xPolyDataPtr left = MakePolyData();
    xMeshLibrary::ExtractMeshFromMask(scan.get(), left.get(), counts.data(), 1);
    return left;
}
