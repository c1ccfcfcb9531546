/*
 * Keeps the user's contrast presets in a text file and applies them to the views through
 * Control3DCollection. The file is read anew at each key press, each filling of the menu and each
 * opening of the dialog, so these share no list that could go stale. The dialog works on its own
 * copy and writes it whole after each change. The place of a preset in the list decides its key,
 * so the order of the lines matters.
 */
#include "VexelView/window/toolbar/ContrastPresets.h"

#include <QFile>
#include <QFormLayout>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QShortcut>
#include <QTreeWidget>

#include "VexelView/core/TRawData.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"
#include "foundation/paths/Paths.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/xError.h"

static QString FilePath() {
    return HOMEDIR + "/contrasts.dat";
}

QList<ContrastPreset> LoadContrastPresets() {
    QList<ContrastPreset> presets;
    QFile file(FilePath());
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text)) return presets;
    while (!file.atEnd()) {
        const QStringList columns = QString::fromLocal8Bit(file.readLine()).remove('\n').split(":::");
        // Lines with fewer than four columns, blank ones among them, are passed over. A width or
        // level that is no number becomes 0.
        if (columns.size() < 4) continue;
        presets.append({columns[0], columns[1], columns[2].toInt(), columns[3].toInt()});
    }
    return presets;
}

// Replaces the whole file. Separator, column order and local encoding have to match what
// LoadContrastPresets reads.
Status SaveContrastPresets(const QList<ContrastPreset>& presets) {
    QByteArray text;
    for (const ContrastPreset& preset : presets) {
        const QStringList columns{preset.Shortcut, preset.Description, QString::number(preset.Width),
                                  QString::number(preset.Level)};
        text += columns.join(":::").toLocal8Bit() + '\n';
    }
    return WriteFile(FilePath(), text);
}

/// The first ten have one.
static QString KeyOf(int preset) {
    // The key comes from the position and not from the Shortcut column: preset 0 has Ctrl+0,
    // preset 9 has Ctrl+9, preset 10 has none.
    return preset < 10 ? QStringLiteral("Ctrl+%1").arg(preset) : QString();
}
static constexpr char DefaultKey[] = "Ctrl+D";

void AddContrastKeys(TMainForm& form) {
    const auto add = [&form](const QString& key, auto act) {
        QObject::connect(new QShortcut(QKeySequence(key), &form), &QShortcut::activated, &form, act);
    };
    for (int i = 0; i < 10; ++i) {
        // Loading at the time of the press lets changes from the dialog count without registering
        // the keys again. A key beyond the end of the list does nothing.
        add(KeyOf(i), [&form, i] {
            const QList<ContrastPreset> presets = LoadContrastPresets();
            if (i < presets.size()) form.Control3DCollection->SetContrastWL(presets[i].Width, presets[i].Level);
        });
    }
    add(DefaultKey, [&form] {
        // Read at the press, so that the values are those of the volume loaded then.
        const TRawData& volume = *form.Volume();
        form.Control3DCollection->SetContrastWL(volume.WindowWidth, volume.WindowLevel);
    });
}

void FillContrastMenu(QMenu& menu, TMainForm& form) {
    // The window has the keys; the menu only names them.
    const auto add = [&](const QString& text, const QString& key, int width, int level) {
        // QMenu shows what follows the tab in its shortcut column without binding it. A real
        // shortcut here would be ambiguous with the one from AddContrastKeys, and neither would
        // act normally.
        menu.addAction(text + '\t' + key, &form,
                       [&form, width, level] { form.Control3DCollection->SetContrastWL(width, level); });
    };
    const QList<ContrastPreset> presets = LoadContrastPresets();
    for (int i = 0; i < presets.size(); ++i) {
        const auto& [number, description, width, level] = presets[i];
        add(QStringLiteral("%1 (%2, %3)").arg(description).arg(width).arg(level), KeyOf(i), width, level);
    }
    if (!presets.isEmpty()) menu.addSeparator();
    const TRawData& volume = *form.Volume();
    int width = 0, level = 0;
    // Worked out while the menu is filled, whether or not the entry is chosen later; the action
    // keeps the two numbers.
    volume.CalcAutoContrastValues(width, level);
    add(TMainForm::tr("Default W/L"), DefaultKey, volume.WindowWidth, volume.WindowLevel);
    add(TMainForm::tr("Auto Contrast"), {}, width, level);
    menu.addSeparator();
    menu.addAction(TMainForm::tr("Edit..."), &form, [&form] { ContrastDialog(form).exec(); });
}

