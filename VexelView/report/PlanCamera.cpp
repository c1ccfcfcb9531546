/*
 * Takes pictures of the plan with the 3-D view of the main window, by changing that view and
 * putting it back. The constructor saves the view's state and stops its updates, and the
 * destructor restores what was saved. In between, the picture methods choose a direction, aim the
 * camera and end in Capture, which resizes, scales and renders. The zoom and look from SetLook
 * stay in force for the pictures that follow, and PixelOf reads the camera as the last picture
 * left it.
 */
#include "VexelView/report/PlanCamera.h"

#include <vtkBoundingBox.h>
#include <vtkCamera.h>

#include <algorithm>
#include <optional>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TPolyObjectVTK.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/report/ShownPlan.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/ViewLetters.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"

PlanCamera::PlanCamera(TMainForm& form)
    : m_form(form),
      m_view(*form.LayoutManager->Get3DWindow()->Widget3D()),
      m_size(m_view.size()),
      m_shown(m_view.isVisible()),
      m_scouts(m_view.GetScoutMode()),
      m_selected(form.Item3DCollection->CurrentItem()),
      m_selecting(form.Tools.GetTool() == TActiveTool::ImplantPinSelection),
      m_updates(m_view.updatesEnabled()),
      m_look(form.PrivateFolder() + QStringLiteral("before-%1.3dv").arg(quintptr(this))) {
    m_view.setUpdatesEnabled(false);                          // what the user sees stays, and nothing is drawn twice
    if (!m_shown) m_view.NotifyViewEvent(TViewEvent::Shown);  // hidden views hold no items
    m_camera->DeepCopy(m_view.GetCamera());
    m_view.ShowScoutPlanes(0);
    form.Item3DCollection->DeSelectAll(true);
    if (m_selecting) form.Tools.SetTool(TActiveTool::None);  // its handles
    // The file name holds this object's address, so a camera borrowed from another doesn't
    // overwrite the outer one's settings. If saving fails, the empty name tells the destructor to
    // load nothing.
    if (!m_view.GetViewVolume()->SaveVolumeSettingsToFile(m_look)) m_look.clear();
}

PlanCamera::~PlanCamera() {
    if (!m_look.isEmpty()) (void)m_view.GetViewVolume()->LoadVolumeSettingsFromFile(m_look);
    // A camera borrowed from another finds updates already off, so it leaves the background to the
    // outer one.
    if (m_updates) m_view.ResetBackgroundColor();
    m_view.ShowScoutPlanes(m_scouts);
    if (m_selected) m_form.Item3DCollection->SelectItem(m_selected);
    if (m_selecting) m_form.Tools.SetTool(TActiveTool::ImplantPinSelection);
    m_view.GetCamera()->DeepCopy(m_camera);
    if (!m_shown) m_view.NotifyViewEvent(TViewEvent::Hidden);
    m_view.resize(m_size);
    // Comes after the camera and size are back, so that the steps between are not painted. An
    // inner camera sets false again here, and the outer one stays in control.
    m_view.setUpdatesEnabled(m_updates);
    m_view.Render(1);
}

void PlanCamera::SetLook(const QString& volumeTemplate, const QColor& background, int zoom) {
    if (!volumeTemplate.isEmpty()) (void)m_view.GetViewVolume()->SetVolumeTemplate(volumeTemplate);
    m_view.SetBackgroundColor(background, background);
    m_zoom = zoom;
}

/// Units across a picture. The scan of a whole head is cut down to what lies around the jaws.
double PlanCamera::Width() const {
    constexpr double largest = 150;  // mm
    // If a unit is 0.3 mm, 150 mm are 500 units: a volume 600 units wide gives 500, one of 400
    // gives 400.
    return std::min(m_form.Volume()->Get3DDims()[0], m_form.Volume()->ConvertScalar_mm_3D({largest}).units);
}

/// Goes sideways from the middle of the volume to the jaw, as far as that keeps the picture filled.
void PlanCamera::AimAtJaw() {
    const TCPRCurve* const curve = FindCurrentCPR(*m_form.Item3DCollection);
    if (!curve || !curve->GetSpline() || curve->GetSpline()->Count() == 0) return;
    vtkBoundingBox jaw;
    for (const VolumePoint& point : curve->GetSpline()->Points()) jaw.AddPoint(point.v[0], point.v[1], point.v[2]);
    VolumePoint middle;
    jaw.GetCenter(middle.v);
    const auto extent = m_form.Volume()->Get3DDims();
    const double half = Width() / 2;
    vtkCamera& camera = *m_view.GetCamera();
    VolumePoint focus = VolumePoint::From(camera.GetFocalPoint()), position = VolumePoint::From(camera.GetPosition());
    for (int axis = 0; axis < 3; ++axis) {
        // An axis that fits into the picture stays centred. Skipping it also keeps the lower bound
        // of the clamp below the upper one, which std::clamp requires.
        if (extent[axis] <= 2 * half) continue;
        // With an extent of 600, half 250 and the jaw's middle at 200, the clamp gives 250; a
        // focus at 300 then moves by -50. Focus and position move alike, so direction and distance
        // hold.
        const double shift = std::clamp(middle.v[axis], half, extent[axis] - half) - focus.v[axis];
        focus.v[axis] += shift;
        position.v[axis] += shift;
    }
    camera.SetFocalPoint(focus.v);
    camera.SetPosition(position.v);
}

