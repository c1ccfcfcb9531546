/*
 * Carries the plan into a jaw chart and the chart's clicks back into the plan. FollowCurve picks
 * the jaw and ShowItems refills the places from nothing, while Select and DeleteAfterAsking change
 * the plan and don't touch a chart themselves.
 */
#include "VexelView/pages/ChartPage.h"

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/WhatIsChecked.h"
#include "VexelView/pages/JawChart.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/xError.h"

namespace chartpage {

void FollowCurve(JawChart& chart, const TMainForm& form) {
    const TObject3D* const curve = form.Item3DCollection->GetObject3DSubtype(_CPR_CURVE_OBJECT, _CPR_DENTAL_OBJECT);
    const auto* const arch = qobject_cast<const TCPRCurve*>(curve);
    // A single point doesn't make a curve yet, so it counts as none.
    const bool drawn = arch && arch->GetPointCount() > 1;
    const JawboneType jaw = !drawn                               ? JawboneType::NoCurve
                            : arch->GetMaxilla_0_Mandibla() == 1 ? JawboneType::Maxilla
                                                                 : JawboneType::Mandible;
    if (jaw != chart.Jaw()) chart.setJawboneType(jaw);
}

// Works in two passes whose order matters: the items of the type come first, then, for implants,
// markers fill the places that are still free. A marker thus never covers an implant of the same
// name.
void ShowItems(JawChart& chart, const TMainForm& form, int type) {
    chart.reset();
    for (TObject3D* const object : form.Item3DCollection->AllItems()) {
        auto* const item = dynamic_cast<TItem3D*>(object);
        if (!item || item->IsDeleted() || item->GetType() != type) continue;
        // What collides, and what wants a second look.
        const QString findings = item->GetCollisionStatus();
        // The sleeve flag is set on both sides, which takes it out of the comparison: an item
        // whose only flag is a changed sleeve doesn't collide, but any other flag makes the sides
        // differ. Findings without a collision then give the milder status.
        const bool collides = (item->GetCollisionType() | _SLEEVE_CHANGED) != (_NO_COLLISION | _SLEEVE_CHANGED);
        ItemStatus status = collides              ? ItemStatus::Collision
                            : !findings.isEmpty() ? ItemStatus::SleeveChanged
                                                  : ItemStatus::Used;
        if (item->IsSelected()) {
            status = HoverLook(status);
            const auto* const pin = dynamic_cast<const TPin*>(item);
            // An item that isn't a pin has no nerve check to miss, so it counts as checked.
            chart.setCollisionString(findings, WhatIsChecked(!pin || pin->IsNerveChecked()));
            chart.setCollisionStringVisible(true);
        }
        chart.setObjectInfo(item->GetName(), status, item);
    }
    for (TObject3D* const object : form.Item3DCollection->AllItems()) {
        const bool waits = type == _IMPLANT_OBJECT && object->GetType() == _TOOTH_MARKER_OBJECT && !object->IsDeleted();
        if (waits && chart.getObjectStatus(object->GetName()) == ItemStatus::Free)
            chart.setObjectInfo(object->GetName(), ItemStatus::FreeMarked, object);
    }
    chart.updateItems();
}

// Deselecting first leaves one selected item at most. A hidden item is made visible before it is
// selected. The form is told and redrawn for null too, so that it learns of the empty selection.
void Select(TMainForm& form, TObject3D* item) {
    form.Item3DCollection->DeSelectAll(true);
    if (item) {
        if (!item->IsVisible()) form.SetItemVisibility(item, true);
        form.Item3DCollection->SelectItem(item);
        if (TCoordinateSystem* const cross = form.Control3DCollection->GetActiveWheelControl(nullptr))
            cross->SetCenter(*item, nullptr);
    }
    form.OnItemSelect(item, true);
    form.Draw();
}

void DeleteAfterAsking(TMainForm& form, TObject3D& item) {
    if (!item.IsEnabled()) {
        xError::ShowError(QObject::tr("Locked objects can not be deleted!"), {}, false, &form);
        return;
    }
    const QString question = QObject::tr("Do you want to delete %1?").arg(item.GetDisplayText());
    // Only an answer of 0 goes on to delete.
    if (xError::ShowError(question, QObject::tr("Delete"), true, &form, true) != 0) return;
    // Made before the deletion and alive until the function returns, so the deletion falls within
    // the step.
    const PlanStep step(item, QObject::tr("Delete Object"));
    form.Item3DCollection->DeleteItem(&item);
}

}  // namespace chartpage
