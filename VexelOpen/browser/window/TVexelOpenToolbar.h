#pragma once

#include "foundation/widgets/TMainToolbar.h"

class QMenu;

/// The toolbar of the patient browser.
class TVexelOpenToolbar : public TMainToolbar {
    Q_OBJECT
public:
    explicit TVexelOpenToolbar(QWidget* parent = nullptr);

    /// Each action's data says what to import: "import_file", "import_zip", "import_directory" or
    /// "import_directory_axial", or "import_object:" and what a surface shows.
    QMenu* importMenu() const { return m_importMenu; }
    /// Surfaces belong to a patient, so they are only offered where one was chosen.
    void OfferObjects(bool on);
    TButton* importButton() const { return m_importButton; }
    TButton* settingsButton() const { return m_settingsButton; }

private:
    QMenu *m_importMenu, *m_objectMenu = nullptr;
    TButton* m_importButton;
    TButton* m_settingsButton;
};
