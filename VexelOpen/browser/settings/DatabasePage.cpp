/*
 * Shows where the patient database and its backups are and starts the tasks that concern the whole
 * database. The work and its questions are in DatabaseTasks; this page calls it, reads the folders
 * and the backup date again afterwards, and emits a signal when the result says that something
 * changed. The backup options are written as soon as they are touched.
 */
#include "VexelOpen/browser/settings/DatabasePage.h"

#include <QGridLayout>
#include <QLabel>

#include "VexelOpen/browser/settings/DatabaseTasks.h"
#include "VexelOpen/browser/settings/SettingsPage.h"
#include "VexelOpen/study/TDatabase.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/TSwitcher.h"

using namespace SettingsPage;

DatabasePage::DatabasePage(TDatabase& database) : m_database(database) {
    QVBoxLayout* const page = Column(this);
    // Common end of the folder and deletion tasks. The labels are refreshed even when nothing
    // changed; only a true result is announced. The handlers hold a copy of this local lambda.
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
    AddRow(grid, {Button("zipEveryPatient", tr("Export all patients"), this,
                         [this] { DatabaseTasks::exportEachPatient(m_database, this); }),
                  Button("emptyDBBtn", tr("Empty database"), this,
                         [=, this] { change(DatabaseTasks::deleteAll(m_database, this)); })});
    page->addStretch();
    // Has to come last, since it fills all three labels, one of which is made in AddBackups().
    ShowPlaces();
}

void DatabasePage::AddBackups(QGridLayout* grid) {
    // Makes a handler that stores its value under the key. Only the pointer to the key is kept, so
    // it has to be a string literal. A toggled switch arrives as 0 or 1, and DatabaseTasks counts
    // 1 as on.
    const auto store = [](const char* key) {
        return [key](int value) { DatabaseTasks::Places().setValue(QString("DataBase/") + key, value); };
    };
    const QSettings places = DatabaseTasks::Places();
    auto* const periodic = Switch("dbPeriodicCB", tr("Perform Backup every"), DatabaseTasks::IsPeriodic());
    auto* const days = Named(new WholeNumberBox, "dbPeriod");
    days->setRange(1, 99);
    days->setValue(places.value("DataBase/DBBackupInterval", 7).toInt());
    days->setSuffix(' ' + tr("day(s)"));
    auto* const whole = Switch("dbBackupDatabaseCB", tr("Backup Patient Database"), DatabaseTasks::SavesPatients());
    // The handlers are connected after the controls have their stored values, so showing the page
    // writes nothing.
    connect(periodic, &TSwitcher::toggled, this, store("PeriodicBackup"));
    // Must stay after the connection that stores PeriodicBackup, because slots run in the order of
    // connection and SavesPatients() falls back to that value while DatabaseBackup isn't stored.
    // With neither stored, switching this on stores 1, SavesPatients() becomes true and the second
    // switch follows; its own handler then stores that as a choice.
    connect(periodic, &TSwitcher::toggled, whole, [whole] { whole->setChecked(DatabaseTasks::SavesPatients()); });
    connect(days, QOverload<int>::of(&QSpinBox::valueChanged), this, store("DBBackupInterval"));
    connect(whole, &TSwitcher::toggled, this, store("DatabaseBackup"));

    AddRow(grid, {periodic, days});
    AddRow(grid, {whole});
    auto* const last = new QHBoxLayout;
    last->setSpacing(adjustWidth(12));
    last->addWidget(new QLabel(tr("Last backup performed on:")));
    last->addWidget(m_lastBackup = Named(new QLabel, "lastBackupDate"));
    last->addStretch();
    last->addWidget(Button("backupNowBtn", tr("Backup"), this, [this] {
        DatabaseTasks::backupNow(m_database, this);
        ShowPlaces();
    }));
    last->addWidget(Button("restoreDBBtn", tr("Restore"), this, &DatabasePage::Restore));
    grid->addLayout(last, grid->rowCount(), 0, 1, 2);
}

void DatabasePage::ShowPlaces() {
    m_databaseFolder->setText(m_database.folder());
    m_backupFolder->setText(DatabaseTasks::BackupFolder());
    m_lastBackup->setText(DatabaseTasks::LastBackup());
}

// Refreshes the labels before either signal goes out. At most one is emitted; a restore that was
// declined or failed emits none.
void DatabasePage::Restore() {
    const DatabaseTasks::Restored restored = DatabaseTasks::restore(m_database, this);
    ShowPlaces();
    if (restored == DatabaseTasks::Restored::Database) emit databaseChanged();
    if (restored == DatabaseTasks::Restored::Settings) emit settingsRestored();
}
