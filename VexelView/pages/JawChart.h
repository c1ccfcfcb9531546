#pragma once

#include <QGraphicsScene>
#include <QPointer>
#include <vector>

#include "VexelView/pages/TeethLook.h"
#include "VexelView/scene/TObject3D.h"

class QGraphicsTextItem;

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
    void updateItems();

    /// A line for what is wrong with the selected item.
    void setCollisionString(const QString& text);
    void setCollisionStringVisible(bool visible);
    /// Where the middle of a place lies.
    QPointF Centre(const QString& name) const;

signals:
    void objectLeftClick(TObject3D* object);
    void objectRightClick(TObject3D* object);
    void addObject(const QString& name);  ///< a free place was chosen

protected:
    struct Place {
        QString Name;
        QGraphicsItem* Body = nullptr;
        QGraphicsTextItem* Label = nullptr;
        QString Picture;
        ItemStatus Status = ItemStatus::Free;
        QPointer<TObject3D> Object;
    };

    explicit JawChart(QObject* parent) : QGraphicsScene(parent) {}

    virtual std::vector<Place> Build(JawboneType jaw) = 0;
    virtual void Paint(const Place& place, ItemStatus look) = 0;
    QGraphicsTextItem* AddLabel(const QString& text, QPointF at);

    void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
    void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    int PlaceAt(QPointF point) const;  ///< -1: none
    void Choose(int index, Qt::MouseButton button);
    void PointAt(int index);

    JawboneType m_jaw = JawboneType::NoCurve;
    std::vector<Place> m_places;
    QGraphicsTextItem* m_message = nullptr;
    QGraphicsItem* m_add = nullptr;  // marks the free place that a click would fill
    int m_pointed = -1;
};
