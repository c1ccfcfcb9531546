#include "VexelCAD/tools/review/xSectionalViewPlane.h"

#include <cmath>

#include "VexelCAD/library/ml/turned.h"

using ml::vec3d;

void xSectionalViewPlane::Update(const vec3d& origin, const vec3d& normal, const vec3d& viewUp) {
    const vec3d n = normalized(normal);
    vec3d up = viewUp - n * dot(viewUp, n);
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

void xSectionalViewPlane::Push(double steps) {
    Update(GetOrigin() - GetNormal() * (0.1 * steps), GetNormal(), m_up);
}
