#pragma once

#include <QColor>
#include <QPointF>
#include <QRectF>
#include <array>
#include <utility>

class QPainter;

/// The lines in a slice along which two other slices cross it. Dots at their ends are there to move these slices, rings
/// near the ends to turn them. All places are in device pixels from the upper left corner.
class x2DSliceIndicators {
public:
    /// Handles 0 to 3 are the dots, 4 to 7 the rings, two for each line; 8 and 9 are the lines themselves.
    static constexpr int Nothing = -1;
    static bool IsRing(int handle) { return handle >= 4 && handle < 8; }
    static bool IsLine(int handle) { return handle >= 8; }
    static int LineOf(int handle) { return IsLine(handle) ? handle - 8 : handle % 4 / 2; }
    /// One of a line's two; Nothing while it can't be turned.
    int RingOf(int line) const { return m_lines[line].turns ? 4 + 2 * line : Nothing; }

    /// Through `middle`, as far as the view reaches. A line without a direction isn't shown.
    void SetLine(int line, QPointF middle, QPointF direction, QColor color, const QRectF& view, double pixelRatio);
    void DisableRotation(bool disable) { m_turns = !disable; }
    /// The nearest handle within reach. Lines count where no other handle is, and not where they cross.
    int OnHover(QPointF at, bool lines) const;
    /// Shows which handle the mouse would take; false when that was known.
    bool UpdateHover(int handle);
    int GetHovered() const { return m_hovered; }
    /// The handles are there while the mouse is in the view; false when they were, or weren't, before.
    bool ShowHandles(bool show) { return std::exchange(m_handles, show) != show; }
    void Paint(QPainter& painter) const;

private:
    struct Line {
        bool shown = false, turns = false;
        QPointF from, to, middle;
        std::array<QPointF, 2> rings;
        QColor color;
    };
    std::array<Line, 2> m_lines;
    double m_ratio = 1;
    bool m_turns = true, m_handles = false;
    int m_hovered = Nothing;
};
