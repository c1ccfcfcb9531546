#pragma once

#include <QUuid>

#include "stllib/catalogue/STLCatalogue.h"

namespace stllib {

/// The identity of an item by what it is called: kind, manufacturer, line and name. It stays the same over new editions
/// of a catalogue, so plans can refer to it.
QUuid assetUuid(const QString& kind, const QString& manufacturer, const QString& line, const QString& name);

/// Gives every item without a UUID the one of its name.
void completeUuids(ssc::stlapi::STLCatalogue& catalogue);

}  // namespace stllib
