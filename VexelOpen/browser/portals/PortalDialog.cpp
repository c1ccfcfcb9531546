/*
 * Leads the user from signing in to a downloaded case, with two views in one dialog that ShowCases
 * switches: a status text with the login buttons, and the browser with accounts, search, table and
 * preview. An open login goes on to FillAccounts, which calls FillCases, which fills the table and
 * then calls Search and ShowCase. Portal calls run as jobs through RunWithProgress, and their
 * results are handled here afterwards. A table row, an index in m_cases and the portal's case
 * number are the same value, so the table must not be sorted on its own.
 */
#include "VexelOpen/browser/portals/PortalDialog.h"

#include <QComboBox>
#include <QDesktopServices>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTableWidget>
#include <QTimer>
#include <QUrl>
#include <QVBoxLayout>

#include "foundation/jobs/RunWithProgress.h"
#include "foundation/paths/server.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

// The portal is kept by reference and must outlive the dialog. The widgets are made without a
// parent and get one when their layouts are attached below.
PortalDialog::PortalDialog(ScannerPortal& portal, const QString& folder, QWidget* parent)
    : QDialog(parent),
      m_portal(portal),
      m_folder(folder),
      m_status(Named(new QLabel, "label")),
      m_login(Named(new QPushButton(tr("Login with %1").arg(portal.name())), "loginBtn")),
      m_next(Named(new QPushButton(tr("Next")), "nextBtn")),
      m_import(Named(new QPushButton(tr("Import")), "importBtn")),
      m_browser(new QWidget),
      m_accounts(Named(new QComboBox, "clinicCmb")),
      m_search(Named(new QLineEdit, "inputSearch")),
      m_table(Named(new QTableWidget, "tableView")),
      m_picture(Named(new QLabel, "previewLabel")),
      m_details(Named(new QLabel, "descriptionLabel")) {
    setObjectName("portalDialog");
    setWindowTitle(portal.name());
    m_status->setAlignment(Qt::AlignCenter);
    m_status->setWordWrap(true);
    m_search->setPlaceholderText(tr("Search cases"));
    m_search->setClearButtonEnabled(true);
    m_table->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_table->setSelectionMode(QAbstractItemView::SingleSelection);
    m_table->setEditTriggers(QAbstractItemView::NoEditTriggers);
    m_table->verticalHeader()->hide();
    // The column count must be set before the titles, because the table takes titles just for
    // columns it has.
    m_table->setColumnCount(portal.columns().size());
    m_table->setHorizontalHeaderLabels(portal.columns());
    m_table->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    m_picture->setAlignment(Qt::AlignCenter);

    auto* const change = Named(new QPushButton(tr("Change account")), "logoutBtn");
    auto* const above = new QHBoxLayout;
    above->addWidget(m_accounts);
    above->addWidget(m_search, 1);
    above->addWidget(change);
    auto* const side = new QVBoxLayout;
    side->addWidget(m_picture);
    side->addWidget(m_details);
    side->addStretch(1);
    auto* const middle = new QHBoxLayout;
    middle->addWidget(m_table, 1);
    middle->addLayout(side);
    auto* const cases = new QVBoxLayout(m_browser);
    cases->setContentsMargins(0, 0, 0, 0);
    cases->addLayout(above);
    cases->addLayout(middle, 1);

    auto* const close = Named(new QPushButton(tr("Close")), "closeBtn");
    auto* const buttons = new QHBoxLayout;
    buttons->addStretch(1);
    for (QPushButton* const button : {m_login, m_next, m_import, close}) buttons->addWidget(button);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(20, 16, 20, 16);
    column->setSpacing(12);
    column->addWidget(m_status, 1);
    column->addWidget(m_browser, 5);
    // With this the last buttons become children of the dialog. The loop below finds buttons
    // through their parents, so it has to follow all the layouts.
    column->addLayout(buttons);
    // Return belongs to the search.
    for (QPushButton* const button : findChildren<QPushButton*>()) button->setAutoDefault(false);
    resize(adjustWidth(1100), adjustHeight(560));

    connect(m_login, &QPushButton::clicked, this, &PortalDialog::Login);
    connect(m_next, &QPushButton::clicked, this, [this] { CheckLogin(tr("Login failed, please try again")); });
    connect(m_import, &QPushButton::clicked, this, &PortalDialog::Import);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    connect(change, &QPushButton::clicked, this, &PortalDialog::ChangeAccount);
    // The signal activated comes from the user's choice alone, so filling the box in FillAccounts
    // doesn't load cases by itself.
    connect(m_accounts, QOverload<int>::of(&QComboBox::activated), this, &PortalDialog::FillCases);
    connect(m_search, &QLineEdit::textChanged, this, &PortalDialog::Search);
    connect(m_table, &QTableWidget::itemSelectionChanged, this, &PortalDialog::ShowCase);
    ShowCases(false);
    // Put off until the event loop runs, so that the constructor is finished before the first call
    // to the portal shows its progress.
    QTimer::singleShot(0, this,
                       [this] { CheckLogin(tr("Please login to your %1 account to continue").arg(m_portal.name())); });
}

void PortalDialog::ShowCases(bool areShown) {
    m_browser->setVisible(areShown);
    m_import->setVisible(areShown);
    m_status->setVisible(!areShown);
    m_login->setVisible(!areShown);
    // Login shows this button again once the sign-in page has been opened.
    m_next->hide();
}

