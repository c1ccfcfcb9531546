#pragma once

#include <QDialog>

#include "cloud/calls.h"

class QComboBox;
class QPlainTextEdit;
class QRadioButton;
class TSwitcher;
namespace ssc {
class Client;
}

/// Asks with whom a project is to be shared, and how. It proposes users whom the cloud knows.
class TShareProjectDialog : public QDialog {
    Q_OBJECT
public:
    /// `productionCenter`: its e-mail address. Without one it isn't offered.
    TShareProjectDialog(ssc::Client& client, const QString& productionCenter, QWidget* parent);

    ssc::calls::ShareWith choice() const;

private:
    void updateGuiState();
    void okClicked();

    const QString m_productionCenter;
    QRadioButton *m_toCenter, *m_toUser;
    QComboBox* m_email;
    QWidget* m_emailLabel = nullptr;
    QPlainTextEdit* m_message;
    TSwitcher *m_anonymize, *m_editable, *m_agreement;
};
