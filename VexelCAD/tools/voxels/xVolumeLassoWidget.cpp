#include "VexelCAD/tools/voxels/xVolumeLassoWidget.h"

#include <vtkCellArray.h>
#include <vtkProperty.h>

#include "VexelCAD/document/drawing/LineMappers.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/tools/voxels/ExtentAround.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;

namespace {

const QString settings = "CONTOURING_DRAW", operation = "Operation";

}  // namespace

xVolumeLassoWidget::xVolumeLassoWidget(const xVolumeLabel* label)
    : xWidget(false), m_fixed(label ? label->GetId() : -1), m_adds(ReadIntegerSetting(settings, operation, 0) == 0) {
    const auto mapper = MakeLineMapper3D();
    mapper->SetInputData(m_line);
    mapper->ScalarVisibilityOff();
    m_actor->SetMapper(mapper);
    m_actor->PickableOff();
    m_actor->GetProperty()->LightingOff();
    m_params.Add.InvokeCallback = [this] { SetMode(true, false); };
    m_params.Remove.InvokeCallback = [this] { SetMode(false, false); };
    m_params.DeleteSagittal.InvokeCallback = [this] { DeleteContours(TViewMode::Sagittal); };
    m_params.DeleteCoronal.InvokeCallback = [this] { DeleteContours(TViewMode::Coronal); };
    m_params.DeleteAxial.InvokeCallback = [this] { DeleteContours(TViewMode::Axial); };
    SetMode(m_adds, false);
    SetHint(QObject::tr("Draw around a place in a slice."));
}

xVolumeLassoWidget::~xVolumeLassoWidget() {
    WriteIntegerSetting(settings, operation, m_adds ? 0 : 1);
    if (m_view) m_view->RemoveActor(m_actor);
}

void xVolumeLassoWidget::SetMode(bool adds, bool turned) {
    m_adds = adds;
    m_turned = turned;
    m_params.SetAddState(Adds());
    m_params.SetRemoveState(!Adds());
    m_actor->GetProperty()->SetColor(Adds() ? 0 : 1, Adds() ? 1 : 0, 0);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xVolumeLassoWidget::SetOutline(std::vector<vec3d> outline) {
    m_outline = std::move(outline);
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> lines;
    m_line->Initialize();
    if (m_outline.size() > 1 && m_view) {
        // Before all that is drawn on the slice itself.
        const vec3d front = vec3d(m_view->GetCamera()->GetDirectionOfProjection()) * -0.5;
        lines->InsertNextCell(static_cast<int>(m_outline.size() + 1));
        for (const vec3d& p : m_outline) lines->InsertCellPoint(points->InsertNextPoint((p + front).data()));
        lines->InsertCellPoint(0);
    }
    m_line->SetPoints(points);
    m_line->SetLines(lines);
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xVolumeLassoWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    SetMode(m_adds, keys == TModifierKeys::Control);  // a dialog may have heard that the key was released
    auto* const slice = dynamic_cast<x2DViewWidget*>(view);
    if (!slice || !slice->ShowsWorld()) return false;
    const vec3d place = slice->PickedWorldPoint(x, y);
    const xVolumeLabel* const target = FindVolumeAt(GetVolumesToDraw(m_fixed), place);
    if (!target) return false;
    m_target = target->GetId();
    if (m_view && m_view != slice) m_view->RemoveActor(m_actor);
    m_view = slice;
    m_actor->GetProperty()->SetLineWidth(static_cast<float>(2 * view->GetPixelRatio()));
    view->AddActor(m_actor, TRenderingLayer::Overlay, TActorProperties::Unchanged, 1, true);
    SetOutline({place});
    return true;
}

bool xVolumeLassoWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (m_outline.empty()) return false;
    if (view != m_view) return true;
    const vec3d place = m_view->PickedWorldPoint(x, y);
    if (distance(place, m_outline.back()) < 0.05) return true;
    std::vector<vec3d> outline = std::move(m_outline);
    outline.push_back(place);
    SetOutline(std::move(outline));
    return true;
}

bool xVolumeLassoWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (m_outline.empty()) return false;
    Accept();
    return true;
}

