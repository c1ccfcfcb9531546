#pragma once

#include <vtkPolyDataMapper.h>
#include <vtkPolyDataMapper2D.h>
#include <vtkSmartPointer.h>

/// Mappers that draw lines as wide as they are meant. The windows' OpenGL has only lines of one pixel, though it says
/// otherwise.
vtkSmartPointer<vtkPolyDataMapper2D> MakeLineMapper2D();
vtkSmartPointer<vtkPolyDataMapper> MakeLineMapper3D();
