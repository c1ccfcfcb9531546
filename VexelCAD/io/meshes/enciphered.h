#pragma once

#include <vector>

#include "VexelCAD/io/blocks/StreamData.h"
#include "foundation/Result.h"

namespace xFileUtils {

/// What a file is enciphered with.
enum class Secret {
    Cad,   ///< files of the CAD module
    Mesh,  ///< meshes of libraries and of the production
    X3d,   ///< the container that holds an OBJ text
};

Result<std::vector<unsigned char>> Decipher(Bytes file, Secret secret);
/// The container around an OBJ text; empty when it can't be enciphered.
std::vector<char> MakeX3dContainer(std::string_view text);

}  // namespace xFileUtils
