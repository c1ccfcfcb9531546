#pragma once

#include "cloud/records.h"
#include "foundation/study/TStudy.h"

/// Patients as the cloud and the lists of this computer know them.
TStudy StudyOf(const ssc::Project& record);
/// With the files that lie elsewhere among the others, and with what is shared as a whole shared file by file.
ssc::Project Completed(ssc::Project record);
ssc::Patient PatientOf(const TStudy& study);
