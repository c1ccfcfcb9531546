// What changes in the whole plan at once: the jaw that is planned, and the numbers of the teeth.
#include "VexelView/items/TItem3DCollection.h"
#include "foundation/settings/xIni.h"

void TItem3DCollection::CreateOpossiteObjectSetup() {
    TObject3D* const anatomy = FindItem("Anatomy");
    TObject3D* const antagonist = FindItem("Antagonist");
    const auto become = [](TObject3D* scan, const char* name, const char* colour, const QColor& usual) {
        if (!scan) return;
        scan->SetName(name);
        scan->SetOriginalColor(ReadColorSetting("Implant", colour, usual));
        scan->SetVisible(true);
    };
    become(anatomy, "Antagonist", "Prosthesis_Color", Qt::white);
    become(antagonist, "Anatomy", "Model_Color", QColor(255, 170, 127));
    for (int i = GetItemCount() - 1; i >= 0; --i) {
        TObject3D* const item = GetItem(i);
        const QString name = item->GetName();
        const bool scanned = name == "Upper jaw" || name == "Lower jaw" || name.contains("Upper jaw_Markers") ||
                             name.contains("Lower jaw_Markers");
        if (item != anatomy && item != antagonist && !scanned) DeleteItemIndex(i, true);
    }
    Host().OnChangeItemCount();
}

/// 0 for a number that no tooth has.
static int OtherNumber(int number, bool toUS) {
    for (int quadrant = 1; quadrant <= 4; ++quadrant) {
        for (int tooth = 1; tooth <= 8; ++tooth) {
            constexpr int middle[] = {0, 9, 8, 25, 24};  // the American numbers next to the middle lie beside these
            const int fdi = quadrant * 10 + tooth, us = middle[quadrant] + (quadrant % 2 ? -tooth : tooth);
            if (number == (toUS ? fdi : us)) return toUS ? us : fdi;
        }
    }
    return 0;
}

void TItem3DCollection::ConvertToothNames(bool toUS) {
    const auto converted = [toUS](const QString& name) {
        const int number = OtherNumber(name.toInt(), toUS);
        return number ? QString::number(number) : name;
    };
    for (TObject3D* const item : AllItems()) {
        if (item->IsDeleted() || (item->GetType() != _IMPLANT_OBJECT && item->GetType() != _TOOTH_OBJECT)) continue;
        item->SetName(converted(item->GetName()));
        if (auto* const implant = dynamic_cast<TImplant*>(item))
            implant->SetToothPosition(converted(implant->GetToothPosition()));
    }
}
