#pragma once

#include <QStringList>
#include <vector>

#include "VexelOpen/study/ImageDicomData.h"
#include "VexelOpen/study/TMemoryStream.h"
#include "VexelOpen/study/TSliceManager.h"
#include "foundation/Job.h"

/// A study as the planner takes it: one regular grid along the patient's axes. x runs to the patient's left,
/// y to the back, z upwards, whatever way the slices were scanned and stored.
struct StudyVolume {
    TMemoryStream voxels;  ///< signed 16-bit, x fastest
    std::array<int, 3> dims{};
    std::array<double, 3> spacing{};  ///< mm
    std::array<double, 3> origin{};   ///< centre of the first voxel, mm
    ImageDicomData header;            ///< of the first slice, without samples
    int window = 4000;
    int level = 1000;
    /// Sentences that the user has to see before working with the volume.
    QStringList warnings;

    std::int16_t* Samples() const { return reinterpret_cast<std::int16_t*>(voxels.Memory()); }
    /// Position of each slice as the planner takes it: all x, all y, all z.
    std::vector<double> Positions() const;
};

struct SeriesOptions {
    int maxSlices = 800;  ///< of a series with more files only every second, third... is read
};

/// Separates what one series mixes: scouts, repeated acquisitions, other directions or sizes. The largest comes
/// first. More than one means that the user has to choose.
Result<std::vector<TSliceManager>> FindSeries(const QStringList& files, Job& job = Job::Silent());

/// Reads the files of one sub-series, or one file with several frames. Slices are placed by their positions.
/// Fails with a sentence when the files don't tell the true size of the volume.
Result<StudyVolume> ReadSeries(const QStringList& files, const SeriesOptions& options = {}, Job& job = Job::Silent());
