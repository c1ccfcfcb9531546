/*
 * Lets a cylinder or slot follow the mouse over the surface in a 3D view and cuts it out on
 * release. Place picks the object, point and direction, and UpdatePreview turns them, with size,
 * depth and angle, into two transforms. The cut uses these same transforms, so it matches the
 * preview. Volumes are cut in their voxels, meshes by a boolean difference. A target of -1 means
 * that nothing is aimed at, and hides the preview.
 */
#include "VexelCAD/tools/voxels/xVolumeImpressionWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/tools/voxels/PickSurface.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;

xVolumeImpressionWidget::xVolumeImpressionWidget(bool slot, const xObject* parameters)
    : m_slot(slot),
      m_label(slot ? QObject::tr("Slot Extrusion") : QObject::tr("Cylinder Extrusion")),
      m_shape(xImpressionShape().MakeMesh()) {
    m_parts.Add(m_preview);
    vtkActor* const actor = m_preview.Add(m_shape.get(), xColor(0.22f, 0.87f, 0.13f));
    actor->SetUserTransform(m_stretched);
    SetHint(QObject::tr("Click where the opening goes. Shift and the wheel change its size."));
    m_preview.SetVisibility(false);
    m_params.SetImpressionAngleVisible(slot);
    m_remembered.Keep(m_params.ImpressionSize, "Size");
    m_remembered.Keep(m_params.ImpressionDepth, "Depth");
    m_remembered.Keep(m_params.ImpressionAngle, "Angle");
    // Without parameters, or without the property, the variant is invalid and the default stays.
    if (const QVariant label = parameters ? parameters->GetProperty("Label") : QVariant(); label.isValid())
        m_label = label.toString();
    if (const QVariant size = parameters ? parameters->GetProperty("Size") : QVariant(); size.isValid())
        m_params.ImpressionSize.Value = m_params.ImpressionSize.Clamped(size.toFloat());
    for (params::Number<float>* const value :
         {&m_params.ImpressionSize, &m_params.ImpressionDepth, &m_params.ImpressionAngle})
        value->ChangedCallback = [this](float, float) { UpdatePreview(); };
}

// The shape points along the view unless the switch asks for the surface's normal. A normal of
// length zero is passed over, as no frame can be built on it.
bool xVolumeImpressionWidget::Place(int x, int y, xViewWidget* view) {
    const auto place = PickSurface(x, y, view);
    m_target = place ? place->object->GetId() : -1;
    m_direction = vec3d(view->GetCamera()->GetDirectionOfProjection());
    if (place) m_point = place->point;
    if (place && m_params.NormalToSurface.Value && length2(place->normal) > 0) m_direction = place->normal;
    UpdatePreview();
    return m_target >= 0;
}

