#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "VexelCAD/library/mesh/polydata.h"
#include "foundation/Result.h"

class vtkFloatArray;
class vtkTransform;

/// Lets a std::unique_ptr own an object of the toolkit.
template <class T>
struct vtkDeleter {
    void operator()(T* object) const { object->Delete(); }
};

/// The program's mesh: float points, triangles, and for curves polylines. Other polygons and strips become triangles
/// on their way in, through Adopt, ShallowCopy, DeepCopy or SetPolys.
class xPolyData : public ml::vtk::polydata {
public:
    static xPolyData* New();
    vtkTypeMacro(xPolyData, ml::vtk::polydata);

    /// Takes over the content of any poly data, for meshes from files and other outside sources. Fails, and leaves
    /// this mesh as it was, when cells name points that don't exist.
    Status Adopt(vtkPolyData* source);
    /// Cells that name missing points are left out.
    void ShallowCopy(vtkDataObject* source) override;
    void DeepCopy(vtkDataObject* source) override;
    void SetPolys(vtkCellArray* polys);

    /// The triangles, three point ids each; a view to read and write. Call PolysModified() after writing.
    std::span<ml::triangle_ids> Triangles() { return ml::vtk::range::triangles(this); }
    /// The coordinates; a view as well. Call PointsModified() after writing.
    std::span<ml::vec3f> Points() { return ml::vtk::range::points(this); }
    /// The polylines, as lists of point ids.
    ml::vtk::range::cells Lines() { return ml::vtk::range::lines(this); }

    bool HasPoints() { return GetNumberOfPoints() > 0; }
    bool HasPolys() { return GetNumberOfPolys() > 0; }
    bool HasLines() { return GetNumberOfLines() > 0; }
    bool HasPointsPolys() { return HasPoints() && HasPolys(); }
    bool HasPointsLines() { return HasPoints() && HasLines(); }
    bool HasPointNormals();
    bool HasPolyNormals();
    bool HasNormals() { return HasPointNormals() && HasPolyNormals(); }
    /// Three floats a point or triangle; null without such normals.
    float* GetPointNormalsPointer();
    float* GetPolyNormalsPointer();

    void PointsModified();
    void PolysModified();
    void LinesModified();
    void PointNormalsModified();
    void PolyNormalsModified();

    void ResetPointCellData();
    void ClearNormals();
    void ClearPointNormals();
    void ClearPolyNormals();
    void ResetAll();
    void ResetPoints();
    void ResetPolys();
    void ResetLines();
    /// Empties points, triangles, lines and all attributes.
    void ResetMesh();
    void InitializeMesh();

    /// Normal arrays of the right size, values not set; null without triangles or points.
    vtkFloatArray* AllocatePolyNormals();
    vtkFloatArray* AllocatePointNormals();
    void ComputePolyNormals();
    /// Needs triangle normals. `weighted`: by area and corner angle.
    void ComputePointNormals(const ml::topology::point_poly_connectivity& around, bool weighted);
    /// Triangle and point normals. `split` instead doubles the points along edges of 40 degrees and more, so that they
    /// look sharp; the mesh then keeps no other attributes.
    void ComputeNormals(bool split);
    void ComputeNormals(const ml::topology::point_poly_connectivity& around, bool split);

    void StoreActiveScalarsName();
    void RestoreActiveScalarsName();
    void StoreActiveTCoordsName();
    void RestoreActiveTCoordsName();

    /// Minimum and maximum of all points, on each axis. 1, -1 when there are none.
    void ComputeBounds() override;
    /// While true, the bounds stay as they are.
    void SetDisableComputeBounds(bool disable) { m_disableBounds = disable; }

    void TransformPoints(vtkTransform* transform, bool inverse);
    void TransformNormals(vtkTransform* transform, bool inverse);
    void ReversePolys();
    /// Pieces connected through edges that exactly two triangles share.
    int GetNumberOfRegions();
    /// The mean of all points; the pointer stays valid until the next call.
    double* GetPointsCenter();
    double ComputeArea() { return ComputeAreaVolume().first; }
    double ComputeVolume() { return ComputeAreaVolume().second; }
    std::pair<double, double> ComputeAreaVolume();

    /// A text and a number that change with the mesh. They depend on the version of the project file, so that
    /// projects find the values they were saved with.
    std::string GetHashString(int projectVersion);
    unsigned long long GetHash(int projectVersion);

    void SetCustomProperty(const std::string& text);
    std::optional<std::string> GetCustomProperty();

protected:
    xPolyData() = default;
    ~xPolyData() override = default;

private:
    std::atomic<bool> m_disableBounds{false};
    std::mutex m_boundsMutex;
    double m_pointsCenter[3]{};
    std::optional<std::string> m_storedScalars, m_storedTCoords;
};

/// An owned mesh, as functions that make meshes return it.
using xPolyDataPtr = std::unique_ptr<xPolyData, vtkDeleter<xPolyData>>;
inline xPolyDataPtr MakePolyData() {
    return xPolyDataPtr(xPolyData::New());
}
