#include "VexelView/scans/ScanImport.h"

#include <vtkTransform.h>

#include <QCoreApplication>
#include <QDir>
#include <QFileDialog>

#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scans/T3DObjectMatchingWizard.h"
#include "VexelView/scans/TObjectImportWidget.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"

static QString Text(const char* text) {
    return QCoreApplication::translate("ScanImport", text);
}

QStringList ScanImport::GetSTLImportFileName(TMainForm& form) {
    QString folder = ReadStringSetting("Custom", "CP_IMPORT_FOLDER", {});
    if (folder.isEmpty()) folder = ReadStringSetting("Implant", "STLObjectsPath", QDir::homePath() + "/Desktop");
    QStringList patterns;
    for (const QString& suffix : xFileUtils::MeshFileSuffixes()) patterns << "*." + suffix << "*." + suffix.toUpper();
    const QStringList files = QFileDialog::getOpenFileNames(&form, Text("Select 3D Object"), folder,
                                                            Text("3D Files") + " (" + patterns.join(' ') + ')');
    if (!files.isEmpty()) WriteStringSetting("Implant", "STLObjectsPath", files.first());
    return files;
}

/// One surface of all the files. What can't be used is told by name.
static std::optional<planmesh::Centred> Read(TMainForm& form, const QStringList& files) {
    const auto read = RunWithProgress(Text("Import"), [&](Job& job) -> Result<xFileUtils::ImportedMesh> {
        return xFileUtils::ImportMeshFiles(files, {}, job);
    });
    if (!read) {
        if (read.error().kind != Failure::Kind::Cancelled) form.ReportError(QString::fromStdString(read.error().text));
        return std::nullopt;
    }
    QStringList problems;
    for (const Failure& failure : read->failures) problems << QString::fromStdString(failure.text);
    if (read->content.invalidPointsRemoved)
        problems << Text("Points without a place were left out, with the triangles around them.");
    if (!problems.isEmpty()) form.ReportError(problems.join('\n'));
    if (!read->content.mesh) return std::nullopt;
    if (read->transform) read->content.mesh->TransformPoints(read->transform, false);
    return planmesh::Centre(*read->content.mesh);
}

/// Where a surface belongs that was scanned together with one of the plan.
static ItemPose LikeThat(const TImplant& reference, const MmPoint& middle) {
    const MmPoint before = *reference.GetFileOrigin();
    ItemPose pose = reference.Pose();
    pose.Position = reference.GetPolyObjectVTK()->At(ml::vec3d(middle.v) - ml::vec3d(before.v));
    return pose;
}

void ScanImport::importSTLObject(TImplant* existing) {
    QString name = existing ? existing->GetName() : QString();
    int mode = 0;
    TImplant* reference = existing;
    if (!TObjectImportWidget(m_form).showDialog(name, mode, reference)) return;

    ScanMatching::Scan scan;
    scan.Name = name;
    if (existing) {
        scan = ScanMatching::Scan::Of(*existing);
    } else {
        static const QStringList single{"Anatomy", "Waxup-Prosthesis", "Antagonist", "Antagonist Waxup", "Marker Scan"};
        auto* const old = dynamic_cast<TImplant*>(m_form.Item3DCollection->FindItem(name));
        if (old && single.contains(name)) {
            if (m_form.Ask(Text("Delete Object"), Text("Do you want to delete old object?")))
                scan.Replaces = old;
            else
                for (int i = 2; m_form.Item3DCollection->FindItem(scan.Name); ++i)
                    scan.Name = QString("%1 %2").arg(name).arg(i);
        }
        const QStringList files = GetSTLImportFileName(m_form);
        const auto surface = files.isEmpty() ? std::nullopt : Read(m_form, files);
        if (!surface) return;
        scan.Surface = *surface;
    }
    if (mode == TObjectImportWidget::Matching) {
        if (!existing) scan.Pose.Position = m_form.Volume()->Convertmm_3D(scan.Surface.Middle);
        return m_matching.Match(std::move(scan));
    }
    scan.Pose = reference ? LikeThat(*reference, scan.Surface.Middle)
                          : ItemPose{m_form.Volume()->Convertmm_3D(scan.Surface.Middle)};
    ScanMatching::PutIntoPlan(m_form, scan);
    m_form.Draw();
}
