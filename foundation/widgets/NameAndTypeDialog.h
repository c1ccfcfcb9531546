#pragma once

#include <QDialog>

class QComboBox;
class QLineEdit;

/// Asks for the name and the type of a new object. What is there already is replaced only when the user agrees.
class NameAndTypeDialog : public QDialog {
    Q_OBJECT
protected:
    NameAndTypeDialog(const QString& title, const QString& name, QWidget* parent);
    /// What to ask before the answer replaces something; empty when it doesn't.
    virtual QString AskToReplace() const = 0;
    /// False when cancelled.
    bool Ask();
    void accept() override;

    QLineEdit* leName;
    QComboBox* cmbObjectType;
};
