// The context menu of implants.
#include <QApplication>

#include "VexelView/items/ImplantAngleDialog.h"
#include "VexelView/items/ImplantAngles.h"
#include "VexelView/items/TItem3DCollection.h"

QList<ContextCommand> TImplant::SetupPopup(IxPlannerView* view) const {
    QList<ContextCommand> commands = TPin::SetupPopup(view);
    if (Host().IsCDMode()) return commands;
    const auto add = [&](const char* command, const QString& text, const QString& menu = {}) {
        commands << ContextCommand{command, text, true, {}, menu};
    };
    add("change_transparency 100", tr("Opaque"), tr("Transparency"));
    add("change_transparency 60", "60%", tr("Transparency"));
    add("change_transparency 30", "30%", tr("Transparency"));
    add("change_object_color", tr("Color"));
    if (ImplantType() != TImplantType::Implant || !IsEnabled()) return commands;
    add("setangle", tr("Set Implant Angle"));
    const TObject3DCollection* const items = Host().Items3D();
    for (const TObject3D* const item : items ? items->AllItems() : QList<TObject3D*>()) {
        const auto* const other = dynamic_cast<const TImplant*>(item);
        if (!other || other == this || other->IsDeleted() || other->ImplantType() != TImplantType::Implant) continue;
        add(("set_implant_parallel " + other->GetName()).toUtf8(), other->GetName(), tr("Set the axis parallel to"));
    }
    return commands;
}

TObject3D::PopupResult TImplant::popupTriggered(const QString& command) {
    const QString verb = command.section(' ', 0, 0), object = command.section(' ', 1);
    if (verb == "setangle") {
        (new ImplantAngleDialog(*this, QApplication::activeWindow()))->show();
    } else if (verb == "set_implant_parallel") {
        const auto* const other = dynamic_cast<const TImplant*>(Host().Items3D()->FindItem(object, _IMPLANT_OBJECT));
        if (other) SetImplantParallelAction(*this, *other);
    } else if (verb == "change_object_color") {
        const QColor before = GetOriginalColor();
        const auto chosen = Host().ChooseColor(before, [this](const QColor& color) {
            SetColor(color);
            Host().Draw();
        });
        SetColor(before);
        if (chosen) {
            const int undo = Host().StartUndoOperation(this, tr("Color"));
            SetColor(*chosen);
            Host().EndUndoOperation(undo);
        }
        TItem3DCollection::CheckPlan(Host(), this);
        Host().OnItemChange(this, true);
    } else if (verb == "change_transparency") {
        const int undo = Host().StartUndoOperation(this, tr("Transparency"));
        SetTransparency(object.toInt());
        Host().EndUndoOperation(undo);
    } else {
        return TPin::popupTriggered(command);
    }
    return PopupResult::Nothing;
}
