#pragma once

#include "foundation/Result.h"

class QString;
class QWidget;
class TDatabase;

namespace StudiesUtil {

/// Lets the user correct the data of a study and stores them in the lists and beside the study, with which they
/// travel. False when the user has changed his mind.
Result<bool> editStudy(TDatabase& database, const QString& studyId, QWidget* parent);

}  // namespace StudiesUtil
