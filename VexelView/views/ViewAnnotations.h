#pragma once

#include <QString>
#include <array>

#include "VexelView/core/Coordinates.h"
#include "VexelView/views/ViewSprite.h"

class xViewWidgetBase;

/// What a clinician reads on a slice: which side is which, how large things are, and where the slice lies.
class ViewAnnotations {
public:
    explicit ViewAnnotations(xViewWidgetBase& view);

    /// `sides`: top, bottom, left, right. `position` stands in the upper left corner. The scale is as long as a
    /// round number of millimetres; without pixels per millimetre there is none.
    void Update(const QString& sides, const QString& position, double pixelsPerMm);
    /// A ruler along the lower edge, in place of the scale: from a place on the display, as long as what it measures.
    void ShowRuler(double left, double mm, double pixelsPerMm);
    void Hide();

private:
    void DrawScale(double pixelsPerMm);

    xViewWidgetBase& m_view;
    ViewSprite m_sides[4], m_position, m_scale;
    std::array<double, 4> m_ruler{};  ///< as it is drawn
    int m_scaleMm = 0;
    double m_scalePixels = 0;
};
