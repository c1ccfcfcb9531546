/*
 * Changes the visibility of the live plan items for as long as the object exists. The constructor
 * notes each item's state before switching it, and the destructor plays the notes back. Both then
 * repeat the silent collision check, so that it matches what is shown. The items are held by plain
 * pointers and must outlive this object.
 */
#include "VexelView/report/ShownPlan.h"

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/window/TMainForm.h"

void ShownPlan::Show(TPin& item, bool visible) {
    item.SetVisible(visible);
    // The safety zone is switched off even when the item is shown.
    if (item.GetCollisionObject()) item.GetCollisionObject()->SetVisibility(false);
}

// The cast to a reference throws std::bad_cast if the collection is of another type.
ShownPlan::ShownPlan(const TMainForm& form) : m_items(dynamic_cast<TItem3DCollection&>(*form.Item3DCollection)) {
    for (TObject3D* const object : m_items.AllItems()) {
        auto* const item = dynamic_cast<TPin*>(object);
        if (!item || item->IsDeleted()) continue;
        const TPolyObjectVTK* const zone = item->GetCollisionObject();
        m_before.push_back({item, item->IsVisible(), item->GetSleeveVisibility(), zone && zone->GetVisibility(),
                            item->GetGuidePolyObject() != nullptr, item->GetModelToolPolyObject() != nullptr});
        if (item->GetGuidePolyObject()) item->ShowGuide(false);
        if (item->GetModelToolPolyObject()) item->ShowModelTool(false);
        if (!item->getSleeveName().isEmpty()) item->SetSleeveVisibility(true);
        Show(*item, true);
    }
    m_items.CheckForImplantCollisions(nullptr, false, TItem3DCollection::Check::Silent);
}

ShownPlan::~ShownPlan() {
    for (const Before& before : m_before) {
        before.Item->SetSleeveVisibility(before.Sleeve);
        // Guides and tools that were absent at the start were not touched, so only those that
        // existed are brought back.
        if (before.Guide) before.Item->ShowGuide(true);
        if (before.Model) before.Item->ShowModelTool(true);
        before.Item->SetVisible(before.Visible);
        if (before.Item->GetCollisionObject()) before.Item->GetCollisionObject()->SetVisibility(before.Zone);
    }
    m_items.CheckForImplantCollisions(nullptr, false, TItem3DCollection::Check::Silent);
}
