#include "ai/photos/xMouthSegmentation.h"

#include <algorithm>
#include <cmath>
#include <optional>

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

int Brightness(const Photo& photo, int x, int y) {
    const std::uint8_t* const rgb = &photo.rgb[(std::size_t(y) * std::size_t(photo.width) + std::size_t(x)) * 3];
    return rgb[0] + rgb[1] + rgb[2];
}

/// How bright a pixel of a tooth is at least: teeth are brighter than lips, in any light and also on grey photographs.
/// Nothing when none show.
std::optional<double> FindTeeth(const Photo& photo, const FacePoints& face) {
    const std::vector<vec3d> outer = Line(face, OuterLips, InnerLips), inner = Line(face, InnerLips, End);
    const auto [left, right] = std::ranges::minmax(outer, {}, &vec3d::x);
    const auto [high, low] = std::ranges::minmax(outer, {}, &vec3d::y);
    std::vector<int> mouth, lips;
    for (int y = std::max(0, int(high.y)); y < std::min(photo.height, int(low.y) + 1); ++y)
        for (int x = std::max(0, int(left.x)); x < std::min(photo.width, int(right.x) + 1); ++x) {
            const vec3d at(x + .5, y + .5, 0);
            if (ml::geom::room_inside(inner, at) > 0)
                mouth.push_back(Brightness(photo, x, y));
            else if (ml::geom::room_inside(outer, at) > 0)
                lips.push_back(Brightness(photo, x, y));
        }
    constexpr double open = .15, brighter = 1.05;  // of the pixels within the lips; than lips
    if (lips.empty() || double(mouth.size()) < open * double(mouth.size() + lips.size())) return {};
    const double teeth = Quantile(mouth, .8), lip = Quantile(lips, .5);
    return teeth > brighter * lip ? std::optional((teeth + lip) / 2) : std::nullopt;
}

/// The network draws the lips too close together where the mouth is wide open.
PhotoPoint BeyondTeeth(const Photo& photo, const PhotoPoint& inner, const PhotoPoint& outer, double teeth) {
    PhotoPoint edge = inner;
    for (double way = 0; way < .8; way += .04) {
        const PhotoPoint at{inner.x + (outer.x - inner.x) * way, inner.y + (outer.y - inner.y) * way};
        const int x = int(at.x), y = int(at.y);
        if (x < 0 || y < 0 || x >= photo.width || y >= photo.height || Brightness(photo, x, y) < teeth) break;
        edge = at;
    }
    return edge;
}

}  // namespace

Result<std::vector<PhotoPoint>> xMouthSegmentation::Segmentation(const Photo& photo, const FacePoints& face) {
    const auto teeth = FindTeeth(photo, face);
    if (!teeth) return Fail(Failure::Kind::NoResult, "The photograph shows no teeth.");
    std::vector<PhotoPoint> lips(face.begin() + InnerLips, face.end());
    constexpr std::array<int, 8> beside{48, 50, 51, 52, 54, 56, 57, 58};  // on the outer edge
    for (const std::size_t i : {1, 2, 3, 5, 6, 7})
        lips[i] = BeyondTeeth(photo, lips[i], face[std::size_t(beside[i])], *teeth);
    return lips;
}
