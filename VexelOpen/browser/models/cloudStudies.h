#pragma once

#include "cloud/records.h"
#include "foundation/study/TStudy.h"

/// Patients as the cloud and the lists of this computer know them.
TStudy StudyOf(const ssc::Project& record);
ssc::Patient PatientOf(const TStudy& study);
