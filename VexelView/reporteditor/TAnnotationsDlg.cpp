/*
 * Lets the user type a note or pick one from a list of text templates. The templates are loaded
 * from a file when the dialog opens and written back after each addition or deletion, so Cancel
 * doesn't take those back. resultText is set only by OK, just before the dialog is accepted.
 */
#include "VexelView/reporteditor/TAnnotationsDlg.h"

#include <QBoxLayout>
#include <QPlainTextEdit>
#include <QPushButton>

#include "VexelView/pages/PageForm.h"
#include "VexelView/reporteditor/DialogForm.h"
#include "foundation/paths/folders.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TTreeWidget.h"
#include "foundation/widgets/xError.h"

// One place for the path, so that loading and saving use the same file.
static QString File() {
    return getUserTempDir() + "annotations.dat";
}

TAnnotationsDlg::TAnnotationsDlg(QWidget* parent)
    : QDialog(parent), mainTextEdit(Named(new QPlainTextEdit, "mainTextEdit")), tree(Named(new TTreeWidget, "tree")) {
    QVBoxLayout* const column = dialogform::Column(*this, "AnnotationsReports", tr("Annotation"), {723, 447});
    // Tab moves on to the next control instead of putting a tab into the note.
    mainTextEdit->setTabChangesFocus(true);
    column->addWidget(mainTextEdit, 1);
    page::Text(column, "label", tr("Text templates"));
    tree->setHeaderHidden(true);
    tree->setRootIsDecorated(false);
    tree->loadFromFile(File());
    column->addWidget(tree, 1);
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    connect(dialogform::Button(row, "saveButton", tr("Save Current Text to Templates")), &QPushButton::clicked, this,
            &TAnnotationsDlg::addToTree);
    connect(dialogform::Button(row, "deleteButton", tr("Delete Selected Templates")), &QPushButton::clicked, this,
            &TAnnotationsDlg::removeFromTree);
    row->addStretch();
    connect(dialogform::Button(row, "okButton", tr("OK")), &QPushButton::clicked, this, [this] {
        resultText = mainTextEdit->toPlainText();
        accept();
    });
    connect(dialogform::Button(row, "cancelButton", tr("Cancel")), &QPushButton::clicked, this, &QDialog::reject);
    // A click replaces the whole text, including what was typed before.
    connect(tree, &QTreeWidget::itemClicked, this,
            [this](const QTreeWidgetItem* item) { mainTextEdit->setPlainText(item->text(0)); });
    mainTextEdit->setFocus();
}

void TAnnotationsDlg::SaveTree() {
    // If writing fails, the change stays in the list on the screen and the user is told.
    if (!tree->saveToFile(File()))
        xError::ShowError(tr("The text templates can't be written."), tr("Error"), false, this);
}

void TAnnotationsDlg::addToTree() {
    // Line breaks and runs of spaces become single spaces in the template; the note being edited
    // keeps its own. Blank text adds nothing.
    const QString text = mainTextEdit->toPlainText().simplified();  // a line of the file for each
    if (text.isEmpty()) return;
    tree->addTopLevelItem(new QTreeWidgetItem(QStringList(text)));
    SaveTree();
}

void TAnnotationsDlg::removeFromTree() {
    const QList<QTreeWidgetItem*> selected = tree->selectedItems();
    // The question comes before anything is deleted, and an answer other than 0 leaves the list as
    // it is.
    if (selected.isEmpty() ||
        xError::ShowError(tr("Do you want to delete selected template?"), tr("Delete"), true, this, true) != 0)
        return;
    // A tree item takes itself out of its tree when it is deleted. The pointers in `selected` are
    // dead after this.
    qDeleteAll(selected);
    SaveTree();
}
