/*
 * Turns mouse strokes in slices and 3D views into local changes of a volume's voxels. A mouse
 * event is picked to a volume and a place, the pressed keys and settings make a touch of it, and
 * the touch is recorded for undo, applied to the voxels and passed to a live surface that follows
 * the stroke. The stroke object lives from press to release, and while it does, the shown surface
 * belongs to the same volume. On release the undo record is handed over and the whole surface is
 * computed from a copy of the voxels; the next stroke discards that work if it is still pending.
 * Changed voxels gather until the cursor is shown, which picks the views to redraw.
 */
#include "VexelCAD/tools/voxels/xVolumeBrushWidget.h"

#include <vtkPlane.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/tools/voxels/PickSurface.h"
#include "VexelCAD/views/x2DViewWidget.h"

using ml::vec3d;
using enum TVolumeBrushFilter;

namespace {

// What differs between the brushes outside the voxel work: the name, the group under which
// settings are stored, and whether there is a strength to show, load and save.
struct Kind {
    const char *label, *settings;
    bool strength;
};

// The second string is a storage key, so changing it loses the values a user has saved. The Smooth
// entry is also read by other brushes, which borrow its size and strength for Shift and Control.
Kind GetKind(TVolumeBrushFilter filter) {
    switch (filter) {
        case Add:
            return {"Add", "Volume_Add", true};
        case Remove:
            return {"Remove", "Volume_Remove", true};
        case Fill:
            return {"Fill", "Volume_Fill", true};
        case Paint:
            return {"Paint", "Volume_Paint", false};
        case Erase:
            return {"Erase", "Volume_Erase", false};
        case Paint2D:
            return {"Paint 2D", "Volume_Paint2D", false};
        case Erase2D:
            return {"Erase 2D", "Volume_Erase2D", false};
        case Scrape:
            return {"Scrape", "Volume_Scrape", true};
        case HUBrush:
            return {"HU Brush", "Volume_Threshold2D", false};
        case TVolumeBrushFilter::Pull:
            return {"Local Deformation", "LocalGeometryTransform", false};
        default:
            return {"Smooth", "Volume_Smooth", true};
    }
}

/// From blue for a weak brush to red for a strong one.
xColor StrengthColor(double share) {
    // Each rise goes from 0 to 1 over one quarter of the range. A share of 0.25 gives place 1 and
    // cyan (0, 1, 1), 0.5 gives place 2 and green (0, 1, 0), and 0.75 gives place 3 and yellow (1,
    // 1, 0).
    const double place = 4 * share;
    const auto rise = [&](double from) { return static_cast<float>(std::clamp(place - from, 0., 1.)); };
    return {rise(2), std::min(rise(0), 1 - rise(3)), 1 - rise(1)};
}

// Turns the strength setting into the strength of a touch, with 1 as the least: 50 gives 10, while
// 5 and all below give 1. Scrape replaces this value by a fraction.
double Passes(double strength) {
    return std::max(1., strength * 0.2);
}

vec3d Ray(xViewWidget* view) {
    return vec3d(view->GetCamera()->GetDirectionOfProjection());
}

/// What the CT holds at a place; empty beside it.
std::optional<double> GetVoxel(vtkImageData* image, const vec3d& place) {
    int index[3];
    for (int axis = 0; axis < 3; ++axis) {
        // Rounds to the nearest voxel centre, so a place up to about half a voxel outside still
        // finds the border voxel. With origin 0 and spacing 0.5, the coordinate 1.3 gives 2.6 and
        // index 3, and -0.2 gives -0.4 and index 0. Only origin and spacing are used, so the image
        // has to lie along the world axes.
        index[axis] =
            static_cast<int>(std::lround((place[axis] - image->GetOrigin()[axis]) / image->GetSpacing()[axis]));
        if (index[axis] < 0 || index[axis] >= image->GetDimensions()[axis]) return {};
    }
    return image->GetScalarComponentAsDouble(index[0], index[1], index[2], 0);
}

/// Into the body, as the surface lies on average around a place.
vec3d Inwards(const xVolumeLabel& label, const vec3d& place, double radius) {
    // Adds the gradient at the place to those at up to four points around it, so that a small bump
    // doesn't tilt the result. A probe that finds no surface adds nothing. The sum points out of
    // the body, hence the minus at the end.
    vec3d sum = label.VoxelGradient(place);
    const auto [origin, x, y, out] = ml::frame::upright(place, sum);
    for (const vec3d& side : {x, -x, y, -y}) {
        // Beside a bend the surface isn't where the plane is.
        const vec3d start = origin + side * (radius * 0.7) + out * radius;
        if (const auto hit = label.FirstHit(start, -out)) sum += label.VoxelGradient(*hit);
    }
    return -normalized(sum);
}

}  // namespace

