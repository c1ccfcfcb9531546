#pragma once

#include <QWidget>

class QGridLayout;
class QLabel;
class TDatabase;

/// Where the patient database is, its backups, and what concerns all patients. Everything here is done at once.
class DatabasePage : public QWidget {
    Q_OBJECT
public:
    explicit DatabasePage(TDatabase& database);

signals:
    /// The patient lists show something else now.
    void databaseChanged();
    void settingsRestored();

private:
    void AddBackups(QGridLayout* grid);
    void ShowPlaces();
    void Restore();

    TDatabase& m_database;
    QLabel *m_databaseFolder, *m_backupFolder, *m_lastBackup;
};
