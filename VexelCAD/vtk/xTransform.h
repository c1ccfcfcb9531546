#pragma once

#include <vtkTransform.h>

/// A transform that moves points in place and in parallel. Missing and empty sets stay as they are.
class xTransform : public vtkTransform {
public:
    static xTransform* New();
    vtkTypeMacro(xTransform, vtkTransform);

    /// `out` then holds exactly the moved points of `in`; both may be the same.
    void TransformPoints(vtkPoints* in, vtkPoints* out) override;

    static void TransformPoints(vtkPoints* points, vtkTransform* transform, bool inverse);
    /// 16 values, row by row.
    static void TransformPoints(vtkPoints* points, const double* matrix, bool inverse);

protected:
    xTransform() = default;
    ~xTransform() override = default;
};
