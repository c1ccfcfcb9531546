/*
 * Signs the user in to the cloud and keeps the account on this computer as far as the user wants.
 * The constructor fills the form from the stored accounts and settings, and choosing an account
 * from the list fills in its password. Name, password and the choice to remember are written after
 * the server has accepted them, and then the dialog closes as accepted. Switching the choice off
 * removes a stored password without waiting for a login.
 */
#include "VexelOpen/browser/cloud/CloudLoginForm.h"

#include <QComboBox>
#include <QDesktopServices>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include "cloud/Client.h"
#include "foundation/crypto/ProtectedValues.h"
#include "foundation/crypto/accounts.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/paths/server.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/TSwitcher.h"

namespace {

// The page is a path on the server: with its leading slash, "/auth/register" replaces whatever
// path ServerApi() has and keeps the host.
QLabel* Link(const char* name, const QString& text, const QString& page) {
    auto* const link = Named(new QLabel(QString("<a href=\"%1\">%2</a>").arg(page, text)), name);
    link->setAlignment(Qt::AlignHCenter);
    QObject::connect(link, &QLabel::linkActivated, link,
                     [page] { QDesktopServices::openUrl(ServerApi().resolved(QUrl(page))); });
    return link;
}

}  // namespace

CloudLoginForm::CloudLoginForm(ssc::Client& client, QWidget* parent)
    : QDialog(parent),
      m_client(client),
      m_username(Named(new QComboBox, "cmbUsername")),
      m_password(Named(new QLineEdit, "passwordLineEdit")),
      m_remember(Named(new TSwitcher, "checkBoxRememberPassword")) {
    setObjectName("loginform");
    setWindowTitle(tr("Login/Registration"));
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setMinimumWidth(adjustWidth(460));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(24, 20, 24, 18);
    column->setSpacing(16);
    auto* const form = new QFormLayout;
    form->setSpacing(12);
    column->addLayout(form);
    form->addRow(tr("E-mail (username)"), m_username);
    form->addRow(tr("Password"), m_password);
    form->addRow(tr("Server"), Named(new QLabel(ServerApi().host()), "servername"));
    form->addRow({}, m_remember);
    m_username->setEditable(true);
    m_password->setEchoMode(QLineEdit::Password);
    m_remember->setText(tr("Remember password"));

    auto* const login = Named(new QPushButton(tr("Login")), "btnLoginLogout");
    login->setDefault(true);
    column->addWidget(login);
    column->addWidget(Link("lblRegisterLink", tr("New to Quvero? Click here"), "/auth/register"));
    column->addWidget(Link("lblForgotPasswordLink", tr("Forgot your password? Click here"), "/auth/forgot-password"));
    connect(login, &QPushButton::clicked, this, &CloudLoginForm::tryLogin);

    // The stored accounts come first and in their own order, because ShowAccount passes the row on
    // to getUserData. With two accounts they take rows 0 and 1, and the entry for deletion gets
    // row 2.
    for (int i = 0; i < getUsersCount(); ++i) m_username->addItem(getUserName(i));
    m_username->addItem(tr("Delete All Users"));
    // Marks the entry by its data and not by its text, which is translated. The account rows have
    // no data, which reads as false.
    m_username->setItemData(m_username->count() - 1, true);
    // The signal comes from the user's choice and not from filling the list, so nothing is looked
    // up or deleted while the form is built.
    connect(m_username, qOverload<int>(&QComboBox::activated), this, &CloudLoginForm::ShowAccount);
    // Set after the rows are added, since the first one added becomes the current text.
    m_username->setEditText(ReadProtectedValue("UserName"));
    m_remember->setChecked(ReadIntegerSetting("Cloud", "RememberCloudPassword", 0) != 0);
    if (m_remember->isChecked()) m_password->setText(ReadProtectedValue("Password"));
    connect(m_remember, &TSwitcher::clicked, this, &CloudLoginForm::ForgetPassword);
}

void CloudLoginForm::ShowAccount(int index) {
    if (m_username->itemData(index).toBool()) {
        deleteAllUsers();
        // This also takes away the entry for deletion itself, so the list stays empty until the
        // form is built again.
        m_username->clear();
        m_password->clear();
        return;
    }
    QString name, password, server;
    getUserData(index, name, password, server);
    m_password->setText(password);
    // An account stored without a password counts as one that isn't to be remembered.
    m_remember->setChecked(!password.isEmpty());
}

/// At once: whoever switches it off may not sign in any more.
void CloudLoginForm::ForgetPassword(bool remembers) {
    // Switching it on stores nothing yet; tryLogin does that after a successful login. Without a
    // stored password there is nothing to remove or to tell.
    if (remembers || ReadProtectedValue("Password").isEmpty()) return;
    WriteIntegerSetting("Cloud", "RememberCloudPassword", 0);
    WriteProtectedValue("Password", {});
    storeUsername(false);
    xError::ShowError(tr("Stored Password is removed from the computer."), tr("Information"), false, this);
}

void CloudLoginForm::tryLogin() {
    // Spaces around the name and its capitals don't matter: " Anna " becomes "anna". The password
    // is taken exactly as typed.
    const QString username = m_username->currentText().trimmed().toLower(), password = m_password->text();
    if (username.isEmpty() || password.isEmpty()) {
        xError::ShowError(tr("Username and password must be populated to login"), tr("Error"), false, this);
        return;
    }
    const Status open = RunWithProgress(tr("Connecting to cloud..."), [&](Job& job) {
        return m_client.Open({ServerApi(), username, password, {}}, job);
    });
    // Wrong credentials get their own message; other failures are left to Succeeded. Both ways the
    // form stays open and nothing is stored.
    if (!open && open.error().kind == Failure::Kind::BadInput) {
        xError::ShowError(tr("Login failed: Check the user name and password and try again."), tr("Error"), false,
                          this);
        return;
    }
    if (!Succeeded(open, tr("Error"), this)) return;
    const bool remembers = m_remember->isChecked();
    // The constructor tests this for being other than 0.
    WriteIntegerSetting("Cloud", "RememberCloudPassword", remembers ? 2 : 0);
    WriteProtectedValue("UserName", username);
    // Writing an empty value overwrites a password kept from an earlier login.
    WriteProtectedValue("Password", remembers ? password : QString());
    storeUsername(remembers);
    accept();
}
