#include "VexelView/views/x3DGrid.h"

#include <vtkCamera.h>

#include <QPainter>
#include <cmath>
#include <vector>

#include "VexelView/core/TRawData.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xViewWidgetBase.h"

using namespace views;

static x3DGrid::Settings settings;
static std::vector<xViewWidgetBase*> shown;

x3DGrid::x3DGrid(xViewWidgetBase& view) : ViewItem(view), m_owner(view) {
    shown.push_back(&view);
}
x3DGrid::~x3DGrid() {
    std::erase(shown, &m_owner);
}

const x3DGrid::Settings& x3DGrid::GetSettings() {
    return settings;
}

void x3DGrid::SetSettings(const Settings& changed) {
    settings = changed;
    for (xViewWidgetBase* const view : shown) view->Refresh();
}

void x3DGrid::Paint(QPainter& painter, int height) const {
    if (!settings.Visible || settings.Spacing < 1e-6) return;
    int cells = int(std::ceil(settings.GridSize / settings.Spacing));
    if (cells < 1) return;
    cells += cells % 2;
    const double spacing =
        m_owner.Volume() ? m_owner.Volume()->ConvertScalar_mm_3D({settings.Spacing}).units : settings.Spacing;
    const VolumePoint centre = settings.FollowRendererCenterPoint ? m_owner.GetWidgetOrigin() : settings.Origin;
    const VolumePoint eye = VolumePoint::From(m_owner.GetCamera()->GetPosition());
    const VolumeVector ahead = VolumeVector::From(m_owner.GetCamera()->GetDirectionOfProjection());

    const auto plane = [&](const VolumeVector& a, const VolumeVector& b, const QColor& color) {
        painter.setPen(QPen(color, settings.Thickness * xViewWidgetParams::sPixelRatio));
        const double half = cells / 2 * spacing;
        const auto line = [&](const VolumePoint& from, const VolumePoint& to) {
            // What lies behind the eye of a perspective view has no place on the screen.
            if (Dot(from - eye, ahead) <= 0 || Dot(to - eye, ahead) <= 0) return;
            const DisplayPoint p = m_owner.WorldToDisplay(from), q = m_owner.WorldToDisplay(to);
            painter.drawLine(QPointF(p.v[0], height - p.v[1]), QPointF(q.v[0], height - q.v[1]));
        };
        for (int i = -cells / 2; i <= cells / 2; ++i) {
            line(centre + a * (i * spacing) + b * -half, centre + a * (i * spacing) + b * half);
            line(centre + b * (i * spacing) + a * -half, centre + b * (i * spacing) + a * half);
        }
    };
    if (settings.FollowCamera) {
        plane(m_owner.GetWidgetTangent(), m_owner.GetWidgetViewUp(), settings.Color);
        return;
    }
    const VolumeVector x{{1, 0, 0}}, y{{0, 1, 0}}, z{{0, 0, 1}};
    plane(x, y, QColor(24, 144, 255));
    plane(x, z, QColor(82, 196, 26));
    plane(z, y, QColor(245, 34, 45));
}
