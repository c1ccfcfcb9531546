#pragma once

#include <map>

#include "VexelCAD/tools/voxels/PlacedText.h"

/// The texts of a guide by their numbers, as its design keeps them.
namespace guidetexts {

QString Write(const std::map<int, PlacedText>& texts);
/// Leaves out what is damaged.
std::map<int, PlacedText> Read(const QString& stored);

}  // namespace guidetexts
