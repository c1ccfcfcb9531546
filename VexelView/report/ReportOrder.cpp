// Which items the report lists, in which order, and under which numbers.
#include <algorithm>

#include "VexelView/items/TImplant.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/settings/xIni.h"

std::vector<TImplant*> ImplantsOf(const TMainForm& form) {
    std::vector<TImplant*> implants;
    for (TObject3D* const item : form.Item3DCollection->AllItems()) {
        auto* const implant = dynamic_cast<TImplant*>(item);
        if (implant && !implant->IsDeleted() && implant->ImplantType() == TImplantType::Implant &&
            implant->GetPolyObjectVTK())
            implants.push_back(implant);
    }
    std::stable_sort(implants.begin(), implants.end(), [](const TImplant* a, const TImplant* b) {
        return PositionOf(*a).toInt() < PositionOf(*b).toInt();
    });
    return implants;
}

std::vector<TPin*> PinsOf(const TMainForm& form) {
    std::vector<TPin*> pins;
    for (TObject3D* const item : form.Item3DCollection->AllItems()) {
        auto* const pin = dynamic_cast<TPin*>(item);
        if (pin && !pin->IsDeleted() && !dynamic_cast<TImplant*>(item) && pin->GetPolyObjectVTK()) pins.push_back(pin);
    }
    std::stable_sort(pins.begin(), pins.end(),
                     [](const TPin* a, const TPin* b) { return a->GetName() < b->GetName(); });
    return pins;
}

QString PositionOf(const TImplant& implant) {
    return implant.GetToothPosition().isEmpty() ? implant.GetName() : implant.GetToothPosition();
}

QString OtherNumber(const QString& position) {
    const int forced = ReadIntegerSetting("Custom", "E_FORCE_TOOTH_MAP", -1);
    const bool american = (forced >= 0 ? forced : ReadIntegerSetting("MainSettings", "UseUSToothMap", 0)) != 0;
    const int number = position.toInt();
    for (int quadrant = 1; quadrant <= 4; ++quadrant) {
        for (int tooth = 1; tooth <= 8; ++tooth) {
            const int fdi = quadrant * 10 + tooth;
            const int us = quadrant == 1   ? 9 - tooth
                           : quadrant == 2 ? 8 + tooth
                           : quadrant == 3 ? 25 - tooth
                                           : 24 + tooth;
            if (!american && number == fdi) return QStringLiteral("US %1").arg(us);
            if (american && number == us) return QStringLiteral("FDI %1").arg(fdi);
        }
    }
    return {};
}
