#pragma once

#include <vtkSmartPointer.h>

#include <memory>
#include <optional>

#include "VexelView/items/ItemOutline.h"
#include "VexelView/items/ItemShadow.h"
#include "VexelView/items/TPolyObjectVTK.h"

class vtkActor;
class vtkMatrix4x4;
class vtkPolyDataMapper;
class xViewWidget2D;
class xViewWidgetBase;
class xViewWidgetCPR;

/// A body in one view. In a 3-D view that is its surface; in a slice the line along which the slice cuts it, in a thick
/// slab the part of its surface inside. The panorama shows it laid flat.
class TItemRepresentation {
public:
    explicit TItemRepresentation(xViewWidgetBase& view) : m_view(view) {}
    ~TItemRepresentation() { RemoveActor(); }

    /// Follows the body and the view; costs little when neither changed.
    void Update(const TPolyObjectVTK& body);
    void RemoveActor();
    /// The body is shown and the slice meets it.
    bool IsVisibleOnView() const { return m_shown; }
    const vtkProp* Prop() const;

private:
    /// The slice in the frame and the millimetres of the mesh.
    struct Slice {
        ml::vec3f Normal;
        float Distance = 0;
        const ItemMesh* Mesh = nullptr;
        bool operator==(const Slice&) const = default;
    };
    /// What the picture in a panorama depends on.
    struct Flat {
        ItemPose Pose;
        int Picture = 0;  ///< of the panorama
        const ItemMesh* Mesh = nullptr;
        bool operator==(const Flat&) const = default;
    };

    void Hide();
    void UpdateOutline(const TPolyObjectVTK& body, const xViewWidget2D& view);
    void UpdateSlab(const TPolyObjectVTK& body, const xViewWidget2D& view);
    void UpdateSurface(const TPolyObjectVTK& body);
    void UpdatePanorama(const TPolyObjectVTK& body, const xViewWidgetCPR& view);
    void Flatten(const TPolyObjectVTK& body, const xViewWidgetCPR& view);
    ItemOutline& Outline(const TPolyObjectVTK& body);
    ItemShadow& Shadow(const TPolyObjectVTK& body);

    xViewWidgetBase& m_view;
    std::unique_ptr<ItemShadow> m_shadow;
    std::unique_ptr<ItemOutline> m_outline;
    vtkSmartPointer<vtkActor> m_actor;
    vtkSmartPointer<vtkPolyDataMapper> m_mapper;
    vtkSmartPointer<vtkMatrix4x4> m_matrix;
    const ItemMesh* m_solid = nullptr;              // what the shadow shows in slabs
    std::vector<ml::triangle_ids> m_flatTriangles;  // and in the panorama
    std::optional<Slice> m_slice;
    std::optional<Flat> m_flat;
    bool m_shown = false;
};
