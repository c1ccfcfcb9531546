/*
 * Lets the user stand a handle on a volume and merges it in. OnStarted makes the shape, a built-in
 * grip or one from an STL file. Until the click, Follow moves it with the mouse over the volumes
 * of a 3D view and notes the one below in m_target. The click creates m_transform; from then on
 * moves and drags go to the base class, and MergeHandle can work. m_handle stays null while there
 * is no shape, so the mouse methods check it.
 */
#include "VexelCAD/tools/voxels/xVolumeAddHandleWidget.h"

#include <QApplication>
#include <QFileDialog>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/tools/base/FaceViewer.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/tools/voxels/PickSurface.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// A grip for two fingers, in mm. It stands on z = 0 and reaches a little into the body.
xPolyDataPtr MakeGrip() {
    constexpr float Width = 12, Thickness = 4, Height = 8, Root = 1;
    std::array<vec3f, 8> corners;
    for (int i = 0; i < 8; ++i) {
        // Goes around each layer: left front, right front, right back, left back, first below and
        // then on top. Corner 6 is (6, 2, 8).
        const bool right = i % 4 == 1 || i % 4 == 2, back = i % 4 > 1, top = i > 3;
        corners[i] = {right ? Width / 2 : -Width / 2, back ? Thickness / 2 : -Thickness / 2, top ? Height : -Root};
    }
    return MakeBlock(corners);
}

/// Moves a shape onto z = 0, with its middle above the origin.
void Stand(xPolyData& mesh) {
    double bounds[6];
    mesh.ComputeBounds();
    mesh.GetBounds(bounds);
    // Bounds of x from 10 to 30, y from 0 to 8 and z from 5 upwards give a foot of (20, 4, 5).
    const vec3f foot(vec3d((bounds[0] + bounds[1]) / 2, (bounds[2] + bounds[3]) / 2, bounds[4]));
    for (vec3f& p : mesh.Points()) p -= foot;
    mesh.PointsModified();
}

}  // namespace

xVolumeAddHandleWidget::xVolumeAddHandleWidget(Model model) : m_model(model) {
    m_params.SetAddHandleEnable(false);
    Bind(m_params.AddHandle, [this] { MergeHandle(); });
    SetHint(QObject::tr("Click where the handle stands. Then move and turn it, and press Add Handle."));
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xVolumeAddHandleWidget::~xVolumeAddHandleWidget() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
}

void xVolumeAddHandleWidget::OnStarted() {
    xPolyDataPtr shape;
    if (m_model == Model::Square) {
        shape = MakeGrip();
    } else {
        const QString file =
            QFileDialog::getOpenFileName(QApplication::activeWindow(), QObject::tr("Open STL"), {}, "STL (*.stl)");
        // Without a shape the tool has nothing to place and ends, whether the user cancels or the
        // file can't be read.
        if (file.isEmpty()) return Finish();
        auto read = xFileUtils::ReadMeshFile(file);
        if (!Succeeded(read, QObject::tr("Open STL"))) return Finish();
        shape = std::move(read->mesh);
        Stand(*shape);
    }
    m_handle = std::make_unique<xMeshLabel>("Handle", TCADObjectType::Generic, -1, shape.get());
    m_handle->SetColor(xColor(0.22f, 0.87f, 0.13f), false);
    // Hidden until Follow finds a volume under the mouse.
    m_handle->SetVisibility(false, false);
    m_parts.Add(*m_handle);
    xDocument::GetDocumentState()->SceneRepaint();
}

bool xVolumeAddHandleWidget::Follow(int x, int y, xViewWidget* view) {
    const auto place = PickSurface(x, y, view);
    const auto* const volume = place ? dynamic_cast<xVolumeLabel*>(place->object) : nullptr;
    m_target = volume ? volume->GetId() : -1;
    if (volume) {
        // It grows towards the viewer.
        vtkNew<vtkTransform> stand;
        FaceViewer(stand, *view, place->point);
        stand->RotateZ(m_params.HandleAngle.Value);
        m_handle->SetTransform(stand);
    }
    m_handle->SetVisibility(volume, false);
    xDocument::GetDocumentState()->SceneRefresh();
    return volume;
}

bool xVolumeAddHandleWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (m_transform) return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    return m_handle && view->IsViewMode3D() && Follow(x, y, view);
}

bool xVolumeAddHandleWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_transform) return xWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    // The click places the handle once more, so that it stands at the clicked point; beside a
    // volume nothing is fixed.
    if (!m_handle || !view->IsViewMode3D() || !Follow(x, y, view)) return false;
    m_transform = std::make_unique<xMeshLabelTransformWidget>(m_handle.get());
    constexpr int All = 15;
    m_transform->SetScaleOptions(All);
    m_parts.Add(*m_transform);
    // Follow, which applies this angle, isn't called any more.
    m_params.SetHandleAngleEnable(false);
    m_params.SetAddHandleEnable(true);
    xDocument::GetDocumentState()->SceneRepaint();
    return true;
}

void xVolumeAddHandleWidget::OnLeave(xViewWidget* view) {
    xWidget::OnLeave(view);
    if (!m_handle || m_transform) return;
    m_handle->SetVisibility(false, false);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xVolumeAddHandleWidget::MergeHandle() {
    xVolumeLabel* const volume = GetVolumeLabelById(m_target);
    if (!volume || !m_transform) return;
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Add Handle"), TUndoEvent::Refresh);
    // Only a merge that succeeds ends the tool, so after a failure the handle is still there for
    // another try.
    if (MergeIntoVolumes({volume}, {m_handle.get()}, QObject::tr("Add Handle"))) Finish();
}

void xVolumeAddHandleWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    // Before the click m_target changes with the mouse, so removing the volume that was last below
    // it ends the tool then, too.
    if (event == TVisualObjectEvent::Removed && id == m_target) Finish();
}
