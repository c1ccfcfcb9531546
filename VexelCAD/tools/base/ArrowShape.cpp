/*
 * Builds an arrow as one mesh: a tube whose radius varies along the way forms the shaft, the cones
 * and the disc, and separate balls are appended to it. The profile is a list of distances from the
 * start with a radius each, which the tube filter takes as absolute values. All sizes are
 * multiples of look.unit.
 */
#include "VexelCAD/tools/base/ArrowShape.h"

#include <vtkAppendPolyData.h>
#include <vtkCellArray.h>
#include <vtkDoubleArray.h>
#include <vtkPointData.h>
#include <vtkPolyDataNormals.h>
#include <vtkTubeFilter.h>

#include "VexelCAD/tools/base/Tubes.h"

using ml::vec3d;

void shapes::SetArrow(vtkPolyData* shape, const vec3d& from, const vec3d& to, const ArrowLook& look) {
    shape->Initialize();
    const double length = ml::length(to - from), unit = look.unit, tip = look.tipLength * unit;
    // The shape is already emptied, so equal ends give no arrow, and the division below never
    // meets a zero length.
    if (length == 0) return;
    const vec3d way = (to - from) / length;

    // A tube that is as wide at each place along the way as the arrow is there.
    vtkNew<vtkPoints> points;
    vtkNew<vtkDoubleArray> radii;
    double reached = -1;
    const auto add = [&](double along, double radius) {
        // Distances have to grow, so places that a short arrow has no room for fall out. With the
        // default look and a length of 0.5, the shaft's end and the head's base would lie before
        // the start; only 0 and 0.5 remain, a plain taper.
        if (along <= reached) return;
        reached = along;
        points->InsertNextPoint((from + way * along).data());
        radii->InsertNextValue(radius);
    };
    // A tiny step in which the radius jumps, so that the shoulder of a head looks flat. With the
    // default look and a length of 10, the radius is 0.1 up to 8.9999, 0.4 at 9 and 0 at 10.
    const double rim = 1e-3 * unit;
    if (look.start == TStartEndShape::Cone) add(0, 0), add(tip, 4 * unit);
    if (look.start == TStartEndShape::Disc) add(0, 5 * unit), add(0.8 * unit, 5 * unit);
    const bool cut = look.end == TStartEndShape::TruncatedCone;
    // A cut head has the slope of the full cone: after 55% of its length, 45% of the base radius
    // is left. By default it is 0.55 long and narrows from 0.4 to 0.18.
    const double head = cut ? 0.55 * tip : look.end == TStartEndShape::Cone ? tip : 0;
    add(std::max(0., reached + rim), unit);
    add(length - head - rim, unit);
    if (head > 0) add(length - head, 4 * unit), add(length, cut ? 0.45 * 4 * unit : 0);

    vtkNew<vtkCellArray> lines;
    lines->InsertNextCell(static_cast<int>(points->GetNumberOfPoints()));
    for (vtkIdType i = 0; i < points->GetNumberOfPoints(); ++i) lines->InsertCellPoint(i);
    vtkNew<vtkPolyData> axis;
    axis->SetPoints(points);
    axis->SetLines(lines);
    axis->GetPointData()->SetScalars(radii);
    vtkNew<vtkTubeFilter> tube;
    tube->SetInputData(axis);
    tube->SetVaryRadiusToVaryRadiusByAbsoluteScalar();
    tube->SetNumberOfSides(32);
    tube->CappingOn();
    vtkNew<vtkPolyDataNormals> normals;  // the tube's don't lean with its width
    normals->SetInputConnection(tube->GetOutputPort());
    normals->Update();
    // The radii have done their work; left as scalars, they would be turned into colours by a VTK
    // mapper's defaults.
    normals->GetOutput()->GetPointData()->SetScalars(nullptr);

    vtkNew<vtkAppendPolyData> all;
    all->AddInputData(normals->GetOutput());
    const auto ball = [&](const vec3d& middle, double radius) {
        vtkNew<vtkPolyData> one;
        SetBalls(one, {middle}, radius);
        all->AddInputData(one);
    };
    if (look.start == TStartEndShape::Sphere) ball(from, 3 * unit);
    // By default its middle is 0.5 beyond the tip and its radius 0.2.
    if (look.selection) ball(to + way * (tip / 2), 2 * unit);
    Join(shape, all);
}