ContrastDialog::ContrastDialog(TMainForm& owner)
    : QDialog(&owner), form(owner), contrastsTree(Named(new QTreeWidget, "contrastsTree")) {
    setWindowTitle(tr("Contrast Settings"));
    contrastsTree->setHeaderLabels({tr("Shortcut"), tr("Description"), tr("Width"), tr("Level")});
    contrastsTree->setRootIsDecorated(false);
    auto* const column = new QVBoxLayout(this);
    column->addWidget(contrastsTree);
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    // The row already belongs to the dialog's layout, so addWidget gives the new button its
    // parent.
    const auto button = [&](const char* name, const QString& text, auto act) {
        QPushButton* const made = Named(new QPushButton(text), name);
        connect(made, &QPushButton::clicked, this, act);
        row->addWidget(made);
        return made;
    };
    button("addContrast", tr("Add..."), &ContrastDialog::addContrastSlot);
    button("deleteContrast", tr("Delete"), &ContrastDialog::deleteContrastSlot);
    row->addStretch();
    // Enter closes the dialog unless another button has the focus.
    button("closeButton", tr("Close"), &QDialog::accept)->setDefault(true);
    presets = LoadContrastPresets();
    Fill();
    resize(480, 320);
}

// Rows stand in the order of the presets, and deleteContrastSlot uses the row as the index into
// the list. Sorting the tree would break that.
void ContrastDialog::Fill() {
    contrastsTree->clear();
    for (int i = 0; i < presets.size(); ++i) {
        new QTreeWidgetItem(contrastsTree, {KeyOf(i), presets[i].Description, QString::number(presets[i].Width),
                                            QString::number(presets[i].Level)});
    }
    for (int column = 0; column < 4; ++column) contrastsTree->resizeColumnToContents(column);
}

// Asks for a new preset in a small dialog that starts from the volume's own window. The preset
// goes to the end of the list, so the keys of the others stay as they are.
void ContrastDialog::addContrastSlot() {
    QDialog dialog(this);
    dialog.setWindowTitle(tr("Contrast Settings"));
    auto* const rows = new QFormLayout(&dialog);
    auto* const description = new QLineEdit;
    auto* const width = new WholeNumberBox;
    auto* const level = new WholeNumberBox;
    width->setRange(0, 64000);
    level->setRange(-50000, 64000);
    width->setValue(form.Volume()->WindowWidth);
    level->setValue(form.Volume()->WindowLevel);
    rows->addRow(tr("Description"), description);
    rows->addRow(tr("Width"), width);
    rows->addRow(tr("Level"), level);
    rows->addRow(AnswerButtons(dialog));
    if (dialog.exec() != Accepted) return;
    // The file keeps columns apart by colons.
    const QString text = description->text().simplified().replace(":::", " ");
    // A description "a:::b" has become "a b" by now. Unchanged, it would give its line five
    // columns, and loading would take "b" for the width and the width for the level.
    presets.append({QString::number(presets.size()), text, width->value(), level->value()});
    // After a failed save the preset stays in the list and in the tree, and the next save writes
    // it along with the rest.
    if (const Status saved = SaveContrastPresets(presets); !saved)
        form.ReportError(QString::fromStdString(saved.error().text));
    Fill();
}

void ContrastDialog::deleteContrastSlot() {
    // Without a current item the index is invalid and its row is -1.
    const int row = contrastsTree->currentIndex().row();
    if (row < 0) {
        xError::ShowError(tr("No item selected. Please select an item to delete."), tr("Delete"), false, this);
        return;
    }
    // An answer of 0 is the one that goes on to delete.
    if (xError::ShowError(tr("Do you want to delete selected contrast setting?"), tr("Delete"), true, this) != 0)
        return;
    // The presets behind it move up and take over keys: with number 3 deleted, the former number 4
    // answers to Ctrl+3.
    presets.removeAt(row);
    if (const Status saved = SaveContrastPresets(presets); !saved)
        form.ReportError(QString::fromStdString(saved.error().text));
    Fill();
}
