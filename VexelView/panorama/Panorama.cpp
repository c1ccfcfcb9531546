/*
 * Ties panoramic curves to the host's windows, tools and controls, and keeps one curve in use.
 * That curve is not stored anywhere: it is the first visible one in the item collection, so
 * SelectCPR switches curves by changing their visibility, and drawing starts and ends on whatever
 * FindCurrentCPR returns. The arch functions stand apart from this and work on sample points
 * alone. Types must be registered before a curve tool can be set or a stored item made.
 */
#include "VexelView/panorama/Panorama.h"

#include <QPointer>
#include <algorithm>

#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/panorama/xCurveTool.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewPlane.h"

void RegisterPanorama(ViewHost& host, TObject3DCollection& items, TControl3DCollection& controls) {
    items.RegisterObject(_CPR_CURVE_OBJECT, [](PlannerHost& owner, TObjectType subType) {
        auto curve = std::make_unique<TCPRCurve>(owner);
        // The base type means that no subtype was asked for, so the curve keeps the one it was
        // constructed with.
        if (subType != _BASE_OBJECT) curve->SetSubType(subType);
        return curve;
    });
    controls.RegisterObject(_DENTAL_COORDINATE_OBJECT,
                            [](PlannerHost& owner, TObjectType) { return std::make_unique<TDentalCoordinate>(owner); });
    for (const TActiveTool kind : {TActiveTool::Curve, TActiveTool::Nerve}) {
        host.Tools.Register(kind, [&host](QObject* target) -> std::unique_ptr<xActiveTool> {
            auto* const curve = qobject_cast<TCurve3D*>(target);
            // A target that is no TCurve3D, or none at all, gives no tool.
            return curve ? std::make_unique<xCurveTool>(host, *curve) : nullptr;
        });
    }
}

static QList<TCPRCurve*> Curves(const TObject3DCollection& items) {
    QList<TCPRCurve*> curves;
    for (TObject3D* const item : items.AllItems()) {
        auto* const curve = qobject_cast<TCPRCurve*>(item);
        // Deleted curves can still be in the collection; they must neither count as the current
        // one nor be shown again by SelectCPR.
        if (curve && !curve->IsDeleted()) curves << curve;
    }
    return curves;
}

TCPRCurve* FindCurrentCPR(const TObject3DCollection& items) {
    for (TCPRCurve* const curve : Curves(items)) {
        if (curve->IsVisible()) return curve;
    }
    return nullptr;
}

// Null when there is no panorama window or its main widget is of another type, so callers have to
// check.
static xViewWidgetCPR* PanoramaOf(const ViewHost& host) {
    const IxPresenterWindow* const window = host.FindPresenterWindow(TImageType::CPR, true);
    return window ? dynamic_cast<xViewWidgetCPR*>(window->GetMainWidgetVTK()) : nullptr;
}

void SelectCPR(ViewHost& host, TCPRCurve* curve) {
    if (!host.Items3D()) return;
    for (TCPRCurve* const other : Curves(*host.Items3D())) {
        // Exactly the chosen curve stays visible, which is what makes FindCurrentCPR find it. The
        // others also lose their enabled state, so that no hidden curve stays editable.
        other->SetVisible(other == curve);
        if (other != curve && other->IsEnabled()) other->SetEnabled(false);
    }
    xViewWidgetCPR* const panorama = PanoramaOf(host);
    if (!curve) {
        // With no curve chosen the panorama is emptied, or it would keep the picture of a curve
        // that is now hidden.
        if (panorama) panorama->UpdateImage(nullptr, true);
        return;
    }
    curve->ConnectToWidget(panorama);
    curve->CreateSpline();
    const IxPresenterWindow* const axial = host.FindPresenterWindow(TImageType::Axial, true);
    if (axial && curve->GetSubType() == _CPR_DENTAL_OBJECT) curve->UpdateOwner(axial->GetMainWidgetVTK());
}

