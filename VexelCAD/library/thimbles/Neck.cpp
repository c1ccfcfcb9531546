#include "VexelCAD/library/thimbles/Neck.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "VexelCAD/library/abutments/Rings.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/segmentation/ToothBorders.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"

namespace thimbles {

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr int Ways = 120;   // around the tooth
constexpr double Far = 15;  // mm, beyond any tooth

/// On the way out of the tooth's middle.
struct Place {
    double height, out;
};

vec3d WayOut(const ml::frame& frame, int way) {
    const double turn = (way + 0.5) / Ways * 2 * std::numbers::pi;
    return frame.x * std::cos(turn) + frame.y * std::sin(turn);
}

/// Where the gum is seen to begin at the tooth.
std::vector<std::optional<Place>> FindGum(xPolyData* scan, const ToothLabels& labels, std::span<const vec3f> border,
                                          const ml::frame& frame, double highest) {
    constexpr float Same = 0.2f;  // mm
    std::vector<vec3f> gum;
    for (const ToothBorder& line : FindToothBorders(scan, UniteTeeth(labels), 1))
        gum.insert(gum.end(), line.points.begin(), line.points.end());
    std::vector<std::optional<Place>> places(Ways);
    if (gum.empty()) return places;
    const ml::rtree::points tree(gum);
    for (const vec3f& p : border) {
        const vec3d own = frame.In(p);
        if (own.z > highest || !tree.closest(p, Same * Same)) continue;
        const double turn = std::atan2(own.y, own.x) / (2 * std::numbers::pi) + 1;
        auto& place = places[static_cast<int>(turn * Ways) % Ways];
        if (!place || own.z > place->height) place = {own.z, std::hypot(own.x, own.y)};
    }
    return places;
}

/// On between what is seen, halfway between round and straight: teeth are flatter towards their neighbours. Empty when
/// that leaves half of the way around.
std::vector<Place> Complete(const std::vector<std::optional<Place>>& seen) {
    std::vector<Place> all(Ways);
    const auto first = std::ranges::find_if(seen, [](const auto& place) { return place.has_value(); });
    if (first == seen.end()) return {};
    const int begin = static_cast<int>(first - seen.begin());
    for (int from = begin, to = begin + 1; from < begin + Ways; ++to) {
        if (!seen[to % Ways]) continue;
        if (to - from >= Ways / 2) return {};
        const Place &a = *seen[from % Ways], &b = *seen[to % Ways];
        for (int i = from; i < to; ++i) {
            const double part = static_cast<double>(i - from) / (to - from);
            const double turn = (to - from) * 2 * std::numbers::pi / Ways;
            const double straight =
                a.out * b.out * std::sin(turn) / (a.out * std::sin(turn * part) + b.out * std::sin(turn * (1 - part)));
            all[i % Ways] = {std::lerp(a.height, b.height, part), (std::lerp(a.out, b.out, part) + straight) / 2};
        }
        from = to;
    }
    constexpr int Beside = 6;
    constexpr double Above = 0.3;  // mm; where the gum leans on the tooth, the scan has no edge
    std::vector<Place> even = all;
    for (int i = 0; i < Ways; ++i) {
        double sum = 0;
        for (int k = -Beside; k <= Beside; ++k) sum += all[(i + k + Ways) % Ways].height;
        even[i].height = sum / (2 * Beside + 1) + Above;
    }
    return even;
}

/// The body where it is that high.
std::vector<vec3f> FindLine(xPolyData* body, const std::vector<Place>& gum, const ml::frame& frame) {
    const auto tree = body->polygon_tree();
    std::vector<vec3f> line;
    for (int way = 0; way < Ways; ++way) {
        const vec3d out = WayOut(frame, way), at = frame.origin + frame.z * gum[way].height;
        const auto hit = tree->first_hit({at + out * Far, -out}, 0, Far);
        if (!hit) return {};
        line.emplace_back(hit.point);
    }
    return line;
}

/// Leads the body down into the gum. It may end there, or above where it was closed from neighbour to neighbour.
Status LeadDown(xPolyData& body, const std::vector<Place>& gum, double touched, const ml::frame& frame, Job& job) {
    constexpr double Within = 0.98, Root = 1.5, Taper = 0.85, Around = 0.5;
    const auto tree = body.polygon_tree();
    vec3d high;  // the middle of the crown there, over which it may lean
    int count = 0;
    for (const vec3f& p : body.Points())
        if (std::abs(frame.In(p).z - touched) < Around) high += vec3d(p), ++count;
    if (count == 0) return Fail(Failure::Kind::NoResult, "The crown is too small.");
    high = high / count;
    abutments::Rings rings(3);
    for (int way = 0; way < Ways; ++way) {
        const vec3d out = WayOut(frame, way);
        const auto hit = tree->first_hit({high + out * Far, -out}, 0, Far);
        if (!hit) return Fail(Failure::Kind::NoResult, "The crown is too small.");
        const auto& [height, wide] = gum[way];
        rings[0].emplace_back(frame.origin + frame.z * (height - Root) + out * (wide * Taper));
        rings[1].emplace_back(frame.origin + frame.z * height + out * wide);
        rings[2].emplace_back(high + (hit.point - high) * Within);
    }
    const vec3f bottom = abutments::Middle(rings[0]), top = abutments::Middle(rings[2]);
    const xPolyDataPtr root = abutments::MakeSurface(rings, &bottom, &top);
    xPolyDataPtr copy = MakePolyData();
    copy->DeepCopy(&body);
    return SolidChain(std::move(copy), 1, job).Unite("Neck", root.get()).Take().map([&](xPolyDataPtr&& whole) {
        body.DeepCopy(whole.get());
        body.ClearNormals();
        body.ComputeNormals(false);
    });
}

/// Fills narrow clefts, and leaves what is round as it is.
Status CloseClefts(xPolyData& body, Job& job) {
    constexpr float Widest = 0.3f;
    constexpr double Spacing = 0.08;
    for (const float offset : {Widest, -Widest}) {
        const double* const box = body.GetBounds();
        const double longest = std::max({box[1] - box[0], box[3] - box[2], box[5] - box[4]});
        if (const auto done = xVolumeLibrary::MeshVolumeOffset(&body, offset, true, 0, false,
                                                               static_cast<int>(longest / Spacing), false, {}, job);
            !done)
            return tl::unexpected(done.error());
    }
    body.ClearNormals();
    body.ComputeNormals(false);
    return {};
}

}  // namespace

