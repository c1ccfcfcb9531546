/*
 * Finds a plane for the stacked guides and returns it as a mesh, either from the planner's items
 * or from the objects of the project. Both ways use the same selection dialog and return null when
 * nothing was chosen. A separate helper derives four points around the middle of such a plane from
 * its mesh.
 */
#include "VexelView/cad/stackedguides/ChoosePlane.h"

#include <set>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/choose/TSelectObjectToEditWidget.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;

MeshPtr ChoosePlannedPlane(TMainForm& form) {
    std::vector<std::shared_ptr<xMeshLabel>> planes;
    xDocument& document = *xDocument::GetInstance();
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        const auto* const plane = dynamic_cast<const TItem3D*>(item);
        // The collection also holds other kinds of items and deleted ones, so each is checked
        // before it is converted.
        if (!plane || item->IsDeleted() || item->GetType() != _REFERENCE_PLANE_OBJECT) continue;
        // The mesh is made for the CAD side with the help of the form's volume. A plane that gives
        // no mesh, or one without points and polygons, isn't offered.
        if (const xPolyDataPtr mesh = planmesh::InCad(*plane, *form.Volume()); mesh && mesh->HasPointsPolys())
            planes.push_back(std::make_shared<xMeshLabel>(item->GetName(), StackedGuideWorkflow::Plane.type,
                                                          document.GetFirstAvailableObjectId(), mesh.get()));
    }
    if (planes.empty()) {
        xError::ShowError(QObject::tr("There is no reference plane to import from the planner !"),
                          QObject::tr("Error"));
        return nullptr;
    }
    // A single plane is returned without a dialog and is not put into the document.
    if (planes.size() == 1) return PatientMesh(*planes.front());
    // The list shows what the document has. They leave it again.
    std::set<const xVisualObject*> offered;
    // The same planes are held twice: `offered` serves the dialog's filter, `guests` the removal
    // afterwards.
    std::vector<xVisualObject*> guests;
    for (const auto& plane : planes) {
        document.AddVisualObject(plane, false);
        offered.insert(plane.get());
        guests.push_back(plane.get());
    }
    // The filter compares addresses, so planes that the project already has don't show up among
    // those of the planner.
    const auto answer = TSelectObjectToEditWidget({QObject::tr("Import Osteotomy Plane From Planner"),
                                                   [&](const xVisualObject& one) { return offered.count(&one) > 0; }},
                                                  &form)
                            .showDialog();
    const auto* const chosen = dynamic_cast<const xMeshLabel*>(answer.object);
    // A cancelled dialog gives null here, but the guests must still be removed below. `planes`
    // shares ownership of them, so `chosen` stays valid until the function returns.
    const MeshPtr mesh = chosen ? PatientMesh(*chosen) : nullptr;
    document.DeleteVisualObjects(guests, false);
    return mesh;
}

MeshPtr ChoosePlane(const xVisualObject* except, TMainForm& form) {
    // The exception is told by its address, not by its name or number. With a null `except` every
    // plane of the project qualifies.
    const auto isOne = [except](const xVisualObject& object) {
        return object.GetType() == StackedGuideWorkflow::Plane.type && &object != except;
    };
    const QString title = QObject::tr("Snap To Object");
    // Asked beforehand, so that the user gets a message instead of an empty list.
    if (std::ranges::none_of(xDocument::GetInstance()->GetVisualObjects(),
                             [&](const auto& object) { return isOne(*object); })) {
        xError::ShowError(QObject::tr("The project has no other plane."), title);
        return nullptr;
    }
    const auto answer = TSelectObjectToEditWidget({title, isOne}, &form).showDialog();
    const auto* const chosen = dynamic_cast<const xMeshLabel*>(answer.object);
    return chosen ? PatientMesh(*chosen) : nullptr;
}

std::vector<vec3d> PlacesOn(xPolyData& plane) {
    constexpr double Around = 30;
    const vec3d middle(plane.GetCenter());
    const auto points = plane.Points();
    // The normal comes from the triangle nearest to the centre, which is enough for a flat body.
    // The mesh must have at least one triangle.
    const auto& [a, b, c] = plane.Triangles()[plane.polygon_tree()->closest(ml::vec3f(middle)).id];
    const ml::frame lies =
        ml::frame::upright(middle, normalized(vec3d(cross(points[b] - points[a], points[c] - points[a]))));
    // The places go round the middle in quarter turns. With the middle at the origin and the axes
    // along x and y they are (30,0,0), (0,30,0), (-30,0,0) and (0,-30,0).
    return {middle + lies.x * Around, middle + lies.y * Around, middle - lies.x * Around, middle - lies.y * Around};
}
