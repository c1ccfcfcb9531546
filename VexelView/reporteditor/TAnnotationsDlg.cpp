#include "VexelView/reporteditor/TAnnotationsDlg.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

#include "foundation/paths/folders.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/TTreeWidget.h"
#include "foundation/widgets/xError.h"

static QString File() {
    return getUserTempDir() + "annotations.dat";
}

TAnnotationsDlg::TAnnotationsDlg(QWidget* parent)
    : QDialog(parent, Qt::Dialog | Qt::FramelessWindowHint),
      mainTextEdit(Named(new QPlainTextEdit, "mainTextEdit")),
      tree(Named(new TTreeWidget, "tree")) {
    setObjectName("AnnotationsReports");
    setWindowTitle(tr("Annotation"));
    setFileStylesheet("settings_stylesheet.txt", this);
    resize(adjustSz({723, 447}));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(16, 14, 16, 14);
    const auto caption = [column](const QString& text, const char* look) {
        auto* const label = new QLabel(text);
        label->setProperty(look, true);
        column->addWidget(label);
    };
    caption(windowTitle(), "dialogTitleLabel");
    mainTextEdit->setTabChangesFocus(true);
    column->addWidget(mainTextEdit, 1);
    caption(tr("Text templates"), "hintText");
    tree->setHeaderHidden(true);
    tree->setRootIsDecorated(false);
    tree->loadFromFile(File());
    column->addWidget(tree, 1);
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    const auto button = [&](const char* name, const QString& text, auto act) {
        auto* const made = Named(new QPushButton(text), name);
        made->setAutoDefault(false);
        connect(made, &QPushButton::clicked, this, act);
        row->addWidget(made);
    };
    button("saveButton", tr("Save Current Text to Templates"), [this] { addToTree(); });
    button("deleteButton", tr("Delete Selected Templates"), [this] { removeFromTree(); });
    row->addStretch();
    button("okButton", tr("OK"), [this] {
        resultText = mainTextEdit->toPlainText();
        accept();
    });
    button("cancelButton", tr("Cancel"), [this] { reject(); });
    connect(tree, &QTreeWidget::itemClicked, this,
            [this](const QTreeWidgetItem* item) { mainTextEdit->setPlainText(item->text(0)); });
    mainTextEdit->setFocus();
}

void TAnnotationsDlg::SaveTree() {
    if (!tree->saveToFile(File()))
        xError::ShowError(tr("The text templates can't be written."), tr("Error"), false, this);
}

void TAnnotationsDlg::addToTree() {
    const QString text = mainTextEdit->toPlainText().simplified();  // a line of the file for each
    if (text.isEmpty()) return;
    tree->addTopLevelItem(new QTreeWidgetItem(QStringList(text)));
    SaveTree();
}

void TAnnotationsDlg::removeFromTree() {
    const QList<QTreeWidgetItem*> selected = tree->selectedItems();
    if (selected.isEmpty() ||
        xError::ShowError(tr("Do you want to delete selected template?"), tr("Delete"), true, this, true) != 0)
        return;
    qDeleteAll(selected);
    SaveTree();
}
