#include "VexelCAD/library/teeth/ToothOrder.h"

#include <array>
#include <complex>
#include <map>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

namespace {

using ml::vec3d;
using Place = std::complex<double>;  // in the plane of the arch, seen from above the teeth

struct Plane : ml::frame {
    explicit Plane(const vec3d& up) : ml::frame(upright({}, ml::normalized(up))) {}
    Place In(const vec3d& p) const { return {ml::dot(p, x), ml::dot(p, y)}; }
};

/// The highest point of each small square.
std::vector<vec3d> FindTops(xPolyData* jaw, const Plane& plane) {
    constexpr double size = 2.5;  // mm
    std::map<std::pair<int, int>, vec3d> tops;
    for (const ml::vec3f& point : jaw->Points()) {
        const vec3d p(point);
        const Place at = plane.In(p) / size;
        const std::pair square(static_cast<int>(std::floor(at.real())), static_cast<int>(std::floor(at.imag())));
        const auto [top, isNew] = tops.emplace(square, p);
        if (!isNew && ml::dot(p, plane.z) > ml::dot(top->second, plane.z)) top->second = p;
    }
    std::vector<vec3d> all;
    for (const auto& [square, top] : tops) all.push_back(top);
    return all;
}

/// Lays a plane so that most of these places are below it, and turns `plane` into it or leaves that as it is. Returns
/// how high each is over it. Empty where they lie in a line.
std::vector<double> LayOnTop(std::span<const vec3d> tops, Plane& plane, bool turn) {
    constexpr double below = .85;
    std::vector<double> heights(tops.size());
    vec3d middle, slope;  // the plane's height is `slope` times (1, x, y)
    for (const vec3d& p : tops) middle += p / static_cast<double>(tops.size());
    for (int step = 0; step < 25; ++step) {
        std::array<vec3d, 3> sums;
        vec3d goal;
        for (std::size_t i = 0; i < tops.size(); ++i) {
            const Place at = plane.In(tops[i] - middle);
            const vec3d row(1, at.real(), at.imag());
            const double height = ml::dot(tops[i] - middle, plane.z);
            heights[i] = height - ml::dot(slope, row);
            const double weight = (heights[i] > 0 ? below : 1 - below) / std::max(std::abs(heights[i]), .3);
            for (int axis = 0; axis < 3; ++axis) sums[axis] += row * (row[axis] * weight);
            goal += row * (height * weight);
        }
        const auto& [a, b, c] = sums;
        const double size = ml::dot(a, ml::cross(b, c));
        if (std::abs(size) < 1e-9) return {};
        slope = vec3d(ml::dot(goal, ml::cross(b, c)), ml::dot(a, ml::cross(goal, c)), ml::dot(a, ml::cross(b, goal))) /
                size;
    }
    if (turn) plane = Plane(plane.z - plane.x * slope.y - plane.y * slope.z);
    return heights;
}

constexpr double kDeepest = 3;  ///< mm; what is lower than that below the plane on the teeth is no tooth

/// The row of teeth, without gum and palate: what reaches up to the plane that has most of the scan below it. `plane`
/// becomes that one.
std::vector<Place> FindRow(xPolyData* jaw, Plane& plane) {
    std::vector<vec3d> tops;
    std::vector<double> heights;
    for (int round = 0; round < 3; ++round) {
        tops = FindTops(jaw, plane);
        heights = LayOnTop(tops, plane, round < 2);
        if (heights.empty()) return {};
    }
    std::vector<Place> row;
    for (std::size_t i = 0; i < tops.size(); ++i)
        if (heights[i] > -kDeepest) row.push_back(plane.In(tops[i]));
    return row;
}

/// From the patient's left to the right, in small steps.
std::vector<Place> MeanArch(bool upper) {
    constexpr int steps = 6;
    const std::array<teeth::ToothPlace, 1> incisor{{{upper ? 11 : 41, {}}}};
    const std::vector<vec3d> places = teeth::FitArch(incisor, {0, 0, 1});
    std::vector<Place> arch;
    for (std::size_t i = 0; i + 1 < places.size(); ++i)
        for (int step = 0; step < steps; ++step) {
            const vec3d p = places[i] + (places[i + 1] - places[i]) * (step / static_cast<double>(steps));
            arch.emplace_back(p.x, upper ? -p.y : p.y);  // upper teeth are seen from below
        }
    return arch;
}

std::size_t FindNearest(std::span<const Place> arch, const Place& to) {
    std::size_t nearest = 0;
    double least = 1e300;
    for (std::size_t i = 0; i < arch.size(); ++i)
        if (const double away = std::norm(arch[i] - to); away < least) least = away, nearest = i;
    return nearest;
}

/// An arch laid onto the row, and how far that lies from it in the mean.
struct Fit {
    std::vector<Place> arch;
    double away = 0;
};

Fit FitTo(std::span<const Place> row, std::span<const Place> mean, Place turn, Place move) {
    Fit fit;
    const double count = static_cast<double>(row.size());
    for (int step = 0; step < 15; ++step) {
        fit.arch.clear();
        for (const Place& p : mean) fit.arch.push_back(turn * p + move);
        Place from, to, both;
        double size = 0, away = 0;
        std::vector<Place> own;
        for (const Place& p : row) {
            const std::size_t nearest = FindNearest(fit.arch, p);
            own.push_back(mean[nearest]);
            away += std::norm(fit.arch[nearest] - p) / count;
            from += own.back() / count, to += p / count;
        }
        fit.away = std::sqrt(away);
        for (std::size_t i = 0; i < row.size(); ++i) {
            both += std::conj(own[i] - from) * (row[i] - to);
            size += std::norm(own[i] - from);
        }
        if (size > 1 && std::abs(both) > 1e-6)
            turn = both / std::abs(both) * std::clamp(std::abs(both) / size, .85, 1.2);
        move = to - turn * from;
    }
    return fit;
}

/// Those of the teeth, sorted by their numbers, that lie in another order along an arch.
std::vector<int> FindExchanged(std::span<const Place> arch, const Plane& plane,
                               std::span<const teeth::ToothPlace> teeth) {
    constexpr double crowded = 2;  // mm; so far neighbours may stand past each other
    std::vector<double> along;
    for (const auto& tooth : teeth) {
        const std::size_t nearest = FindNearest(arch, plane.In(tooth.place));
        along.push_back(0);
        for (std::size_t i = 0; i < nearest; ++i) along.back() += std::abs(arch[i + 1] - arch[i]);
    }
    std::vector<double> sorted = along;
    std::ranges::sort(sorted);
    std::vector<int> exchanged;
    for (std::size_t i = 0; i < teeth.size(); ++i) {
        bool isPast = false;
        for (std::size_t j = 0; j < teeth.size(); ++j)
            isPast |= (i < j ? along[i] - along[j] : along[j] - along[i]) > crowded;
        if (isPast && along[i] != sorted[i]) exchanged.push_back(teeth[i].number);
    }
    return exchanged;
}

}  // namespace