// Holds a share in the object, so the raw label pointer stays valid for the stroke even if the
// document lets go of the volume. The label is read from the object and the record is made from
// the label, so the members have to be declared in that order. The cast needs a target that really
// is a volume label.
xVolumeBrushWidget::Stroke::Stroke(std::shared_ptr<xVisualObject> target, const QString& name)
    : object(std::move(target)),
      label(static_cast<xVolumeLabel*>(object.get())),
      step(xDocument::GetUndoManager().get(), name, TUndoEvent::Refresh),
      record(std::make_unique<xVolumeLabelPartModifyUndo>(label)) {}

// Keeps the id of a given label and not its pointer, so the removal of that label can be
// recognised later. An id of -1 means that the brush isn't bound to one volume.
xVolumeBrushWidget::xVolumeBrushWidget(TVolumeBrushFilter filter, const xVolumeLabel* label)
    : xWidget(false), m_filter(filter), m_fixed(label ? label->GetId() : -1) {
    const bool byImage = filter == HUBrush;
    m_params.SetToolStrengthVisible(GetKind(filter).strength);
    m_params.SetToolInnerSizeVisible(byImage);
    m_params.SetToolUpperThresholdVisible(byImage);
    m_params.SetToolLowerThresholdVisible(byImage);
    SetHint(filter == TVolumeBrushFilter::Pull
                ? QObject::tr("Pull at the surface. Shift and the wheel change the size.")
                : QObject::tr("Stroke over the body. Shift and the wheel change the size."));
    // Comes before the callbacks are set, so that loading can't call ShowCursor or ShowTaken on a
    // half-built tool.
    ReadSettings();
    m_params.ToolSize.ChangedCallback = [this](float, float) { ShowCursor(); };
    m_params.ToolInnerSize.ChangedCallback = [this](float, float) { ShowCursor(); };
    m_params.ToolStrength.ChangedCallback = [this](float, float) { ShowCursor(); };
    m_params.ToolLowerThreshold.ChangedCallback = [this](int lower, int) {
        // Together with the next callback this keeps the lower threshold at least 1 below the
        // upper one by pushing the other along. With an upper value of 1200, a new lower value of
        // 1300 moves the upper to 1301.
        if (lower >= m_params.ToolUpperThreshold.Value) m_params.SetToolUpperThresholdEmit(lower + 1, false);
        // The view is null once the mouse has left, and then there is no place to preview.
        if (m_mouse.view) ShowTaken(m_mouse.view);
    };
    m_params.ToolUpperThreshold.ChangedCallback = [this](int upper, int) {
        if (upper <= m_params.ToolLowerThreshold.Value) m_params.SetToolLowerThresholdEmit(upper - 1, false);
        if (m_mouse.view) ShowTaken(m_mouse.view);
    };
    constexpr int Rest = 100;  // ms
    // Each start begins the wait anew, so the 3D views are redrawn once the changes in a slice
    // have paused, not after each mouse move.
    m_rest.setSingleShot(true);
    m_rest.setInterval(Rest);
    m_rest.callOnTimeout([] { xDocument::GetDocumentState()->SceneRefresh(TViewMode::View3D); });
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

// The order matters. Listening stops first, so that what follows isn't reported back to a tool
// that is going away. Finishing the stroke still needs the shown surface and asks for a new one,
// which DropSurface then cancels, because its callbacks hold this tool. Only after that is the
// shown surface given up, with the member already null while it is destroyed.
xVolumeBrushWidget::~xVolumeBrushWidget() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    for (xView* const view : m_views) view->UnregisterLambda(this);
    FinishStroke();
    DropSurface();
    const auto shown = std::exchange(m_shown, nullptr);  // gets its whole surface
    WriteSettings();
}

QString xVolumeBrushWidget::GetLabel() const {
    return QObject::tr(GetKind(m_filter).label);
}

