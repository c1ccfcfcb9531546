/*
 * Keeps a camera square to the sectional plane and paints a millimetre grid over the picture.
 * Wheel events change the plane, not the camera; the plane's callback then runs Follow, which
 * carries the camera and the measures along and tells the view's own observers. For that the view
 * remembers the plane's last origin, normal and up. The look is read from the settings at the
 * start and written back by KeepLook alone.
 */
#include "VexelCAD/tools/review/xSectionalView.h"

#include <QPainter>
#include <QWheelEvent>
#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xMeasures.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/ColorText.h"

using ml::vec3d;

xSectionalView::xSectionalView(xSectionalViewPlane& plane, QWidget* parent)
    : xViewWidget(TViewMode::Sectional, parent), m_plane(plane) {
    GetRenderer(TRenderingLayer::Scene)->SetGradientBackground(false);
    SetLook(ReadLook());
    // The callback holds this view, and the plane lives longer, so the destructor has to
    // unregister it.
    m_plane.RegisterLambda(this, [this] { Follow(); });
}

xSectionalView::Look xSectionalView::ReadLook() {
    const auto read = [](const char* key, const QColor& usual) {
        const QString text = ReadStringSetting("SectionalView", key, {});
        return text.isEmpty() ? usual : xColor::GetQColorFromString(text);
    };
    // The grid colour falls back on the general grid setting first, and on the fixed colour after
    // that.
    return {read("GridColor", ReadColorSetting("Grid", "Color", QColor(170, 255, 255))),
            read("BackgroundColor", QColor(13, 20, 31)), ReadFloatSetting("SectionalView", "GridSpacing", 1)};
}

void xSectionalView::KeepLook() const {
    const auto keep = [](const char* key, const QColor& color) {
        WriteStringSetting("SectionalView", key, getStringFromRGB(color));
    };
    keep("GridColor", m_look.grid);
    keep("BackgroundColor", m_look.background);
    WriteFloatSetting("SectionalView", "GridSpacing", m_look.spacing);
}

void xSectionalView::SetLook(const Look& look) {
    m_look = look;
    const QColor& back = look.background;
    GetRenderer(TRenderingLayer::Scene)->SetBackground(back.redF(), back.greenF(), back.blueF());
    Refresh();
}

xSectionalView::~xSectionalView() {
    m_plane.UnregisterLambda(this);
}

void xSectionalView::ResetCamera() {
    constexpr double Around = 10;  // mm
    // A zero up tells Follow that there is no former plane, so the camera centres on the origin
    // instead of keeping its offset.
    m_up = {};
    Follow();
    // The parallel scale is half the height of the view, so 20 mm fit from top to bottom.
    MoveCamera([](xCameraInterface& camera) { camera.SetParallelScale(Around); });
    Refresh();
}

/// What is in the middle of the view stays there while the plane moves and turns, and what was measured on it too.
void xSectionalView::Follow() {
    const vec3d origin = m_plane.GetOrigin(), normal = m_plane.GetNormal(), up = m_plane.GetViewUp();
    vec3d focus = origin;
    if (ml::length2(m_up) > 0) {
        // Splits a place into its parts along the old right, up and normal, and puts it together
        // again from the new ones. What was 2 mm right of the old origin and 1 mm above it is so
        // again at the new origin.
        const auto taken = [&](const vec3d& place) {
            const vec3d away = place - m_origin;
            return origin + cross(up, normal) * dot(away, cross(m_up, m_normal)) + up * dot(away, m_up) +
                   normal * dot(away, m_normal);
        };
        focus = taken(vec3d(GetCamera()->GetFocalPoint()));
        xMeasures::Transform(TViewMode::Sectional, taken);
    }
    // The old frame may be overwritten only now, since the lambda above reads it for the focus and
    // the measures.
    m_origin = origin, m_normal = normal, m_up = up;
    MoveCamera([&](xCameraInterface& camera) {
        const vec3d from = focus + normal * 100.;
        camera.SetFocalPoint(focus.x, focus.y, focus.z);
        camera.SetPosition(from.x, from.y, from.z);
        camera.SetViewUp(up.x, up.y, up.z);
    });
    Notify<std::function<void(vtkPlane*)>>(m_plane.GetPlane());
    Refresh();
}

bool xSectionalView::event(QEvent* event) {
    if (event->type() != QEvent::Wheel) return xViewWidget::event(event);
    const auto& wheel = *static_cast<QWheelEvent*>(event);
    using Axis = xSectionalViewPlane::TRotate;
    constexpr double degree = M_PI / 180;
    // Just the sign counts, so an event is one step, however far the wheel went. A purely sideways
    // scroll gives zero and changes nothing.
    const int turned = wheel.angleDelta().y(), step = turned > 0 ? 1 : -1;
    const bool control = wheel.modifiers() & Qt::ControlModifier, shift = wheel.modifiers() & Qt::ShiftModifier;
    if (turned && (control || shift))
        m_plane.Rotate(control && shift ? Axis::Normal : control ? Axis::Across : Axis::ViewUp, step * degree);
    else if (turned)
        m_plane.Push(step);
    event->accept();
    return true;
}

void xSectionalView::PaintOver(QPainter& painter) {
    const QSize size = FrameSize();
    // Frame pixels per millimetre: a height of 800 at a parallel scale of 10 gives 40.
    const double pixels = size.height() / (2 * GetCamera()->GetParallelScale()), ratio = devicePixelRatioF();
    double spacing = m_look.spacing;  // mm
    // A spacing of zero would also never grow in the loop below, which widens the grid tenfold
    // until its lines are 5 logical pixels apart. At 2 pixels per mm and a ratio of 1, 1 mm
    // becomes 10 mm, and the label names that wider spacing.
    if (spacing < 0.01) return;
    while (spacing * pixels < 5 * ratio) spacing *= 10;
    const vec3d middle = WorldToDisplay(m_plane.GetOrigin());
    const double step = spacing * pixels;
    // The first line at or after the edge that is in step with the plane's origin, also when the
    // origin is off the view: with a step of 40, both 130 and -30 give 10.
    const auto first = [&](double through) { return through - std::floor(through / step) * step; };
    QColor color = m_look.grid;
    color.setAlpha(38);
    painter.setPen(QPen(color, ratio));
    for (double x = first(middle.x); x < size.width(); x += step) painter.drawLine(QLineF(x, 0, x, size.height()));
    // Display coordinates count upwards from the bottom, the painter's downwards from the top.
    for (double y = first(size.height() - middle.y); y < size.height(); y += step)
        painter.drawLine(QLineF(0, y, size.width(), y));
    QFont font("Roboto");
    font.setPixelSize(static_cast<int>(12 * ratio));
    painter.setFont(font);
    color.setAlpha(200);
    painter.setPen(color);
    painter.drawText(QPointF(8 * ratio, 18 * ratio), tr("Grid: %1 mm").arg(spacing));
}
