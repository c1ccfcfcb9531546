#pragma once

#include <QFrame>

#include "VexelCAD/tools/review/xSectionalViewPlaneWidget.h"

class QSlider;
class QToolButton;
class xSectionalView;
class xViewLayout;

/// A section through the objects, in a panel that can be moved and resized. Its plane stands in the space view, where
/// it is held by hand; the sliders tilt it.
class TSectionalViewWidget : public QFrame {
    Q_OBJECT
public:
    /// Over all views.
    explicit TSectionalViewWidget(xViewLayout& views);
    ~TSectionalViewWidget() override;

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;

private:
    /// In front of whoever looks at the space view.
    void InitializePlane();
    /// Where things were measured on it in another session; false when there are none.
    bool FindMeasuredPlane();
    void ShowModes();
    void KeepSize() const;
    QSlider* AddSlider(Qt::Orientation way, xSectionalViewPlane::TRotate about);

    xViewWidget& m_space;
    xSectionalViewPlane m_plane;
    xSectionalViewPlaneWidget m_tool;
    xSectionalView* m_view;
    QToolButton *m_place, *m_redraw;
    QPoint m_grabbed;
    bool m_positioned = false;
};
