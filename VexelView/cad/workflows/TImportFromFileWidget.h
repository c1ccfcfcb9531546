#pragma once

#include <QDialog>

#include "VexelView/cad/workflows/ScanImport.h"

class QComboBox;
class QFileDialog;
class QToolButton;

/// Looks through folders for scans and shows those that are marked. The user says what they are, and whether they lie
/// where their files have them, as another object does, or are brought onto one next.
class TImportFromFileWidget : public QDialog {
    Q_OBJECT
public:
    /// With a type he isn't asked for one, nor whether he wants more.
    static ScanImport::Choice Ask(const xDocument& document, std::optional<TCADObjectType> type, QWidget* parent);

private:
    TImportFromFileWidget(const xDocument& document, std::optional<TCADObjectType> type, QWidget* parent);
    void AddOptions(const xDocument& document, QBoxLayout& column);
    void AddBrowser(QBoxLayout& column);
    std::optional<TCADObjectType> GetType() const;

    const std::optional<TCADObjectType> m_type;
    bool m_again = false;
    QFileDialog* m_browser;
    QComboBox *cmbObjectType, *cmbSameAs;
    QToolButton *btnMatching, *btnKeepOriginalPosition, *btnSameAs;
};
