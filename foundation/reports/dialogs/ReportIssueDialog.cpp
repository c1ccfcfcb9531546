/*
 * Builds the form in which the user describes a problem and ticks what else may be included. Both
 * boxes start unticked, so the project and the screenshot are left out unless the user chooses
 * them. execDialogWithResult runs the form and reads its widgets only after it was accepted.
 */
#include "foundation/reports/dialogs/ReportIssueDialog.h"

#include <QCheckBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QVBoxLayout>

ReportIssueDialog::ReportIssueDialog(QWidget* parent)
    : QDialog(parent),
      m_question(new QLabel(tr("Please provide a detailed description of the problem you are encountering. Please "
                               "ensure that you are as comprehensive as possible in your explanation."))),
      m_description(new QPlainTextEdit),
      m_project(new QCheckBox(tr("Include project"))),
      m_screenshot(new QCheckBox(tr("Include screenshot"))) {
    setObjectName("ReportIssueDialog");
    setWindowTitle("Report Issue");
    resize(410, 340);
    m_question->setObjectName("label");
    m_question->setWordWrap(true);
    m_description->setObjectName("descriptionTextEdit");
    // Tab moves on to the check boxes instead of being typed into the description.
    m_description->setTabChangesFocus(true);
    m_project->setObjectName("uploadProjectFilesCheckBox");
    m_screenshot->setObjectName("uploadScreenshotCheckBox");
    const QString warning = tr("May show the patient's name and images.");
    m_project->setToolTip(warning);
    m_screenshot->setToolTip(warning);

    auto* ok = new QPushButton(tr("Report issue"));
    ok->setObjectName("btnOk");
    ok->setDefault(true);
    auto* cancel = new QPushButton(tr("Cancel"));
    cancel->setObjectName("btnCancel");
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);

    auto* buttons = new QHBoxLayout;
    buttons->setObjectName("horizontalLayout_2");
    buttons->addWidget(ok);
    buttons->addWidget(cancel);
    auto* layout = new QVBoxLayout(this);
    layout->setObjectName("verticalLayout");
    // The widgets were created without a parent; the layout hands them to the dialog, which then
    // deletes them.
    for (QWidget* widget : std::initializer_list<QWidget*>{m_question, m_description, m_project, m_screenshot})
        layout->addWidget(widget);
    layout->addLayout(buttons);
    m_description->setFocus();
}

// Replaces the default question, so call it before the dialog is run.
void ReportIssueDialog::setQuestion(const QString& text) {
    m_question->setText(text);
}

// The result holds copies and outlives the dialog. An empty description is accepted and returned
// as it is.
std::optional<ReportIssueResult> ReportIssueDialog::execDialogWithResult() {
    if (exec() != Accepted) return std::nullopt;
    return ReportIssueResult{m_description->toPlainText(), m_project->isChecked(), m_screenshot->isChecked()};
}
