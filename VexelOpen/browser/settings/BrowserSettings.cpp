#include "VexelOpen/browser/settings/BrowserSettings.h"

#include <QComboBox>
#include <QDesktopServices>
#include <QFrame>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>
#include <QTabBar>
#include <QTabWidget>
#include <QUrl>

#include "VexelOpen/browser/settings/DatabaseTasks.h"
#include "VexelOpen/browser/settings/Languages.h"
#include "VexelOpen/study/TDatabase.h"
#include "foundation/build/BuildInfo.h"
#include "foundation/paths/Paths.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Labels.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/TSwitcher.h"
#include "foundation/widgets/xColorScheme.h"
#include "foundation/widgets/xError.h"

namespace {

QVBoxLayout* Page() {
    auto* const column = new QVBoxLayout(new QWidget);
    column->setContentsMargins(0, adjustHeight(12), 0, 0);
    column->setSpacing(adjustHeight(10));
    return column;
}

QGridLayout* Group(QVBoxLayout* page, const QString& title) {
    auto* const head = new QFrame;
    head->setProperty("groupHeaderFrame", true);
    auto* const row = new QHBoxLayout(head);
    row->setContentsMargins(0, adjustHeight(4), 0, adjustHeight(4));
    row->addWidget(new QLabel(title));
    page->addWidget(head);
    auto* const grid = new QGridLayout;
    grid->setHorizontalSpacing(adjustWidth(12));
    grid->setVerticalSpacing(adjustHeight(10));
    grid->setColumnStretch(0, 1);
    page->addLayout(grid);
    return grid;
}

TSwitcher* Switch(const char* name, const QString& text, bool isOn) {
    auto* const control = Named(new TSwitcher, name);
    control->setText(text);
    control->setChecked(isOn);
    return control;
}

template <class Context, class Slot>
QPushButton* Button(const char* name, const QString& text, const Context* context, Slot slot) {
    auto* const button = Named(new QPushButton(text), name);
    button->setAutoDefault(false);
    button->setMinimumWidth(adjustWidth(120));
    QObject::connect(button, &QPushButton::clicked, context, slot);
    return button;
}

QLabel* Path(const char* name) {
    auto* const label = Named(new QLabel, name);
    label->setTextInteractionFlags(Qt::TextSelectableByMouse);
    label->setWordWrap(true);
    return label;
}

}  // namespace

BrowserSettings::BrowserSettings(TDatabase& database, QWidget* parent) : QDialog(parent), m_database(database) {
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
    const bool isDisc = (database.modeWord() & 1) != 0;
    if (!isDisc) pages->addTab(Named(DatabasePage(), "dbTab"), tr("Database"));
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
    const auto applyTheme = [this] { setFileStylesheet("settings_stylesheet.txt", this); };
    applyTheme();
    connect(xThemeManager::Instance(), &xThemeManager::ThemeChanged, this, applyTheme);
}

// Pages.

QWidget* BrowserSettings::GeneralPage() {
    QVBoxLayout* const page = Page();
    QGridLayout* grid = Group(page, tr("Appearance"));
    AddLanguages(grid);
    AddThemes(grid);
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
    grid->addWidget(Button("btnStlLibrary", tr("STL Library"), this, &BrowserSettings::libraryWanted), 0, 0,
                    Qt::AlignLeft);

    grid = Group(page, tr("Settings files"));
    const auto open = [this](const QString& path) {
        if (!QDesktopServices::openUrl(QUrl::fromLocalFile(path)))
            xError::ShowError(tr("No program opens %1.").arg(path), windowTitle(), false, this);
    };
    auto* const row = new QHBoxLayout;
    row->setSpacing(adjustWidth(12));
    row->addWidget(Button("showSettingsFolderBtn", tr("Show settings folder"), this, [=] { open(HOMEDIR); }));
    row->addWidget(
        Button("showSettingsFileBtn", tr("Show settings file"), this, [=] { open(HOMEDIR + "options.ini"); }));
    row->addStretch();
    grid->addLayout(row, 0, 0);
    page->addStretch();
    return page->parentWidget();
}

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
    const std::tuple<QString, const char*, const char*> others[] = {{tr("Classic"), "custom", "ColorScheme"},
                                                                    {tr("Light"), "light", "ColorSchemeLight"},
                                                                    {tr("Dark"), "dark", "ColorSchemeDark"}};
    for (const auto& [text, id, section] : others)
        if (ExistsSection(section)) m_theme->addItem(text, id);
    m_oldTheme = ReadStringSetting("MainSettings", "ActiveTheme", "default").trimmed();
    m_theme->setCurrentIndex(std::max(0, m_theme->findData(m_oldTheme)));
    connect(m_theme, QOverload<int>::of(&QComboBox::currentIndexChanged), this,
            [this] { xThemeManager::Instance()->ApplyThemeId(m_theme->currentData().toString()); });
    const int row = grid->rowCount();
    grid->addWidget(new QLabel(tr("Select theme: ")), row, 0);
    grid->addWidget(m_theme, row, 1);
}

