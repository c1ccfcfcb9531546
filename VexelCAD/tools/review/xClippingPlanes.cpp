/*
 * Cuts what the space view shows by handing planes to the mappers of the document's objects and of
 * the scene's volumes, and draws a line where each active plane meets an object. Changes to a
 * plane end in Apply, mostly by way of Update, which measures the plane's way through the visible
 * box, and Move, which places it. Apply starts from nothing each time: it takes the planes off the
 * mappers it remembers and puts the present ones on. Events from the document and the view go
 * through a timer, so that a burst of them costs one Apply.
 */
#include "VexelCAD/tools/review/xClippingPlanes.h"

#include <vtkAbstractVolumeMapper.h>
#include <vtkBox.h>
#include <vtkCellArray.h>
#include <vtkPointData.h>
#include <vtkPoints.h>
#include <vtkProperty.h>
#include <vtkUnsignedCharArray.h>
#include <vtkVolume.h>
#include <vtkVolumeCollection.h>

#include "VexelCAD/document/drawing/LineMappers.h"
#include "VexelCAD/document/drawing/cut_edges.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

xClippingPlanes::xClippingPlanes(xViewWidget& space)
    : m_space(space), m_free{{1, 0, 1}, {0, 1, 1}, {0, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 1}} {
    // With no interval set, the timer fires once the event loop is reached again, and starting it
    // anew while it waits adds no second call.
    m_later.setSingleShot(true);
    QObject::connect(&m_later, &QTimer::timeout, &m_later, [this] { Apply(); });
    xDocument::GetInputMode()->xMeshLabelEventSource::Register(this);
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    m_space.RegisterLambda(this, [this](xCameraInterface*) { FollowCamera(); });
    m_space.RegisterLambda(this, [this](vtkVolume*) { Later(); });
}

// Callbacks go first, so that nothing reports to an object half taken down. Removing the planes
// one by one then lets Apply clear the mappers.
xClippingPlanes::~xClippingPlanes() {
    m_space.UnregisterLambda(this);
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    xDocument::GetInputMode()->xMeshLabelEventSource::Unregister(this);
    while (!m_planes.empty()) RemoveClippingPlane(*m_planes.back());
    // Has to come last, because each Apply in the loop above follows the voxel bodies again, even
    // when no plane is left.
    Unfollow();
}

// The list holds weak pointers, so bodies that are gone meanwhile are passed over.
void xClippingPlanes::Unfollow() {
    for (const auto& followed : std::exchange(m_followed, {}))
        if (const auto object = followed.lock()) object->UnregisterLambda(this);
}

vec3d xClippingPlanes::Looking() const {
    return normalized(vec3d(m_space.GetCamera()->GetDirectionOfProjection()));
}

// Does nothing when the colours have run out, since each plane holds one until it is removed.
void xClippingPlanes::AddClippingPlane() {
    if (m_free.empty()) return;
    xClippingPlane& plane = *m_planes.emplace_back(std::make_unique<xClippingPlane>());
    plane.m_color = m_free.front();
    m_free.erase(m_free.begin());
    const auto mapper = MakeLineMapper3D();
    // The mapper keeps looking at m_cut, so Cut can fill in new lines without touching the actor.
    mapper->SetInputData(plane.m_cut);
    plane.m_line = vtkSmartPointer<vtkActor>::New();
    plane.m_line->SetMapper(mapper);
    plane.m_line->PickableOff();
    // Update measures the box of what is visible. The plane's own line must not count there, or
    // the plane would stretch the way it moves on.
    plane.m_line->UseBoundsOff();
    plane.m_line->GetProperty()->SetLineWidth(static_cast<float>(2 * m_space.GetPixelRatio()));
    plane.m_line->GetProperty()->LightingOff();
    m_space.AddActor(plane.m_line, TRenderingLayer::Scene, TActorProperties::Unchanged, 1, true);
    // A mapper keeps the side that the normal points to, so with the direction of view as normal
    // the part nearer to the viewer goes.
    Update(plane, Looking(), Place::Middle);
    if (Changed) Changed();
}

