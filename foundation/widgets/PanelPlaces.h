#pragma once

#include <QPointF>
#include <QSizeF>
#include <vector>

/// A panel that tells of a place in a view.
struct PanelPlace {
    QPointF Anchor;
    QSizeF Size;
    QPointF Offset;      ///< of its upper left corner from the anchor
    bool Fixed = false;  ///< the others make room for it

    QRectF Area() const;
    friend bool operator==(const PanelPlace&, const PanelPlace&) = default;
};

/// Moves panels until they keep clear of one another, of all anchors and of the view's edges, as far as there is room.
void SpreadPanels(std::vector<PanelPlace>& panels, QSizeF view);
