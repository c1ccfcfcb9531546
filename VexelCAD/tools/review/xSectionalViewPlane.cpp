/*
 * Holds the plane's frame and moves it by hand or along a curve. Rotate and Push end in Update,
 * which keeps the normal and up at unit length and at right angles and then notifies the
 * observers.
 */
#include "VexelCAD/tools/review/xSectionalViewPlane.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/turned.h"

using ml::vec3d;

void xSectionalViewPlane::Update(const vec3d& origin, const vec3d& normal, const vec3d& viewUp) {
    const vec3d n = normalized(normal);
    vec3d up = viewUp - n * dot(viewUp, n);
    // An up along the normal leaves nothing, so a world axis well away from the normal helps out:
    // a normal along Z gets Y as its up.
    if (ml::length2(up) < 1e-12) up = cross(n, std::abs(n.x) < 0.7 ? vec3d(1, 0, 0) : vec3d(0, 1, 0));
    m_up = normalized(up);
    m_plane->SetOrigin(origin.x, origin.y, origin.z);
    m_plane->SetNormal(n.x, n.y, n.z);
    Notify();
}

void xSectionalViewPlane::Rotate(TRotate axis, double angle) {
    const vec3d about = axis == TRotate::Normal ? GetNormal() : axis == TRotate::ViewUp ? m_up : -GetRight();
    Update(GetOrigin(), turned(GetNormal(), about, angle), turned(m_up, about, angle));
}

void xSectionalViewPlane::SetSpline(std::vector<vec3d> places, int at) {
    // The plane itself stays put and nobody is notified until the next Update.
    m_spline = std::move(places);
    m_at = at;
}

vec3d xSectionalViewPlane::Tangent(int at) const {
    // At either end the one neighbour has to do, so this needs two places.
    const int last = static_cast<int>(m_spline.size()) - 1;
    return normalized(m_spline[std::min(at + 1, last)] - m_spline[std::max(at - 1, 0)]);
}

void xSectionalViewPlane::Push(double steps) {
    if (m_spline.size() < 2) return Update(GetOrigin() - GetNormal() * (0.1 * steps), GetNormal(), m_up);
    // Positive steps go back: from place 5, one step leads to 4. The ends hold.
    const int to = std::clamp(m_at - static_cast<int>(std::lround(steps)), 0, static_cast<int>(m_spline.size()) - 1);
    const vec3d from = Tangent(m_at), along = Tangent(to), axis = cross(from, along);
    // Adding the difference keeps any offset the plane has from the curve.
    const vec3d place = GetOrigin() + m_spline[to] - m_spline[m_at];
    m_at = to;
    const double turn = std::atan2(ml::length(axis), dot(from, along));
    // Parallel tangents give no axis to turn about.
    if (ml::length(axis) < 1e-9) return Update(place, GetNormal(), m_up);
    Update(place, turned(GetNormal(), normalized(axis), turn), turned(m_up, normalized(axis), turn));
}
