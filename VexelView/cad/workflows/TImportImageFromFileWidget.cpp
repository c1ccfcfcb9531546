/*
 * Lets the user mark picture files in an embedded browser with a preview beside it, and gives back
 * each file with the side he chose. Ask takes a recorded answer if there is one; otherwise it
 * shows the dialog and reads the browser and the orientation buttons once he has accepted.
 */
#include "VexelView/cad/workflows/TImportImageFromFileWidget.h"

#include <QFileDialog>
#include <QStandardPaths>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/ImportedObject.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelView/cad/workflows/EmbeddedBrowser.h"
#include "VexelView/cad/workflows/MarkedPreview.h"
#include "VexelView/cad/workflows/TImageOrientationWidget.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/recorder/QEventLoggerFileDialog.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xBackgroundOverlay.h"

TImportImageFromFileWidget::TImportImageFromFileWidget(QWidget* parent) : QDialog(parent) {
    setObjectName("ImportImageFromFileWidget");
    setWindowTitle(tr("Import Picture"));
    auto* const row = new QHBoxLayout(this);
    auto* const column = new QVBoxLayout;
    row->addLayout(column, 2);
    page::Text(column, "lblImageOrientation", tr("Picture Orientation:"));
    column->addWidget(m_side = new TImageOrientationWidget(72, this));
    m_browser = AddEmbeddedBrowser(*this, *column, tr("Open Picture"),
                                   ReadStringSetting("ImportFromFile", "PicturePath",
                                                     QStandardPaths::writableLocation(QStandardPaths::DesktopLocation)),
                                   tr("Picture Files") + " (*.bmp *.jpg *.jpeg *.png *.heic)");
    // The preview takes each picture as a front one: the side chosen above is applied only when
    // Ask builds the result.
    const auto read = [](const QString& file, Job&) {
        return PictureImport::Read({file, TCADObjectType::FrontPicture});
    };
    const auto make = [](const xFileUtils::ImportedMesh& picture, const QString& file) {
        return ImportedObject::Make(picture, TCADObjectType::FrontPicture, file);
    };
    row->addWidget(new MarkedPreview(*m_browser, read, make, this), 1);

    AddImportButtons(*this, *column, *m_browser, m_again);
    // At most 92 % of the parent's window, so the parent mustn't be null.
    resize(adjustSz({1200, 800}).boundedTo(parent->window()->size() * 0.92));
}

TImportImageFromFileWidget::Choice TImportImageFromFileWidget::Ask(QWidget* parent, TCADObjectType side) {
    Choice choice;
    if (const auto answer = QEventLoggerFileDialog::replayOpenFileNames(tr("Open Picture"), nullptr)) {
        // No buttons were shown here, so the side is the caller's; again stays false, which ends a
        // caller's loop.
        for (const QString& file : *answer) choice.pictures.push_back({file, side});
        return choice;
    }
    TImportImageFromFileWidget dialog(parent);
    dialog.m_side->setSelected(side);
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    if (dialog.exec() != Accepted) return choice;
    // Has a key of its own, apart from that of the scans, and is reached only when he accepted.
    WriteStringSetting("ImportFromFile", "PicturePath", dialog.m_browser->directory().absolutePath());
    // One side holds for all marked files, so pictures from different sides take a round each.
    for (const QString& file : dialog.m_browser->selectedFiles())
        choice.pictures.push_back({file, dialog.m_side->GetSelected()});
    choice.again = dialog.m_again;
    return choice;
}
