/*
 * Turns a closed curve into a body to cut with: a copy of the loop is widened from its centre,
 * moved along the direction, covered with a lid and extruded. Both entry points share this path
 * and differ only in the offset, shift and length, which they derive from the height of a
 * reference mesh.
 */
#include "VexelCAD/library/cut/solids/MeshPointsCutter.h"

#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/holes/ExtrudeMesh.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {
namespace {

constexpr float LayerHeight = 0.2f;

// The height is the extent in z, whichever way the loop's direction points.
float Height(xPolyData* mesh) {
    double bounds[6];
    mesh->GetBounds(bounds);
    return static_cast<float>(std::abs(bounds[5] - bounds[4]));
}

bool Usable(xPolyData* reference, vtkPoints* loop) {
    return reference && reference->HasPointsPolys() && loop && loop->GetNumberOfPoints() > 2;
}

void Build(vtkPoints* loop, const float* direction, float offset, float shift, float length, xPolyData* output) {
    vtkNew<vtkPoints> moved;
    CopyPoints(loop, moved);
    ml::vec3f center;
    PointsCenter(moved, center.data());
    // The centre is fixed before any point moves. Each point goes straight away from it, so with
    // an offset of 2 one at distance 10 ends at 12.
    for (ml::vec3f& p : ml::vtk::range::points(moved))
        p += normalized(p - center) * offset + ml::vec3f(direction) * shift;
    CheckPointsOrientationAndShift({moved}, nullptr, direction, nullptr, false, true, false, true);
    ContourTriangulateByCenter(moved, output, 1);
    // The number of layers is rounded down: a length of 1.1 gives 5.
    ExtrudeMesh(output, length, direction, true, false, static_cast<int>(length / LayerHeight));
}

}  // namespace

void MeshPointsCutter(xPolyData* reference, vtkPoints* loop, const float* direction, float offset, float shift,
                      xPolyData* output) {
    if (Usable(reference, loop)) Build(loop, direction, offset, shift, Height(reference) / 2, output);
}

void MeshPointsExtrusion(xPolyData* reference, vtkPoints* loop, const float* direction, xPolyData* output) {
    constexpr float Offset = 0.01f;
    // For a mesh 10 high the lid is 10 above the loop and the body 20 long, so it ends 10 below.
    if (Usable(reference, loop)) Build(loop, direction, Offset, Height(reference), 2 * Height(reference), output);
}

}  // namespace xMeshLibrary
