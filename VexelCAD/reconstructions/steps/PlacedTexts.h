#pragma once

#include <map>

#include "VexelCAD/document/PlacedText.h"

/// The texts on a design by their numbers, as it keeps them.
namespace placedtexts {

QString Write(const std::map<int, PlacedText>& texts);
/// Leaves out what is damaged.
std::map<int, PlacedText> Read(const QString& stored);

}  // namespace placedtexts