// The present value of a control is passed along as the one to use when nothing is stored. The
// keys have to match those in WriteSettings. The upper threshold read here lasts until
// SetThresholdRange sets it to the top of the image's range; the lower one is kept if it fits.
void xVolumeBrushWidget::ReadSettings() {
    const Kind kind = GetKind(m_filter);
    const auto read = [&](const char* key, float value) {
        return m_document->ReadContextFloatSetting(kind.settings, key, value);
    };
    m_params.SetToolSizeEmit(read("ToolSize", m_params.ToolSize.Value), false);
    if (kind.strength) m_params.SetToolStrengthEmit(read("ToolStrength", m_params.ToolStrength.Value), false);
    if (m_filter != HUBrush) return;
    m_params.SetToolInnerSizeEmit(read("ToolInnerSize", m_params.ToolInnerSize.Value), false);
    m_params.SetToolUpperThresholdEmit(static_cast<int>(read("ToolUpperThreshold", 3000)), false);
    m_params.SetToolLowerThresholdEmit(static_cast<int>(read("ToolLowerThreshold", 1200)), false);
}

// Fits both thresholds to the values of the CT, with the top capped at 5000. An image from 0 to
// 800 gives the range 0 to 800, sets the upper threshold to 800 and moves a lower one of 1200 to
// 799. An upper threshold at its maximum counts as no limit in MakeTouch, so the brush starts out
// open at the top.
void xVolumeBrushWidget::SetThresholdRange(vtkImageData* image) {
    constexpr double Most = 5000;
    const int low = static_cast<int>(image->GetScalarRange()[0]);
    const int high = static_cast<int>(std::min(image->GetScalarRange()[1], Most));
    for (params::Number<int>* const threshold : {&m_params.ToolUpperThreshold, &m_params.ToolLowerThreshold}) {
        threshold->Min = low;
        threshold->Max = high;
    }
    m_params.ToolUpperThreshold.Value = high;
    m_params.ToolLowerThreshold.Value = std::max(low, std::min(m_params.ToolLowerThreshold.Value, high - 1));
    // The fields above were written directly, so the controls have to be told about the new range
    // and value.
    m_params.NotifyToolUpperThresholdAllChanged();
    m_params.NotifyToolLowerThresholdAllChanged();
}

void xVolumeBrushWidget::WriteSettings() const {
    const Kind kind = GetKind(m_filter);
    const auto write = [&](const char* key, auto value) {
        m_document->WriteContextFloatSetting(kind.settings, key, static_cast<float>(value));
    };
    write("ToolSize", m_params.ToolSize.Value);
    if (kind.strength) write("ToolStrength", m_params.ToolStrength.Value);
    if (m_filter != HUBrush) return;
    write("ToolInnerSize", m_params.ToolInnerSize.Value);
    write("ToolUpperThreshold", m_params.ToolUpperThreshold.Value);
    write("ToolLowerThreshold", m_params.ToolLowerThreshold.Value);
}

// During a stroke its own volume is the single candidate, so a stroke can't spill over into a
// neighbour.
std::vector<xVolumeLabel*> xVolumeBrushWidget::GetTargets() const {
    return m_stroke ? std::vector{m_stroke->label} : GetVolumesToDraw(m_fixed);
}

// In a slice the place lies on the slice plane and is returned even when no volume is there, so
// callers have to check the label. In 3D the nearest hit along the view direction wins.
xVolumeBrushWidget::Target xVolumeBrushWidget::Pick(int x, int y, xViewWidget* view) const {
    Target found;
    if (const auto* const slice = dynamic_cast<x2DViewWidget*>(view)) {
        const vec3d place = slice->PickedWorldPoint(x, y);
        return {FindVolumeAt(GetTargets(), place), place};
    }
    const vec3d direction = Ray(view);
    // Steps back by twice the camera distance, so that the ray begins in front of the volumes and
    // not inside one.
    const vec3d start = view->DisplayToWorld(x, y) - direction * (2 * view->GetCamera()->GetDistance());
    double nearest = 0;
    for (xVolumeLabel* const label : GetTargets()) {
        // Scraping is measured against the copy from the start of the stroke. On the changing
        // volume the brush would sink deeper with each touch at the same spot.
        const bool scraping = m_stroke && m_stroke->original;
        const auto hit = (scraping ? m_stroke->original.get() : label)->FirstHit(start, direction);
        const double depth = hit ? distance(*hit, start) : 0;
        // The first hit is taken whatever its depth, as nearest has no meaning until a label was
        // found.
        if (!hit || (found.label && depth >= nearest)) continue;
        found = {label, *hit};
        nearest = depth;
    }
    // Checked just before a stroke begins and while hovering, so a running stroke isn't broken off
    // where something else covers the body.
    if (!m_stroke && found.label && IsCovered(x, y, view, found.place)) return {};
    return found;
}

