#pragma once

#include <array>
#include <vector>

#include "VexelCAD/library/margins/MarginLine.h"

/// A cut through the scan across a margin line, in mm around the line: x leads away from the tooth, y out of it.
struct MarginSection {
    struct Piece {
        std::array<float, 2> from, to;
    };
    std::vector<Piece> pieces;  ///< in no order
};
/// At a point of the line, as far as `reach` to each side. Empty for a line that isn't defined.
MarginSection CutAcrossMargin(xPolyData* scan, const xMarginLine& line, std::size_t point, float reach = 2);
