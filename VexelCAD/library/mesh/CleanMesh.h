#pragma once

#include <optional>

class vtkPolyData;

/// Cleaning: unites points that coincide and leaves out what collapses or isn't used. Attributes go unless
/// `withData`. Without points and cells the output stays as it was. Output and input may be the same.
namespace xMeshLibrary {

inline constexpr float DefaultPolyTolerance = 1e-5f;

/// Triangles; points up to `tolerance` apart are one.
void CleanPolys(vtkPolyData* input, vtkPolyData* output, float tolerance, bool withData);
inline void CleanPolys(vtkPolyData* input, vtkPolyData* output, bool withData) {
    CleanPolys(input, output, DefaultPolyTolerance, withData);
}
/// Only points with equal coordinates are one.
inline void CleanPolysWithoutTolerance(vtkPolyData* input, vtkPolyData* output, bool withData) {
    CleanPolys(input, output, 0.f, withData);
}

/// Triangles, or with `lines` curves. Without a tolerance it is 1e-5 for triangles, and for curves a millionth of
/// their size.
void CleanMesh(vtkPolyData* input, vtkPolyData* output, bool lines, bool withData,
               std::optional<float> tolerance = std::nullopt);

}  // namespace xMeshLibrary
