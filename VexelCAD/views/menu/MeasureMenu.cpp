/*
 * Changes measurements through a menu and dialogs. Entries keep only the id, and ShowMeasureMenu
 * looks it up again before one of them acts, so the helpers behind it may dereference what Find
 * returns. Edits go through xMeasures::Change with an event and the name of a step. SaveAs is
 * different: it adds a new object to the document and leaves the measurement alone.
 */
#include "VexelCAD/views/menu/MeasureMenu.h"

#include <QColorDialog>
#include <QInputDialog>
#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/views/menu/MeasureBody.h"
#include "VexelCAD/views/menu/TSaveAsWidget.h"
#include "foundation/widgets/MessageDialogs.h"

namespace {

QString GetTypeName(const xMeasure& measure) {
    return xDocument::GetObjectTypes().value(static_cast<int>(measure.type));
}

/// The measurement shows each colour that the user tries.
void ChooseColor(int id, QWidget* parent) {
    // A copy, since each preview overwrites the colour in the measurement itself.
    const xColor before = xMeasures::Find(id)->color;
    const auto show = [id](const xColor& color, const QString& step) {
        xMeasures::Change(id, xMeasures::Event::Color, step, [&](xMeasure& measure) { measure.color = color; });
    };
    QColorDialog dialog(before.GetQColor(), parent);
    dialog.setWindowTitle(QObject::tr("Change Color"));
    QObject::connect(&dialog, &QColorDialog::currentColorChanged, &dialog,
                     [&](const QColor& color) { show(xColor(color), {}); });
    const bool accepted = dialog.exec() == QDialog::Accepted;
    // The old colour comes back even when the user accepts, so that the named step leads from it
    // to the chosen colour and not from the last preview. After a cancel this alone takes the
    // previews back.
    show(before, {});
    if (accepted) show(xColor(dialog.selectedColor()), QObject::tr("Color"));
}

void Rename(int id, QWidget* parent) {
    const xMeasure& measure = *xMeasures::Find(id);
    const QString title = QObject::tr("Rename") + ' ' + GetTypeName(measure);
    const QString name = GetInputText(parent, title, QObject::tr("Rename"), QLineEdit::Normal, measure.name);
    // An empty answer keeps the old name.
    if (!name.isEmpty())
        xMeasures::Change(id, xMeasures::Event::Name, QObject::tr("Rename"), [&](xMeasure& m) { m.name = name; });
}

void SaveAs(int id, QWidget* parent) {
    // A copy, so that name and colour stay as they were when the body was made, whatever happens
    // while the dialog is open.
    const xMeasure measure = *xMeasures::Find(id);
    const xPolyDataPtr body = MakeMeasureBody(measure);
    // Tested before the dialog, so that nobody is asked for a name when the places yield no body.
    if (!body->HasPointsPolys()) return;
    const auto answer = TSaveAsWidget(measure.name, TCADObjectType::Generic, parent->window()).showDialog();
    if (!answer) return;
    const auto made = std::make_shared<xMeshLabel>(answer->name, answer->type,
                                                   xDocument::GetInstance()->GetFirstAvailableObjectId(), body.get());
    made->SetColor(measure.color, false);
    objectcommands::AddSaved(made);
}

}  // namespace

void AskMeasureText(int id, const QString& step, QWidget* parent) {
    const xMeasure* const measure = xMeasures::Find(id);
    if (!measure) return;
    const bool landmark = measure->type == xMeasure::Landmark;
    // What a new one says is no more than a place for a text.
    const QString old = step.isEmpty() ? QString() : measure->annotation;
    const QString text =
        landmark ? GetInputText(parent, QObject::tr("Landmark Name"), QObject::tr("Name"))
                 : QInputDialog::getMultiLineText(parent, GetTypeName(*measure), QObject::tr("Annotation"), old);
    // A cancelled multi-line dialog gives an empty text too, so cancelling and entering only
    // blanks both change nothing.
    if (text.trimmed().isEmpty()) return;
    xMeasures::Change(id, xMeasures::Event::Name, step,
                      [&](xMeasure& changed) { (landmark ? changed.name : changed.annotation) = text.trimmed(); });
}

void RemoveMeasures(const std::vector<int>& ids) {
    std::vector<xMeasure> rest = xMeasures::GetAll();
    // Counts what was found, not what was asked for: ids 3, 3 and 9 with only 3 in the list give
    // 1, and the step is named in the singular. Ids that match nothing make no step.
    const auto removed = std::erase_if(rest, [&](const xMeasure& m) { return std::ranges::count(ids, m.id) > 0; });
    if (removed > 0)
        xMeasures::Change(std::move(rest), xMeasures::Event::Deleted,
                          removed > 1 ? QObject::tr("Delete Measures") : QObject::tr("Delete Measure"));
}

void ShowMeasureMenu(int id, QPoint place, QWidget* parent) {
    const xMeasure* const measure = xMeasures::Find(id);
    if (!measure) return;
    auto* const menu = new QMenu(parent);
    menu->setObjectName("measureMenu");
    menu->setAttribute(Qt::WA_DeleteOnClose);
    // The receiver is the parent and not the menu, because the menu deletes itself on closing and
    // a queued call to it would be lost.
    const auto add = [&](const QString& text, auto act) {
        // The menu is gone before a dialog opens.
        QObject::connect(
            menu->addAction(text), &QAction::triggered, parent,
            [=] {
                // The measurement can disappear between the opening of the menu and the queued
                // call, and Rename, ChooseColor and SaveAs need one that exists.
                if (xMeasures::Find(id)) act();
            },
            Qt::QueuedConnection);
    };
    const QString type = ' ' + GetTypeName(*measure);
    if (measure->type == xMeasure::Annotation)
        add(QObject::tr("Edit") + type, [=] { AskMeasureText(id, QObject::tr("Edit Annotation"), parent); });
    add(QObject::tr("Rename") + type, [=] { Rename(id, parent); });
    add(QObject::tr("Change Color"), [=] { ChooseColor(id, parent); });
    menu->addSeparator();
    if (measure->IsBody()) add(QObject::tr("Save As"), [=] { SaveAs(id, parent); });
    add(QObject::tr("Remove") + type, [=] { RemoveMeasures({id}); });
    menu->popup(place);
}