void xVolumeLassoWidget::Accept() {
    const std::vector<vec3d> outline = m_outline;
    SetOutline({});
    xVolumeLabel* const label = GetVolumeLabelById(m_target);
    if (!label || outline.size() < 3) return;
    Draw(Adds() ? PolygonPrism::Edit::Add : PolygonPrism::Edit::Remove, outline, *m_view, *label, GetLabel());
}

void xVolumeLassoWidget::DeleteContours(TViewMode mode) {
    const xScene* const scene = xDocumentContext::Get().scene;
    const auto* const slice = dynamic_cast<x2DViewWidget*>(scene ? scene->GetView(mode) : nullptr);
    if (!slice) return;
    const QString step = m_params.DeleteContours.Text;
    const xUndoStep all(xDocument::GetUndoManager().get(), step, TUndoEvent::Refresh);
    const vec3d place(slice->GetPlane()->GetOrigin()), normal(slice->GetPlane()->GetNormal());
    for (xVolumeLabel* const label : GetVolumesToDraw(m_fixed)) {
        double bounds[6];
        label->GetTransformedBounds(bounds);
        const vec3d low(bounds[0], bounds[2], bounds[4]), high(bounds[1], bounds[3], bounds[5]);
        const vec3d middle = (low + high) / 2;
        const double reach = distance(low, high) / 2, away = dot(place - middle, normal);
        if (std::abs(away) > reach) continue;
        const auto [centre, x, y, z] = ml::frame::upright(middle + normal * away, normal);
        Draw(PolygonPrism::Edit::Remove,
             {centre - x * reach - y * reach, centre + x * reach - y * reach, centre + x * reach + y * reach,
              centre - x * reach + y * reach},
             *slice, *label, step);
    }
}

void xVolumeLassoWidget::Draw(PolygonPrism::Edit edit, const std::vector<vec3d>& outline, const x2DViewWidget& slice,
                              xVolumeLabel& label, const QString& step) {
    const vec3d normal = normalized(vec3d(slice.GetPlane()->GetNormal()));
    // The slices of the CT may be thicker than those of the volume.
    const double half = std::max(slice.GetSliceSpacing(), label.GetMinSpacing()) / 2 + label.GetMaxSpacing() / 4;
    const double reach = half + 2 * label.GetMaxSpacing();
    PolygonPrism prism(outline, outline.front(), normal, 2 * reach, label.GetMinSpacing());
    prism.SetHeights(-half, half);
    std::vector<ml::vec3f> own(outline.begin(), outline.end());
    for (ml::vec3f& p : own) label.GetInverseTransform()->TransformPoint(p.data(), p.data());
    const VoxelExtent extent = ExtentAround(*label.GetVolume(), own, reach);
    auto record = std::make_unique<xVolumeLabelPartModifyUndo>(&label);
    record->Keep(extent);
    prism.Apply(edit, label, *label.GetVolume(), extent);
    label.ApplyVolumeMask(extent);
    if (!record->Finish()) return;
    xDocument::GetUndoManager()->PushPop(&label, std::move(record), step, TUndoEvent::Refresh);
    label.Reconstruct();
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xVolumeLassoWidget::OnKeyPress(int key, bool autoRepeat, TModifierKeys, xViewWidget*) {
    if (autoRepeat) return false;
    if (key == Qt::Key_Control) SetMode(m_adds, true);
    if (key == Qt::Key_Return && !m_outline.empty()) Accept();
    if (key == Qt::Key_Escape && !m_outline.empty()) SetOutline({});
    return key == Qt::Key_Control || key == Qt::Key_Return || key == Qt::Key_Escape;
}

bool xVolumeLassoWidget::OnKeyRelease(int key, bool autoRepeat, TModifierKeys, xViewWidget*) {
    if (autoRepeat || key != Qt::Key_Control) return false;
    SetMode(m_adds, false);
    return true;
}

void xVolumeLassoWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    if (view != m_view) return;
    if (event == TViewEvent::Repaint)
        view->AddActor(m_actor, TRenderingLayer::Overlay, TActorProperties::Unchanged, 1, true);
    if (event != TViewEvent::Closed) return;
    view->RemoveActor(m_actor);
    m_view = nullptr;
    m_outline.clear();
}
