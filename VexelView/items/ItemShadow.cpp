/*
 * Draws a shaded body into an image in software and paints that image over a view. At sums up in a
 * Frame how the body falls on the screen, Draw fills the image from it with a depth for each
 * pixel, and Paint draws anew only when the frame differs from the last one. Show supplies the
 * mesh and has to come first.
 */
#include "VexelView/items/ItemShadow.h"

#include <vtkCamera.h>

#include <QPainter>
#include <cmath>

#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xViewWidgetBase.h"

using ml::vec3d;

// The points are owned here, but the triangles are only a view of the caller's array, which must
// stay alive. Resetting the frame makes the next Paint draw the new mesh.
void ItemShadow::Show(std::vector<ml::vec3f> points, std::span<const ml::triangle_ids> triangles) {
    m_points = std::move(points);
    m_triangles = triangles;
    m_frame = {};
}

ItemShadow::Frame ItemShadow::At(int height) const {
    const VolumeVector away = VolumeVector::From(m_view.GetCamera()->GetDirectionOfProjection());
    const VolumeVector up = VolumeVector::From(m_view.GetCamera()->GetViewUp());
    const DisplayPoint origin = m_view.SceneToDisplay(Pose.Position), above = m_view.SceneToDisplay(Pose.Position + up);
    // Pixels for one unit of the scene, measured along the view's up direction.
    const double pixels = std::hypot(above.v[0] - origin.v[0], above.v[1] - origin.v[1]);
    const VolumeVector right = views::Unit(views::Cross(away, up));
    // Takes the direction into the body's coordinates, so that in Draw one dot product with a body
    // point gives its place along it in pixels.
    const auto row = [&](const VolumeVector& direction) { return vec3d(Pose.ToLocal(direction).v) * (Scale * pixels); };
    Frame frame;
    frame.Rows = {row(right), row(-up), row(away)};
    // The third value is the depth from the middle of the slab, growing away from the eye. It is
    // in pixels like the other two, and so is Reach.
    frame.Shift = {origin.v[0], height - origin.v[1], views::Dot(Pose.Position - SlabOrigin, away) * pixels};
    frame.Reach = Thickness / 2 * pixels;
    frame.Color = Color.rgb();
    frame.Width = m_view.DisplaySize().width(), frame.Height = height;
    return frame;
}

void ItemShadow::Draw(const Frame& frame) const {
    std::vector<vec3d> seen;
    seen.reserve(m_points.size());
    double low[2] = {1e9, 1e9}, high[2] = {-1e9, -1e9};
    for (const ml::vec3f& p : m_points) {
        const vec3d q(p), s = vec3d(dot(frame.Rows[0], q), dot(frame.Rows[1], q), dot(frame.Rows[2], q)) + frame.Shift;
        for (int a = 0; a < 2; ++a) low[a] = std::min(low[a], s[a]), high[a] = std::max(high[a], s[a]);
        seen.push_back(s);
    }
    const QRect screen(0, 0, frame.Width, frame.Height);
    // Bounds beyond a million pixels are capped before they become integers; the screen cuts them
    // off anyway.
    const QRect area = QRect(QPoint(int(std::floor(std::max(low[0], -1e6))), int(std::floor(std::max(low[1], -1e6)))),
                             QPoint(int(std::ceil(std::min(high[0], 1e6))), int(std::ceil(std::min(high[1], 1e6)))))
                           .intersected(screen);
    // Cleared before the return, so that Paint finds no image when the body is off the screen.
    m_image = {};
    if (area.isEmpty() || seen.empty()) return;
    m_corner = area.topLeft();
    m_image = QImage(area.size(), QImage::Format_ARGB32_Premultiplied);
    m_image.fill(Qt::transparent);
    std::vector<float> depth(std::size_t(area.width()) * area.height(), HUGE_VALF);
    for (const auto& ids : m_triangles) {
        const vec3d &a = seen[ids[0]], &b = seen[ids[1]], &c = seen[ids[2]];
        const vec3d normal = cross(b - a, c - a);
        // A triangle seen edge-on covers no area, and normal.z is a divisor below.
        if (std::abs(normal.z) < 1e-9) continue;
        // Takes the pixels whose centres lie in the range: from 2.2 to 5.7 these are 2 to 5, with
        // centres from 2.5 to 5.5.
        const int x0 = std::max(area.left(), int(std::ceil(std::min({a.x, b.x, c.x}) - 0.5)));
        const int x1 = std::min(area.right(), int(std::floor(std::max({a.x, b.x, c.x}) - 0.5)));
        const int y0 = std::max(area.top(), int(std::ceil(std::min({a.y, b.y, c.y}) - 0.5)));
        const int y1 = std::min(area.bottom(), int(std::floor(std::max({a.y, b.y, c.y}) - 0.5)));
        if (x0 > x1 || y0 > y1) continue;
        // Lit from the eye.
        const double light = 0.35 + 0.65 * std::abs(normal.z) / length(normal);
        // A triangle that faces the eye keeps its full colour. Tilted by 60 degrees it has 0.35 +
        // 0.65 * 0.5 = 0.675 of it, so a red of 100 becomes 67.
        const QRgb shade =
            qRgb(int(qRed(frame.Color) * light), int(qGreen(frame.Color) * light), int(qBlue(frame.Color) * light));
        for (int y = y0; y <= y1; ++y) {
            auto* const line = reinterpret_cast<QRgb*>(m_image.scanLine(y - area.top()));
            float* const near = &depth[std::size_t(y - area.top()) * area.width()];
            for (int x = x0; x <= x1; ++x) {
                const double px = x + 0.5, py = y + 0.5;
                const auto edge = [&](const vec3d& p, const vec3d& q) {
                    return (q.x - p.x) * (py - p.y) - (q.y - p.y) * (px - p.x);
                };
                // The weights of a, b and c, which sum to 1. Dividing by the signed normal.z makes
                // them positive inside for either winding.
                const double u = edge(b, c) / normal.z, v = edge(c, a) / normal.z, w = 1 - u - v;
                if (u < 0 || v < 0 || w < 0) continue;
                const double z = u * a.z + v * b.z + w * c.z;
                // A Reach of 0 means no slab. What lies outside the slab leaves the depth
                // untouched, so that parts behind it can still show.
                if ((frame.Reach > 0 && std::abs(z) > frame.Reach) || z >= near[x - area.left()]) continue;
                near[x - area.left()] = float(z);
                line[x - area.left()] = shade;
            }
        }
    }
}

void ItemShadow::Paint(QPainter& painter, int height) const {
    if (!Visible || m_triangles.empty()) return;
    // Opacity isn't part of the frame: changing it needs no new drawing.
    if (const Frame frame = At(height); frame != m_frame) {
        Draw(frame);
        m_frame = frame;
    }
    if (m_image.isNull()) return;
    const double before = painter.opacity();
    // Applied to the finished image, in which covered pixels are opaque, so overlapping triangles
    // don't add up.
    painter.setOpacity(Opacity);
    painter.drawImage(m_corner, m_image);
    painter.setOpacity(before);
}
