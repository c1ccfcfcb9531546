// The context menu of implants.
#include <QApplication>

#include "VexelView/items/ImplantAngleDialog.h"
#include "VexelView/items/ImplantAngles.h"
#include "VexelView/items/LookMenu.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/ToothNames.h"
#include "VexelView/scene/PlanStep.h"

// A command is one string: a verb and, for some, a space and the name that it applies to.
// popupTriggered takes it apart again. In CD mode the list ends with what TPin offers.
QList<ContextCommand> TImplant::SetupPopup(IxPlannerView* view) const {
    QList<ContextCommand> commands = TPin::SetupPopup(view);
    if (Host().IsCDMode()) return commands;
    commands << lookmenu::Commands();
    const auto add = [&](const char* command, const QString& text, const QString& menu = {}) {
        commands << ContextCommand{command, text, true, {}, menu};
    };
    QStringList teeth =
        Host().IsMaxillaOrientation() ? TTeethUtil::getMaxillaTeethNames() : TTeethUtil::getMandibleTeethNames();
    if (IsEnabled()) add("setangle", tr("Set Implant Angle"));
    const auto* const plan = dynamic_cast<const TItem3DCollection*>(Host().Items3D());
    for (const TObject3D* const item : plan ? plan->AllItems() : QList<TObject3D*>()) {
        const auto* const other = dynamic_cast<const TImplant*>(item);
        if (!other || other->IsDeleted()) continue;
        // Done before the skip below, so that this implant's own name leaves the list too, even
        // while it is disabled. The name of a deleted implant stays on offer.
        teeth.removeAll(other->GetName());
        if (other == this || !IsEnabled()) continue;
        add(("set_implant_parallel " + other->GetName()).toUtf8(), other->GetName(), tr("Set the axis parallel to"));
    }
    for (const QString& tooth : teeth) add(("change_tooth_number " + tooth).toUtf8(), tooth, tr("Change Tooth Number"));
    if (IsBoneDensity()) add("showbonedensity", tr("Export bone density to XLS"));
    return commands;
}

TObject3D::PopupResult TImplant::popupTriggered(const QString& command) {
    // Only the first space separates, so names with spaces arrive whole: "set_implant_parallel a
    // b" gives the object "a b".
    const QString verb = command.section(' ', 0, 0), object = command.section(' ', 1);
    if (verb == "setangle") {
        (new ImplantAngleDialog(*this, QApplication::activeWindow()))->show();
    } else if (verb == "set_implant_parallel") {
        // The menu carried a name, not a pointer, so the implant is looked up now. If none is
        // found, nothing is turned.
        const auto* const other = dynamic_cast<const TImplant*>(Host().Items3D()->FindItem(object, _IMPLANT_OBJECT));
        if (other) SetImplantParallelAction(*this, *other);
    } else if (verb == "change_tooth_number") {
        // Opened before both changes, so that one step covers the name and the position.
        const PlanStep step(*this, tr("Change Tooth Number"));
        SetName(object);
        SetToothPosition(object);
    } else if (verb == "showbonedensity") {
        if (auto* const plan = dynamic_cast<TItem3DCollection*>(Host().Items3D()); plan && plan->Bone)
            plan->Bone->ShowDialog();
    } else if (!lookmenu::Run(*this, verb, object)) {
        // lookmenu::Run has had its try in the condition above. TPin gets the whole command, not
        // just the verb.
        return TPin::popupTriggered(command);
    }
    return PopupResult::Nothing;
}
