/*
 * Binds a brush tool to the mesh of one object and keeps the two in step through strokes,
 * remeshing and undo. The tool and its tables are built on demand: GetTool makes them anew when
 * IsCurrent fails. Refine, Coarsen, Refresh and UpdateCurvature take the tool as it is, so GetTool
 * or BeginStroke has to come first. A stroke runs from BeginStroke through its dabs to EndStroke,
 * which hands the change to the undo manager. After the code here has announced a change of its
 * own it calls set_current, or else the tables would count as outdated.
 */
#include "VexelCAD/tools/sculpt/SculptedMesh.h"

#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkTransform.h>

#include "VexelCAD/document/objects/Curvature.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/ArrayNames.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Triangles under the brush get edges of this length in mm. Large brushes are content with coarser ones, so that they
/// stay quick.
constexpr float FineEdge = 0.15f;
// Up to a radius of 3.75 mm the fine edge decides; at 5 mm the target is 5 / 25 = 0.2 mm.
constexpr float EdgesAcross = 25;

// The cap of half the radius matters below 0.3 mm: a brush of 0.2 mm gets edges of 0.1 and not
// 0.15, so that there are still vertices under it.
float EdgeFor(float radius) {
    return std::min(0.5f * radius, std::max(FineEdge, radius / EdgesAcross));
}

// The constructor enters each SculptedMesh here and the destructor takes it out, so the bare
// pointers stay valid. Undo looks here for tables that have to follow its step.
std::vector<SculptedMesh*>& Open() {
    static std::vector<SculptedMesh*> open;
    return open;
}

}  // namespace

/// Holds what the stroke has changed, not the mesh.
class SculptedMesh::Undo : public xUndoData {
public:
    Undo(xMeshLabel* object, ml::sculpt::mesh_change change) : m_object(object), m_change(std::move(change)) {}
    void OnUndo() override {
        xPolyData* const mesh = m_object->GetMesh();
        // Asked before the swap, which puts other contents into m_change.
        const bool triangles = m_change.changes_triangles();
        // Outdated tables are passed over, since swapping through them would put the change into a
        // mesh that they don't fit.
        const auto open = std::find_if(Open().begin(), Open().end(), [&](const SculptedMesh* sculpted) {
            return sculpted->m_object == m_object && sculpted->IsCurrent();
        });
        if (open != Open().end())
            (*open)->m_tool->swap(m_change);
        else
            m_change.swap({mesh, m_object->GetProtectionMask()});
        // A change of triangles needs the wider notice; when points have merely moved, the lighter
        // one will do.
        triangles ? m_object->MeshModified() : m_object->PointsModified();
        if (open != Open().end()) (*open)->m_tool->set_current();
    }
    // Swapping is its own inverse: after an undo m_change holds just what a redo has to put back.
    void OnRedo() override { OnUndo(); }
    unsigned long long GetMemory() const override { return m_change.memory() / 1000; }

private:
    xMeshLabel* m_object;
    ml::sculpt::mesh_change m_change;
};

// m_object is a bare pointer that doesn't keep the object; m_alive tells whether it still exists.
SculptedMesh::SculptedMesh(xMeshLabel* object) : m_object(object), m_alive(object->track_lifetime()) {
    Open().push_back(this);
}

SculptedMesh::~SculptedMesh() {
    std::erase(Open(), this);
}

// Fails without a tool, when the object has been given another mesh, or when the same mesh has
// changed since. As m_mesh keeps the old mesh alive, a new one can't turn up at its address and
// pass for it.
bool SculptedMesh::IsCurrent() const {
    return m_tool && m_mesh == m_object->GetMesh() && m_tool->is_current();
}

// The reference holds until the tool is made anew or EndStroke drops it, so fetch it again rather
// than keep it.
xml::xFreeFormTool& SculptedMesh::GetTool() {
    if (!IsCurrent()) {
        m_mesh = m_object->GetMesh();
        std::vector<unsigned char>& protection = m_object->GetProtectionMask();
        // An empty mask stays empty. One that is shorter than the mesh is filled up with zeros,
        // which protect nothing.
        if (!protection.empty()) protection.resize(m_mesh->GetNumberOfPoints());
        // Other objects may show the same picture through the same array.
        if (vtkDataArray* const shared = m_mesh->GetPointData()->GetTCoords()) {
            // Take adopts the reference that NewInstance returns; a plain assignment would add
            // another one and leak the array.
            const auto own = vtkSmartPointer<vtkDataArray>::Take(shared->NewInstance());
            own->DeepCopy(shared);
            m_mesh->GetPointData()->SetTCoords(own);
        }
        // The old tool goes first, so that there are never two of them on the same mesh and mask.
        m_tool.reset();
        m_tool = std::make_unique<xml::xFreeFormTool>(m_mesh, m_object->GetTransform(), protection);
    }
    return *m_tool;
}

