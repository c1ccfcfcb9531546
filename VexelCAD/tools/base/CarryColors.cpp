#include "VexelCAD/tools/base/CarryColors.h"

#include <vtkPointData.h>

#include <algorithm>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/cut/mix_rows.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;

void CarryColors(xPolyData* from, xPolyData* to) {
    vtkDataArray* const colors = from->GetPointData()->GetArray(xArrayNames::Colors);
    if (!colors || colors->GetNumberOfTuples() != from->GetNumberOfPoints() || !from->HasPolys()) return;
    const auto tree = from->polygon_tree();
    const auto points = from->Points();
    const auto triangles = from->Triangles();
    const auto places = to->Points();
    std::vector<ml::csg::mixed_point> mixed(places.size());
    ml::alg::parallel_for(static_cast<long>(places.size()), [&](long i) {
        const auto near = tree->closest(places[i]);
        const ml::triangle_ids& t = triangles[std::max(near.id, 0)];
        const vec3d a(points[t[0]]), ab = vec3d(points[t[1]]) - a, ac = vec3d(points[t[2]]) - a,
                                     ap = vec3d(near.point) - a;
        const double bb = dot(ab, ab), bc = dot(ab, ac), cc = dot(ac, ac), area = bb * cc - bc * bc;
        double u = 0, v = 0;
        if (area > 0) {
            u = std::clamp((cc * dot(ap, ab) - bc * dot(ap, ac)) / area, 0., 1.);
            v = std::clamp((bb * dot(ap, ac) - bc * dot(ap, ab)) / area, 0., 1 - u);
        }
        mixed[i] = {static_cast<int>(t[0]), static_cast<int>(t[1]), static_cast<int>(t[2]), u, v};
    });
    vtkNew<vtkPointData> own, carried;
    own->AddArray(colors);
    ml::vtk::array::mix_rows(own, {}, mixed, carried);
    if (vtkDataArray* const result = carried->GetArray(xArrayNames::Colors)) to->GetPointData()->AddArray(result);
}
