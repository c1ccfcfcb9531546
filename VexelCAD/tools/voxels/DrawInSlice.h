#pragma once

#include <QString>

#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/volume/PlaneShape.h"

class vtkImageData;
class x2DViewWidget;
class xView;
class xVolumeLabel;

/// The plane of a slice. Its x and y don't depend on where the slice is, so that what was drawn stays in its place
/// while the user leafs through the slices.
ml::frame GetSlicePlane(const xView& slice);

/// Around a box of the world, as the plane lies.
ml::box3d GetBoxAlong(const ml::frame& plane, const ml::vec3d& low, const ml::vec3d& high);

/// The axis of the world across a slice view that isn't turned, or -1.
int GetSliceAxis(const xView* view);

enum class SliceEdit { Add, Remove, Replace };
/// Changes the voxels that a slice shows, as one step: adds a shape in its plane to the body, or takes it out, or gives
/// the body that shape `around` some places.
void DrawInSlice(xVolumeLabel& label, const x2DViewWidget& slice, SliceEdit edit, const PlaneShape& shape,
                 const QString& step, const PlaneShape::Line& around = {});

/// Turns the space view to all that it shows, for a body that had no surface before.
void ShowInSpace();

/// The CT's value at a place, or nothing beside it.
std::optional<double> GetCtValue(vtkImageData* ct, const ml::vec3d& place);