void xClippingPlanes::RemoveClippingPlane(const xClippingPlane& plane) {
    const auto found = std::ranges::find_if(m_planes, [&](const auto& one) { return one.get() == &plane; });
    if (found == m_planes.end()) return;
    m_space.RemoveActor(plane.m_line);
    // Read before the erase below, which destroys the plane. The colour goes to the end, so
    // colours that have been free for longer are used first.
    m_free.push_back(plane.m_color);
    m_planes.erase(found);
    Apply();
    if (Changed) Changed();
}

void xClippingPlanes::SetActivated(xClippingPlane& plane, bool activated) {
    plane.m_activated = activated;
    Apply();
}

// Switching it on turns the plane to the viewer at once; switching it off leaves it as it stands.
void xClippingPlanes::SetRotate(xClippingPlane& plane, bool rotate) {
    plane.m_rotate = rotate;
    FollowCamera();
}

// Uses the start and length of the last Update, so the scale doesn't shift under the user's hand
// while objects change.
void xClippingPlanes::SetPosition(xClippingPlane& plane, double position) {
    plane.m_position = position;
    Move(plane);
}

// The way now starts at the other end of the box, so the same place gets a new number: in an
// unchanged box, 0.3 becomes 0.7.
void xClippingPlanes::Invert(xClippingPlane& plane) {
    plane.m_inverted = !plane.m_inverted;
    Update(plane, -plane.m_normal, Place::Kept);
    if (Changed) Changed();
}

void xClippingPlanes::MiddlePlane(xClippingPlane& plane) {
    Update(plane, vec3d(plane.m_inverted ? -1 : 1, 0, 0), Place::Middle);
    if (Changed) Changed();
}

// Panning and zooming keep the direction of view, and such planes are skipped here, which saves
// cutting all meshes again. The limit is a turn of about 0.006 degrees.
void xClippingPlanes::FollowCamera() {
    constexpr double Unseen = 1e-4;
    bool turned = false;
    for (const auto& plane : m_planes) {
        const vec3d normal = plane->m_inverted ? -Looking() : Looking();
        if (!plane->m_rotate || ml::distance(normal, plane->m_normal) < Unseen) continue;
        Update(*plane, normal, Place::Kept);
        turned = true;
    }
    if (turned && Changed) Changed();
}

// Finds where a line through the middle of the visible box, along the normal, enters and leaves
// it. For a box from -10 to 10 in z and a normal of (0, 0, -1), the way starts at z = 10 and is 20
// long, so 0.5 puts the plane at 0.
void xClippingPlanes::Update(xClippingPlane& plane, const vec3d& normal, Place place) {
    double box[6];
    // With nothing visible, a box of 20 mm around the camera's focus stands in, so that the plane
    // still has a way to move on.
    if (!m_space.ComputeVisiblePropBounds(box)) {
        constexpr double Around = 10;
        const vec3d focus(m_space.GetCamera()->GetFocalPoint());
        for (int i = 0; i < 6; ++i) box[i] = focus[i / 2] + (i % 2 ? Around : -Around);
    }
    const vec3d middle((box[0] + box[1]) / 2, (box[2] + box[3]) / 2, (box[4] + box[5]) / 2);
    constexpr double Beyond = 1000;
    const vec3d from = middle - normal * Beyond, to = middle + normal * Beyond;
    double enters, leaves;
    vec3d first, last;
    int sides[2];
    vtkBox::IntersectWithLine(box, from.data(), to.data(), enters, leaves, first.data(), last.data(), sides[0],
                              sides[1]);
    plane.m_normal = normal;
    plane.m_start = first;
    plane.m_length = ml::distance(first, last);
    // The vtkPlane still has its former origin, as Move comes later. Projecting that onto the new
    // way gives a plane that still passes through it. The result may lie outside 0 to 1 when the
    // box has shrunk.
    plane.m_position = place == Place::Middle ? 0.5
                       : plane.m_length > 0   ? dot(vec3d(plane.m_plane->GetOrigin()) - first, normal) / plane.m_length
                                              : 0;
    Move(plane);
}

void xClippingPlanes::Move(xClippingPlane& plane) {
    const vec3d origin = plane.m_start + plane.m_normal * (plane.m_position * plane.m_length);
    plane.m_plane->SetOrigin(origin.x, origin.y, origin.z);
    plane.m_plane->SetNormal(plane.m_normal.x, plane.m_normal.y, plane.m_normal.z);
    Apply();
}

