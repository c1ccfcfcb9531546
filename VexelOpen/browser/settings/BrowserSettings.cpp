/*
 * Builds the settings dialog as a set of tabs and, on OK, stores what was changed in its controls.
 * The constructor assembles the pages; the controls of the general page are filled from the stored
 * settings as they are made, and accept() compares them with those settings again. A chosen theme
 * and the actions of the database page don't wait for OK. What the dialog can't do itself, such as
 * restarting the program or opening the library, it hands on as signals.
 */
#include "VexelOpen/browser/settings/BrowserSettings.h"

#include <QComboBox>
#include <QDesktopServices>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTabBar>
#include <QTabWidget>
#include <QUrl>

#include "VexelOpen/browser/settings/DatabasePage.h"
#include "VexelOpen/browser/settings/Languages.h"
#include "VexelOpen/browser/settings/SettingsPage.h"
#include "VexelOpen/browser/settings/SharingPage.h"
#include "VexelOpen/study/TDatabase.h"
#include "foundation/build/BuildInfo.h"
#include "foundation/paths/Paths.h"
#include "foundation/paths/server.h"
#include "foundation/reports/CrashHandler.h"
#include "foundation/reports/dialogs/reportIssue.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/xColorScheme.h"
#include "foundation/widgets/xError.h"

using namespace SettingsPage;

BrowserSettings::BrowserSettings(TDatabase& database, QWidget* parent) : QDialog(parent) {
    setObjectName("configDialog");
    setWindowTitle(tr("Settings"));
    setWindowFlag(Qt::WindowContextHelpButtonHint, false);
    setMinimumWidth(adjustWidth(660));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(20, 14, 20, 16);
    column->setSpacing(18);
    auto* const pages = Named(new QTabWidget, "tabWidget");
    pages->setDocumentMode(true);
    pages->tabBar()->setDrawBase(false);
    pages->addTab(Named(GeneralPage(), "generalTab"), tr("General"));
    // When isDisc() is true the page is left out, and with it moving, backup, restore and deletion
    // of the database.
    if (!database.isDisc()) AddDatabasePage(*pages, database);
    if (HasServer()) pages->addTab(Named(MakeSharingPage(), "sharingTab"), tr("Sharing"));
    pages->addTab(Named(InfoPage(), "aboutTab"), tr("Info"));
    column->addWidget(pages, 1);

    auto* const answers = new QHBoxLayout;
    answers->addStretch();
    QPushButton* const ok = Button("okButton", tr("OK"), this, &BrowserSettings::accept);
    ok->setDefault(true);
    answers->addWidget(ok);
    answers->addWidget(Button("cancelButton", tr("Cancel"), this, &QDialog::reject));
    answers->addStretch();
    column->addLayout(answers);
    // Runs once now and again at each ThemeChanged, because choosing a theme in this dialog
    // changes it while the dialog is open.
    const auto applyTheme = [this] { setFileStylesheet("settings_stylesheet.txt", this); };
    applyTheme();
    connect(xThemeManager::Instance(), &xThemeManager::ThemeChanged, this, applyTheme);
}

// Pages.

