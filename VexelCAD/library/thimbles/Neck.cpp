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
#include "VexelCAD/library/thimbles/Preparation.h"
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

/// A neck is nearly flat, though it may lean. Drops places far below it, as in the gaps beside neighbours.
void DropLow(std::vector<std::optional<Place>>& places) {
    constexpr double Off = 0.9;  // mm
    struct Sample {
        vec3d at;  ///< 1 and the way out
        double height;
    };
    std::vector<Sample> samples;
    for (int i = 0; i < Ways; ++i) {
        const double turn = (i + 0.5) / Ways * 2 * std::numbers::pi;
        if (places[i]) samples.push_back({{1, std::cos(turn), std::sin(turn)}, places[i]->height});
    }
    vec3d plane;
    for (int round = 0; round < 10; ++round) {
        // Neighbours hide about half of it, and raise the border there.
        std::ranges::sort(samples, {}, [&](const Sample& one) { return one.height - dot(plane, one.at); });
        const auto first = samples.begin() + static_cast<std::ptrdiff_t>(samples.size() / 10),
                   last = samples.begin() + static_cast<std::ptrdiff_t>(samples.size() * 9 / 20);
        vec3d rows[3], sums;
        for (auto one = first; one != last; ++one)
            for (int i = 0; i < 3; ++i) rows[i] += one->at * one->at[i], sums[i] += one->height * one->at[i];
        const double size = dot(rows[0], cross(rows[1], rows[2]));
        if (std::abs(size) < 1e-6) return;
        plane = (cross(rows[1], rows[2]) * sums[0] + cross(rows[2], rows[0]) * sums[1] +
                 cross(rows[0], rows[1]) * sums[2]) /
                size;
    }
    for (int i = 0; i < Ways; ++i) {
        const double turn = (i + 0.5) / Ways * 2 * std::numbers::pi;
        if (places[i] && places[i]->height < dot(plane, {1, std::cos(turn), std::sin(turn)}) - Off) places[i].reset();
    }
}

/// Drops places from where on the values climb by more than `steepest` for each mm around.
void DropSteep(std::vector<std::optional<Place>>& places, double Place::*value, double steepest, double step) {
    constexpr double Off = 0.3;  // mm
    std::vector<double> gentle;
    for (const auto& place : places) gentle.push_back(place ? (*place).*value : 1e9);
    for (int i = 0; i < 2 * Ways; ++i)
        for (const auto& [at, before] : {std::pair(i, i + Ways - 1), {3 * Ways - 1 - i, 3 * Ways - i}})
            gentle[at % Ways] = std::min(gentle[at % Ways], gentle[before % Ways] + steepest * step);
    for (int i = 0; i < Ways; ++i)
        if (places[i] && (*places[i]).*value > gentle[i] + Off) places[i].reset();
}

/// The lowest places of the border, or the highest.
std::vector<std::optional<Place>> Around(std::span<const vec3f> border, const ml::frame& frame, bool highest) {
    std::vector<std::optional<Place>> places(Ways);
    for (const vec3f& p : border) {
        const vec3d own = frame.In(p);
        const double turn = std::atan2(own.y, own.x) / (2 * std::numbers::pi) + 1;
        auto& place = places[static_cast<int>(turn * Ways) % Ways];
        if (!place || (own.z < place->height) != highest) place = {own.z, std::hypot(own.x, own.y)};
    }
    return places;
}

/// Where the gum is seen to begin: near the tooth's border, or at the first edge below it, as seen from within the
/// tooth. The gum rises gently towards neighbours, and where the border climbs, these hide it.
std::vector<std::optional<Place>> FindGum(xPolyData* scan, std::vector<std::optional<Place>> places,
                                          const ml::frame& frame) {
    constexpr double Above = 0.5, Below = 3.5, Step = 0.1, Look = 0.4, Edge = 0.12, Plain = 0.3;  // mm
    double around = 0, count = 0;
    for (const auto& place : places)
        if (place) around += 2 * std::numbers::pi * place->out, ++count;
    around /= count;
    const auto tree = scan->polygon_tree();
    for (int way = 0; way < Ways; ++way) {
        if (!places[way]) continue;
        const vec3d out = WayOut(frame, way);
        const auto wall = [&](double height) {
            const auto hit = tree->first_hit({frame.origin + frame.z * height, out}, 0, Far);
            return hit ? hit.t : Far;
        };
        double sharpest = Edge;
        std::optional<Place> found;
        for (double down = -Above; down < Below; down += Step) {
            const double height = places[way]->height - down, here = wall(height), above = wall(height + Look);
            if (here == Far || above == Far) continue;
            const double edge = std::min(wall(height - Look), here + 2 * Look) - 2 * here + above;
            if (down > Above && !found) sharpest = std::max(sharpest, Plain);
            if (edge > sharpest)
                sharpest = edge, found = {height, here};
            else if (found)
                break;
        }
        if (found) places[way] = found;
    }
    DropLow(places);
    DropSteep(places, &Place::height, 0.5, around / Ways);
    DropSteep(places, &Place::out, 1, around / Ways);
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
    return all;
}

void Even(std::vector<Place>& gum, double Place::*value) {
    constexpr int Beside = 6;
    const std::vector<Place> rough = gum;
    for (int i = 0; i < Ways; ++i) {
        double sum = 0;
        for (int k = -Beside; k <= Beside; ++k) sum += rough[(i + k + Ways) % Ways].*value;
        gum[i].*value = sum / (2 * Beside + 1);
    }
}

