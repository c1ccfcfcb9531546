/*
 * Moves points onto a circle or a rounded rectangle about their own centre, or widens them
 * gradually along an axis. Angles can be taken from one shape with the first function and handed
 * to the two profile functions, which match them to points by index and work out the angle of any
 * point beyond the list. Each function does its checks before it writes the first point, so a
 * failure changes nothing. The profile functions leave z alone.
 */
#include "VexelCAD/library/curves/shape/Profiles.h"

#include <limits>

#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;
using ml::vtk::range::points;
constexpr float Epsilon = std::numeric_limits<float>::epsilon();

/// A rounded rectangle as a superellipse.
struct RoundedRectangle {
    float a, b, power;

    RoundedRectangle(float halfWidth, float halfHeight)
        : a(std::max(halfWidth, 0.05f)), b(std::max(halfHeight, 0.05f)) {
        // Chooses how square the corners are from the smaller half side. For 1 the rounding is
        // 0.2, k is -0.5 and the power 2 / 5.75, about 0.35; for 20 the rounding is 0.0375, k is 0
        // and the power 0.25. Larger shapes thus get relatively sharper corners.
        const float smaller = std::min(a, b), most = std::min(0.35f * smaller, 0.75f);
        const float rounding = std::min(std::max(0.2f * smaller, std::min(most, 0.2f)), most) / smaller;
        const float k = rounding > 0.35f ? -1 : rounding < 0.05f ? 0 : (rounding - 0.05f) / -0.3f;
        power = 2 / (8 + 4.5f * k);
    }
    // The angle is the curve's parameter, not the direction of the result: with a = 2 and b = 1,
    // 45 degrees leads towards (2, 1), at about 27 degrees. The powers need absolute values, so
    // the signs are put back afterwards.
    vec3f At(float angle) const {
        const float c = std::cos(angle), s = std::sin(angle);
        return {std::copysign(a * std::pow(std::abs(c), power), c), std::copysign(b * std::pow(std::abs(s), power), s),
                0};
    }
};

float AngleOf(const vec3f& p, const vec3f& center) {
    return std::atan2(p.y - center.y, p.x - center.x);
}

}  // namespace

std::vector<float> ComputeProfileAnglesByCenter(vtkPoints* set) {
    vec3f center;
    float mean;
    std::vector<float> angles;
    if (!PointsCenterAndRadii(set, center.data(), mean, nullptr)) return angles;
    for (const vec3f& p : points(set)) angles.push_back(AngleOf(p, center));
    return angles;
}

bool ApplyCylindricalProfileByAngles(vtkPoints* set, const std::vector<float>& angles) {
    vec3f center;
    float mean, radius;
    if (!PointsCenterAndRadii(set, center.data(), mean, &radius) || radius <= Epsilon) return false;
    const auto all = points(set);
    for (std::size_t i = 0; i < all.size(); ++i) {
        // The point's own angle has to be read before its x and y are overwritten.
        const float angle = i < angles.size() ? angles[i] : AngleOf(all[i], center);
        all[i].x = center.x + radius * std::cos(angle);
        all[i].y = center.y + radius * std::sin(angle);
    }
    set->Modified();
    return true;
}

bool ApplyAngularProfileByAngles(vtkPoints* set, const std::vector<float>& angles, float orientation, float scale) {
    vec3f center;
    float mean;
    if (!PointsCenterAndRadii(set, center.data(), mean, nullptr) || mean <= Epsilon) return false;
    const auto all = points(set);
    const float s = std::sin(orientation), c = std::cos(orientation);
    ml::box3f box;
    for (const vec3f& p : all) {
        const float x = p.x - center.x, y = p.y - center.y;
        // Measured in axes turned by the orientation, so that the box gives the sides of the
        // turned rectangle.
        box.add({x * c + y * s, y * c - x * s, 0});
    }
    const RoundedRectangle shape((box.max.x - box.min.x) / 2, (box.max.y - box.min.y) / 2);
    std::vector<vec3f> places;
    float fit = std::numeric_limits<float>::max();
    for (std::size_t i = 0; i < all.size(); ++i) {
        const float angle = i < angles.size() ? angles[i] : AngleOf(all[i], center);
        places.push_back(shape.At(angle - orientation));
        const float away = length(places.back());
        // The smallest ratio decides for all points, so nothing may move before this loop ends.
        // Points at distances 2 and 3 with places at 2.5 and 3 give 0.8 and 1; with 0.8 they end
        // at 2 and 2.4. At a scale of up to 1 no point moves outwards.
        if (away > Epsilon) fit = std::min(fit, std::hypot(all[i].x - center.x, all[i].y - center.y) / away);
    }
    if (fit == std::numeric_limits<float>::max() || fit <= Epsilon) return false;
    for (std::size_t i = 0; i < all.size(); ++i) {
        const vec3f p = places[i] * (fit * scale);
        all[i].x = center.x + p.x * c - p.y * s;
        all[i].y = center.y + p.x * s + p.y * c;
    }
    set->Modified();
    return true;
}

bool ApplyDirectionalTaperedScale(vtkPoints* set, const double* origin, const double* axis, const double* direction,
                                  double scale) {
    constexpr double Least = std::numeric_limits<double>::epsilon();
    const auto all = points(set);
    if (all.empty() || !origin || !axis || !direction || !std::isfinite(scale)) return false;
    const vec3d up(axis), o(origin), unit = normalized(up);
    vec3d across(direction);
    // Taking away the part along the axis keeps every point's height as it moves. A direction
    // parallel to the axis leaves nothing and is refused below.
    across -= unit * dot(across, unit);
    // Written as negated comparisons so that NaN is refused too.
    if (!(length(up) > Least) || !(length(across) > Least)) return false;
    across = normalized(across);
    double low = std::numeric_limits<double>::max(), high = std::numeric_limits<double>::lowest();
    const auto height = [&](const vec3f& p) { return dot(vec3d(p) - o, unit); };
    for (const vec3f& p : all) {
        low = std::min(low, height(p));
        high = std::max(high, height(p));
    }
    if (!(high - low > Least)) return false;
    // A zero or negative scale becomes a tiny positive one: the upper end shrinks to almost
    // nothing across the axis but isn't mirrored.
    const double growth = std::max(scale, Least) - 1;
    ml::alg::parallel_for(static_cast<long>(all.size()), [&](long i) {
        const double part = std::clamp((height(all[i]) - low) / (high - low), 0., 1.);
        const vec3d p(all[i]);
        // With a scale of 3, a point halfway up and 4 away from the origin along this direction
        // moves by 0.5 * 2 * 4 and ends at 8.
        all[i] = vec3f(p + part * growth * dot(p - o, across) * across);
    });
    set->Modified();
    return true;
}

}  // namespace xMeshLibrary
