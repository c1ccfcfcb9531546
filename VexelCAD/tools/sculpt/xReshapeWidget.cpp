/*
 * Turns a mouse position into a place on a mesh, draws the brush there and gathers the edits of a
 * stroke into one undo step. Find yields a Place, Mirrored carries it over to the opposite tooth,
 * and both get their SculptedMesh from the cache that Sculpt keeps. A derived tool calls
 * BeginStroke, then Join for a mesh before changing it, then EndStroke, which finishes the cached
 * meshes and closes the step.
 */
#include "VexelCAD/tools/sculpt/xReshapeWidget.h"

#include <vtkPlane.h>
#include <vtkTransform.h>

#include <numbers>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/x2DViewWidget.h"

using ml::vec3d;
using ml::vec3f;

void MirroredTooth::Write(xObject& parameters) const {
    parameters.SetProperty("MirroredTooth", object);
    parameters.SetProperty("MirroredPlace", QVariantList(there.begin(), there.end()));
}

// Null parameters, a missing property or a list that doesn't hold 16 numbers give the default
// tooth, whose object of -1 switches mirroring off in WithMirror and Mirrored.
MirroredTooth MirroredTooth::Read(const std::unique_ptr<xObject>& parameters) {
    MirroredTooth tooth;
    const QVariant object = parameters ? parameters->GetProperty("MirroredTooth") : QVariant();
    const QVariantList there = object.isValid() ? parameters->GetProperty("MirroredPlace").toList() : QVariantList();
    if (there.size() != static_cast<int>(tooth.there.size())) return tooth;
    tooth.object = object.toInt();
    std::ranges::transform(there, tooth.there.begin(), [](const QVariant& value) { return value.toDouble(); });
    return tooth;
}

// Without an object the id is -1, which makes IsTarget go by the selection. The switch starts from
// the static s_mirrors and writes back to it, so the choice outlives this widget.
xReshapeWidget::xReshapeWidget(xMeshLabel* object) : m_objectId(object ? object->GetId() : -1) {
    m_parts.Add(m_outline);
    m_mirror.MirrorFreeform.Value = s_mirrors;
    m_mirror.MirrorFreeform.ChangedCallback = [](bool on, bool) { s_mirrors = on; };
}

TWidgetParams xReshapeWidget::WithMirror(QObject& params) {
    TWidgetParams panel{{GetLabel(), &params, false, false}};
    if (m_mirrored.object >= 0) panel.push_back({"Append", &m_mirror, false, false});
    return panel;
}

// Applies the 3x3 part of the row-by-row matrix and leaves out the shift in m[3], m[7] and m[11],
// as a direction needs. Mirrored adds that shift itself, because it maps a point.
vec3d xReshapeWidget::MirroredWay(const vec3d& way) const {
    const auto& m = m_mirrored.there;
    return {m[0] * way.x + m[1] * way.y + m[2] * way.z, m[4] * way.x + m[5] * way.y + m[6] * way.z,
            m[8] * way.x + m[9] * way.y + m[10] * way.z};
}

xReshapeWidget::Place xReshapeWidget::Mirrored(const Place& place) {
    Place found;
    if (!place || m_mirrored.object < 0 || !m_mirror.MirrorFreeform.Value) return found;
    // Looked up by id on each call, since the other tooth may have been deleted, locked or emptied
    // after the tool started.
    xMeshLabel* const other = m_document->GetMeshLabelById(m_mirrored.object);
    if (!other || other->GetLocked() || !other->GetMesh()->HasPointsPolys()) return found;
    const auto& m = m_mirrored.there;
    found.mesh = Sculpt(other);
    found.vertex =
        found.mesh->GetTool().closest_vertex(found.mesh->ToMesh(MirroredWay(place.point) + vec3d(m[3], m[7], m[11])));
    if (found) found.point = found.mesh->ToWorld(other->GetMesh()->Points()[found.vertex]);
    return found;
}

void xReshapeWidget::ShowInSlices(const vec3d& place, const xViewWidget* view) {
    if (view->IsViewMode3D()) ViewInput::LeadSlicesTo(place);
}

xReshapeWidget::~xReshapeWidget() {
    EndStroke();
}

void xReshapeWidget::OnLeave(xViewWidget*) {
    if (!m_step) HideBrush();
}

bool xReshapeWidget::IsTarget(const xVisualObject& object) const {
    if (object.GetLocked() || !object.GetVisibility()) return false;
    return m_objectId >= 0 ? object.GetId() == m_objectId : m_document->GetSelection().Contains(&object);
}

// Hands out one SculptedMesh per object, so that Find, Mirrored and a running stroke share the
// same state. Entries that are no longer alive are dropped before the search.
std::shared_ptr<SculptedMesh> xReshapeWidget::Sculpt(xMeshLabel* object) {
    std::erase_if(m_meshes, [](const auto& mesh) { return !mesh->IsAlive(); });
    for (const auto& mesh : m_meshes)
        if (mesh->GetObject() == object) return mesh;
    return m_meshes.emplace_back(std::make_shared<SculptedMesh>(object));
}

ml::rtree::ray xReshapeWidget::RayAt(int x, int y, const xViewWidget* view) {
    const vec3d direction(view->GetCamera()->GetDirectionOfProjection());
    // The start is moved back by twice the camera distance, so that surfaces nearer to the viewer
    // than the converted point are hit too.
    return {view->DisplayToWorld(x, y) - direction * (2 * view->GetCamera()->GetDistance()), direction};
}

