#pragma once

#include <QColor>
#include <QImage>
#include <QPoint>
#include <array>
#include <span>

#include "VexelView/items/ItemMesh.h"
#include "VexelView/items/ItemPose.h"
#include "VexelView/views/ViewItem.h"

/// A body's surface, painted over a slice by the processor: for a few small bodies that is much faster than to render
/// the view in 3-D. It is drawn anew only when the body or the view moved.
class ItemShadow : public ViewItem {
public:
    explicit ItemShadow(xViewWidgetBase& view) : ViewItem(view), m_view(view) {}

    /// `triangles` must live as long as they are shown.
    void Show(std::vector<ml::vec3f> points, std::span<const ml::triangle_ids> triangles);

    /// From the points to what the view draws.
    ItemPose Pose;
    double Scale = 1;
    QColor Color;
    double Opacity = 1;
    bool Visible = true;
    /// Only what lies this near to a plane is shown, in volume units. 0: everything.
    double Thickness = 0;
    VolumePoint SlabOrigin;

    void Paint(QPainter& painter, int height) const override;

private:
    /// How the points fall on the screen: x and y in pixels, and the depth behind the slab's plane in pixels.
    struct Frame {
        std::array<ml::vec3d, 3> Rows;
        ml::vec3d Shift;
        double Reach = 0;
        QRgb Color = 0;
        int Width = 0, Height = 0;
        bool operator==(const Frame&) const = default;
    };
    Frame At(int height) const;
    void Draw(const Frame& frame) const;

    const xViewWidgetBase& m_view;
    std::vector<ml::vec3f> m_points;
    std::span<const ml::triangle_ids> m_triangles;
    mutable QImage m_image;
    mutable QPoint m_corner;
    mutable Frame m_frame;
};