// Turns a place, the settings and the pressed keys into one touch. Shift with Control smooths
// using the Smooth brush's own settings, Shift swaps Add and Remove, and with the HU brush Shift
// paints freely at the inner size. A key combination without a meaning for this brush gives an
// empty result, and then nothing is painted.
std::optional<BrushTouch> xVolumeBrushWidget::MakeTouch(const Target& target, TModifierKeys keys,
                                                        xViewWidget* view) const {
    BrushTouch touch{.filter = m_filter,
                     .centre = target.place,
                     .radius = m_params.ToolSize.Value / 2,
                     .strength = Passes(m_params.ToolStrength.Value)};
    const auto* const slice = dynamic_cast<x2DViewWidget*>(view);
    // Flat brushes work along the slice normal and as thick as the slice spacing. In 3D there is
    // no slice, so the z axis and a thickness of 0 are used.
    touch.direction = slice ? vec3d(slice->GetPlane()->GetNormal()) : vec3d(0, 0, 1);
    touch.thickness = slice ? slice->GetSliceSpacing() : 0;
    const bool swaps = m_filter == Add || m_filter == Remove;
    if (keys == TModifierKeys::ShiftControl) {
        const char* const settings = GetKind(Smooth).settings;
        touch.filter = Smooth;
        touch.radius = m_document->ReadContextFloatSetting(settings, "ToolSize", m_params.ToolSize.Value) / 2;
        touch.strength =
            Passes(m_document->ReadContextFloatSetting(settings, "ToolStrength", m_params.ToolStrength.Value));
    } else if (keys == TModifierKeys::Shift && swaps) {
        touch.filter = m_filter == Add ? Remove : Add;
    } else if (keys == TModifierKeys::Shift && m_filter == HUBrush) {
        touch.filter = Paint2D;
        touch.radius = m_params.ToolInnerSize.Value / 2;
    } else if (m_filter == HUBrush && (keys == TModifierKeys::None || keys == TModifierKeys::Control)) {
        xDataset* const dataset = slice ? slice->GetDataset() : nullptr;
        // The HU brush needs the CT behind a slice, so in a 3D view it neither paints nor shows a
        // preview.
        if (!dataset) return {};
        vtkImageData* const image = dataset->GetImage();
        touch.inverted = keys == TModifierKeys::Control;
        touch.lower = m_params.ToolLowerThreshold.Value;
        // At its end the threshold leaves nothing out.
        touch.upper = m_params.ToolUpperThreshold.Value == m_params.ToolUpperThreshold.Max
                          ? 1e6
                          : m_params.ToolUpperThreshold.Value;
        // Takes a place in the volume's own coordinates and moves it into the world, where the CT
        // is read. The image is held as a plain pointer, so the touch must not be kept longer than
        // the image.
        touch.intensity = [image, place = target.label->GetTransform()](const vec3d& own) -> std::optional<double> {
            vec3d p;
            place->TransformPoint(own.data(), p.data());
            return GetVoxel(image, p);
        };
    } else if (keys != TModifierKeys::None) {
        return {};
    }
    if (touch.filter == Scrape) {
        // Here strength is a fraction and not the result of Passes: a setting of 50 gives 0.5
        // instead of 10.
        touch.strength = m_params.ToolStrength.Value / 100;
        const bool started = m_stroke && m_stroke->original;
        // Once the stroke runs, the direction comes from the untouched copy, so that fresh cuts
        // don't turn the brush.
        touch.direction = Inwards(started ? *m_stroke->original : *target.label, target.place, touch.radius);
    }
    return touch;
}

VoxelExtent xVolumeBrushWidget::Touch(const BrushTouch& touch) {
    const VoxelExtent extent = m_stroke->label->GetExtent(touch);
    // Has to come before the filter, since the record must take the old voxels. It covers the
    // whole extent because the mask below may change voxels in it too.
    m_stroke->record->Keep(extent);
    if (m_stroke->label->LocalFilter(touch).IsEmpty()) return {};
    m_stroke->label->ApplyVolumeMask(extent);
    return extent;
}

