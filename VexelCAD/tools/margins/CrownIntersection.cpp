#include "VexelCAD/tools/margins/CrownIntersection.h"

#include <vtkCellArray.h>

#include "VexelCAD/library/boolean/IntersectionCurve.h"
#include "VexelCAD/library/margins/closed_curve.h"

using ml::vec3f;

Result<std::vector<std::vector<vec3f>>> FindCrownIntersections(xPolyData* scan, xPolyData* crown) {
    constexpr float Shortest = 8, Spacing = 0.1f;
    const xPolyDataPtr cut = MakePolyData();
    if (const Status done = xMeshLibrary::IntersectionCurve(scan, crown, cut.get()); !done)
        return tl::unexpected(done.error());
    std::vector<std::vector<vec3f>> found;
    const auto points = cut->Points();
    vtkIdType count = 0;
    const vtkIdType* ids = nullptr;
    for (cut->GetLines()->InitTraversal(); cut->GetLines()->GetNextCell(count, ids);) {
        if (count < 4 || ids[0] != ids[count - 1]) continue;
        std::vector<vec3f> curve;
        for (vtkIdType i = 0; i + 1 < count; ++i) curve.push_back(points[ids[i]]);
        if (ml::crest::closed_length(curve) > Shortest) found.push_back(ml::crest::resample_closed(curve, Spacing));
    }
    return found;
}
