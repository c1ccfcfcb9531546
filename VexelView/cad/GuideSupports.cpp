/*
 * Collects what a guide needs to know of each visible implant or pin: its body, sleeve and bores
 * as meshes in patient coordinates, and the axis and size of its support. GuideSupports picks the
 * items and Describe fills one record for each, switching the guide bodies of the pin on and off
 * as it goes. If any of them lacks a sleeve, the whole call fails with a message that names them
 * all.
 */
#include "VexelView/cad/GuideSupports.h"

#include <QStringList>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"

namespace {

/// Bodies that a pin shows only while a guide is designed.
xPolyDataPtr GuidePart(TPin& pin, solids::GuidePart part, const TRawData& volume) {
    // The body has to be fetched between the two ShowGuide calls. Each part is shown, taken and
    // hidden again before the next.
    pin.ShowGuide(true, part);
    xPolyDataPtr mesh = pin.GetGuidePolyObject() ? planmesh::InPatient(*pin.GetGuidePolyObject(), volume) : nullptr;
    pin.ShowGuide(false);
    return mesh;
}

PlannedSleeve Describe(TPin& pin, const TRawData& volume) {
    PlannedSleeve planned;
    planned.IsPin = pin.GetType() == _PIN_OBJECT;
    planned.Body = planmesh::InPatient(pin, volume);
    if (pin.GetSleevePolyObject()) planned.Sleeve = planmesh::InPatient(*pin.GetSleevePolyObject(), volume);
    for (const auto part : {solids::GuidePart::Collar, solids::GuidePart::Body})
        if (auto bore = GuidePart(pin, part, volume)) planned.Bores.push_back(std::move(bore));

    pin.ShowGuide(true, solids::GuidePart::Support);
    if (const TPolyObjectVTK* const support = pin.GetGuidePolyObject()) {
        const ml::vec3d top(volume.Convert3D_mm(support->Top()).data());
        const ml::vec3d bottom(volume.Convert3D_mm(support->Bottom()).data());
        const ml::box3f& box = support->Mesh().Bounds();
        // The support's axis is the unit vector from top to bottom: a top at z 10 and a bottom at
        // z 4 give (0, 0, -1) and length 6. Its width is the x extent of the mesh bounds.
        const VolumeVector& up = pin.Pose().Up;
        planned.Support.Sleeve = {top, normalized(bottom - top), ml::vec3d(up.v), box.max.x - box.min.x,
                                  length(bottom - top)};
    }
    pin.ShowGuide(false);
    planned.Support.Name = pin.GetDisplayText().toStdString();
    // These pointers are borrowed from Bores of the same record, so a copied support must not
    // outlive its PlannedSleeve.
    for (const auto& bore : planned.Bores) planned.Support.Bores.push_back(bore.get());
    return planned;
}

}  // namespace

Result<std::vector<PlannedSleeve>> GuideSupports(TMainForm& form) {
    std::vector<PlannedSleeve> found;
    QStringList without;
    for (TObject3D* const item : form.Item3DCollection->AllItems()) {
        auto* const pin = dynamic_cast<TPin*>(item);
        if (!pin || pin->IsDeleted() || !pin->IsVisible() || !pin->GetPolyObjectVTK() ||
            pin->GetSubType() == _STL_OBJECT)
            continue;
        // Either size at zero or below counts as no sleeve. The loop goes on, so that one message
        // can list all such items.
        if (pin->SleeveInfo().dExternal <= 0 || pin->SleeveInfo().lSleeve <= 0)
            without << pin->GetDisplayText();
        else
            found.push_back(Describe(*pin, *form.Volume()));
    }
    if (!without.isEmpty())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("These have no sleeve, which a guide needs: %1. Choose one for each, or hide them.")
                        .arg(without.join(", "))
                        .toStdString());
    return found;
}
