/*
 * Shows one scan in a window of its own beside the CT and keeps markers on it. The collection's
 * first item is the scan and whatever follows is a marker, which removal and resizing rely on. A
 * click is traced to the mesh and only reported through Marked; the marker itself appears when
 * Mark is called. While distances are shown, coloured surfaces take the scan's place, and
 * HideError brings it back.
 */
#include "VexelView/scans/ScanView.h"

#include <vtkCamera.h>

#include <QEvent>

#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scans/ErrorColors.h"
#include "VexelView/scans/PlacedScan.h"
#include "VexelView/scans/xMarkerVTK.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"

/// As the CT stands beside it, whatever frame the scanner has: the teeth on their side, the open end of the arch away.
static void LookAtFront(xViewWidget3D& view, const ItemMesh& mesh) {
    // Its length tells how clearly the teeth face one way; below 0.05 the view stays the plain
    // coronal one.
    const ml::vec3d facing = planmesh::Facing(mesh);
    const VolumeVector occlusal = views::Unit(VolumeVector::From(facing.data()));
    ml::vec3d middle, ends;
    for (const ml::vec3f& p : mesh.Points()) middle += ml::vec3d(p) / double(mesh.Points().size());
    // The ends of an arch are what lies farthest from its middle.
    for (const ml::vec3f& p : mesh.Points()) ends += (ml::vec3d(p) - middle) * distance2(ml::vec3d(p), middle);
    // Plain offsets from the mean would cancel out to zero. Weighted by squared distance the far
    // ends win, so the sum points to the open end and its reverse to the front.
    VolumeVector front = -VolumeVector::From(ends.data());
    // Without the part along the occlusal direction the two are at right angles, as the tilt below
    // expects.
    front = views::Unit(front - occlusal * views::Dot(front, occlusal));
    view.SetCoronalView(1, 0);
    if (length(facing) > 0.05 && views::Length(front) > 0) {
        // The upper jaw hangs: its scan is taken for one when the scanner's own frame has it so.
        const VolumeVector up = occlusal.v[2] < -0.5 ? -occlusal : occlusal;
        // Focal point and distance stay as the coronal view set them; only the direction of sight
        // and the upright change.
        view.MoveCamera([&](vtkCamera& camera) {
            const VolumePoint centre = VolumePoint::From(camera.GetFocalPoint());
            // A quarter of the occlusal direction lifts the eye by about 14 degrees, so the biting
            // surfaces show a little.
            const VolumeVector to = views::Unit(front + occlusal * 0.25);
            camera.SetPosition((centre + to * camera.GetDistance()).v);
            camera.SetViewUp(up.v);
        });
    }
    view.Render(1);
}

// The scan has to be added before any marker, as it must have index 0. The collection owns it and
// m_scan only points there.
ScanView::ScanView(TMainForm& form, ItemMeshPtr mesh, const QColor& color)
    : m_form(form), m_items(std::make_unique<TObject3DCollection>(*this)) {
    auto scan = std::make_unique<PlacedScan>(*this, std::move(mesh), color);
    m_scan = scan.get();
    m_items->AddObject(std::move(scan));
    m_window = std::make_unique<TPresenterWindow3D>(*this, form.ViewArea());
    m_window->setObjectName("registrationSTLWindow");
    m_window->CreatePresenterWindow(TImageType::STLSurface, nullptr);
    // The CT's window is resized and moved by others; watching its events keeps this one beside
    // it.
    form.LayoutManager->Get3DWindow()->installEventFilter(this);
    Place();
    m_window->show();
    LookAtFront(*m_window->Widget3D(), m_scan->GetPolyObjectVTK()->Mesh());
}

// The colours use the window's widget and the scan's body, so they go first. With the window gone
// before the items, Draw and SetIsSceneChanged find null and do nothing if an item still calls
// them.
ScanView::~ScanView() {
    m_error.reset();
    m_window.reset();
    m_items.reset();
}

TRawData* ScanView::Volume() const {
    return m_form.Volume();
}

/// Beside the CT, whose window leaves the room for it.
void ScanView::Place() {
    // With the CT's right edge at 800 and an area 1600 wide, the window covers 803 to 1597, which
    // leaves two pixels free on either side.
    const QRect ct = m_form.LayoutManager->Get3DWindow()->geometry();
    const int left = ct.right() + 3;
    m_window->setGeometry(left, ct.top(), m_form.ViewArea()->width() - left - 2, ct.height());
    m_window->raise();
}

bool ScanView::eventFilter(QObject* watched, QEvent* event) {
    // The event is only watched and goes on to the CT's window.
    if (m_window && (event->type() == QEvent::Resize || event->type() == QEvent::Move)) Place();
    return QObject::eventFilter(watched, event);
}

void ScanView::ShowError(const scanfit::Matrix& place, const ItemMesh& other, std::function<void()> closed) {
    // An earlier comparison is taken down first, so that two never colour the view together.
    m_error.reset();
    m_error = std::make_unique<ErrorColors>(*m_window->Widget3D(), *m_scan->GetPolyObjectVTK(), place, other,
                                            std::move(closed));
    m_scan->SetVisible(false);  // the colours stand in for it
    Draw();
}

void ScanView::HideError() {
    // Without colours there is nothing to undo, so it may be called at any time and more than
    // once.
    if (!m_error) return;
    m_error.reset();
    m_scan->SetVisible(true);
    Draw();
}

void ScanView::Draw() {
    // The items get this host before the window is made, so a call may come while there is none.
    if (m_window) m_window->DrawWidget(1);
}
void ScanView::SetIsSceneChanged() {
    if (m_window) m_window->Widget3D()->SetIsSceneChanged(true);
}

// Reports where the ray under the mouse meets the scan and adds nothing itself. Marked must be set
// by then, as an empty std::function throws when called.
void ScanView::AddMarker(int x, int y, xViewWidgetBase* view) {
    VolumePoint eye;
    VolumeVector ray;
    view->GetWorldPointRay(x, y, m_scan->GetOrigin(), eye, ray);
    const TPolyObjectVTK& body = *m_scan->GetPolyObjectVTK();
    const double way = body.HitDistance(eye, ray);
    // The ray passed the scan by.
    if (way == HUGE_VAL) return;
    // The way back from the view to the file: off with the origin, then the pose, then the scale.
    // At 2 units per mm, a local offset of 10 is 5 mm.
    const VolumeVector mm = m_scan->Pose().ToLocal(eye + ray * way - m_scan->GetOrigin()) * (1 / body.UnitsPerMm());
    Marked(ml::vec3d(mm.v));
}

// Takes mesh millimetres, as Marked gives them; At turns them into the body's place in the view.
void ScanView::Mark(const ml::vec3d& mm, int number, double radius) {
    auto marker = std::make_unique<xMarkerVTK>(*this, m_scan->GetPolyObjectVTK()->At(mm), number);
    marker->SetOuterSphereRadius(radius);
    m_items->AddObject(std::move(marker));
    Draw();
}

void ScanView::RemoveLastMarker() {
    // One item left is the scan itself, which must stay.
    if (m_items->GetItemCount() < 2) return;
    m_items->DeleteItemIndex(m_items->GetItemCount() - 1, true);
    Draw();
}

void ScanView::SetRadius(double radius) {
    // Starts behind the scan. The cast holds only as long as nothing but markers is added after
    // it.
    for (int i = 1; i < m_items->GetItemCount(); ++i)
        static_cast<xMarkerVTK*>(m_items->GetItem(i))->SetOuterSphereRadius(radius);
    Draw();
}
