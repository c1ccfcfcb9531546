#include "ai/photos/xMouthSegmentation.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/polygon.h"

using ai::FacePoints;
using ai::Photo;
using ai::PhotoPoint;
using ml::vec3d;

namespace {

constexpr int OuterLips = 48, InnerLips = 60, End = 68;

std::vector<vec3d> Line(const FacePoints& face, int first, int last) {
    std::vector<vec3d> line;
    for (int i = first; i < last; ++i) line.emplace_back(face[std::size_t(i)].x, face[std::size_t(i)].y, 0);
    return line;
}

/// The brightness that this part of the pixels doesn't reach.
double Quantile(std::vector<int>& values, double part) {
    const auto nth = values.begin() + std::ptrdiff_t(part * double(values.size() - 1));
    std::ranges::nth_element(values, nth);
    return *nth;
}

/// Teeth are brighter than lips, in any light and also on grey photographs.
bool ShowsTeeth(const Photo& photo, const FacePoints& face) {
    const std::vector<vec3d> outer = Line(face, OuterLips, InnerLips), inner = Line(face, InnerLips, End);
    const auto [left, right] = std::ranges::minmax(outer, {}, &vec3d::x);
    const auto [high, low] = std::ranges::minmax(outer, {}, &vec3d::y);
    std::vector<int> mouth, lips;
    for (int y = std::max(0, int(high.y)); y < std::min(photo.height, int(low.y) + 1); ++y)
        for (int x = std::max(0, int(left.x)); x < std::min(photo.width, int(right.x) + 1); ++x) {
            const vec3d at(x + .5, y + .5, 0);
            const std::uint8_t* const rgb = &photo.rgb[(std::size_t(y) * std::size_t(photo.width) + std::size_t(x)) * 3];
            if (ml::geom::room_inside(inner, at) > 0)
                mouth.push_back(rgb[0] + rgb[1] + rgb[2]);
            else if (ml::geom::room_inside(outer, at) > 0)
                lips.push_back(rgb[0] + rgb[1] + rgb[2]);
        }
    constexpr double open = .15, brighter = 1.05;  // of the pixels within the lips; than lips
    if (lips.empty() || double(mouth.size()) < open * double(mouth.size() + lips.size())) return false;
    return Quantile(mouth, .8) > brighter * Quantile(lips, .5);
}

}  // namespace

Result<std::vector<PhotoPoint>> xMouthSegmentation::Segmentation(const Photo& photo, const FacePoints& face) {
    if (!ShowsTeeth(photo, face)) return Fail(Failure::Kind::NoResult, "The photograph shows no teeth.");
    return std::vector<PhotoPoint>(face.begin() + InnerLips, face.end());
}
