#pragma once

#include <string>
#include <vector>

#include "VexelCAD/io/meshes/assemble.h"
#include "VexelCAD/io/meshes/polygons.h"

namespace xFileUtils::obj {

/// A run of lines, as they are written; then, in Model, with ids that count through the whole file.
struct Piece {
    std::vector<ml::vec3f> points;
    std::vector<ml::vec3f> colors;  ///< of as many points as up to the last one with a colour
    std::vector<std::array<float, 2>> coordinates;
    Polygons polygons;
    std::vector<int> coordinateIds;  ///< of the polygons' corners; -1 without
    /// Corners whose ids count from the piece's first point or coordinate.
    std::vector<std::size_t> relativePoints, relativeCoordinates;
    std::vector<std::pair<int, std::string>> materials;  ///< and the first corner that has each
    std::vector<std::string> libraries;
    bool isInMetres = false;
    bool isGood = true;
};

struct Model {
    vtkSmartPointer<vtkPoints> points;
    std::vector<ml::vec3f> colors;  ///< as in the file; empty when all are black
    std::vector<std::array<float, 2>> coordinates;
    std::vector<Piece> pieces;  ///< what is left of them: faces and names
    bool isInMetres = false;
};
Result<Model> ReadModel(std::string_view text);

}  // namespace xFileUtils::obj
