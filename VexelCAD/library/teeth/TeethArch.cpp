/*
 * Sets the teeth of one jaw along a curve, outwards from the place nearest to the given middle,
 * first to one side and then to the other. The curve is turned beforehand so that the first pass
 * runs where the y axes point. A walker steps off one width after another, and each tooth stands
 * between the ends of its step. The steps measure widths only, so closing the contacts comes last.
 */
#include "VexelCAD/library/teeth/TeethArch.h"

#include <algorithm>

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/generic/CrownForm.h"

namespace teeth {
namespace {

using ml::cross;
using ml::dot;
using ml::vec3d;

/// A point that walks along a curve, and on beyond its end.
class Walker {
public:
    // Needs two points or more, as the last two give the direction of the straight piece added at
    // the end. `m_next` is the point that ends the segment nearest to `from`.
    Walker(std::vector<vec3d> curve, const vec3d& from) : m_curve(std::move(curve)) {
        m_curve.push_back(m_curve.back() + ml::normalized(m_curve.back() - m_curve[m_curve.size() - 2]) * 200.0);
        double nearest = 1e300;
        for (std::size_t i = 0; i + 1 < m_curve.size(); ++i) {
            const vec3d way = m_curve[i + 1] - m_curve[i];
            const double t = std::clamp(dot(from - m_curve[i], way) / std::max(ml::length2(way), 1e-12), 0.0, 1.0);
            const vec3d p = m_curve[i] + way * t;
            if (const double d = ml::distance2(p, from); d < nearest) nearest = d, m_place = p, m_next = i + 1;
        }
    }

    const vec3d& Place() const { return m_place; }
    /// To where the curve is that far away in a straight line.
    void Go(double distance) {
        const vec3d from = m_place;
        while (m_next + 1 < m_curve.size() && ml::distance(from, m_curve[m_next]) < distance) ++m_next;
        // Halving needs one end nearer than `distance` and the other beyond it. With 10 to go and
        // points 4 and 13 away, it searches between those two.
        vec3d low = m_next > 0 && ml::distance(from, m_curve[m_next - 1]) < distance ? m_curve[m_next - 1] : from;
        vec3d high = m_curve[m_next];
        for (int n = 0; n < 50; ++n) {
            const vec3d half = (low + high) / 2;
            (ml::distance(from, half) < distance ? low : high) = half;
        }
        m_place = low;
    }

private:
    std::vector<vec3d> m_curve;
    vec3d m_place;
    std::size_t m_next = 1;
};

void Stand(RowTooth& tooth, const vec3d& from, const vec3d& to, const vec3d& up, double sense) {
    const vec3d scale{ml::length(tooth.pose.x), ml::length(tooth.pose.y), ml::length(tooth.pose.z)};
    const vec3d y = ml::normalized((to - from) * sense), z = ml::normalized(up - y * dot(up, y));
    // The lengths of the old axes are the tooth's scale; without them a resized tooth would fall
    // back to its library size.
    tooth.pose = {cross(y, z) * scale.x, y * scale.y, z * scale.z, {}};
    const vec3d contacts = (tooth.hull->Farthest({0, 1, 0}) + tooth.hull->Farthest({0, -1, 0})) / 2;
    tooth.pose.origin = (from + to) / 2 - tooth.pose.Turn({contacts.x, contacts.y, 0});
}

}  // namespace

void LayAlongArch(std::span<RowTooth> teeth, std::span<const vec3d> curve, const vec3d& up, const vec3d& middle) {
    if (teeth.empty() || curve.size() < 2) return;
    // Seen from above the gum, the tongue lies to one side of the curve; that tells its two directions apart.
    vec3d centre;
    for (const vec3d& p : curve) centre += p / static_cast<double>(curve.size());
    std::vector<vec3d> forward(curve.begin(), curve.end());
    const Walker start(forward, middle);
    const vec3d chord = forward.back() - forward.front(), inwards = centre - start.Place();
    // With `up` as (0, 0, 1) and the chord along x, the product is (0, -1, 0): the curve stays as
    // it is when its centre lies towards -y from the start.
    if (dot(cross(chord, up), inwards) < 0) std::ranges::reverse(forward);
    std::vector<vec3d> backward(forward.rbegin(), forward.rend());

    // `forward` runs where the y axis of the teeth points.
    const bool upper = IsUpper(teeth.front().number);
    for (const bool along : {true, false}) {
        Walker walker(along ? forward : backward, middle);
        const int quadrant = upper ? (along ? 2 : 1) : (along ? 4 : 3);
        for (int place = 1; place <= 8; ++place) {
            const auto tooth = std::ranges::find(teeth, quadrant * 10 + place, &RowTooth::number);
            const vec3d from = walker.Place();
            if (tooth == teeth.end()) {
                // There is no hull to measure, so a generic width keeps the room: without 12, 13
                // still starts beyond the gap.
                walker.Go(generic_teeth::CrownForm::Of(place, upper).width);
                continue;
            }
            walker.Go((tooth->hull->Farthest({0, 1, 0}).y - tooth->hull->Farthest({0, -1, 0}).y) *
                      ml::length(tooth->pose.y));
            Stand(*tooth, from, walker.Place(), up, along ? 1 : -1);
        }
    }
    CloseContacts(teeth);
}

}  // namespace teeth
