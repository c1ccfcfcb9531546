#pragma once

#include <QDateTime>
#include <QVariantList>

#include "VexelOpen/browser/models/ProjectUiState.h"

/// What the browser knows of one planning project. Reading its files fills the later fields.
struct Project {
    QString name;
    QString studyId;
    QString projectDir;  ///< ends with a separator
    QString fileName;
    QDateTime lastModified;
    bool isVersion6 = false;  ///< saved in the JSON form
    ProjectUiState uiState;

    bool isLoading = true;
    QString latestProjectTypeShort;
    QString latestProjectType;
    QString createdWithVersion;
    QString imageUrl;
    QVariantList implantList;  ///< of ProjectImplantInfo
};
