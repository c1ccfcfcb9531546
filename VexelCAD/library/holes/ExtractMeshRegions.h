#pragma once

#include <map>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

class QString;

/// The connected pieces of a mesh: triangles belong together across edges that exactly two of them share. Missing and
/// empty meshes leave outputs as they were.
namespace xMeshLibrary {

/// Writes the region of each triangle, numbered by their lowest triangle, and lists the regions with their areas, the
/// largest first. Returns the region of the corner nearest to `point`, or -1 without one.
int ExtractMeshRegions(xPolyData* mesh, long long* labels, std::vector<std::pair<int, float>>& regions,
                       const float* point);
int GetNumberOfConnectedComponents(xPolyData* mesh);

/// Appends a mesh for each piece, the largest first.
void ExtractMeshes(xPolyData* mesh, std::vector<xPolyDataPtr>& pieces, bool copyAttributes);
/// The same for callers that release the pieces with Delete.
void ExtractMeshes(xPolyData* mesh, std::vector<xPolyData*>& pieces, bool copyAttributes);
/// The triangles by one flag each. Points at the same place are united.
void ExtractMeshes(xPolyData* mesh, const bool* flags, xPolyData* flagged, xPolyData* others);
/// Unites the pieces again as bodies; `dropFlat` leaves out those that lie in a plane, unless all do.
Status ExtractMeshesAndMakeUnion(xPolyData* mesh, xPolyData* result, bool showProgress, const QString& title,
                                 bool dropFlat);

/// The triangles of one colour each, by red, green and blue of the point array "Colors". Triangles with several colours
/// are left out.
std::map<std::array<unsigned char, 3>, xPolyDataPtr> ExtractMeshComponentColors(xPolyData* mesh);

/// The piece with the largest area. `rest`, which may be null, gets the others without attributes.
void ExtractBiggestMesh(xPolyData* mesh, xPolyData* output, xPolyData* rest, bool keepData);
/// The piece with the corner nearest to the point. A single piece leaves `rest` as it was.
void ExtractClosestMesh(xPolyData* mesh, xPolyData* output, const float* point, xPolyData* rest, bool keepData);
/// Everything that is connected with the point through shared points.
void ExtractClosestMesh(xPolyData* mesh, int seed, const ml::topology::point_poly_connectivity& around,
                        xPolyData* output);
/// Which candidate lies nearest to most of the points, of which `samples` are asked; -1 when all are empty.
int ExtractClosestMesh(vtkPoints* points, const std::vector<xPolyData*>& candidates, int samples);
int ExtractClosestMesh(vtkPoints* points, const std::vector<xPolyDataPtr>& candidates, int samples);
int ExtractClosestMesh(xPolyData* mesh, const std::vector<xPolyDataPtr>& candidates, int samples);

}  // namespace xMeshLibrary

namespace ml::vtk::poly {
/// The points whose mask byte isn't 0, and the triangles between them.
void subset_polys_from_point_mask(vtkPolyData* input, vtkPolyData* output, std::span<const unsigned char> mask,
                                  bool attributes);
}  // namespace ml::vtk::poly
