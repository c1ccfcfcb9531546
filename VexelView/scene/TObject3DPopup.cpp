/*
 * Builds an object's context menu and carries out the chosen command. SetupPopup pairs command ids
 * with translated labels according to the object's type, the layout and its state; popupTriggered
 * gets an id back and compares it as text, so an id must be spelled alike in both. Deletions are
 * not done here: the result tells the caller what to delete. Locking, hiding and renaming go
 * through the host.
 */
#include <QCoreApplication>

#include "VexelView/scene/TObject3D.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/scene/TObject3DCollection.h"

QList<ContextCommand> TObject3D::SetupPopup(IxPlannerView*) const {
    const auto tr = [](const char* text) { return QCoreApplication::translate("TObject3D", text); };
    const TObjectType type = GetType();
    const TLayoutType layout = m_host.GetLayoutType();
    const bool fixture = type == _IMPLANT_OBJECT || type == _PIN_OBJECT;
    const bool editable = !(fixture && m_host.IsCDMode());
    QList<ContextCommand> commands;
    if (type != _CPR_CURVE_OBJECT) commands << ContextCommand{"hideobject", IsVisible() ? tr("Hide") : tr("Show")};
    if (editable) commands << ContextCommand{"deleteobject", tr("Delete")};
    if (type == _NERVE_OBJECT && layout != _WIZARD_DRAW_NERVE_LAYOUT) {
        commands << ContextCommand{"editnerve", tr("Edit Nerve")};
    }
    if (type == _ANNOTATION_OBJECT) commands << ContextCommand{"editannotation", tr("Edit Annotation")};
    if ((type == _CPR_CURVE_OBJECT && layout == _WIZARD_DRAW_CPR_LAYOUT) || type == _CURVE_3D_OBJECT ||
        (type == _NERVE_OBJECT && layout == _WIZARD_DRAW_NERVE_LAYOUT)) {
        commands << ContextCommand{"deletepoint", tr("Delete Point")}
                 << ContextCommand{"export_curve", tr("Export curve")};
    }
    if (fixture && editable) {
        commands << ContextCommand{"lock", IsEnabled() ? tr("Lock") : tr("Unlock")}
                 << ContextCommand{"lockAll", tr("Lock/Unlock All")};
    }
    return commands;
}

TObject3D::PopupResult TObject3D::popupTriggered(const QString& command) {
    const bool fixture = GetType() == _IMPLANT_OBJECT || GetType() == _PIN_OBJECT;
    // Repeats the menu's rule for implants and pins in CD mode, so a command that arrives some
    // other way is stopped too.
    if (fixture && m_host.IsCDMode() && command != "hideobject") return PopupResult::Nothing;
    if (command == "deleteobject") return PopupResult::DeleteObject;
    if (command == "deletepoint") return PopupResult::DeletePoint;
    if (command == "lock" || command == "lockAll") {
        // Taken once from this object before anything changes, so lockAll gives implants and pins
        // one common state instead of flipping them singly.
        const bool enable = !IsEnabled();
        if (command == "lock") {
            SetEnabled(enable);
        } else if (TObject3DCollection* items = m_host.Items3D()) {
            items->LockUnlockAll(_IMPLANT_OBJECT, enable);
            items->LockUnlockAll(_PIN_OBJECT, enable);
        }
        m_host.OnItemChange(this, false);
        m_host.Draw();
    } else if (command == "hideobject") {
        // The step is built before the visibility changes and lives until the branch ends, so it
        // spans both host calls.
        const PlanStep step(*this, QCoreApplication::translate("TObject3D", "Hide Object"));
        m_host.SetItemVisibility(this, !IsVisible());
        m_host.OnItemSelect(nullptr, true);
    } else if (command == "renameobject") {
        Rename();
    }
    return PopupResult::Nothing;
}

void TObject3D::Rename() {
    const auto text = m_host.ChooseText(QCoreApplication::translate("TObject3D", "Rename measurement"), GetName());
    if (!text) return;
    if (Info) Info->SetText(*text);
    // A taken name gets underscores until it is free: with "A" and "A_" in use, "A" becomes "A__".
    // Info keeps the text as typed.
    QString name = text->isEmpty() ? "Annotation" : *text;
    while (m_host.HasBookmark(name)) name += "_";
    // Must come before SetName, because GetName still has to give the old name here.
    m_host.RenameBookmark(GetName(), name);
    SetName(name);
    m_host.OnChangeItemCount();
}
