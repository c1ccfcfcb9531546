#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <vector>

#include "foundation/Result.h"

namespace phantom {

struct Mesh {
    std::vector<std::array<float, 3>> points;
    std::vector<std::array<std::uint32_t, 3>> triangles;  ///< anticlockwise from outside
    std::vector<std::array<std::uint8_t, 3>> colours;     ///< one for each point
    std::vector<std::array<float, 2>> texture;            ///< where each point's colour is in the texture
};

/// The colour at a place of the texture: from gingiva to tooth, and from dark to light.
std::array<std::uint8_t, 3> TextureColour(float u, float v);

/// Writes STL (binary), PLY (binary, with colours) or OBJ (with a texture beside it), by the ending.
Status Write(const Mesh& mesh, const std::filesystem::path& path);

}  // namespace phantom
