#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class vtkPoints;
class xPolyData;

/// Moves points along with a closed mesh around them, their cage. The weights are found once; then each move of the
/// cage is quick. Neither the points nor the cage may change in other ways meanwhile.
class xMeanValueMeshDeform {
public:
    /// `blend`, when it isn't empty, has a share for each point: 0 leaves it where it is, 1 moves it fully.
    xMeanValueMeshDeform(vtkPoints* model, xPolyData* cage, std::vector<float> blend = {});

    /// Moves each point of the cage, and the model with it.
    void TransformControlMesh(std::span<const ml::vec3f> displacements);

private:
    vtkPoints* m_model;
    xPolyData* m_cage;
    std::vector<float> m_blend;
    std::vector<int> m_bound;       ///< the points that take part
    std::vector<double> m_weights;  ///< for each of them a row with a value for each point of the cage
};
