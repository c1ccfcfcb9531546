#pragma once

#include <optional>
#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

/// What a smile is designed with, on photographs of the patient.
namespace smile {

/// Around the mouth, through the places that the user has set there. Closed; empty for fewer than three.
std::vector<ml::vec3f> LipLine(std::span<const ml::vec3f> places);

/// What a photograph shows outside the lips, and between them. Both show it as it was.
struct LipCut {
    xPolyDataPtr face, mouth;
    ml::vec3f middle;  ///< of the mouth
};

/// `picture`: a flat rectangle whose points run from its lower left corner to the upper right one, row by row. Nothing
/// when the line leaves no room on one of its sides.
std::optional<LipCut> CutAlongLips(xPolyData& picture, std::span<const ml::vec3f> line);

}  // namespace smile
