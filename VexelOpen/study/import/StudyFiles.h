#pragma once

#include <QStringList>

#include "foundation/Job.h"
#include "foundation/Result.h"

class TDatabase;

/// Copies files into a folder of the study, such as "SavedImages" or "Documents": all of them or none. One that is
/// there already isn't copied again; another one of the same name gets a number.
Status AddStudyFiles(const TDatabase& database, const QString& studyId, const QString& folder, const QStringList& files,
                     Job& job = Job::Silent());
