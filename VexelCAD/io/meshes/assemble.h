#pragma once

#include <span>
#include <string>

#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/buffer.h"

/// What the readers of mesh files have in common.
namespace xFileUtils {

inline tl::unexpected<Failure> Damaged(std::string why) {
    return Fail(Failure::Kind::BadFile, std::move(why));
}

/// Points to be filled in.
vtkSmartPointer<vtkPoints> MakePoints(std::size_t count);

template <class Array>
vtkSmartPointer<Array> MakeArray(const char* name, int components, std::size_t count) {
    const auto array = vtkSmartPointer<Array>::New();
    array->SetName(name);
    array->SetNumberOfComponents(components);
    array->SetNumberOfTuples(static_cast<vtkIdType>(count));
    return array;
}

using Color = std::array<unsigned char, 3>;
/// Values up to 1 are fractions.
std::vector<Color> ToBytes(const std::vector<ml::vec3f>& colors);
/// One for each point. Colours of which all bytes are equal say nothing and are left out.
void AddColors(xPolyData* mesh, const std::vector<Color>& colors);

/// Takes out the points that no triangle uses. The mesh must be sound.
void DropUnusedPoints(xPolyData* mesh);

/// Ends a reading: refuses triangles of points that don't exist, takes out points with undefined coordinates, and
/// unites equal ones when asked to.
Result<MeshFile> Finish(xPolyDataPtr mesh, bool merge);

}  // namespace xFileUtils
