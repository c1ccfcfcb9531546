#pragma once

#include <vtkPolyDataAlgorithm.h>

#include <functional>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

class vtkCellArray;
class vtkIdList;

/// Fills the closed contours of a line mesh with flat triangles. Contours inside others are holes, and those inside
/// holes are filled again. Lines that meet are joined to contours; open ones are closed along their hull.
class xContourTriangulator : public vtkPolyDataAlgorithm {
public:
    static xContourTriangulator* New();
    vtkTypeMacro(xContourTriangulator, vtkPolyDataAlgorithm);
    void PrintSelf(ostream& os, vtkIndent indent) override;

    /// 1 when the last run found no triangles.
    vtkGetMacro(TriangulationError, int);
    /// Whether that is reported as an error of the toolkit, too.
    vtkSetMacro(TriangulationErrorDisplay, int);
    vtkGetMacro(TriangulationErrorDisplay, int);
    vtkBooleanMacro(TriangulationErrorDisplay, int);

    /// Fills the line cells from `firstLine` on, which are numbered after the vertex cells. With a normal, contours
    /// that turn against it are holes wherever they lie. `planar`: they lie in the xy plane already. The list that
    /// `contourGroups` returns gets a mesh for each outline with its holes. The output, which may be null, holds all
    /// points of the contours and the triangles. Returns 0, with the output as it was, when there are none.
    static int TriangulateContours(vtkPolyData* contours, vtkPolyData* output, vtkIdType firstLine, vtkIdType lineCount,
                                   const double* normal,
                                   const std::function<std::vector<xPolyDataPtr>&()>& contourGroups, bool planar);
    /// Appends the triangles of one polygon, which needs no closing point. Returns 0 when it crosses itself.
    static int TriangulatePolygon(vtkIdList* polygon, vtkPoints* points, vtkCellArray* triangles);

protected:
    xContourTriangulator() = default;
    int RequestData(vtkInformation*, vtkInformationVector** input, vtkInformationVector* output) override;

private:
    int TriangulationError = 0, TriangulationErrorDisplay = 0;
};
