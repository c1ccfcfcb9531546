#pragma once

#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/params/declare.h"
#include "VexelCAD/tools/repair/CurvePicker.h"

class xCurveSelectionParams : public QObject {
    Q_OBJECT
    PARAM_BUTTON(SelectAll, QObject::tr("Select All"), -1)
    PARAM_BUTTON(SelectNone, QObject::tr("Select None"), -1)
    PARAM_BUTTON(Exit, QObject::tr("Exit"), -1)
};

/// Chooses among closed curves on an object by clicks on them: green ones are selected, red ones not. For other tools,
/// which hand it their events.
class xCurveSelectionWidget : public xWidget {
public:
    /// The curves lie in the world.
    xCurveSelectionWidget(const xMeshLabel* surface, std::vector<CurvePicker::Curve> curves, const QString& label,
                          bool singleSelection = false);

    std::function<void()> SelectionChanged;  ///< by the user

    void Select(bool selected);
    void Select(int curve, bool selected);
    bool IsSelected(int curve) const { return m_selected[curve]; }
    bool IsAnySelected() const;
    /// Draws a curve in another course than its own.
    void ShowCourse(int curve, const CurvePicker::Curve& course);

    QString GetLabel() const override { return m_label; }
    TWidgetParams GetParams() override { return {{m_label, &m_params, false, false}}; }
    xCurveSelectionParams& Params() { return m_params; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget*) override { Hover(-1); }
    void Show() override { m_actors.SetVisibility(true); }
    void Hide() override { m_actors.SetVisibility(false); }
    void OnViewWidgetEvent(xView* view, TViewEvent event) override { m_actors.OnViewWidgetEvent(view, event); }

private:
    void Hover(int curve);
    void Paint(int curve) const;
    void SelectByUser(bool selected);

    const xMeshLabel* const m_surface;
    const QString m_label;
    const bool m_single;
    xCurveSelectionParams m_params;
    CurvePicker m_picker;
    std::vector<bool> m_selected;
    std::vector<vtkSmartPointer<vtkPolyData>> m_tubes;
    ToolActors m_actors;
    int m_hovered = -1;
};