QWidget* BrowserSettings::DatabasePage() {
    QVBoxLayout* const page = Page();
    const auto change = [this](bool changed) {
        ShowPlaces();
        if (changed) emit databaseChanged();
    };
    QGridLayout* grid = Group(page, tr("Database folder"));
    grid->addWidget(m_databaseFolder = Path("dbPath"), 0, 0);
    grid->addWidget(Button("changeDBPath", tr("Change"), this,
                           [=, this] { change(DatabaseTasks::changeFolder(m_database, this)); }),
                    0, 1);

    grid = Group(page, tr("Backup folder"));
    grid->addWidget(m_backupFolder = Path("dbBackupPath"), 0, 0);
    grid->addWidget(Button("dbBackupPathBtn", tr("Change"), this,
                           [=, this] {
                               DatabaseTasks::chooseBackupFolder(this);
                               change(false);
                           }),
                    0, 1);
    AddBackups(Group(page, tr("Backup Settings")));

    grid = Group(page, tr("Patients"));
    auto* const row = new QHBoxLayout;
    row->setSpacing(adjustWidth(12));
    row->addWidget(Button("zipEveryPatient", tr("Export all patients"), this,
                          [=, this] { DatabaseTasks::exportEachPatient(m_database, this); }));
    row->addWidget(Button("emptyDBBtn", tr("Empty database"), this,
                          [=, this] { change(DatabaseTasks::deleteAll(m_database, this)); }));
    row->addStretch();
    grid->addLayout(row, 0, 0);
    page->addStretch();
    ShowPlaces();
    return page->parentWidget();
}

void BrowserSettings::AddBackups(QGridLayout* grid) {
    const auto store = [](const char* key) {
        return [key](int value) { DatabaseTasks::Places().setValue(QString("DataBase/") + key, value); };
    };
    const QSettings places = DatabaseTasks::Places();
    const int isPeriodic = places.value("DataBase/PeriodicBackup", 0).toInt();
    auto* const periodic = Switch("dbPeriodicCB", tr("Perform Backup every"), isPeriodic == 1);
    auto* const days = Named(new QSpinBox, "dbPeriod");
    days->setRange(1, 99);
    days->setValue(places.value("DataBase/DBBackupInterval", 7).toInt());
    days->setSuffix(' ' + tr("day(s)"));
    auto* const whole = Switch("dbBackupDatabaseCB", tr("Backup Patient Database"),
                               places.value("DataBase/DatabaseBackup", isPeriodic).toInt() == 1);
    connect(periodic, &TSwitcher::toggled, this, store("PeriodicBackup"));
    connect(days, QOverload<int>::of(&QSpinBox::valueChanged), this, store("DBBackupInterval"));
    connect(whole, &TSwitcher::toggled, this, store("DatabaseBackup"));

    auto* const row = new QHBoxLayout;
    row->setSpacing(adjustWidth(12));
    row->addWidget(periodic);
    row->addWidget(days);
    row->addStretch();
    grid->addLayout(row, 0, 0, 1, 2);
    grid->addWidget(whole, 1, 0, 1, 2);
    auto* const last = new QHBoxLayout;
    last->setSpacing(adjustWidth(12));
    last->addWidget(new QLabel(tr("Last backup performed on:")));
    last->addWidget(m_lastBackup = Named(new QLabel, "lastBackupDate"));
    last->addStretch();
    last->addWidget(Button("backupNowBtn", tr("Backup"), this, [this] {
        DatabaseTasks::backupNow(m_database, this);
        ShowPlaces();
    }));
    last->addWidget(Button("restoreDBBtn", tr("Restore"), this, &BrowserSettings::Restore));
    grid->addLayout(last, 2, 0, 1, 2);
}

void BrowserSettings::ShowPlaces() {
    m_databaseFolder->setText(m_database.folder());
    m_backupFolder->setText(DatabaseTasks::BackupFolder());
    m_lastBackup->setText(DatabaseTasks::LastBackup());
}

void BrowserSettings::Restore() {
    const DatabaseTasks::Restored restored = DatabaseTasks::restore(m_database, this);
    ShowPlaces();
    if (restored == DatabaseTasks::Restored::Database) emit databaseChanged();
    if (restored != DatabaseTasks::Restored::Settings) return;
    reject();  // it shows the old ones
    emit restartWanted(tr("Restart is required for this to take effect! Exit the program?"), tr("Restore Settings"));
}

QWidget* BrowserSettings::InfoPage() {
    QVBoxLayout* const page = Page();
    QGridLayout* const grid = Group(page, ReadStringSetting("CompanyInfo", "Title", "Quvero"));
    const std::tuple<const char*, QString, QString> facts[] = {
        {"swVersion", tr("VERSION:"), QString::fromStdString(BuildInfo::getVersion())},
        {"buildDateLbl", tr("Build date:"), BuildInfo::getBuildDate()},
        {"buildIdLbl", tr("Build:"), QString::fromStdString(BuildInfo::getCommitId())},
    };
    int row = 0;
    for (const auto& [name, label, text] : facts) {
        grid->addWidget(new QLabel(label), row, 0);
        grid->addWidget(Path(name), row, 1);
        static_cast<QLabel*>(grid->itemAtPosition(row++, 1)->widget())->setText(text);
    }
    grid->setColumnStretch(0, 0);
    grid->setColumnStretch(1, 1);
    page->addStretch();
    return page->parentWidget();
}

void BrowserSettings::accept() {
    const auto store = [](const char* key, const TSwitcher* control, int standard) {
        const bool changed = (ReadIntegerSetting("MainSettings", key, standard) != 0) != control->isChecked();
        if (changed) WriteIntegerSetting("MainSettings", key, control->isChecked());
        return changed;
    };
    store("UseUSToothMap", m_usesUsTeeth, 0);
    store("MultipleDoctors", m_byDoctors, 0);
    const bool isResized = store("AdjustForResolution", m_adjusts, 1);
    const bool isTranslated = m_language && Languages::Choose(m_language->currentIndex());
    SyncSettings();
    QDialog::accept();
    const QString restart = tr("Restart is required for this to take effect! Exit the program?");
    if (isTranslated)
        emit restartWanted(restart, tr("Language changed!"));
    else if (isResized)
        emit restartWanted(restart, tr("Changed appearance!"));
    else if (m_theme->currentData() != m_oldTheme)
        emit restartWanted(tr("The theme has been changed. For the best experience with the new theme please restart "
                              "the program. Restart now?"),
                           tr("Theme changed!"));
}