void xVolumeImpressionWidget::UpdatePreview() {
    const vec3d z = m_direction;
    // The slot lies along the world's x, or along y where that would be its depth.
    const bool alongX = std::abs(z.x) >= std::max(std::abs(z.y), std::abs(z.z));
    const vec3d reference = alongX ? vec3d(0, 1, 0) : vec3d(1, 0, 0);
    // Taking the part along z out of the reference leaves a right angle, provided z has length 1.
    // For z = (0, 0, 1) this gives x = (1, 0, 0) and y = (0, 1, 0).
    const vec3d x = normalized(reference - z * dot(reference, z)), y = cross(z, x);
    const double frame[16]{x.x, y.x, z.x, m_point.x, x.y, y.y, z.y, m_point.y, x.z, y.z, z.z, m_point.z, 0, 0, 0, 1};
    m_place->SetMatrix(frame);
    // vtkTransform puts later steps before earlier ones by default, so this turns the shape about
    // its own depth axis, not the world's z.
    m_place->RotateZ(m_params.ImpressionAngle.Value);
    // m_place stays free of scaling, because cutting a volume takes radius and depth as separate
    // numbers. Only m_stretched carries the size.
    m_stretched->SetMatrix(m_place->GetMatrix());
    const double radius = m_params.ImpressionSize.Value / 2;
    // A size of 5 gives a radius of 2.5, and a slot is half as wide across: 1.25.
    m_stretched->Scale(radius, m_slot ? radius / 2 : radius, m_params.ImpressionDepth.Value);
    m_preview.SetVisibility(m_target >= 0);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xVolumeImpressionWidget::Stamp(xVolumeLabel* label) {
    const double radius = m_params.ImpressionSize.Value / 2, depth = m_params.ImpressionDepth.Value;
    auto record = std::make_unique<xVolumeLabelPartModifyUndo>(label);
    constexpr int Rim = 6;  // voxels
    // Old voxels are kept before the cut, in a ball that reaches the shape's rim. Size 5 and depth
    // 20 give hypot(2.5, 10), about 10.3 mm, plus the six voxels.
    record->Keep(
        label->GetExtent({.centre = m_point, .radius = std::hypot(radius, depth / 2) + Rim * label->GetMaxSpacing()}));
    if (!label->CreateImpression(m_place, radius, depth, m_slot) || !record->Finish()) {
        xError::ShowError(QObject::tr("The shape doesn't cut anything out of this object."), GetLabel());
        return;
    }
    const auto& history = xDocument::GetUndoManager();
    // Binds both records together, so that undo takes back the voxels and the noted shape at once.
    const xUndoStep step(history.get(), QObject::tr("Window"), TUndoEvent::Refresh);
    history->Add(label, std::move(record));
    history->Add(label, std::make_unique<xVolumeLabelAddImpressionUndo>(
                            label, std::make_shared<xImpressionShape>(m_stretched->GetMatrix())));
    label->Reconstruct();
}

void xVolumeImpressionWidget::Stamp(xMeshLabel* label) {
    const auto cutter = xImpressionShape(m_stretched->GetMatrix()).MakeMesh();
    // The cutter is made in world coordinates, but the mesh is cut in its own.
    cutter->TransformPoints(label->GetInverseTransform(), false);
    Apply(label, [&](xPolyData& mesh, Job& job) {
        return xMeshLibrary::Combine(&mesh, cutter.get(), BooleanDifference, job);
    });
}

bool xVolumeImpressionWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    return view->IsViewMode3D() && Place(x, y, view);
}

bool xVolumeImpressionWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    m_dragging = view->IsViewMode3D() && Place(x, y, view);
    return m_dragging;
}

bool xVolumeImpressionWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    // The drag ends here even when nothing is hit. The object is looked up by id, and if it is
    // gone both casts give null and nothing is cut.
    if (!std::exchange(m_dragging, false) || m_target < 0) return false;
    xVisualObject* const object = m_document->GetVisualObjectById(m_target);
    if (auto* const volume = dynamic_cast<xVolumeLabel*>(object)) Stamp(volume);
    if (auto* const mesh = dynamic_cast<xMeshLabel*>(object)) Stamp(mesh);
    m_target = -1;
    UpdatePreview();
    return true;
}

bool xVolumeImpressionWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    // Three wheel steps with Shift at a step of 0.5 turn a diameter of 5 into 6.5.
    const auto turned = [&](const params::Number<float>& number) {
        return number.Value + static_cast<float>(steps) * number.Step;
    };
    if (keys == TModifierKeys::Shift)
        m_params.SetImpressionSizeEmit(turned(m_params.ImpressionSize), true);
    else if (keys == TModifierKeys::Control)
        m_params.SetImpressionDepthEmit(turned(m_params.ImpressionDepth), true);
    else if (keys == TModifierKeys::ShiftControl)
        m_params.SetImpressionAngleEmit(turned(m_params.ImpressionAngle), true);
    else
        return false;
    return true;
}

void xVolumeImpressionWidget::OnLeave(xViewWidget*) {
    // During a drag the target stays, so leaving the view for a moment doesn't lose it.
    if (m_dragging) return;
    m_target = -1;
    UpdatePreview();
}
