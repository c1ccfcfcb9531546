/*
 * Collects the recipient, the message and the options for sharing a project. The constructor
 * builds the dialog and asks the server for known users, whose names arrive later as proposals.
 * Switching between production centre and user runs updateGuiState, which brings the options in
 * line with the recipient. okClicked closes the dialog only when the input is complete, and the
 * caller then reads it with choice.
 */
#include "VexelOpen/browser/cloud/TShareProjectDialog.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QRadioButton>

#include "cloud/Client.h"
#include "foundation/paths/server.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/xError.h"

namespace {

TSwitcher* Switch(const char* name, const QString& text) {
    auto* const made = Named(new TSwitcher, name);
    made->setText(text);
    return made;
}

}  // namespace

TShareProjectDialog::TShareProjectDialog(ssc::Client& client, const QString& productionCenter, QWidget* parent)
    : QDialog(parent),
      m_productionCenter(productionCenter),
      m_toCenter(Named(new QRadioButton(tr("Production Center")), "btnShareProd")),
      m_toUser(Named(new QRadioButton(tr("Another user")), "btnShareUser")),
      m_email(Named(new QComboBox, "lineeditEmail")),
      m_message(Named(new QPlainTextEdit, "textEditMessage")),
      m_anonymize(Switch("checkboxAnon", tr("Anonymize patient"))),
      m_editable(Switch("checkBox", tr("Editable"))),
      m_agreement(Switch("agreementSwitcher", {})) {
    setObjectName("projectsharedialog");
    setWindowTitle(tr("Share"));
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setMinimumWidth(adjustWidth(560));
    m_email->setEditable(true);
    m_editable->setChecked(true);

    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(24, 20, 24, 18);
    column->setSpacing(14);
    auto* const recipient = new QFormLayout;
    auto* const targets = new QHBoxLayout;
    for (QRadioButton* const target : {m_toCenter, m_toUser}) {
        targets->addWidget(target);
        target->setVisible(!productionCenter.isEmpty());
    }
    // Checked before the signal is connected, because updateGuiState uses m_emailLabel, which is
    // still null here. Without a production centre both buttons are hidden, and this leaves the
    // other user as the recipient.
    m_toUser->setChecked(true);
    connect(m_toUser, &QRadioButton::toggled, this, &TShareProjectDialog::updateGuiState);
    column->addLayout(targets);
    recipient->addRow(tr("User email:"), m_email);
    m_emailLabel = recipient->labelForField(m_email);
    column->addLayout(recipient);
    column->addWidget(new QLabel(tr("Write a short message here for the recipient:")));
    column->addWidget(m_message);
    auto* const options = new QHBoxLayout;
    options->addWidget(m_anonymize);
    options->addWidget(m_editable);
    column->addLayout(options);
    auto* const left =
        Named(new QLabel(tr("The recipient gets a copy without name, number and date of birth. Documents, "
                            "report pages and CAD designs aren't in it, since they can bear the name.")),
              "anonymousNote");
    left->setWordWrap(true);
    left->hide();
    // Follows the switch itself, so the note also goes when updateGuiState turns the switch off.
    connect(m_anonymize, &QAbstractButton::toggled, left, &QLabel::setVisible);
    column->addWidget(left);

    const QString text =
        tr("By sharing the project, you explicitly accept the <a href=\"%1\">Privacy Policy</a> and the "
           "<a href=\"%2\">EULA</a>. Please ensure compliance with local data protection regulations.");
    // The leading slash makes resolved keep the server's host and replace the whole path of its
    // address.
    const auto page = [](const char* path) { return ServerApi().resolved(QUrl(path)).toString(); };
    auto* const agreement = new QLabel(text.arg(page("/auth/asset/privacy"), page("/auth/asset/terms")) +
                                       "<span style=\"color:#FF0000;\"> *</span>");
    agreement->setWordWrap(true);
    agreement->setOpenExternalLinks(true);
    auto* const agrees = new QHBoxLayout;
    agrees->addWidget(m_agreement);
    agrees->addWidget(agreement, 1);
    column->addLayout(agrees);

    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    Named(buttons->button(QDialogButtonBox::Ok), "btnOk")->setDefault(true);
    Named(buttons->button(QDialogButtonBox::Cancel), "btnCancel");
    for (QAbstractButton* button : buttons->buttons()) button->setIcon({});
    connect(buttons, &QDialogButtonBox::accepted, this, &TShareProjectDialog::okClicked);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    column->addWidget(buttons);

    client.Start<QList<ssc::User>>(ssc::calls::KnownUsers(), this, [this](const Result<QList<ssc::User>>& users) {
        if (!users) return;
        // The user may have begun to type before the answer came. The first item added to an empty
        // combo box becomes the current one and fills the field, so the typed text, even an empty
        // one, is put back after the loop. If the request fails, the address can still be typed.
        const QString typed = m_email->currentText();
        for (const ssc::User& user : *users) m_email->addItem(user.username);
        m_email->setEditText(typed);
    });
}

/// The centre works for this patient, so it has to know him.
void TShareProjectDialog::updateGuiState() {
    // Listening to one of the two buttons is enough: they exclude each other, so this one toggles
    // at each change.
    const bool toUser = m_toUser->isChecked();
    m_email->setVisible(toUser);
    m_emailLabel->setVisible(toUser);
    // Set on each change of recipient, in both directions: a centre gets an editable project, and
    // a user's earlier "not editable" is forgotten.
    m_editable->setChecked(true);
    m_editable->setEnabled(toUser);
    m_anonymize->setEnabled(toUser);
    // Disabling the switch isn't enough, since choice reads its state even when it is disabled.
    if (!toUser) m_anonymize->setChecked(false);
}

void TShareProjectDialog::okClicked() {
    // Names the first thing that is missing, in the order agreement, address, message. Spaces
    // alone don't count as an address, but they do as a message. The address is needed only for
    // another user, and its form isn't checked.
    const QString missing = !m_agreement->isChecked() ? tr("Please accept the Privacy Policy and EULA to continue.")
                            : m_toUser->isChecked() && m_email->currentText().trimmed().isEmpty()
                                ? tr("Please enter the recipient's email address.")
                            : m_message->toPlainText().isEmpty() ? tr("Please fill in the message for the recipient.")
                                                                 : QString();
    if (missing.isEmpty()) return accept();
    xError::ShowError(missing, tr("Information"), false, this);
}

// Meant to be read after the dialog was accepted; before that the address and message may be
// empty. For a centre, anonymize is false and editable true, as updateGuiState has set them.
ssc::calls::ShareWith TShareProjectDialog::choice() const {
    return {m_toUser->isChecked() ? m_email->currentText().trimmed() : m_productionCenter, m_message->toPlainText(),
            m_anonymize->isChecked(), m_editable->isChecked()};
}
