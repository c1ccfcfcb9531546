#pragma once

#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/base/Remembered.h"
#include "VexelCAD/tools/cutting/FillRims.h"
#include "VexelCAD/tools/repair/SplineHandles.h"
#include "VexelCAD/tools/repair/xBorderEditWidget.h"

class xBoundaryRestorationParams : public QObject {
    Q_OBJECT
    PARAM_SWITCH(BridgeMode, QObject::tr("Bridge Mode"), false, -1)
    PARAM_COMBOBOX(BridgeType, QObject::tr("Filling Type"), {0, 1}, {QObject::tr("Flat"), QObject::tr("Curved")}, 0, -1)
    PARAM_BUTTON(Apply, QObject::tr("Apply"), -1)
};

/// Restores what is missing at a border. Two places on it are joined by a curve, which can be bent, and the part
/// between the curve and the border is filled. In bridge mode two stretches, two places each, are joined by a surface.
/// What comes is shown before it is applied, and one gap can be filled after the other.
class xBoundaryRestorationWidget : public xBorderEditWidget {
public:
    static constexpr TTool Kind{104};

    explicit xBoundaryRestorationWidget(xMeshLabel* object);

    QString GetLabel() const override { return QObject::tr("Boundary Restoration"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    struct Place {
        int border, point;  ///< of the border
    };
    /// A closed line to fill: points of the mesh, and new ones, which count from its number of points on.
    struct Outline {
        std::vector<int> points;
        std::vector<ml::vec3f> added;  ///< in the object's frame
    };

    /// What an edit changes.
    struct State {
        std::vector<Place> places;
        std::vector<ml::vec3d> curve;
        std::shared_ptr<xPolyData> mesh;
    };
    class Undo;

    void OnDetected() override;
    void OnSelectionChanged() override {}
    void Reset();
    State GetState() const { return {m_places, m_curve.GetPoints(), m_copy}; }
    void SetState(const State& state);
    void Record(State before);
    /// The mesh that gets the next filling.
    void SetMesh(std::shared_ptr<xPolyData> mesh);
    void UpdatePicker();
    bool IsHalfPlaced() const { return m_places.size() % 2 == 1; }
    void AddPlace(const Place& place);
    void PlaceSecond(int x, int y, xViewWidget* view);
    /// Of the border, as the user sees it.
    int NearestPoint(int border, int x, int y, xViewWidget* view) const;
    void OnCurveChanged();
    std::optional<ml::vec3d> Slide(int point, int x, int y, xViewWidget* view);
    ml::vec3d Where(const Place& place) const { return ml::vec3d(m_borders[place.border].line[place.point]); }
    /// The shorter stretch of the border between two places, as a filling runs.
    std::vector<int> Stretch(const Place& a, const Place& b) const;
    void AddLine(Outline& outline, const std::vector<ml::vec3f>& line) const;
    /// From a place into the surface, at a right angle to the border.
    ml::vec3f Inward(const Place& place) const;
    /// The side of a bridge between two places.
    std::vector<ml::vec3f> Side(const Place& from, const Place& to) const;
    Outline MakeOutline() const;
    /// `next`: where the second place of a stretch would be.
    void ShowPlaces(const Place* next = nullptr);
    void ShowFilling();
    void UpdateFilling();
    void Apply();

    xBoundaryRestorationParams m_params;
    Remembered m_remembered{"CAD_BOUNDARY_RESTORATION", true};
    std::vector<Place> m_places;
    std::optional<std::pair<int, int>> m_pressed;  ///< where the mouse was, while a stretch has one place
    SplineHandles m_curve;
    CurvePicker m_picker;
    vtkNew<vtkPolyData> m_balls, m_stretch, m_patch;
    ToolActors m_actors;
    std::shared_ptr<xPolyData> m_copy, m_filled;  ///< for the background, and from there
    double m_edge = 0.2;                          ///< the usual length of an edge in the mesh
    Preview m_preview;
};
