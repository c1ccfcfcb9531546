#pragma once

#include <QString>

#include "foundation/Result.h"

class TDatabase;

/// Takes things out of the patient database. On a failure its lists are as they were.
namespace StudiesUtil {

/// The study with its images, projects and files.
Status deleteStudy(TDatabase& database, const QString& studyId);
Status deleteSeries(TDatabase& database, const QString& studyId, const QString& seriesId);
/// Files a picture that the planner has saved. One of that name that is there already stays.
Status importBMP(TDatabase& database, const QString& file, const QString& studyId);
/// A surface with its texture and its small picture.
Status deleteMesh(const TDatabase& database, const QString& file);
Status deletePicture(TDatabase& database, const QString& file, const QString& studyId);
/// Every file that belongs to the project. Fails with the names of those that stay.
Status deleteProject(const TDatabase& database, const QString& projectDir, const QString& name);

}  // namespace StudiesUtil
