#pragma once

#include <optional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Result.h"

class vtkPoints;

/// Cuts a mesh along a closed loop of points and tells which of the two pieces is meant; widens that piece, and makes
/// walls that follow the loop. The loop may repeat its first point at its end or not. It, and the meshes for the
/// results, stay the caller's.
class xCutSelection {
public:
    /// Which piece is kept.
    enum TExtractionType : int {
        ExtractInsideLoop = 0,  ///< what the loop encloses, seen from outside the surface
        ExtractClosestToPoint = 1,
        ExtractMaxZ = 2,
        ExtractMinZ = 3,
        ExtractMaxX = 4,
        ExtractMinX = 5,
        ExtractMaxY = 6,
        ExtractMinY = 7,
        ExtractNearestOffsetBorder = 8,  ///< what follows the loop most closely, half a millimetre inside it
        ExtractAlongShrunkAxis = 9,      ///< what lies farthest along the axis there
    };

    struct xParams {
        int BorderArcSamples = 30, BorderSubArcSamples = 30;  ///< points across the two bands of a wall
        int BorderAveragePasses = 40, BorderAverageWindow = 40;
        int BorderCenterSmoothWindow = 10, BorderCenterSmoothPasses = 10;
        int BorderFrameSmoothWindow = 10, BorderFrameSmoothPasses = 10;
        int BorderCollisionSamples = 2;    ///< 0 lets walls pass through the kept piece
        bool KeepClosestComponent = true;  ///< of each piece only what is nearest to the loop
        bool CleanPieces = true;
        std::optional<ml::vec3f> ReferenceDirection;  ///< extends the region whose mean normal is taken
    };

    /// A wall stands on the surface along the loop. Across it is an arc, whose chord from the loop outwards is `Width`,
    /// and a second one that goes on from its far end.
    struct BorderParams {
        double Width = 0, Radius = 10;
        double ThicknessOffset = 0;  ///< how much longer than `Width` the whole arc's chord is
        double SubBorderRadius = 10, SubBorderAngleSpan = 0;
        double DownwardsExtrude = 0;  ///< draws the arc's near end against the extrusion direction
        bool CircularBorder = false;  ///< a rounded bead between two hollows in place of the arcs
        double CircularBeadRadius = 0, CircularFilletRadius = 0, CircularNormalOffset = 0;
        double CircularStartExtension = 0, CircularEndExtension = 0;
        bool PreventCircularCutIntersections = false;  ///< keeps the bead's start out of the kept piece
        double CircularBorderSpacingOffset = 0;
    };

    /// Works on the part of the mesh that is nearest to the loop's first point. `rest` may be null.
    xCutSelection(xPolyData* mesh, xPolyData* kept, xPolyData* rest, vtkPoints* loop, TExtractionType type,
                  const xParams& params);
    xCutSelection(xPolyData* mesh, xPolyData* kept, xPolyData* rest, vtkPoints* loop, TExtractionType type)
        : xCutSelection(mesh, kept, rest, loop, type, xParams()) {}

    void SetClosestPoint(const float* point) { m_closestPoint = ml::vec3f(point); }
    void SetShrunkAxis(const float* axis) { m_shrunkAxis = ml::vec3f(axis); }
    void SetAxis(const float* axis) { m_axis = ml::vec3f(axis); }

    /// `swap` keeps the other piece instead, for the types 1, 8 and 9. These two last ones also move the loop onto the
    /// kept piece's border. After a failure the results are as they were.
    Status CutMeshInsideLoop(bool swap);
    /// Adds to the kept piece what lies up to `offset` away from it in the rest. With `protect` the point data
    /// "OffsetProtectionMask" is 1 there. Nothing to add is no failure.
    Status CutMeshOffset(float offset, bool protect) const;

    /// Whether the loop encloses the kept piece.
    bool IsCutMeshInsideLoop() const;
    /// The mean direction of the surface along the loop, or with `useBox` in all of the region that it spans. Zero
    /// without a loop or a mesh.
    void MeanNormalInsideSubregion(float* normal, bool useBox) const;

    /// Makes the wall. Its directions are those of the surface nearby, tilted so that the kept piece isn't in the way,
    /// or `fixedNormal`. `extrudeDirection` may be null too.
    Status GenerateBorder(xPolyData* surface, xPolyData* output, const BorderParams& params, const float* fixedNormal,
                          const float* extrudeDirection) const;

private:
    std::vector<ml::vec3f> OpenLoop() const;
    void Transfer(vtkPolyData* piece, xPolyData* target) const;
    void FindOffsetRegion();

    xPolyDataPtr m_work = MakePolyData();
    xPolyData *m_kept, *m_rest;
    vtkPoints* m_loop;
    TExtractionType m_type;
    xParams m_params;
    ml::vec3f m_closestPoint, m_shrunkAxis;
    std::optional<ml::vec3f> m_axis;
};
