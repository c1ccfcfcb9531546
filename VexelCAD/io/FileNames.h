#pragma once

#include "foundation/files/TDirManip.h"
#include "foundation/files/xFileUtilsCommon.h"

namespace xFileUtils {

using xFileUtilsCommon::ReadFile;

/// Makes a text usable as a file name, which gets its suffix afterwards.
inline void ValidateFileName(QString& name) {
    TDirManip::validateFileName(name);
}

}  // namespace xFileUtils
