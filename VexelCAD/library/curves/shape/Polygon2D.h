#pragma once

class vtkPoints;
class vtkTransform;

/// Closed curves as polygons in a plane. None needs to repeat its first point.
namespace xMeshLibrary {

/// The area in x and y, whichever way the polygon runs. `stride` is the number of floats from one point to the next.
float Polygon2DArea(const float* points, long long count, int stride);
float Polygon2DArea(vtkPoints* points);

/// Whether the curve runs counter-clockwise about the normal. `start` gets the point that lies best in the reference
/// direction, which may be null, seen from the centre: near in angle and near the centre.
bool PointsCWCCW(vtkPoints* curve, const float* center, const float* normal, const float* reference, long long& start);
/// The same in the frame that the transform, which may be null, maps into: about +z, and starting towards +x. `byArea`
/// judges by the enclosed area; otherwise most steps about the origin decide.
bool PointsCWCCW(vtkPoints* curve, long long& start, bool byArea, vtkTransform* toFrame);

/// The convex outline in x and y, clockwise from the leftmost point, at z = 0. It has fewer than three points when all
/// lie on a line or coincide. Fewer than four points leave the output as it was.
void GrahamScanConvexHull2D(vtkPoints* input, vtkPoints* output);

/// For each corner the centre of the largest circle that touches the polygon there, on the side of the normal, and
/// holds no other corner; the origin where there is none. All four need the same size.
void Polygon2DMeanAxisCenterPoints(vtkPoints* points, vtkPoints* tangents, vtkPoints* normals, vtkPoints* centers);

}  // namespace xMeshLibrary
