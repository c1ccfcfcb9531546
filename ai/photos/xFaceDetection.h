#pragma once

#include <array>
#include <filesystem>
#include <vector>

#include "foundation/Result.h"

namespace ai {

struct Photo {
    int width = 0, height = 0;
    std::vector<std::uint8_t> rgb;  ///< row by row, the highest first
};

struct PhotoPoint {
    double x = 0, y = 0;  ///< in pixels, from the upper left corner
};

/// Usual numbering of 68 points: 0 to 16 the face's edge, 27 to 35 the nose, 36 to 47 the eyes, 48 to 59 the lips'
/// outer and 60 to 67 their inner edge.
using FacePoints = std::array<PhotoPoint, 68>;

}  // namespace ai

/// Finds a face in a photograph, however large it is and however it leans.
namespace xFaceDetection {

/// Where set-up puts the networks.
std::filesystem::path OfProgram();

/// The clearest one. NoResult if there is none; NotFound without the networks in that folder.
Result<ai::FacePoints> Detection(const ai::Photo& photo, const std::filesystem::path& folder = OfProgram());

}  // namespace xFaceDetection
