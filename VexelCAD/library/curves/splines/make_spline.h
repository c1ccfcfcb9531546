#pragma once

#include <vtkSmartPointer.h>
#include <vtkSpline.h>

/// A spline of the class T as its base.
template <class T>
vtkSmartPointer<vtkSpline> MakeSpline() {
    return vtkSmartPointer<T>::New();
}
