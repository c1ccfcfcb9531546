#pragma once

#include <vector>

class vtkPoints;
class xPolyData;

/// Flat surfaces between closed contours. Contours are closed without repeating their first point. Unless said
/// otherwise no points are added, and an output for which there is nothing stays as it was.
namespace xMeshLibrary {

/// Fills all contours of a line mesh; those inside others are holes. The output has the same points. Without any
/// triangle it becomes empty.
void TriangulateOnPlaneContour(xPolyData* contours, xPolyData* output);
/// Fills an outline with holes. The plane is the xy plane (`inXY`), the given one, or the one that fits the outline.
/// The output has the points of all rings, one after the other.
void TriangulateOnPlaneContour(vtkPoints* outline, const std::vector<vtkPoints*>& holes, xPolyData* output, bool inXY,
                               const float* normal, const float* origin);
/// The same with triangles of about equal size: a grid of points, `spacing` apart, lies inside. Triangles face against
/// the normal. False when the outline crosses itself or encloses nothing.
bool TriangulateOnPlaneContourDelaunay(vtkPoints* outline, xPolyData* output, const float* normal, float spacing);

/// Rings towards the mean of the points, and a fan in the last one. Triangles run against the contour.
void ContourTriangulateByCenter(vtkPoints* contour, xPolyData* output, unsigned rings);
/// Fills all contours of a line mesh as seen across the plane that fits them; points keep their places.
void ContourTriangulateByPlane(xPolyData* contours, xPolyData* output);

/// Fills a polygon in x and y. The output shares its points.
void TriangulatePolygon2D(vtkPoints* polygon, xPolyData* output);
/// The same with points on the polygon's mean axis, which keep triangles of long shapes from being slivers. The result
/// faces the normal. When the polygon crosses itself nothing is written.
void TriangulatePolygon2DByAddingMeanAxisCenterPoints(vtkPoints* polygon, const float* normal, xPolyData* output);
/// The Delaunay triangulation of the points in x and y.
void DelaunayTriangulate2D(vtkPoints* points, xPolyData* output);

}  // namespace xMeshLibrary
