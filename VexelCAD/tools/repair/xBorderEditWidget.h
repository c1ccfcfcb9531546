#pragma once

#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "VexelCAD/tools/repair/xCurveSelectionWidget.h"

/// What the tools have in common that work on chosen open borders of a mesh. They find the borders when they start, and
/// again when the mesh changes.
class xBorderEditWidget : public xMeshEditWidget {
public:
    explicit xBorderEditWidget(xMeshLabel* object);
    ~xBorderEditWidget() override;

    int GetNumberOfBorders() const { return static_cast<int>(m_borders.size()); }
    xCurveSelectionWidget* GetSelection() const { return m_selection; }

    TWidgetParams GetParams() override;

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
    /// Lets the user choose among these; none is chosen.
    void SetBorders(std::vector<Border> borders);
    /// As Finish, for tools that have done their work.
    void End();

    std::vector<Border> m_borders;
    xCurveSelectionWidget* m_selection = nullptr;  ///< a part

private:
    void OnStarted() override { DetectBoundary(); }
    /// Finds the borders anew and lets the user choose among them.
    void DetectBoundary();

    bool m_ended = false;
};
