#pragma once

#include <array>

#include "VexelCAD/library/ml/vec3.h"

namespace teeth {

/// How a tooth stands in the patient: where its origin and its axes lead. Their lengths are its scales.
struct ToothPose {
    ml::vec3d x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, origin;

    ml::vec3d Turn(const ml::vec3d& v) const { return x * v.x + y * v.y + z * v.z; }
    ml::vec3d operator()(const ml::vec3d& p) const { return origin + Turn(p); }
    /// First the other one, then this.
    ToothPose operator*(const ToothPose& first) const {
        return {Turn(first.x), Turn(first.y), Turn(first.z), (*this)(first.origin)};
    }
    ToothPose Inverse() const;
    ToothPose Moved(const ml::vec3d& way) const { return {x, y, z, origin + way}; }

    /// Row by row, as the toolkit has it.
    std::array<double, 16> Matrix() const {
        return {x.x, y.x, z.x, origin.x, x.y, y.y, z.y, origin.y, x.z, y.z, z.z, origin.z, 0, 0, 0, 1};
    }
    static ToothPose FromMatrix(const double* m) {
        return {{m[0], m[4], m[8]}, {m[1], m[5], m[9]}, {m[2], m[6], m[10]}, {m[3], m[7], m[11]}};
    }
    bool operator==(const ToothPose&) const = default;
};

inline ToothPose ToothPose::Inverse() const {
    const ml::vec3d a = ml::cross(y, z), b = ml::cross(z, x), c = ml::cross(x, y);
    const double volume = ml::dot(x, a);
    ToothPose back{
        ml::vec3d{a.x, b.x, c.x} / volume, ml::vec3d{a.y, b.y, c.y} / volume, ml::vec3d{a.z, b.z, c.z} / volume, {}};
    back.origin = -back.Turn(origin);
    return back;
}

/// The same turn and scale, with the centre in its place.
inline ToothPose About(ToothPose turn, const ml::vec3d& centre) {
    turn.origin = centre - turn.Turn(centre);
    return turn;
}
/// About an axis through the centre.
ToothPose Rotation(const ml::vec3d& axis, double degrees, const ml::vec3d& centre);

}  // namespace teeth
