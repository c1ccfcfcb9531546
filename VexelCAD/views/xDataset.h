#pragma once

#include <vtkImageData.h>
#include <vtkPlane.h>
#include <vtkSmartPointer.h>

#include <array>

#include "VexelCAD/document/observers/DocumentTypes.h"
#include "VexelCAD/library/ml/vec3.h"

/// The patient's CT under the document: a volume in the world, in mm, and the three planes that the slice views show.
/// They pass through one point, the origin, and stand square on each other unless the one across an arch leans. The
/// volume belongs to the planner.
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
    /// Turns all planes about the origin; the angle is in radians.
    void Rotate(double angle, const ml::vec3d& axis);
    /// Lays the axial plane square on `up`, and the coronal one across an arch that runs `along` there, seen so that
    /// the cheek is on the left.
    void SetOriginAlign(const ml::vec3d& origin, const ml::vec3d& up, const ml::vec3d& along);
    bool IsAcrossArch() const { return m_acrossArch; }
    /// Leans the coronal plane, where it stands across an arch, from `up` towards `along`, such as to follow an
    /// implant. In radians, up to an eighth of a turn to either side. It holds along the arch until the planes are
    /// turned.
    void SetCrossAngle(double angle);
    double GetCrossAngle() const { return m_crossAngle; }
    /// Lays them along the volume again.
    void ResetOrientations();
    /// Without rotations they stay along it.
    void EnableRotations(bool enable);
    bool AreRotationsEnabled() const { return m_rotations; }
    /// Of an oblique plane that of the slices nearest to it.
    double GetSliceSpacing(TViewMode mode) const;

    double window = 4000, level = 1000;

private:
    void Place(vtkPlane& plane, const ml::vec3d& normal) const;

    vtkSmartPointer<vtkImageData> m_image;
    std::array<vtkSmartPointer<vtkPlane>, 3> m_planes;
    ml::vec3d m_origin;
    double m_crossAngle = 0;
    bool m_rotations = true, m_acrossArch = false;
};
