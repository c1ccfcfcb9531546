#include "VexelView/views/ScoutPlanes.h"

#include <vtkActor.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>

#include <algorithm>
#include <cmath>

#include "VexelView/views/xViewWidgetBase.h"

using namespace views;

/// Corners of the cut of a plane through the box from 0 to `extent`, in order around it.
static std::vector<VolumePoint> Outline(const ViewPlane& plane, const std::array<double, 3>& extent) {
    std::vector<VolumePoint> corners;
    for (int axis = 0; axis < 3; ++axis) {
        for (int side = 0; side < 4; ++side) {
            VolumePoint a, b;
            a.v[(axis + 1) % 3] = b.v[(axis + 1) % 3] = side & 1 ? extent[(axis + 1) % 3] : 0;
            a.v[(axis + 2) % 3] = b.v[(axis + 2) % 3] = side & 2 ? extent[(axis + 2) % 3] : 0;
            b.v[axis] = extent[axis];
            const double from = Dot(a - plane.Origin, plane.Normal), to = Dot(b - plane.Origin, plane.Normal);
            if (from * to > 0 || from == to) continue;
            corners.push_back(a + (b - a) * (from / (from - to)));
        }
    }
    const auto angle = [&](const VolumePoint& p) {
        return std::atan2(Dot(p - plane.Origin, plane.ViewUp), Dot(p - plane.Origin, plane.Tangent));
    };
    std::sort(corners.begin(), corners.end(), [&](const auto& a, const auto& b) { return angle(a) < angle(b); });
    return corners;
}

void ScoutPlanes::Clear() {
    for (const auto& actor : m_actors) m_view.RemoveActor(actor);
    m_actors.clear();
}

void ScoutPlanes::Show(const std::vector<Slice>& slices, const std::array<double, 3>& extent, bool filled) {
    Clear();
    for (const Slice& slice : slices) {
        const auto corners = Outline(slice.Plane, extent);
        if (corners.size() < 3) continue;
        vtkNew<vtkPoints> points;
        std::vector<vtkIdType> ring;
        for (const VolumePoint& corner : corners) ring.push_back(points->InsertNextPoint(corner.v));
        const auto add = [&](bool face, double opacity) {
            vtkNew<vtkCellArray> cells;
            cells->InsertNextCell(vtkIdType(ring.size()), ring.data());
            vtkNew<vtkPolyData> shape;
            shape->SetPoints(points);
            face ? shape->SetPolys(cells) : shape->SetLines(cells);
            vtkNew<vtkPolyDataMapper> mapper;
            mapper->SetInputData(shape);
            auto actor = vtkSmartPointer<vtkActor>::New();
            actor->SetMapper(mapper);
            actor->PickableOff();
            vtkProperty* const property = actor->GetProperty();
            property->SetColor(slice.Color.redF(), slice.Color.greenF(), slice.Color.blueF());
            property->SetLineWidth(float(1.5 * xViewWidgetParams::sPixelRatio));
            property->SetOpacity(opacity);
            property->LightingOff();
            m_view.AddActor(actor, 0);
            m_actors.push_back(actor);
        };
        // The bone behind a plane stays readable.
        if (filled) add(true, 0.12);
        ring.push_back(ring.front());
        add(false, 1);
    }
}
