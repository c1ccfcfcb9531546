#pragma once

#include <QStringList>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Both jaws of one sitting, as a scanner exports them: files whose names tell what they show.
namespace jawset {

/// Whether these files are such a set. Others are parts of one surface.
bool IsSet(const QStringList& files);

struct Jaws {
    xPolyDataPtr Upper, Lower;
    bool Together = false;  ///< they lie as they bite: where one goes the other belongs too
    QStringList Notes;      ///< for the user: what couldn't be read, and which file moved a scan
};
/// A scan of the bite brings jaws together that were scanned each by itself.
Result<Jaws> Read(const QStringList& files, Job& job);

}  // namespace jawset