Result<std::vector<vec3f>> FindNeck(xPolyData* scan, const ToothLabels& labels, int tooth, xPolyData& body,
                                    const vec3d& up, Job& job) {
    const auto hidden = [] {
        return Fail(Failure::Kind::BadInput, "The scan doesn't show where it comes out of the gum.");
    };
    const std::vector<ToothBorder> borders = FindToothBorders(scan, labels, tooth);
    if (borders.empty() || !borders.front().closed) return hidden();
    const std::vector<vec3f>& border = borders.front().points;
    const ml::frame frame = ml::frame::upright(ml::crest::middle_of(border), ml::normalized(up));
    double low = 1e9, touched = -1e9, top = -1e9;
    for (const vec3f& p : border) low = std::min(low, frame.In(p).z), touched = std::max(touched, frame.In(p).z);
    for (const vec3f& p : body.Points()) top = std::max(top, frame.In(p).z);
    // Higher up a neighbour touches that may not have been separated. Only narrow teeth need what is seen there.
    std::vector<Place> gum;
    for (const double part : {0.3, 0.45})
        if (gum.empty()) gum = Complete(FindGum(scan, labels, border, frame, std::lerp(low, top, part)));
    if (gum.empty()) return hidden();
    const bool endsAbove = FindLine(&body, gum, frame).empty();
    Status led = LeadDown(body, gum, touched, frame, job);
    if (led && endsAbove) led = CloseClefts(body, job);
    if (!led) return tl::unexpected(led.error());
    const std::vector<vec3f> line = FindLine(&body, gum, frame);
    if (line.empty()) return hidden();
    constexpr int Smoothed = 4;
    return ml::crest::smooth_closed(line, Smoothed);
}

}  // namespace thimbles
