/*
 * Copies three floats or doubles into the fields of `vtkPlane` without normalizing them.
 */
#include "VexelCAD/vtk/xPlane.h"

#include <vtkObjectFactory.h>

vtkStandardNewMacro(xPlane);

namespace {

void Write(const xPlane::Vector& from, double* to) {
    std::visit([to](const auto* values) { std::copy_n(values, 3, to); }, from);
}

}  // namespace

void xPlane::SetOriginNormal(const Vector& origin, const Vector& normal, bool modified) {
    // The origin is in place before SetNormal() may signal, so observers see both new values
    // together.
    Write(origin, Origin);
    SetNormal(normal, modified);
}

void xPlane::SetNormal(const Vector& normal, bool modified) {
    Write(normal, Normal);
    if (modified) Modified();
}

void xPlane::SetOrigin(const Vector& origin, bool modified) {
    Write(origin, Origin);
    if (modified) Modified();
}