void xVolumeBrushWidget::Paint(const Target& target, TModifierKeys keys, xViewWidget* view) {
    auto touch = MakeTouch(target, keys, view);
    if (!touch) return;
    const vec3d place = touch->centre;
    VoxelExtent changed;
    // Relies on the order of the enum's values: the painting filters lie side by side, with the
    // ball-shaped ones up to Erase before the flat ones. A new value put between them would change
    // what is handled here.
    if (touch->filter >= TVolumeBrushFilter::Paint && touch->filter <= Erase2D) {
        // A quick stroke leaves no gaps, but a jump isn't a stroke: through a hole the mouse finds the far side.
        const bool ball = touch->filter <= Erase;
        // With a radius of 4 the step is 1, so a way of 3.5 gets touches at 1, 2 and 3, and the
        // one at the mouse follows below. In 3D a ball of that radius bridges ways below 8. At the
        // first touch of a stroke there is no last place, the way is 0 and the loop doesn't run.
        const double step = std::max(touch->radius / 4, 0.2);
        const double limit = !view->IsViewMode3D() ? 100 : ball ? 2 * touch->radius : 25;
        const vec3d from = m_stroke->last.value_or(place);
        const double way = distance(from, place);
        if (way < limit)
            for (double along = step; along < way; along += step) {
                touch->centre = from + (place - from) * (along / way);
                changed = changed.United(Touch(*touch));
            }
        touch->centre = place;
    }
    ShowChange(changed.United(Touch(*touch)));
    m_stroke->last = place;
}

// Adds to the changed box, which ShowCursor later uses to choose the views and then empties. Needs
// a shown surface, which exists during a stroke.
void xVolumeBrushWidget::ShowChange(const VoxelExtent& changed) {
    m_touched = m_touched.United(changed);
    if (!m_shown->surface.Update(changed)) return;
    for (xView* const each : m_views)
        if (each->GetVisibility()) m_shown->surface.OnViewWidgetEvent(each, TViewEvent::Repaint);
}

// Moves the gripped spot towards the mouse. In a slice, or with Shift in 3D, it goes where the
// mouse points; otherwise it stays on the line through the grip along the surface normal found at
// the press.
void xVolumeBrushWidget::Pull(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const vec3d &grip = m_stroke->grip, &normal = m_stroke->normal;
    const auto* const slice = dynamic_cast<const x2DViewWidget*>(view);
    vec3d to = slice ? slice->PickedWorldPoint(x, y) : view->DisplayToWorld(x, y, &grip);
    if (!slice && keys != TModifierKeys::Shift) {
        // As the screen shows the normal. The nearer it points at the viewer, the farther a way of the mouse leads, up
        // to a limit.
        constexpr double Steepest = 0.25;
        // Here seen is the part of the normal that lies across the view. At 30 degrees to the line
        // of sight its squared length is 0.25, so a mouse way of 3 along it gives 1.5 / 0.25 = 6,
        // and the spot stays under the mouse. Nearer to the line of sight the divisor stays at
        // 0.25, which avoids huge jumps and a division by zero.
        const vec3d look = normalized(Ray(view)), seen = normal - look * dot(normal, look);
        to = grip + normal * (dot(to - grip, seen) / std::max(Steepest, dot(seen, seen)));
    }
    VoxelExtent changed;
    // MoveTo may take several calls to arrive. The extent is asked for anew before each one, so
    // that the old voxels of each step are recorded before it changes them.
    for (bool there = false; !there;) {
        const VoxelExtent extent = m_stroke->pull->GetExtent();
        m_stroke->record->Keep(extent);
        there = m_stroke->pull->MoveTo(to);
        m_stroke->label->ApplyVolumeMask(extent);
        changed = changed.United(extent);
    }
    // No pick is made while pulling, so the cursor is put on the pulled spot itself.
    m_hovered = {m_stroke->label, m_stroke->pull->GetPlace()};
    ShowChange(changed);
}

