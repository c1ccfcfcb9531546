/*
 * Moves surfaces between three places: patient millimetres, an item's own millimetres about its
 * middle, and the frame of the CAD module. On the way into the plan, Centre splits a mesh into
 * points about the middle and the middle itself, and Add makes a pose of the latter. On the way
 * out, InPatient applies the body's pose and converts from volume coordinates, and InCad moves
 * that result by studyframe. InItem undoes InPatient for a body whose pose stays as it is.
 */
#include "VexelView/meshes/PlanMesh.h"

#include <vtkPoints.h>
#include <vtkUnsignedCharArray.h>

#include <QCoreApplication>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/StudyFrame.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/scene/PlannerHost.h"
#include "foundation/settings/xIni.h"

planmesh::Centred planmesh::Centre(xPolyData& mesh) {
    ml::box3f box;
    for (const ml::vec3f& p : mesh.Points()) box.add(p);
    const ml::vec3f middle = box.center();
    std::vector<ml::vec3f> points(mesh.Points().begin(), mesh.Points().end());
    // The middle is that of the bounding box, not the mean of the points, so dense areas don't
    // pull it. Points from x = 10 to x = 30 give a middle of 20 and then run from -10 to 10.
    for (ml::vec3f& p : points) p -= middle;
    return {std::make_shared<const ItemMesh>(
                points, std::vector<ml::triangle_ids>(mesh.Triangles().begin(), mesh.Triangles().end()),
                mesh.GetPointData()->GetArray(xArrayNames::Colors)),
            {{middle.x, middle.y, middle.z}}};
}

TSurface* planmesh::Add(PlannerHost& host, xPolyData& mesh, const QString& name, const QColor& color,
                        const Dress& dress) {
    if (!host.Volume() || !mesh.HasPointsPolys()) return nullptr;
    const Centred surface = Centre(mesh);
    // Only the position is given. Centre moved the points without turning them, so the rest of the
    // pose keeps its default.
    return Add(host, surface, {host.Volume()->Convertmm_3D(surface.Middle)}, name, color, dress);
}

TSurface* planmesh::Add(PlannerHost& host, const Centred& surface, const ItemPose& pose, const QString& name,
                        const QColor& color, const Dress& dress) {
    // The cast gives null both for a missing collection and for one of another type, and then
    // nothing has been added yet.
    auto* const items = dynamic_cast<TItem3DCollection*>(host.Items3D());
    if (!items) return nullptr;
    TSurface* const object = items->AddSurface(name, surface.Mesh, pose);
    object->SetType(TypeOf(name));
    object->Record.FileOrigin = surface.Middle;
    if (surface.Mesh->Colors()) object->Record.MeshColor = color.name();
    object->SetColor(color);
    // Has to run before PlanStep::Created, or what it changes would not belong to the step that is
    // recorded there.
    if (dress) dress(*object);
    PlanStep::Created(*object, QCoreApplication::translate("TImplant", "Import"));
    return object;
}

ml::vec3d planmesh::Facing(const ItemMesh& mesh) {
    ml::vec3d sum;
    double area = 0;
    for (const ml::triangle_ids& ids : mesh.Triangles()) {
        const ml::vec3d corner(mesh.Points()[ids[0]]);
        // The cross product stands upright on the triangle and is twice its area long, so large
        // triangles count for more. The factor of two is in both sums and cancels out. Two
        // triangles with products (0,0,2) give 4 / 4 = 1; if one is turned over, the sum is 0.
        const ml::vec3d part =
            cross(ml::vec3d(mesh.Points()[ids[1]]) - corner, ml::vec3d(mesh.Points()[ids[2]]) - corner);
        sum += part;
        area += length(part);
    }
    // Without triangles, or with only degenerate ones, the zero sum is returned instead of
    // dividing by zero.
    return area > 0 ? sum / area : sum;
}

// The comparison is exact, case included. Any name but these two, "Model" among them, gives a
// plain STL object.
TObjectType planmesh::TypeOf(const QString& name) {
    return name == "Anatomy" ? _TEETH_MODEL_OBJECT : name == "Waxup-Prosthesis" ? _PROSTHESIS_OBJECT : _STL_OBJECT;
}

