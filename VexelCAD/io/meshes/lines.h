#pragma once

#include <string_view>

#include "VexelCAD/library/ml/buffer.h"

namespace xFileUtils {

/// Where the lines begin that aren't blank; those that begin with `comment` are left out.
ml::buffer<const char*> FindLines(std::string_view text, char comment = '\0');

}  // namespace xFileUtils