// Takes the chord between the arch's ends as left to right, and the way from its deepest sample to
// the chord's middle as front to back. Fewer than three samples, or an arch that is too flat, give
// the default axes.
ArchAxes AxesOf(const std::vector<VolumePoint>& arch) {
    if (arch.size() < 3) return {};
    const VolumeVector ends = arch.back() - arch.front();
    const double width = views::Length(ends);
    // The cross product's length is the distance from the chord times the chord's width. That is
    // why the limit below uses the width squared: for a width of 50, a sample 25 away gives 1250
    // and passes the limit of 1000, while one 15 away gives 750 and fails.
    const auto depth = [&](const VolumePoint& p) { return views::Length(views::Cross(p - arch.front(), ends)); };
    const VolumePoint& front = *std::ranges::max_element(arch, {}, depth);
    constexpr double bothSides = 0.4;  // as deep as this, in widths
    if (depth(front) < bothSides * width * width) return {};
    const VolumeVector back = arch.front() + ends * 0.5 - front;
    const auto size = [](const VolumeVector& v) { return [&v](int axis) { return std::abs(v.v[axis]); }; };
    const int axes[]{0, 1, 2};
    ArchAxes found;
    found.Left = *std::ranges::max_element(axes, {}, size(ends));
    // Back is chosen only from the two axes that Left didn't take, so the two can't coincide even
    // in a strongly tilted arch.
    const int others[]{(found.Left + 1) % 3, (found.Left + 2) % 3};
    found.Back = *std::ranges::max_element(others, {}, size(back));
    found.ToBack = back.v[found.Back] < 0 ? -1 : 1;
    return found;
}

std::pair<std::size_t, std::size_t> AroundMidline(const std::vector<VolumePoint>& arch, double behind) {
    const ArchAxes axes = AxesOf(arch);
    const auto back = [&axes](const VolumePoint& p) { return axes.BackOf(p); };
    const auto front = std::ranges::min_element(arch, {}, back);
    // Both walks start at the front and stop at the first sample that lies at least `behind`
    // further back, or at the arch's end. With depths 30, 12, 4, 0, 5, 11, 28 and `behind` 10 the
    // result is samples 1 and 5. An empty arch gives 0 and 0.
    std::size_t first = std::size_t(front - arch.begin()), last = first;
    while (first > 0 && back(arch[first]) < back(*front) + behind) --first;
    while (last + 1 < arch.size() && back(arch[last]) < back(*front) + behind) ++last;
    return {first, last};
}

// The host must be a PlannerHost, since the cast doesn't check it. Jaw and subtype are set before
// SelectCPR, which reads the subtype to decide whether the axial view is updated.
TCPRCurve* AddCprCurve(ViewHost& host, const QString& name) {
    if (!host.Items3D()) return nullptr;
    auto* const curve = qobject_cast<TCPRCurve*>(
        host.Items3D()->AddObject(std::make_unique<TCPRCurve>(static_cast<PlannerHost&>(host))));
    curve->SetName(name);
    if (name == "Mandible_CPR") curve->SetMaxilla_0_Mandibla(-1);
    if (name == "Maxilla_CPR") curve->SetMaxilla_0_Mandibla(1);
    if (name == "Custom" || name == "PathTracker") curve->SetSubType(_CPR_CUSTOM_OBJECT);
    curve->LayoutChanged();
    if (const IxPresenterWindow* const axial = host.FindPresenterWindow(TImageType::Axial, true)) {
        curve->SaveOwner(axial->GetMainWidgetVTK());
    }
    curve->StartDraw();
    SelectCPR(host, curve);
    return curve;
}

bool StartCPRDrawing(ViewHost& host) {
    TCPRCurve* const curve = host.Items3D() ? FindCurrentCPR(*host.Items3D()) : nullptr;
    // The old tool is dropped even when there is no curve, so a failed start leaves no tool
    // active.
    host.Tools.SetTool(TActiveTool::None);
    if (!curve) return false;
    curve->SetAlwaysOnTop(true);  // it may be hidden on the slices
    curve->SetEnabled(true);
    curve->UpdateStatusInfo(_DRAW_MODE);
    host.Tools.SetTool(TActiveTool::Curve, curve);
    host.Draw();
    return true;
}

bool FinishCPRCurve(ViewHost& host) {
    // A curve that has too few points goes away with its mode.
    const QPointer<TCPRCurve> curve = host.Items3D() ? FindCurrentCPR(*host.Items3D()) : nullptr;
    // Asked before ClearMode, which ends the drawing and with it the answer.
    const bool drawn = curve && curve->IsDrawing();
    if (host.Items3D()) host.Items3D()->ClearMode();
    host.Tools.SetTool(TActiveTool::None);
    // The QPointer is null when there was no curve, and also when ClearMode has destroyed it.
    if (!curve) return false;
    curve->SetEnabled(false);
    TObject3D* const dental = host.Controls() ? host.Controls()->GetObject3D(_DENTAL_COORDINATE_OBJECT) : nullptr;
    // The dental control is reset only after a drawing; ending the mode on a finished curve leaves
    // it where it was.
    if (drawn && dental) dental->Reset(1);
    host.Draw();
    host.UpdateToolbar();
    return true;
}
