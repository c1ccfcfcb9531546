#pragma once

#include "cloud/calls.h"
#include "cloud/transfers/ProjectTransfer.h"
#include "foundation/study/TStudy.h"

/// What of a study on this computer goes to the cloud together. All of it runs on workers.
struct StudyContent {
    struct File {
        QString path, type;  ///< "image", "document" or "stl"
    };
    CloudStudy study;
    QList<ProjectPlace> projects;
    QStringList series;  ///< folders of images
    QList<File> files;
};

/// A copy in `folder` under a study id of its own, which tells nobody whose it is. Documents stay behind: nothing can
/// tell whose name they hold.
Result<StudyContent> WithoutIdentity(const StudyContent& content, const TStudy& whose, const QString& folder, Job& job);

/// Sends a file of the study, and with a mesh the picture by which others see it in the list.
Status UploadWithPicture(ssc::Client& client, KnownVersions& versions, const CloudStudy& study,
                         const StudyContent::File& file, Job& job);
/// Sends what the cloud doesn't have yet. Stops at the first failure; what was sent by then stays there.
Status UploadStudy(ssc::Client& client, KnownVersions& versions, const StudyContent& content, Job& job);
/// Shares what `content` names, once it is there, and he doesn't see yet.
Status ShareStudy(ssc::Client& client, const StudyContent& content, const ssc::calls::ShareWith& with, Job& job);