xReshapeWidget::Place xReshapeWidget::Find(int x, int y, xViewWidget* view) {
    Place found;
    if (auto* const slice = dynamic_cast<x2DViewWidget*>(view)) {
        xPicker picker;
        std::vector<xMeshLabel*> targets;
        for (const auto& object : m_document->GetVisualObjects())
            if (auto* const label = dynamic_cast<xMeshLabel*>(object.get());
                label && IsTarget(*label) && label->GetMesh()->HasPointsPolys()) {
                // Both lists grow together, because Pick answers with an index that is then used
                // in targets.
                targets.push_back(label);
                picker.Add(label);
            }
        const int picked = picker.Pick(x, y, slice);
        if (picked < 0) return found;
        found.mesh = Sculpt(targets[picked]);
        found.vertex = found.mesh->GetTool().closest_vertex(found.mesh->ToMesh(picker.PickedPoint()));
        if (found) found.point = found.mesh->ToWorld(targets[picked]->GetMesh()->Points()[found.vertex]);
        return found;
    }
    const ml::rtree::ray ray = RayAt(x, y, view);
    double nearest = std::numeric_limits<double>::max();
    for (const auto& object : m_document->GetVisualObjects()) {
        auto* const label = dynamic_cast<xMeshLabel*>(object.get());
        if (!label || !label->GetVisibility() || !label->GetPickable() || !(label->GetRender() & RenderInView) ||
            !label->GetMesh()->HasPointsPolys())
            continue;
        // What can be seen through can be worked through.
        const bool target = IsTarget(*label);
        // An opaque object that isn't a target stays in the race: if it is hit first, it sets the
        // mesh to null and the place comes back empty.
        if (!target && label->GetOpacity() < xPicker::SolidOpacity) continue;
        // Along the ray, places count alike in every frame.
        ml::rtree::ray own;
        // The direction isn't normalized after the transform, so t means the same in each object's
        // frame and hits can be compared. For an object scaled by 2 the own direction has length
        // 0.5, and a hit at t = 10 still lies 10 world units along the ray.
        label->GetInverseTransform()->TransformPoint(ray.origin.data(), own.origin.data());
        label->GetInverseTransform()->TransformVector(ray.direction.data(), own.direction.data());
        const auto hit =
            target ? Sculpt(label)->GetTool().first_hit(own) : label->GetMesh()->polygon_tree()->first_hit(own);
        if (!hit || hit.t >= nearest) continue;
        nearest = hit.t;
        found.mesh = target ? Sculpt(label) : nullptr;
    }
    if (!found.mesh) return found;
    found.point = ray.origin + ray.direction * nearest;
    found.vertex = found.mesh->GetTool().closest_vertex(found.mesh->ToMesh(found.point));
    return found;
}

void xReshapeWidget::ShowBrush(const Place& place, float radius, const xViewWidget* view) {
    std::vector<vec3f> line;
    if (const auto* const slice = dynamic_cast<const x2DViewWidget*>(view)) {
        const ml::frame around = ml::frame::upright(place.point, normalized(vec3d(slice->GetPlane()->GetNormal())));
        constexpr int Segments = 100;
        const auto at = [&](int i) {
            const double angle = 2 * std::numbers::pi * i / Segments;
            return around.Out({std::cos(angle) * radius, std::sin(angle) * radius, 0});
        };
        // The line is a list of point pairs, one per segment: 100 segments give 200 points, and
        // the last one ends at the angle 2π, where the first began.
        for (int i = 0; i < Segments; ++i) {
            line.push_back(at(i));
            line.push_back(at(i + 1));
        }
    } else {
        // Above the surface, which would hide it otherwise.
        constexpr float Lift = 0.05f;
        const vec3f centre = place.mesh->ToMesh(place.point);
        xml::xFreeFormTool& tool = place.mesh->GetTool();
        // An undo may have taken the vertex away meanwhile.
        tool.UpdateLocalRegion(tool.closest_vertex(centre), centre, radius);
        line = tool.outline(centre, radius, Lift);
        for (vec3f& point : line) point = vec3f(place.mesh->ToWorld(point));
    }
    m_outline.Show(view, line);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xReshapeWidget::HideBrush() {
    if (m_outline.Hide()) xDocument::GetDocumentState()->SceneRefresh();
}

/// The step stays open meanwhile, so that nothing can be undone under the brush.
void xReshapeWidget::BeginStroke(const QString& name) {
    // A stroke that is still open is closed and kept first, so that two strokes don't end up in
    // one step.
    EndStroke();
    m_step = std::make_unique<xUndoStep>(xDocument::GetUndoManager().get(), name, TUndoEvent::Refresh);
}

void xReshapeWidget::Join(SculptedMesh& mesh, xView* view) {
    if (!mesh.IsInStroke()) mesh.BeginStroke(view);
}

// Does nothing without an open step, so the destructor can call it after a finished stroke. The
// meshes end their stroke before the step is reset, so that what they record still falls into it.
void xReshapeWidget::EndStroke(bool keep) {
    if (!m_step) return;
    for (const auto& mesh : m_meshes) mesh->EndStroke(keep);
    m_step.reset();
}
