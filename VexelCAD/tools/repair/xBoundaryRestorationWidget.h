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
/// What comes is shown before it is applied.
class xBoundaryRestorationWidget : public xBorderEditWidget {
public:
    static constexpr TTool Kind{104};

    explicit xBoundaryRestorationWidget(xMeshLabel* object);

    QString GetLabel() const override { return QObject::tr("Boundary Restoration"); }
    TWidgetParams GetParams() override { return {{GetLabel(), &m_params, false, false}}; }
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    struct Place {
        int border, point;  ///< of the border
    };
    /// A closed line to fill: points of the mesh, and new ones, which count from its number of points on.
    struct Outline {
        std::vector<int> points;
        std::vector<ml::vec3f> added;  ///< in the object's frame
    };

    void OnDetected() override;
    void OnSelectionChanged() override {}
    void Reset();
    void AddPlace(const Place& place);
    void OnCurveChanged();
    std::optional<ml::vec3d> Slide(int point, int x, int y, xViewWidget* view);
    ml::vec3d Where(const Place& place) const { return ml::vec3d(m_borders[place.border].line[place.point]); }
    /// The shorter stretch of the border between two places, as a filling runs.
    std::vector<int> Stretch(const Place& a, const Place& b) const;
    void AddLine(Outline& outline, const std::vector<ml::vec3f>& line) const;
    Outline MakeOutline() const;
    void ShowPlaces();
    void UpdateFilling();
    void Apply();

    xBoundaryRestorationParams m_params;
    Remembered m_remembered{"CAD_BOUNDARY_RESTORATION", true};
    std::vector<Place> m_places;
    SplineHandles m_curve;
    CurvePicker m_picker;
    vtkNew<vtkPolyData> m_balls, m_stretch, m_patch;
    ToolActors m_actors;
    std::shared_ptr<xPolyData> m_copy, m_filled;  ///< for the background, and from there
    double m_edge = 0.2;                          ///< the usual length of an edge in the mesh
    Preview m_preview;
};
