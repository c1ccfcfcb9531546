// Which items the report lists, in which order, and under which numbers.
#include <algorithm>

#include "VexelView/items/JawOfImplant.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/window/TMainForm.h"

std::vector<TImplant*> ImplantsOf(const TMainForm& form) {
    std::vector<TImplant*> implants;
    for (TObject3D* const item : form.Item3DCollection->AllItems()) {
        auto* const implant = dynamic_cast<TImplant*>(item);
        // Items without a VTK body are left out, so a caller may use the body of a listed implant
        // without a null check.
        if (implant && !implant->IsDeleted() && implant->GetPolyObjectVTK()) implants.push_back(implant);
    }
    // Positions compare as numbers, so 9 comes before 12. Text that is no number counts as 0, and
    // the stable sort keeps equal items in the collection's order.
    std::stable_sort(implants.begin(), implants.end(), [](const TImplant* a, const TImplant* b) {
        return PositionOf(*a).toInt() < PositionOf(*b).toInt();
    });
    return implants;
}

std::vector<TPin*> PinsOf(const TMainForm& form) {
    std::vector<TPin*> pins;
    for (TObject3D* const item : form.Item3DCollection->AllItems()) {
        auto* const pin = dynamic_cast<TPin*>(item);
        // An implant also passes the cast to TPin, so it has to be ruled out by its own type, or
        // it would be listed as a pin too.
        if (pin && !pin->IsDeleted() && !dynamic_cast<TImplant*>(item) && pin->GetPolyObjectVTK()) pins.push_back(pin);
    }
    std::stable_sort(pins.begin(), pins.end(),
                     [](const TPin* a, const TPin* b) { return a->GetName() < b->GetName(); });
    return pins;
}

// A jaw above 0 asks for the upper one, 0 or less for the other. The input's order is kept.
std::vector<TImplant*> InJaw(const std::vector<TImplant*>& implants, int jaw) {
    std::vector<TImplant*> found;
    std::copy_if(implants.begin(), implants.end(), std::back_inserter(found),
                 [jaw](const TImplant* implant) { return StandsInUpperJaw(*implant) == (jaw > 0); });
    return found;
}

QString PositionOf(const TImplant& implant) {
    return implant.GetToothPosition().isEmpty() ? implant.GetName() : implant.GetToothPosition();
}
