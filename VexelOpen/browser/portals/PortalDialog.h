#pragma once

#include <QDialog>

#include "VexelOpen/browser/portals/ScannerPortal.h"

class QComboBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QTableWidget;

/// Lets the user sign in to a scanner maker's portal and fetch one of his cases into a folder. It is accepted when the
/// case is there.
class PortalDialog : public QDialog {
    Q_OBJECT
public:
    PortalDialog(ScannerPortal& portal, const QString& folder, QWidget* parent);

private:
    Result<ScannerPortal::Login> AskPortal();
    void CheckLogin(const QString& failure);
    void Login();
    void ChangeAccount();
    void ShowCases(bool areShown);
    void FillAccounts();
    void FillCases();
    void Search();
    void ShowCase();
    void Import();

    ScannerPortal& m_portal;
    const QString m_folder;
    QLabel* m_status;
    QPushButton *m_login, *m_next, *m_import;
    QWidget* m_browser;
    QComboBox* m_accounts;
    QLineEdit* m_search;
    QTableWidget* m_table;
    QLabel *m_picture, *m_details;
    QList<ScannerPortal::Case> m_cases;
};
