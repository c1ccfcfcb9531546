/*
 * Collects an upper and a lower half of a connector from STL files and shows them together. Load
 * does the work for both buttons: it reads a file, stores it in its half, and redraws the preview.
 * OK is enabled once both halves are present. The meshes serve the preview, while GetFiles hands
 * out the paths.
 */
#include "VexelView/cad/libraries/TAddConnectorToLibraryWidget.h"

#include <QCheckBox>
#include <QDir>
#include <QFileDialog>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>

#include "VexelCAD/io/meshes/MeshLoaders.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelView/cad/libraries/CataloguePreview.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"

// Where the settings keep the folder of the last file. Both halves share it.
static const char group[] = "ConnectorLibrary", key[] = "Path";

TAddConnectorToLibraryWidget::TAddConnectorToLibraryWidget(QWidget* parent)
    : QDialog(parent),
      m_scaling(Named(new QCheckBox(tr("Enable Scaling")), "chkEnableScaling")),
      m_preview(new CataloguePreview(this)) {
    setObjectName("AddConnectorToLibraryWidget");
    setWindowTitle(tr("Add Custom Connector"));
    auto* const column = new QVBoxLayout(this);
    auto* const row = new QHBoxLayout;
    column->addLayout(row, 1);
    auto* const left = new QVBoxLayout;
    row->addLayout(left, 1);
    const auto add = [&](std::size_t half, const QString& title, const char* name, const QString& load,
                         const QString& hint) {
        // The object names come from one stem: "UpperPart" gives lblUpperPart,
        // lblSelectedUpperPart and btnLoadUpperPart.
        page::Section(left, (QByteArray("lbl") + name).constData(), title);
        m_halves[half].label = page::Text(left, (QByteArray("lblSelected") + name).constData(), hint);
        connect(
            page::Button(left, (QByteArray("btnLoad") + name).constData(), load), &QToolButton::clicked, this,
            [this, half] { Load(half); }, Qt::QueuedConnection);
    };
    add(0, tr("Upper Part:"), "UpperPart", tr("Load Upper Part"), tr("Select STL file of the upper part"));
    add(1, tr("Lower Part:"), "LowerPart", tr("Load Lower Part"), tr("Select STL file of the lower part"));
    m_scaling->setChecked(true);
    left->addWidget(m_scaling);
    left->addStretch();
    row->addWidget(m_preview, 2);
    column->addLayout(AnswerButtons(*this));
    // The button is looked up by its name, so AnswerButtons has to come first.
    m_ok = findChild<QPushButton*>("okButton");
    m_ok->setEnabled(false);
    resize(840, 480);
}

bool TAddConnectorToLibraryWidget::GetScaling() const {
    return m_scaling->isChecked();
}

// The half is changed only after the file was read, so a cancelled choice or a failed read leaves
// the earlier file, mesh and label together as they were.
void TAddConnectorToLibraryWidget::Load(std::size_t half) {
    const QString file = QFileDialog::getOpenFileName(
        this, tr("Open 3D Object"), ReadStringSetting(group, key, QDir::homePath()), tr("STL (*.stl)"));
    if (file.isEmpty()) return;
    // Stored before reading, so the next choice begins in this folder even when the file turns out
    // to be unreadable.
    WriteStringSetting(group, key, QFileInfo(file).absolutePath());
    std::shared_ptr<xPolyData> mesh(MakePolyData());
    const Status read =
        RunWithProgress(tr("Open 3D Object"), [&](Job&) { return xFileUtils::STLLoad(file, mesh.get(), true); });
    if (!Succeeded(read, tr("Error"), this)) return;
    m_halves[half].file = file;
    m_halves[half].mesh = mesh;
    m_halves[half].label->setText(QFileInfo(file).fileName());
    // The preview is built anew from both halves, each coloured by its own type. With just the
    // upper half loaded there is one body for two halves, and OK stays disabled; loading a half
    // again replaces its body and keeps the count.
    std::vector<Catalogue::Body> bodies;
    for (const auto& [one, type] : {std::pair(&m_halves[0], 167), {&m_halves[1], 168}})
        if (one->mesh) bodies.push_back({one->mesh, xColor::Palette(TCADObjectType{type})});
    m_preview->Show(bodies);
    m_ok->setEnabled(bodies.size() == m_halves.size());
}
