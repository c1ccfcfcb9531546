#pragma once

#include <array>
#include <vector>

#include "VexelCAD/library/margins/MarginLine.h"

/// A cut through the scan across a margin line, in mm around the line: x leads away from the tooth, y out of it.
struct MarginSection {
    struct Piece {
        std::array<float, 2> from, to;
    };
    std::vector<Piece> pieces;     ///< in no order
    ml::vec3f middle, away, up{};  ///< where it lies in space

    ml::vec3f Place(const std::array<float, 2>& at) const { return middle + away * at[0] + up * at[1]; }
    /// The place on the surface that is nearest to another one of the cut.
    std::array<float, 2> FindNearest(const std::array<float, 2>& to) const;
};
/// At a point of the line, as far as `reach` to each side. Empty for a line that isn't defined.
MarginSection CutAcrossMargin(xPolyData* scan, const xMarginLine& line, std::size_t point, float reach = 2);
