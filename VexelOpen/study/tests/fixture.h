#pragma once

#include <QStringList>
#include <QTemporaryDir>
#include <functional>

#include "testing/phantom/dicom.h"

class DcmDataset;

namespace fixture {

/// A value for each place in the patient, in mm. It runs evenly, so that interpolation keeps it.
double Ramp(double x, double y, double z);

/// A small volume of that ramp, 24 x 20 x 16 voxels of 0.5 x 0.4 x 0.3 mm.
phantom::Volume RampVolume(double tilt = 0);

/// Writes the series into the folder and returns its files by name.
QStringList Write(const QString& folder, const phantom::Volume& volume, const phantom::DicomOptions& options = {});

/// Changes the header of each file.
void Edit(const QStringList& files, const std::function<void(DcmDataset&)>& edit);

}  // namespace fixture
