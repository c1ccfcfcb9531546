/*
 * Brings surfaces in from mesh files, or from a CT of a prosthesis alone, and packs them into a
 * ScanMatching::Scan. The user's answers come first, then the reading, then the clash of names,
 * and the pose last, since it is worked out from the middle of the surface that was read. From
 * there a scan goes to the matching wizard, which lets the user fit it, or straight into the plan
 * through ScanMatching::PutIntoPlan. Cancelling or a failed read returns before an object of the
 * plan is touched.
 */
#include "VexelView/scans/ScanImport.h"

#include <vtkTransform.h>

#include <QCoreApplication>
#include <QDir>
#include <QFileDialog>
#include <QRegularExpression>

#include "VexelCAD/document/drawing/TextureColors.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scans/JawSet.h"
#include "VexelView/scans/T3DObjectMatchingWizard.h"
#include "VexelView/scans/TObjectImportWidget.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"
#include "plan/Kinds.h"

static QString Text(const char* text) {
    return QCoreApplication::translate("ScanImport", text);
}

// Without a project folder this must stop early: QDir takes an empty path as the current
// directory, so meshes from there would pass for the patient's. Subfolders aren't searched.
QStringList ScanImport::PatientFiles(const TMainForm& form) {
    QStringList files;
    if (form.ProjectFolder().isEmpty()) return files;
    for (const QFileInfo& file :
         QDir(form.ProjectFolder())
             .entryInfoList({"*.stl", "*.ply", "*.obj", "*.off", "*.x3d"}, QDir::Files, QDir::Name))
        files << file.absoluteFilePath();
    return files;
}

// CP_IMPORT_FOLDER wins over the place used last, which in turn wins over the desktop. What is
// remembered is the path of the first chosen file, not its folder; cancelling leaves it as it was.
QStringList ScanImport::GetSTLImportFileName(TMainForm& form) {
    QString folder = ReadStringSetting("Custom", "CP_IMPORT_FOLDER", {});
    if (folder.isEmpty()) folder = ReadStringSetting("Implant", "STLObjectsPath", QDir::homePath() + "/Desktop");
    const QStringList files = QFileDialog::getOpenFileNames(&form, Text("Select 3D Object"), folder,
                                                            xFileUtils::MeshFileFilter(Text("3D Files")));
    if (!files.isEmpty()) WriteStringSetting("Implant", "STLObjectsPath", files.first());
    return files;
}

/// One surface of all the files. What can't be used is told by name.
static bool Read(TMainForm& form, const QStringList& files, ScanMatching::Scan& scan) {
    const auto read = RunWithProgress(Text("Import"), [&](Job& job) -> Result<xFileUtils::ImportedMesh> {
        return xFileUtils::ImportMeshFiles(files, {}, job);
    });
    // Two kinds of failure: here the whole import failed or was cancelled. Below, single files may
    // have failed; these are reported, and the import goes on with the mesh of the others, if
    // there is one.
    if (!Succeeded(read)) return false;
    QStringList problems;
    for (const Failure& failure : read->failures) problems << QString::fromStdString(failure.text);
    if (!problems.isEmpty()) form.ReportError(problems.join('\n'));
    if (!read->content.mesh) return false;
    // Has to come before the centring, so that Surface.Middle, from which the pose is derived, is
    // in the transformed coordinates too.
    if (read->transform) read->content.mesh->TransformPoints(read->transform, false);
    TextureColors::TakeFromTexture(*read->content.mesh, read->content.texture);
    scan.Surface = planmesh::Centre(*read->content.mesh);
    scan.Cam5File = read->content.cam5File;
    return true;
}

/// Where a file's surface lies that was made for the CT on the disk, however the images were turned since.
static ItemPose AsInStudy(const TMainForm& form, const MmPoint& middle) {
    const TRawData& volume = *form.Volume();
    // Directions come as differences of two mapped points, because the shift in the mapping then
    // cancels out: at(z) - at(0) leaves just the turn. The file's z becomes the pose's axis and
    // its x the up direction, the same order that ScanMatching::Place uses for its columns.
    const auto at = [&](const MmPoint& p) { return volume.Convertmm_3D(StudyPlace::Of(volume).FromFiles(p)); };
    return ItemPose::From(at(middle), at({{0, 0, 1}}) - at({}), at({{1, 0, 0}}) - at({}));
}

/// There is one object of each of these kinds, unless the user wants to keep the old one as well.
static void ReplaceOrRename(TMainForm& form, ScanMatching::Scan& scan) {
    auto* const old = dynamic_cast<TSurface*>(form.Item3DCollection->FindItem(scan.Name));
    // Nothing to settle when the name is free, belongs to something that isn't a surface, or is of
    // a kind that may occur repeatedly.
    if (!old || !plan::Has(scan.Name, plan::Single)) return;
    if (form.Ask(Text("Delete Object"), Text("Do you want to delete old object?"))) {
        // The old object is just noted here. PutIntoPlan deletes it when the new one comes, so a
        // matching that is given up leaves it in the plan.
        scan.Replaces = old;
        return;
    }
    const QString name = scan.Name;
    // Counts from the plain name, not from the last attempt: with "Anatomy" and "Anatomy 2" taken,
    // the result is "Anatomy 3", not "Anatomy 2 3".
    for (int i = 2; form.Item3DCollection->FindItem(scan.Name); ++i) scan.Name = QString("%1 %2").arg(name).arg(i);
}

