#pragma once

#include <string_view>

namespace ml {

/// CityHash64 of version 1.0, which stored projects hold.
unsigned long long city_hash64(std::string_view text);

}  // namespace ml
