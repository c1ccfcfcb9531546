#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/models/DrainPlace.h"

class vtkPoints;

/// Turns the open border of a scanned jaw into a wall that runs along an axis down to a flat bottom, and makes the
/// channels through which a hollow base drains. Vectors are three floats.
class xBoundaryExtrude {
public:
    /// Takes the longest border of the mesh's largest piece. Without an axis or origin these come from the plane that
    /// fits the border; the axis then leads away from the side that the surface faces.
    xBoundaryExtrude(xPolyData* mesh, float height, const float* axis, const float* origin, float heightExtension);
    /// Takes a closed list of border points as it is.
    xBoundaryExtrude(vtkPoints* points, float height, const float* axis, const float* origin, float heightExtension);

    xPolyData* GetMesh() const { return Mesh.get(); }  ///< the piece that was taken; empty for a list of points
    /// The border ring, then the bottom ring, and the band between them. It faces outward.
    xPolyData* GetExtrudeMesh() const { return ExtrudeMesh.get(); }
    vtkPoints* GetBoundaryPoints() const { return BoundaryEdges->GetPoints(); }  ///< null without a border
    /// Unit length, from the border towards the bottom.
    const float* GetAxis() const { return Axis.data(); }
    const float* GetOrigin() const { return Origin.data(); }
    float GetHeight() const { return Height; }
    float GetHeightCorrection() const { return HeightCorrection; }  ///< how far the last Update moved the origin
    float GetHeightExtension() const { return HeightExtension; }

    /// Places the bottom across the axis, by height and extension beyond the border point that reaches farthest; or,
    /// with a normal or origin, in the given plane. Null keeps what was set before. Without a border, and for a plane
    /// along the axis, the bottom stays.
    void Update(float height, const float* axis, const float* origin, const float* planeNormal,
                const float* planeOrigin);
    void Update() { Update(Height, nullptr, nullptr, nullptr, nullptr); }

    /// The shortest way along the axis from the border to a plane; the root of the largest float without a border.
    float CalculateExtrudeHeight(const float* planeNormal, const float* planeOrigin);
    /// Whether a border point lies on the plane's positive side.
    bool IsExtrudeDirNeg(const float* planeNormal, const float* planeOrigin);

    void GetBottomPoints(vtkPoints* out) const;
    /// The band, and the flat bottom that closes it. `normal`, which may be null, is the bottom's. A ring that crosses
    /// itself has no flat bottom: `bottomOut` then stays as it was.
    void Triangulate(xPolyData* extrudeOut, xPolyData* bottomOut, const float* normal) const;

    /// Channels through which a hollow base drains. They lie on the bottom and fan out from a point between the jaw's
    /// ends towards `front`, the way to the front teeth. False when that leads along the axis, or without a border.
    bool UpdateDrain(float drainHeight, int numberOfChannels, const float* front, const DrainPlace& moved = {});
    /// One closed piece a channel; they may overlap.
    xPolyData* GetDrainPatternMesh() const { return DrainPatternMesh.get(); }
    const ml::vec3f& GetDrainOrigin() const { return DrainOrigin; }  ///< from where they fan out

private:
    void Initialize();
    void SetPlane(const float* normal, const float* origin);

    xPolyDataPtr Mesh = MakePolyData(), BoundaryEdges = MakePolyData(), ExtrudeMesh = MakePolyData(),
                 DrainPatternMesh = MakePolyData();
    ml::vec3f Origin, Axis, BottomPlaneOrigin, BottomPlaneNormal, DrainOrigin;
    float Height, HeightCorrection = 0, HeightExtension;
};
