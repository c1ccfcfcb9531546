/*
 * Turns a flat shape towards the viewer by building a matrix from the camera's axes.
 */
#include "VexelCAD/tools/base/FaceViewer.h"

#include <vtkTransform.h>

#include "VexelCAD/document/drawing/xCameraInterface.h"

using ml::vec3d;

void FaceViewer(vtkTransform* placed, const xView& view, const vec3d& center) {
    const vec3d depth(view.GetCamera()->GetDirectionOfProjection());
    // The view-up vector needn't be at right angles to the depth, so `up` is computed anew.
    // Looking along (0, 0, -1) with (0, 1, 0) up gives right (1, 0, 0), and the shape isn't
    // turned.
    const vec3d right = normalized(cross(depth, vec3d(view.GetCamera()->GetViewUp()))), up = cross(right, depth);
    double matrix[16]{};
    for (int row = 0; row < 3; ++row) {
        matrix[4 * row] = right[row];
        matrix[4 * row + 1] = up[row];
        matrix[4 * row + 2] = -depth[row];
        matrix[4 * row + 3] = center[row];
    }
    matrix[15] = 1;
    placed->SetMatrix(matrix);
}
