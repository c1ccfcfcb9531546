/*
 * Places tooth markers by clicks in the 3-D view, one for each name left in the collection. Moving
 * shows the next name as the pointer, a press stores where it began, and a release close to that
 * point picks the place and adds the marker. When the names run out, or on Escape, Finish clears
 * up and queues the end of the mode.
 */
#include "VexelView/items/xToothMarkerTool.h"

#include <QCoreApplication>
#include <QPainter>
#include <QPainterPath>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/views/xVolumeVTK.h"

/// The mark as a mouse pointer, which costs no new frame of the head.
static QCursor Pointer(const QString& tooth, double ratio) {
    const QFont font = ViewFont(15, true);
    const int size = font.pixelSize(), radius = size / 3;
    QPixmap picture(4 * size, 2 * size);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    QPainterPath mark;
    // Middle of the circle and the pointer's hot spot. With a font of 30 pixels the radius is 10
    // and the picture 120 by 60, so it lies at (12, 48).
    const QPointF place(radius + 2, 2 * size - radius - 2);
    mark.addEllipse(place, radius, radius);
    mark.addText(place + QPointF(radius, -radius), font, tooth);
    painter.strokePath(mark, QPen(QColor(0, 0, 0, 200), size / 6., Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.fillPath(mark, Qt::yellow);
    painter.end();
    picture.setDevicePixelRatio(ratio);
    // Hot spots count in logical pixels: at a ratio of 2, (12, 48) becomes (6, 24).
    return {picture, int(place.x() / ratio), int(place.y() / ratio)};
}

bool xToothMarkerTool::OnMouseMove(int x, int y, int, int, TToolModifierKeys, xViewWidgetBase* view) {
    const QStringList teeth = m_items.NamesLeft();
    if (teeth.isEmpty() || view->GetImageType() != TImageType::View3D) return false;
    m_host.ShowInfo(QCoreApplication::translate("xCInteractorStyle", "Click to Add Tooth:") + ' ' + teeth.first());
    const xVolumeVTK* const volume = view->GetViewVolume();
    VolumePoint place;
    vtkProp* prop = nullptr;
    const bool hit = (volume && volume->Pick(x, y)) || view->GetPickPosition(x, y, place, prop, 0);
    hit ? view->setCursor(Pointer(teeth.first(), view->devicePixelRatioF())) : view->unsetCursor();
    return true;
}

bool xToothMarkerTool::OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys, xViewWidgetBase*) {
    m_press[0] = x, m_press[1] = y;
    return false;  // a drag still turns the head
}

bool xToothMarkerTool::OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    // A press at (100, 100) let go at (104, 97) is a click; let go at (105, 100) it was a drag.
    const bool click = std::abs(x - m_press[0]) <= 4 && std::abs(y - m_press[1]) <= 4;
    if (!click || keys != 0 || view->GetImageType() != TImageType::View3D || m_items.NamesLeft().isEmpty())
        return false;
    VolumePoint place;
    vtkProp* prop = nullptr;
    // A click that misses is still used up, but takes no name, as NextName is asked only after a
    // hit.
    if (!view->GetPickPosition(x, y, place, prop, 1)) return true;
    m_host.OnItemAdded(m_items.AddToothMarker(place, m_items.NextName()));
    m_host.Draw();
    if (m_items.NamesLeft().isEmpty()) Finish(view);
    return true;
}

bool xToothMarkerTool::OnKeyPress(const QString& key, TToolModifierKeys, xViewWidgetBase* view) {
    if (key != "Escape") return false;
    Finish(view);
    return true;
}

void xToothMarkerTool::Finish(xViewWidgetBase* view) {
    m_items.SetNames({});
    m_host.ShowInfo({});
    view->unsetCursor();
    // This tool goes with its mode, so the present event must be over.
    const auto end = [&items = m_items] {
        // By then another mode may have begun, which must stay.
        if (items.GetMode() == TItem3DCollection::MarkTeeth) items.ClearMode();
    };
    // With the collection as context, the call is dropped if that goes first; the lambda holds no
    // pointer to the tool.
    QMetaObject::invokeMethod(&m_items, end, Qt::QueuedConnection);
}
