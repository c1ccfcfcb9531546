#pragma once

class vtkPoints;
class xPolyData;

/// Moving a row of a mesh's points, usually its border, onto another while the surface around it follows. Rows of fewer
/// than three points and meshes without triangles change nothing.
namespace xMeshLibrary {

/// What lies within `radius` along the surface follows, in `steps` equal moves, each smoothed once over neighbours up
/// to `depth` edges away. Both rows need the same number of points.
void MeshPointsDeformation(xPolyData* mesh, vtkPoints* source, vtkPoints* target, float radius, int steps, int depth);
/// The same for the mesh's longest border and a closed curve, which is matched with it and changed.
void MeshPointsDeformation(xPolyData* mesh, vtkPoints* target, float radius, const float* axis, int steps, int depth);
/// The same for closed curves; `target` gets as many points as `source`.
void MeshBoundaryPointsDeformation(xPolyData* mesh, vtkPoints* source, vtkPoints* target, float radius, int steps,
                                   int depth);
/// The same for the longest border. The curve, matched by its start seen from the centre, stays as it is.
void MeshBoundaryPointsDeformation(xPolyData* mesh, vtkPoints* target, const float* axis, const float* reference,
                                   float radius, int steps, int depth);

/// What lies within `rings` edges follows, less and less, in as many steps. `target` gets as many points as `source`.
void MeshBoundaryPointsDeformation(xPolyData* mesh, vtkPoints* source, vtkPoints* target, int rings);
void MeshBoundaryPointsDeformation(xPolyData* mesh, vtkPoints* target, const float* axis, const float* reference,
                                   int rings);

/// A cage between the border of a mesh and its box.
struct TCage {
    int columns;        ///< points around it
    int divisions;      ///< of each side of the box; 4 times as many must be no fewer than the columns
    int rings;          ///< from the border to the box, 2 or more
    int innerRings;     ///< how many of them move; fewer than `rings`
    bool reduced;       ///< leaves out the other rings, but not the one on the box
    bool flip = false;  ///< the cage ends at the lowest z, not at the highest
};

/// Carries the longest border onto a closed curve by a cage around the mesh. What is `fallOff` away along the surface
/// stays; `steepness`, from -1 to 1, tells how abruptly the move fades.
void MeshBoundaryPointsDeformation(xPolyData* mesh, vtkPoints* target, const float* axis, const TCage& cage,
                                   float fallOff, float steepness);

}  // namespace xMeshLibrary
