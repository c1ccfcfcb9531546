/*
 * Keeps an entry for each slice view: the holes found in the layer it shows, a picture that
 * colours them, and a flag for each hole that is chosen. Repaint events create the entries. A
 * moved plane or a changed volume sends them through Detect again, which paints the picture
 * afresh. The mouse handlers and the Select buttons only change flags and the hovered number, then
 * repaint. Number 0 stands for all that is no hole and is never chosen. Fill at last writes the
 * chosen holes into the voxels as one undo record.
 */
#include "VexelCAD/tools/voxels/xVolumeFillHoles2DWidget.h"

#include <vtkImageProperty.h>
#include <vtkImageSliceMapper.h>
#include <vtkPlane.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/tools/voxels/DrawInSlice.h"
#include "VexelCAD/views/x2DViewWidget.h"

using ml::vec3d;

namespace {

/// A click may move by so many pixels, squared.
constexpr int clickRange = 100;

// Image origin, spacing and indices hold in the volume's own frame, so points from a view must
// pass through here first.
vec3d ToVolume(const xVolumeLabel& label, const vec3d& point) {
    vec3d own;
    label.GetInverseTransform()->TransformPoint(point.data(), own.data());
    return own;
}

}  // namespace

xVolumeFillHoles2DWidget::xVolumeFillHoles2DWidget(const xVolumeLabel* label) : m_id(label->GetId()) {
    m_params.SelectAllSagittal.InvokeCallback = [this] { Select(0); };
    m_params.SelectAllCoronal.InvokeCallback = [this] { Select(1); };
    m_params.SelectAllAxial.InvokeCallback = [this] { Select(2); };
    m_params.ClearSelection.InvokeCallback = [this] { Select(-1); };
    SetHint(QObject::tr("Click holes in the slices, then press Fill."));
    m_params.Fill.InvokeCallback = [this] { Fill(); };
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    xDocument::GetInputMode()->NotifyEnableDisableRotations(nullptr, false);
    // There is no entry yet, so this greys out the buttons until a first Repaint brings one.
    Update();
}

// The views hold callbacks with this pointer and the actors of the entries, so both are taken back
// before the map goes.
xVolumeFillHoles2DWidget::~xVolumeFillHoles2DWidget() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    if (const auto& input = xDocument::GetInputMode()) input->NotifyEnableDisableRotations(nullptr, true);
    for (const auto& [view, slice] : m_slices) {
        view->UnregisterLambda(this);
        view->RemoveActor(slice.actor);
    }
}

// The reference stays valid while other views are added, since a std::map doesn't move its
// elements.
xVolumeFillHoles2DWidget::Slice& xVolumeFillHoles2DWidget::Add(xView* view) {
    Slice& slice = m_slices[view];
    slice.axis = GetSliceAxis(view);
    vtkNew<vtkImageSliceMapper> mapper;
    // The mapper gets the image once. Detect later refills the same object instead of making a new
    // one.
    mapper->SetInputData(slice.picture);
    mapper->SetOrientation(slice.axis);
    slice.actor->SetMapper(mapper);
    slice.actor->PickableOff();
    slice.actor->GetProperty()->SetInterpolationTypeToNearest();
    // The lookup would create an empty entry for a view that was erased, so the callback has to be
    // unregistered before the entry goes.
    view->RegisterLambda(this, [this, view](vtkPlane*) {
        Detect(view, m_slices[view]);
        Update();
    });
    return slice;
}

