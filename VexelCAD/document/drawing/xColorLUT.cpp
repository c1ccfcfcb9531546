/*
 * Keeps a row of colours and answers lookups in two ways: by position, mixing the two nearest
 * entries, or by index, going round the row.
 */
#include "VexelCAD/document/drawing/xColorLUT.h"

#include <algorithm>
#include <cmath>

xColorLUT::xColorLUT() {
    constexpr std::array<double, 3> bytes[]{{250, 128, 114}, {189, 252, 201}, {51, 161, 201},
                                            {62, 165, 99},   {255, 125, 64},  {135, 38, 87},
                                            {227, 207, 87},  {255, 99, 71},   {245, 222, 179}};
    // Channels come in as 0 to 255 and are kept as 0 to 1, so 51 becomes 0.2.
    for (const auto& [r, g, b] : bytes) m_colors.push_back({r / 255, g / 255, b / 255});
}

std::array<double, 3> xColorLUT::GetColor(double position) const {
    if (m_colors.empty()) return {};
    const double place = std::clamp(position, 0., 1.) * static_cast<double>(m_colors.size() - 1);
    // With nine colours, position 0.3 gives place 2.4: 0.4 of the way from entry 2 to 3. At
    // position 1 both are entry 8.
    const auto before = static_cast<std::size_t>(place), after = std::min(before + 1, m_colors.size() - 1);
    std::array<double, 3> color;
    for (std::size_t i = 0; i < 3; ++i)
        color[i] = std::lerp(m_colors[before][i], m_colors[after][i], place - static_cast<double>(before));
    return color;
}

std::array<double, 3> xColorLUT::GetColor(int index) const {
    if (m_colors.empty()) return {};
    // Index 10 of nine gives entry 1; negative ones give entry 0.
    return m_colors[static_cast<std::size_t>(std::max(0, index % GetLUTSize()))];
}

void xColorLUT::SetColorArray(const std::vector<xColor>& colors) {
    m_colors.clear();
    for (const xColor& c : colors) m_colors.push_back({c.red, c.green, c.blue});
}
