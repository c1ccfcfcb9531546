#include "VexelCAD/views/xDataset.h"

#include <algorithm>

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
    for (int axis = 0; axis < 3; ++axis) {
        const double before = m_origin[axis];
        m_origin[axis] = std::clamp(origin[axis], bounds[2 * axis], bounds[2 * axis + 1]);
        if (m_origin[axis] == before) continue;
        double place[3];
        m_planes[axis]->GetOrigin(place);
        place[axis] = m_origin[axis];
        m_planes[axis]->SetOrigin(place);
    }
}

void xDataset::PushOrigin(TViewMode mode, int slices) {
    const int axis = AxisOf(mode);
    if (axis < 0) return;
    ml::vec3d origin = m_origin;
    origin[axis] += slices * m_image->GetSpacing()[axis];
    SetOrigin(origin);
}

double xDataset::GetSliceSpacing(TViewMode mode) const {
    const int axis = AxisOf(mode);
    return axis < 0 ? 0 : m_image->GetSpacing()[axis];
}
