/*
 * Copies teeth and implants of the plan into the CAD document as objects. Both imports go through
 * the items of the form, pass over deleted ones and get meshes from planmesh::InCad with the
 * form's volume. Take makes an object of a mesh and sets its jaw, and the finished list goes to
 * ScanImport::Add in one call. Teeth are merged into one object for each jaw, while an implant and
 * its parts stay separate. If nothing is found, a message appears and the document isn't changed.
 */
#include "VexelView/cad/workflows/PlanImport.h"

#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/xError.h"

static std::shared_ptr<xMeshLabel> Take(xPolyDataPtr mesh, const QString& name, int type, bool upper) {
    auto object = ScanImport::Object({{std::move(mesh), {}, {}}, name, {}, {}}, TCADObjectType{type}, {});
    SetJaw(*object, upper);
    return object;
}

// Deleted items are still in the collection, so they have to be sorted out here.
static bool IsTooth(const TObject3D& item) {
    return !item.IsDeleted() && item.GetType() == _TOOTH_OBJECT;
}

bool PlanImport::HasTeeth(const TMainForm& form) {
    return std::ranges::any_of(form.Item3DCollection->AllItems(), [](const auto* item) { return IsTooth(*item); });
}

/// One for each jaw, since the teeth of the other one mustn't become part of a crown.
void PlanImport::TeethAsWaxup(TMainForm& form, xDocument& document) {
    struct Arch {
        std::vector<int> teeth;
        std::vector<xPolyDataPtr> bodies;
    };
    std::map<bool, Arch> jaws;  // the mandible first
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        // The cast gives null for items of other classes, which is tested before IsTooth gets a
        // reference.
        const auto* const tooth = dynamic_cast<const TItem3D*>(item);
        if (!tooth || !IsTooth(*tooth)) continue;
        const int number = TTeethUtil::ToFdi(tooth->GetName());
        // A tooth without a mesh is left out, also from the name. The jaw's entry is made only
        // once there is a mesh, so `teeth` below has at least one number.
        if (xPolyDataPtr mesh = planmesh::InCad(*tooth, *form.Volume())) {
            Arch& arch = jaws[teeth::IsUpper(number)];
            arch.teeth.push_back(number);
            arch.bodies.push_back(std::move(mesh));
        }
    }
    if (jaws.empty())
        return (void)xError::ShowError(QObject::tr("The plan has no teeth."), QObject::tr("Reference Teeth"));
    std::vector<std::shared_ptr<xVisualObject>> waxups;
    for (const auto& [upper, arch] : jaws) {
        xPolyDataPtr waxup = MakePolyData();
        xMeshLibrary::MergePolys(arch.bodies, waxup, true, false);
        // The name takes the first and last tooth in the order of the collection, not by number.
        // Teeth found as 11, 12, 13 are named with the texts of 11 and 13, a single tooth with its
        // own alone.
        QString name = ToothText(arch.teeth.front());
        if (arch.teeth.size() > 1) name += " - " + ToothText(arch.teeth.back());
        constexpr int type = 75;
        waxups.push_back(Take(std::move(waxup), name + " - Waxup", type, upper));
    }
    ScanImport::Add(document, waxups, QObject::tr("Import Teeth As Waxup"));
}

void PlanImport::Implants(TMainForm& form, xDocument& document) {
    constexpr int type = 51;
    // One object of this type is enough to refuse the whole import, before anything is collected.
    if (std::ranges::any_of(document.GetVisualObjects(),
                            [](const auto& object) { return object->GetType() == TCADObjectType{type}; }))
        return (void)xError::ShowError(QObject::tr("Implants have already been imported!"), QObject::tr("Error"));
    std::vector<std::shared_ptr<xVisualObject>> objects;
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        const auto* const implant = dynamic_cast<const TImplant*>(item);
        if (!implant || implant->IsDeleted()) continue;
        const int tooth = TTeethUtil::ToFdi(implant->GetName());
        // The number 0 means that the name gave no tooth; the orientation of the form then decides
        // on the jaw.
        const bool upper = tooth ? teeth::IsUpper(tooth) : form.IsMaxillaOrientation();
        // Passes over a null mesh, so the calls below needn't test for one.
        const auto add = [&](xPolyDataPtr mesh, int kind) {
            if (mesh) objects.push_back(Take(std::move(mesh), implant->GetDisplayText(), kind, upper));
        };
        add(planmesh::InCad(*implant, *form.Volume()), type);
        // An implant brings at most one scan abutment: the secondary one, as type 78, if it has
        // it, else the primary one, as type 79. Parts that it lacks are skipped in the loop.
        const bool second = implant->GetPartPolyObject(_SECONDARY_SCAN_ABUTMENT_OBJECT);
        for (const auto& [part, kind] :
             {std::pair(_ABUTMENT_OBJECT, 52),
              {_SECONDARY_ABUTMENT_OBJECT, 64},
              {second ? _SECONDARY_SCAN_ABUTMENT_OBJECT : _PRIMARY_SCAN_ABUTMENT_OBJECT, second ? 78 : 79}})
            if (const TPolyObjectVTK* const body = implant->GetPartPolyObject(part))
                add(planmesh::InCad(*body, *form.Volume()), kind);
    }
    // Also reached when there are implants but none of them gave a mesh.
    if (objects.empty())
        return (void)xError::ShowError(QObject::tr("The plan has no implants."), QObject::tr("Planned Implants"));
    ScanImport::Add(document, objects, QObject::tr("Import Implants"));
}
