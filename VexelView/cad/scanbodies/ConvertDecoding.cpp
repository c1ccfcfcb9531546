/*
 * Turns scans with coded healing abutments into scans with ordinary scan bodies and writes them
 * for other programs. CanExportTessalyDecoding tells whether a workflow is ready for it.
 * ConvertDecoding then takes the abutments out of each decoded jaw, puts export bodies in their
 * places and notes what was done. FilesOf names the files for a jaw and WriteConverted fills them;
 * both depend on the same order: original scan, converted model, bodies if separate, and the
 * information last.
 */
#include "VexelView/cad/scanbodies/ConvertDecoding.h"

#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include <QDir>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/FileNames.h"
#include "VexelCAD/io/implants/xTessalyDatabase.h"
#include "VexelCAD/io/meshes/LibraryMesh.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/scanbodies/TurnScanBodies.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/scanabutments/TessalyDecoding.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "foundation/files/WriteFile.h"
#include "foundation/paths/edition.h"
#include "foundation/settings/xGUI.h"

using teeth::ToothPose;

namespace {

/// The usual one stands for those that have none of their own.
Result<MeshPtr> ExportedBody(const xTessalyDatabase::Marker& marker) {
    for (const QString& file : {"tessaly_decoding_export_scan_body/" + marker.exportScanBody,
                                QString("database/tessaly_decoding_scan_body_v3.stl")}) {
        // A marker without a body of its own gives a path that ends in a slash, which would name
        // the folder; the usual body comes next.
        if (file.endsWith('/')) continue;
        // The file is sought in all folders before the next one is tried, so a marker's own body
        // wins over the usual one wherever it lies.
        for (const QString& folder : CatalogueTableFolders())
            if (auto body = xFileUtils::LibraryMeshLoad(folder + '/' + file)) return body;
    }
    return Fail(Failure::Kind::NotFound,
                QObject::tr("There is no scan body for exports: %1").arg(marker.displayInformation).toStdString());
}

/// Nothing but coded healing abutments was found there.
bool IsDecoded(const Design& design) {
    // Teeth without a registration don't count either way. One registered implant that isn't coded
    // rules the jaw out, and a jaw with no registrations isn't decoded.
    bool isAny = false;
    for (const auto& [tooth, known] : design.implants) {
        if (!known.IsRegistered()) continue;
        if (!known.implant->IsCoded()) return false;
        isAny = true;
    }
    return isAny;
}

Result<ConvertedJaw> Convert(const Design& design, const xTessalyDatabase& table, double clear, Job& job) {
    const MeshPtr scan = design.Shared(Roles::Model);
    if (!scan) return Fail(Failure::Kind::NotFound, QObject::tr("There is no scan of the jaw any more.").toStdString());
    std::vector<StandingScanBody> abutments;
    std::vector<TurnableScanBody> bodies;
    // Keeps the loaded bodies alive, since the list above holds plain pointers to them.
    std::vector<MeshPtr> meshes;
    std::vector<std::pair<int, const xImplantLibraryEntry*>> implants;
    for (const auto& [tooth, known] : design.implants) {
        if (!known.IsRegistered()) continue;
        const auto* const marker = table.Find(known.implant.get());
        if (!marker)
            return Fail(Failure::Kind::NotFound, QObject::tr("Tooth %1: its healing abutment isn't installed here.")
                                                     .arg(ToothText(tooth))
                                                     .toStdString());
        auto body = ExportedBody(*marker);
        if (!body) return tl::unexpected(body.error());
        abutments.push_back({known.implant->Mesh(ImplantPart::Marker).get(), *known.transform});
        bodies.push_back({{body->get(), *known.transform}, marker->rotationLockDegree});
        // These lists grow together, so an index into bodies also finds the tooth and implant in
        // the last one.
        meshes.push_back(*body);
        implants.emplace_back(tooth, known.implant.get());
    }
    auto gum = RemoveScanBodies(scan.get(), abutments, job, clear);
    if (!gum) return tl::unexpected(gum.error());
    // Needs the scan with the abutments already removed, and has to come before the bodies are
    // placed and described below, as both use the turned result.
    TurnApart(bodies, **gum);

    ConvertedJaw jaw{design.jaw, scan, MeshPtr(std::move(*gum)), MeshPtr(MakePolyData()), {}};
    jaw.info =
        "Version Company: " + GetVersionInfoCompanyString() + "\nVersion: " + xGUI::GetVersionInfoString() + '\n';
    // Owns the placed meshes until they are merged; the list of plain pointers beside it doesn't.
    std::vector<xPolyDataPtr> placed;
    std::vector<xPolyData*> all;
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        all.push_back(placed.emplace_back(teeth::PlacedTooth(bodies[i].mesh, bodies[i].pose)).get());
        // The angle written is the size of a step times the number of steps taken: two steps of 60
        // degrees give 120.
        jaw.info += "Tooth " + QString::number(implants[i].first) + ":\n" +
                    table.GetConversionInfo(implants[i].second) +
                    "\tRotationLockDegree: " + QString::number(bodies[i].step * bodies[i].steps) + '\n';
    }
    xMeshLibrary::MergePolys(all, jaw.bodies.get(), true, false);
    return jaw;
}

