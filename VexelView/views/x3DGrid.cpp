/*
 * Paints the grid by describing the current view to GridLines. Paint reads the centre and axes
 * from the owning view each time, so the lines follow the camera, and passes a function that turns
 * a place in space into a point of the painter.
 */
#include "VexelView/views/x3DGrid.h"

#include <vtkCamera.h>

#include "VexelView/core/TRawData.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xViewWidgetBase.h"

using namespace views;

// Serves points and vectors alike and narrows their doubles to float.
template <class T>
static QVector3D Vector(const T& from) {
    return {float(from.v[0]), float(from.v[1]), float(from.v[2])};
}

x3DGrid::x3DGrid(xViewWidgetBase& view) : ViewItem(view), m_owner(view), m_lines(view) {}

void x3DGrid::Paint(QPainter& painter, int height) const {
    const VolumePoint eye = VolumePoint::From(m_owner.GetCamera()->GetPosition());
    const VolumeVector ahead = VolumeVector::From(m_owner.GetCamera()->GetDirectionOfProjection());
    GridLines::Sight sight;
    sight.centre = Vector(m_owner.GetWidgetOrigin());
    sight.right = Vector(m_owner.GetWidgetTangent());
    sight.up = Vector(m_owner.GetWidgetViewUp());
    // Without a volume, one unit counts as one millimetre.
    sight.unitsPerMm = m_owner.Volume() ? m_owner.Volume()->ConvertScalar_mm_3D({1}).units : 1;
    sight.pixelRatio = xViewWidgetParams::sPixelRatio;
    sight.project = [&](const QVector3D& place) -> std::optional<QPointF> {
        const VolumePoint point{{place.x(), place.y(), place.z()}};
        // What lies behind the eye of a perspective view has no place on the screen.
        if (Dot(point - eye, ahead) <= 0) return {};
        const DisplayPoint at = m_owner.WorldToDisplay(point);
        // The view counts y from the bottom and the painter from the top: at height 600, 100
        // becomes 500.
        return QPointF(at.v[0], height - at.v[1]);
    };
    GridLines::Paint(painter, sight);
}
