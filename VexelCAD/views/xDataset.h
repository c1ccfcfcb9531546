#pragma once

#include <vtkImageData.h>
#include <vtkPlane.h>
#include <vtkSmartPointer.h>

#include <array>

#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelCAD/library/ml/vec3.h"

/// The patient's CT under the document: a volume in the world, in mm, and the three planes that the slice views show.
/// They pass through one point, the origin. The volume belongs to the planner.
class xDataset {
public:
    explicit xDataset(vtkImageData* image);

    vtkImageData* GetImage() const { return m_image; }
    /// Null for views without a slice.
    vtkPlane* GetPlane(TViewMode mode) const;
    const ml::vec3d& GetOrigin() const { return m_origin; }
    /// Within the volume. Planes that it moves tell their observers.
    void SetOrigin(const ml::vec3d& origin);
    /// Moves a view's plane by whole slices.
    void PushOrigin(TViewMode mode, int slices);
    double GetSliceSpacing(TViewMode mode) const;

    double window = 4000, level = 1000;

private:
    vtkSmartPointer<vtkImageData> m_image;
    std::array<vtkSmartPointer<vtkPlane>, 3> m_planes;
    ml::vec3d m_origin;
};