Result<ScannerPortal::Login> PortalDialog::AskPortal() {
    return RunWithProgress(tr("Please wait"), [this](Job& job) { return m_portal.CheckLogin(job); });
}

// The failure text is for a portal that answered but isn't signed in; when the call itself fails,
// its own error is shown instead. An open login goes straight on to the accounts, whose view hides
// the status.
void PortalDialog::CheckLogin(const QString& failure) {
    const Result<ScannerPortal::Login> login = AskPortal();
    m_status->setText(login ? failure : QString::fromStdString(login.error().text));
    if (login && login->isOpen) FillAccounts();
}

void PortalDialog::Login() {
    // The portal is asked anew, since the user may have signed in meanwhile and the page to open
    // comes with this answer.
    const Result<ScannerPortal::Login> login = AskPortal();
    if (login && login->isOpen) return FillAccounts();
    // The order matters: the page is read only from a good result, and goes to the web browser
    // only if IsSafeAddress accepts it.
    if (!login || !IsSafeAddress(login->page) || !QDesktopServices::openUrl(login->page)) {
        m_status->setText(tr("Unable to start login, please try again"));
        return;
    }
    m_login->hide();
    m_next->show();
    m_status->setText(tr("After you've logged in, please click next"));
}

void PortalDialog::ChangeAccount() {
    const Status left = RunWithProgress(tr("Please wait"), [this](Job& job) { return m_portal.Leave(job); });
    // If leaving fails, the view stays as it is, with its accounts and cases.
    if (!Succeeded(left, windowTitle(), this)) return;
    ShowCases(false);
    CheckLogin(tr("Please login to your %1 account to continue").arg(m_portal.name()));
}

void PortalDialog::FillAccounts() {
    const auto accounts = RunWithProgress(tr("Please wait"), [this](Job& job) { return m_portal.FindAccounts(job); });
    if (!Succeeded(accounts, windowTitle(), this)) return;
    ShowCases(true);
    m_accounts->clear();
    m_accounts->addItems(*accounts);
    // Some portals don't tell accounts apart and return an empty list; the box is then hidden and
    // its index is -1, which FillCases passes on.
    m_accounts->setVisible(!accounts->isEmpty());
    FillCases();
}

// Loads the cases of the current account. A failed call leaves an empty list, so that no rows of
// another account remain whose numbers the portal would take for different cases.
void PortalDialog::FillCases() {
    const int account = m_accounts->currentIndex();
    auto cases = RunWithProgress(tr("Loading cases"), [&](Job& job) { return m_portal.FindCases(account, job); });
    m_cases = cases ? std::move(*cases) : QList<ScannerPortal::Case>();
    // Going through zero rows deletes the old items and drops the selection and the hidden state
    // of old rows.
    m_table->setRowCount(0);
    m_table->setRowCount(m_cases.size());
    for (int row = 0; row < m_cases.size(); ++row)
        for (int i = 0; i < m_table->columnCount(); ++i)
            m_table->setItem(row, i, new QTableWidgetItem(m_cases[row].texts.value(i)));
    // The search text outlives a change of account and has to be applied to the new rows.
    Search();
    ShowCase();
    Succeeded(cases, windowTitle(), this);
}

void PortalDialog::Search() {
    const QString text = m_search->text().trimmed();
    // The texts are joined with line breaks so that a match can't run across two columns: "Ann"
    // next to "12" isn't found by "n1". An empty search text is contained in every row and so
    // shows them all.
    for (int row = 0; row < m_cases.size(); ++row)
        m_table->setRowHidden(row, !m_cases[row].texts.join('\n').contains(text, Qt::CaseInsensitive));
}

void PortalDialog::ShowCase() {
    // Holds the cells of one row, as the table selects whole rows and one at a time; the first
    // cell is enough to tell the row.
    const QList<QTableWidgetItem*> chosen = m_table->selectedItems();
    m_import->setEnabled(!chosen.isEmpty());
    m_picture->clear();
    m_details->setText(m_cases.isEmpty() ? tr("No cases found") : QString());
    if (chosen.isEmpty()) return;
    const int row = chosen.front()->row();
    m_details->setText(m_cases[row].details);
    // There are three outcomes: an error puts a text in the picture's place, a null picture means
    // the portal has none and leaves it blank, and a real one is scaled to fit. In a box of 440 by
    // 320, a picture of 880 by 480 becomes 440 by 240.
    const auto picture =
        RunWithProgress(tr("Loading preview"), [&](Job& job) { return m_portal.GetPicture(row, job); });
    if (!picture)
        m_picture->setText(tr("Error loading preview"));
    else if (!picture->isNull())
        m_picture->setPixmap(
            QPixmap::fromImage(picture->scaled(adjustSz({440, 320}), Qt::KeepAspectRatio, Qt::SmoothTransformation)));
}

void PortalDialog::Import() {
    const QList<QTableWidgetItem*> chosen = m_table->selectedItems();
    // Search hides rows without changing the selection, so the chosen case may be out of sight;
    // such a case isn't fetched.
    if (chosen.isEmpty() || m_table->isRowHidden(chosen.front()->row())) return;
    const int row = chosen.front()->row();
    const Status fetched = RunWithProgress(tr("Downloading order files ..."),
                                           [&](Job& job) { return m_portal.Fetch(row, m_folder, job); });
    // After a failure the dialog stays open, so the user can try again or choose another case.
    if (Succeeded(fetched, windowTitle(), this)) accept();
}
