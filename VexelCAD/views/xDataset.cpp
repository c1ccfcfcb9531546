/*
 * Holds the point where three slice planes meet and keeps them passing through it while they are
 * moved, turned or aligned to the arch. Views observe the planes, so each change here reaches them
 * as an event of the plane, and planes that stay as they are should fire none. Whether the slices
 * stand across the arch, and at which extra angle, is remembered between calls; a free rotation or
 * a reset clears both.
 */
#include "VexelCAD/views/xDataset.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/ml/turned.h"

namespace {

/// The axis across a slice view: x for the sagittal one, then y and z. The panorama has a volume of its own, whose y
/// leads across the arch.
int AxisOf(TViewMode mode) {
    if (mode == TViewMode::DentalCurve) return 1;
    const int axis = static_cast<int>(mode) - static_cast<int>(TViewMode::Sagittal);
    return axis >= 0 && axis < 3 ? axis : -1;
}

}  // namespace

xDataset::xDataset(vtkImageData* image) : m_image(image) {
    double center[3];
    image->GetCenter(center);
    m_origin = ml::vec3d(center);
    for (int axis = 0; axis < 3; ++axis) {
        m_planes[axis] = vtkSmartPointer<vtkPlane>::New();
        m_planes[axis]->SetNormal(axis == 0, axis == 1, axis == 2);
        m_planes[axis]->SetOrigin(center);
    }
}

vtkPlane* xDataset::GetPlane(TViewMode mode) const {
    const int axis = AxisOf(mode);
    return axis < 0 ? nullptr : m_planes[axis];
}

void xDataset::SetOrigin(const ml::vec3d& origin) {
    double bounds[6];
    m_image->GetBounds(bounds);
    for (int axis = 0; axis < 3; ++axis)
        m_origin[axis] = std::clamp(origin[axis], bounds[2 * axis], bounds[2 * axis + 1]);
    // With untilted planes, a shift along x moves only the first one. The others keep an older
    // origin that still lies in them, so a plane's origin may differ from m_origin.
    for (const auto& plane : m_planes) {
        const ml::vec3d moved = m_origin - ml::vec3d(plane->GetOrigin());
        // Within itself a plane stays what it is, and its view needs no new picture.
        if (std::abs(dot(moved, ml::vec3d(plane->GetNormal()))) > 1e-9)
            plane->SetOrigin(m_origin.x, m_origin.y, m_origin.z);
    }
}

void xDataset::PushOrigin(TViewMode mode, int slices) {
    if (vtkPlane* const plane = GetPlane(mode))
        SetOrigin(m_origin + ml::vec3d(plane->GetNormal()) * (slices * GetSliceSpacing(mode)));
}

void xDataset::Rotate(double angle, const ml::vec3d& axis) {
    const double size = length(axis);
    if (!m_rotations || angle == 0 || size == 0) return;
    // A free turn gives up the alignment to the arch, even if it changes a single plane.
    m_acrossArch = false;
    m_crossAngle = 0;
    const ml::vec3d about = axis / size;
    for (const auto& plane : m_planes) {
        const ml::vec3d normal(plane->GetNormal());
        const ml::vec3d turned = normalized(ml::turned(normal, about, angle));
        // A plane that turns about its own normal looks the same, so its view is spared an event.
        if (distance(turned, normal) < 1e-12) continue;
        // It has to pass through the point that it turns about before anybody hears of it.
        Place(*plane, turned);
    }
}

void xDataset::SetOriginAlign(const ml::vec3d& origin, const ml::vec3d& up, const ml::vec3d& along) {
    SetOrigin(origin);
    if (!m_rotations) return;
    m_acrossArch = true;
    // Coronal is the reverse of `along` after its part along `up` is removed, so the two mustn't
    // be parallel. With up z and along -y it becomes y, and the first normal y × z = x: the
    // untilted planes. The angle set by SetCrossAngle stays in force from one place on the arch to
    // the next.
    const ml::vec3d axial = normalized(up), coronal = normalized(axial * dot(along, axial) - along);
    const ml::vec3d normals[]{cross(coronal, axial), coronal * std::cos(m_crossAngle) + axial * std::sin(m_crossAngle),
                              axial};
    for (int axis = 0; axis < 3; ++axis)
        if (distance(ml::vec3d(m_planes[axis]->GetNormal()), normals[axis]) > 1e-9)
            Place(*m_planes[axis], normals[axis]);
}

void xDataset::SetCrossAngle(double angle) {
    constexpr double most = std::numbers::pi / 4;
    if (!m_acrossArch) return;
    m_crossAngle = std::clamp(angle, -most, most);
    // Rebuilt from the two other planes instead of the tilted one, so repeated calls don't add up.
    // An angle of 60 degrees is held at 45.
    const ml::vec3d axial(m_planes[2]->GetNormal()), coronal = cross(axial, ml::vec3d(m_planes[0]->GetNormal()));
    Place(*m_planes[1], coronal * std::cos(m_crossAngle) + axial * std::sin(m_crossAngle));
}

void xDataset::ResetOrientations() {
    m_acrossArch = false;
    m_crossAngle = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const ml::vec3d normal(axis == 0, axis == 1, axis == 2);
        if (distance(ml::vec3d(m_planes[axis]->GetNormal()), normal) > 0) Place(*m_planes[axis], normal);
    }
}

void xDataset::Place(vtkPlane& plane, const ml::vec3d& normal) const {
    // Writes into the plane's own array, which fires no event. SetNormal then announces origin and
    // normal together; SetOrigin would let observers see the new origin with the old normal.
    std::copy_n(m_origin.data(), 3, plane.GetOrigin());
    plane.SetNormal(normal.x, normal.y, normal.z);
}

void xDataset::EnableRotations(bool enable) {
    m_rotations = enable;
    // This also ends the alignment to the arch, so SetCrossAngle has no effect from then on.
    if (!enable) ResetOrientations();
}

double xDataset::GetSliceSpacing(TViewMode mode) const {
    vtkPlane* const plane = GetPlane(mode);
    if (!plane) return 0;
    const double* const normal = plane->GetNormal();
    // A tilted plane takes the spacing of the image axis nearest to its normal: (0.1, -0.9, 0.4)
    // gives index 1, the spacing along y.
    const auto nearest =
        std::max_element(normal, normal + 3, [](double a, double b) { return std::abs(a) < std::abs(b); });
    return m_image->GetSpacing()[nearest - normal];
}
