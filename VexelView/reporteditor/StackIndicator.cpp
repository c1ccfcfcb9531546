/*
 * Draws the slices of a planned stack as parallel lines in another view. Nothing is cached: each
 * slice's centre is worked out from the owner view and projected at each paint, so a changed plan
 * or camera shows at the next one.
 */
#include "VexelView/reporteditor/StackIndicator.h"

#include <QPainter>

#include "VexelView/reporteditor/ReportCapture.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/xViewWidgetBase.h"

void StackIndicator::Paint(QPainter& painter, int height) const {
    const VolumeVector normal = m_stack.Owner->GetWidgetNormal();
    // With normals of length 1 this leaves out views within about 26 degrees of the stack's
    // direction.
    if (std::abs(views::Dot(normal, m_view.GetWidgetNormal())) > 0.9) return;  // it looks at them from in front
    const auto place = [&](int slice) {
        const double offset = capture::OffsetOf(slice, m_stack.Count, m_stack.Step) * m_stack.UnitsPerMm;
        const DisplayPoint at = m_view.ProjectToPlane(m_stack.Owner->GetWidgetOrigin() + normal * offset);
        // Display points count upwards from the bottom, the painter downwards from the top.
        return QPointF(at.v[0], height - at.v[1]);
    };
    const QPointF first = place(0), last = place(m_stack.Count - 1);
    // A single slice gives no direction, so a horizontal one stands in and its line is drawn
    // upright.
    QLineF across = QLineF(first, m_stack.Count > 1 ? last : first + QPointF(1, 0)).normalVector();
    // 35 mm to each side, 70 mm in all.
    across.setLength(m_view.WorldToDisplayScalar(35 * m_stack.UnitsPerMm));
    const QPointF half = across.p2() - across.p1();
    painter.setRenderHint(QPainter::Antialiasing);
    for (int i = 0; i < m_stack.Count; ++i) {
        const QColor colour = i == 0                   ? QColor(255, 255, 0)
                              : i + 1 == m_stack.Count ? QColor(0, 255, 255)
                                                       : QColor(0, 100, 255);
        painter.setPen(QPen(colour, xViewWidgetParams::sPixelRatio));
        painter.drawLine(place(i) - half, place(i) + half);
    }
    painter.setFont(ViewFont(14, true));
    painter.setPen(Qt::white);
    painter.drawText(first + half, QStringLiteral("0.0 mm"));
    // Five slices with a step of 2 mm end at 8.0 mm.
    painter.drawText(last + half, QString::number((m_stack.Count - 1) * m_stack.Step, 'f', 1) + " mm");
}
