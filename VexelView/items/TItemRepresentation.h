#pragma once

#include <vtkSmartPointer.h>

#include <array>
#include <optional>

#include "VexelView/items/TPolyObjectVTK.h"

class vtkActor;
class vtkMatrix4x4;
class vtkPlane;
class vtkPolyData;
class vtkPolyDataMapper;
class xViewWidget2D;
class xViewWidgetBase;
class xViewWidgetCPR;

/// A body in one view. In a 3-D view that is its surface; in a slice the line along which the slice cuts it, in a thick
/// slab the part of its surface inside.
class TItemRepresentation {
public:
    explicit TItemRepresentation(xViewWidgetBase& view) : m_view(view) {}
    ~TItemRepresentation() { RemoveActor(); }

    /// Follows the body and the view; costs little when neither changed.
    void Update(const TPolyObjectVTK& body);
    void RemoveActor();
    /// The body is shown and the slice meets it.
    bool IsVisibleOnView() const { return m_hasCut; }
    const vtkProp* Prop() const;

private:
    /// The slice in the frame and the millimetres of the mesh.
    struct Cut {
        ml::vec3f Normal;
        float Distance = 0;
        const ItemMesh* Mesh = nullptr;
        bool operator==(const Cut&) const = default;
    };

    void UpdateLines(const TPolyObjectVTK& body, const xViewWidget2D& view);
    void UpdateSurface(const TPolyObjectVTK& body, const xViewWidget2D* slab);
    void CutMesh(const Cut& cut);
    void UpdatePanorama(const TPolyObjectVTK& body, const xViewWidgetCPR& view);
    void FlattenMesh(const TPolyObjectVTK& body, const xViewWidgetCPR& view);
    /// The lines where the surface changes sides; `side` is a value for each point of the mesh, never 0.
    template <class Map>
    void Contour(const ItemMesh& mesh, const std::vector<float>& side, const Map& map);
    void MakeActor(bool surface);
    void UpdateLook(const TPolyObjectVTK& body, bool surface);
    void Place(const ItemPose& pose, double scale);

    xViewWidgetBase& m_view;
    vtkSmartPointer<vtkActor> m_actor;
    vtkSmartPointer<vtkActor> m_flat;  // the body in the panorama
    vtkSmartPointer<vtkPolyDataMapper> m_mapper;
    vtkSmartPointer<vtkPolyData> m_lines;
    vtkSmartPointer<vtkMatrix4x4> m_matrix;
    std::array<vtkSmartPointer<vtkPlane>, 2> m_slab;
    std::optional<Cut> m_cut;
    ItemPose m_cutPose;     // in the panorama
    double m_curveKey = 0;  // tells its curves apart
    bool m_surface = false, m_hasCut = false;
};
