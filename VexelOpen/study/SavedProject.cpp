/*
 * Restores a volume from a saved project: the document gives grid and window, a separate file the
 * voxels. The grid is read first because its size in bytes decides how much voxel data to load.
 * When the voxels are missing or unreadable, the series' images replace them, provided their grid
 * has the same dimensions.
 */
#include "VexelOpen/study/SavedProject.h"

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "foundation/archive/ArchiveUtil.h"
#include "foundation/paths/edition.h"
#include "foundation/projects/xProjectFileUtil.h"

namespace {

auto NoVoxels() {
    return Fail(Failure::Kind::BadFile,
                "Error loading project image data (.prinfo). Please contact technical support.");
}

/// Geometry and window as the project keeps them; fails on what no volume can have.
Status ReadGrid(const xVarororAzerudiDocument& document, StudyVolume& volume, std::int64_t& bytes) {
    // Starts at the two bytes of a 16-bit sample and is multiplied by each dimension: 512 x 512 x
    // 400 gives 209,715,200. With the limit of 65535 per dimension the product fits 64 bits.
    bytes = 2;
    for (std::size_t a = 0; a < 3; ++a) {
        const std::string number = std::to_string(a);
        if (document.GetData("DIM_" + number, volume.dims[a]) != 0 ||
            document.GetData("MM_" + number, volume.spacing[a]) != 0)
            return NoVoxels();
        // Unlike size and spacing, a missing offset isn't an error.
        document.GetData("OFFSET_" + number, volume.origin[a]);
        // Written as negated comparisons, the spacing checks turn down NaN as well.
        if (volume.dims[a] < 1 || volume.dims[a] > 65535 || !(volume.spacing[a] > 0) || !(volume.spacing[a] < 1000))
            return NoVoxels();
        bytes *= volume.dims[a];
    }
    document.GetData("WW", volume.window);
    document.GetData("WL", volume.level);
    return {};
}

Status ReadPacked(const QString& archive, const QString& path, std::int64_t bytes, TMemoryStream& voxels) {
    // The folder is deleted with its contents on return, so the voxels must be loaded before that.
    const QTemporaryDir folder;
    ArchiveUtil::ExtractOptions options;
    options.largest = static_cast<std::uint64_t>(bytes) + 1024;
    if (!ArchiveUtil::extractArchive(ArchiveUtil::ArchiveType::Zip, archive.toStdString(), folder.path().toStdString(),
                                     options, {}))
        return Fail(Failure::Kind::BadFile, ("Error decompressing project file:" + archive).toStdString());
    // For a project path ending in "plan" the entry must be called "plan.prinfo.in".
    return voxels.LoadFromBinFile(folder.filePath(QFileInfo(path).fileName() + ".prinfo.in"), bytes);
}

}  // namespace

Result<StudyVolume> ReadProject(const QString& path, const QStringList& files, Job& job) {
    auto document = xVarororAzerudiDocument::LoadAuto(path + ".pr");
    if (!document) {
        // The summary knows the grid too, so the implants can still be seen on their patient.
        if (auto summary = xVarororAzerudiDocument::LoadAuto(path + ".mobile")) document = std::move(summary);
    }
    // The summary replaces the document only when it loads, so the error told here is still that
    // of the .pr file.
    if (!document)
        return Fail(document.error().kind,
                    ("Error loading project file: " + path + ".pr\n").toStdString() + document.error().text);
    QString company;
    document->GetData("VERSION_COMPANY", company);
    // A project that names no company is accepted.
    if (!company.isEmpty() && company.compare(GetVersionInfoCompanyString(), Qt::CaseInsensitive) != 0)
        return Fail(Failure::Kind::BadInput, "This project was created with a different version.");

    StudyVolume volume;
    std::int64_t bytes = 0;
    if (Status grid = ReadGrid(*document, volume, bytes); !grid) return tl::unexpected(grid.error());
    const std::optional<QString> voxels = xProjectFileUtil::GetRealPathBasedOnSuffix(path + ".prinfo");
    if (voxels) {
        int packed = 0;
        document->GetData("COMPRESSED_PROJECT", packed);
        const Status read =
            packed ? ReadPacked(*voxels, path, bytes, volume.voxels) : volume.voxels.LoadFromBinFile(*voxels, bytes);
        if (read) return volume;
        // With images at hand a failed read isn't final; without them its own error is returned.
        if (files.isEmpty()) return tl::unexpected(read.error());
    }
    if (files.isEmpty()) return NoVoxels();
    // The planner tells the user when these aren't the images of the plan.
    Result<StudyVolume> series = ReadSeries(files, {}, job);
    if (!series) return series;
    // The plan was made on the project's grid; on another one its implants would lie elsewhere.
    if (series->dims != volume.dims) return NoVoxels();
    // Only voxels and header come from the series; spacing, origin and window stay those of the
    // project.
    volume.voxels = std::move(series->voxels);
    volume.header = std::move(series->header);
    return volume;
}

std::optional<bool> UsesUsNumbers(const QString& path) {
    const auto document = xVarororAzerudiDocument::LoadAuto(path + ".pr");
    int number = 0;
    // A project that can't be loaded gives the same answer as one without the entry.
    if (!document || document->GetData("PROJECT_USE_US_TOOTH_MAP", number) != 0) return std::nullopt;
    return number != 0;
}
