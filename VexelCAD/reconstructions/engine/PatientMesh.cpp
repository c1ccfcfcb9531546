/*
 * Puts an object's mesh into patient coordinates, and compares two surfaces point by point within
 * a tolerance.
 */
#include "VexelCAD/reconstructions/engine/PatientMesh.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/mesh/CopyMesh.h"

MeshPtr PatientMesh(const xMeshLabel& object) {
    xPolyDataPtr mesh = MakePolyData();
    if (object.GetTransform()->GetMatrix()->IsIdentity()) {
        mesh->ShallowCopy(object.GetMesh());
    } else {
        object.GetTransformedMesh(mesh.get());
        xMeshLibrary::CopyArray(object.GetMesh(), mesh.get(), xArrayNames::Colors);
    }
    return mesh;
}

bool HaveSamePoints(xPolyData& a, xPolyData& b, float within) {
    // Different numbers of points make the surfaces unequal. Distances are compared squared, which
    // spares the root.
    return std::ranges::equal(a.Points(), b.Points(), [=](const ml::vec3f& p, const ml::vec3f& q) {
        return distance2(p, q) < within * within;
    });
}
