#pragma once

#include <QImage>
#include <QPointer>
#include <QWidget>

#include "VexelView/core/Coordinates.h"

class QMenu;

/// The small head that shows how a view is turned. A click opens the menu of standard views, where there is one.
class TCubeIndicator : public QWidget {
    Q_OBJECT

public:
    explicit TCubeIndicator(QWidget* parent);

    void EnableOrientationMenu(QMenu* menu);
    /// The direction in which the view looks, and what is up in it.
    void SetCubeOrientation(const VolumeVector& directionOfProjection, const VolumeVector& viewUp);

protected:
    void paintEvent(QPaintEvent* event) override;
    /// The view below would wait for the release, and turn with every move until then.
    void mousePressEvent(QMouseEvent*) override {}
    void mouseReleaseEvent(QMouseEvent* event) override;
    void enterEvent(QEvent* event) override;
    void leaveEvent(QEvent* event) override;

private:
    QPointer<QMenu> m_menu;
    QImage m_head;
    VolumeVector m_direction{{0, 1, 0}}, m_up{{0, 0, 1}};
};
