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
      m_settingsButton(Named(new TButton("TB_29_a", "TB_29_a", this), "settingsButton")) {
    setObjectName("mainToolbar");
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
    for (const auto& [icon, data, text] : actions)
        if (icon)
            m_importMenu->addAction(ThemedIcon(icon), text)->setData(QString(data));
        else
            m_importMenu->addSeparator();

    for (const auto& [button, text] :
         {std::pair(m_importButton, tr("Import")), std::pair(m_settingsButton, tr("Settings"))}) {
        button->setProperty("mainToolbarButton", true);
        initButtonAppearance(button, text);
        button->setIconStandard();
        addButton(button, false);
    }
    m_importButton->setPopup(m_importMenu);
}
