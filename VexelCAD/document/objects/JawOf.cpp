/*
 * Sets the jaw and turns the undercut direction only when it is exactly the other jaw's: for the
 * upper jaw (0, 0, 1) becomes (0, 0, -1), while (0.6, 0, 0.8) stays.
 */
#include "VexelCAD/document/objects/JawOf.h"

#include "VexelCAD/document/objects/xVisualObject.h"

void SetJaw(xVisualObject& object, bool upper) {
    object.SetMaxilla(upper);
    const ml::vec3d out(0, 0, upper ? -1 : 1);
    if (ml::vec3d(object.GetUndercutDirection()) == -out) object.SetUndercutDirection(out.data());
}
