#pragma once

#include "foundation/widgets/TMainToolbar.h"

class QMenu;

/// The toolbar of the patient browser.
class TVexelOpenToolbar : public TMainToolbar {
    Q_OBJECT
public:
    explicit TVexelOpenToolbar(QWidget* parent = nullptr);

    /// Each action's data says what to import: "import_file", "import_zip", "import_directory" or
    /// "import_directory_axial".
    QMenu* importMenu() const { return m_importMenu; }
    TButton* importButton() const { return m_importButton; }
    TButton* settingsButton() const { return m_settingsButton; }

private:
    QMenu* m_importMenu;
    TButton* m_importButton;
    TButton* m_settingsButton;
};
