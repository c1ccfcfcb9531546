#pragma once

#include "cloud/Client.h"
#include "cloud/transfers/KnownVersions.h"

/// Whose something is that goes to the cloud.
struct CloudStudy {
    QString id;
    ssc::Patient patient;
};

/// A planning project on this computer.
struct ProjectPlace {
    CloudStudy study;
    QString name;
    QString folder;  ///< of the study's projects
    QString step;    ///< how far the planning has come, for lists that haven't fetched it
};

/// Under which name the cloud keeps the project, with `suffix` ".mobile" its summary.
QString CloudFileName(const QString& project, const QString& suffix = {});

/// The other way round, also for what portals call their files.
QString CloudBaseName(QString file);

/// Sends the project as it is now. Fails when the cloud has a version that this computer doesn't know; nothing is
/// replaced then.
Status UploadProject(ssc::Client& client, KnownVersions& versions, const ProjectPlace& project, Job& job);

/// The picture of a mesh has the mesh's name with this behind it.
constexpr char thumbnailEnd[] = ".thumb";

/// The same for a picture, a document, a mesh or its picture: "image", "document", "stl" or "thumb".
Status UploadFile(ssc::Client& client, KnownVersions& versions, const CloudStudy& study, const QString& path,
                  const QString& type, Job& job);
/// One design's mesh or a folder of its meshes, packed, for a production centre.
Status UploadDesign(ssc::Client& client, KnownVersions& versions, const CloudStudy& study, const QString& design,
                    Job& job);
/// The files that it consists of.
QStringList MeshesOf(const QString& design);
/// The images of a series, in one archive of that name.
Status UploadSeries(ssc::Client& client, KnownVersions& versions, const CloudStudy& study, const QString& folder,
                    Job& job);
QString CloudSeriesName(const QString& seriesId);
/// The other way round; empty for any other file.
QString SeriesIdOf(const QString& cloudName);

/// Fetches and unpacks the project into an empty folder.
Status DownloadProject(ssc::Client& client, const QString& study, const ssc::ProjectFile& file, const QString& folder,
                       Job& job);

/// Puts the unpacked project into the study's folder, under this name. One that is there is replaced as a whole, or
/// stays as it is.
Status InstallProject(const QString& unpacked, const QString& folder, const QString& name);
