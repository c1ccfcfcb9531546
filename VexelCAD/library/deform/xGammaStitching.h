#pragma once

#include "VexelCAD/library/ml/vec3.h"

class vtkPoints;
class xPolyData;

/// Joins closed curves, or the open borders of meshes, by a band of triangles. The band runs in `steps` rows from one
/// to the other: evenly along an axis, and across it by the power `gamma` of the way. Missing and too short curves
/// leave the output as it was.
class xGammaStitching {
public:
    /// The axis needs no unit length.
    explicit xGammaStitching(const float* axis, float gamma = 1, int steps = 1);

    /// Both curves are turned and started to fit each other, unless they are `aligned` already.
    void StitchCurves(vtkPoints* a, vtkPoints* b, xPolyData* output, bool aligned) const;

    /// Joins the border of `a` with the one of `b` that is nearest to it; with a near point those next to that. `merge`
    /// adds the band to both meshes, else it comes alone. Returns how far the borders are apart on average; 0 when one
    /// of the meshes has none.
    float StitchMeshes(xPolyData* a, xPolyData* b, xPolyData* output, bool merge,
                       const float* nearPoint = nullptr) const;

private:
    ml::vec3f Rung(const ml::vec3f& from, const ml::vec3f& to, int step) const;

    ml::vec3f m_axis;
    float m_gamma;
    int m_steps;
};
