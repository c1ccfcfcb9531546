#pragma once

#include <QStringList>

#include "stllib/catalogue/STLCatalogue.h"

namespace ssc::stlapi::simdjson_parser {

/// Reads the catalogue's JSON document; none when it isn't JSON. A record with a value of the wrong kind is left out
/// alone and named in `skipped`, and in the log.
std::optional<STLCatalogue> parseCatalogue(const char* data, std::size_t length, QStringList* skipped = nullptr);

}  // namespace ssc::stlapi::simdjson_parser
