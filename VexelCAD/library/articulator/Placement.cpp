/*
 * Finds how a pair of jaw scans lies and gives the pose that takes places of the articulator to
 * places in the scans. A Bite comes from the scans through FindBite, or from three places through
 * BiteThrough, which needs a rough Bite to choose signs and the front. StandAt and StandOnSphere
 * make a pose from it; StandAtCondyles does without and takes landmarks. Principal directions have
 * no sign of their own, so they are flipped by dot products where the sign matters.
 */
#include "VexelCAD/library/articulator/Placement.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/curves/points/PrincipalAxes.h"

namespace articulator {

using ml::vec3d;
using ml::vec3f;
using teeth::Rotation;
using teeth::ToothPose;

namespace {

vec3d Across(const vec3d& way, const vec3d& normal) {
    // `normal` must have length 1 and `way` must not run along it, or nothing is left to
    // normalize.
    return normalized(way - normal * dot(way, normal));
}

vec3d Middle(const std::vector<vec3f>& points) {
    vec3d sum;
    for (const vec3f& p : points) sum += vec3d(p);
    return sum / static_cast<double>(std::max<std::size_t>(points.size(), 1));
}

/// In which they spread most, less and least.
std::array<vec3d, 3> Directions(const std::vector<vec3f>& points) {
    vtkNew<vtkPoints> all;
    for (const vec3f& p : points) all->InsertNextPoint(p.x, p.y, p.z);
    std::vector<std::array<float, 3>> found;
    xMeshLibrary::PointsEigenVectors(all, found);
    std::array<vec3d, 3> directions;
    for (std::size_t i = 0; i < std::min<std::size_t>(found.size(), 3); ++i)
        directions[i] = normalized(vec3d(found[i][0], found[i][1], found[i][2]));
    return directions;
}

std::pair<double, double> Extent(const std::vector<vec3f>& points, const vec3d& along) {
    // Without points, high - low is minus infinity, which is less than every threshold it is
    // compared with.
    std::pair<double, double> extent(HUGE_VAL, -HUGE_VAL);
    for (const vec3f& p : points) {
        const double at = dot(vec3d(p), along);
        extent = {std::min(extent.first, at), std::max(extent.second, at)};
    }
    return extent;
}

}  // namespace

Bite FindBite(xPolyData& lower, xPolyData& upper) {
    constexpr float Near = 2;        // mm between teeth that meet
    constexpr double Half = 35;      // less isn't a whole arch, and doesn't tell its middle
    constexpr std::size_t Few = 50;  // points
    constexpr double Deep = 12;      // mm of an arch; toothless gum may meet behind the ridges
    std::vector<vec3f> all(lower.Points().begin(), lower.Points().end()), meeting;
    const auto tree = upper.polygon_tree();
    for (const vec3f& p : all)
        if (tree->closest(p, Near * Near)) meeting.push_back(p);
    // Added only now, since the loop above has to test just the lower jaw's points against the
    // upper.
    all.insert(all.end(), upper.Points().begin(), upper.Points().end());
    const auto meetBehind = [&] {
        const auto along = Directions(meeting);
        const auto size = [&](int i) {
            const auto [low, high] = Extent(meeting, along[i]);
            return high - low;
        };
        // A strip 40 mm long and 8 deep counts as gum that meets behind the ridges; an arch 50 by
        // 40 doesn't.
        return size(0) > Half && size(1) < Deep;
    };
    const bool toothless = meeting.size() < Few || meetBehind();
    if (toothless) meeting = all;

    Bite bite;
    const vec3d from = vec3d(lower.GetPointsCenter()), to = vec3d(upper.GetPointsCenter());
    bite.up = Directions(meeting)[2];
    if (toothless) {  // jaws that don't meet are high together, but each of them lies flat
        const auto flatness = [&](xPolyData& jaw) {
            const vec3d way = Directions({jaw.Points().begin(), jaw.Points().end()})[2];
            // Both ways must point from the lower jaw to the upper before they are added, or they
            // could cancel out.
            return dot(way, to - from) < 0 ? -way : way;
        };
        bite.up = normalized(flatness(lower) + flatness(upper));
    }
    // An arch lies flat. What doesn't is a piece of one.
    if (std::abs(bite.up.z) < std::sqrt(0.5)) bite.up = {0, 0, 1};
    if (dot(bite.up, to - from) < 0) bite.up = -bite.up;

    bite.left = Across({1, 0, 0}, bite.up);
    std::vector<vec3f> flat;
    // Flattened along `up`, so that heights don't sway the directions in which the arch spreads.
    for (const vec3f& p : all) flat.push_back(vec3f(vec3d(p) - bite.up * dot(vec3d(p), bite.up)));
    const auto [first, second, least] = Directions(flat);
    // An arch may be deeper than it is wide, so the one of both directions nearer to the scans' x
    // is taken, not simply the first.
    const vec3d side =
        Across(std::abs(dot(first, bite.left)) > std::abs(dot(second, bite.left)) ? first : second, bite.up);
    const auto width = [&](const vec3d& along) {
        const auto [low, high] = Extent(meeting, along);
        return high - low;
    };
    if (width(side) > Half) bite.left = dot(side, bite.left) < 0 ? -side : side;

    const vec3d ahead = bite.Ahead();
    const auto [right, left] = Extent(meeting, bite.left);
    bite.incisal = bite.left * ((right + left) / 2) + ahead * Extent(meeting, ahead).second +
                   bite.up * dot(Middle(meeting), bite.up);
    return bite;
}

Result<Bite> BiteThrough(const std::array<vec3d, 3>& places, const Bite& roughly) {
    constexpr double Flat = 1;  // mm2
    const vec3d normal = cross(places[1] - places[0], places[2] - places[0]);
    // The cross product's length is twice the triangle's area.
    if (length(normal) < Flat) return Fail(Failure::Kind::BadInput, "The places lie in a line.");
    const auto front = std::ranges::max_element(places, {}, [&](const vec3d& p) { return dot(p, roughly.Ahead()); });
    const std::size_t first = static_cast<std::size_t>(front - places.begin());
    Bite bite;
    bite.incisal = *front;
    bite.up = normalized(dot(normal, roughly.up) < 0 ? -normal : normal);
    if (dot(bite.up, roughly.up) < std::sqrt(0.5))
        return Fail(Failure::Kind::BadInput, "The places have to lie on both sides of the jaw.");
    // The two places other than the front one: for 1 these are 2 and 0. Their line lies in the
    // plane, so `left` is at right angles to `up`.
    const vec3d side = places[(first + 1) % 3] - places[(first + 2) % 3];
    bite.left = normalized(dot(side, roughly.left) < 0 ? -side : side);
    return bite;
}

ToothPose StandAt(const Bite& bite, const vec3d& incisalPoint) {
    ToothPose pose{-bite.left, bite.Ahead(), bite.up, {}};
    return pose.Moved(bite.incisal - pose.Turn(incisalPoint));
}

ToothPose StandOnSphere(const Bite& bite, const vec3d& incisalPoint, double width, const std::array<vec3d, 3>& places) {
    constexpr double Radius = 101.6;  // of the sphere on which teeth lie on average: four inches
    constexpr double Most = 30, Exact = 1e-3;
    // Its middle lies above, as far from the condyles as from where the front teeth meet.
    const vec3d chord(0, incisalPoint.y, incisalPoint.z);
    // In the plane midway between the condyles, a width of 110 leaves 10322.56 - 3025 = 7297.56,
    // so the sphere's middle is 85.4 mm from their line. With a chord of 100 it lies 34.9 mm along
    // it and 78 above. The chord must not be zero, as it is divided by.
    const double half = length(chord) / 2, far2 = Radius * Radius - width * width / 4;
    const double along = (dot(chord, chord) + far2 - Radius * Radius) / (4 * half);
    const vec3d ahead = chord / (2 * half), above = cross(vec3d(1, 0, 0), ahead);
    const vec3d centre = ahead * along + above * std::sqrt(std::max(far2 - along * along, 0.));

    const ToothPose flat = StandAt(bite, incisalPoint);
    const auto turned = [&](double degrees) { return Rotation(bite.left, degrees, bite.incisal) * flat; };
    const auto miss = [&](double degrees) {
        const vec3d middle = turned(degrees)(centre);
        double sum = 0;
        for (const vec3d& place : places) sum += std::pow(distance(place, middle) - Radius, 2);
        return sum;
    };
    double low = -Most, high = Most;
    while (high - low > Exact) {
        const double a = low + (high - low) / 3, b = high - (high - low) / 3;
        // Drops the outer third beside the worse of two trials, which finds the least miss if
        // there is just one low point within 30 degrees either way.
        if (miss(a) < miss(b))
            high = b;
        else
            low = a;
    }
    return turned((low + high) / 2);
}

Result<ToothPose> StandAtCondyles(const vec3d& left, const vec3d& right, const vec3d& orbital) {
    constexpr double Flat = 1;
    // `orbital` must lie ahead of the condyles, as x crossed with ahead gives up; behind them the
    // frame would be upside down.
    const vec3d middle = (left + right) * 0.5, x = right - left, up = cross(x, orbital - middle);
    if (length(up) < Flat) return Fail(Failure::Kind::BadInput, "The landmarks lie in a line.");
    const vec3d z = normalized(up), along = normalized(x);
    return ToothPose{along, cross(z, along), z, middle};
}

}  // namespace articulator
