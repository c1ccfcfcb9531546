/*
 * Puts values on the points of a mesh and sets up a mapper to colour the surface by such an array.
 */
#include "VexelCAD/document/objects/PointValues.h"

#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkPolyDataMapper.h>
#include <vtkScalarsToColors.h>

#include "VexelCAD/library/mesh/xPolyData.h"

void SetPointValues(xPolyData& mesh, const char* name, const std::vector<float>& values) {
    vtkNew<vtkFloatArray> array;
    array->SetName(name);
    array->SetNumberOfTuples(static_cast<vtkIdType>(values.size()));
    std::copy(values.begin(), values.end(), array->GetPointer(0));
    // AddArray replaces an array of the same name, so repeated calls don't pile up.
    mesh.GetPointData()->AddArray(array);
}

void ColorByPoints(vtkPolyDataMapper* mapper, const char* array, vtkScalarsToColors* table) {
    mapper->SetScalarVisibility(array != nullptr);
    // SelectColorArray finds arrays by name only in this mode.
    mapper->SetScalarModeToUsePointFieldData();
    if (array) mapper->SelectColorArray(array);
    table ? mapper->SetColorModeToMapScalars() : mapper->SetColorModeToDirectScalars();
    mapper->SetLookupTable(table);
    // With a table its own range counts, not the mapper's.
    mapper->SetUseLookupTableScalarRange(table != nullptr);
    // Colours are looked up at the points and then blended across each triangle.
    mapper->InterpolateScalarsBeforeMappingOff();
}
