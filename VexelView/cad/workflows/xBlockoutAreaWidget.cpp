/*
 * Passes the buttons and the tool size of its panel on to one selection widget on the scan. The
 * area lives there as scalars on the mesh: SetPlaces turns points into scalars, and GetPlaces
 * reads them back as points.
 */
#include "VexelView/cad/workflows/xBlockoutAreaWidget.h"

#include "VexelCAD/tools/area/AreaPlaces.h"

xBlockoutAreaWidget::xBlockoutAreaWidget(xMeshLabel* scan) : m_scan(scan), m_area(scan, this) {
    m_parts.Add(m_area);
    m_area.SetToolSize(m_params.ToolSize.Value);
    m_params.ToolSize.ChangedCallback = [this](float now, float) { m_area.SetToolSize(now); };
    m_params.BrushTool.InvokeCallback = [this] { SetMode(TAreaSelectionMode::Brush); };
    m_params.LassoTool.InvokeCallback = [this] { SetMode(TAreaSelectionMode::Lasso); };
    m_params.ClearArea.InvokeCallback = [this] { m_area.ClearSelection(); };
    m_params.SelectAll.InvokeCallback = [this] { m_area.SelectAll(); };
    SetMode(TAreaSelectionMode::Brush);
    SetHint(QObject::tr("Paint the area. With Control it is wiped."));
}

// Selection, pressed button and tool size change together, so the panel can't show another mode
// than the one in use. The size is enabled for the brush alone.
void xBlockoutAreaWidget::SetMode(TAreaSelectionMode mode) {
    m_area.SetMode(mode);
    m_params.SetBrushToolState(mode == TAreaSelectionMode::Brush);
    m_params.SetLassoToolState(mode == TAreaSelectionMode::Lasso);
    m_params.SetToolSizeEnable(mode == TAreaSelectionMode::Brush);
}

void xBlockoutAreaWidget::SetPlaces(std::span<const ml::vec3f> places) {
    // An empty list leaves the present area as it is.
    if (!places.empty()) m_area.SetScalars(MarkPlaces(*m_scan, places));
}

std::vector<ml::vec3f> xBlockoutAreaWidget::GetPlaces() const {
    return MarkedPlaces(*m_scan, m_area.GetScalars());
}
