#pragma once

#include <QDialog>

#include "cloud/calls.h"

class QComboBox;
class QPlainTextEdit;
class TSwitcher;
namespace ssc {
class Client;
}

/// Asks with whom a project is to be shared, and how. It proposes users whom the cloud knows.
class TShareProjectDialog : public QDialog {
    Q_OBJECT
public:
    TShareProjectDialog(ssc::Client& client, QWidget* parent);

    ssc::calls::ShareWith choice() const;

private:
    void okClicked();

    QComboBox* m_email;
    QPlainTextEdit* m_message;
    TSwitcher *m_anonymize, *m_editable, *m_agreement;
};
