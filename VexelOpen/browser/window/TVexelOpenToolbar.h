#pragma once

#include <functional>

#include "foundation/widgets/TMainToolbar.h"

class QMenu;

/// The toolbar of the patient browser.
class TVexelOpenToolbar : public TMainToolbar {
    Q_OBJECT
public:
    explicit TVexelOpenToolbar(QWidget* parent = nullptr);

    /// Each action's data says what to import: "import_file", "import_zip", "import_directory" or
    /// "import_directory_axial"; for one patient also "import_pictures", "import_documents", "import_scanner",
    /// "create_cad", "create_decoding", "create_try_in", "import_itero", "import_3shape", "import_object:" and what a
    /// surface shows, or "double_scan:", one of the first and third, and the jaw of a prosthesis.
    QMenu* importMenu() const { return m_importMenu; }
    /// What doesn't say whose it is, is only offered where a patient was chosen. Ticks tell what he has already:
    /// `isThere` gets an action's data.
    void OfferObjects(bool on, const std::function<bool(const QString& what)>& isThere = {});
    /// The portals of scanner makers are reached through the cloud server.
    void SetOnline(bool isOnline) { m_isOnline = isOnline; }
    TButton* importButton() const { return m_importButton; }
    TButton* settingsButton() const { return m_settingsButton; }
    /// The cloud's account; hidden until it says something.
    TButton* accountButton() const { return m_accountButton; }
    void ShowAccount(const QString& text);

private:
    QMenu* m_importMenu;
    QList<QAction*> m_forOnePatient, m_portals;
    bool m_isOnline = false;
    TButton* m_importButton;
    TButton* m_settingsButton;
    TButton* m_accountButton;
};