std::vector<int> FindExchangedTeeth(xPolyData* jaw, std::vector<teeth::ToothPlace> teeth, const vec3d& up) {
    if (teeth.size() < 2 || ml::length(up) == 0) return {};
    std::ranges::sort(teeth, {}, [](const teeth::ToothPlace& tooth) { return teeth::OrderOf(tooth.number); });
    Plane plane(up);
    const std::vector<Place> row = FindRow(jaw, plane);
    if (row.empty()) return {};
    Place middle;
    for (const Place& p : row) middle += p / static_cast<double>(row.size());

    const std::vector<Place> mean = MeanArch(teeth::IsUpper(teeth.front().number));
    std::vector<Fit> fits;
    for (int degrees = 0; degrees < 360; degrees += 30)
        for (std::size_t start = 0; start < mean.size(); start += 11) {
            const Place turn = std::polar(1., degrees * M_PI / 180);
            fits.push_back(FitTo(row, mean, turn, middle - turn * mean[start]));
        }
    std::ranges::sort(fits, {}, &Fit::away);
    // Part of a jaw fits in several ways.
    const double farthest = std::max(1.4 * fits.front().away, fits.front().away + 1);
    for (const Fit& fit : fits)
        if (fit.away < farthest && FindExchanged(fit.arch, plane, teeth).empty()) return {};
    return FindExchanged(fits.front().arch, plane, teeth);
}

teeth::Bite teeth::FindBite(xPolyData* jaw, const vec3d& up) {
    constexpr double Likely = .85, Wide = 5;  // of the cosine; and mm
    Plane plane(up);
    const vec3d rough = plane.z;
    // From the highest teeth on to all others. Gum where teeth are lost would tilt a plane across the whole jaw.
    std::vector<vec3d> row = FindTops(jaw, plane);
    double share = .98;
    for (int round = 0; round < 12; ++round) {
        std::vector<double> heights;
        for (const vec3d& p : row) heights.push_back(ml::dot(p, plane.z));
        if (heights.empty()) return {rough, {}};
        const auto high = heights.begin() + static_cast<long>(static_cast<double>(heights.size()) * share);
        std::ranges::nth_element(heights, high);
        row = FindTops(jaw, plane);
        std::erase_if(row, [&](const vec3d& p) { return ml::dot(p, plane.z) < *high - kDeepest; });
        if (LayOnTop(row, plane, true).empty() || ml::dot(plane.z, rough) < Likely) return {rough, {}};
        share = .85;
    }
    const double count = static_cast<double>(row.size());
    Place middle;
    for (const vec3d& p : row) middle += plane.In(p) / count;
    // Across a straight row the plane could lie anyhow.
    double size = 0;
    Place stretch;
    for (const vec3d& p : row) {
        const Place away = plane.In(p) - middle;
        size += std::norm(away) / count, stretch += away * away / count;
    }
    const double narrow = std::sqrt(std::max(0., (size - std::abs(stretch)) / 2));
    if (narrow < Wide) return {rough, {}};
    return {plane.z, std::move(row)};
}

vec3d teeth::FindBiteDirection(xPolyData* jaw, const vec3d& up) {
    return FindBite(jaw, up).direction;
}