QImage PlanCamera::Capture(int height, double closer) {
    // The height is in device pixels but the widget's size is not, hence the division. A height of
    // 440 gives a picture about 465 wide.
    m_view.resize(QSize(height * 900 / 850, height) / m_view.devicePixelRatioF());
    // VTK's parallel scale is half the height seen, in volume units. With a width of 500, zoom 0
    // gives 375, 50 gives 250 and 100 gives 125; a larger `closer` divides that further.
    m_view.GetCamera()->SetParallelScale(Width() / 2 * (1.5 - m_zoom / 100.) / closer);
    m_view.NotifyViewEvent(TViewEvent::Rendered);  // which items show has changed
    m_view.Render3DHigh();
    return m_view.CaptureImage().convertToFormat(QImage::Format_RGB32);
}

QPointF PlanCamera::PixelOf(const VolumePoint& place) const {
    const DisplayPoint at = m_view.WorldToDisplay(place);
    // VTK counts display rows from the bottom, the picture from the top: at a height of 440, y =
    // 100 becomes 340.
    return {at.v[0], m_view.DisplaySize().height() - at.v[1]};
}

QImage PlanCamera::Frontal() {
    m_view.SetCoronalView(1, 0);
    AimAtJaw();
    return Capture(kOverview);
}

QImage PlanCamera::Side(int side) {
    // Through a gap an implant of the other side would seem to stand in it.
    std::vector<TPin*> beyond = PinsOf(m_form);
    for (TImplant* const implant : ImplantsOf(m_form)) beyond.push_back(implant);
    const TObject3D* const curve = m_form.GetCurrentCPR();
    // What is erased here stays in the picture; the rest goes to ShownPlan::Without. For side 1 an
    // item with x = 0.8 is taken out, while one at 0.3, near the front, remains on both sides.
    std::erase_if(beyond, [&](const TPin* item) {
        return !item->IsVisible() || side * TowardsCheek(curve, item->GetOrigin()).v[0] < 0.5;
    });
    const ShownPlan::Without away(beyond);
    m_view.SetSagittalView(side);
    AimAtJaw();
    return Capture(kOverview);
}

QImage PlanCamera::Above(int jaw, const std::vector<const TItem3D*>& items, int height) {
    xVolumeVTK& look = *m_view.GetViewVolume();
    const bool wasClipped = look.IsVolumeClipped();
    VolumePoint low, high;
    look.GetClippingPoints(low, high);
    const auto extent = m_form.Volume()->Get3DDims();
    VolumePoint below, above{{extent[0], extent[1], extent[2]}};
    const double crowns = m_form.Volume()->ConvertScalar_mm_3D({7}).units;
    std::optional<double> edge;
    for (const TItem3D* const item : items) {
        // Leaves 7 mm past the items' tops for the crowns: downwards in the upper jaw, upwards in
        // the lower one. If 7 mm are 14 units, upper tops at 200 and 190 give 186 and 176, and the
        // edge becomes 176, the one that cuts nothing off either item.
        const double top = item->GetPolyObjectVTK()->Top().v[2] - jaw * crowns;
        edge = jaw < 0 ? std::max(edge.value_or(top), top) : std::min(edge.value_or(top), top);
    }
    if (edge) (jaw < 0 ? above : below).v[2] = *edge;
    look.SetClippingPlanes(true, &below, &above);
    // Scans of the other jaw would cover this one.
    std::vector<TSurface*> beyond;
    for (TObject3D* const item : m_form.Item3DCollection->AllItems()) {
        auto* const scan = dynamic_cast<TSurface*>(item);
        // Only scans that are visible now are collected, since all of them are shown again after
        // the capture. Without items there is no edge, so neither the height nor the scans are
        // cut.
        if (edge && scan && !scan->IsDeleted() && scan->IsVisible() && (scan->GetOrigin().v[2] - *edge) * jaw < 0)
            beyond.push_back(scan);
    }
    for (TSurface* const scan : beyond) scan->SetVisible(false);
    m_view.SetAxialView(jaw);
    AimAtJaw();
    const QImage picture = Capture(height);
    for (TSurface* const scan : beyond) scan->SetVisible(true);
    look.SetClippingPlanes(wasClipped, &low, &high);
    return picture;
}

QImage PlanCamera::Towards(const VolumePoint& place, const VolumeVector& outwards) {
    vtkCamera& camera = *m_view.GetCamera();
    const double distance = camera.GetDistance();
    camera.SetFocalPoint(place.v);
    // `outwards` must have length 1 to keep the distance, and must not be vertical, because the z
    // axis is the view's up direction.
    camera.SetPosition((place + outwards * distance).v);
    camera.SetViewUp(0, 0, 1);
    return Capture(kDetail, 2);
}
