#pragma once

#include "VexelCAD/library/cutback/CutBack.h"
#include "VexelCAD/tools/area/xAreaSelectionWidget.h"

class xCrownBridgeShrinkAreaParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 1.5f, 0.5f, 10, 0.5f, -1)
    PARAM_SWITCH(FromView, QObject::tr("From View"), false, -1)
    PARAM_BUTTON(ResetArea, QObject::tr("Reset Area"), -1)
    PARAM_BUTTON(SelectAll, QObject::tr("Select All"), -1)
};

/// Paints on a crown where it isn't cut back, or by an amount of its own. The panel that starts it says which, and asks
/// for the result.
class xCrownBridgeShrinkAreaWidget2 : public xWidget {
public:
    static constexpr TTool Kind{63};

    explicit xCrownBridgeShrinkAreaWidget2(xMeshLabel* crown);

    using Area = std::vector<float> ShrinkAreas::*;
    /// `boundary`: a closed curve is drawn instead, and all beyond it is in the area.
    void Begin(Area area, int tooth, const ShrinkAreas& painted, bool boundary = false);
    bool DrawsBoundary() const { return m_boundary; }
    Area GetArea() const { return m_area; }
    int GetTooth() const { return m_tooth; }
    /// Nothing when it is as it was. What is in one area now is out of the other one.
    std::optional<ShrinkAreas> TakeChange() const;

    QString GetLabel() const override {
        return m_boundary                       ? QObject::tr("Define Shrink Boundary")
               : m_area == &ShrinkAreas::custom ? QObject::tr("Define Custom Shrink Area")
                                                : QObject::tr("Define No Shrink Area");
    }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    void ShowAll(float value);

    xMeshLabel* const m_crown;
    xCrownBridgeShrinkAreaParams m_params;
    xAreaSelectionWidget m_brush;
    ShrinkAreas m_painted;
    std::vector<float> m_before;
    Area m_area = &ShrinkAreas::keep;
    int m_tooth = 0;
    bool m_boundary = false;
};