// Tells whether a view has to be redrawn for the changed voxels. A 3D view does whenever there are
// some; a slice does if its plane cuts the box around them.
bool xVolumeBrushWidget::ShowsTouched(xView* view) const {
    if (m_touched.IsEmpty() || !m_shown) return false;
    vtkPlane* const plane = view->GetPlane();
    if (view->IsViewMode3D() || !plane) return true;
    const xVolumeLabel& label = *m_shown->surface.GetLabel();
    vtkImageData* const volume = label.GetVolume();
    const VoxelExtent box = m_touched.Grown(1, volume->GetDimensions());
    double least = 1e300, most = -1e300;
    // The three bits of the number choose the lower or upper end on each axis: corner 5 is 101 in
    // binary and takes the upper end in x and z and the lower one in y.
    for (int corner = 0; corner < 8; ++corner) {
        vec3d p;
        for (int axis = 0; axis < 3; ++axis)
            p[axis] = volume->GetOrigin()[axis] + box[2 * axis + (corner >> axis & 1)] * volume->GetSpacing()[axis];
        label.GetTransform()->TransformPoint(p.data(), p.data());
        const double height = plane->EvaluateFunction(p.data());
        least = std::min(least, height);
        most = std::max(most, height);
    }
    // Corners on both sides of the plane mean that it cuts the box: heights from -2 to 3 do,
    // heights from 1 to 3 don't.
    return least <= 0 && most >= 0;
}

void xVolumeBrushWidget::Draw(const std::set<xView*>& views) {
    const bool inSlice = m_mouse.view && !m_mouse.view->IsViewMode3D();
    // While the mouse is in a slice, its views are redrawn at once and the 3D views wait for the
    // timer, which keeps the stroke fluent.
    for (xView* const view : views)
        if (inSlice && view->GetViewMode() == TViewMode::View3D)
            m_rest.start();
        else
            xDocument::GetDocumentState()->SceneRefresh(view);
}

// Views are collected before and after the cursor changes: the first pass finds those where the
// old cursor has to vanish, the second those where the new one appears. The changed box is emptied
// last, as both passes read it.
void xVolumeBrushWidget::ShowCursor() {
    std::set<xView*> changed;
    const auto collect = [&] {
        for (xView* const view : m_views)
            if (m_cursor.IsIn(view) || ShowsTouched(view)) changed.insert(view);
    };
    collect();
    if (m_hovered.label) {
        const params::Number<float>& strength = m_params.ToolStrength;
        const double share = (strength.Value - strength.Min) / (strength.Max - strength.Min);
        m_cursor.Show(*m_hovered.label, m_hovered.place, m_params.ToolSize.Value / 2,
                      m_filter == HUBrush ? m_params.ToolInnerSize.Value / 2 : 0,
                      strength.Visible ? StrengthColor(share) : xColor(0, 1, 0), m_removing);
    } else {
        m_cursor.Hide();
    }
    collect();
    m_touched = {};
    Draw(changed);
}

// Previews which voxels within the brush lie between the thresholds. This needs a touch with an
// intensity function, which MakeTouch sets for the HU brush when no key is held, so it must not be
// called for other brushes.
void xVolumeBrushWidget::ShowTaken(xViewWidget* view) {
    const auto touch = m_hovered.label ? MakeTouch(m_hovered, TModifierKeys::None, view) : std::nullopt;
    if (!touch) return;
    m_cursor.ShowTaken(view, touch->centre, touch->radius, [&](const vec3d& place) {
        vec3d own;
        m_hovered.label->GetInverseTransform()->TransformPoint(place.data(), own.data());
        const auto value = touch->intensity(own);
        return value && *value >= touch->lower && *value <= touch->upper;
    });
}

// For the look of the cursor alone. It repeats the swap of Add and Remove in MakeTouch, so the two
// have to be changed together.
void xVolumeBrushWidget::SetRemoving(TModifierKeys keys) {
    m_removing =
        (m_filter == Remove && keys == TModifierKeys::None) || (m_filter == Add && keys == TModifierKeys::Shift);
}

// Takes the CT value under the mouse as the lower threshold. Beside the CT the threshold stays as
// it is.
void xVolumeBrushWidget::PickThreshold(int x, int y, xViewWidget* view) {
    const auto* const slice = dynamic_cast<x2DViewWidget*>(view);
    if (!slice || !slice->GetDataset()) return;
    if (const auto value = GetVoxel(slice->GetDataset()->GetImage(), slice->PickedWorldPoint(x, y)))
        m_params.SetToolLowerThresholdEmit(static_cast<int>(*value), true);
}

