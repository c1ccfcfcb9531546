#pragma once

#include <vtkPolyDataNormals.h>

/// The toolkit's normals, and a fast way for triangle meshes, which leaves points and triangles as they are.
class xPolyDataNormals : public vtkPolyDataNormals {
public:
    static xPolyDataNormals* New();
    vtkTypeMacro(xPolyDataNormals, vtkPolyDataNormals);

    /// On: splitting, consistency and orientation have no effect, and of the point data only the normals remain.
    vtkSetMacro(FastComputation, vtkTypeBool);
    vtkGetMacro(FastComputation, vtkTypeBool);
    vtkBooleanMacro(FastComputation, vtkTypeBool);

protected:
    xPolyDataNormals() = default;
    int RequestData(vtkInformation* request, vtkInformationVector** input, vtkInformationVector* output) override;

private:
    vtkTypeBool FastComputation = 0;
};
