/*
 * Wraps the blocking archive functions in jobs. Make turns their counts into percentages and the
 * job's abort flag into an exception, which unwinds through the archive code and is caught in the
 * job, so that an aborted job leaves `ok` false.
 */
#include "foundation/archive/ArchiveProgress.h"

#include "foundation/archive/ArchiveUtil.h"

namespace ArchiveProgress {
namespace {

using ArchiveUtil::ArchiveType;

// It has no base class, so a handler for std::exception lets it pass.
struct Aborted {};

template <class Work>
std::unique_ptr<xProgress> Make(bool& ok, Work work) {
    ok = false;
    return std::make_unique<xLambdaProgressWithUpdate>(
        [&ok, work](const std::function<void(int)>& report, const std::atomic<bool>& abort) {
            try {
                // The product is formed in double, since a hundredfold byte count could overflow
                // an int; 3 of 4 gives 75.
                ok = work([&](int done, int total) {
                    if (abort) throw Aborted();
                    report(static_cast<int>(100.0 * done / total));
                });
            } catch (const Aborted&) {
            }
            if (ok) report(100);
        });
}

}  // namespace

std::unique_ptr<xProgress> CreateCompress(const std::vector<std::string>& paths, const std::string& archivePath,
                                          bool& ok) {
    // The arguments are captured by value because the job runs after this function has returned.
    return Make(ok, [=](const ArchiveUtil::Progress& progress) {
        return ArchiveUtil::archivePaths(ArchiveType::Zip, paths, archivePath, progress);
    });
}

std::unique_ptr<xProgress> CreateCompressFolder(const std::string& folder, const std::string& archivePath, bool& ok) {
    return Make(ok, [=](const ArchiveUtil::Progress& progress) {
        return ArchiveUtil::archiveFolder(ArchiveType::Zip, folder, archivePath, progress);
    });
}

std::unique_ptr<xProgress> CreateExtract(const std::string& archivePath, const std::string& folder, bool& ok) {
    return Make(ok, [=](const ArchiveUtil::Progress& progress) {
        return ArchiveUtil::extractArchive(ArchiveType::Zip, archivePath, folder, progress);
    });
}

}  // namespace ArchiveProgress