/// The scan keeps its colours; the scan bodies are white then.
MeshPtr JoinBodies(const ConvertedJaw& jaw) {
    MeshPtr bodies = jaw.bodies;
    auto* const colors = jaw.model->GetPointData()->GetArray(xArrayNames::Colors);
    // Only a scan with colours needs bodies with colours. They are given to a copy, because the
    // jaw's own bodies may still be written separately. The array takes the scan's number of
    // components, so that the two fit together when merged, and one tuple for each point.
    if (colors) {
        bodies = MeshPtr(MakePolyData());
        bodies->DeepCopy(jaw.bodies.get());
        vtkNew<vtkUnsignedCharArray> white;
        white->SetName(xArrayNames::Colors);
        white->SetNumberOfComponents(colors->GetNumberOfComponents());
        white->SetNumberOfTuples(bodies->GetNumberOfPoints());
        white->Fill(255);
        bodies->GetPointData()->AddArray(white);
    }
    const MeshPtr all(MakePolyData());
    xMeshLibrary::MergePolys({jaw.model.get(), bodies.get()}, all.get(), true, colors);
    return all;
}

}  // namespace

Status CanExportTessalyDecoding(const xReconstruction& workflow) {
    const auto jaws = workflow.Take();
    const auto isDecoded = [](const auto& design) { return IsDecoded(*design); };
    const bool onlyDecodes = workflow.GetElementName() == TessalyDecoding::Table.element;
    // A workflow that does nothing but decode may export as soon as one jaw is ready; in others
    // every jaw has to be.
    if (onlyDecodes ? std::ranges::any_of(jaws, isDecoded) : std::ranges::all_of(jaws, isDecoded)) return {};
    // Only picks the message: a registered implant that isn't coded is named as the cause before
    // missing registrations are.
    for (const auto& design : jaws)
        for (const auto& [tooth, known] : design->implants)
            if (known.IsRegistered() && !known.implant->IsCoded())
                return Fail(Failure::Kind::BadInput, QT_TR_NOOP("Export is enabled just for the tessaly markers."));
    return Fail(Failure::Kind::BadInput, onlyDecodes ? QT_TR_NOOP("Al least one marker has to be registered first.")
                                                     : QT_TR_NOOP("Markers have to be registered first."));
}

Result<std::vector<ConvertedJaw>> ConvertDecoding(const std::vector<std::shared_ptr<Design>>& jaws, double clear,
                                                  Job& job) {
    // Made once and used for all jaws.
    const xTessalyDatabase table;
    std::vector<ConvertedJaw> converted;
    for (const auto& design : jaws) {
        // Jaws that aren't decoded are left out without an error, so the result can be shorter
        // than the input.
        if (!IsDecoded(*design)) continue;
        auto jaw = Convert(*design, table, clear, job);
        // Asked before the error is looked at, so that a conversion broken off by the user is
        // reported as cancelled and not as failed.
        if (job.IsCancelled()) return Cancelled();
        if (!jaw) return tl::unexpected(jaw.error());
        converted.push_back(std::move(*jaw));
    }
    return converted;
}

// A scan named "case" with the suffix "ply" gives, for Exocad and the upper jaw,
// case-upperjaw-orig.ply, case-upperjaw.ply, case-upperjaw-marker.ply and
// case-upperjaw.conversioninfo. Suffixes other than ply and obj become stl. For ThreeShape the
// marker file is missing.
QStringList FilesOf(const ConvertedJaw& jaw, const ScanSource& source, TTessalyDecodingExportType type,
                    const QString& folder) {
    QString name = source.name;
    xFileUtils::ValidateFileName(name);
    if (type == TTessalyDecodingExportType::Exocad) name += jaw.jaw == xDocument::Maxilla ? "-upperjaw" : "-lowerjaw";
    const QString base = QDir(folder).filePath(name);
    const QString suffix = source.suffix == "ply" || source.suffix == "obj" ? '.' + source.suffix : ".stl";
    QStringList files{base + "-orig" + suffix, base + suffix};
    if (type != TTessalyDecodingExportType::ThreeShape) files << base + "-marker" + suffix;
    return files << base + ".conversioninfo";
}

Status WriteConverted(const ConvertedJaw& jaw, const ScanSource& source, const QStringList& files) {
    std::vector<MeshPtr> meshes{jaw.scan, jaw.model, jaw.bodies};
    // Three names mean that there is no file for the bodies, so they are joined to the model.
    if (files.size() == 3) meshes = {jaw.scan, JoinBodies(jaw)};
    // Undoes the placing of the scan, so the files lie where the source did and fit other data in
    // its coordinates.
    const ToothPose back = source.place.Inverse();
    for (std::size_t i = 0; i < meshes.size(); ++i) {
        const QString& path = files[static_cast<int>(i)];
        const xPolyDataPtr own = teeth::PlacedTooth(meshes[i].get(), back);
        // The format follows the ending that FilesOf chose. The first failure stops the writing,
        // and files written before it stay.
        const Status done = path.endsWith("ply")   ? xFileUtils::PLYWrite(path, own.get(), nullptr)
                            : path.endsWith("obj") ? xFileUtils::OBJWrite(path, own.get())
                                                   : xFileUtils::STLWrite(path, own.get());
        if (!done) return done;
    }
    return WriteFile(files.last(), jaw.info.toUtf8());
}
