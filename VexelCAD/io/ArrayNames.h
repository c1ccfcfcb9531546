#pragma once

/// Names of the point data that belong to a mesh itself.
namespace xArrayNames {

inline constexpr const char* Colors = "Colors";
inline constexpr const char* Curvature = "Curvature";
inline constexpr const char* Texture2DCoordinates = "Texture2DCoordinates";

}  // namespace xArrayNames
