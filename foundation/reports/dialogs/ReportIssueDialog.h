#pragma once

#include <QDialog>
#include <optional>

class QCheckBox;
class QLabel;
class QPlainTextEdit;

struct ReportIssueResult {
    QString description;
    bool includeProject = false;
    bool includeScreenshot = false;
};

/// Asks what happened and what may be sent. Accepting it is the user's consent to that, and to no more.
class ReportIssueDialog : public QDialog {
    Q_OBJECT

public:
    explicit ReportIssueDialog(QWidget* parent);

    void setQuestion(const QString& text);
    /// Nothing when the user cancelled.
    std::optional<ReportIssueResult> execDialogWithResult();

private:
    QLabel* m_question;
    QPlainTextEdit* m_description;
    QCheckBox* m_project;
    QCheckBox* m_screenshot;
};