void xVolumeFillHoles2DWidget::Detect(xView* view, Slice& slice) {
    const xVolumeLabel* const label = GetVolumeLabelById(m_id);
    if (!label) return;
    vtkImageData* const volume = label->GetVolume();
    const vec3d origin = ToVolume(*label, vec3d(view->GetPlane()->GetOrigin()));
    // Rounds to the nearest layer: with origin 0 and spacing 0.5, a plane at 7.3 gives 14.6 and so
    // layer 15.
    const int index = static_cast<int>(
        std::lround((origin[slice.axis] - volume->GetOrigin()[slice.axis]) / volume->GetSpacing()[slice.axis]));
    // Moves within a layer keep the user's selection. Whoever changes the voxels must reset the
    // holes first, or this returns with the old ones.
    if (slice.holes && slice.index == index) return;
    slice.index = index;
    slice.holes.emplace(volume, slice.axis, index);
    // Flags are indexed by hole number, hence one more than the count. In a view of the axis that
    // has the selection, a new layer starts with all holes chosen, elsewhere with none.
    slice.selected.assign(slice.holes->count + 1, slice.axis == m_axis);
    slice.selected[0] = 0;
    slice.hovered = 0;

    // The picture is one voxel thick along the axis: width and height go to y and z for axis 0, to
    // x and z for axis 1, to x and y for axis 2.
    int size[3]{slice.holes->width, slice.holes->height, slice.holes->height};
    if (slice.axis == 0) size[1] = slice.holes->width;
    size[slice.axis] = 1;
    double corner[3];
    volume->GetOrigin(corner);
    corner[slice.axis] += index * volume->GetSpacing()[slice.axis];
    slice.picture->SetDimensions(size);
    slice.picture->SetSpacing(volume->GetSpacing());
    slice.picture->SetOrigin(corner);
    slice.picture->AllocateScalars(VTK_UNSIGNED_CHAR, 4);
    // The picture lies in the volume's frame, and the label's transform brings it to where the
    // volume is shown.
    slice.actor->SetUserTransform(label->GetTransform());
    slice.actor->SetVisibility(slice.holes->count > 0);
    Paint(slice);
}

// Numbers and pixels are walked in step, so the picture must have the size of the same detection.
// Chosen holes are green, others red. The hovered one is more opaque, 178 of 255 against 102, and
// number 0 is fully transparent.
void xVolumeFillHoles2DWidget::Paint(Slice& slice) const {
    auto* pixel = static_cast<std::array<unsigned char, 4>*>(slice.picture->GetScalarPointer());
    for (const int hole : slice.holes->numbers) {
        const unsigned char alpha = hole == slice.hovered ? 178 : 102;
        const bool chosen = slice.selected[hole];
        *pixel++ = {static_cast<unsigned char>(chosen ? 0 : 255), static_cast<unsigned char>(chosen ? 255 : 0), 0,
                    hole == 0 ? static_cast<unsigned char>(0) : alpha};
    }
    // VTK can't notice writes through the raw pointer, and would go on showing the old picture.
    slice.picture->Modified();
}

void xVolumeFillHoles2DWidget::Update() {
    std::array<bool, 3> any{};
    bool selected = false;
    for (auto& [view, slice] : m_slices) {
        if (!slice.holes) continue;
        any[slice.axis] = slice.holes->count > 0;
        selected = selected || std::ranges::find(slice.selected, 1) != slice.selected.end();
    }
    m_params.SetSelectAllSagittalEnable(any[0]);
    m_params.SetSelectAllCoronalEnable(any[1]);
    m_params.SetSelectAllAxialEnable(any[2]);
    m_params.SetFillEnable(selected);
    m_params.SetClearSelectionEnable(selected);
    xDocument::GetDocumentState()->SceneRefresh();
}

// With -1 no axis matches, so every flag is cleared, while m_axis keeps its value for layers
// detected later.
void xVolumeFillHoles2DWidget::Select(int axis) {
    if (axis >= 0) m_axis = axis;
    for (auto& [view, slice] : m_slices) {
        if (!slice.holes) continue;
        std::fill(slice.selected.begin() + 1, slice.selected.end(), slice.axis == axis);
        Paint(slice);
    }
    Update();
}

void xVolumeFillHoles2DWidget::Hover(xView* over, int hole) {
    bool changed = false;
    for (auto& [view, slice] : m_slices) {
        const int now = view == over ? hole : 0;
        // Views other than the one under the mouse fall back to 0. Only a changed number costs a
        // repaint.
        if (!slice.holes || std::exchange(slice.hovered, now) == now) continue;
        Paint(slice);
        changed = true;
    }
    if (changed) xDocument::GetDocumentState()->SceneRefresh();
}

