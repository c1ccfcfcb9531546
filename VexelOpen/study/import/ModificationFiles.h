#pragma once

#include "VexelOpen/study/DatabaseRow.h"
#include "foundation/Result.h"

class DatabaseChange;
class TDatabase;
struct TStudy;

/// Corrections of a patient's and a series' data that travel with a study, as small settings files in its folder.
/// The images keep what they were taken with.
namespace ModificationFiles {

bool isOne(const QString& fileName);

/// What can be corrected in a study, under its id.
DatabaseRow RowOf(const TStudy& study);
/// Writes the row into the file of the study.
Status Write(const QString& studyFolder, const DatabaseRow& study);

/// Brings what the files in the study's folder say into the lists. What they don't name stays.
void Apply(const QString& studyFolder, const QString& study, const QString& series, DatabaseChange& change);

/// Names a patient who has no name yet after the one of a saved project.
void NameAfterProject(const TDatabase& database, const QString& project, const QString& study, DatabaseChange& change);

}  // namespace ModificationFiles
