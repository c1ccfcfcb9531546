#include "VexelView/cad/copies/xCustomMarginLineWidget.h"

xCustomMarginLineWidget::xCustomMarginLineWidget(xMeshLabel* denture) : m_area(denture, this) {
    m_parts.Add(m_area);
    m_area.GetCurve().SetEnableMerge(true);
    m_area.SetToolSize(m_params.BrushSize.Value);
    m_remembered.Keep(m_params.FromView, "FromView");
    m_params.Spline.IconPath = "ik_contouringSpline";
    m_params.Brush.IconPath = "ik_contouringBrush";
    m_params.Lasso.IconPath = "ik_selectByLasso";
    const auto paint = [this] {
        SetMode(m_params.FromView.Value ? TAreaSelectionMode::FromView : TAreaSelectionMode::Brush);
    };
    m_params.Spline.InvokeCallback = [this] { SetMode(TAreaSelectionMode::Spline); };
    m_params.Brush.InvokeCallback = paint;
    m_params.Lasso.InvokeCallback = [this] { SetMode(TAreaSelectionMode::Lasso); };
    m_params.FromView.ChangedCallback = [paint](bool, bool) { paint(); };
    m_params.BrushSize.ChangedCallback = [this](float size, float) { m_area.SetToolSize(size); };
    m_params.ClearMarginLine.InvokeCallback = [this] { m_area.ClearSelection(); };
    m_area.ModeChanged = [this] { SetMode(m_area.GetMode()); };
    SetMode(TAreaSelectionMode::Spline);
}

void xCustomMarginLineWidget::SetMode(TAreaSelectionMode mode) {
    m_area.SetMode(mode);
    const bool paints = mode == TAreaSelectionMode::Brush || mode == TAreaSelectionMode::FromView;
    m_params.SetSplineState(mode == TAreaSelectionMode::Spline);
    m_params.SetBrushState(paints);
    m_params.SetLassoState(mode == TAreaSelectionMode::Lasso);
    m_params.SetBrushSizeEnable(paints);
    m_params.SetFromViewEnable(paints);
}
