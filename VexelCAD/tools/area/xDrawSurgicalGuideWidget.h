#pragma once

#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/area/xTeethSelectionWidget.h"

/// Marks the region of a surface that a surgical guide is to cover. The page that starts it has the controls.
class xDrawSurgicalGuideWidget : public xWidget {
public:
    static constexpr TTool Kind{39};

    explicit xDrawSurgicalGuideWidget(xMeshLabel* surface) : m_surface(surface), m_area(surface, this) {
        m_parts.Add(m_area, m_teeth);
        m_area.GetCurve().SetEnableMerge(true);
        m_area.ModeChanged = [this] { TellMode(); };
    }

    xMeshLabel* GetSurface() const { return m_surface; }
    xAreaSelectionWidget& GetArea() { return m_area; }
    /// The names of the sleeves.
    xTeethSelectionWidget& GetTeeth() { return m_teeth; }
    std::function<void(TAreaSelectionMode)> SelectionModeChanged;

    QString GetLabel() const override { return QObject::tr("Guide Generation"); }
    /// Alt leads from one way of marking to the next.
    bool OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) override {
        if (key != Qt::Key_Alt || autoRepeat) return xWidget::OnKeyPress(key, autoRepeat, keys, view);
        m_area.SetMode(TAreaSelectionMode((int(m_area.GetMode()) + 1) % 3));
        TellMode();
        return false;
    }

private:
    void TellMode() const {
        if (SelectionModeChanged) SelectionModeChanged(m_area.GetMode());
    }

    xMeshLabel* m_surface;
    xAreaSelectionWidget m_area;
    xTeethSelectionWidget m_teeth;
};

/// Lets the input mode make the tools that mark parts of surfaces.
void RegisterAreaTools();
