/*
 * Finds the series in a folder tree, reads the first one found and passes its voxels on without
 * copying them.
 */
#include "app/planner/SeriesFolder.h"

#include <QDirIterator>

#include "VexelOpen/study/SeriesReader.h"

Result<VolumeSource> ReadSeriesFolder(const QString& folder, Job& job) {
    QStringList files;
    for (QDirIterator all(folder, QDir::Files, QDirIterator::Subdirectories); all.hasNext();) files << all.next();
    // The order in which a folder lists its files is not defined; sorting makes the result
    // repeatable.
    files.sort();
    const Result<std::vector<TSliceManager>> groups = FindSeries(files, job);
    if (!groups) return tl::unexpected(groups.error());
    if (groups->empty()) return Fail(Failure::Kind::NotFound, "The folder holds no images.");
    QStringList kept;
    // A group holds positions in `files`, not names.
    for (const int file : groups->front().files()) kept << files[file];
    Result<StudyVolume> read = ReadSeries(kept, {}, job);
    if (!read) return tl::unexpected(read.error());
    const auto volume = std::make_shared<StudyVolume>(std::move(*read));
    VolumeSource source;
    // The deleter frees nothing itself: it holds the volume, which lives until the last user of
    // the voxels lets go.
    source.Voxels = std::shared_ptr<short[]>(volume->Samples(), [volume](short*) {});
    // 2048 x 2048 x 1024 voxels are 4294967296, one more than 32 bits can hold.
    source.Count = std::uint64_t(volume->dims[0]) * std::uint64_t(volume->dims[1]) * std::uint64_t(volume->dims[2]);
    source.Dims = volume->dims;
    source.Spacing = volume->spacing;
    source.Positions = volume->Positions();
    return source;
}
