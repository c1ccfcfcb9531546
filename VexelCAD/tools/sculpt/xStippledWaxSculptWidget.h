#pragma once

#include "VexelCAD/tools/area/xAreaSelectionWidget.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/sculpt/WaxPattern.h"

class xStippledWaxSculptParams : public QObject {
    Q_OBJECT
    PARAM_NUMBER(float, ToolSize, QObject::tr("Tool Size"), "mm", 10, 1, 15, 0.5f, 1)
    PARAM_BUTTON(ClearArea, QObject::tr("Clear Area(s)"), 2)
    PARAM_BUTTON(Invert, QObject::tr("Invert Area(s)"), 3)
    PARAM_BUTTON(SelectAll, QObject::tr("Select All"), 4)
    PARAM_BUTTON(DefineWaxPattern, QObject::tr("Define Wax Pattern"), 5)
    PARAM_COMBOBOX(WaxPattern, QObject::tr("Wax Pattern"), {}, {}, 0, 6)
    PARAM_NUMBER(float, WaxPatternSize, QObject::tr("Wax Pattern Size"), "mm", 2, 0.1f, 20, 0.01f, 7)
    PARAM_NUMBER(float, BoundaryProtection, QObject::tr("Boundary Protection"), "mm", 0, 0, 5, 0.01f, 8)
    PARAM_NUMBER(float, WaxPatternOffset, QObject::tr("Offset"), "mm", 0.1f, -0.5f, 0.5f, 0.01f, 9)
    PARAM_BUTTON(RestoreDefaultSettings, QObject::tr("Restore Default Settings"), 10)
    PARAM_BUTTON(ApplyWaxPattern, QObject::tr("Apply Wax Pattern"), 11)
    PARAM_BUTTON(RejectWaxPattern, QObject::tr("Reject Wax Pattern"), 12)
};

/// Gives a painted area of artificial gums the relief of natural ones. The pattern lies on the area first, where a drag
/// pushes it, with Control turns it, and the wheel with Control scales it; then it is worked into the surface.
class xStippledWaxSculptWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{182};

    explicit xStippledWaxSculptWidget(xMeshLabel* object);

    QString GetLabel() const override { return QObject::tr("Wax Sculpt"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) override;

private:
    void MakeArea(std::vector<float> scalars);
    void Define();
    void ApplyPattern();
    void Reject() { MakeArea(std::move(m_marked)); }
    void ShowPattern();
    void UpdateControls();
    /// The place under the mouse, spread out; nothing beside the object.
    std::optional<WaxPattern::Flat> Under(int x, int y, const xViewWidget* view) const;

    xStippledWaxSculptParams m_params;
    Remembered m_remembered{"MeshCutByBrush"};  ///< one size for both
    xAreaSelectionWidget* m_area = nullptr;     ///< a part, until the pattern lies there
    std::vector<float> m_marked;                ///< then
    std::unique_ptr<WaxPattern> m_pattern;
    std::optional<WaxPattern::Flat> m_held;
    vtkNew<vtkPolyData> m_shape;
    ToolActors m_actors;
};
