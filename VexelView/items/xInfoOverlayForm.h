#pragma once

#include <QFrame>
#include <QPointer>

class QLabel;
class QPushButton;
class TImplant;
class TItem3DCollection;

/// A small panel over a view that names an implant. It can also tell how dense the bone around it is, or how the
/// implant leans against the main one, and make it the main one or parallel to it. The user may drag it.
class xInfoOverlayForm : public QFrame {
    Q_OBJECT

public:
    xInfoOverlayForm(QWidget* view, TImplant& implant, TItem3DCollection& plan);

    void updateProperties(bool angles);
    void updateBoneDensity();  ///< while it is shown; may be slow

    QPointF Offset{20, 10};  ///< of its upper left corner from the implant's middle, in the view
    QPointF Wanted{20, 10};  ///< the same where it would like to be: the user dropped it there

signals:
    void widgetDragMove();
    void widgetDragEnd();

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    TImplant* Main() const;

    QPointer<TImplant> m_implant;
    TItem3DCollection& m_plan;
    QLabel *nameLabel, *angleLabel, *boneDensityAverageLabel, *boneDensityStdDevLabel;
    QPushButton *setMasterButton, *setParallelButton;
    QPoint m_press;
    int m_frame = 0, m_size = 0;  // as it is drawn
    QColor m_color;
};
