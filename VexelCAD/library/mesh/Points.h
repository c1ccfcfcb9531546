#pragma once

#include <cstddef>
#include <vector>

class QString;
class vtkPoints;
class vtkPolyData;

/// Curves kept as point sets in curve order. One that is stored closed repeats its first point at its end. Missing
/// sets and ids out of range change nothing.
namespace xMeshLibrary {

/// Three floats a point; null without points. Adding or removing points ends it.
float* GetPointsBuffer(vtkPoints* points);

void CopyPoints(vtkPoints* source, vtkPoints* target);
void CopyPoints(vtkPoints* source, float* target);
void CopyPoints(vtkPoints* source, std::vector<float>& target);
void CopyPoints(const float* source, std::size_t count, float* target);
void CopyPoints(const float* source, std::size_t count, vtkPoints* target);
void CopyPoints(const std::vector<float>& source, vtkPoints* target);

bool IsFirstPointDuplicated(vtkPoints* points);
void DuplicateFirstPoint(vtkPoints* points);
void RemoveFirstPoint(vtkPoints* points);
void RemoveLastPoint(vtkPoints* points);
/// These tell whether they changed anything.
bool DuplicateFirstPointIfNotDuplicated(vtkPoints* points);
bool RemoveFirstPointIfDuplicated(vtkPoints* points);
bool RemoveLastPointIfDuplicated(vtkPoints* points);

void InsertPoint(vtkPoints* points, long long index, const float* point);
void InsertPoint(vtkPoints* points, long long index, const double* point);
void RemovePoint(vtkPoints* points, long long index);
/// Takes the point out of a mesh, with every triangle that uses it. Lines and attributes go too.
void RemovePoint(vtkPolyData* mesh, long long id);

/// `keepFirst` turns the direction of a closed curve but not where it starts.
void ReversePoints(vtkPoints* points, bool keepFirst);
/// Makes the point at `shift` the first one. Mark the points modified afterwards.
void ShiftPoints(vtkPoints* points, long long shift);
void SwapPoints(vtkPoints* a, vtkPoints* b);
/// Logs a line when the set is empty or has an undefined coordinate.
void ValidatePoints(vtkPoints* points, const QString& context);

}  // namespace xMeshLibrary
