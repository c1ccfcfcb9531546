#pragma once

#include <QSlider>

class x2DViewWidget;

/// Leads through the slices of a view, at its right edge, while the mouse is in there. It tells how deep in the volume
/// the slice lies, in mm.
class xViewSlider : public QSlider {
    Q_OBJECT
public:
    explicit xViewSlider(x2DViewWidget& view);

protected:
    void paintEvent(QPaintEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Depth {
        double from, to, at;
    };
    Depth GetDepth() const;
    void UpdateSlider();
    void SliceChanged(int value);
    void Place();

    x2DViewWidget& m_view;
};
