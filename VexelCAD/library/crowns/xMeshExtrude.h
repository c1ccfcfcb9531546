#pragma once

#include <vtkSmartPointer.h>

#include "VexelCAD/library/mesh/xPolyData.h"

class vtkPoints;

/// Grows walls out of the open borders of a mesh. Each wall runs from its border to a second ring, the far one.
class xMeshExtrude {
public:
    enum TExtrusionMode : int {
        AlongDirection = 0,  ///< the far ring is the border, moved
        AlongSurface = 1,  ///< the far ring is an offset of the border, turned so that the wall goes on as the surface
    };
    enum TBoundarySelectionMode : int {
        AllBoundaries = 0,
        ShortestBoundary = 1,
        LongestBoundary = 2,
        ClosestBoundary = 3,
        GivenBoundary = 4,
    };

    /// The wall grows against the direction, `height` times its length, in `resolution` layers; less than one count as
    /// one.
    xMeshExtrude(xPolyData* mesh, const float* direction, float height, TExtrusionMode mode,
                 TBoundarySelectionMode selection, int resolution);

    void SetExtrudeDirection(const float* direction) { m_direction = ml::vec3f(direction); }
    void SetExtrusionMode(TExtrusionMode mode) { m_mode = mode; }
    void SetFlipExtrudeDirection(bool flip) { m_flip = flip; }
    void SetResolutuion(int resolution) { m_resolution = std::max(resolution, 1); }
    /// Chooses the border nearest to the point.
    void SetClosestPoint(const float* point);
    /// Chooses the curves of a line mesh, which has to outlive this object.
    void SetBoundary(xPolyData* boundary);
    void SetBoundarySelectionMode(TBoundarySelectionMode mode);

    /// Adds the walls to the mesh, and with `cap` a lid over each far ring. The mesh keeps points and triangles only;
    /// one without a border stays as it was.
    void Extrude(bool cap);

    /// Moves the points of a closed curve on the mesh's border by `offset` across the surface: outwards, or back onto
    /// it when negative. With a `direction` that side is taken where the surface turns away from it, or with `force`
    /// everywhere. The result is smoothed `iterations` times over `halfWidth` neighbours. `smooth`: by smoothed
    /// normals.
    static void TangentialPointsExtrude(xPolyData* mesh, vtkPoints* curve, vtkPoints* out, float offset,
                                        const float* direction, bool force, bool flip, int halfWidth, int iterations,
                                        bool smooth);
    /// The band between the curve and the moved one; with `merge` together with the mesh, whose points it shares.
    static void TangentialPointsExtrude(xPolyData* mesh, vtkPoints* curve, xPolyData* result, float offset, bool merge,
                                        const float* direction, bool force, bool flip, int halfWidth, int iterations,
                                        bool smooth);

private:
    xPolyDataPtr Boundaries() const;
    /// Empty when the offset has another number of points than the border.
    std::vector<ml::vec3f> FarRing(vtkPoints* border, const std::vector<long long>& ids) const;
    void AddWall(std::span<const ml::vec3f> border, std::span<const ml::vec3f> far, const std::vector<long long>& ids,
                 bool cap);

    xPolyData* m_mesh;
    xPolyData* m_boundary = nullptr;
    ml::vec3f m_direction, m_closest;
    float m_height;
    TExtrusionMode m_mode;
    TBoundarySelectionMode m_selection;
    int m_resolution;
    bool m_flip = false;
};
