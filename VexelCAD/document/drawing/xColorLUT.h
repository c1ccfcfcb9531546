#pragma once

#include <array>
#include <vector>

#include "VexelCAD/document/drawing/xColor.h"

/// A row of colours, evenly spread from 0 to 1 and mixed in between. Starts with nine that are easy to tell apart.
class xColorLUT {
public:
    xColorLUT();

    int GetLUTSize() const { return static_cast<int>(m_colors.size()); }
    /// Red, green and blue at a position; the first or last colour outside 0 to 1, black without any.
    std::array<double, 3> GetColor(double position) const;
    /// Beginning again after the last one.
    std::array<double, 3> GetColor(int index) const;
    void SetColorArray(const std::vector<xColor>& colors);

private:
    std::vector<std::array<double, 3>> m_colors;
};