// Splits the names differently from TypeOf: whatever isn't "Anatomy" shares the colour of
// prostheses.
QColor planmesh::ColorOf(const QString& name) {
    return name == "Anatomy" ? ReadColorSetting("Implant", "Model_Color", QColor(255, 170, 127))
                             : ReadColorSetting("Implant", "Prosthesis_Color", QColor(255, 255, 255));
}

xPolyDataPtr planmesh::InPatient(const TItem3D& object, const TRawData& volume) {
    return object.GetPolyObjectVTK() ? InPatient(*object.GetPolyObjectVTK(), volume) : nullptr;
}

xPolyDataPtr planmesh::InPatient(const TPolyObjectVTK& body, const TRawData& volume) {
    vtkNew<vtkPoints> points;
    // Points are added in the order of the mesh and none is dropped, so the triangle ids used
    // below still fit.
    for (const ml::vec3f& p : body.Mesh().Points())
        points->InsertNextPoint(volume.Convert3D_mm(body.At(ml::vec3d(p))).data());
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(body.Mesh().Triangles()));
    if (vtkUnsignedCharArray* const colors = body.Mesh().Colors()) {
        vtkNew<vtkUnsignedCharArray> own;  // tools change theirs
        own->DeepCopy(colors);
        mesh->GetPointData()->AddArray(own);
    }
    return mesh;
}

xPolyDataPtr planmesh::InCad(const TItem3D& object, const TRawData& volume) {
    return object.GetPolyObjectVTK() ? InCad(*object.GetPolyObjectVTK(), volume) : nullptr;
}

xPolyDataPtr planmesh::InCad(const TPolyObjectVTK& body, const TRawData& volume) {
    xPolyDataPtr mesh = InPatient(body, volume);
    // Changes the mesh in place. InPatient has just built it for this call, so the object in the
    // plan doesn't move.
    studyframe::Move(*mesh, studyframe::FromPlan());
    return mesh;
}

ml::vec3d planmesh::InCad(const VolumePoint& place, const TRawData& volume) {
    return studyframe::MovePlace(ml::vec3d(volume.Convert3D_mm(place).data()), studyframe::FromPlan());
}

// A direction has no position, so unlike the overload for a place it takes no volume and is only
// turned over to MoveDirection.
ml::vec3d planmesh::InCad(const VolumeVector& direction) {
    return studyframe::MoveDirection(ml::vec3d(direction.v), studyframe::FromPlan());
}

ItemMeshPtr planmesh::InItem(xPolyData& mesh, const TPolyObjectVTK& body, const TRawData& volume) {
    std::vector<ml::vec3f> points;
    for (const ml::vec3f& p : mesh.Points()) {
        const VolumePoint place = volume.Convertmm_3D({{p.x, p.y, p.z}});
        // The reverse of what At does in InPatient: take off the position, undo the turn, then go
        // from volume units to millimetres. With 2 units per mm, a point 10 units from the
        // position ends up 5 mm from the item's origin.
        const VolumeVector own = body.Pose().ToLocal(place - body.Pose().Position) * (1 / body.UnitsPerMm());
        points.emplace_back(ml::vec3d(own.v));
    }
    return std::make_shared<const ItemMesh>(
        points, std::vector<ml::triangle_ids>(mesh.Triangles().begin(), mesh.Triangles().end()),
        mesh.GetPointData()->GetArray(xArrayNames::Colors));
}

std::vector<TSurface*> planmesh::All(const PlannerHost& host) {
    std::vector<TSurface*> found;
    if (!host.Items3D()) return found;
    for (TObject3D* const item : host.Items3D()->AllItems()) {
        auto* const object = dynamic_cast<TSurface*>(item);
        // Deleted surfaces are left out here, so planmodel::FindFreeName can give their names out
        // again.
        if (object && !object->IsDeleted() && object->GetPolyObjectVTK()) found.push_back(object);
    }
    return found;
}
