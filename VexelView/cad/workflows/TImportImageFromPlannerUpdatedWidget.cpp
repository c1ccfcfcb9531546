/*
 * Shows picture files as tiles to be toggled, each with its own orientation buttons, and returns
 * the marked ones with their side. The constructor reads the files and keeps a tile for each that
 * gives a picture. HasPictures tells a caller whether showDialog has anything to offer; the result
 * comes in the order of the files.
 */
#include "VexelView/cad/workflows/TImportImageFromPlannerUpdatedWidget.h"

#include <QFileInfo>
#include <QImageReader>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>

#include "VexelView/cad/workflows/TImageOrientationWidget.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TileArea.h"
#include "foundation/widgets/xBackgroundOverlay.h"

TImportImageFromPlannerUpdatedWidget::TImportImageFromPlannerUpdatedWidget(const QStringList& files, QWidget* parent)
    : QDialog(parent) {
    setObjectName("TImportImageFromPlannerUpdatedWidget");
    setWindowTitle(tr("Import Pictures"));
    auto* const column = new QVBoxLayout(this);
    column->addWidget(new QLabel(tr("Toggle the selection of pictures you wish to import.")));
    auto* const tiles = new TileArea(4);
    column->addWidget(tiles, 1);
    const QSize size = adjustSz({210, 160});
    for (const QString& file : files) {
        QImageReader reader(file);
        // Decodes to fit twice the icon's size instead of in full: at scale 1 a picture of 4000 x
        // 3000 fits into 420 x 320 as 420 x 315. When the size can't be told beforehand, it is
        // read unscaled.
        if (reader.size().isValid()) reader.setScaledSize(reader.size().scaled(size * 2, Qt::KeepAspectRatio));
        const QPixmap picture = QPixmap::fromImage(reader.read());
        if (picture.isNull()) continue;
        auto* const tile = Named(new QToolButton, "btnPicture");
        tile->setIcon(picture);
        tile->setIconSize(size);
        tile->setText(QFileInfo(file).completeBaseName());
        tile->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        tile->setCheckable(true);
        tile->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        m_tiles.push_back({file, tile, new TImageOrientationWidget(52, this)});
        tiles->Add(tile, m_tiles.back().side);
        // Goes through m_tiles at the time of the click, so it sees the tiles added after this one
        // too.
        connect(tile, &QToolButton::toggled, this, [this] {
            findChild<QPushButton*>("okButton")->setEnabled(std::ranges::any_of(m_tiles, [](const Tile& one) {
                return one.picture->isChecked();
            }));
        });
    }
    column->addLayout(AnswerButtons(*this, tr("Import Selected")));
    // Nothing is checked yet. AnswerButtons makes the button, so this can't move up before it.
    findChild<QPushButton*>("okButton")->setEnabled(false);
    resize(adjustSz({1200, 600}).boundedTo(parent->window()->size() * 0.92));
}

std::vector<PictureImport::Picture> TImportImageFromPlannerUpdatedWidget::showDialog() {
    const auto dimmed = xBackgroundOverlay::ShowScoped(parentWidget(), 0.5);
    std::vector<PictureImport::Picture> chosen;
    if (exec() != Accepted) return chosen;
    for (const Tile& tile : m_tiles)
        if (tile.picture->isChecked()) chosen.push_back({tile.file, tile.side->GetSelected()});
    return chosen;
}
