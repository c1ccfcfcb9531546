/*
 * Checks a mesh before a cut, cuts it along a scalar level and writes out the result. cut() builds
 * the cutter, takes the sides that are asked for and then delivers them, while join() stands apart
 * and appends meshes.
 */
#include "VexelCAD/library/cut/deliver.h"

#include <vtkAppendPolyData.h>

#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace ml::cut {

Status check(xPolyData* mesh) {
    if (!mesh || !mesh->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The mesh to cut is empty.");
    return {};
}

void deliver(vtkPolyData* mesh, xPolyData* output, bool withData) {
    if (!output) return;
    if (mesh->GetNumberOfPolys() > 0)
        xMeshLibrary::CleanPolysWithoutTolerance(mesh, output, withData);
    else
        output->ResetMesh();
}

template <class T>
Status cut(xPolyData* mesh, std::span<const T> scalars, double level, csg::classification side, xPolyData* output,
           xPolyData* rest, bool withData) {
    vtk::poly::scalar_cutter cutter;
    if (Status built = cutter.build(mesh, scalars, level); !built) return built;
    const auto kept = cutter.take(side, withData);
    csg::cut_result other;
    // Both sides are taken before the first is written, because an output may be the mesh that the
    // cutter was built on.
    if (rest) other = cutter.take(csg::other(side), withData);
    deliver(kept.mesh, output, withData);
    if (rest) deliver(other.mesh, rest, withData);
    return {};
}
// The template's body is only in this file, so other files can link to just these two scalar
// types.
template Status cut(xPolyData*, std::span<const float>, double, csg::classification, xPolyData*, xPolyData*, bool);
template Status cut(xPolyData*, std::span<const double>, double, csg::classification, xPolyData*, xPolyData*, bool);

vtkSmartPointer<vtkPolyData> join(const std::vector<vtkPolyData*>& meshes) {
    vtkNew<vtkAppendPolyData> append;
    for (vtkPolyData* mesh : meshes)
        if (mesh && mesh->GetNumberOfPolys() > 0) append->AddInputData(mesh);
    // With nothing to append, the filter isn't run and the caller gets an empty mesh, not null.
    if (append->GetNumberOfInputConnections(0) == 0) return vtkSmartPointer<vtkPolyData>::New();
    append->Update();
    // The returned smart pointer holds its own reference, so the mesh outlives the filter.
    return append->GetOutput();
}

}  // namespace ml::cut