vec3f SculptedMesh::ToMesh(const vec3d& place) const {
    vec3d result;
    m_object->GetInverseTransform()->TransformPoint(place.data(), result.data());
    return vec3f(result);
}

vec3d SculptedMesh::ToWorld(const vec3f& place) const {
    vec3d result(place);
    m_object->GetTransform()->TransformPoint(result.data(), result.data());
    return result;
}

// Leaves out the translation: for an object that has just been moved, a way of (1, 0, 0) stays as
// it is, whereas ToMesh would shift it.
vec3f SculptedMesh::WayToMesh(const vec3d& way) const {
    vec3d result;
    m_object->GetInverseTransform()->TransformVector(way.data(), result.data());
    return vec3f(result);
}

void SculptedMesh::Refine(int& vertex, const vec3f& centre, float radius) {
    using enum ml::csg::remesh_operation_t;
    static constexpr std::array Steps{split_long_edges, collapse_short_edges, flip_edges, relax_area_normals};
    m_tool->UpdateLocalRegion(vertex, centre, radius);
    const float mean = m_tool->mean_edge_length(), longest = m_tool->max_edge_length();
    const float edge = EdgeFor(radius);
    // With a radius of 5 the target is 0.2, so a mean above 0.23 sets this off, or one edge longer
    // than three times the greater of target and mean. The region grows by the longest edge to
    // take in triangles that reach into it from outside. The smaller of target and mean is asked
    // for, so that a single stretched edge doesn't make a fine mesh coarser.
    if (mean > 1.15f * edge || longest > 3 * std::max(edge, mean))
        m_tool->local_remesh(vertex, centre, radius + longest, Steps, {1, std::min(edge, mean), 3, 0.2f, 7});
}

// Edges 1.05 times as long make triangles 1.1 times as large, hence about a tenth fewer of them.
void SculptedMesh::Coarsen(int& vertex, const vec3f& centre, float radius) {
    using enum ml::csg::remesh_operation_t;
    static constexpr std::array Steps{collapse_short_edges, flip_edges, relax_area_normals};
    m_tool->UpdateLocalRegion(vertex, centre, radius);
    // A brush that rests in one place would wear the surface down to a few facets.
    const float edge = 1.05f * m_tool->mean_edge_length();
    // Each call aims a little higher than the last, so this limit is what ends it: with a radius
    // of 2.5 the brush's edge is 0.15, and it stops once the target reaches 0.3.
    if (edge < 2 * EdgeFor(radius)) m_tool->local_remesh(vertex, centre, radius, Steps, {1, edge, 3, 0.1f, 7});
}

void SculptedMesh::BeginStroke(xView* view) {
    GetTool().begin_stroke();
    m_object->SetFastMeshModify(true, view);
    m_inStroke = true;
}

void SculptedMesh::UpdateCurvature() {
    auto* const values =
        vtkFloatArray::SafeDownCast(m_object->GetMesh()->GetPointData()->GetArray(xArrayNames::Curvature));
    // The array is missing, or holds something other than floats: there is nothing to renew.
    if (!values) return;
    PrincipalCurvatures(
        *m_object->GetMesh(), m_tool->GetNodesInsideRegion(), [this](int point) { return m_tool->neighbours(point); },
        values->GetPointer(0));
    // The values were written through a bare pointer, which VTK doesn't notice by itself.
    values->Modified();
}

void SculptedMesh::Refresh(xView* view) {
    UpdateCurvature();
    if (view->IsViewMode3D()) return;
    m_object->PointsModified();
    m_tool->set_current();
}

void SculptedMesh::EndStroke(bool keep) {
    // The flag is cleared first, so a second call does nothing, and an object that is gone isn't
    // touched.
    if (!std::exchange(m_inStroke, false) || !IsAlive()) return;
    // The record no longer fits the mesh and is dropped with the tool. Fast mode has to end all
    // the same.
    if (!IsCurrent()) {
        m_tool.reset();
        return m_object->SetFastMeshModify(false, nullptr);
    }
    m_tool->EndLocalScrape();
    ml::sculpt::mesh_change change = m_tool->end_stroke();
    // Puts the old state back into the mesh; what was sculpted is then in `change` and goes with
    // it.
    if (!keep) m_tool->swap(change);
    m_object->SetFastMeshModify(false, nullptr);
    m_tool->set_current();
    // A stroke that has touched nothing leaves no step in the history.
    if (keep && !change.empty())
        xDocument::GetUndoManager()->Add(m_object, std::make_unique<Undo>(m_object, std::move(change)));
}
