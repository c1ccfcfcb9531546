#pragma once

#include <QDialog>

class QComboBox;
class QLineEdit;
class TSwitcher;
namespace ssc {
class Client;
}

/// Signs the user in to the cloud. What he types is kept only when the server has accepted it.
class CloudLoginForm : public QDialog {
    Q_OBJECT
public:
    CloudLoginForm(ssc::Client& client, QWidget* parent);

private:
    void ForgetPassword(bool remembers);
    void tryLogin();
    void ShowAccount(int index);

    ssc::Client& m_client;
    QComboBox* m_username;
    QLineEdit* m_password;
    TSwitcher* m_remember;
};
