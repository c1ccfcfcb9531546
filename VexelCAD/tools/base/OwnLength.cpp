/*
 * Measures a world length in an object's frame by sending a diagonal vector of that length through
 * the inverse transform.
 */
#include "VexelCAD/tools/base/OwnLength.h"

#include <cmath>

#include "VexelCAD/document/objects/xVisualObject.h"

double OwnLength(const xVisualObject& object, double millimetres) {
    const double each = millimetres / std::sqrt(3.);
    ml::vec3d way(each, each, each);
    object.GetInverseTransform()->TransformVector(way.data(), way.data());
    // The vector's length has lost the sign, so it is put back. At an even scale of 2, -10 becomes
    // -5.
    return std::copysign(length(way), millimetres);
}