/// Both jaws from one choice of files. `scan` has the name of what the user imports, which is the jaw that the plan is
/// for; the other one gets that of its counterpart.
static bool ReadJaws(TMainForm& form, const QStringList& files, ScanMatching::Scan& scan) {
    const auto read =
        RunWithProgress(Text("Import"), [&](Job& job) -> Result<jawset::Jaws> { return jawset::Read(files, job); });
    if (!Succeeded(read)) return false;
    if (!read->Notes.isEmpty()) form.ReportError(read->Notes.join('\n'));
    // The name must be looked at now, as `scan` is overwritten as a whole further down.
    const bool waxup = scan.Name.contains("Waxup"), maxilla = form.IsMaxillaOrientation();
    const auto take = [&](const xPolyDataPtr& mesh, const char* name) {
        ScanMatching::Scan one;
        one.Surface = planmesh::Centre(*mesh);
        one.Pose = AsInStudy(form, one.Surface.Middle);
        one.Name = name;
        ReplaceOrRename(form, one);
        return one;
    };
    // The jaw that the plan is oriented for leads, whichever file came first. Either mesh may be
    // null; with both null the function returns false and nothing is imported.
    const xPolyDataPtr &own = maxilla ? read->Upper : read->Lower, &other = maxilla ? read->Lower : read->Upper;
    if (own) scan = take(own, waxup ? "Waxup-Prosthesis" : "Anatomy");
    if (!other) return own != nullptr;
    ScanMatching::Scan second = take(other, waxup ? "Antagonist Waxup" : "Antagonist");
    // A lone counterpart takes the leading place itself. With both jaws there, Together decides:
    // in With, the second keeps its place relative to the first, while in After it is placed or
    // matched on its own.
    if (!own)
        scan = std::move(second);
    else
        (read->Together ? scan.With : scan.After).push_back(std::move(second));
    return true;
}

void ScanImport::importDoubleScan() {
    const int jaw =
        xError::AskQuestion(Text("Which prosthesis do the images show?"), Text("Double scan"),
                            QList<xError::QuestionOption>{
                                {Text("Upper jaw"), {}}, {Text("Lower jaw"), "TB_18_a"}, {Text("Cancel"), "TB_04_a"}},
                            &m_form);
    // Tests for the two jaws instead of for Cancel, so any other answer ends the import as well.
    if (jaw != 0 && jaw != 1) return;
    ScanMatching::Scan scan;
    scan.Name = jaw == 0 ? "Upper jaw" : "Lower jaw";
    const QString folder = QFileDialog::getExistingDirectory(&m_form, Text("Images of the prosthesis alone"),
                                                             ReadStringSetting("Custom", "CP_IMPORT_FOLDER", {}));
    if (folder.isEmpty()) return;
    // Series, volume and prosthesis are made within one job, and the first error among them is
    // what the user gets to see.
    auto read = RunWithProgress(Text("Import"), [&](Job& job) -> Result<doublescan::Prosthesis> {
        auto source = m_read(folder, job);
        if (!source) return tl::unexpected(source.error());
        const auto volume = TRawData::Create(std::move(*source));
        if (!volume) return tl::unexpected(volume.error());
        return doublescan::Read(**volume, job);
    });
    if (!Succeeded(read)) return;
    ReplaceOrRename(m_form, scan);
    scan.Surface = std::move(read->Surface);
    // With markers, the automatic fit looks for these in the CT instead of for the surface.
    scan.Markers = std::move(read->Markers);
    scan.Pose = AsInStudy(m_form, scan.Surface.Middle);
    m_matching.Match(std::move(scan));
}

void ScanImport::importSTLObject(TSurface* existing, const QString& file) {
    QString name = existing ? existing->GetName() : QString();
    int mode = 0;
    TSurface* reference = existing;
    TObjectImportWidget question(m_form);
    // A file called "[Anatomy] scan.stl" proposes "Anatomy". An empty `file` has no name to match,
    // so nothing is proposed.
    static const QRegularExpression kind("^\\[([^\\]]+)\\]");
    if (const auto known = kind.match(QFileInfo(file).fileName()); known.hasMatch())
        question.Propose(known.captured(1));
    if (!question.showDialog(name, mode, reference)) return;

    ScanMatching::Scan scan;
    scan.Name = name;
    if (existing) {
        // Replaces the whole scan, including the name set above: an object of the plan keeps its
        // name, pose and markers, and no file is asked for.
        scan = ScanMatching::Scan::Of(*existing);
    } else {
        const QStringList files = file.isEmpty() ? GetSTLImportFileName(m_form) : QStringList(file);
        if (files.isEmpty()) return;
        if (plan::Has(name, plan::Pair) && jawset::IsSet(files)) {
            if (!ReadJaws(m_form, files, scan)) return;
        } else {
            if (!Read(m_form, files, scan)) return;
            ReplaceOrRename(m_form, scan);
        }
    }
    if (mode == TObjectImportWidget::Matching) {
        // An object of the plan starts from where it lies, which Scan::Of has filled in already.
        if (!existing) scan.Pose = AsInStudy(m_form, scan.Surface.Middle);
        return m_matching.Match(std::move(scan));
    }
    // With a reference, the surface is taken to share its file coordinates and goes where these
    // put it beside the reference. Without one, it goes to its place in the study.
    const auto place = [&](ScanMatching::Scan& one) {
        one.Pose =
            reference ? ScanMatching::LikeThat(*reference, one.Surface.Middle) : AsInStudy(m_form, one.Surface.Middle);
        ScanMatching::PutIntoPlan(m_form, one);
    };
    place(scan);
    // Scans in With aren't looped over here, because PutIntoPlan takes them along by itself.
    for (ScanMatching::Scan& next : scan.After) place(next);
    m_form.Draw();
}