QWidget* BrowserSettings::GeneralPage() {
    QVBoxLayout* const page = Column(new QWidget);
    QGridLayout* grid = Group(page, tr("Appearance"));
    AddLanguages(grid);
    AddThemes(grid);
    // The fallback 1 has to match the one accept() passes to store() for the same key. If they
    // differed, an untouched switch could count as changed, and for this key that asks for a
    // restart.
    m_adjusts = Switch("adjustToResolution", tr("Adjust appearance to screen resolution"),
                       ReadIntegerSetting("MainSettings", "AdjustForResolution", 1) != 0);
    grid->addWidget(m_adjusts, grid->rowCount(), 0, 1, 2);
    m_usesUsTeeth = Switch("useUSStyleToothMap", tr("Use US style tooth chart"),
                           ReadIntegerSetting("MainSettings", "UseUSToothMap", 0) != 0);
    grid->addWidget(m_usesUsTeeth, grid->rowCount(), 0, 1, 2);
    m_byDoctors = Switch("showMultipleDoctors", tr("Group Patients by Doctors"),
                         ReadIntegerSetting("MainSettings", "MultipleDoctors", 0) != 0);
    grid->addWidget(m_byDoctors, grid->rowCount(), 0, 1, 2);

    grid = Group(page, tr("Implants and parts"));
    // A click is only passed on as a signal; opening the library is up to whoever listens.
    grid->addWidget(Button("btnStlLibrary", tr("STL Library"), this, &BrowserSettings::libraryWanted), 0, 0,
                    Qt::AlignLeft);

    grid = Group(page, tr("Problem reports"));
    // Starts with the address the crash handler uses now. An empty field is a valid choice, which
    // the placeholder explains.
    m_reportServer = Named(new QLineEdit(CrashHandler::serverAddress()), "reportServer");
    m_reportServer->setPlaceholderText(tr("None: reports are saved as files"));
    m_reportServer->setMinimumWidth(adjustWidth(340));
    grid->addWidget(new QLabel(tr("Report server:")), 0, 0);
    grid->addWidget(m_reportServer, 0, 1);
    AddRow(grid, {Button("btnReportIssue", tr("Report Issue"), this, [this] { ReportIssue(this); })});

    grid = Group(page, tr("Settings files"));
    // The click handlers below capture this local lambda by value, since it is gone by the time a
    // button is pressed.
    const auto open = [this](const QString& path) {
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path)))
            xError::ShowError(tr("No program opens %1.").arg(path), windowTitle(), false, this);
    };
    // The file name is appended without a separator, so HOMEDIR has to end with one.
    AddRow(grid,
           {Button("showSettingsFolderBtn", tr("Show settings folder"), this, [=] { open(HOMEDIR); }),
            Button("showSettingsFileBtn", tr("Show settings file"), this, [=] { open(HOMEDIR + "options.ini"); })});
    page->addStretch();
    return page->parentWidget();
}

// With fewer than two languages there is nothing to choose: no box is made and m_language stays
// null, which accept() checks before using it. The position in the box is what accept() gives to
// Languages::Choose(), so the names must stay in the order in which they were read.
void BrowserSettings::AddLanguages(QGridLayout* grid) {
    const Languages languages = Languages::Read();
    if (languages.names.size() < 2) return;
    m_language = Named(new QComboBox, "languageSelect");
    m_language->addItems(languages.names);
    m_language->setCurrentIndex(languages.current);
    grid->addWidget(new QLabel(tr("Select Language:")), 0, 0);
    grid->addWidget(m_language, 0, 1);
}

/// A theme shows itself at once, so that the user can compare.
void BrowserSettings::AddThemes(QGridLayout* grid) {
    m_theme = Named(new QComboBox, "themeSelect");
    m_theme->addItem(tr("Original"), "default");
    // Text, theme id and the settings section that theme needs. A theme is offered only when its
    // section exists; "Original" needs none and is there in any case, so the box is not empty.
    const std::tuple<QString, const char*, const char*> others[] = {{tr("Classic"), "custom", "ColorScheme"},
                                                                    {tr("Light"), "light", "ColorSchemeLight"},
                                                                    {tr("Dark"), "dark", "ColorSchemeDark"}};
    for (const auto& [text, id, section] : others)
        if (ExistsSection(section)) m_theme->addItem(text, id);
    // The theme at the time the dialog opened. accept() compares the selection with it to decide
    // whether to suggest a restart.
    m_oldTheme = ReadStringSetting("MainSettings", "ActiveTheme", "default").trimmed();
    // findData() gives -1 for an id that isn't in the box, and max() turns that into 0, the
    // "Original" entry. With "dark" stored but no ColorSchemeDark section, for example, the box
    // starts at "Original".
    m_theme->setCurrentIndex(std::max(0, m_theme->findData(m_oldTheme)));
    // Connected after the box is filled and set, so that building the page doesn't apply a theme.
    connect(m_theme, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            [this] { xThemeManager::Instance()->ApplyThemeId(m_theme->currentData().toString()); });
    // Taken once for both cells: adding the label makes rowCount() grow, and a second call would
    // put the box one row lower.
    const int row = grid->rowCount();
    grid->addWidget(new QLabel(tr("Select theme: ")), row, 0);
    grid->addWidget(m_theme, row, 1);
}

