#pragma once

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/params/declare.h"

class xCrownBridgeGapAreaParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 3, 0.5f, 10, 0.5f, -1)
    PARAM_SWITCH(FromView, QObject::tr("From View"), false, -1)
    PARAM_BUTTON(ClearArea, QObject::tr("Clear Area(s)"), -1)
    PARAM_BUTTON(SelectAll, QObject::tr("Select All"), -1)
};

/// Draws on the inside of a crown: where the band without cement gap ends, or areas with a gap of their own. The panel
/// that starts it says which, and asks for the result.
class xCrownBridgeCrownBottomsWidget : public xWidget {
public:
    static constexpr TTool Kind{49};
    enum class Draws { Curve, Area };

    explicit xCrownBridgeCrownBottomsWidget(xMeshLabel* bottom);

    /// `curve`: where the band ends as long as nobody has drawn it.
    void Begin(Draws what, int tooth, const GapDrawing& drawn, const std::vector<ml::vec3f>& curve);
    Draws GetDraws() const { return m_draws; }
    int GetTooth() const { return m_tooth; }
    /// Nothing when it is as it was.
    std::optional<GapDrawing> TakeChange() const;

    QString GetLabel() const override { return QObject::tr("Crown Bottoms"); }
    /// Only the brush has some.
    TWidgetParams GetParams() override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    xMeshLabel* const m_bottom;
    xCrownBridgeGapAreaParams m_params;
    xCurveOnSurfaceWidget m_curve;
    xAreaSelectionWidget m_area;
    GapDrawing m_drawn;
    std::vector<ml::vec3d> m_points;  ///< of the curve, at first
    std::vector<float> m_marked;      ///< of the area, at first
    Draws m_draws = Draws::Curve;
    int m_tooth = 0;
};
