/*
 * Reads a volume twice, slice by slice: first for its least and greatest finite value, then to
 * turn the values into 16-bit numbers and write one DICOM image per slice. The range has to be
 * known before the first image, because the images share one slope and intercept. Nothing here
 * removes the images already written when the job is cancelled or a write fails.
 */
#include "VexelOpen/study/import/VolumeSeries.h"

#include <QFileInfo>
#include <QRandomGenerator>
#include <cmath>

#include "VexelCAD/io/dicom/DicomSeriesWriter.h"
#include "VexelCAD/io/volumes/VolumeFile.h"

namespace {

using xFileUtils::VolumeFile;
using xFileUtils::VolumeHead;

// Starts inverted, so the first finite value sets both ends. If `least` is still above `most`
// afterwards, there was no such value.
struct Range {
    float least = std::numeric_limits<float>::max(), most = std::numeric_limits<float>::lowest();
};

DicomSeriesWriter::Series Describe(const VolumeHead& head, const Range& range, const QString& name) {
    // The difference of two large floats could overflow, in double it can't.
    const double least = range.least, most = range.most;
    DicomSeriesWriter::Series series;
    series.imageType = "ORIGINAL\\PRIMARY\\AXIAL";
    series.patientName = "Anonymous";
    for (int i = 0; i < 10; ++i) series.patientId += QChar('A' + QRandomGenerator::system()->bounded(26));
    series.description = name;
    for (std::size_t i = 0; i < 3; ++i) series.right[i] = head.axes[0][i], series.down[i] = head.axes[1][i];
    series.columns = static_cast<int>(head.size[0]);
    series.rows = static_cast<int>(head.size[1]);
    series.columnSpacing = head.spacing[0];
    series.rowSpacing = head.spacing[1];
    series.sliceSpacing = series.thickness = head.spacing[2];
    // Sixteen bits hold whole values of a scanner; only wider ranges need another step.
    constexpr double kMost = 32767;
    // Values from 0 to 100000 give the intercept 50000 and a slope of about 1.526, so the ends are
    // stored as -32767 and 32767. From 40000 to 50000 the slope is 1 and the values are merely
    // shifted.
    if (least < -kMost || most > kMost) {
        series.intercept = (least + most) / 2;
        series.slope = std::max(1., (most - least) / (2 * kMost));
    }
    series.windowCenter = (least + most) / 2;
    // A volume that holds a single value would otherwise get a window without width.
    series.windowWidth = std::max(1., most - least);
    return series;
}

}  // namespace

Status WriteVolumeSeries(const QString& path, const QString& folder, Job& job) {
    const QFileInfo info(path);
    const Result<VolumeFile> volume = VolumeFile::Read(path);
    if (!volume)
        return Fail(volume.error().kind,
                    info.fileName().toStdString() + " can't be read: " + volume.error().text + ".");
    const VolumeHead& head = volume->Head();
    std::vector<float> values(static_cast<std::size_t>(head.size[0] * head.size[1]));
    const int slices = static_cast<int>(head.size[2]);
    Range range;
    for (int slice = 0; slice < slices; ++slice) {
        if (job.IsCancelled()) return Cancelled();
        volume->GetSlice(slice, values);
        for (const float value : values)
            if (std::isfinite(value)) range = {std::min(range.least, value), std::max(range.most, value)};
    }
    if (range.least > range.most) return Fail(Failure::Kind::BadFile, info.fileName().toStdString() + " is empty.");
    const DicomSeriesWriter::Series series = Describe(head, range, info.completeBaseName());
    DicomSeriesWriter writer(series);
    std::vector<short> stored(values.size());
    for (int slice = 0; slice < slices; ++slice) {
        if (job.IsCancelled()) return Cancelled();
        volume->GetSlice(slice, values);
        for (std::size_t i = 0; i < values.size(); ++i) {
            // In a rescaled series finite values end at -32767, which leaves -32768 to those that
            // are infinite or not a number.
            const double value = std::isfinite(values[i]) ? (values[i] - series.intercept) / series.slope : -32768;
            stored[i] = static_cast<short>(std::lround(std::clamp(value, -32768., 32767.)));
        }
        DicomSeriesWriter::Vector corner;
        // With the origin at 10 mm, a spacing of 0.5 mm and an axis of length 1, slice 4 lies at
        // 12 mm. Slices count from 0 here, the image numbers from 1.
        for (std::size_t i = 0; i < 3; ++i) corner[i] = head.origin[i] + slice * head.spacing[2] * head.axes[2][i];
        if (Status written = writer.Write(stored, corner, slice + 1, folder); !written) return written;
        job.Report(static_cast<double>(slice + 1) / slices);
    }
    return {};
}
