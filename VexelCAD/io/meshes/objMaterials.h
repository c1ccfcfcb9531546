#pragma once

#include <QImage>
#include <map>
#include <string>
#include <vector>

#include "VexelCAD/io/meshes/assemble.h"

namespace xFileUtils::obj {

/// How a material looks.
struct Look {
    int texture = -1;                                   ///< its place in the atlas
    std::optional<std::array<unsigned char, 3>> color;  ///< some programs write it as the material's name
};

/// The materials of a model, and all their textures side by side in one picture.
class Materials {
public:
    /// Reads what the libraries of those names say about the materials in use.
    Materials(const std::vector<std::string>& libraries, const std::vector<std::string>& used, const QString& folder);

    Look Of(const std::string& material) const;
    bool HasTextures() const { return !m_textures.empty(); }
    bool HasColors() const { return m_hasColors; }
    vtkSmartPointer<vtkImageData> Atlas() const;
    /// Where the first coordinate of a texture is in the atlas.
    float PlaceInAtlas(float u, int texture) const;

private:
    std::map<std::string, Look> m_looks;
    std::vector<QImage> m_textures;  ///< all of one size
    bool m_hasColors = false;
};

}  // namespace xFileUtils::obj
