#pragma once

#include <vtkDataArray.h>
#include <vtkSmartPointer.h>
#include <vtkSpline.h>

/// The toolkit's Kochanek spline with tension, bias and continuity for each knot. A closed spline has one knot more,
/// which repeats the first and whose values count for both. Missing values count as 0.
class vtkKochanekSpline2 : public vtkSpline {
public:
    static vtkKochanekSpline2* New();
    vtkTypeMacro(vtkKochanekSpline2, vtkSpline);
    void PrintSelf(ostream& os, vtkIndent indent) override;

    vtkSetSmartPointerMacro(DefaultBias, vtkDataArray);
    vtkSetSmartPointerMacro(DefaultTension, vtkDataArray);
    vtkSetSmartPointerMacro(DefaultContinuity, vtkDataArray);
    vtkGetSmartPointerMacro(DefaultBias, vtkDataArray);
    vtkGetSmartPointerMacro(DefaultTension, vtkDataArray);
    vtkGetSmartPointerMacro(DefaultContinuity, vtkDataArray);

    void Compute() override;
    double Evaluate(double t) override;
    /// The copy shares the arrays.
    void DeepCopy(vtkSpline* source) override;

protected:
    vtkKochanekSpline2() = default;
    ~vtkKochanekSpline2() override = default;

private:
    vtkSmartPointer<vtkDataArray> DefaultBias, DefaultTension, DefaultContinuity;
};
