#pragma once

#include <QByteArray>

#include "stllib/catalogue/STLCatalogue.h"

namespace ssc::stlapi::rapidjson_serializer {

/// The catalogue as the JSON document that parseCatalogue reads. None when a number isn't finite.
std::optional<QByteArray> serializeCatalogue(const STLCatalogue& catalogue);

}  // namespace ssc::stlapi::rapidjson_serializer
