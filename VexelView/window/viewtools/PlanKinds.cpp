/*
 * Holds the table that tells the 3-D toolbar how to find, test, show and fade each kind of object
 * in the plan. Find picks the items, and the other functions may be given only items that the same
 * entry's Find returned, since they cast without checking. The entries differ in what they act on:
 * whole items, or just the abutment or sleeve of an implant or pin.
 */
#include "VexelView/window/viewtools/PlanKinds.h"

#include "VexelView/items/TImplant.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "plan/Kinds.h"

static TPin& Pin(TObject3D& item) {
    return static_cast<TPin&>(item);
}
static TImplant& Implant(TObject3D& item) {
    return static_cast<TImplant&>(item);
}

template <class Match>
static QList<TObject3D*> FindAll(const TObject3DCollection& plan, const Match& match) {
    QList<TObject3D*> found;
    for (TObject3D* const item : plan.AllItems()) {
        // The collection can still hold items marked as deleted; they must not count.
        if (!item->IsDeleted() && match(item)) found << item;
    }
    return found;
}

/// An implant or a pin.
static bool IsFixture(const TObject3D* item) {
    return dynamic_cast<const TPin*>(item) != nullptr;
}

/// The teeth, and what they stand in: a waxup, or a denture that was scanned twice.
static QList<TObject3D*> FindProsthesis(const TObject3DCollection& plan) {
    // Looked up once for the whole search: a waxup anywhere in the plan keeps dentures out of the
    // result.
    const bool waxup = plan.FindItem("Waxup-Prosthesis");
    return FindAll(plan, [&](const TObject3D* item) {
        const QString name = item->GetName();
        const bool stands = name == "Waxup-Prosthesis" || (!waxup && plan::Has(name, plan::Denture));
        // Teeth always belong, but they too must be surfaces. With a waxup, a denture and two
        // teeth, the result is the waxup and the teeth; without the waxup, the denture and the
        // teeth.
        return dynamic_cast<const TSurface*>(item) && (stands || item->GetType() == _TOOTH_OBJECT);
    });
}

const std::vector<PlanKind>& PlanKind::All() {
    const auto isVisible = [](const TObject3D& item) { return item.IsVisible(); };
    const auto setVisible = [](TObject3D& item, bool on) { item.SetVisible(on); };
    const auto fade = [](TObject3D& item, int percent) { static_cast<TItem3D&>(item).SetTransparency(percent); };
    // Built on the first call and kept for good. The toolbar holds on to references to these
    // entries, so the vector must not change afterwards.
    static const std::vector<PlanKind> kinds{
        {"btnImplants", "ik_implant", QT_TRANSLATE_NOOP("QObject", "Show/Hide Implants"),
         [](const TObject3DCollection& plan) { return FindAll(plan, IsFixture); }, isVisible, setVisible, fade},
        {"btnAbutments", "ik_abutment", QT_TRANSLATE_NOOP("QObject", "Show/Hide Abutments"),
         [](const TObject3DCollection& plan) {
             return FindAll(plan, [](const TObject3D* item) {
                 const auto* const implant = dynamic_cast<const TImplant*>(item);
                 // Items without an abutment part are left out here, which is what lets the fade
                 // below use the part without a null test.
                 return implant && implant->GetPartPolyObject(_ABUTMENT_OBJECT);
             });
         },
         [](const TObject3D& item) { return static_cast<const TImplant&>(item).GetPartVisibility(_ABUTMENT_OBJECT); },
         [](TObject3D& item, bool on) { Implant(item).SetPartVisibility(on, _ABUTMENT_OBJECT); },
         [](TObject3D& item, int percent) {
             Implant(item).GetPartPolyObject(_ABUTMENT_OBJECT)->SetTransparency(percent);
         }},
        {"btnSleeves", "ik_sleeve", QT_TRANSLATE_NOOP("QObject", "Show/Hide Sleeves"),
         [](const TObject3DCollection& plan) {
             return FindAll(plan, [](const TObject3D* item) {
                 // The fixture test must come first, as it makes the cast to a pin valid.
                 return IsFixture(item) && static_cast<const TPin*>(item)->SleeveInfo().HasSizes();
             });
         },
         [](const TObject3D& item) { return static_cast<const TPin&>(item).GetSleeveVisibility(); },
         [](TObject3D& item, bool on) { Pin(item).SetSleeveVisibility(on); },
         [](TObject3D& item, int percent) {
             // Having sizes doesn't mean that there is a sleeve object to fade, hence the test.
             if (TPolyObjectVTK* const sleeve = Pin(item).GetSleevePolyObject()) sleeve->SetTransparency(percent);
         }},
        {"btnAnatomy", "IKD_32_04", QT_TRANSLATE_NOOP("QObject", "Show/Hide Anatomy"),
         [](const TObject3DCollection& plan) {
             return FindAll(plan, [](const TObject3D* item) {
                 return item->GetName() == "Anatomy" && dynamic_cast<const TSurface*>(item);
             });
         },
         isVisible, setVisible, fade},
        {"btnProsthesis", "IKD_32_05", QT_TRANSLATE_NOOP("QObject", "Show/Hide Prosthesis"), FindProsthesis, isVisible,
         setVisible, fade},
    };
    return kinds;
}
