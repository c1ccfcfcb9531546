/*
 * Builds the common parts of the report editor's dialogs and asks for a file to save to. A dialog
 * starts with Column, fills the layout that it returns and ends with AddAnswers, which makes its
 * two buttons through Button. AskForFile stands apart from these and completes what the user
 * typed.
 */
#include "VexelView/reporteditor/DialogForm.h"

#include <QBoxLayout>
#include <QDialog>
#include <QFileDialog>
#include <QFileInfo>
#include <QLabel>
#include <QPushButton>

#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/xError.h"

namespace dialogform {

QVBoxLayout* Column(QDialog& dialog, const char* name, const QString& title, QSize size) {
    dialog.setObjectName(name);
    dialog.setWindowTitle(title);
    dialog.setWindowFlags(Qt::Dialog | Qt::FramelessWindowHint);
    setFileStylesheet("settings_stylesheet.txt", &dialog);
    dialog.resize(adjustSz(size));
    auto* const column = new QVBoxLayout(&dialog);
    column->setContentsMargins(16, 14, 16, 14);
    column->setSpacing(10);
    auto* const label = new QLabel(title);
    label->setProperty("dialogTitleLabel", true);
    column->addWidget(label);
    return column;
}

QPushButton* Button(QBoxLayout* row, const char* name, const QString& text) {
    auto* const button = Named(new QPushButton(text), name);
    button->setProperty("okCancelButton", true);
    button->setAutoDefault(false);
    row->addWidget(button);
    return button;
}

void AddAnswers(QDialog& dialog, QBoxLayout* column) {
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    row->addStretch();
    QObject::connect(Button(row, "okButton", QDialog::tr("OK")), &QPushButton::clicked, &dialog, &QDialog::accept);
    QObject::connect(Button(row, "cancelButton", QDialog::tr("Cancel")), &QPushButton::clicked, &dialog,
                     &QDialog::reject);
    row->addStretch();
}

QString AskForFile(QWidget* parent, const QString& title, const QString& start, const QString& filter,
                   const QString& suffix) {
    const QString typed = QFileDialog::getSaveFileName(parent, title, start, filter);
    // Empty means cancelled. Whatever follows a dot counts as a suffix: "plan.v2" is returned
    // unchanged, while "plan" goes on as "plan.pdf" if `suffix` is ".pdf", which has to bring its
    // own dot.
    if (typed.isEmpty() || !QFileInfo(typed).suffix().isEmpty()) return typed;
    // The file dialog has only asked about the name as it was typed.
    const QString path = typed + suffix;
    const QString question = QDialog::tr("%1 exists already. Replace it?").arg(QFileInfo(path).fileName());
    // The question comes only when the completed name is taken. 0 from ShowError is consent;
    // anything else gives the same empty path as cancelling.
    return QFileInfo::exists(path) && xError::ShowError(question, title, true, parent) != 0 ? QString() : path;
}

}  // namespace dialogform
