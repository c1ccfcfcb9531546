/*
 * Computes normals directly on a copy of the input when the fast way is switched on, and otherwise
 * leaves the request to the toolkit's own filter. That filter also gets requests without wanted
 * normals, points or faces.
 */
#include "VexelCAD/library/holes/xPolyDataNormals.h"

#include <vtkCellData.h>
#include <vtkFloatArray.h>
#include <vtkInformation.h>
#include <vtkInformationVector.h>
#include <vtkObjectFactory.h>
#include <vtkPointData.h>

#include "VexelCAD/library/mesh/xPolyData.h"

vtkStandardNewMacro(xPolyDataNormals);

int xPolyDataNormals::RequestData(vtkInformation* request, vtkInformationVector** input, vtkInformationVector* output) {
    vtkPolyData* const in = vtkPolyData::GetData(input[0]);
    vtkPolyData* const out = vtkPolyData::GetData(output);
    const bool wanted = ComputePointNormals || ComputeCellNormals;
    if (!FastComputation || !wanted || !in || in->GetNumberOfPoints() == 0 ||
        in->GetNumberOfPolys() + in->GetNumberOfStrips() == 0)
        return Superclass::RequestData(request, input, output);

    vtkNew<xPolyData> mesh;
    mesh->DeepCopy(in);
    // Old point data goes before the normals are computed, since clearing it later would remove
    // them too.
    mesh->GetPointData()->Initialize();
    mesh->ComputeNormals(false);
    if (FlipNormals)
        for (vtkDataArray* normals : {mesh->GetPointData()->GetNormals(), mesh->GetCellData()->GetNormals()}) {
            float* const values = vtkFloatArray::SafeDownCast(normals)->GetPointer(0);
            for (vtkIdType i = 0; i < normals->GetNumberOfValues(); ++i) values[i] = -values[i];
        }
    // Unwanted normals are dropped last, because the flip above reads both arrays.
    if (!ComputePointNormals) mesh->ClearPointNormals();
    if (!ComputeCellNormals) mesh->ClearPolyNormals();
    out->ShallowCopy(mesh);
    return 1;
}