// Does the work that a waiting timer was started for, so that one is stopped first.
void xClippingPlanes::Apply() {
    m_later.stop();
    // Also those of objects that have left the document: undo may bring them back.
    for (const auto& mapper : std::exchange(m_clipped, {})) mapper->RemoveAllClippingPlanes();
    Unfollow();
    // Notes each mapper it is given, also when no plane is active, and holds it until the next
    // Apply clears it. A plane's own line lies right in that plane and would be cut by rounding,
    // hence the exception.
    const auto clip = [&](vtkAbstractMapper* mapper, const xClippingPlane* except) {
        if (!mapper) return;
        for (const auto& plane : m_planes)
            if (plane->m_activated && plane.get() != except) mapper->AddClippingPlane(plane->m_plane);
        m_clipped.emplace_back(mapper);
    };
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects()) {
        for (vtkActor* const actor : {object->GetActor(), object->GetOutlineActor()})
            if (actor) clip(actor->GetMapper(), nullptr);
        // Meshes report changes through the events registered in the constructor; other objects
        // need a callback of their own.
        if (dynamic_cast<const xMeshLabel*>(object.get())) continue;
        object->RegisterLambda(this, [this] { Later(); });
        m_followed.emplace_back(object);
    }
    vtkVolumeCollection* const volumes = m_space.GetRenderer(TRenderingLayer::Scene)->GetVolumes();
    vtkCollectionSimpleIterator it;
    volumes->InitTraversal(it);
    while (vtkVolume* const volume = volumes->GetNextVolume(it)) clip(volume->GetMapper(), nullptr);
    for (const auto& plane : m_planes) {
        plane->m_line->SetVisibility(plane->m_activated);
        clip(plane->m_line->GetMapper(), plane.get());
        if (plane->m_activated) Cut(*plane);
    }
    m_space.Refresh();
}

// Takes the plane into each object's own coordinates, which costs one normal and one point instead
// of a transformed mesh, and brings just the cut points back into the world.
void xClippingPlanes::Cut(xClippingPlane& plane) const {
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> lines;
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetNumberOfComponents(4);
    const vec3d origin(plane.m_plane->GetOrigin());
    std::vector<float> heights;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects()) {
        const xVisualObject* const label = object.get();
        if (!label->GetVisibility() || !label->GetMesh()->HasPointsPolys()) continue;
        vec3d normal, through;
        label->GetInverseTransform()->TransformNormal(plane.m_normal.data(), normal.data());
        label->GetInverseTransform()->TransformPoint(origin.data(), through.data());
        const vec3f n(normal), o(through);
        const auto mesh = label->GetMesh()->Points();
        heights.resize(mesh.size());
        ml::alg::parallel_for(static_cast<long>(mesh.size()), [&](long i) {
            constexpr float Beside = 1e-5f;  // a point on the plane would leave a gap
            const float height = dot(n, mesh[i] - o);
            heights[i] = height == 0 ? Beside : height;
        });
        const auto cut = ml::csg::extract_cut_edges(label->GetMesh()->Triangles(), mesh, heights);
        // Edges count from 0 within each object. After 500 points of earlier objects, the edge {0,
        // 1} becomes {500, 501}.
        const vtkIdType first = points->GetNumberOfPoints();
        const QColor own = label->GetColor().GetQColor();
        const unsigned char color[] = {static_cast<unsigned char>(own.red()), static_cast<unsigned char>(own.green()),
                                       static_cast<unsigned char>(own.blue()),
                                       static_cast<unsigned char>(255 * label->GetOpacity())};
        for (const vec3f& p : cut.points) {
            vec3f there;
            label->GetTransform()->TransformPoint(p.data(), there.data());
            points->InsertNextPoint(there.data());
            colors->InsertNextTypedTuple(color);
        }
        for (const auto& [a, b] : cut.edges) lines->InsertNextCell({first + a, first + b});
    }
    plane.m_cut->SetPoints(points);
    plane.m_cut->SetLines(lines);
    plane.m_cut->GetPointData()->SetScalars(colors);
    plane.m_cut->Modified();
}
