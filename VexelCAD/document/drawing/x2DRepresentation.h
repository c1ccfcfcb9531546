#pragma once

#include <vtkSmartPointer.h>

#include <vector>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/library/mesh/xPolyData.h"

class vtkActor2D;
class vtkPolyDataMapper2D;

/// What has happened to the mesh that a contour is cut from.
enum class T2DRepresentationMeshModified : int {
    Changed = 0,    ///< cut it again
    Deferred = 1,   ///< cut it when it is next needed
    Suspended = 2,  ///< not worth cutting until told otherwise
};

/// An object's outline in a slice view. It follows the slice and the camera by itself, and is cut only while somebody
/// sees it or asks for it. With a plane shift it shows, dashed, the outline in a neighbouring slice.
/// Mesh, transforms and view belong to others and live longer.
class x2DRepresentation {
public:
    enum class TPlaneShift : int { None = 0, Along = 1, Against = 2 };

    /// `slice` places the object in the world, `inverse` is its inverse.
    x2DRepresentation(xView* view, xPolyData* mesh, vtkTransform* slice, vtkTransform* inverse,
                      TPlaneShift shift = TPlaneShift::None);
    ~x2DRepresentation();
    x2DRepresentation(const x2DRepresentation&) = delete;
    x2DRepresentation& operator=(const x2DRepresentation&) = delete;

    /// `force`: the mesh or its place has changed.
    void Update(bool force);
    void InputModified(T2DRepresentationMeshModified state);
    void OnViewWidgetEvent(TViewEvent event, TRenderingLayer layer);
    void RemoveActor() const;

    void SetColorOpacity(const xColor& color, double opacity);
    /// Neighbours become white, to tell them from the slice itself.
    void SetInvertColorUpperLowerRepresentation(bool invert, const xColor& color, double opacity);
    void SetVisibility(bool visible);

    /// The outline in the object's own frame, as segments; of a neighbouring slice its dashes.
    xPolyData* GetSlice();
    /// The same points on the screen, in pixels.
    xPolyData* GetSliceProjected();
    vtkTransform* GetSliceTransform() const { return m_transform; }
    vtkPlane* GetPlane() const { return m_view->GetPlane(); }
    /// The id of the outline's point that is nearest to a pixel; -1 without an outline.
    vtkIdType FindClosestPoint(int x, int y);

private:
    struct Plane {
        ml::vec3d normal, origin;
    };
    bool IsShown() const;
    std::optional<Plane> GetCurrentPlane() const;
    /// Cuts the mesh again unless nothing has changed.
    void Refresh();
    void Cut(const Plane& plane);
    void CameraUpdate();

    xView* m_view;
    xPolyData* m_mesh;
    vtkTransform *m_transform, *m_inverse;
    TPlaneShift m_shift;
    xPolyDataPtr m_slice, m_projected;
    vtkSmartPointer<vtkPolyDataMapper2D> m_mapper;
    vtkSmartPointer<vtkActor2D> m_actor;
    std::vector<float> m_distances;
    std::optional<Plane> m_cutPlane;
    bool m_stale = true, m_suspended = false, m_invertColor = false;
};
