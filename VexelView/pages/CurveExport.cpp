/*
 * Asks for a folder, then writes the curve and what belongs to it there. ExportCPR collects the
 * name and the picture first; RunWithProgress then runs WriteAll with them. WriteAll ends at the
 * first step that fails and hands its Status back, so files written before it stay on disk.
 */
#include "VexelView/pages/CurveExport.h"

#include <vtkImageData.h>

#include <QDir>
#include <QFileDialog>
#include <QImage>
#include <QPixmap>

#include "VexelCAD/io/volumes/VolumeWriters.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/TDirManip.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/study/ReadableName.h"

/// Seven places, evenly spread from end to end.
static std::vector<VolumePoint> SpreadPoints(const TCurveSource& curve) {
    const std::vector<VolumePoint>& all = curve.Points();
    std::vector<VolumePoint> spread;
    // How far beyond all[i] the next place lies. What a stretch leaves over is carried into the
    // next one.
    double left = 0;
    const double step = curve.GetSimpleSplineLength() / 6;
    for (std::size_t i = 0; i + 1 < all.size() && spread.size() < 6; ++i) {
        const VolumeVector way = all[i + 1] - all[i];
        const double length = views::Length(way);
        // With points at 0, 4 and 12 the step is 2: the first stretch gives 0 and 2, the second 4,
        // 6, 8 and 10, and the end follows below. Points that coincide have length 0, so nothing
        // is divided by it.
        for (; left < length && spread.size() < 6; left += step) spread.push_back(all[i] + way * (left / length));
        left -= length;
    }
    if (!all.empty()) spread.push_back(all.back());
    return spread;
}

static Status WriteAll(const TMainForm& form, const TCPRCurve& curve, const QImage& picture, const QString& folder) {
    // The jaw begins the names of the picture and the point lists, so both jaws fit into one
    // folder.
    const QString jaw = folder + (curve.GetMaxilla_0_Mandibla() == -1 ? "/mandible" : "/maxilla");
    if (!QDir().mkpath(folder) || !picture.save(jaw + "_screenshot.png"))
        return Fail(Failure::Kind::Io, QObject::tr("%1 can't be written.").arg(folder).toStdString());
    const TRawData& volume = *form.Volume();
    if (const Status saved = curve.SavePointsToTxt(jaw + "_manual_points.txt", curve.Points()); !saved) return saved;
    if (const Status saved = curve.SavePointsToTxt(jaw + "_spline_points.txt"); !saved) return saved;
    if (const TCurveSource* const spline = curve.GetSpline()) {
        const Status saved = curve.SavePointsToTxt(jaw + "_sampled_points.txt", SpreadPoints(*spline));
        if (!saved) return saved;
    }
    const vtkNew<vtkImageData> image;
    // A shallow copy shares the voxels, while the spacing and origin set next stay its own.
    image->ShallowCopy(volume.Image());
    image->SetSpacing(volume.GetRawSpacing().data());
    image->SetOrigin(volume.Origin().v);
    // Again for the other jaw: the volume may have been turned or trimmed since.
    return xFileUtils::MHDWrite(folder, "image", image);
}

void ExportCPR(TMainForm& form, const TCPRCurve& curve) {
    const QString chosen = QFileDialog::getExistingDirectory(&form, QObject::tr("Export CPR"));
    if (chosen.isEmpty()) return;
    QString name = (form.ProjectName() + ' ' + ReadableName(form.Volume()->PatientName)).trimmed();
    TDirManip::validateFileName(name);
    // Taken once the folder dialog has closed. Unlike a QPixmap, a QImage may also be used outside
    // the GUI thread.
    const QImage picture = form.grab().toImage();
    const Status written =
        RunWithProgress(QObject::tr("Exporting CPR. Please wait..."),
                        [&](Job&) { return WriteAll(form, curve, picture, chosen + '/' + name); }, {.busy = true});
    if (!written) form.ReportError(QString::fromStdString(written.error().text));
}
