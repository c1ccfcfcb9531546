/*
 * Resamples a volume along turned axes and writes the result back into it. The three directions,
 * unless they are the axes already, form a matrix that leads from new places to old ones: the
 * resampling looks up old values with them, and the inverse, between shifts to the centre and
 * back, becomes the returned transform.
 */
#include "VexelCAD/library/volume/ReOrientateVolume.h"

#include <vtkImageReslice.h>
#include <vtkTransform.h>

#include "VexelCAD/library/volume/CopyVolume.h"

namespace xVolumeLibrary {
namespace {

using ml::vec3d;

vec3d Widen(const std::variant<double*, float*>& v) {
    return std::visit([](auto* p) { return vec3d(p); }, v);
}

/// Up to the rounding of the numbers that came in.
bool IsAxis(const std::variant<double*, float*>& v, int axis) {
    const double epsilon =
        v.index() == 0 ? std::numeric_limits<double>::epsilon() : std::numeric_limits<float>::epsilon();
    vec3d target;
    target[axis] = 1;
    const vec3d direction = Widen(v);
    // The arc tangent stays exact for tiny angles, where a cosine hardly differs from 1. An
    // opposite direction gives pi, so a flip isn't taken for the axis.
    return std::atan2(length(cross(direction, target)), dot(direction, target)) < epsilon;
}

}  // namespace

std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>> ReOrientateVolume(
    vtkImageData* volume, bool keepGrid, const std::variant<double*, float*>& x, const std::variant<double*, float*>& y,
    const std::variant<double*, float*>& z, const std::optional<std::variant<double*, float*>>& center) {
    std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>> moved(vtkTransform::New());
    if (IsAxis(x, 0) && IsAxis(y, 1) && IsAxis(z, 2)) return moved;

    const vec3d c = center ? Widen(*center) : vec3d(volume->GetCenter());
    const vec3d axes[3]{Widen(x), Widen(y), Widen(z)};
    vtkNew<vtkMatrix4x4> toOld;
    for (int column = 0; column < 3; ++column)
        for (int row = 0; row < 3; ++row) toOld->SetElement(row, column, axes[column][row]);

    // The centre becomes the origin while the volume turns.
    vtkNew<vtkImageData> centred;
    // A second image object, so that the shifted origin doesn't touch the volume's own.
    centred->ShallowCopy(volume);
    const vec3d origin = vec3d(volume->GetOrigin()) - c;
    centred->SetOrigin(origin.x, origin.y, origin.z);
    const double lowest = volume->GetScalarRange()[0];
    vtkNew<vtkImageReslice> reslice;
    reslice->SetInputData(centred);
    reslice->SetResliceAxesDirectionCosines(axes[0].data(), axes[1].data(), axes[2].data());
    reslice->SetOutputSpacing(volume->GetSpacing());
    reslice->AutoCropOutputOn();
    if (keepGrid) {
        reslice->SetOutputOrigin(centred->GetOrigin());
        reslice->SetOutputExtent(volume->GetExtent());
    }
    reslice->SetInterpolationModeToLinear();
    reslice->SetBackgroundColor(lowest, lowest, lowest, lowest);
    reslice->Update();

    // A new box may start at another index than 0, which volumes here don't.
    vtkImageData* turned = reslice->GetOutput();
    vec3d corner(turned->GetOrigin());
    // With an origin of -10, a first index of -3 and a spacing of 0.5 the first voxel lies at
    // -11.5.
    for (int axis = 0; axis < 3; ++axis) corner[axis] += turned->GetExtent()[2 * axis] * turned->GetSpacing()[axis];
    corner += c;
    CopyVolume(turned, volume, false);
    volume->SetOrigin(corner.x, corner.y, corner.z);

    // Steps now apply in the order they are written: centre to the origin, turn, and back.
    moved->PostMultiply();
    moved->Translate(-c.x, -c.y, -c.z);
    toOld->Invert();
    moved->Concatenate(toOld);
    moved->Translate(c.x, c.y, c.z);
    return moved;
}

}  // namespace xVolumeLibrary
