#pragma once

#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xViewWidget.h"

/// What is shown of a connector and the crowns that it joins.
struct ConnectorScene {
    bridges::Connector shape;
    std::array<std::vector<ml::vec3f>, 3> contours;
    std::array<std::shared_ptr<xPolyData>, 2> crowns;
    std::shared_ptr<xPolyData> body;
    std::array<QString, 2> sides;  ///< of the crowns, which it joins
    ml::vec3d outwards;            ///< about the way out of the arch
};

/// Looks at a connector from the side, or straight at one of its contours. Points around that can be dragged, and the
/// one in its middle moves it. While it transforms, the points turn the contour instead, and from the side an arrow
/// tilts the section in the middle.
class ConnectorView : public x3DViewWidget {
public:
    enum Contour : int { None = -1, First = 0, Middle = 1, Second = 2 };
    ConnectorView(Contour contour, QWidget* parent);

    /// After a drag. The owner answers with the new scene.
    std::function<void(const bridges::Connector& shape)> Changed;

    void Show(const ConnectorScene& scene);
    void Look();
    void SetTransforms(bool on);
    bool ShowsWorld() const override { return false; }

protected:
    bool event(QEvent* event) override;

private:
    static constexpr int Handles = 16, Centre = Handles, Tip = Centre + 1;
    std::vector<int> GetHandles() const;
    /// The contour's place at an angle from its middle, as it is drawn there.
    ml::vec3d Outwards(double angle) const;
    ml::vec3d Place(int handle) const;
    int Find(const QPointF& at) const;
    void MoveMiddle(const ml::vec3d& place);
    void Drag(const QPointF& to);
    void ShowHandles();

    const Contour m_contour;
    ConnectorScene m_scene;
    bridges::Outline m_outline;  ///< of the contour, at the handles
    double m_depth = 0;          ///< of the contour along the connector
    int m_held = -1;
    bool m_dragging = false, m_moved = false, m_transforms = false;
    bridges::Outline m_before;  ///< the drag
    double m_grabbed = 0;       ///< at that angle
    vtkNew<vtkPolyData> m_first, m_second, m_body, m_lines, m_balls, m_active;
    ToolActors m_actors;
};
