#pragma once

#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"

/// The points of the connectors of a bridge, to be dragged: their ends over the crowns, their middles as the view shows
/// them, and with Control all three together. Beside each stands how thick it is.
class xCrownBridgeConnectorsWidget : public xMeshEditWidget {
public:
    static constexpr TTool Kind{53};

    struct Held {
        int tooth = 0;
        bridges::Connector shape;
        std::array<vtkActor*, 2> crowns{};
        QString text;
        bool isThin = false;
    };

    explicit xCrownBridgeConnectorsWidget(xMeshLabel* scan);

    /// `names` of the crowns stand beside them.
    void SetConnectors(std::vector<Held> connectors, std::vector<ToolLabels::Label> names);
    void SetCollisions(const std::vector<xPolyDataPtr>& curves);
    /// After a drag. The owner answers with new connectors.
    std::function<void(int tooth, const bridges::Connector& shape)> Keep;

    QString GetLabel() const override { return QObject::tr("Connectors"); }
    bool IgnoreUndoWidget() const override { return true; }  ///< its owner follows whatever is undone
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;

private:
    struct Point {
        int connector = -1, place = 0;
        bool operator==(const Point&) const = default;
    };
    Point Find(int x, int y, TModifierKeys keys, const xViewWidget* view) const;
    void Drag(int x, int y, bool all, const xViewWidget* view);
    void Show();

    std::vector<Held> m_connectors;
    std::vector<ToolLabels::Label> m_names;
    Point m_held;
    bool m_dragging = false, m_moved = false;
    vtkNew<vtkPolyData> m_balls, m_active, m_collisions;
    ToolActors m_actors{TRenderingLayer::Overlay};
    ToolLabels m_labels;
};
