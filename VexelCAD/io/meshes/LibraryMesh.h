#pragma once

#include <QString>
#include <memory>

#include "foundation/Result.h"

class xPolyData;

namespace xFileUtils {

/// A mesh of a library, in whichever form lies there, whatever suffix the path has.
Result<std::shared_ptr<xPolyData>> LibraryMeshLoad(const QString& path);

}  // namespace xFileUtils
