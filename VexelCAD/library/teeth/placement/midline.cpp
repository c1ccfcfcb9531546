#include "VexelCAD/library/teeth/placement/midline.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/teeth/ArchShape.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"

namespace teeth {
namespace {

using ml::vec3d;

constexpr double kLost = 3;  ///< mm; what is farther from its mirror image has none

/// How far each place is from the nearest one when they are mirrored, in the mean.
double Unevenness(std::span<const vec3d> tops, const Midline& midline) {
    double sum = 0;
    for (const vec3d& p : tops) {
        const vec3d image = midline.Reflect(p);
        double nearest = kLost * kLost;
        for (const vec3d& other : tops) nearest = std::min(nearest, ml::length2(other - image));
        sum += std::sqrt(nearest);
    }
    return sum / static_cast<double>(tops.size());
}

/// How much higher the teeth of one side stand than those of the other, for each mm between them. Where some are
/// prepared or lost, the bite's direction is a little off.
double FindSlope(std::span<const vec3d> tops, const Midline& midline, const vec3d& up) {
    constexpr double Beside = 10, Same = 2, Most = .06;  // mm, and of 1
    std::vector<double> slopes;
    for (const vec3d& p : tops) {
        if (std::abs(midline.Distance(p)) < Beside) continue;
        const vec3d image = midline.Reflect(p);
        for (const vec3d& other : tops) {
            const vec3d way = image - other;
            const double rise = ml::dot(way, up);
            if (ml::length(way - up * rise) < Same) slopes.push_back(rise / (2 * midline.Distance(p)));
        }
    }
    if (slopes.empty()) return 0;
    const auto middle = slopes.begin() + static_cast<long>(slopes.size() / 2);
    std::ranges::nth_element(slopes, middle);
    return std::clamp(*middle, -Most, Most);
}

/// From the midline to where such a tooth usually stands.
double UsualDistance(int tooth) {
    const std::array<ToothPlace, 1> known{{{tooth, {}}}};
    const std::vector<vec3d> arch = FitArch(known, {0, 0, 1});
    const int place = OrderOf(tooth) % 16;
    return ml::distance(arch[place], arch[15 - place]) / 2;
}

}  // namespace

std::optional<Midline> FindMidline(std::span<const vec3d> tops, const vec3d& up, int tooth, const vec3d& place) {
    constexpr double Even = 1.6;  // mm
    if (tops.size() < 12) return {};
    const ml::frame plane = ml::frame::upright({}, ml::normalized(up));
    vec3d middle;
    for (const vec3d& p : tops) middle += p / static_cast<double>(tops.size());
    const double usual = UsualDistance(tooth), unlike = 1.5 + .15 * usual;
    struct {
        double angle = 0, shift = 0, uneven = 1e9;
    } best;
    const auto tryAll = [&](double angles, double angleStep, double shifts, double shiftStep) {
        const auto from = best;
        for (double angle = -angles; angle <= angles; angle += angleStep)
            for (double shift = -shifts; shift <= shifts; shift += shiftStep) {
                const double turn = from.angle + angle, away = from.shift + shift;
                const vec3d normal = plane.x * std::cos(turn) + plane.y * std::sin(turn);
                const Midline midline{middle + normal * away, normal};
                if (std::abs(std::abs(midline.Distance(place)) - usual) > unlike) continue;
                const double uneven = Unevenness(tops, midline);
                if (uneven < best.uneven) best = {turn, away, uneven};
            }
    };
    constexpr double Degree = std::numbers::pi / 180;
    tryAll(90 * Degree, 6 * Degree, 6, 2);
    tryAll(4 * Degree, 1 * Degree, 1.5, .5);
    if (best.uneven > Even) return {};
    const vec3d normal = plane.x * std::cos(best.angle) + plane.y * std::sin(best.angle);
    const Midline level{middle + normal * best.shift, normal};
    return Midline{level.origin, ml::normalized(normal + plane.z * FindSlope(tops, level, plane.z))};
}

}  // namespace teeth