void BrowserSettings::AddDatabasePage(QTabWidget& pages, TDatabase& database) {
    auto* const page = Named(new DatabasePage(database), "dbTab");
    pages.addTab(page, tr("Database"));
    connect(page, &DatabasePage::databaseChanged, this, &BrowserSettings::databaseChanged);
    // Closes by reject(), because accept() would write the values of the controls over the
    // restored settings. The signal comes after that, so the question isn't asked on top of a
    // dialog with outdated values.
    connect(page, &DatabasePage::settingsRestored, this, [this] {
        reject();  // it shows the old ones
        emit restartWanted(tr("Restart is required for this to take effect! Exit the program?"),
                           tr("Restore Settings"));
    });
}

QWidget* BrowserSettings::InfoPage() {
    QVBoxLayout* const page = Column(new QWidget);
    QGridLayout* const grid = Group(page, ReadStringSetting("CompanyInfo", "Title", "Quvero"));
    // The order here is the order of the rows. A fact with an empty text gets no row, so the last
    // three appear only when the settings have them.
    const std::tuple<const char*, QString, QString> facts[] = {
        {"swVersion", tr("VERSION:"), QString::fromStdString(BuildInfo::getVersion())},
        {"buildDateLbl", tr("Build date:"), BuildInfo::getBuildDate()},
        {"buildIdLbl", tr("Build:"), QString::fromStdString(BuildInfo::getCommitId())},
        // Only who puts it on the market knows these.
        {"udiLbl", tr("UDI:"), ReadStringSetting("CompanyInfo", "UDI", {})},
        {"addresLabel", tr("Manufacturer:"), ReadStringSetting("CompanyInfo", "Manufacturer", {})},
        {"chAddressLabel", tr("Representative:"), ReadStringSetting("CompanyInfo", "Representative", {})},
    };
    int row = 0;
    for (const auto& [name, label, text] : facts) {
        if (text.isEmpty()) continue;
        grid->addWidget(new QLabel(label), row, 0);
        grid->addWidget(Path(name), row, 1);
        // Path() takes just an object name, so the label is fetched back from the grid to get its
        // text. The row advances only here, once both cells are filled, and a skipped fact leaves
        // no gap.
        static_cast<QLabel*>(grid->itemAtPosition(row++, 1)->widget())->setText(text);
    }
    grid->setColumnStretch(0, 0);
    grid->setColumnStretch(1, 1);
    page->addStretch();
    return page->parentWidget();
}

void BrowserSettings::accept() {
    // Writes a switch only when it differs from the stored value and tells whether it did.
    // `standard` is what a missing key counts as: with no AdjustForResolution stored, standard 1
    // and the switch off, (1 != 0) != false is true, so 0 is written and true returned.
    const auto store = [](const char* key, const TSwitcher* control, int standard) {
        const bool changed = (ReadIntegerSetting("MainSettings", key, standard) != 0) != control->isChecked();
        if (changed) WriteIntegerSetting("MainSettings", key, control->isChecked());
        return changed;
    };
    store("UseUSToothMap", m_usesUsTeeth, 0);
    store("MultipleDoctors", m_byDoctors, 0);
    // Trimmed, so that blanks around the address don't count as a change. A new address is both
    // stored and given to the running crash handler, so it needs no restart.
    const QString server = m_reportServer->text().trimmed();
    if (server != CrashHandler::serverAddress()) {
        WriteStringSetting("Reports", "Server", server);
        CrashHandler::setServerAddress(server);
    }
    // This and the language are stored before the choice of question below, so that both are kept
    // although only one question is asked.
    const bool isResized = store("AdjustForResolution", m_adjusts, 1);
    const bool isTranslated = m_language && Languages::Choose(m_language->currentIndex());
    // Written out before any restart is requested, since the receiver of that signal may end the
    // program.
    SyncSettings();
    QDialog::accept();
    const QString restart = tr("Restart is required for this to take effect! Exit the program?");
    // At most one question is asked, for the first change that applies: language, then appearance,
    // then theme. If language and theme were both changed, only "Language changed!" appears.
    if (isTranslated)
        emit restartWanted(restart, tr("Language changed!"));
    else if (isResized)
        emit restartWanted(restart, tr("Changed appearance!"));
    else if (m_theme->currentData() != m_oldTheme)
        emit restartWanted(tr("The theme has been changed. For the best experience with the new theme please restart "
                              "the program. Restart now?"),
                           tr("Theme changed!"));
}
