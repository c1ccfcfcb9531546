#pragma once

#include <QDateTime>
#include <QVariantList>

#include "VexelOpen/browser/models/ProjectUiState.h"
#include "cloud/transfers/KnownVersions.h"

/// What the browser knows of one planning project. Reading its files fills the later fields.
struct Project {
    QString name;
    QString studyId;
    QString projectDir;  ///< ends with a separator
    QString fileName;
    QDateTime lastModified;
    bool isVersion6 = false;  ///< saved in the JSON form

    // It lies here, in the cloud, or in both places.
    bool isHere = true;
    std::optional<ssc::ProjectFile> cloud;
    bool isMine = true;
    std::shared_ptr<const KnownVersions> versions;  ///< of the account that sees it there
    std::optional<KnownVersions::Change> change;    ///< known once the project's content was read
    int cloudRevision = 0;                          ///< another with each news from the cloud

    bool isLoading = true;
    QString latestProjectTypeShort;
    QString latestProjectType;
    QString createdWithVersion;
    QString imageUrl;
    QString updateImageUrl;    ///< of the cloud's version, where that is another one
    QVariantList implantList;  ///< of ProjectImplantInfo
};

ProjectUiState UiStateOf(const Project& project);
/// Where the summaries of projects lie that are only in the cloud.
QString PreviewFolder(const QString& studyId = {});
/// Who has made the version that is here, as far as the cloud tells.
QString LastAuthorOf(const Project& project);
/// Which side has changed, and who else sees the project.
QString CloudTextOf(const Project& project);
