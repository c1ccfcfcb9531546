/*
 * Keeps the places of a jaw and turns mouse and key events into signals about them.
 * setJawboneType() fills the scene through Build() of the subclass; setObjectInfo() and its like
 * then only store what is known of a place, which updateItems() has Paint() show. Events are first
 * turned into an index into m_places, with -1 for none: PointAt() uses it for the hover look and
 * the signs, Choose() for what a click or key does. The chart itself changes no plan item; that is
 * left to whoever receives the signals.
 */
#include "VexelView/pages/JawChart.h"

#include <QGraphicsSceneMouseEvent>
#include <QGraphicsTextItem>
#include <QKeyEvent>
#include <QTextBlockFormat>
#include <QTextCursor>

#include "foundation/widgets/ScreenScale.h"

QGraphicsTextItem* JawChart::AddLabel(const QString& text, QPointF at) {
    QGraphicsTextItem* const label = addText(text);
    QFont font("Roboto");
    font.setPixelSize(adjustHeight(12));
    font.setBold(true);
    label->setFont(font);
    label->setPos(at);
    return label;
}

void JawChart::setJawboneType(JawboneType jaw) {
    m_jaw = jaw;
    // clear() deletes the items that the places and signs point to, so these are forgotten first.
    // m_message gets a new item further down.
    m_places.clear();
    m_pointed = -1;
    m_add = m_remove = nullptr;
    clear();
    if (jaw != JawboneType::NoCurve) m_places = Build(jaw);
    setSceneRect(adjustWidth(-26), 0, adjustWidth(300), adjustHeight(218));
    // The message lies within the arch, between the first molars.
    const bool isAlone = jaw == JawboneType::NoCurve;
    const double top = jaw == JawboneType::Maxilla ? 130 : jaw == JawboneType::Mandible ? 15 : 80;
    // Both widths have nearly the same middle: 50 + 150 / 2 and 62 + 126 / 2 give 125, while the
    // scene reaches from -26 to 274 with its middle at 124, all before scaling.
    m_message = AddLabel({}, adjustQPointF({isAlone ? 50. : 62., top}));
    m_message->setTextWidth(adjustWidth(isAlone ? 150 : 126));
    m_message->hide();
    if (jaw != JawboneType::NoCurve) {
        // Made after the places, so the signs lie above them where the Z values are equal.
        m_add =
            AddSign(adjustWidth(18), QColor(41, 110, 179), {{{0.5, 0.25}, {0.5, 0.75}}, {{0.25, 0.5}, {0.75, 0.5}}});
        m_remove = AddSign(adjustWidth(18), QColor(179, 52, 41), {{{0.25, 0.5}, {0.75, 0.5}}});
        ShowSigns(-1, {});
    }
    // Needs m_message, since without a curve it writes the request to draw one there.
    reset();
    updateItems();
}

QGraphicsItem* JawChart::AddSign(double side, const QColor& color, const std::vector<std::vector<QPointF>>& lines) {
    // The lines are a child of the dot, so they move, hide and go together with it.
    QGraphicsItem* const sign = addEllipse(0, 0, side, side, Qt::NoPen, color);
    QPainterPath path;
    for (const std::vector<QPointF>& line : lines) {
        path.moveTo(line.front() * side);
        for (const QPointF& corner : line) path.lineTo(corner * side);
    }
    auto* const drawn = new QGraphicsPathItem(path, sign);
    // A side of 18 gives a pen 2 wide; at 13 it would be 1.4, so 1.5 is used.
    drawn->setPen(QPen(Qt::white, std::max(1.5, side / 9)));
    return sign;
}

void JawChart::setFinalized(const QString& name, bool finalized) {
    for (Place& place : m_places) {
        if (place.Name != name) continue;
        // A tick is made only when a place is first finalized. Later calls just show or hide it.
        if (!place.Tick && finalized) {
            const double side = adjustWidth(13);
            place.Tick = AddSign(side, QColor(46, 140, 70), {{{0.25, 0.53}, {0.43, 0.7}, {0.75, 0.32}}});
            // The sign's origin is its top left corner, hence half a side back from the centre.
            place.Tick->setPos(Centre(name) - QPointF(side / 2, side / 2));
        }
        if (place.Tick) place.Tick->setVisible(finalized);
    }
}

// Modes and icons are kept. The bodies keep their old look until updateItems().
void JawChart::reset() {
    for (Place& place : m_places) {
        place.Status = ItemStatus::Free, place.Object = nullptr;
        if (place.Tick) place.Tick->hide();
    }
    if (m_jaw == JawboneType::NoCurve)
        setCollisionString(tr("No panoramic curve found, please draw one in the Pano tab."));
    setCollisionStringVisible(m_jaw == JawboneType::NoCurve);
}

void JawChart::setObjectInfo(const QString& name, ItemStatus status, TObject3D* object) {
    for (Place& place : m_places) {
        if (place.Name == name) place.Status = status, place.Object = object;
    }
}

