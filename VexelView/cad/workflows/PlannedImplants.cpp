/*
 * Walks the plan's 3D items, keeps the implants that have a body and a tooth number, and turns
 * each into a library entry plus the pose that puts it back in place. The meshes are stored in the
 * implant's own coordinates, so entry and pose belong together.
 */
#include "VexelView/cad/workflows/PlannedImplants.h"

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"

ToothImplants TakePlannedImplants(const TMainForm& form) {
    ToothImplants implants;
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        const auto* const planned = dynamic_cast<const TImplant*>(item);
        if (!planned || planned->IsDeleted() || !planned->GetPolyObjectVTK()) continue;
        const int tooth = TTeethUtil::ToFdi(planned->GetName());
        // A name without an FDI tooth number gives 0, and there is no key to file such an implant
        // under.
        if (!tooth) continue;
        const ml::vec3d top = planmesh::InCad(planned->GetRotateOrigin(TurnAbout::Top), *form.Volume());
        const ml::frame frame = ml::frame::upright(top, ml::normalized(planmesh::InCad(planned->GetProstheticAxis())));
        const teeth::ToothPose pose{frame.x, frame.y, frame.z, top};
        const auto implant = std::make_shared<xImplantLibraryEntry>();
        implant->displayInformations = QStringList{QString::fromStdString(planned->GetImplantInfo().manufacturerName),
                                                   QString::fromStdString(planned->GetImplantInfo().name)};
        const auto put = [&](ImplantPart part, xPolyDataPtr body) {
            if (!body) return;
            // The inverse pose takes the points from CAD space into the implant's own. The same
            // pose goes into found.transform, so applying it restores the planned place.
            xMeshLibrary::TransformPoints(body->GetPoints(), pose.Inverse().Matrix().data(), false);
            body->PointsModified();
            implant->SetMesh(part, std::move(body));
        };
        put(ImplantPart::Implant, planmesh::InCad(*planned, *form.Volume()));
        if (const TPolyObjectVTK* const abutment = planned->GetPartPolyObject(_ABUTMENT_OBJECT);
            abutment && planned->GetPartVisibility(_ABUTMENT_OBJECT))
            put(ImplantPart::Abutment, planmesh::InCad(*abutment, *form.Volume()));
        // A second implant named for the same tooth overwrites the first one's entry and pose.
        xMarkerRegistration& found = implants[tooth];
        found.implant = implant;
        found.transform = pose;
    }
    return implants;
}
