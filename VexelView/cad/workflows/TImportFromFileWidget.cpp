/*
 * Asks for mesh or volume files in a browser embedded in the dialog, next to a preview of the
 * marked ones, together with their type and the way they are to be placed. Ask answers from a
 * recording if there is one; otherwise it runs the dialog and packs the state of its widgets into
 * a ScanImport::Choice. A type given by the caller hides the question about it, and GetType then
 * returns that type whatever the hidden list says.
 */
#include "VexelView/cad/workflows/TImportFromFileWidget.h"

#include <QComboBox>
#include <QDir>
#include <QFileDialog>
#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/volumes/VolumeFile.h"
#include "VexelView/cad/workflows/EmbeddedBrowser.h"
#include "VexelView/cad/workflows/MarkedPreview.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/recorder/QEventLoggerFileDialog.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xBackgroundOverlay.h"

TImportFromFileWidget::TImportFromFileWidget(const xDocument& document, std::optional<TCADObjectType> type,
                                             QWidget* parent)
    : QDialog(parent), m_type(type) {
    setObjectName("ImportFromFileWidget");
    setWindowTitle(tr("Import Scans"));
    auto* const row = new QHBoxLayout(this);
    auto* const column = new QVBoxLayout;
    row->addLayout(column, 2);
    AddOptions(document, *column);
    // Has to come before the preview and the import buttons, as both are handed the browser it
    // makes.
    AddBrowser(*column);
    const auto read = [](const QString& file, Job& job) { return xFileUtils::ImportMeshFiles({file}, {}, job); };
    // The type is looked up each time an object is made, not when the dialog opens. With none
    // chosen it is worked out from the mesh and the file.
    const auto make = [this](const xFileUtils::ImportedMesh& one, const QString& file) {
        const auto type = GetType();
        return ScanImport::Object(one, type ? *type : ScanImport::TypeOf(*one.content.mesh, file), file);
    };
    row->addWidget(new MarkedPreview(*m_browser, read, make, this), 1);

    AddImportButtons(*this, *column, *m_browser, m_again)->setVisible(!type);
    resize(adjustSz({1200, 800}).boundedTo(parent->window()->size() * 0.92));
}

void TImportFromFileWidget::AddOptions(const xDocument& document, QBoxLayout& column) {
    auto* const types = new QHBoxLayout;
    column.addLayout(types);
    auto* const label = Named(new QLabel(tr("Object Type:")), "lblObjectType");
    types->addWidget(label);
    types->addWidget(cmbObjectType = Named(new QComboBox, "cmbObjectType"), 1);
    // The -1 stands for no fixed type: GetType turns it into nullopt.
    cmbObjectType->addItem(tr("Upper or Lower Jaw"), -1);
    for (const TCADObjectType type : ScanImport::Offered)
        cmbObjectType->addItem(tr(GetObjectTypeInfo(type).name), static_cast<int>(type));
    label->setVisible(!m_type);
    cmbObjectType->setVisible(!m_type);

    auto* const places = new QHBoxLayout;
    column.addLayout(places);
    btnMatching = page::Button(places, "btnMatching", tr("Matching"), true);
    btnKeepOriginalPosition = page::Button(places, "btnKeepOriginalPosition", tr("Keep Original Position"), true);
    btnSameAs = page::Button(places, "btnSameAs", tr("Same As"), true);
    places->addWidget(cmbSameAs = Named(new QComboBox, "cmbSameAs"), 1);
    // Auxiliary objects, those that aren't saved and pictures can't serve as a model for the
    // position.
    for (const auto& object : document.GetVisualObjects())
        if (!object->GetAuxiliary() && !object->GetDisableSave() && !IsPicture(object->GetType()))
            cmbSameAs->addItem(object->GetDisplayText(), object->GetId());
    for (QToolButton* const way : {btnMatching, btnKeepOriginalPosition, btnSameAs}) way->setAutoExclusive(true);
    btnKeepOriginalPosition->setChecked(true);
    // Both ways need an object to go by; with none in the list only the original position is left.
    btnSameAs->setEnabled(cmbSameAs->count() > 0);
    btnMatching->setEnabled(cmbSameAs->count() > 0);
    btnMatching->setVisible(!m_type);
    // Fits the start, where btnSameAs isn't checked; from then on its toggled signal keeps the
    // list in step.
    cmbSameAs->setEnabled(false);
    connect(btnSameAs, &QToolButton::toggled, cmbSameAs, &QComboBox::setEnabled);
}

void TImportFromFileWidget::AddBrowser(QBoxLayout& column) {
    m_browser = AddEmbeddedBrowser(
        *this, column, tr("Open Mesh"), ReadStringSetting("ImportFromFile", "Path", QDir::homePath()),
        xFileUtils::MeshFileFilter(tr("Mesh Files")) + ";;" + xFileUtils::VolumeFile::Filter(tr("Volume Files")));
}

std::optional<TCADObjectType> TImportFromFileWidget::GetType() const {
    if (m_type) return m_type;
    const int chosen = cmbObjectType->currentData().toInt();
    return chosen < 0 ? std::nullopt : std::optional(TCADObjectType(chosen));
}

ScanImport::Choice TImportFromFileWidget::Ask(const xDocument& document, std::optional<TCADObjectType> type,
                                              QWidget* parent) {
    // A recorded answer takes the place of the dialog, and the rest of the choice keeps its
    // defaults.
    if (const auto answer = QEventLoggerFileDialog::replayOpenFileNames(tr("Open Mesh"), nullptr))
        return {*answer, type};
    TImportFromFileWidget dialog(document, type, parent);
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    const bool accepted = dialog.exec() == Accepted;
    // Stored even when he cancels, so the next import opens in the folder he got to.
    WriteStringSetting("ImportFromFile", "Path", dialog.m_browser->directory().absolutePath());
    if (!accepted) return {};
    // The list has a current item even when another way is checked, so the button decides whether
    // it counts.
    const xVisualObject* const like =
        dialog.btnSameAs->isChecked() ? document.GetVisualObjectById(dialog.cmbSameAs->currentData().toInt()) : nullptr;
    return {dialog.m_browser->selectedFiles(), dialog.GetType(), like, dialog.m_again, dialog.btnMatching->isChecked()};
}
