#pragma once

#include <QColor>
#include <memory>
#include <unordered_map>

#include "VexelView/items/ItemMesh.h"
#include "VexelView/items/ItemPose.h"
#include "VexelView/views/viewTypes.h"

class TItemRepresentation;
class TRawData;
class vtkProp;
class IxPlannerView;

/// A body in the planner's views: its mesh and place, how it looks, and what represents it in each view.
class TPolyObjectVTK {
public:
    /// How light plays on it.
    struct Shade {
        double Ambient = 0, Diffuse = 1, Specular = 0.25, SpecularPower = 60;
        static Shade Selected() { return {0.2, 0.3, 1, 1}; }
        bool operator==(const Shade&) const = default;
    };
    /// What slice views show: the outline of the cut, the whole body as a line along its axis, or nothing.
    enum class InSlices { Cut, Axis, Nothing };

    /// `unitsPerMm`: how many volume units one millimetre of the mesh measures.
    TPolyObjectVTK(ItemMeshPtr mesh, double unitsPerMm, InSlices slices = InSlices::Cut);
    ~TPolyObjectVTK();
    TPolyObjectVTK(const TPolyObjectVTK&) = delete;
    TPolyObjectVTK& operator=(const TPolyObjectVTK&) = delete;

    const ItemMesh& Mesh() const { return *m_mesh; }
    const ItemMeshPtr& SharedMesh() const { return m_mesh; }
    void SetMesh(ItemMeshPtr mesh);
    vtkPolyData* GetPolyData() const { return m_mesh->Shape(); }
    double UnitsPerMm() const { return m_unitsPerMm; }
    double GetHeight() const { return m_mesh->Height() * m_unitsPerMm; }  ///< volume units

    const ItemPose& Pose() const { return m_pose; }
    void SetPose(const ItemPose& pose);
    /// A place of the mesh, given in its millimetres.
    VolumePoint At(const ml::vec3d& mm) const;
    /// The mesh as it stands, in the patient's millimetres.
    ItemMesh InPatient(const TRawData& volume) const;
    VolumePoint Top() const;     ///< the end of the axis out of the bone
    VolumePoint Bottom() const;  ///< the other end

    void SetColor(const QColor& color);
    QColor GetColor() const { return m_color; }
    /// That colour covers those of the mesh.
    void SetTinted(bool tinted) { m_tinted = tinted; }
    bool ShowsMeshColors() const { return m_mesh->Colors() && !m_tinted; }
    void SetShade(const Shade& shade);
    const Shade& GetShade() const { return m_shade; }
    void SetTransparency(int percent);  ///< 100 is opaque
    int GetTransparency() const { return m_transparency; }
    void SetBrightness(int percent) { m_brightness = percent; }  ///< in 3-D views, whatever light plays on it
    int GetBrightness() const { return m_brightness; }
    void SetWireframe(bool on) { m_wireframe = on; }  ///< shows the edges of the triangles
    bool IsWireframe() const { return m_wireframe; }
    void SetVisibility(bool visible);
    bool GetVisibility() const { return m_visible; }
    /// In thick slabs: the part of the body inside them, not its outline.
    void SetMeshMode(bool on);
    bool GetMeshMode() const { return m_meshMode; }
    void SetPickable(bool pickable);
    bool IsPickable() const { return m_pickable; }
    InSlices Slices() const { return m_slices; }

    /// Brings what a view shows up to date. The body follows views by this alone.
    void OnViewWidgetEvent(IxPlannerView* view, TViewEvent event);
    /// The same for every view that shows it, between their events.
    void Refresh();
    /// The slice meets the body.
    bool IsVisibleOnView(const IxPlannerView* view) const;
    bool ContainsProp(const vtkProp* prop) const;
    /// Where a ray meets the surface, in lengths of `direction`; HUGE_VAL when it misses.
    double HitDistance(const VolumePoint& from, const VolumeVector& direction) const;

    /// Whether two bodies touch, or one is inside the other, as they stand.
    bool CollisionDetection(const TPolyObjectVTK& target) const;
    /// Shortest way between the surfaces, 0 when they touch. Distances beyond `limit` come out as `limit`.
    double Distance_mm(const TPolyObjectVTK& target, double limit = 1e9) const;

private:
    ItemMeshPtr m_mesh;
    double m_unitsPerMm;
    InSlices m_slices;
    ItemPose m_pose;
    QColor m_color = Qt::white;
    Shade m_shade;
    int m_transparency = 100, m_brightness = 100;
    bool m_wireframe = false, m_tinted = false;
    bool m_visible = true, m_meshMode = true, m_pickable = true;
    std::unordered_map<const IxPlannerView*, std::unique_ptr<TItemRepresentation>> m_views;
};
