/*
 * Keeps one posed mesh and draws it in the planner's views, each through a representation that is
 * made on an event of that view and dropped when the view is hidden or destroyed. The setters
 * store values and draw nothing; a view picks them up on its next event or on Refresh, when its
 * representation reads the body again. Mesh points are millimetres in the mesh's own frame, and At
 * turns them into volume units. Ray hits, collisions and distances go the other way and bring
 * everything into a mesh frame first.
 */
#include "VexelView/items/TPolyObjectVTK.h"

#include <vtkUnsignedCharArray.h>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/MeshContact.h"
#include "VexelView/items/TItemRepresentation.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xViewWidgetBase.h"

using ml::vec3d;

TPolyObjectVTK::TPolyObjectVTK(ItemMeshPtr mesh, double unitsPerMm, InSlices slices)
    : m_mesh(std::move(mesh)), m_unitsPerMm(unitsPerMm), m_slices(slices) {}
// Defined here, where TItemRepresentation is complete: the header only declares it, and m_views
// has to delete its representations.
TPolyObjectVTK::~TPolyObjectVTK() = default;

void TPolyObjectVTK::SetMesh(ItemMeshPtr mesh) {
    m_mesh = std::move(mesh);
}
void TPolyObjectVTK::SetPose(const ItemPose& pose) {
    m_pose = pose;
}

// The pose turns the point, the scale makes volume units of it, and the position is added
// unscaled. At 2 units per mm, {0, 0, 5} lies 10 units along the axis from the position.
VolumePoint TPolyObjectVTK::At(const vec3d& mm) const {
    return m_pose.Position + m_pose.ToVolume({{mm.x, mm.y, mm.z}}) * m_unitsPerMm;
}
ItemMesh TPolyObjectVTK::InPatient(const TRawData& volume) const {
    std::vector<ml::vec3f> points;
    points.reserve(m_mesh->Points().size());
    for (const ml::vec3f& p : m_mesh->Points()) {
        const MmPoint mm = volume.Convert3D_mm(At(vec3d(p)));
        points.emplace_back(float(mm.v[0]), float(mm.v[1]), float(mm.v[2]));
    }
    return {points, {m_mesh->Triangles().begin(), m_mesh->Triangles().end()}, m_mesh->Colors()};
}
VolumePoint TPolyObjectVTK::Top() const {
    return At({0, 0, m_mesh->Bounds().max.z});
}
VolumePoint TPolyObjectVTK::Bottom() const {
    return At({0, 0, m_mesh->Bounds().min.z});
}

void TPolyObjectVTK::SetColor(const QColor& color) {
    m_color = color;
}
void TPolyObjectVTK::SetShade(const Shade& shade) {
    m_shade = shade;
}
void TPolyObjectVTK::SetTransparency(int percent) {
    m_transparency = std::clamp(percent, 0, 100);
}
void TPolyObjectVTK::SetVisibility(bool visible) {
    m_visible = visible;
}
void TPolyObjectVTK::SetMeshMode(bool on) {
    m_meshMode = on;
}
void TPolyObjectVTK::SetPickable(bool pickable) {
    m_pickable = pickable;
}

void TPolyObjectVTK::OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) {
    if (event == TViewEvent::Destroyed || event == TViewEvent::Hidden) {
        m_views.erase(view);
        return;
    }
    std::unique_ptr<TItemRepresentation>& representation = m_views[view];
    if (!representation) {
        auto* const widget = dynamic_cast<xViewWidgetBase*>(view);
        if (!widget) return;
        representation = std::make_unique<TItemRepresentation>(*widget);
    }
    representation->Update(*this);
}

void TPolyObjectVTK::Refresh() {
    for (const auto& [view, representation] : m_views) representation->Update(*this);
}

// The start is taken relative to the position, while the direction is only turned. Both are
// divided by the same scale, so the result needs no conversion back: at 2 units per mm, a surface
// 10 units away along a direction of length 1 becomes 5 mm along one of length 0.5, which gives 10
// again.
double TPolyObjectVTK::HitDistance(const VolumePoint& from, const VolumeVector& direction) const {
    const auto local = [&](const VolumeVector& v) { return vec3d(m_pose.ToLocal(v).v) / m_unitsPerMm; };
    const auto hit = m_mesh->Tree().first_hit({local(from - m_pose.Position), local(direction)});
    return hit ? hit.t : HUGE_VAL;
}

bool TPolyObjectVTK::IsVisibleOnView(const IxPlannerView* view) const {
    const auto found = m_views.find(view);
    return found != m_views.end() && m_visible && found->second->IsVisibleOnView();
}

bool TPolyObjectVTK::ContainsProp(const vtkProp* prop) const {
    return prop &&
           std::any_of(m_views.begin(), m_views.end(), [&](const auto& entry) { return entry.second->Prop() == prop; });
}

/// How `target` stands in the frame of `body`.
static MeshPlacement Between(const TPolyObjectVTK& body, const TPolyObjectVTK& target) {
    const auto local = [&](const VolumeVector& v) { return vec3d(body.Pose().ToLocal(v).v); };
    const vec3d up = local(target.Pose().Up), third = local(target.Pose().Third()), axis = local(target.Pose().Axis);
    // The target's axes, seen from the body, are the columns of the turn, so each brace gathers
    // one component of all three.
    MeshPlacement place{{up.x, third.x, axis.x}, {up.y, third.y, axis.y}, {up.z, third.z, axis.z}, {}};
    place.Shift = local(target.Pose().Position - body.Pose().Position) / body.UnitsPerMm();
    return place;
}

bool TPolyObjectVTK::CollisionDetection(const TPolyObjectVTK& target) const {
    // Most bodies are far apart, which their surrounding balls tell.
    const auto centre = [](const TPolyObjectVTK& body) { return body.At(vec3d(body.Mesh().Bounds().center())); };
    // Half the diagonal of the bounding box, so that the ball around its centre reaches the
    // corners. A box of 4 by 4 by 10 mm has a diagonal of about 11.5; two such bodies at scale 1
    // get the mesh test only when their centres are no further apart than that.
    const auto radius = [](const TPolyObjectVTK& body) {
        return distance(body.Mesh().Bounds().min, body.Mesh().Bounds().max) / 2 * body.UnitsPerMm();
    };
    const VolumeVector way = centre(target) - centre(*this);
    const double reach = radius(*this) + radius(target);
    if (views::Dot(way, way) > reach * reach) return false;
    return MeshesTouch(Mesh(), target.Mesh(), Between(*this, target));
}
double TPolyObjectVTK::Distance_mm(const TPolyObjectVTK& target, double limit) const {
    return MeshDistance(Mesh(), target.Mesh(), Between(*this, target), limit);
}
