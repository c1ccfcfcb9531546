/*
 * Builds the import menu and the three buttons of the browser's toolbar. It imports nothing
 * itself: an entry that can be chosen carries a string as its data, and whoever listens to the
 * menu decides by that string what to do. While the constructor fills the menu, it collects the
 * entries that need a patient in m_forOnePatient, and those of them that also need the cloud in
 * m_portals. OfferObjects later shows or hides the collected entries and sets the ticks, going by
 * the online flag that SetOnline has stored.
 */
#include "VexelOpen/browser/window/TVexelOpenToolbar.h"

#include <QLabel>
#include <QMenu>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TButton.h"

TVexelOpenToolbar::TVexelOpenToolbar(QWidget* parent)
    : TMainToolbar(parent),
      m_importMenu(new QMenu(this)),
      m_importButton(Named(new TButton("TB_26", "TB_26", this), "importButton")),
      m_settingsButton(Named(new TButton("TB_29_a", "TB_29_a", this), "settingsButton")),
      m_accountButton(Named(new TButton("user", "user", this), "accountButton")) {
    setObjectName("mainToolbar");
    // With this policy a right click ends here. It isn't passed on to the main window, whose own
    // menu would let the user hide the toolbar.
    setContextMenuPolicy(Qt::PreventContextMenu);
    ui->leftButtons->hide();
    ui->leftSpacer->hide();
    ui->patientNameLbl->hide();
    ui->titleLbl->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);

    const struct {
        const char *icon, *data;
        QString text;
    } actions[] = {{"file", "import_file", tr("Import DICOM file(s)")},
                   {"zip3", "import_zip", tr("Import series/project ZIP")},
                   {},
                   {"ik_open", "import_directory", tr("Import directory")},
                   {"ik_open", "import_directory_axial", tr("Import directory (only AXIAL)")}};
    // The empty entry {} has a null icon, and that is what makes a separator of it.
    for (const auto& [icon, data, text] : actions)
        if (icon)
            m_importMenu->addAction(ThemedIcon(icon), text)->setData(QString(data));
        else
            m_importMenu->addSeparator();

    QMenu* const objects = m_importMenu->addMenu(ThemedIcon("ik_open"), tr("Import 3D object"));
    // The first text goes untranslated into the action's data and must stay the same in every
    // language; only the second is shown. "Bone Graft" gives "import_object:Bone Graft". "Other"
    // gives "import_object:" with nothing behind the colon, which makes importObject ask for a
    // kind.
    const std::pair<const char*, QString> kinds[] = {{"Marker Scan", tr("3D Marker Scan")},
                                                     {"Waxup-Prosthesis", tr("Wax-up/Prosthesis")},
                                                     {"Anatomy", tr("Anatomy")},
                                                     {"Antagonist", tr("Antagonist")},
                                                     {"Antagonist Waxup", tr("Antagonist Waxup")},
                                                     {"Bone Surface", tr("Bone Surface")},
                                                     {"Bone Graft", tr("Bone Graft")},
                                                     {"Bone Grid", tr("Bone Grid")},
                                                     {"Surgical Guide", tr("Surgical Guide")},
                                                     {"Bone Reduction Guide", tr("Bone Reduction Guide")},
                                                     {"Acrylic Flange", tr("Acrylic Flange")},
                                                     {"Bar", tr("Bar")},
                                                     {"Generic", tr("Generic")},
                                                     {"Face Scan", tr("Face Scan")},
                                                     {"Movement Scan Marker", tr("Movement Scan Marker")},
                                                     {"", tr("Other")}};
    for (const auto& [kind, text] : kinds) objects->addAction(text)->setData(QString("import_object:") + kind);
    m_forOnePatient << objects->menuAction();
    QMenu* const doubleScan = m_importMenu->addMenu(ThemedIcon("ik_open"), tr("Double scan"));
    m_forOnePatient << doubleScan->menuAction();
    for (const auto& [jaw, text] : {std::pair("Upper jaw", tr("Upper jaw prosthesis DICOM")),
                                    std::pair("Lower jaw", tr("Lower jaw prosthesis DICOM"))}) {
        QMenu* const ways = doubleScan->addMenu(text);
        // The way comes before the jaw, as in "double_scan:import_file:Upper jaw".
        // VexelOpen::importMenuPressed takes the parts out by their position, so the order must be
        // the same there.
        for (const auto& [from, name] : {std::pair("import_file", tr("Import file (.dcm/.zip)")),
                                         std::pair("import_directory", tr("Import DICOM folder"))})
            ways->addAction(name)->setData(QString("double_scan:%1:%2").arg(from, jaw));
    }
    const std::tuple<const char*, const char*, QString> files[] = {
        {"ik_imageFromFile", "import_pictures", tr("Import 2D Pics")},
        {"pdf-icon", "import_documents", tr("Import Documents")},
        {"TB_26", "import_scanner", tr("Import from Scanner")},
        {"ik_cloud", "import_itero", tr("Import from iTero")},
        {"ik_cloud", "import_3shape", tr("Import from 3Shape")},
        {"ik_addReconstruction", "create_cad", tr("New CAD Project")},
        {"ik_tessaly", "create_decoding", tr("New Tessaly%1 Conversion").arg(QChar(0xAE))},
        {"IK_TryInRxGuide", "create_try_in", tr("New Try-In/Rx GUIDE")}};
    // The separator before "create_cad" is collected too, so it vanishes together with the entries
    // around it. A portal is recognised by its icon: another entry with "ik_cloud" would also be
    // hidden while offline.
    for (const auto& [icon, data, text] : files) {
        if (qstrcmp(data, "create_cad") == 0) m_forOnePatient << m_importMenu->addSeparator();
        m_forOnePatient << m_importMenu->addAction(ThemedIcon(icon), text);
        m_forOnePatient.back()->setData(QString(data));
        if (qstrcmp(icon, "ik_cloud") == 0) m_portals << m_forOnePatient.back();
    }
    OfferObjects(false);

    for (const auto& [button, text] :
         {std::pair(m_importButton, tr("Import")), std::pair(m_settingsButton, tr("Settings")),
          std::pair(m_accountButton, tr("Click to login"))}) {
        button->setProperty("mainToolbarButton", true);
        initButtonAppearance(button, text);
        button->setIconStandard();
        addButton(button, false);
    }
    m_importButton->setPopup(m_importMenu);
    m_accountButton->hide();
}

void TVexelOpenToolbar::ShowAccount(const QString& text) {
    initButtonAppearance(m_accountButton, text);
    m_accountButton->show();
}

// Ticks are set only in the submenus. findChildren also goes into nested menus, so the two ways
// below each jaw are reached. The entries that open the jaw menus are visited as well and have no
// data, so `isThere` must cope with an empty text. Without `isThere` all these ticks are taken
// away.
void TVexelOpenToolbar::OfferObjects(bool on, const std::function<bool(const QString& what)>& isThere) {
    for (const QMenu* const menu : m_importMenu->findChildren<QMenu*>())
        for (QAction* const action : menu->actions()) {
            const bool there = isThere && isThere(action->data().toString());
            // Only a checkable action can be checked, so this comes first.
            action->setCheckable(there);
            action->setChecked(there);
        }
    // A portal needs both a patient and the cloud. SetOnline only stores its flag, so a change
    // shows at the next call of this method.
    for (QAction* action : m_forOnePatient) action->setVisible(on && (m_isOnline || !m_portals.contains(action)));
}
