#pragma once

#include <QGraphicsScene>
#include <QPointer>
#include <functional>
#include <vector>

#include "VexelView/pages/TeethLook.h"
#include "VexelView/scene/TObject3D.h"

class QGraphicsPixmapItem;
class QGraphicsTextItem;

/// What the mouse may do with a place.
enum class ToothEditMode : int {
    Default = 0,
    AllowRemove = 1,  ///< with Alt a click takes away what is there
    SelectOnly = 2,   ///< nothing can be added
    Locked = 3,
    ObjectPick = 4,  ///< only the object counts, not the place
};

enum class JawboneType : int { Maxilla = 0, Mandible = 1, NoCurve = 2 };

/// A jaw from above with places for plan items. Subclasses say where the places are and how they look. The mouse
/// chooses a place; so do the arrow keys with Return or the space bar.
class JawChart : public QGraphicsScene {
    Q_OBJECT

public:
    /// Draws the chart anew, with free places. Without a panoramic curve it only asks for one.
    void setJawboneType(JawboneType jaw);
    JawboneType Jaw() const { return m_jaw; }

    /// Every place becomes free; the message goes.
    void reset();
    void setObjectInfo(const QString& name, ItemStatus status, TObject3D* object);
    ItemStatus getObjectStatus(const QString& name) const;  ///< Free for a name that isn't on the chart
    /// A tick tells that the work on a place is done.
    void setFinalized(const QString& name, bool finalized);
    void updateItems();
    /// In the middle of a place, until it gets another one; an empty one goes.
    void SetIcon(const QString& name, const QPixmap& icon);
    void SetToothMode(const QString& name, ToothEditMode mode);
    void SetAllTeethMode(ToothEditMode mode);
    /// Whether what is at a place can be dragged to another one. Unset: never.
    std::function<bool(const QString&)> canShift;
    /// Whether a click takes away what is at a place, which a sign then tells. Unset: only with Alt, where that
    /// removes.
    std::function<bool(const QString&)> takesAway;

    /// A line for what is wrong with the selected item, and a quiet one.
    void setCollisionString(const QString& text, const QString& note = {});
    void setCollisionStringVisible(bool visible);
    /// Where the middle of a place lies.
    QPointF Centre(const QString& name) const;

signals:
    void objectLeftClick(TObject3D* object);
    void objectRightClick(TObject3D* object);
    void objectIdLeftClick(const QString& name);
    void objectIdRightClick(const QString& name);  ///< for any place, at the release: then a menu can open
    void addObject(const QString& name);           ///< a free place was chosen, or one that waits
    void appendObject(const QString& name);        ///< the same with Control held: more will follow
    void addObjects();                             ///< Control was released
    void removeObject(const QString& name);
    void shiftObject(const QString& from, const QString& to);
    void placePointed(const QString& name);  ///< by the mouse or the keys; empty: none any more

protected:
    struct Place {
        QString Name;
        QGraphicsItem* Body = nullptr;
        QGraphicsTextItem* Label = nullptr;
        QGraphicsItem* Tick = nullptr;  // made when first needed
        QString Picture;
        QGraphicsPixmapItem* Icon = nullptr;
        ItemStatus Status = ItemStatus::Free;
        QPointer<TObject3D> Object;
        ToothEditMode Mode = ToothEditMode::Default;
    };

    explicit JawChart(QObject* parent) : QGraphicsScene(parent) {}

    virtual std::vector<Place> Build(JawboneType jaw) = 0;
    virtual void Paint(const Place& place, ItemStatus look) = 0;
    QGraphicsTextItem* AddLabel(const QString& text, QPointF at);

    void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
    void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;
    void mouseReleaseEvent(QGraphicsSceneMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    bool event(QEvent* event) override;

private:
    /// A dot with lines across it, whose corners are given in parts of its width.
    QGraphicsItem* AddSign(double side, const QColor& color, const std::vector<std::vector<QPointF>>& lines);
    int PlaceAt(QPointF point) const;  ///< -1: none
    void Choose(int index, Qt::MouseButton button, Qt::KeyboardModifiers keys);
    bool CanAdd(const Place& place) const;
    void PointAt(int index, Qt::KeyboardModifiers keys = {});
    void ShowSigns(int index, Qt::KeyboardModifiers keys);

    JawboneType m_jaw = JawboneType::NoCurve;
    std::vector<Place> m_places;
    QGraphicsTextItem* m_message = nullptr;
    // They tell what a click would do to the place below the mouse.
    QGraphicsItem *m_add = nullptr, *m_remove = nullptr;
    int m_pointed = -1;
    QString m_shifted;  // what is being dragged
};
