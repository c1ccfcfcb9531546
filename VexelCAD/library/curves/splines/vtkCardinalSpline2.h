#pragma once

#include <vtkCardinalSpline.h>
#include <vtkDataArray.h>
#include <vtkSmartPointer.h>

/// The toolkit's cardinal spline with a tension for each knot: 0 leaves the slope there as it is, 1 makes it flat.
/// A closed spline has one knot more, which repeats the first. Missing values count as 0.
class vtkCardinalSpline2 : public vtkCardinalSpline {
public:
    static vtkCardinalSpline2* New();
    vtkTypeMacro(vtkCardinalSpline2, vtkCardinalSpline);

    vtkSetSmartPointerMacro(DefaultTension, vtkDataArray);
    vtkGetSmartPointerMacro(DefaultTension, vtkDataArray);
    void Compute() override;

protected:
    vtkCardinalSpline2() = default;
    ~vtkCardinalSpline2() override = default;
    virtual double TensionAt(int knot) const;

private:
    vtkSmartPointer<vtkDataArray> DefaultTension;
};
