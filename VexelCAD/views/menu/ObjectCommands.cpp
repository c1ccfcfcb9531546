/*
 * Carries out what menus ask of document objects, mostly by way of the undo manager. Change opens
 * one step, collects a record for each object and repaints; colours and names go through it, while
 * Duplicate and Remove open a step of their own around calls to the document. Dialogs finish
 * before a step is opened, so a cancel leaves nothing in the history. CanRemove is the gate that
 * Remove applies to each object, and it depends on a switch shared by the whole program.
 */
#include "VexelCAD/views/menu/ObjectCommands.h"

#include <QColorDialog>
#include <QRegularExpression>
#include <set>

#include "VexelCAD/document/IxChildObjects.h"
#include "VexelCAD/document/KeepWithSource.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xReconstructionBase.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/xError.h"

namespace {

// The display text wins over the name when there is one. Comparisons of names use this too, so
// they work on what the user sees.
QString ShownName(const xVisualObject& object) {
    return object.GetRawDisplayText().isEmpty() ? object.GetName() : object.GetRawDisplayText();
}

}  // namespace

void objectcommands::Change(const Objects& objects, const QString& step,
                            const std::function<std::unique_ptr<xUndoData>(xVisualObject&)>& record) {
    // The inner block closes the step before the repaint, so the scene is drawn when all records
    // are in.
    xUndoManager& history = *xDocument::GetUndoManager();
    {
        const xUndoStep open(&history, step);
        for (xVisualObject* const object : objects)
            if (auto made = record(*object)) history.Add(object, std::move(made));
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

void objectcommands::ChooseColor(const Objects& objects, bool outline, QWidget* parent) {
    // An empty entry means that the object had no outline colour of its own. Keeping the colour it
    // showed instead would turn a default into a fixed colour on the way back. Without `outline`
    // each entry is filled, which is why `show` may dereference it.
    std::vector<std::optional<xColor>> before;
    for (const xVisualObject* const object : objects)
        before.push_back(!outline                      ? std::optional(object->GetColor())
                         : object->IsOutlineColorSet() ? std::optional(object->GetOutlineColor())
                                                       : std::nullopt);
    const auto show = [&](std::size_t i, const std::optional<xColor>& color) {
        if (!outline)
            objects[i]->SetColor(*color, true);
        else
            color ? objects[i]->SetOutlineColor(*color, true) : objects[i]->ResetOutlineColor(true);
    };
    // The first object gives the dialog its starting colour, so the list must not be empty.
    const xColor start = outline ? objects.front()->GetOutlineColor() : objects.front()->GetColor();
    QColorDialog dialog(start.GetQColor(), parent);
    dialog.setWindowTitle(QObject::tr("Change Color"));
    QObject::connect(&dialog, &QColorDialog::currentColorChanged, &dialog, [&](const QColor& color) {
        for (std::size_t i = 0; i < objects.size(); ++i) show(i, xColor(color));
    });
    const bool accepted = dialog.exec() == QDialog::Accepted;
    // Previews went straight to the objects, past the history. They are taken back before Change,
    // so that each record is made while its object has its old colour.
    for (std::size_t i = 0; i < objects.size(); ++i) show(i, before[i]);
    if (!accepted) return;
    const xColor chosen(dialog.selectedColor());
    Change(objects, outline ? QObject::tr("Outline Color") : QObject::tr("Color"),
           [&](xVisualObject& object) -> std::unique_ptr<xUndoData> {
               if (outline) return std::make_unique<xVisualObjectOutlineColorUndo>(&object, chosen);
               return std::make_unique<xVisualObjectColorUndo>(&object, chosen);
           });
}

// The search doesn't leave out the object being renamed. Rename returns earlier when the text is
// unchanged, so a plane doesn't collide with itself.
static bool IsPlaneNamed(const QString& name) {
    const auto& objects = xDocument::GetInstance()->GetVisualObjects();
    return std::any_of(objects.begin(), objects.end(), [&](const auto& object) {
        return object->GetType() == objectcommands::ReferencePlane && ShownName(*object) == name;
    });
}

void objectcommands::Rename(xVisualObject& object, QWidget* parent) {
    QString text = ShownName(object);
    // `before` stays the name at the start, while `text` keeps a refused entry, so the user can
    // correct it instead of typing it anew.
    for (const QString before = text;;) {
        bool accepted = false;
        text = GetInputText(parent, QObject::tr("Rename"), QObject::tr("Rename:"), QLineEdit::Normal, text, &accepted);
        if (!accepted || text.isEmpty() || text == before) return;
        if (object.GetType() != ReferencePlane || !IsPlaneNamed(text)) break;
        xError::ShowError(QObject::tr("Reference plane with the given name already exists!"), QObject::tr("Error"));
    }
    Change({&object}, QObject::tr("Rename"), [&](xVisualObject& renamed) {
        // The last argument tells whether the name on show came from the display text or from the
        // name proper.
        return std::make_unique<xVisualObjectNameUndo>(&renamed, text, !renamed.GetRawDisplayText().isEmpty());
    });
}

xVisualObject* objectcommands::Duplicate(const xVisualObject& object) {
    xDocument& document = *xDocument::GetInstance();
    const QString base = ShownName(object) + ' ' + QObject::tr("Copy");
    // The name is escaped because it may hold brackets or dots. With "Scan Copy" and "Scan Copy 3"
    // present, 1 and 3 are taken and the new one becomes "Scan Copy 2". A number too large for an
    // int reads as 0 and blocks nothing.
    const QRegularExpression numbered(QRegularExpression::escape(base) + " *(\\d*)$");
    std::set<int> taken;
    for (const auto& other : document.GetVisualObjects())
        if (const auto match = numbered.match(ShownName(*other)); match.hasMatch())
            taken.insert(match.captured(1).isEmpty() ? 1 : match.captured(1).toInt());
    int number = 1;
    while (taken.count(number)) ++number;

    // Stays open until the function returns, so that the changes after copying fall within the
    // same step.
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Duplicate Object"));
    xVisualObject* const copy = document.GetVisualObjectById(
        document.DuplicateVisualObject(document.GetVisualObjectIndex(&object), true, false));
    if (!copy) return nullptr;
    // The display text would otherwise hide the new name.
    copy->SetDisplayText({});
    copy->SetName(number == 1 ? base : QString("%1 %2").arg(base).arg(number));
    copy->SetObjectEditingFlags(15);
    KeepWithSource(*copy, object);
    xDocument::GetDocumentState()->NotifyObjectGroupsChange(nullptr);
    return copy;
}

// Read by CanRemove, and through it by Remove, so switching it off stops both for all objects.
static bool isRemovingEnabled = true;

void objectcommands::EnableRemoving(bool on) {
    isRemovingEnabled = on;
}

bool objectcommands::CanRemove(const xVisualObject& object) {
    constexpr short mayRemove = 1;
    // Flags of -1 have each bit set and so pass this test.
    if (!isRemovingEnabled || object.GetLocked() || !(object.GetObjectEditingFlags() & mayRemove)) return false;
    const auto& workflows = xDocument::GetInstance()->GetReconstructions();
    // A child object of a workflow may go although it isn't among the unarranged ones, which the
    // list below would demand.
    if (std::any_of(workflows.begin(), workflows.end(), [&](const auto& workflow) {
            const auto* const keeper = dynamic_cast<const IxChildObjects*>(workflow.get());
            return keeper && keeper->IsChildObject(object.GetId());
        }))
        return true;
    const Objects free = xDocument::GetInstance()->GetUnarrangedVisualObjects();
    return std::find(free.begin(), free.end(), &object) != free.end();
}

// The list comes by value, so filtering leaves the caller's own untouched. When nothing remains,
// no step is opened.
void objectcommands::Remove(Objects objects) {
    std::erase_if(objects, [](const xVisualObject* object) { return !CanRemove(*object); });
    if (objects.empty()) return;
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Delete Selected"));
    xDocument::GetInstance()->DeleteVisualObjects(objects, true);
}

void objectcommands::ShowVolume(const xVisualObject& object) {
    const auto computed = RunWithProgress(
        QObject::tr("Calculating Volume"),
        [&](Job&) -> Result<std::pair<bool, double>> { return object.ComputeVolume(true); }, {.cancelable = false});
    if (!computed) return void(xError::ShowError(QString::fromStdString(computed.error().text), QObject::tr("Error")));
    const auto [open, volume] = *computed;
    // Six significant digits: 1234.5678 becomes 1234.57, and 1234567 becomes 1.23457e+06.
    const QString number = QString::number(volume, 'g', 6) + QObject::tr(" mm³");
    xError::ShowError(open ? QObject::tr("Approximate volume") + ": " + number + "\n\n" +
                                 QObject::tr("Note: close the object to get the exact volume.")
                           : QObject::tr("Volume") + ": " + number,
                      object.GetDisplayText());
}
