#include "VexelView/cad/grafts/BoneFiles.h"

#include <vtkImageData.h>
#include <vtkNew.h>

#include <QDir>
#include <QFileDialog>

#include "VexelCAD/document/volumes/ImportVolumeLabel.h"
#include "VexelCAD/io/volumes/VolumeWriters.h"
#include "VexelCAD/library/volume/VolumeSignLUT.h"
#include "VexelCAD/views/menu/ExportObjects.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"

namespace {

const QString group = "ExportToFile", key = "Path", suffix = ".nrrd";

void Mark(vtkImageData& marks, xPolyData& bone) {
    std::vector<unsigned char> inside(static_cast<std::size_t>(marks.GetNumberOfPoints()));
    xVolumeLibrary::VolumeSignLUT(&marks, &bone, inside.data());
    auto* const voxels = static_cast<short*>(marks.GetScalarPointer());
    for (std::size_t i = 0; i < inside.size(); ++i) voxels[i] = std::max<short>(voxels[i], inside[i]);
}

}  // namespace

void ExportBones(const std::vector<MeshPtr>& bones, vtkImageData* ct, QWidget* parent) {
    const QString title = QObject::tr("Save reference segmentations");
    const QString path = QFileDialog::getSaveFileName(
        parent, title, ReadStringSetting(group, key, QDir::homePath()) + "/boneSegmentation" + suffix,
        "(*" + suffix + ")", nullptr, QFileDialog::DontConfirmOverwrite);
    if (path.isEmpty()) return;
    const QString folder = QFileInfo(path).absolutePath(), name = QFileInfo(path).completeBaseName();
    WriteStringSetting(group, key, folder);
    QStringList names{name, name + "_bone"};
    for (std::size_t i = 1; i <= bones.size(); ++i) names << name + QString("_Bone_%1").arg(i);
    QStringList files;
    for (const QString& each : names) files << folder + '/' + each + suffix;
    if (!ExportObjects::MayReplace(files, parent)) return;
    const Status done = RunWithProgress(title, [&](Job& job) -> Status {
        Status written = xFileUtils::NRRDWrite(folder, names[0], ct);
        vtkNew<vtkImageData> marks;
        marks->CopyStructure(ct);
        // All of them, and then one after the other.
        for (int file = 1; written && file < names.size(); ++file) {
            if (job.IsCancelled()) return Cancelled();
            marks->AllocateScalars(VTK_SHORT, 1);
            std::fill_n(static_cast<short*>(marks->GetScalarPointer()), marks->GetNumberOfPoints(), short(0));
            for (int bone = 0; bone < static_cast<int>(bones.size()); ++bone)
                if (file == 1 || bone == file - 2) Mark(*marks, *bones[bone]);
            written = xFileUtils::NRRDWrite(folder, names[file], marks);
        }
        return written;
    });
    (void)Succeeded(done, title, parent);
}

MeshPtr ImportBone(QWidget* parent) {
    const QString title = QObject::tr("Open Volume");
    const QString path = QFileDialog::getOpenFileName(parent, title, ReadStringSetting(group, key, QDir::homePath()),
                                                      QObject::tr("Volume Files") + " (*.mhd *.nii *.nii.gz *.nrrd)");
    if (path.isEmpty()) return nullptr;
    const auto label =
        RunWithProgress(title, [&](Job& job) { return ImportVolumeLabelFromFile(path, TCADObjectType::Generic, job); });
    if (!Succeeded(label, title, parent)) return nullptr;
    MeshPtr bone = MakePolyData();
    (*label)->GetTransformedMesh(bone.get());
    return bone;
}
