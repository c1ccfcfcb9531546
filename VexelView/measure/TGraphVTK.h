#pragma once

#include <QRectF>
#include <vector>

#include "VexelView/core/Coordinates.h"
#include "VexelView/views/ViewSprite.h"

class xViewWidgetBase;

/// The densities along a measured line as a graph over the view. One of its samples is selected and marked on the line.
/// Positions are device pixels, y upwards.
class TGraphVTK : public ViewItem {
public:
    explicit TGraphVTK(xViewWidgetBase& view);

    QSize Size() const;  ///< with its numbers
    /// The upper left corner. The graph moves as far as it must to stay inside the view.
    void SetPosition(int left, int top);
    /// Reads the slice once a volume unit from one end to the other. A line without length leaves the graph alone.
    void UpdateGraphInfo(const VolumePoint& start, const VolumePoint& end);
    void SetAxis(std::vector<double> values);
    const std::vector<double>& Values() const { return m_values; }

    void SetSelectedPoint(int index);
    int GetSelectedPoint() const { return m_selected; }
    bool MouseOn(double x, double y) const;
    void MouseMove(int x);  ///< selects the sample above or below

    void Paint(QPainter& painter, int height) const override;

private:
    xViewWidgetBase& m_view;
    ViewSprite m_marker;
    std::vector<double> m_values;
    int m_selected = 0;
    int m_left = 0, m_top = 0, m_width = 100, m_height = 70;
};