bool xVolumeFillHoles2DWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    const auto found = m_slices.find(view);
    const xVolumeLabel* const label = GetVolumeLabelById(m_id);
    // While the button is down the hovered hole stays as it was, so the release acts on the hole
    // that was pressed.
    if (m_dragging || found == m_slices.end() || !found->second.holes || !label) return false;
    const Slice& slice = found->second;
    int index[3];
    const vec3d point = ToVolume(*label, static_cast<x2DViewWidget*>(view)->PickedWorldPoint(x, y));
    const bool inside = xVolumeLibrary::Point2Index(label->GetVolume(), point.data(), index);
    // Picks the two indices that lie in the slice: y and z for axis 0, x and z for axis 1, x and y
    // for axis 2.
    Hover(view, inside ? slice.holes->At(index[slice.axis == 0], index[slice.axis == 2 ? 1 : 2]) : 0);
    return slice.hovered > 0;
}

bool xVolumeFillHoles2DWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // OnMouseMove refuses to look for a hole during a drag, so the flag is set only after it.
    m_dragging = false;
    const bool over = OnMouseMove(x, y, x, y, keys, view);  // a pen comes without moving first
    m_dragging = true;
    m_pressed = {x, y};
    return over;
}

bool xVolumeFillHoles2DWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    m_dragging = false;
    const QPoint moved = QPoint(x, y) - m_pressed;
    const auto found = m_slices.find(view);
    // A move of 7 by 7 pixels gives 98 and still counts as a click, 6 by 8 gives 100 and doesn't.
    if (found == m_slices.end() || found->second.hovered == 0 || QPoint::dotProduct(moved, moved) >= clickRange)
        return false;
    Slice& slice = found->second;
    // A click in a view of another axis takes the selection there. Select(-1) clears this view
    // too, so its flags are saved and put back.
    if (std::exchange(m_axis, slice.axis) != slice.axis) {
        const std::vector<char> kept = slice.selected;
        Select(-1);
        slice.selected = kept;
    }
    slice.selected[slice.hovered] ^= 1;
    Paint(slice);
    Update();
    return true;
}

void xVolumeFillHoles2DWidget::OnLeave(xViewWidget*) {
    Hover(nullptr, 0);
}

void xVolumeFillHoles2DWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    if (GetSliceAxis(view) < 0) return;
    if (event == TViewEvent::Closed) {
        view->UnregisterLambda(this);
        view->RemoveActor(m_slices[view].actor);
        m_slices.erase(view);
    }
    if (event != TViewEvent::Repaint) return;
    const auto found = m_slices.find(view);
    Slice& slice = found == m_slices.end() ? Add(view) : found->second;
    // Serves a new entry as well as one whose detection found no volume.
    if (!slice.holes) {
        Detect(view, slice);
        Update();
    }
    view->AddActor(slice.actor, TRenderingLayer::Overlay, TActorProperties::Unchanged, 1, false);
}

void xVolumeFillHoles2DWidget::Fill() {
    xVolumeLabel* const label = GetVolumeLabelById(m_id);
    if (!label) return;
    auto record = std::make_unique<xVolumeLabelPartModifyUndo>(label);
    const int* const size = label->GetVolume()->GetDimensions();
    for (const auto& [view, slice] : m_slices) {
        if (!slice.holes || std::ranges::find(slice.selected, 1) == slice.selected.end()) continue;
        VoxelExtent extent(0, size[0] - 1, 0, size[1] - 1, 0, size[2] - 1);
        // Narrows the box to the one layer: for axis 2 and layer 40, z runs from 40 to 40 and x
        // and y over their full size. It must be kept before the voxels change.
        extent[2 * slice.axis] = extent[2 * slice.axis + 1] = slice.index;
        record->Keep(extent);
        xVolumeLibrary::FillSliceHoles(label->GetVolume(), slice.axis, slice.index, *slice.holes, slice.selected,
                                       label->GetObtainedByThreshold() ? 10 : 0.1);
    }
    if (!record->Finish()) return;
    xDocument::GetUndoManager()->PushPop(label, std::move(record), GetLabel(), TUndoEvent::Refresh);
    label->Reconstruct();
}

void xVolumeFillHoles2DWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    if (event == TVisualObjectEvent::Removed && id == m_id) Finish();
}

// Hole numbers are worthless once the shape has changed. The reset gets Detect past its check for
// the same layer.
void xVolumeFillHoles2DWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object,
                                                       TVisualObjectProperty property) {
    if (object->GetId() != m_id || property != TVisualObjectProperty::Mesh) return;
    for (auto& [view, slice] : m_slices) {
        slice.holes.reset();
        Detect(view, slice);
    }
    Update();
}
