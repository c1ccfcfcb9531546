#include "VexelView/cad/workflows/TImportImageFromFileWidget.h"

#include <QFileDialog>
#include <QStandardPaths>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/ImportedObject.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/choose/ObjectsPreview.h"
#include "VexelView/cad/workflows/EmbeddedBrowser.h"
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
    row->addWidget(m_view = new ObjectsPreview(this), 1);
    connect(
        m_browser, &QFileDialog::currentChanged, this, [this] { ShowMarked(); }, Qt::QueuedConnection);

    AddImportButtons(*this, *column, *m_browser, m_again);
    resize(adjustSz({1200, 800}).boundedTo(parent->window()->size() * 0.92));
}

TImportImageFromFileWidget::~TImportImageFromFileWidget() {
    m_reader.Drop();
}

void TImportImageFromFileWidget::ShowMarked() {
    const QStringList files = MarkedFiles(*m_browser);
    using Read = std::vector<std::pair<QString, xFileUtils::ImportedMesh>>;
    m_reader.Ask(
        [files](Job& job) {
            Read read;
            for (const QString& file : files) {
                if (job.IsCancelled()) break;
                if (auto one = PictureImport::Read({file, TCADObjectType::FrontPicture}))
                    read.emplace_back(file, std::move(*one));
            }
            return read;
        },
        [this](const Read& read) {
            std::vector<std::shared_ptr<xMeshLabel>> shown;
            std::vector<const xVisualObject*> objects;
            for (const auto& [file, picture] : read) {
                shown.push_back(ImportedObject::Make(picture, TCADObjectType::FrontPicture, file));
                objects.push_back(shown.back().get());
            }
            m_view->Show(objects);
            m_shown = std::move(shown);
        });
}

TImportImageFromFileWidget::Choice TImportImageFromFileWidget::Ask(QWidget* parent) {
    Choice choice;
    if (const auto answer = QEventLoggerFileDialog::replayOpenFileNames(tr("Open Picture"), nullptr)) {
        for (const QString& file : *answer) choice.pictures.push_back({file, TCADObjectType::FrontPicture});
        return choice;
    }
    TImportImageFromFileWidget dialog(parent);
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    if (dialog.exec() != Accepted) return choice;
    WriteStringSetting("ImportFromFile", "PicturePath", dialog.m_browser->directory().absolutePath());
    for (const QString& file : dialog.m_browser->selectedFiles())
        choice.pictures.push_back({file, dialog.m_side->GetSelected()});
    choice.again = dialog.m_again;
    return choice;
}