ItemStatus JawChart::getObjectStatus(const QString& name) const {
    for (const Place& place : m_places) {
        if (place.Name == name) return place.Status;
    }
    return ItemStatus::Free;
}

void JawChart::updateItems() {
    for (const Place& place : m_places) Paint(place, place.Status);
}

void JawChart::SetIcon(const QString& name, const QPixmap& icon) {
    for (Place& place : m_places) {
        // An empty picture for a place that never had an icon creates no item.
        if (place.Name != name || (icon.isNull() && !place.Icon)) continue;
        if (!place.Icon) {
            place.Icon = addPixmap({});
            place.Icon->setAcceptedMouseButtons(Qt::NoButton);
        }
        place.Icon->setPixmap(icon);
        // Comes after setPixmap(), because the bounding rectangle follows from the picture's size.
        place.Icon->setPos(place.Body->sceneBoundingRect().center() - place.Icon->boundingRect().center());
    }
}

void JawChart::SetToothMode(const QString& name, ToothEditMode mode) {
    for (Place& place : m_places) {
        if (place.Name == name) place.Mode = mode;
    }
}
void JawChart::SetAllTeethMode(ToothEditMode mode) {
    for (Place& place : m_places) place.Mode = mode;
}

void JawChart::setCollisionString(const QString& text, const QString& note) {
    if (!m_message) return;
    m_message->setDefaultTextColor(IsPageLight() ? QColor(170, 25, 20) : QColor(255, 110, 100));
    m_message->setPlainText(text);
    QTextCursor all(m_message->document());
    all.movePosition(QTextCursor::End);
    // Text and note share one document. The note gets a line of its own only below a text; alone
    // it begins at the top.
    if (!text.isEmpty() && !note.isEmpty()) all.insertBlock();
    QTextCharFormat quiet;
    quiet.setForeground(IsPageLight() ? QColor(70, 80, 90) : QColor(170, 182, 196));
    quiet.setFontWeight(QFont::Normal);
    all.insertText(note, quiet);
    all.select(QTextCursor::Document);
    QTextBlockFormat centred;
    centred.setAlignment(Qt::AlignHCenter);
    all.mergeBlockFormat(centred);
    if (m_jaw != JawboneType::Maxilla) return;
    const double lowest = sceneRect().bottom() - m_message->boundingRect().height();  // a long one grows into the arch
    // Before scaling, the scene ends at 218: a message 60 high stays at 130, one 100 high moves up
    // to 118, so that its end isn't cut off.
    m_message->setY(std::min<double>(adjustHeight(130), lowest));
}
void JawChart::setCollisionStringVisible(bool visible) {
    if (m_message) m_message->setVisible(visible);
}

QPointF JawChart::Centre(const QString& name) const {
    for (const Place& place : m_places) {
        if (place.Name == name) return place.Body->sceneBoundingRect().center();
    }
    return {};
}

// Choosing.

int JawChart::PlaceAt(QPointF point) const {
    for (std::size_t i = 0; i < m_places.size(); ++i) {
        // The label counts as part of its place. contains() wants the item's own coordinates.
        // Where places overlap, the earlier one is taken.
        for (const QGraphicsItem* const item : {m_places[i].Body, static_cast<QGraphicsItem*>(m_places[i].Label)})
            if (item->contains(item->mapFromScene(point))) return int(i);
    }
    return -1;
}

bool JawChart::CanAdd(const Place& place) const {
    // A pending place doesn't count as free here; Choose() answers it before it asks this.
    return (place.Status == ItemStatus::Free || place.Status == ItemStatus::FreeMarked) &&
           place.Mode != ToothEditMode::SelectOnly && place.Mode != ToothEditMode::Locked;
}

void JawChart::Choose(int index, Qt::MouseButton button, Qt::KeyboardModifiers keys) {
    if (index < 0) return;
    // The answer may draw the chart anew.
    const Place place = m_places[std::size_t(index)];
    // The modifiers are compared as a whole, so Alt together with Shift doesn't remove.
    const bool removes = place.Mode == ToothEditMode::AllowRemove && keys == Qt::AltModifier;
    if (place.Mode == ToothEditMode::Locked) return;
    ShowSigns(-1, {});
    // Comes before the tests of button and mode: a pending place answers to any button, and in
    // SelectOnly too. Only Locked, handled above, prevents it.
    if (place.Status == ItemStatus::Pending) {
        emit addObject(place.Name);
    } else if (CanAdd(place)) {
        if (button != Qt::LeftButton || removes) return;
        keys == Qt::ControlModifier ? emit appendObject(place.Name) : emit addObject(place.Name);
    } else if (place.Status == ItemStatus::Free || place.Status == ItemStatus::FreeMarked) {
        // Free, but the mode lets nothing be added, as in SelectOnly.
        return;
    } else if (removes) {
        emit removeObject(place.Name);
    } else if (button == Qt::LeftButton) {
        // Remembered at the press; mouseReleaseEvent() compares it with the place where the button
        // is let go.
        if (place.Mode != ToothEditMode::ObjectPick && canShift && canShift(place.Name)) m_shifted = place.Name;
        // Object is a QPointer, so receivers get null when the object has been destroyed
        // meanwhile.
        emit objectLeftClick(place.Object);
        if (place.Mode != ToothEditMode::ObjectPick) emit objectIdLeftClick(place.Name);
    } else if (button == Qt::RightButton) {
        emit objectRightClick(place.Object);
    }
}

