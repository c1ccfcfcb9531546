#pragma once

#include <QString>

#include "foundation/Result.h"

class QWidget;
class TDatabase;

namespace StudiesUtil {

/// Lets the user correct the data of a study and stores them in the lists and beside the study, with which they
/// travel. False when the user has changed his mind.
Result<bool> editStudy(TDatabase& database, const QString& studyId, bool isShared, QWidget* parent);

/// Lets the user name a new patient of this doctor, if any, who has no images yet. The id of the new study, or nothing.
Result<QString> addPatient(TDatabase& database, QWidget* parent, const QString& doctorId = {});

}  // namespace StudiesUtil
