#pragma once

#include <vector>

class vtkFloatArray;
class vtkPolyData;
class xPolyData;

/// What can be told of a surface at its points. Arrays get one value or vector a point, in the mesh's order, unless
/// said otherwise; without triangles they are empty.
namespace xLibiglLibrary {

/// The mean of both principal curvatures, positive on balls, and their directions: the stronger bend first.
void PrincipalMeanCurvature(vtkPolyData* mesh, vtkFloatArray* mean, vtkFloatArray* direction1,
                            vtkFloatArray* direction2);
/// How strongly the surface bends, without a sign. Smooths the mesh a little, for good.
void MeanCurvature(xPolyData* mesh, vtkFloatArray* out);

/// Unit normals of points, triangles, and the three corners of each triangle. A corner's counts the triangles around
/// its point whose normals differ by less than `cornerThreshold` degrees, so that sharp edges stay sharp.
void ComputeNormals(vtkPolyData* mesh, vtkFloatArray* vertexNormals, vtkFloatArray* faceNormals,
                    vtkFloatArray* cornerNormals, double cornerThreshold);

/// The exact distances along the surface; infinite where no way leads.
std::vector<double> ExactDiscreteGeodesicDistances(vtkPolyData* mesh, long long source);

struct TopologicalMeasures {
    int ConnectedComponents = 0;  ///< a point without triangles is one, too
    int EulerCharacteristic = 0;
    bool IsEdgeManifold = true;
    bool HasZeroAreaFaces = false;
};
TopologicalMeasures ComputeTopologicalMeasures(vtkPolyData* mesh);

}  // namespace xLibiglLibrary
