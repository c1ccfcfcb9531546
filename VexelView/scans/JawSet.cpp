/*
 * Sorts the files of one sitting by what their names tell, reads both jaws and makes sure that
 * they lie as they bite. If they don't yet, the scans of the bite are tried in turn until one
 * yields a move for the lower jaw. Files that can't be used end up as notes for the user, while a
 * failed import or a cancelled job ends the reading with an error.
 */
#include "VexelView/scans/JawSet.h"

#include <vtkTransform.h>

#include <QCoreApplication>
#include <QFileInfo>

#include "VexelCAD/document/drawing/TextureColors.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/matching/BiteMatch.h"
#include "VexelView/scans/ScanNames.h"
#include "VexelView/scans/SideFiles.h"

namespace jawset {

static QString Text(const char* text) {
    return QCoreApplication::translate("JawSet", text);
}

static ml::matching::Scan ScanOf(xPolyData& mesh) {
    return {mesh.Points(), mesh.Triangles()};
}

static QStringList Of(ScannedPart part, const QStringList& files) {
    QStringList some;
    for (const QString& file : files)
        if (PartOf(file) == part) some << file;
    return some;
}

bool IsSet(const QStringList& files) {
    return !Of(ScannedPart::UpperJaw, files).isEmpty() && !Of(ScannedPart::LowerJaw, files).isEmpty();
}

// A null mesh without an error means that the files gave no surface. The caller has to check for
// it.
static Result<xPolyDataPtr> ReadPart(const QStringList& files, QStringList& notes, Job& job) {
    auto read = xFileUtils::ImportMeshFiles(files, {}, job);
    if (!read) return tl::unexpected(read.error());
    for (const Failure& failure : read->failures) notes << QString::fromStdString(failure.text);
    if (!read->content.mesh) return xPolyDataPtr();
    TextureColors::TakeFromTexture(*read->content.mesh, read->content.texture);
    // Several files lie together where the first .pos file puts them, which may belong to a later one.
    const auto hasPlace = [](const QString& file) { return xFileUtils::ReadPositionFile(file) != nullptr; };
    // A transform from the import means that one of the files has a position file, so the search
    // finds it. Without one the first file stands for all.
    const QString& placed = read->transform ? *std::find_if(files.begin(), files.end(), hasPlace) : files.first();
    if (const SidePlace place = ReadSidePlace(placed); place.Transform) {
        // The import's own transform goes first, and the one found beside the file is used if
        // there is none.
        read->content.mesh->TransformPoints(read->transform ? read->transform : place.Transform, false);
        notes << Text("%1 lies where %2 beside it says.").arg(QFileInfo(placed).fileName(), place.File);
    }
    return std::move(read->content.mesh);
}

Result<Jaws> Read(const QStringList& files, Job& job) {
    Jaws jaws;
    for (const auto& [part, mesh] :
         {std::pair(ScannedPart::UpperJaw, &jaws.Upper), std::pair(ScannedPart::LowerJaw, &jaws.Lower)}) {
        auto read = ReadPart(Of(part, files), jaws.Notes, job);
        if (!read) return tl::unexpected(read.error());
        *mesh = std::move(*read);
    }
    for (const QString& file : Of(ScannedPart::Unknown, files))
        jaws.Notes
            << Text("%1 was left out: its name doesn't tell which jaw it shows.").arg(QFileInfo(file).fileName());
    // With one jaw missing there is nothing to bring together, so what was read is returned as it
    // is.
    if (!jaws.Upper || !jaws.Lower) return jaws;
    // Jaws that already bite aren't moved, and the loop below ends before it reads a bite scan.
    jaws.Together = ml::matching::IsBite(ScanOf(*jaws.Upper), ScanOf(*jaws.Lower));
    const QStringList bites = Of(ScannedPart::Bite, files);
    for (const QString& file : bites) {
        if (jaws.Together) break;
        const auto bite = ReadPart({file}, jaws.Notes, job);
        if (!bite) return tl::unexpected(bite.error());
        if (!*bite) continue;
        const auto move = ml::matching::FindBite(ScanOf(*jaws.Lower), ScanOf(*jaws.Upper), ScanOf(**bite), job);
        // Has to come before the check for a result, or a cancelled search would count as a bite
        // that doesn't fit.
        if (job.IsCancelled()) return Cancelled();
        if (!move) continue;
        vtkNew<vtkTransform> place;
        place->SetMatrix(move->data());
        // Just the lower jaw moves. The upper one stays where its files put it.
        jaws.Lower->TransformPoints(place, false);
        jaws.Together = true;
    }
    // This is worth telling only if there was a scan of the bite that should have helped.
    if (!jaws.Together && !bites.isEmpty())
        jaws.Notes << Text(
            "The scan of the bite doesn't show enough of both jaws. They are matched one after the other.");
    return jaws;
}

}  // namespace jawset
