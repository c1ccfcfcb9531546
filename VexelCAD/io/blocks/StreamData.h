#pragma once

#include <cstddef>
#include <span>

#include "VexelCAD/library/ml/buffer.h"

class vtkDataArray;
class vtkImageData;
class vtkPoints;
class vtkTransform;
class xPolyData;

/// Geometry as flat blocks of bytes, as project files and the program's own mesh files hold them.
///
/// Writers size the buffer to the block and return its length. Readers take the bytes from the block's start on; more
/// may follow. They return false for a block that is damaged or reaches past the end, and then leave the target as it
/// was. `used`, if given, receives the block's length. A part that a block holds nothing of stays as it is in the
/// target.
namespace xFileUtils {

using Bytes = std::span<const char>;

/// Points and triangles. `withColors` adds the point data "Colors"; reading needs the same flag as writing.
long long LoadPolyDataToStreamDataSize(xPolyData* mesh, bool withColors);
long long LoadPolyDataToStreamData(ml::buffer<char>& block, xPolyData* mesh, bool withColors);
bool LoadPolyDataFromStreamData(Bytes block, xPolyData* mesh, bool withColors, std::size_t* used = nullptr);

/// Points and polylines.
long long LoadLinesDataToStreamData(ml::buffer<char>& block, xPolyData* mesh);
bool LoadLinesDataFromStreamData(Bytes block, xPolyData* mesh, std::size_t* used = nullptr);

long long LoadPointsToStreamData(ml::buffer<char>& block, vtkPoints* points);
bool LoadPointsFromStreamData(Bytes block, vtkPoints* points, std::size_t* used = nullptr);

/// The matrix, 16 doubles row by row.
long long LoadTransformToStreamData(ml::buffer<char>& block, vtkTransform* transform);
bool LoadTransformFromStreamData(Bytes block, vtkTransform* transform, std::size_t* used = nullptr);

/// -1 for more tuples than the block's 32-bit count can tell.
long long LoadDataArrayToStreamDataSize(vtkDataArray* array);
long long LoadDataArrayToStreamData(ml::buffer<char>& block, vtkDataArray* array);
/// The target has to be of the stored type.
bool LoadDataArrayFromStreamData(Bytes block, vtkDataArray* array, std::size_t* used = nullptr);

/// 0 without an image, -1 for more voxels than the block's 32-bit count can tell.
long long LoadImageDataToStreamDataSize(vtkImageData* image);
long long LoadImageDataToStreamData(ml::buffer<char>& block, vtkImageData* image);
bool LoadImageDataFromStreamData(Bytes block, vtkImageData* image, std::size_t* used = nullptr);

}  // namespace xFileUtils
