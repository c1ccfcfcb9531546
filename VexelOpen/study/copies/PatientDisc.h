#pragma once

#include <QStringList>

#include "foundation/Job.h"
#include "foundation/Result.h"

class TDatabase;

/// Patients on a disc: a database with these studies alone, which the program opens or imports. Their images are
/// files that any DICOM program reads.
namespace PatientDisc {

/// Writes it as the new folder `folder`, which is there afterwards only when it is complete.
Status Write(TDatabase& database, const QStringList& studies, const QString& folder, Job& job);

/// Drives that can write discs.
QStringList Burners();
/// Burns the folder's content and reads the disc again to check it. Can't be stopped once it writes.
Status Burn(const QString& folder, const QString& burner, const QString& title, Job& job);

}  // namespace PatientDisc
