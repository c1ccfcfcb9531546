/*
 * Copies the bodies of implants, pins and nerves from the plan into the CAD document as auxiliary
 * labels. PartsOf lists the bodies of one item with the type number each gets, and AddPlanContext
 * turns those that exist into meshes in CAD coordinates. Later changes in the plan aren't
 * followed, as nothing here links a label back to its item.
 */
#include "VexelView/cad/PlanContext.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"

namespace {

struct Part {
    const TPolyObjectVTK* Body;
    int Type;  ///< that the CAD module knows it by
};

std::vector<Part> PartsOf(const TObject3D& item) {
    std::vector<Part> parts;
    // A nerve is a single body and no pin, so it is done here. Items of other kinds give an empty
    // list.
    if (const auto* const nerve = dynamic_cast<const TNerve*>(&item)) return {{nerve->GetPolyObject(), 98}};
    const auto* const pin = dynamic_cast<const TPin*>(&item);
    if (!pin) return {};
    parts.push_back({pin->GetPolyObjectVTK(), item.GetType() == _PIN_OBJECT ? 33 : 22});
    // Sleeve and implant parts may be null. They are listed all the same, and the caller skips
    // them.
    parts.push_back({pin->GetSleevePolyObject(), 35});
    // Only implants have these further parts. A plain pin ends with its body and sleeve.
    if (const auto* const implant = dynamic_cast<const TImplant*>(pin))
        for (const auto& [part, type] : {std::pair(_ABUTMENT_OBJECT, 52),
                                         {_SECONDARY_SCAN_ABUTMENT_OBJECT, 78},
                                         {_PRIMARY_SCAN_ABUTMENT_OBJECT, 79},
                                         {_SECONDARY_ABUTMENT_OBJECT, 64},
                                         {_IMPLANT_ANALOG_OBJECT, 41}})
            parts.push_back({implant->GetPartPolyObject(part), type});
    return parts;
}

}  // namespace

void AddPlanContext(const TMainForm& form, xDocument& document) {
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        if (item->IsDeleted()) continue;
        for (const Part& part : PartsOf(*item)) {
            if (!part.Body) continue;
            const xPolyDataPtr mesh = planmesh::InCad(*part.Body, *form.Volume());
            auto label = std::make_shared<xMeshLabel>(item->GetDisplayText(), TCADObjectType(part.Type),
                                                      document.GetFirstAvailableObjectId(), mesh.get(), true);
            label->SetColor(xColor(part.Body->GetColor()), false);
            label->SetAuxiliary(true);
            label->SetPickable(false, false);
            label->SetVisibility(false, false);
            // Added at once, so the document holds this label before the next one asks for a free
            // number.
            document.AddVisualObject(label, false);
        }
    }
}
