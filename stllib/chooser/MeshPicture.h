#pragma once

#include <QColor>
#include <QImage>
#include <QSize>
#include <vector>

#include "stllib/store/stl.h"

namespace stllib {

/// How a part stands in its picture. Angles in degrees.
struct PartView {
    double turn = 25;    ///< about its own axis
    double above = 18;   ///< of the eye, so that one sees into the connection
    double lean = 0;     ///< of the axis in the picture
    double highest = 0;  ///< millimetres that fill the height, so that pictures can be compared; 0: as large as fits
};

/// The part in metal of this colour on a transparent ground, as large as the size allows. The size is in pixels.
QImage drawPart(const std::vector<StlTriangle>& triangles, QSize size, const QColor& colour, const PartView& view = {});

}  // namespace stllib
