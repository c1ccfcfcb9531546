#pragma once

#include "VexelCAD/tools/cutting/xMeshEditWidget.h"
#include "VexelCAD/tools/repair/xCurveSelectionWidget.h"

/// What the tools have in common that work on chosen open borders of a mesh. Whoever starts one calls DetectBoundary
/// once the change of tools has ended; it follows changes of the mesh itself.
class xBorderEditWidget : public xMeshEditWidget {
public:
    explicit xBorderEditWidget(xMeshLabel* object);
    ~xBorderEditWidget() override;

    /// Finds the borders anew and lets the user choose among them.
    void DetectBoundary();
    int GetNumberOfBorders() const { return static_cast<int>(m_borders.size()); }
    xCurveSelectionWidget* GetSelection() const { return m_selection.get(); }

    TWidgetParams GetParams() override;
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override {
        return m_selection && m_selection->OnMouseMove(x, y, lastX, lastY, keys, view);
    }
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override {
        return m_selection && m_selection->OnMouseLeftBeginDrag(x, y, keys, view);
    }
    void OnLeave(xViewWidget* view) override {
        if (m_selection) m_selection->OnLeave(view);
    }
    void OnViewWidgetEvent(xView* view, TViewEvent event) override {
        if (m_selection) m_selection->OnViewWidgetEvent(view, event);
    }

protected:
    struct Border {
        std::vector<long long> points;  ///< of the mesh, each once, in the order in which a filling runs
        CurvePicker::Curve line;        ///< in the world
        double length = 0;              ///< mm
    };
    /// After a detection: to choose borders, and to bring the panel in line.
    virtual void OnDetected() = 0;
    virtual void OnSelectionChanged() = 0;
    /// The borders of a mesh in the object's frame, longest first.
    std::vector<Border> FindBorders(xPolyData* mesh) const;
    /// The one of a changed mesh that runs where the given one did; null when there is none.
    static const Border* Nearest(const std::vector<Border>& borders, const Border& to);
    std::vector<Border> SelectedBorders() const;
    /// As Finish, for tools that have done their work.
    void End();

    std::vector<Border> m_borders;
    std::unique_ptr<xCurveSelectionWidget> m_selection;

private:
    bool m_ended = false;
};
