#pragma once

#include "VexelCAD/library/ml/vec3.h"

class vtkPoints;

/// A curve at a fixed distance from a closed one, measured in the plane across the normal, with the heights of the
/// given curve. It has a given number of points, so that the two can be paired.
class xPolyLineOffset {
public:
    /// The curve isn't changed; it has to outlive this object.
    xPolyLineOffset(vtkPoints* curve, float distance, const float* normal, int samples);

    /// Empty when the distance leaves nothing of the curve. Without a curve the output stays.
    void Update(vtkPoints* output);

    /// The offset of a flat curve, at z = 0 about its centre's height. `scale` is the number of steps per unit.
    static void PolyLineOffset(vtkPoints* curve, vtkPoints* output, float distance, int samples, float scale);

private:
    vtkPoints* m_curve;
    float m_distance;
    ml::vec3f m_normal;
    int m_samples;
};
