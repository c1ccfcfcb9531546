#pragma once

#include <QString>

#include <optional>

#include "VexelCAD/library/ml/vec3.h"

class vtkPoints;
class xPolyData;

/// Joins a crown, which is an open surface, with the root of a tooth to one mesh. The crown stays as it is; the part of
/// the root beyond its rim is cut out and bent so that it ends on that rim.
class xCrownRootDeformation {
public:
    /// `direction` leads from the root to the crown; null: the root is what lies farther from the crown's middle. The
    /// meshes have to outlive this object. The number of the tooth has no influence.
    xCrownRootDeformation(xPolyData* crown, xPolyData* root, const float* direction = nullptr, int toothNumber = -1);

    /// Returns a text for the user when there is no result, else nothing. The output is then as it was.
    QString Deformation(xPolyData* output) const;

private:
    void ExtractRootMesh(xPolyData* root, xPolyData* output, vtkPoints* rim, const double* crownCenter) const;
    /// False when the root can't be bent; the mesh is of no use then.
    bool LaplacianDeformation(xPolyData* mesh, vtkPoints* rim) const;
    void SmoothMergeBoundary(xPolyData* mesh, vtkPoints* seam, const float* radii) const;

    xPolyData *m_crown, *m_root;
    [[maybe_unused]] int m_toothNumber;
    std::optional<ml::vec3f> m_direction;
};

/// How much of the first mesh's box, a little shrunk, lies in the second one's: 0 when they don't meet.
double BoundingBoxIntersectionRatio(xPolyData* first, xPolyData* second);
