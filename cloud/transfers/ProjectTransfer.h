#pragma once

#include "cloud/Client.h"
#include "cloud/transfers/KnownVersions.h"

/// A planning project on this computer, and whose it is.
struct ProjectPlace {
    QString study, name;
    QString folder;  ///< of the study's projects
    ssc::Patient patient;
    QString step;  ///< how far the planning has come, for lists that haven't fetched it
};

/// Under which name the cloud keeps the project, with `suffix` ".mobile" its summary.
QString CloudFileName(const QString& project, const QString& suffix = {});

/// Sends the project as it is now. Fails when the cloud has a version that this computer doesn't know; nothing is
/// replaced then.
Status UploadProject(ssc::Client& client, KnownVersions& versions, const ProjectPlace& project, Job& job);

/// Fetches and unpacks the project into an empty folder.
Status DownloadProject(ssc::Client& client, const QString& study, const ssc::ProjectFile& file, const QString& folder,
                       Job& job);

/// Puts the unpacked project into the study's folder, under this name. One that is there is replaced as a whole, or
/// stays as it is.
Status InstallProject(const QString& unpacked, const QString& folder, const QString& name);
