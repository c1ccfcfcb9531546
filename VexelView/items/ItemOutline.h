#pragma once

#include <QColor>
#include <span>
#include <vector>

#include "VexelView/items/ItemMesh.h"
#include "VexelView/items/ItemPose.h"
#include "VexelView/views/ViewItem.h"

/// Lines of a body that are painted over a slice: where the slice cuts it, or its axis.
class ItemOutline : public ViewItem {
public:
    explicit ItemOutline(xViewWidgetBase& view) : ViewItem(view), m_view(view) {}

    /// Becomes the closed lines on which `side`, a value for each point, changes its sign.
    void Cut(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles,
             const std::vector<float>& side);
    void Line(const ml::vec3d& from, const ml::vec3d& to) { m_lines = {{from, to}}; }
    void Clear() { m_lines.clear(); }
    bool IsEmpty() const { return m_lines.empty(); }

    /// From the lines' coordinates to those that the view draws.
    ItemPose Pose;
    double Scale = 1;
    QColor Color;
    double Width = 2;  ///< pixels of the design
    bool Visible = true;

    void Paint(QPainter& painter, int height) const override;

private:
    const xViewWidgetBase& m_view;
    std::vector<std::vector<ml::vec3d>> m_lines;
};
