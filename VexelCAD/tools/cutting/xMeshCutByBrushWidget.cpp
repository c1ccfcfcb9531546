/*
 * Sets up the panel of the brush tool and hands its values to the shared cutting code, which asks
 * for them again at each press of the button. Brush size and mode go straight to the marked area.
 */
#include "VexelCAD/tools/cutting/xMeshCutByBrushWidget.h"

xMeshCutByBrushWidget::xMeshCutByBrushWidget(xMeshLabel* object, const xObject* parameters)
    : xMeshCutBySelectionWidget(object, TAreaSelectionMode::Brush, parameters) {
    m_remembered.Keep(m_params.ToolSize, "ToolSize");
    m_remembered.Keep(m_params.Offset, "Offset");
    m_remembered.Keep(m_params.OffsetTransition, "OffsetTransition");
    // A `DefaultOffset` among the parameters comes after the remembered values, so it has the last
    // word. Clamping keeps it within the panel's range of -1 to 5 mm.
    if (const QVariant offset = parameters ? parameters->GetProperty("DefaultOffset") : QVariant(); offset.isValid())
        m_params.Offset.Value = m_params.Offset.Clamped(offset.toFloat());
    m_params.SetOffsetTransitionVisible(m_offset);

    const bool protection = Asks(parameters, "OffsetBoundaryProtection");
    Connect(m_params, parameters, [this, protection] {
        // A hidden switch counts as off, whatever value it still holds.
        return Work{m_params.CloseHole.Visible && m_params.CloseHole.Value,
                    m_params.SaveCutPart.Visible && m_params.SaveCutPart.Value,
                    m_params.Offset.Value,
                    m_params.OffsetTransition.Value,
                    m_params.SaveOffsetPart.Visible && m_params.SaveOffsetPart.Value,
                    protection};
    });
    // The brush is shown by its radius.
    m_params.ToolSize.ChangedCallback = [this](float size, float) { GetArea().SetToolSize(size / 2); };
    // The callback covers later changes only, so the first radius is set here.
    GetArea().SetToolSize(m_params.ToolSize.Value / 2);
    m_params.FromView.ChangedCallback = [this](bool on, bool) {
        GetArea().SetMode(on ? TAreaSelectionMode::FromView : TAreaSelectionMode::Brush);
    };
    SetHint(m_offset ? QObject::tr("Paint over what to push out. With Control the brush wipes.")
                     : QObject::tr("Paint over what goes. With Control the brush wipes."));
}

bool xMeshCutByBrushWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    if (keys != TModifierKeys::Shift) return false;
    // Two steps of 0.5 mm for each step of the wheel: one step turns 10 mm into 11.
    m_params.SetToolSizeEmit(m_params.ToolSize.Value + static_cast<float>(2 * steps) * m_params.ToolSize.Step, true);
    return true;
}
