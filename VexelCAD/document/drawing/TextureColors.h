#pragma once

#include <vtkSmartPointer.h>

class vtkImageData;
class vtkUnsignedCharArray;
class xPolyData;

/// What colours the points of a surface: a texture by the points' coordinates in it, or colours of their own.
namespace TextureColors {

/// The texture's colour at each point, red, green and blue. Points on the open boundary take a colour from further
/// inside, since pictures often end there. Null when the mesh has no texture coordinates or the picture isn't one.
vtkSmartPointer<vtkUnsignedCharArray> FromTexture(xPolyData& mesh, vtkImageData* texture);
/// Gives the points these colours in place of their coordinates. `texture` may be null: then they keep their own.
void TakeFromTexture(xPolyData& mesh, vtkImageData* texture);

/// Colours for another mesh in the same place: for each of its points those of the nearest place on the surface.
/// `texture` may be null; the surface's own colours are taken then. Null when it has neither.
vtkSmartPointer<vtkUnsignedCharArray> Transfer(xPolyData& from, vtkImageData* texture, xPolyData& to);

}  // namespace TextureColors