/// The body where it is that high. Empty when it isn't in more than `few` of the ways.
std::vector<vec3f> FindLine(xPolyData* body, const std::vector<Place>& gum, const ml::frame& frame, int few = 0) {
    const auto tree = body->polygon_tree();
    std::vector<vec3f> line;
    for (int way = 0; way < Ways; ++way) {
        const vec3d out = WayOut(frame, way), at = frame.origin + frame.z * gum[way].height;
        const auto hit = tree->first_hit({at + out * Far, -out}, 0, Far);
        if (!hit && --few < 0) return {};
        if (hit) line.emplace_back(hit.point);
    }
    return line;
}

/// Leads the body down into the gum. It may end there, or above where it was closed from neighbour to neighbour, and
/// the gum beside it may have stayed on it.
Status LeadDown(xPolyData& body, const std::vector<Place>& gum, double touched, const ml::frame& frame, Job& job) {
    constexpr double Within = 0.98, Root = 1.5, Taper = 0.85, Around = 0.5, Over = 0.4;
    const auto tree = body.polygon_tree();
    vec3d high;  // the middle of the crown there, over which it may lean
    int count = 0;
    for (const vec3f& p : body.Points())
        if (std::abs(frame.In(p).z - touched) < Around) high += vec3d(p), ++count;
    if (count == 0) return Fail(Failure::Kind::NoResult, "The crown is too small.");
    high = high / count;
    abutments::Rings rings(3);
    abutments::Ring kept;
    for (int way = 0; way < Ways; ++way) {
        const vec3d out = WayOut(frame, way);
        const auto hit = tree->first_hit({high + out * Far, -out}, 0, Far);
        if (!hit) return Fail(Failure::Kind::NoResult, "The crown is too small.");
        const auto& [height, wide] = gum[way];
        rings[0].emplace_back(frame.origin + frame.z * (height - Root) + out * (wide * Taper));
        rings[1].emplace_back(frame.origin + frame.z * height + out * wide);
        kept.emplace_back(frame.origin + frame.z * (height + Over) + out * wide);
        rings[2].emplace_back(high + (hit.point - high) * Within);
    }
    const vec3f bottom = abutments::Middle(rings[0]), top = abutments::Middle(rings[2]);
    const xPolyDataPtr root = abutments::MakeSurface(rings, &bottom, &top);
    const xPolyDataPtr ground = GroundUnder(kept, vec3f(frame.z));
    return SolidChain(&body, 3, job)
        .Subtract("Neck", ground.get())
        .KeepLargest("Neck")
        .Unite("Neck", root.get())
        .Take()
        .map([&](xPolyDataPtr&& whole) {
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

tl::unexpected<Failure> Hidden() {
    return Fail(Failure::Kind::BadInput, "The scan doesn't show where it comes out of the gum.");
}

/// What the scan shows of a tooth.
struct Seen {
    ml::frame frame;  ///< upright in its middle
    double top;       ///< of its border
    std::vector<Place> gum;
};

Result<Seen> Look(xPolyData* scan, const ToothLabels& labels, int tooth, const vec3d& up) {
    const std::vector<ToothBorder> borders = FindToothBorders(scan, labels, tooth);
    if (borders.empty()) return Hidden();
    const std::vector<vec3f>& border = borders.front().points;
    constexpr float Hole = 3;  // mm; small ones in the scan interrupt it
    if (!borders.front().closed && distance(border.front(), border.back()) > Hole) return Hidden();
    Seen seen{ml::frame::upright(ml::crest::middle_of(border), ml::normalized(up)), -1e9, {}};
    for (const vec3f& p : border) seen.top = std::max(seen.top, seen.frame.In(p).z);
    std::vector<std::optional<Place>> own = Around(border, seen.frame, false);
    seen.gum = Complete(FindGum(scan, own, seen.frame));
    if (seen.gum.empty()) {
        // On worn casts the gum has no edge. The border that the user has seen around the tooth tells enough.
        DropLow(own);
        seen.gum = Complete(own);
    }
    if (seen.gum.empty()) return Hidden();
    // The tooth is widest where it touches a neighbour.
    const auto touched = Around(border, seen.frame, true);
    for (int way = 0; way < Ways; ++way)
        if (touched[way]) seen.gum[way].out = std::min(seen.gum[way].out, touched[way]->out);
    Even(seen.gum, &Place::height);
    Even(seen.gum, &Place::out);
    constexpr double Above = 0.3;  // mm; where the gum leans on the tooth, the scan has no edge
    for (Place& place : seen.gum) place.height += Above;
    return seen;
}

}  // namespace

Result<std::vector<vec3f>> FindGumLine(xPolyData* scan, const ToothLabels& labels, int tooth, const vec3d& up) {
    return Look(scan, labels, tooth, up).map([](const Seen& seen) {
        std::vector<vec3f> line;
        for (int way = 0; way < Ways; ++way)
            line.emplace_back(seen.frame.origin + seen.frame.z * seen.gum[way].height +
                              WayOut(seen.frame, way) * seen.gum[way].out);
        return line;
    });
}

Result<std::vector<vec3f>> FindNeck(xPolyData* scan, const ToothLabels& labels, int tooth, xPolyData& body,
                                    const vec3d& up, Job& job) {
    const Result<Seen> seen = Look(scan, labels, tooth, up);
    if (!seen) return tl::unexpected(seen.error());
    const bool endsAbove = FindLine(&body, seen->gum, seen->frame).empty();
    Status led = LeadDown(body, seen->gum, seen->top, seen->frame, job);
    if (led && endsAbove) led = CloseClefts(body, job);
    if (!led) return tl::unexpected(led.error());
    constexpr int Few = Ways / 10;  // a low crown may end where its neighbour hides the gum
    const std::vector<vec3f> line = FindLine(&body, seen->gum, seen->frame, Few);
    if (line.empty()) return Hidden();
    constexpr int Smoothed = 4;
    return ml::crest::smooth_closed(line, Smoothed);
}

}  // namespace thimbles
