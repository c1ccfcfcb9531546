// What changes in the whole plan at once: the jaw that is planned, and the numbers of the teeth.
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "foundation/settings/xIni.h"
#include "plan/Kinds.h"

// Both scans are found before either is renamed; a search after the first renaming could return
// the wrong one. Either may be missing.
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
    // Runs from the end, so that deleting an item doesn't shift the indexes still to be visited.
    // The two scans, dentures and jaw markers stay.
    for (int i = GetItemCount() - 1; i >= 0; --i) {
        TObject3D* const item = GetItem(i);
        const QString name = item->GetName();
        const bool scanned =
            plan::Has(name, plan::Denture) || name.contains("Upper jaw_Markers") || name.contains("Lower jaw_Markers");
        if (item != anatomy && item != antagonist && !scanned) DeleteItemIndex(i, true);
    }
    Host().OnChangeItemCount();
}

void TItem3DCollection::ConvertToothNames(bool toUS) {
    for (TObject3D* const item : AllItems()) {
        const TObjectType type = item->GetType();
        const bool named = type == _IMPLANT_OBJECT || type == _TOOTH_OBJECT || type == _TOOTH_MARKER_OBJECT;
        if (item->IsDeleted() || !named) continue;
        item->SetName(TTeethUtil::Converted(item->GetName(), toUS));
        // An implant keeps its tooth in the position as well as in the name. Both are converted in
        // the same direction, or they would contradict each other.
        if (auto* const implant = dynamic_cast<TImplant*>(item))
            implant->SetToothPosition(TTeethUtil::Converted(implant->GetToothPosition(), toUS));
    }
}
