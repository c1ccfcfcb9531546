/*
 * Writes a CT and the bodies found in it as volume files, and reads a body back as a mesh. For the
 * export each surface is turned into voxels on the CT's own grid, so that all files lie over each
 * other. The bodies are gathered in one volume by their marks and, if asked for, written one by
 * one as well. The import goes the other way, from a marked volume to its surface.
 */
#include "VexelView/cad/grafts/BoneFiles.h"

#include <vtkImageData.h>
#include <vtkNew.h>

#include <QDir>
#include <QFileDialog>
#include <QRegularExpression>
#include <algorithm>
#include <span>

#include "VexelCAD/document/volumes/ImportVolumeLabel.h"
#include "VexelCAD/io/volumes/VolumeWriters.h"
#include "VexelCAD/library/volume/VolumeSignLUT.h"
#include "VexelCAD/views/menu/ExportObjects.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"

namespace {

// Both dialogs open in the folder stored here; the export alone updates it.
const QString group = "ExportToFile", key = "Path", suffix = ".nrrd";

// A view into the volume, which has to outlive it. The cast is unchecked and holds for one short
// per voxel, as Unmarked allocates them.
std::span<short> Voxels(vtkImageData& marks) {
    return {static_cast<short*>(marks.GetScalarPointer()), static_cast<std::size_t>(marks.GetNumberOfPoints())};
}

vtkNew<vtkImageData> Unmarked(vtkImageData* ct) {
    vtkNew<vtkImageData> marks;
    marks->CopyStructure(ct);
    marks->AllocateScalars(VTK_SHORT, 1);
    // AllocateScalars leaves the values undefined, and 0 has to mean "no body".
    std::ranges::fill(Voxels(*marks), short(0));
    return marks;
}

}  // namespace

void ExportBodies(const std::vector<MarkedBody>& bodies, const MarkedFiles& marked, vtkImageData* ct, QWidget* parent) {
    const QString title = QObject::tr("Save reference segmentations");
    const QString path = QFileDialog::getSaveFileName(
        parent, title, ReadStringSetting(group, key, QDir::homePath()) + "/" + marked.name + suffix,
        "(*" + suffix + ")", nullptr, QFileDialog::DontConfirmOverwrite);
    if (path.isEmpty()) return;
    const QString folder = QFileInfo(path).absolutePath(), name = QFileInfo(path).completeBaseName();
    WriteStringSetting(group, key, folder);
    // The order counts below: 0 is the CT, 1 the volume of all marks, and the bodies follow from 2
    // on. "case.nrrd" with "_bone" gives "case" and "case_bone". Slashes are taken out of a body's
    // name, as they would lead into another folder.
    QStringList names{name, name + marked.all};
    if (marked.each)
        for (const MarkedBody& body : bodies)
            names << name + '_' + QString(body.name).remove(QRegularExpression("[/\\\\]"));
    QStringList files;
    for (const QString& each : names) files << folder + '/' + each + suffix;
    // Asks for all the files together, which is why the dialog doesn't ask about the one chosen
    // there.
    if (!ExportObjects::MayReplace(files, parent)) return;
    const Status done = RunWithProgress(title, [&](Job& job) -> Status {
        Status written = xFileUtils::NRRDWrite(folder, names[0], ct);
        const auto all = Unmarked(ct), own = Unmarked(ct);
        std::vector<unsigned char> inside(Voxels(*own).size());
        int file = 2;
        for (const auto& [called, mark, body] : bodies) {
            if (job.IsCancelled()) return Cancelled();
            if (!written) return written;
            xVolumeLibrary::VolumeSignLUT(own, body.get(), inside.data());
            std::ranges::copy(inside, Voxels(*own).begin());
            // A later body wins where two overlap: a voxel marked 1 becomes 2 if the body with
            // mark 2 covers it, and stays 1 if not.
            std::ranges::transform(inside, Voxels(*all), Voxels(*all).begin(),
                                   [mark = mark](short here, short before) { return here ? mark : before; });
            if (marked.each) written = xFileUtils::NRRDWrite(folder, names[file++], own);
        }
        if (written) written = xFileUtils::NRRDWrite(folder, names[1], all);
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
