#pragma once

#include <QString>

#include "stllib/collection/records.h"
#include "stllib/legacy/records.h"

namespace stllib {

class STLLibraryCollection;

namespace legacy {

STLSleeve convertSleeve(const TSleeveInfo& in);
STLExtrusion convertExtrusion(const TModelInfo& in);
// The way back, for code that works with the older records.
TSleeveInfo convertToSleeveInfo(const STLSleeve& in);
TModelInfo convertToModelInfo(const STLExtrusion& in);

/// Adds the sleeves and models of an older installation whose names the collection doesn't have. It needs new indexes
/// then.
void mergeLegacySleevesAndModels(STLLibraryCollection& collection, const QString& folder);

}  // namespace legacy
}  // namespace stllib
