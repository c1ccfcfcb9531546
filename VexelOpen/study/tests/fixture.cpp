/*
 * Makes the DICOM series that the import tests feed on: a volume is filled from a linear function
 * of position, written as files, and those files can then be edited in place.
 */
#include "VexelOpen/study/tests/fixture.h"

#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dctk.h>
#include <gtest/gtest.h>

#include <QDir>

double fixture::Ramp(double x, double y, double z) {
    return 20 * x - 30 * y + 50 * z;
}

phantom::Volume fixture::RampVolume(double tilt) {
    phantom::Volume volume;
    volume.grid.size = {24, 20, 16};
    volume.grid.spacing = {0.5, 0.4, 0.3};
    volume.grid.centre = {3, 5, 7};
    volume.grid.tilt = tilt;
    for (int k = 0; k < 16; ++k)
        for (int j = 0; j < 20; ++j)
            for (int i = 0; i < 24; ++i) {
                const phantom::Point p = volume.grid.At(i, j, k);
                // Rounded to the nearest whole value, not cut off. At the centre the ramp is 60 -
                // 150 + 350 = 260, far within 16 bits.
                volume.voxels.push_back(static_cast<std::int16_t>(std::lround(Ramp(p[0], p[1], p[2]))));
            }
    return volume;
}

QStringList fixture::Write(const QString& folder, const phantom::Volume& volume, const phantom::DicomOptions& options) {
    // An EXPECT, since ASSERT can't be used in a function that returns a value.
    const Status written = phantom::WriteDicom(folder.toStdString(), volume, options);
    EXPECT_TRUE(written) << (written ? "" : written.error().text);
    QStringList files;
    for (const QFileInfo& file : QDir(folder).entryInfoList({"*.dcm"}, QDir::Files, QDir::Name))
        files << file.absoluteFilePath();
    return files;
}

void fixture::Edit(const QStringList& files, const std::function<void(DcmDataset&)>& edit) {
    for (const QString& path : files) {
        DcmFileFormat file;
        ASSERT_TRUE(file.loadFile(path.toUtf8().constData()).good());
        // DCMTK may leave large values in the file until they are needed, and saving overwrites
        // that same file.
        ASSERT_TRUE(file.loadAllDataIntoMemory().good());
        edit(*file.getDataset());
        ASSERT_TRUE(file.saveFile(path.toUtf8().constData()).good());
    }
}
