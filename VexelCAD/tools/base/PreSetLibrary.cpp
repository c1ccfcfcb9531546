/*
 * Fills the pre-set list of a panel, asks for the name of a new pre-set and reports failed saving.
 */
#include "VexelCAD/tools/base/PreSetLibrary.h"

#include <QApplication>
#include <numeric>

#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/xError.h"

void xPreSetParams::Show(std::vector<QString> names, std::size_t selected) {
    // "None" comes last, so `selected` equal to the number of pre-sets means none: with three of
    // them, that is place 3.
    names.push_back(QObject::tr("None"));
    std::vector<int> places(names.size());
    std::iota(places.begin(), places.end(), 0);
    SetLibraryItems(std::move(places), std::move(names));
    // Set directly after the items, so that the one notification below covers both the list and
    // its selection.
    Library.Selected = static_cast<int>(selected);
    emit NotifyLibraryAllChanged();
}

QString AskPreSetName(const std::function<bool(const QString&)>& exists) {
    const QString usual = QObject::tr("Pre-Set");
    QString name = usual;
    // Proposes the first free name: "Pre-Set", then "Pre-Set (1)", "Pre-Set (2)". `exists` has to
    // deny one of them at some point, or the loop doesn't end.
    for (int n = 1; exists(name); ++n) name = usual + " (" + QString::number(n) + ')';
    bool accepted = false;
    name = GetInputText(QApplication::activeWindow(), QObject::tr("Save Current Pre-Set"), QObject::tr("Name:"),
                        QLineEdit::Normal, name, &accepted, [&](const QString& typed) {
                            // The proposal was free, but the user can type another name, so what
                            // is typed is checked again.
                            if (!exists(typed)) return true;
                            xError::ShowError(QObject::tr("Pre-Set with the given name already exists!"),
                                              QObject::tr("Error"));
                            return false;
                        });
    return accepted ? name : QString();
}

void TellUnsavedPreSets() {
    xError::ShowError(QObject::tr("The pre-sets can't be saved."), QObject::tr("Error"));
}
