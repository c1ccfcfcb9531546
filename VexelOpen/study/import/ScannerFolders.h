#pragma once

#include <QString>

#include "foundation/Job.h"
#include "foundation/Result.h"

class TDatabase;

/// Folders with which other programs start this one to hand over a patient. Each function files the folder and
/// returns the study.
namespace ScannerFolders {

/// The recording of a jaw's motion, in XML or JSON, names the patient. The folder joins the patient's projects.
Result<QString> norvikdImport(TDatabase& database, const QString& folder, Job& job);
/// Images, pictures of the face and both jaws. `series` receives the images' series.
Result<QString> velmoraImport(TDatabase& database, const QString& folder, QString& series, Job& job);
/// Scans that don't say whose they are.
Result<QString> meditImport(TDatabase& database, const QString& folder, Job& job);

}  // namespace ScannerFolders
