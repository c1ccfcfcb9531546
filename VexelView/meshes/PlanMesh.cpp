#include "VexelView/meshes/PlanMesh.h"

#include <vtkPoints.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/scene/PlannerHost.h"

TImplant* planmesh::Add(PlannerHost& host, xPolyData& mesh, const QString& name, const QColor& color) {
    auto* const items = dynamic_cast<TItem3DCollection*>(host.Items3D());
    if (!items || !host.Volume() || !mesh.HasPointsPolys()) return nullptr;
    // The object turns about its middle.
    ml::box3f box;
    for (const ml::vec3f& p : mesh.Points()) box.add(p);
    const ml::vec3f middle = box.center();
    std::vector<ml::vec3f> points(mesh.Points().begin(), mesh.Points().end());
    for (ml::vec3f& p : points) p -= middle;
    TImplant* const object = items->AddImplant(TImplantType::Mesh, false);
    object->SetMesh(std::make_shared<const ItemMesh>(
        points, std::vector<ml::triangle_ids>(mesh.Triangles().begin(), mesh.Triangles().end())));
    object->SetName(name);
    object->SetOriginalColor(color);
    object->InitVtkHandle(host.Volume()->Convertmm_3D({{middle.x, middle.y, middle.z}}), {{0, 0, 1}}, {{1, 0, 0}});
    object->SetColorOn3D(color);
    return object;
}

xPolyDataPtr planmesh::InPatient(const TItem3D& object, const TRawData& volume) {
    const TPolyObjectVTK* const body = object.GetPolyObjectVTK();
    if (!body) return nullptr;
    vtkNew<vtkPoints> points;
    for (const ml::vec3f& p : body->Mesh().Points())
        points->InsertNextPoint(volume.Convert3D_mm(body->At(ml::vec3d(p))).data());
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(body->Mesh().Triangles()));
    return mesh;
}

std::vector<TImplant*> planmesh::All(const PlannerHost& host) {
    std::vector<TImplant*> found;
    if (!host.Items3D()) return found;
    for (TObject3D* const item : host.Items3D()->AllItems()) {
        auto* const object = dynamic_cast<TImplant*>(item);
        if (object && !object->IsDeleted() && object->ImplantType() == TImplantType::Mesh && object->GetPolyObjectVTK())
            found.push_back(object);
    }
    return found;
}