bool xVolumeBrushWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    // Remembered so that the same move can be played again when the slice shifts or a threshold
    // changes.
    m_mouse = {x, y, keys, view};
    if (m_stroke && m_stroke->pull) {
        Pull(x, y, keys, view);
        ShowCursor();
        return true;
    }
    m_hovered = Pick(x, y, view);
    SetRemoving(keys);
    if (m_picking) PickThreshold(x, y, view);
    if (m_stroke && m_hovered.label) Paint(m_hovered, keys, view);
    if (m_filter == HUBrush) ShowTaken(view);
    ShowCursor();
    return m_picking || m_stroke || m_hovered.label;
}

bool xVolumeBrushWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Closes a stroke whose release never arrived, before the state for the new one is set up.
    FinishStroke();
    if (m_looks) return false;
    m_picking = m_picks && !view->IsViewMode3D();
    if (m_picking) return OnMouseMove(x, y, x, y, keys, view);
    const Target target = Pick(x, y, view);
    // Beside the volumes the mouse moves the view.
    if (!target.label) return false;
    m_stroke = std::make_unique<Stroke>(m_document->GetVisualObjects()[m_document->GetVisualObjectIndex(target.label)],
                                        GetLabel());
    // A surface still being computed shows the voxels before this stroke and would overwrite the
    // live one.
    DropSurface();
    if (!m_shown || m_shown->surface.GetLabel() != target.label) {
        // The old surface is given up before the new one is made, not after, as a plain assignment
        // would do.
        m_shown.reset();
        m_shown = std::unique_ptr<Shown>(new Shown{m_stroke->object, LiveSurface(target.label)});
    }
    if (m_filter == TVolumeBrushFilter::Pull) {
        m_stroke->grip = target.place;
        m_stroke->normal = normalized(target.label->VoxelGradient(target.place));
        m_stroke->pull.emplace(*target.label, target.place, m_params.ToolSize.Value / 2);
        return true;
    }
    if (m_filter == Scrape) {
        // The copy gives Pick and MakeTouch the shape at the start of the stroke for as long as it
        // lasts.
        m_stroke->original = std::make_unique<xVolumeLabel>(QString(), target.label->GetType(), -1);
        m_stroke->original->SetTransform(target.label->GetTransform());
        xVolumeLibrary::CopyVolume(target.label->GetVolume(), m_stroke->original->GetVolume(), false);
    }
    // Paints at the place of the press, so a click without any movement has an effect too.
    return OnMouseMove(x, y, x, y, keys, view);
}

bool xVolumeBrushWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (std::exchange(m_picking, false)) return true;
    if (!m_stroke) return false;
    FinishStroke();
    ShowCursor();
    return true;
}

// The keys set flags that take effect at the next press of the mouse. Just T is claimed, and that
// for the HU brush alone; Space is reported as unused although it was noted.
bool xVolumeBrushWidget::OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget*) {
    if (key == Qt::Key_Space) m_looks = true;
    if (key == Qt::Key_T && m_filter == HUBrush) m_picks = true;
    if (!autoRepeat) {
        SetRemoving(keys);
        ShowCursor();
    }
    return key == Qt::Key_T && m_picks;
}

bool xVolumeBrushWidget::OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget*) {
    // A held key sends repeated releases as well, which would end looking or picking too early.
    if (autoRepeat) return false;
    if (key == Qt::Key_Space) m_looks = false;
    if (key == Qt::Key_T) m_picks = false;
    SetRemoving(keys);
    ShowCursor();
    return false;
}

void xVolumeBrushWidget::FinishStroke() {
    // The member is emptied first, so a call that comes back here meanwhile finds no stroke. The
    // local keeps the undo step alive until the record has been added.
    const auto stroke = std::exchange(m_stroke, nullptr);
    if (!stroke) return;
    if (stroke->record->Finish()) xDocument::GetUndoManager()->Add(stroke->label, std::move(stroke->record));
    AskForSurface();
}

