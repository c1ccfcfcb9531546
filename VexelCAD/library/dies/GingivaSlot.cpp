#include "VexelCAD/library/dies/GingivaSlot.h"

#include <algorithm>

using ml::vec3d;
using ml::vec3f;

Result<xPolyDataPtr> MakeGingivaSlot(std::span<const vec3f> line, const vec3d& out, double depth, double offset) {
    constexpr double Tall = 20;
    vec3d middle;
    for (const vec3f& p : line) middle += vec3d(p) / static_cast<double>(line.size());
    const abutments::Frame frame{vec3f(middle), vec3f(normalized(out))};
    const auto outline = Outline::Around(line, frame);
    std::vector<double> radii = outline ? outline->Offset(-offset) : std::vector<double>();
    if (radii.empty()) return Fail(Failure::Kind::BadInput, "the slot encloses nothing.");
    const auto [low, high] = std::ranges::minmax_element(outline->Heights());
    const std::size_t columns = radii.size();
    return MakeBody(frame, std::array<Level, 2>{{{radii, std::vector<double>(columns, *low - depth + offset)},
                                                 {radii, std::vector<double>(columns, *high + Tall)}}});
}
