/*
 * Builds VTK transforms that mirror or turn a volume in place: the centre goes to the origin, the
 * change is applied there, and the centre goes back.
 */
#include "VexelCAD/library/volume/CentredTransforms.h"

#include <vtkImageData.h>
#include <vtkTransform.h>

#include <limits>

namespace xVolumeLibrary {
namespace {

using TransformPtr = std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>>;

/// Callers go on with what applies after it.
template <class Change>
TransformPtr AboutCentre(vtkImageData* volume, Change&& change) {
    TransformPtr transform(vtkTransform::New());
    const double* c = volume->GetCenter();
    // Each later call now applies after the earlier ones. In VTK's default order the centre would
    // be added first and taken away last.
    transform->PostMultiply();
    transform->Translate(-c[0], -c[1], -c[2]);
    change(transform.get());
    transform->Translate(c);
    return transform;
}

bool IsAxis(TAxis axis) {
    return axis == TAxis::X || axis == TAxis::Y || axis == TAxis::Z;
}

}  // namespace

TransformPtr GetFlipMatrix(vtkImageData* volume, TAxis axis) {
    return AboutCentre(volume, [&](vtkTransform* t) {
        double scale[3]{1, 1, 1};
        // The axis doubles as an index into three values, so others mustn't get here.
        if (IsAxis(axis)) scale[static_cast<int>(axis)] = -1;
        t->Scale(scale);
    });
}

TransformPtr GetRotationMatrix(vtkImageData* volume, TAxis axis, double angle) {
    if (std::abs(angle) < std::numeric_limits<double>::epsilon()) return TransformPtr(vtkTransform::New());
    return AboutCentre(volume, [&](vtkTransform* t) {
        double direction[3]{};
        // Without a turn the two translations cancel out, which leaves the identity.
        if (!IsAxis(axis)) return;
        direction[static_cast<int>(axis)] = 1;
        t->RotateWXYZ(angle, direction);
    });
}

}  // namespace xVolumeLibrary