// Works in two stages: the voxels are copied, then the mesh is made from the copy, so the next
// stroke can change the volume meanwhile. The flip flag is read now for the same reason. Needs a
// shown surface, so it must be called before that is reset.
void xVolumeBrushWidget::AskForSurface() {
    const xVolumeLabel* const label = m_shown->surface.GetLabel();
    const bool flipped = label->GetFlipIntensities();
    m_copy.Start(label->GetVolume(), [this, flipped](const vtkSmartPointer<vtkImageData>& voxels) {
        m_surface.Ask(
            [voxels, flipped](Job&) {
                std::shared_ptr<xPolyData> mesh = MakePolyData();
                xVolumeLabel::MakeSurface(voxels, flipped, mesh.get());
                return mesh;
            },
            [this](const std::shared_ptr<xPolyData>& mesh) {
                if (m_shown) m_shown->surface.GetLabel()->TakeSurface(mesh.get());
                xDocument::GetDocumentState()->SceneRefresh();
            });
    });
}

void xVolumeBrushWidget::DropSurface() {
    // The copy is stopped first because its end is what asks for a surface.
    m_copy.Stop();
    m_surface.Drop();
}

bool xVolumeBrushWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    // The factor says how many steps of the control one wheel step is worth: 1 for the size, 2 for
    // the strength and 3 for the inner size.
    const auto turn = [&](const params::Number<float>& number, double factor) {
        return number.Value + static_cast<float>(factor * steps) * number.Step;
    };
    if (keys == TModifierKeys::Shift) {
        m_params.SetToolSizeEmit(turn(m_params.ToolSize, 1), true);
    } else if (keys == TModifierKeys::ShiftControl && m_params.ToolInnerSize.Visible) {
        m_params.SetToolInnerSizeEmit(turn(m_params.ToolInnerSize, 3), true);
    } else if (keys == TModifierKeys::Control && m_params.ToolStrength.Visible) {
        m_params.SetToolStrengthEmit(turn(m_params.ToolStrength, 2), true);
    } else if (keys == TModifierKeys::Control && m_params.ToolLowerThreshold.Visible) {
        // One wheel step changes the threshold by 10, half a step by 5, and the fraction is cut
        // off.
        m_params.SetToolLowerThresholdEmit(m_params.ToolLowerThreshold.Value + static_cast<int>(10 * steps), true);
    } else {
        return false;
    }
    return true;
}

void xVolumeBrushWidget::OnLeave(xViewWidget*) {
    // A stroke goes on outside the view until the button is released, so its mouse position and
    // target are kept.
    if (m_stroke) return;
    m_mouse.view = nullptr;
    m_hovered = {};
    ShowCursor();
}

void xVolumeBrushWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_cursor.OnViewWidgetEvent(view, event);
    const auto* const slice = dynamic_cast<x2DViewWidget*>(view);
    if (m_filter == HUBrush && !m_rangeKnown && slice && slice->GetDataset()) {
        // The range is taken from the first slice that has a CT. Doing this again would throw away
        // the thresholds the user has set since.
        m_rangeKnown = true;
        SetThresholdRange(slice->GetDataset()->GetImage());
    }
    if (m_shown) m_shown->surface.OnViewWidgetEvent(view, event);
    if (event == TViewEvent::Closed) {
        m_views.erase(view);
        if (m_mouse.view == view) m_mouse.view = nullptr;
    } else if (m_views.insert(view).second && slice) {
        // The brush follows a slice that moves under a still mouse.
        view->RegisterLambda(this, [this, view](vtkPlane*) {
            if (m_mouse.view == view)
                OnMouseMove(m_mouse.x, m_mouse.y, m_mouse.x, m_mouse.y, m_mouse.keys, m_mouse.view);
        });
    }
}

void xVolumeBrushWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object,
                                                 TVisualObjectProperty property) {
    // Also when somebody else made the whole surface, for example to undo a stroke.
    if (property != TVisualObjectProperty::Mesh || !m_shown || m_shown->object.get() != object) return;
    // The surface that is there now covers the whole volume, so neither a pending result nor the
    // live surface is needed any more.
    DropSurface();
    m_shown->surface.Drop();
}

void xVolumeBrushWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    if (event != TVisualObjectEvent::Removed) return;
    // Cleared whichever object went, since it holds a plain pointer that may belong to it.
    m_hovered = {};
    // Has to come before the shown surface is reset, because finishing a stroke reads it to ask
    // for a new one.
    if (m_stroke && m_stroke->label->GetId() == id) FinishStroke();
    if (m_shown && m_shown->object->GetId() == id) {
        DropSurface();
        m_shown.reset();
    }
    if (m_fixed == id) Finish();
}
