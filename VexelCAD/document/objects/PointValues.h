#pragma once

#include <vector>

class vtkPolyDataMapper;
class vtkScalarsToColors;
class xPolyData;

/// Under which objects keep the values that are shown on them.
inline constexpr const char* ValuesArray = "Values";

/// One value for each point, in place of those it had under that name. Observers of the mesh don't hear of it.
void SetPointValues(xPolyData& mesh, const char* name, const std::vector<float>& values);

/// Lets values colour the surface by a table; without one the array holds the colours themselves. Null: its own colour.
void ColorByPoints(vtkPolyDataMapper* mapper, const char* array, vtkScalarsToColors* table);
