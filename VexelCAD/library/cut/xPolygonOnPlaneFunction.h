#pragma once

#include <vtkImplicitFunction.h>
#include <vtkSmartPointer.h>

#include <vector>

#include "VexelCAD/library/ml/rtree.h"

class vtkAbstractTransform;
class vtkImageData;
class vtkPoints;
class vtkTransform;
class xPolyData;

/// The signed distance to a closed polygon, measured in its plane: negative inside, whatever the height above it. Any
/// number of threads may ask at the same time; none while the polygon or the image are being set.
class xPolygonOnPlaneFunction : public vtkImplicitFunction {
public:
    static xPolygonOnPlaneFunction* New();
    vtkTypeMacro(xPolygonOnPlaneFunction, vtkImplicitFunction);

    /// The polygon may repeat its first point. Without an origin or a normal, x and y of the points count as they are.
    /// A positive `offset` grows it. `keepHeights`: the image then holds heights above the plane instead of distances.
    template <class T>
    void SetPolygon(vtkPoints* points, T* origin, T* normal, bool keepHeights, T offset);

    using vtkImplicitFunction::EvaluateFunction;
    /// 0 without a polygon.
    double EvaluateFunction(double point[3]) override;
    /// Not given: it stays as it is.
    void EvaluateGradient(double point[3], double gradient[3]) override;
    bool IsPointInside(const double* point) const;

    /// Samples the function on one slice in the frame of the plane. It reaches `margin` and three samples beyond the
    /// polygon.
    void GeneratePolygonSDF(double margin, double spacing);
    /// Null before GeneratePolygonSDF.
    vtkImageData* GetPolygonSDF() const { return m_image; }
    /// VTK's number of the type of the next image: VTK_FLOAT unless set.
    void SetVolumeScalarType(int type) { m_scalarType = type; }

    /// The prism that stands on the polygon, `height` high, with its middle at the height of `center`. `capped`: closed
    /// at both ends. Fewer than three points leave the result as it was.
    void GetCutMesh(xPolyData* result, const float* center, float height, bool capped) const;

    /// From the world into the frame of the plane.
    vtkAbstractTransform* GetTransform() const;
    /// In the frame of the plane.
    vtkPoints* GetPolygon() const { return m_polygon; }

protected:
    xPolygonOnPlaneFunction();
    ~xPolygonOnPlaneFunction() override;

private:
    ml::vec3d ToPlane(const double* point) const;
    /// Whether the polygon goes round the place.
    bool IsInside(const ml::vec3d& place) const;
    double Distance(const ml::vec3d& place) const;
    double Height(const ml::vec3d& place) const;

    vtkSmartPointer<vtkImageData> m_image;
    vtkSmartPointer<vtkPoints> m_polygon;
    vtkSmartPointer<vtkTransform> m_transform;
    double m_matrix[16];
    std::vector<ml::vec3f> m_corners;
    std::vector<float> m_heights;
    ml::box3f m_box;
    ml::rtree::segments m_tree;
    int m_scalarType;
};
