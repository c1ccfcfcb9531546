#pragma once

#include <string>

namespace xUtil {

/// Lower-case letters and digits in groups of 8, 4, 4, 4 and 13.
std::string GenerateRandomGUID();

}  // namespace xUtil
