#pragma once

#include <QWidget>
#include <array>
#include <vector>

#include "VexelView/views/VolumeTemplate.h"

/// Edits how values of the volume look: a point's place is its value, its height the opacity, its fill the colour. The
/// volume's histogram lies behind. Points can be dragged, added by a click, and coloured or deleted with the right
/// button. The small format is a strip with two handles for the window of values that are seen.
class xShadeWidget : public QWidget {
    Q_OBJECT

public:
    explicit xShadeWidget(QWidget* parent = nullptr);

    void SetIntensityRange(const std::array<int, 2>& range);
    void SetHistogram(const std::array<int, 64>& histogram, int fullest);
    void SetSmallFormat();

    /// The first and the last point stand at the ends of the range. An empty list changes nothing.
    void SetVolumeOptionsPoints(const std::vector<TVolumeOptionsPoint>& points);
    const std::vector<TVolumeOptionsPoint>& GetVolumeOptionsPoints() const { return m_points; }
    /// Between the two handles of the small format.
    std::array<int, 2> Window() const;
    /// The last change was one of many: more will follow before the button is released.
    bool IsDragging() const { return m_dragged >= 0; }

    QSize minimumSizeHint() const override;
    QSize sizeHint() const override { return minimumSizeHint(); }

signals:
    void colorsChanged();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    double Strip() const;  ///< height of the part with the points
    QPointF Place(int index) const;
    int At(const QPointF& place) const;  ///< -1: none
    bool IsHandle(int index) const;
    void Move(int index, const QPointF& place);
    void Choose(int index, const QPoint& global);
    void changeColor(int index);
    void deletePoint(int index);

    bool m_small = false;
    std::array<int, 2> m_range{-1000, 3000};
    std::array<int, 64> m_histogram{};
    int m_fullest = 0;
    std::vector<TVolumeOptionsPoint> m_points;
    int m_dragged = -1;
};
