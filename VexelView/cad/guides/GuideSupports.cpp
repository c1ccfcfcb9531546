#include "VexelView/cad/guides/GuideSupports.h"

#include <QStringList>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"

namespace {

PlannedSleeve Describe(const TPin& pin, const TRawData& volume) {
    PlannedSleeve planned;
    planned.IsPin = pin.GetType() == _PIN_OBJECT;
    if (const auto* const implant = dynamic_cast<const TImplant*>(&pin))
        planned.ConnectionSides = implant->GetImplantInfo().connectionSides;
    planned.Body = planmesh::InPatient(pin, volume);
    if (pin.GetSleevePolyObject()) planned.Sleeve = planmesh::InPatient(*pin.GetSleevePolyObject(), volume);
    using enum solids::GuidePart;
    // A library's own mesh is all that the sleeve needs.
    const bool whole = pin.SleeveInfo().negativeMesh != nullptr;
    for (const auto part : whole ? std::vector{Extrusion} : std::vector{Collar, Body})
        if (const auto bore = pin.MakeGuide(part)) planned.Bores.push_back(planmesh::InPatient(*bore, volume));

    if (const auto support = pin.MakeGuide(Support)) {
        const ml::vec3d top(volume.Convert3D_mm(support->Top()).data());
        const ml::vec3d bottom(volume.Convert3D_mm(support->Bottom()).data());
        const ml::box3f& box = support->Mesh().Bounds();
        planned.Support.Sleeve = {top, normalized(bottom - top), ml::vec3d(pin.Pose().Up.v),
                                  double(box.max.x - box.min.x), length(bottom - top)};
    }
    planned.Support.Name = pin.GetDisplayText().toStdString();
    for (const auto& bore : planned.Bores) planned.Support.Bores.push_back(bore.get());
    return planned;
}

/// Whether a library's sleeve is wider than the sizes by which its seat is cut.
bool IsWiderThanItsSeat(const TSleeveInfo& sleeve) {
    if (!sleeve.mesh || sleeve.negativeMesh) return false;
    constexpr float Slack = 0.05f;
    const ml::vec3f size = sleeve.mesh->Bounds().max - sleeve.mesh->Bounds().min;
    const float seat = std::max(sleeve.dExternal, sleeve.lLip > 0 ? std::abs(sleeve.dHexagon) : 0);
    return std::max(size.x, size.y) > seat + Slack;
}

}  // namespace

Result<std::vector<PlannedSleeve>> GuideSupports(TMainForm& form) {
    std::vector<PlannedSleeve> found;
    QStringList without, wider;
    for (TObject3D* const item : form.Item3DCollection->AllItems()) {
        auto* const pin = dynamic_cast<TPin*>(item);
        if (!pin || pin->IsDeleted() || !pin->IsVisible() || !pin->GetPolyObjectVTK() ||
            pin->GetSubType() == _STL_OBJECT)
            continue;
        if (!pin->HasSleeve())
            without << pin->GetDisplayText();
        else if (IsWiderThanItsSeat(pin->SleeveInfo()))
            wider << pin->GetDisplayText();
        else
            found.push_back(Describe(*pin, *form.Volume()));
    }
    if (!without.isEmpty())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("Sleeve Parameters are not set! A guide needs them for: %1. Choose a sleeve for each, "
                                "or hide them.")
                        .arg(without.join(", "))
                        .toStdString());
    if (!wider.isEmpty())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("The sleeves of these are wider than the library says, and would stand too high in a "
                                "guide: %1. Choose others, or hide them.")
                        .arg(wider.join(", "))
                        .toStdString());
    return found;
}

std::vector<GuideSupport> SupportsOf(const std::vector<PlannedSleeve>& sleeves) {
    std::vector<GuideSupport> supports;
    for (const PlannedSleeve& planned : sleeves) supports.push_back(planned.Support);
    return supports;
}
