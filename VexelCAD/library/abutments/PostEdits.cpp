/*
 * Reshapes the control rings in place after an edit. TurnPost and FollowMargin first move the
 * rings, then hand them to ClearUndercuts, which makes them narrow and rise again from the margin
 * up. It measures radii and heights in a frame at the middle of the sampled margin, with z along
 * the direction. Points with the same number in margin and rings are taken as one column.
 */
#include "VexelCAD/library/abutments/PostEdits.h"

#include <algorithm>

#include "VexelCAD/library/abutments/Reach.h"
#include "VexelCAD/library/ml/turned.h"

using ml::vec3d;
using ml::vec3f;

namespace abutments {

namespace {

std::vector<vec3d> In(const Frame& frame, const Ring& ring) {
    std::vector<vec3d> own;
    for (const vec3f& p : ring) own.push_back(frame.In(p));
    return own;
}

}  // namespace

void ClearUndercuts(const Ring& margin, const vec3f& direction, std::size_t changed, Rings& controls) {
    constexpr double Rise = 0.05;  // mm, at least from ring to ring
    const Frame frame(Middle(Sample(margin)), direction);
    const auto curve = [&](const Ring& ring) { return In(frame, Sample(ring)); };
    // Goes downwards, so that a widening is passed on from ring to ring. With `changed` at 0
    // nothing widens.
    for (std::size_t ring = changed; ring > 0; --ring) {
        const Reach above(curve(controls[ring]));
        for (vec3f& p : controls[ring - 1]) {
            vec3d own = frame.In(p);
            const double radius = std::hypot(own.x, own.y), least = above.Towards(own);
            if (radius >= least || radius <= 0) continue;
            own.x *= least / radius;
            own.y *= least / radius;
            p = frame.Out(own);
        }
    }
    // Must come second: the margin has the last word and pulls back in what the first pass made
    // too wide.
    const Ring* below = &margin;
    for (Ring& ring : controls) {
        const Reach limit(curve(*below));
        for (std::size_t i = 0; i < ring.size(); ++i) {
            vec3d own = frame.In(ring[i]);
            limit.Hold(own);
            // Compares with the point already corrected below: if that lies at 1 mm, one at 0.98
            // goes to 1.05.
            own.z = std::max(own.z, frame.In((*below)[i]).z + Rise);
            ring[i] = frame.Out(own);
        }
        below = &ring;
    }
}

void TurnPost(const Ring& margin, const vec3f& from, const vec3f& to, TAbutmentKind kind, Rings& controls) {
    const vec3d middle(Middle(Sample(margin))), a(from), b(to), across = cross(a, b);
    const double sine = length(across), angle = std::atan2(sine, dot(a, b));
    const vec3d axis = sine > 0 ? across / sine : vec3d();
    const std::size_t shoulder = kind == TAbutmentKind::Telescopic ? 1 : 2;
    for (std::size_t ring = 0; ring < controls.size(); ++ring) {
        // Rings at the shoulder are shifted without tilting. Their middle lands on the new
        // direction, as far from the margin's middle as before.
        const vec3d own = vec3d(Middle(Sample(controls[ring]))), moved = middle + b * length(own - middle) - own;
        for (vec3f& p : controls[ring])
            p = vec3f(ring < shoulder ? vec3d(p) + moved : middle + ml::turned(vec3d(p) - middle, axis, angle));
    }
    ClearUndercuts(margin, to, controls.size() - 1, controls);
}

void FollowMargin(const Ring& before, const Ring& now, const vec3f& direction, Rings& controls) {
    for (std::size_t ring = 0; ring < controls.size(); ++ring) {
        // With four rings the parts are 1, 0.75, 0.5 and 0.25.
        const float part = 1 - static_cast<float>(ring) / static_cast<float>(controls.size());
        for (std::size_t i = 0; i < now.size(); ++i) controls[ring][i] += (now[i] - before[i]) * part;
    }
    ClearUndercuts(now, direction, 0, controls);
}

}  // namespace abutments
