/*
 * Moves a whole study between this computer and the cloud, with StudyContent as the list of what
 * belongs to it. WithoutIdentity turns such a list into one of anonymous copies, which can then be
 * uploaded and shared like the original. UploadStudy creates the study at the server before it
 * sends anything into it. ShareStudy finds the uploaded files again by name, so the names it
 * builds must match those under which the uploads put them there.
 */
#include "VexelOpen/browser/cloud/StudyTransfer.h"

#include <QDir>
#include <QSet>
#include <QTemporaryDir>
#include <QUuid>

#include "VexelOpen/browser/list/MeshThumbnail.h"
#include "VexelOpen/study/anonymous/AnonymousCopy.h"
#include "foundation/projects/xProjectFileUtil.h"

Result<StudyContent> WithoutIdentity(const StudyContent& content, const TStudy& whose, const QString& folder,
                                     Job& job) {
    const Identity identity(whose);
    StudyContent copy;
    // A fresh id of 32 hex digits, so the copy can't be matched with the original by its id.
    copy.study.id = QUuid::createUuid().toString(QUuid::Id128);
    copy.study.patient.lastName = "Anonymous";
    for (const ProjectPlace& project : content.projects) {
        const QString clean = identity.Without(project.name);
        QString name = clean;
        // Two names can become the same once the identity is taken out. Each copy is in the folder
        // before the next name is sought, so a second "crown" becomes "crown 2", a third "crown
        // 3".
        for (int n = 2; xProjectFileUtil::PrExists(folder, name); ++n) name = QString("%1 %2").arg(clean).arg(n);
        if (Status done = AnonymousCopy::Project(project.folder, project.name, identity, folder, name, job); !done)
            return tl::unexpected(done.error());
        copy.projects << ProjectPlace{copy.study, name, folder, project.step};
    }
    for (const QString& series : content.series) {
        const QString target = folder + '/' + QUuid::createUuid().toString(QUuid::Id128);
        QDir().mkpath(target);
        if (Status done = AnonymousCopy::Series(series, target, copy.study.id, job); !done)
            return tl::unexpected(done.error());
        copy.series << target;
    }
    int number = 0;
    for (const StudyContent::File& file : content.files) {
        if (job.IsCancelled()) return Cancelled();
        const QString suffix = QFileInfo(file.path).suffix().toLower(), base = folder + '/' + file.type + ' ';
        // Stays a success for a type that neither branch below takes, such as a document: it is
        // left out without an error.
        Status done;
        if (file.type == "image") {
            // File names can bear the patient's name, so they are replaced by type and number. The
            // count runs on over both types: "image 1.jpg" may be followed by "stl 2.ply".
            // Whatever isn't jpg is written as png, and below, whatever isn't stl as ply.
            copy.files << StudyContent::File{base + QString("%1.%2").arg(++number).arg(suffix == "jpg" ? "jpg" : "png"),
                                             file.type};
            done = AnonymousCopy::Picture(file.path, copy.files.back().path);
        } else if (file.type == "stl") {
            copy.files << StudyContent::File{base + QString("%1.%2").arg(++number).arg(suffix == "stl" ? "stl" : "ply"),
                                             file.type};
            done = AnonymousCopy::Mesh(file.path, copy.files.back().path);
        }
        if (!done) return tl::unexpected(done.error());
    }
    return copy;
}

Status UploadWithPicture(ssc::Client& client, KnownVersions& versions, const CloudStudy& study,
                         const StudyContent::File& file, Job& job) {
    if (Status sent = UploadFile(client, versions, study, file.path, file.type, job); !sent || file.type != "stl")
        return sent;
    const QTemporaryDir folder;
    const QString picture = folder.filePath(QFileInfo(file.path).fileName() + thumbnailEnd);
    // A mesh that can't be drawn isn't a failure, since the mesh itself has arrived by now.
    const bool isDrawn = MeshThumbnail(file.path).save(picture, "png");
    return isDrawn ? UploadFile(client, versions, study, picture, "thumb", job) : Status();
}

Status UploadStudy(ssc::Client& client, KnownVersions& versions, const StudyContent& content, Job& job) {
    const auto study = client.Run(ssc::calls::CreateProject(content.study.id, content.study.patient), job);
    if (!study) return tl::unexpected(study.error());
    for (const ProjectPlace& project : content.projects)
        if (Status sent = UploadProject(client, versions, project, job); !sent) return sent;
    for (const StudyContent::File& file : content.files)
        if (Status sent = UploadWithPicture(client, versions, content.study, file, job); !sent) return sent;
    for (const QString& series : content.series)
        if (Status sent = UploadSeries(client, versions, content.study, series, job); !sent) return sent;
    return {};
}

Status ShareStudy(ssc::Client& client, const StudyContent& content, const ssc::calls::ShareWith& with, Job& job) {
    const auto there = client.Run(ssc::calls::CreateProject(content.study.id, content.study.patient), job);
    if (!there) return tl::unexpected(there.error());
    // May hold names that the server doesn't have, such as a picture for a document; the loop over
    // the server's files passes them by.
    QSet<QString> wanted;
    for (const ProjectPlace& project : content.projects)
        for (const char* suffix : {"", ".mobile", ".mobile.json"}) wanted << CloudFileName(project.name, suffix);
    for (const StudyContent::File& file : content.files)
        for (const char* end : {"", thumbnailEnd}) wanted << QFileInfo(file.path).fileName() + end;
    for (const QString& series : content.series) wanted << CloudSeriesName(QFileInfo(series).fileName());
    const auto isShared = [&](const ssc::ProjectFile& file) {
        return std::any_of(file.shares.begin(), file.shares.end(),
                           [&](const ssc::Share& share) { return share.withUser.username == with.email; });
    };
    int shared = 0;
    for (const ssc::ProjectFile& file : there->files) {
        // Skipping what he has already lets a repeat after a failure go on with the rest.
        if (!wanted.contains(file.name) || isShared(file)) continue;
        if (Status done = client.Run(ssc::calls::ShareFile(content.study.id, file.name, with), job); !done) return done;
        ++shared;
    }
    if (!shared) return Fail(Failure::Kind::BadInput, "It is shared with this user already.");
    return {};
}
