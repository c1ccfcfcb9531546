/*
 * Lets the user paint an area on the surface of one volume and offset the volume there. Begin lays
 * a fresh painting area over a surface label made from the volume's mesh and transform, and Offset
 * hands the painted scalars and that same mesh to OffsetArea. When the volume's mesh changes,
 * Begin runs again, so a painted area isn't used with a later surface. The volume is kept by id
 * and looked up at each use, because it can be removed while the tool is open.
 */
#include "VexelCAD/tools/voxels/xVolumeOffsetByBrushWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/base/OwnLength.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/tools/voxels/OffsetArea.h"

xVolumeOffsetByBrushWidget::xVolumeOffsetByBrushWidget(xVolumeLabel* label) : m_id(label->GetId()) {
    m_remembered.Keep(m_params.ToolSize, "ToolSize");
    m_remembered.Keep(m_params.Offset, "Offset");
    m_remembered.Keep(m_params.OffsetTransition, "OffsetTransition");
    m_params.SetCloseHoleVisible(false);
    m_params.SetSaveCutPartVisible(false);
    m_params.SetSaveOffsetPartVisible(false);
    m_params.Cut.Label = QObject::tr("Offset");
    // The area takes half the tool size, here and in Begin: a size of 6 is passed on as 3. The
    // callbacks go through m_area when they run, so they still reach the right area after Begin
    // has replaced it.
    m_params.ToolSize.ChangedCallback = [this](float size, float) { m_area->SetToolSize(size / 2); };
    m_params.FromView.ChangedCallback = [this](bool on, bool) {
        m_area->SetMode(on ? TAreaSelectionMode::FromView : TAreaSelectionMode::Brush);
    };
    m_params.ClearArea.InvokeCallback = [this] { m_area->ClearSelection(); };
    m_params.Invert.InvokeCallback = [this] { m_area->InvertSelection(); };
    m_params.SelectAll.InvokeCallback = [this] { m_area->SelectAll(); };
    Bind(m_params.Cut, [this] { Offset(); });
    SetHint(QObject::tr("Paint over what to push out. With Control the brush wipes."));
    Begin();
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xVolumeOffsetByBrushWidget::~xVolumeOffsetByBrushWidget() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
}

void xVolumeOffsetByBrushWidget::Begin() {
    const xVolumeLabel* const label = GetVolumeLabelById(m_id);
    if (!label) return;
    // What was painted belongs to the surface before.
    if (m_area) xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
    // The old area was built on a raw pointer to m_surface, so it leaves m_parts and is destroyed
    // before the surface under it is replaced.
    m_parts.Remove(m_area.get());
    m_area.reset();
    m_surface = std::make_unique<xMeshLabel>(QString(), label->GetType(), -1, label->GetMesh());
    m_surface->SetTransform(label->GetTransform());
    m_area = std::make_unique<xAreaSelectionWidget>(
        m_surface.get(), this, m_params.FromView.Value ? TAreaSelectionMode::FromView : TAreaSelectionMode::Brush);
    m_parts.Add(*m_area);
    m_area->SetToolSize(m_params.ToolSize.Value / 2);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xVolumeOffsetByBrushWidget::Offset() {
    xVolumeLabel* const label = GetVolumeLabelById(m_id);
    if (!label || !m_area->IsSelectionValid()) return;
    // The sign follows flipped intensities: 20 values per mm become -20.
    const double valuesPerMm = label->GetValuesPerMm() * (label->GetFlipIntensities() ? -1 : 1);
    ApplyToVolumes({label}, GetLabel(), [&](vtkImageData& volume, Job& job) {
        return OffsetArea(volume, valuesPerMm, *m_surface->GetMesh(), m_area->GetScalars(),
                          OwnLength(*label, m_params.Offset.Value), OwnLength(*label, m_params.OffsetTransition.Value),
                          job);
    });
}

bool xVolumeOffsetByBrushWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    if (keys != TModifierKeys::Shift) return false;
    // One wheel step changes the size by two steps of the parameter: with a Step of 0.5, one notch
    // adds 1.
    m_params.SetToolSizeEmit(m_params.ToolSize.Value + static_cast<float>(2 * steps) * m_params.ToolSize.Step, true);
    return true;
}

void xVolumeOffsetByBrushWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    if (event == TVisualObjectEvent::Removed && id == m_id) Finish();
}

void xVolumeOffsetByBrushWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object,
                                                         TVisualObjectProperty property) {
    // Begin destroys the area and its surface, so it goes through dispatch and isn't called from
    // within the notification.
    if (object->GetId() == m_id && property == TVisualObjectProperty::Mesh) dispatch([this] { Begin(); });
}
