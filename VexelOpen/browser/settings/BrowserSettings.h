#pragma once

#include <QDialog>

class QComboBox;
class QLineEdit;
class QGridLayout;
class QTabWidget;
class TDatabase;
class TSwitcher;

/// The user's preferences for the patient browser, and the care of its database. Themes and what
/// concerns the database take effect at once; the rest is stored by OK.
class BrowserSettings : public QDialog {
    Q_OBJECT
public:
    BrowserSettings(TDatabase& database, QWidget* parent);

    void accept() override;

signals:
    void libraryWanted();
    /// The patient lists show something else now.
    void databaseChanged();
    /// `why` is a question that ends with whether to start the program anew.
    void restartWanted(const QString& why, const QString& title);

private:
    QWidget* GeneralPage();
    void AddDatabasePage(QTabWidget& pages, TDatabase& database);
    QWidget* InfoPage();
    void AddThemes(QGridLayout* grid);
    void AddLanguages(QGridLayout* grid);

    QComboBox *m_language = nullptr, *m_theme;
    QLineEdit* m_reportServer;
    QString m_oldTheme;
    TSwitcher *m_adjusts, *m_usesUsTeeth, *m_byDoctors;
};
