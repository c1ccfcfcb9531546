/*
 * Writes labels as volume files that other programs can read. ExportToVolume asks for a path,
 * settles the format by its suffix, works out one file per label and asks before replacing any.
 * Then, under a progress display, it makes and writes one mask after another. MakeMask samples a
 * label at the CT's voxels, and the table of formats supplies the dialog's filters, the suffixes
 * and the writing functions.
 */
#include "VexelCAD/tools/voxels/ExportToVolume.h"

#include <QFileDialog>

#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/volumes/VolumeWriters.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelCAD/views/menu/ExportObjects.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

struct Format {
    const char *suffix, *name;
    Status (*write)(const QString& folder, const QString& name, vtkImageData* volume);
};
// The first row is the default. The filters are built in this order, so a filter's index is also
// the index of its format.
constexpr Format formats[]{{".nii.gz", "NIFTI", &xFileUtils::NIFTIWrite},
                           {".mhd", "MHD", &xFileUtils::MHDWrite},
                           {".nrrd", "NRRD", &xFileUtils::NRRDWrite}};

}  // namespace

vtkSmartPointer<vtkImageData> MakeMask(const xVolumeLabel& label, vtkImageData* ct) {
    auto mask = vtkSmartPointer<vtkImageData>::New();
    if (!ct) {
        mask->DeepCopy(label.GetVolume());
        return mask;
    }
    mask->CopyStructure(ct);
    mask->AllocateScalars(VTK_SHORT, 1);
    auto* const marks = static_cast<short*>(mask->GetScalarPointer());
    // The loop below writes nothing but ones, and AllocateScalars doesn't clear the memory, so the
    // zeros have to be set over the whole volume.
    std::fill_n(marks, mask->GetNumberOfPoints(), short(0));
    double bounds[6];
    label.GetTransformedBounds(bounds);
    const ml::vec3d origin(ct->GetOrigin()), spacing(ct->GetSpacing());
    const int* const size = ct->GetDimensions();
    std::array<int, 6> range;
    // Limits the work to the label's bounds, with the upper end exclusive. With origin 0 and
    // spacing 0.5, bounds of 2.2 to 4.1 give 4 and 9, so voxels 4 to 8 are sampled. A label wholly
    // beside the CT gets two equal ends on that axis and marks nothing.
    for (int side = 0; side < 6; ++side) {
        const int axis = side / 2;
        range[side] = static_cast<int>(
            std::clamp((bounds[side] - origin[axis]) / spacing[axis] + side % 2, 0., double(size[axis])));
    }
    const double side = label.GetFlipIntensities() ? -1 : 1;
    // Each call writes within its own z layer, so the threads need no lock.
    ml::alg::parallel_for(
        std::max(0, range[5] - range[4]),
        [&](long layer) {
            const long z = range[4] + layer;
            for (int y = range[2]; y < range[3]; ++y)
                for (int x = range[0]; x < range[1]; ++x) {
                    const ml::vec3d place(origin.x + x * spacing.x, origin.y + y * spacing.y,
                                          origin.z + static_cast<double>(z) * spacing.z);
                    // Inside is above 0, or below 0 with flipped intensities. Where the label has
                    // no value, -side stands in, and the product is -1, which counts as outside.
                    if (side * label.GetValue(place).value_or(-side) > 0) marks[x + size[0] * (y + z * size[1])] = 1;
                }
        },
        1);
    return mask;
}

void ExportToVolume(const std::vector<xVolumeLabel*>& labels, QWidget* parent) {
    if (labels.empty()) return;
    QStringList filters;
    for (const Format& format : formats)
        filters << QString("%1 ").arg(format.name) + QObject::tr("File") + QString(" (*%1)").arg(format.suffix);
    // The dialog doesn't ask about overwriting, because the names may still change below;
    // MayReplace asks about the final ones.
    QString chosen = filters[0],
            path = QFileDialog::getSaveFileName(parent, QObject::tr("Select File"),
                                                ExportObjects::Propose(*labels.front(), formats[0].suffix),
                                                filters.join(";;"), &chosen, QFileDialog::DontConfirmOverwrite);
    if (path.isEmpty()) return;
    WriteStringSetting("ExportToFile", "Path", QFileInfo(path).absolutePath());
    // A suffix that was typed counts more than the list.
    const Format* format = &formats[std::max(0, static_cast<int>(filters.indexOf(chosen)))];
    // With NIFTI chosen in the list, "a.nrrd" is written as NRRD, while "a" becomes "a.nii.gz".
    for (const Format& each : formats)
        if (path.endsWith(each.suffix, Qt::CaseInsensitive)) format = &each;
    const QString suffix = format->suffix;
    if (!path.endsWith(suffix, Qt::CaseInsensitive)) path += suffix;
    // The job pairs files and labels by index, so the names must come in the order of the labels.
    const QStringList files = labels.size() == 1
                                  ? QStringList(path)
                                  : ExportObjects::FilesOfMany(path, suffix, {labels.begin(), labels.end()});
    // An .mhd file has its voxels in a .raw file beside it, so the user is asked about that one
    // too.
    QStringList written = files;
    if (suffix == ".mhd")
        for (const QString& file : files) written << file.chopped(suffix.size()) + ".raw";
    if (!ExportObjects::MayReplace(written, parent)) return;
    vtkImageData* const ct = xDatasetResampleWidget::GetCt();
    const Status done = RunWithProgress(QObject::tr("Exporting volume..."), [&](Job& job) -> Status {
        // Cancelling takes effect between two volumes, and a failed write ends the loop. Files
        // written before that stay.
        for (std::size_t i = 0; i < labels.size(); ++i) {
            if (job.IsCancelled()) return Cancelled();
            const QFileInfo file(files[static_cast<int>(i)]);
            const Status written =
                format->write(file.absolutePath(), file.fileName().chopped(suffix.size()), MakeMask(*labels[i], ct));
            if (!written) return written;
        }
        return {};
    });
    (void)Succeeded(done, QObject::tr("Export To Volume"), parent);
}
