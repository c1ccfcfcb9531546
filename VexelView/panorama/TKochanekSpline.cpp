/*
 * Lays a smooth curve through the input points and derives tangents and normals from neighbouring
 * samples. SetInput comes first, as it sets the number of samples that CalculateSpline fills.
 */
#include "VexelView/panorama/TKochanekSpline.h"

#include <vtkKochanekSpline.h>
#include <vtkNew.h>

#include "VexelView/views/ViewPlane.h"

void TKochanekSpline::SetInput(const std::vector<VolumePoint>& points) {
    m_input = points;
    double length = 0;
    for (std::size_t i = 1; i < points.size(); ++i) length += views::Length(points[i] - points[i - 1]);
    InitSpline(int(length / 2));
}

void TKochanekSpline::CalculateSpline() {
    if (Count() == 0) return;
    // Input point i sits at parameter i, so 5 points and 9 samples give a step of 0.5.
    const double step = Count() > 1 ? double(m_input.size() - 1) / (Count() - 1) : 0;
    for (int axis = 0; axis < 3; ++axis) {
        vtkNew<vtkKochanekSpline> spline;
        spline->SetDefaultTension(0);
        for (std::size_t i = 0; i < m_input.size(); ++i) spline->AddPoint(double(i), m_input[i].v[axis]);
        for (int i = 0; i < Count(); ++i) m_points[i].v[axis] = spline->Evaluate(i * step);
    }
    for (int i = 0; i < Count(); ++i) {
        m_tangents[i] = Slope(m_points, i);
        if (views::Length(m_tangents[i]) == 0) m_tangents[i] = {{0, 1, 0}};
    }
    // Needs a loop of its own, since Slope reads tangents on both sides. Equal tangents on a
    // straight curve give zero, hence the fixed normal.
    for (int i = 0; i < Count(); ++i) {
        m_normals[i] = Slope(m_tangents, i);
        if (views::Length(m_normals[i]) == 0) m_normals[i] = {{0, 0, 1}};
    }
}
