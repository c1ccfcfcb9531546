#pragma once

#include <array>
#include <vector>

#include "foundation/Result.h"

class vtkPoints;
class xPolyData;

/// Dragging parts of a mesh to given places, in place. The points near them follow and keep the shape of the surface,
/// the others stay. Missing and empty inputs and lists that don't correspond change nothing.
/// A failure leaves the mesh as it was.
namespace xMeshLibrary {

struct TLaplacianZone {
    float radius;                  ///< how far along the surface points move freely
    float bandWidth;               ///< how far beyond they are held, more and more
    unsigned seamIterations = 0;   ///< smooths where the band ends
    unsigned innerIterations = 0;  ///< smooths around the dragged points
    float steepness = 0;           ///< how abruptly that smoothing fades out: -1 to 1
};

/// Moves the mesh point nearest to each source point onto the target with the same number.
Status LaplacianDeformation(xPolyData* mesh, vtkPoints* source, vtkPoints* target, const TLaplacianZone& zone);
/// The same for closed curves of any number of points, matched by their way about the axis. Both are changed.
Status LaplacianDeformation(xPolyData* mesh, vtkPoints* source, vtkPoints* target, const float* axis,
                            const TLaplacianZone& zone);
/// Moves the longest border of the mesh onto the closed curve, which is changed.
Status LaplacianDeformation(xPolyData* mesh, vtkPoints* target, const float* axis, const TLaplacianZone& zone);

struct TLaplacianMergeZone {
    float limit;        ///< how far distances are measured
    float innerRadius;  ///< within it points move freely
    float outerRadius;  ///< up to here they are held
    double handleWeight;
    double bandWeight;
};

/// Moves curves on a mesh onto others with as many points. The mesh doesn't move near the `anchors`. `mask`, when it
/// isn't empty, has a value for each point: 0 leaves it out, and one below 0.5 holds it.
Status LaplacianMerge(xPolyData* mesh, const std::vector<xPolyData*>& sources, const std::vector<xPolyData*>& targets,
                      const std::vector<xPolyData*>& anchors, const TLaplacianMergeZone& zone,
                      const std::vector<float>& mask = {});

}  // namespace xMeshLibrary
