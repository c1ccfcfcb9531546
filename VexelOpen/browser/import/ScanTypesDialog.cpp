/*
 * Lets the user pick scans, pictures and documents from a folder and copies the picks to where
 * studies expect them. ChooseScans leads through it: a job finds the files and makes their
 * previews, the dialog shows one tile for each, and Copy runs after the dialog was accepted. The
 * check state of the buttons in m_tiles is the only record of the choice, so Copy needs the dialog
 * alive. A scan can't be checked by a click until it has a type, because Copy names scans by that
 * type.
 */
#include "VexelOpen/browser/import/ScanTypesDialog.h"

#include <QComboBox>
#include <QDir>
#include <QDirIterator>
#include <QLabel>
#include <QPushButton>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelOpen/browser/import/ImportObjects.h"
#include "VexelOpen/browser/list/MeshThumbnail.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/TileArea.h"
#include "foundation/widgets/xError.h"

namespace {

constexpr int columns = 4;

// "Report.PDF" goes to "Documents", and whatever isn't a PDF goes to "SavedImages".
QString FolderOf(const QString& document) {
    return document.endsWith(".pdf", Qt::CaseInsensitive) ? "Documents" : "SavedImages";
}

QStringList Find(const QString& folder, const QStringList& names) {
    QStringList found;
    for (QDirIterator files(folder, names, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
        found << files.next();
    // The iterator promises no order, so sorting by path keeps the tiles in the same order each
    // time.
    found.sort();
    return found;
}

}  // namespace

ScanTypesDialog::ScanTypesDialog(const QList<File>& scans, const QList<File>& documents, QWidget* parent)
    : QDialog(parent) {
    setObjectName("scannerTypes");
    setWindowTitle(tr("Import 3D Objects"));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(20, 16, 20, 16);
    column->setSpacing(12);
    auto* const hint = new QLabel(tr("Toggle the selection of objects you wish to import") + ". " +
                                  tr("Please set the type for the scans you wish to import!"));
    hint->setWordWrap(true);
    column->addWidget(hint);
    auto* const area = new TileArea(columns);
    column->addWidget(area, 1);
    for (const File& scan : scans) Add(scan, true, *area);
    for (const File& document : documents) Add(document, false, *area);

    auto* const import = Named(new QPushButton(tr("Import")), "importBtn");
    auto* const close = Named(new QPushButton(tr("Close")), "closeBtn");
    auto* const row = new QHBoxLayout;
    row->addStretch(1);
    row->addWidget(import);
    row->addWidget(close);
    column->addLayout(row);
    connect(import, &QPushButton::clicked, this, &ScanTypesDialog::Import);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    resize(adjustSz({1200, 700}));
}

void ScanTypesDialog::Add(const File& file, bool isScan, TileArea& area) {
    auto* const button = Named(new QToolButton, "fileTile");
    button->setCheckable(true);
    button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    // Cuts off only the last suffix: "upper.left.stl" reads "upper.left", and the tooltip has the
    // full name.
    button->setText(QFileInfo(file.path).completeBaseName());
    button->setToolTip(QFileInfo(file.path).fileName());
    button->setIconSize(adjustSz({200, 150}));
    // The picture becomes a pixmap only here, in the GUI thread; the job that loads previews
    // handles plain QImage objects.
    button->setIcon(file.picture.isNull() ? ThemedIcon(isScan ? "ik_scanFromFile" : "pdf-icon")
                                          : QIcon(QPixmap::fromImage(file.picture)));
    // The width of the text is ignored, so a long file name can't widen its column.
    button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    QComboBox* kinds = nullptr;
    if (isScan) {
        kinds = Named(new QComboBox, "scanType");
        // The first text of a pair is translated for the user, the second is the fixed word that
        // Copy hands on. They may differ, as in "Lower Jaw" and "Lower jaw". "Undefined" has to
        // stay first, since an index above 0 is what counts as a defined type.
        for (const auto& [text, kind] : {std::pair(tr("Undefined"), ""),
                                         {tr("Marker Scan"), "Marker Scan"},
                                         {tr("Anatomy"), "Anatomy"},
                                         {tr("Antagonist"), "Antagonist"},
                                         {tr("Waxup - Prosthesis"), "Waxup-Prosthesis"},
                                         {tr("Bar"), "Bar"},
                                         {tr("Acrylic Flange"), "Acrylic Flange"},
                                         {tr("Lower Jaw"), "Lower jaw"},
                                         {tr("Upper Jaw"), "Upper jaw"},
                                         {tr("Generic"), "Generic"}})
            kinds->addItem(text, QString(kind));
    }
    area.Add(button, kinds);
    const Tile tile{button, kinds, file.path};
    m_tiles << tile;
    // Documents need no type, so their buttons toggle freely.
    if (!isScan) return;
    // The tile is captured by value, because a reference into m_tiles could dangle when the list
    // grows.
    connect(button, &QToolButton::clicked, this, [this, tile] { Check(tile); });
    // Choosing a type checks the tile and going back to "Undefined" unchecks it. The signal comes
    // only from the user's choice, not from changes made in code.
    connect(kinds, QOverload<int>::of(&QComboBox::activated), this,
            [tile](int kind) { tile.button->setChecked(kind > 0); });
}

void ScanTypesDialog::Check(const Tile& scan) {
    // The click has toggled the button already, so a checked scan without a type has to be
    // reverted below. Doing that emits no further click.
    if (!scan.button->isChecked() || scan.kind->currentIndex() > 0) return;
    scan.button->setChecked(false);
    xError::ShowError(tr("Only scans with defined type can be selected. Please set the type first!"),
                      tr("Undefined type"), false, this);
}

void ScanTypesDialog::Import() {
    const auto chosen =
        std::count_if(m_tiles.begin(), m_tiles.end(), [](const Tile& tile) { return tile.button->isChecked(); });
    // Asks only when something is left out, such as 3 of 5 files. Agreeing to 0 files also accepts
    // the dialog, and Copy then has nothing to do.
    if (chosen == m_tiles.size() ||
        xError::ShowError(tr("%1 out of %2 files selected. Proceed?").arg(chosen).arg(m_tiles.size()),
                          tr("Information"), true, this, true) == 0)
        accept();
}

// Stops at the first failure; files copied before it stay in the folder.
Status ScanTypesDialog::Copy(const QString& folder) const {
    for (const Tile& tile : m_tiles) {
        if (!tile.button->isChecked()) continue;
        if (tile.kind) {
            const auto copied = NameByKind({tile.path}, tile.kind->currentData().toString(), folder);
            if (!copied) return tl::unexpected(copied.error());
            continue;
        }
        const QDir target(folder + '/' + FolderOf(tile.path));
        const QFileInfo file(tile.path);
        QString name = file.fileName();
        // Files from different subfolders may share a name, and QFile::copy doesn't overwrite. A
        // second "photo.jpg" becomes "photo 2.jpg", a third "photo 3.jpg".
        for (int n = 2; target.exists(name); ++n)
            name = QString("%1 %2.%3").arg(file.completeBaseName()).arg(n).arg(file.suffix());
        if (!target.mkpath(".") || !QFile::copy(tile.path, target.filePath(name)))
            return Fail(Failure::Kind::Io, "The file can't be read: " + tile.path.toStdString());
    }
    return {};
}

Status ChooseScans(const QString& folder, const QString& target, QWidget* parent) {
    using File = ScanTypesDialog::File;
    QList<File> scans, documents;
    const auto paint = [&](Job& job) -> Status {
        for (const QString& scan : Find(folder, {"*.stl", "*.obj", "*.off", "*.ply", "*.x3d"})) {
            // Checked before each scan, as drawing a single preview can take a while.
            if (job.IsCancelled()) return Cancelled();
            scans << File{scan, MeshThumbnail(scan)};
        }
        // Others belong to scans, as their textures.
        QStringList files = Find(folder, {"gallery*.jpg", "*.pdf"}) + Find(folder + "/SavedImages", {"*"});
        // The two searches overlap: a PDF below "SavedImages" is found by both.
        files.removeDuplicates();
        // A file that Qt can't read as a picture gives a null image, and its tile gets an icon
        // instead.
        for (const QString& file : files) documents << File{file, QImage(file)};
        return {};
    };
    if (Status painted = RunWithProgress(ScanTypesDialog::tr("Loading preview"), paint); !painted) return painted;
    if (scans.isEmpty() && documents.isEmpty())
        return Fail(Failure::Kind::NotFound, "Nothing was found that can be imported.");
    ScanTypesDialog dialog(scans, documents, parent);
    // Closing the dialog is reported as a cancellation, so the caller can tell it from a finished
    // copy.
    if (dialog.exec() != QDialog::Accepted) return Cancelled();
    return dialog.Copy(target);
}