void JawChart::ShowSigns(int index, Qt::KeyboardModifiers keys) {
    // Both signs are made together, and there are none without a curve.
    if (!m_add) return;
    const Place* const place = index < 0 ? nullptr : &m_places[std::size_t(index)];
    const bool isFree = place && (place->Status == ItemStatus::Free || place->Status == ItemStatus::FreeMarked);
    const bool removes = place && place->Mode == ToothEditMode::AllowRemove && keys == Qt::AltModifier;
    const bool takes =
        place && !isFree && place->Mode != ToothEditMode::Locked && (removes || (takesAway && takesAway(place->Name)));
    // At most one sign shows: adding needs a free place, taking away one that isn't.
    for (const auto& [sign, shown] : {std::pair(m_add, place && !removes && CanAdd(*place)), {m_remove, takes}}) {
        if (shown) sign->setPos(place->Body->sceneBoundingRect().center() - sign->boundingRect().center());
        sign->setVisible(shown);
    }
}

void JawChart::PointAt(int index, Qt::KeyboardModifiers keys) {
    // Done before the early return, since Alt may have been pressed or let go while the mouse
    // stayed over the same place.
    ShowSigns(index, keys);
    if (index == m_pointed) return;
    // The place left behind gets its own look back. The index still fits, because setJawboneType()
    // sets it to -1 whenever the places change.
    if (m_pointed >= 0) Paint(m_places[std::size_t(m_pointed)], m_places[std::size_t(m_pointed)].Status);
    m_pointed = index;
    emit placePointed(index < 0 ? QString() : m_places[std::size_t(index)].Name);
    if (index < 0) return;
    const Place& place = m_places[std::size_t(index)];
    if (place.Mode != ToothEditMode::Locked && place.Status != ItemStatus::Free &&
        place.Status != ItemStatus::FreeMarked)
        Paint(place, HoverLook(place.Status));
}

void JawChart::mousePressEvent(QGraphicsSceneMouseEvent* event) {
    Choose(PlaceAt(event->scenePos()), event->button(), event->modifiers());
}
void JawChart::mouseReleaseEvent(QGraphicsSceneMouseEvent* event) {
    // The drag ends with any release, wherever it happens. Back on the place where it began, it
    // was just a click.
    const QString from = std::exchange(m_shifted, {});
    const int index = PlaceAt(event->scenePos());
    if (!from.isEmpty() && index >= 0 && event->button() == Qt::LeftButton && m_places[std::size_t(index)].Name != from)
        emit shiftObject(from, QString(m_places[std::size_t(index)].Name));
    if (index >= 0 && event->button() == Qt::RightButton) emit objectIdRightClick(m_places[std::size_t(index)].Name);
    QGraphicsScene::mouseReleaseEvent(event);
}
void JawChart::mouseMoveEvent(QGraphicsSceneMouseEvent* event) {
    PointAt(PlaceAt(event->scenePos()), event->modifiers());
}

void JawChart::keyPressEvent(QKeyEvent* event) {
    const int count = int(m_places.size());
    if (count == 0) return event->ignore();
    switch (event->key()) {
        case Qt::Key_Right:
            return PointAt((m_pointed + 1) % count);
        case Qt::Key_Left:
            // With 16 places, Left goes from 0 to (0 + 15) % 16 = 15, and from none (-1) also to
            // 15. Right goes from 15 to 0, and from none to 0 as well.
            return PointAt((std::max(m_pointed, 0) + count - 1) % count);
        case Qt::Key_Space:
        case Qt::Key_Return:
        case Qt::Key_Enter:
            return Choose(m_pointed, Qt::LeftButton, event->modifiers());
        default:
            event->ignore();
    }
}
void JawChart::keyReleaseEvent(QKeyEvent* event) {
    // A key held down can send releases marked as auto-repeat; only the real one ends the adding.
    if (event->key() == Qt::Key_Control && !event->isAutoRepeat()) emit addObjects();
}
bool JawChart::event(QEvent* event) {
    // Once the mouse is outside, no move event comes to take the hover look and the signs away.
    if (event->type() == QEvent::Leave) PointAt(-1);
    return QGraphicsScene::event(event);
}
void JawChart::focusOutEvent(QFocusEvent* event) {
    PointAt(-1);
    QGraphicsScene::focusOutEvent(event);
}
