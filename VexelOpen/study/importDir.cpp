/*
 * Runs one import from the search for files to the entry in the lists. Images go first, because
 * without a target study the other files follow the images that lie near them. Copies go through
 * one `StorageFiles` and changes of the lists gather in one `DatabaseChange`, so nothing is listed
 * until the end. There the order is fixed: flush the copies, write the lists, then keep the files.
 */
#include "VexelOpen/study/importDir.h"

#include <QFileInfo>
#include <algorithm>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/import/ImageImport.h"
#include "VexelOpen/study/import/ModificationFiles.h"
#include "VexelOpen/study/import/ProjectImport.h"
#include "VexelOpen/study/import/SourceFiles.h"
#include "VexelOpen/study/import/StorageFiles.h"

namespace {

// Collects the files in one group per study. A folder is noted unless one that holds it is there
// already, and each file name is noted once.
void LeaveOut(const QString& path, const ImageImport::Neighbour& near, std::vector<ImportReport::Unsure>& unsure) {
    auto group = std::find_if(unsure.begin(), unsure.end(), [&](const auto& one) { return one.study == near.study; });
    if (group == unsure.end()) group = unsure.insert(group, {near.study, near.patientName, {}, {}});
    const QFileInfo file(path);
    // The slash on both sides makes "/cd/a" hold "/cd/a/x" and itself, but not "/cd/ab".
    const auto holdsIt = [&](const QString& folder) { return (file.path() + '/').startsWith(folder + '/'); };
    if (std::none_of(group->folders.begin(), group->folders.end(), holdsIt)) group->folders << file.path();
    if (!group->files.contains(file.fileName())) group->files << file.fileName();
}

}  // namespace

Result<ImportReport> importDir(TDatabase& database, const ImportRequest& request, Job& job) {
    if (Status may = database.checkWritable(); !may) return tl::unexpected(may.error());
    if (!request.targetStudy.isEmpty() && !database.loadStudiesDom(request.targetStudy))
        return Fail(Failure::Kind::NotFound, "The patient that should receive the files isn't in the list any more.");

    // Passed as the folder to leave out, so a source that contains the database doesn't import its
    // own storage.
    const QString storage = database.folder() + "/Storage/";
    // Must outlive the copying, as some of the found files exist only as long as this does.
    OddNames names;
    std::vector<SourceFile> images = FindSourceFiles(request.sources, storage, names);
    // A stable partition keeps the order of the names within both parts.
    const auto firstOther = std::stable_partition(
        images.begin(), images.end(), [](const SourceFile& file) { return file.kind == SourceFile::Kind::Image; });
    const std::vector<SourceFile> others(firstOther, images.end());
    images.erase(firstOther, images.end());

    // Each early return below runs its destructor, which takes the copies back until `Keep` is
    // called.
    StorageFiles files(database.folder());
    ImportReport report;
    ImageImport imageImport(database, request, files);
    if (Status read = imageImport.Run(images, job); !read) return tl::unexpected(read.error());
    DatabaseChange change;
    imageImport.List(change, report);

    ProjectImport projects(request, files, report);
    for (const SourceFile& file : others) {
        if (job.IsCancelled()) return Cancelled();
        if (file.kind == SourceFile::Kind::Ignored) continue;
        QString study = request.targetStudy;
        if (study.isEmpty()) {
            // Asks by folder, not by file. An empty study means that no images give a hint, and
            // the file is refused further down.
            const ImageImport::Neighbour near = imageImport.Near(QFileInfo(file.path).path());
            study = near.study;
            if (request.leavesUnsure && !near.isSure && !study.isEmpty()) {
                LeaveOut(file.path, near, report.unsure);
                continue;
            }
        }
        if (study.isEmpty()) {
            report.refused.push_back(
                {file.path, "It isn't clear whose file this is. Import it with \"Import/Create\" of its patient."});
            continue;
        }
        if (!report.studies.contains(study)) report.studies << study;
        if (Status taken = projects.Take(file, storage + study); !taken) return tl::unexpected(taken.error());
    }

    // The series is passed for the study that got the last image; for the others it stays empty.
    // Both branches get `change`, so what they add is written together with the images.
    if (report.images > 0)
        for (const QString& study : report.studies)
            ModificationFiles::Apply(storage + study, study, study == report.studyId ? report.seriesId : QString(),
                                     change);
    else if (!projects.last().isEmpty() && !request.targetStudy.isEmpty())
        ModificationFiles::NameAfterProject(database, projects.last(), request.targetStudy, change);

    // The paths in the report are translated while `names` still lives, since the caller may not
    // find the found ones afterwards.
    for (ImportReport::Refused& refused : report.refused) refused.file = names.Meant(refused.file);
    for (ImportReport::Unsure& unsure : report.unsure)
        for (QString& folder : unsure.folders) folder = names.Meant(folder);

    if (Status flushed = files.Flush(); !flushed) return tl::unexpected(flushed.error());
    // Comes after the flush, so that the lists don't name files which the disk could still lose.
    // If it fails, the files that were there before are untouched, as their new content still
    // waits beside them.
    if (Status written = database.writeDom(change); !written) return tl::unexpected(written.error());
    if (Status kept = files.Keep(); !kept) return tl::unexpected(kept.error());
    // Read after the lists are written, so a name that this import has changed is reported as it
    // is now.
    report.patientName = database.returnStudyDom(report.studyId).value("patient_name");
    return report;
}
