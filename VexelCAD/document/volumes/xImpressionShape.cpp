/*
 * Turns a stamped window's matrix into a closed cylinder mesh, and writes it to a project and
 * reads it back. The matrix is the only state; the mesh is built anew on each call.
 */
#include "VexelCAD/document/volumes/xImpressionShape.h"

#include <vtkCylinderSource.h>
#include <vtkTransform.h>

#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/mesh/CleanMesh.h"

xPolyDataPtr xImpressionShape::MakeMesh() const {
    vtkNew<vtkCylinderSource> source;
    source->SetRadius(1);
    source->SetHeight(1);
    source->SetResolution(100);
    source->Update();
    auto mesh = MakePolyData();
    if (!mesh->Adopt(source->GetOutput())) return mesh;
    // Its caps have points of their own.
    xMeshLibrary::CleanPolysWithoutTolerance(mesh.get(), mesh.get(), false);
    vtkNew<vtkTransform> place;
    place->SetMatrix(m_matrix);
    // VTK's cylinder stands along y. This turn acts before the matrix and lays it along z, so a
    // matrix that scales by 3, 3, 40 gives radius 3 and length 40.
    place->RotateX(90);
    mesh->TransformPoints(place, false);
    return mesh;
}

QDomElement xImpressionShape::WriteData(QDomDocument& document, QDomElement& parent, xSaveProject*) {
    QDomElement element = document.createElement("ImpressionShape");
    parent.appendChild(element);
    vtkNew<vtkTransform> transform;
    transform->SetMatrix(m_matrix);
    xSerializeLibrary::WriteTransform(document, element, "Transform", transform);
    return element;
}

bool xImpressionShape::ReadOnElement(QDomElement& child, xLoadProject*) {
    // Other elements are passed over without an error; only a transform that cannot be read fails.
    if (child.tagName() != "Transform") return true;
    vtkNew<vtkTransform> transform;
    if (!xSerializeLibrary::ReadTransform(child, transform)) return false;
    m_matrix->DeepCopy(transform->GetMatrix());
    return true;
}
