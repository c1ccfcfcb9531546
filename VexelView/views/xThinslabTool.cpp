#include "VexelView/views/xThinslabTool.h"

#include <vtkCamera.h>

#include <QCoreApplication>

#include "VexelView/views/ViewDrawing.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"

using namespace views;

std::optional<xThinslabTool::Band> xThinslabTool::In(const xViewWidgetBase& view) const {
    if (view.GetImageType() == TImageType::CPR) return {};  // there the slab would be bent
    const VolumeVector slice = view.GetWidgetNormal(),
                       normal = VolumeVector::From(Space().GetCamera()->GetViewPlaneNormal());
    const VolumeVector across = normal - slice * Dot(normal, slice);
    const double steepness = Length(across);
    if (steepness < 0.1) return {};  // the slice lies in the slab or beside it
    const VolumePoint centre = VolumePoint::From(Space().GetCamera()->GetFocalPoint());
    const VolumePoint foot = centre - slice * Dot(centre - view.GetWidgetOrigin(), slice);
    return Band{foot + Unit(across) * (Dot(centre - foot, normal) / steepness), Unit(across),
                Space().GetViewVolume()->GetThinSlabHalfThickness() / steepness, steepness};
}

std::vector<SpaceTool::Handle> xThinslabTool::Show(const xViewWidgetBase& view, ViewDrawing& lines) const {
    const auto band = In(view);
    if (!band) return {};
    const DisplayPoint middle = view.WorldToDisplay(band->Middle),
                       edge = view.WorldToDisplay(band->Middle + band->Across * band->Half);
    const double x = edge.v[0] - middle.v[0], y = edge.v[1] - middle.v[1], half = std::hypot(x, y);
    if (half < 1e-6) return {};
    const double reach = view.DisplaySize().width() + view.DisplaySize().height();
    // So far towards an edge, and so far along the band.
    const auto at = [&](double towards, double along) {
        return DisplayPoint{
            {middle.v[0] + (x * towards - y * along) / half, middle.v[1] + (y * towards + x * along) / half, 0}};
    };
    const QColor color(230, 80, 60), shade(230, 80, 60, 50);
    lines.Area({at(-half, -reach), at(half, -reach), at(half, reach), at(-half, reach)}, shade);
    for (const double side : {-half, half}) lines.Line(at(side, -reach), at(side, reach), color);
    // Beside the middle, where the crosshair often has handles of its own.
    const double aside = 55 * xViewWidgetParams::sPixelRatio, beyond = half + 40 * xViewWidgetParams::sPixelRatio;
    return {{at(0, aside), Centre, false, QColor(84, 230, 0)},
            {at(beyond, aside), Turn, true, QColor(0, 179, 230)},
            {at(half, aside), Thickness, false, color},
            {at(-half, aside), Thickness, false, color}};
}

QString xThinslabTool::Hint(int kind) const {
    const char* const texts[] = {QT_TRANSLATE_NOOP("TThinSlab", "Move"), QT_TRANSLATE_NOOP("TThinSlab", "Rotate"),
                                 QT_TRANSLATE_NOOP("TThinSlab", "Change Thickness")};
    return QCoreApplication::translate("TThinSlab", texts[kind]);
}

void xThinslabTool::Move(const VolumeVector& by) {
    Space().MoveCamera([&](vtkCamera& camera) {
        camera.SetFocalPoint((VolumePoint::From(camera.GetFocalPoint()) + by).v);
        camera.SetPosition((VolumePoint::From(camera.GetPosition()) + by).v);
    });
}

/// The depth behind the slice stays.
void xThinslabTool::Point(const VolumePoint& place, const xViewWidgetBase& view) {
    if (const auto band = In(view)) Move(place - band->Middle);
}

void xThinslabTool::Drag(int kind, const VolumePoint& from, const VolumePoint& to, const xViewWidgetBase& view) {
    const auto band = In(view);
    if (!band) return;
    if (kind == Centre) return Move(to - from);
    if (kind == Thickness) {
        const double half = std::abs(Dot(to - band->Middle, band->Across)) * band->Steepness;
        Space().GetViewVolume()->SetThinSlab(true, nullptr, nullptr, std::max(2., half));
        return OnCameraChanged(nullptr, &Space());  // the slices show it too
    }
    const VolumeVector a = from - band->Middle, b = to - band->Middle, slice = view.GetWidgetNormal();
    const double angle = std::atan2(Dot(Cross(a, b), slice), Dot(a, b));
    Space().MoveCamera([&](vtkCamera& camera) {
        const VolumePoint focal = VolumePoint::From(camera.GetFocalPoint());
        camera.SetPosition((focal + Rotated(VolumePoint::From(camera.GetPosition()) - focal, angle, slice)).v);
        camera.SetViewUp(Rotated(VolumeVector::From(camera.GetViewUp()), angle, slice).v);
    });
}
