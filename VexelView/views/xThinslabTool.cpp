/*
 * Shows the thin slab of the 3-D view in the slices and lets the user change it there. The slab
 * isn't stored here: its centre is the focal point of the camera of Space(), its normal that
 * camera's view plane normal, and its half thickness comes from the view volume. In cuts the slab
 * with a slice, Show draws the resulting band with its handles, and Drag and Point cut it afresh
 * before they write to the camera or the thickness. The panorama takes a path of its own in Show
 * and Drag.
 */
#include "VexelView/views/xThinslabTool.h"

#include <vtkCamera.h>

#include <QCoreApplication>

#include "VexelView/views/ViewDrawing.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"

using namespace views;

std::optional<xThinslabTool::Band> xThinslabTool::In(const xViewWidgetBase& view) const {
    if (view.GetImageType() == TImageType::CPR) return {};  // which is bent
    const VolumeVector slice = view.GetWidgetNormal(),
                       normal = VolumeVector::From(Space().GetCamera()->GetViewPlaneNormal());
    // The part of the slab's normal that lies in the slice. Its length is the sine of the angle
    // between the two planes, given normals of length 1.
    const VolumeVector across = normal - slice * Dot(normal, slice);
    const double steepness = Length(across);
    // Below about 6 degrees the band would be over ten times as wide as the slab, and at 0 the
    // divisions below would fail.
    if (steepness < 0.1) return {};  // the slice lies in the slab or beside it
    const VolumePoint centre = VolumePoint::From(Space().GetCamera()->GetFocalPoint());
    const VolumePoint foot = centre - slice * Dot(centre - view.GetWidgetOrigin(), slice);
    // The foot is the centre dropped onto the slice, but it needn't lie on the slab's middle
    // plane. A step along the band's direction gains steepness times its length along the normal,
    // hence the division. A half thickness of 5 at a steepness of 0.5 likewise gives a band with a
    // half width of 10.
    return Band{foot + Unit(across) * (Dot(centre - foot, normal) / steepness), Unit(across),
                Space().GetViewVolume()->GetThinSlabHalfThickness() / steepness, steepness};
}

static const QColor SlabColor(230, 80, 60), SlabShade(230, 80, 60, 50);

std::vector<SpaceTool::Handle> xThinslabTool::ShowAcrossArch(const xViewWidgetBase& panorama,
                                                             ViewDrawing& lines) const {
    const VolumePoint centre = VolumePoint::From(Space().GetCamera()->GetFocalPoint());
    const VolumeVector half = VolumeVector::From(Space().GetCamera()->GetViewPlaneNormal()) *
                              Space().GetViewVolume()->GetThinSlabHalfThickness();
    const double top = panorama.DisplaySize().height();
    // Both faces are projected at the centre and just their columns are used, so the band stands
    // upright over the full height of the panorama.
    const double sides[] = {panorama.ProjectToPlane(centre - half).v[0], panorama.ProjectToPlane(centre + half).v[0]};
    if (std::abs(sides[1] - sides[0]) < 1) return {};  // it lies along the arch
    const auto at = [](double x, double y) { return DisplayPoint{{x, y, 0}}; };
    lines.Area({at(sides[0], 0), at(sides[1], 0), at(sides[1], top), at(sides[0], top)}, SlabShade);
    std::vector<Handle> handles;
    for (const double x : sides) {
        lines.Line(at(x, 0), at(x, top), SlabColor);
        handles.push_back({at(x, top / 4), Thickness, false, SlabColor});
    }
    return handles;
}

std::vector<SpaceTool::Handle> xThinslabTool::Show(const xViewWidgetBase& view, ViewDrawing& lines) const {
    if (view.GetImageType() == TImageType::CPR) return ShowAcrossArch(view, lines);
    const auto band = In(view);
    if (!band) return {};
    const DisplayPoint middle = view.WorldToDisplay(band->Middle),
                       edge = view.WorldToDisplay(band->Middle + band->Across * band->Half);
    // From here on lengths are in pixels. (x, y) / half points towards an edge and (-y, x) / half
    // along the band: for x = 3, y = 4, half is 5, at(5, 0) lies (3, 4) from the middle and at(0,
    // 5) lies (-4, 3) from it.
    const double x = edge.v[0] - middle.v[0], y = edge.v[1] - middle.v[1], half = std::hypot(x, y);
    if (half < 1e-6) return {};
    // Longer than the diagonal of the view, so the ends of the band stay out of sight while its
    // middle is in the view.
    const double reach = view.DisplaySize().width() + view.DisplaySize().height();
    // So far towards an edge, and so far along the band.
    const auto at = [&](double towards, double along) {
        return DisplayPoint{
            {middle.v[0] + (x * towards - y * along) / half, middle.v[1] + (y * towards + x * along) / half, 0}};
    };
    lines.Area({at(-half, -reach), at(half, -reach), at(half, reach), at(-half, reach)}, SlabShade);
    for (const double side : {-half, half}) lines.Line(at(side, -reach), at(side, reach), SlabColor);
    // Beside the middle, where the crosshair often has handles of its own.
    const double aside = 55 * xViewWidgetParams::sPixelRatio, beyond = half + 40 * xViewWidgetParams::sPixelRatio;
    return {{at(0, aside), Centre, false, QColor(84, 230, 0)},
            {at(beyond, aside), Turn, true, QColor(0, 179, 230)},
            {at(half, aside), Thickness, false, SlabColor},
            {at(-half, aside), Thickness, false, SlabColor}};
}

QString xThinslabTool::Hint(int kind) const {
    const char* const texts[] = {QT_TRANSLATE_NOOP("TThinSlab", "Move"), QT_TRANSLATE_NOOP("TThinSlab", "Rotate"),
                                 QT_TRANSLATE_NOOP("TThinSlab", "Change Thickness")};
    return QCoreApplication::translate("TThinSlab", texts[kind]);
}

// Eye and focal point move by the same vector, which keeps the direction of view and the distance.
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

void xThinslabTool::SetHalfThickness(double half) {
    // The slab never gets thinner than 4 units in all, even when an edge is dragged onto the
    // middle.
    Space().GetViewVolume()->SetThinSlab(true, nullptr, nullptr, std::max(2., half));
    // No camera moves when the thickness changes, so the tool tells itself.
    OnCameraChanged(nullptr, &Space());  // the slices show it too
}

void xThinslabTool::Drag(int kind, const VolumePoint& from, const VolumePoint& to, const xViewWidgetBase& view) {
    if (view.GetImageType() == TImageType::CPR) {
        const VolumePoint centre = VolumePoint::From(Space().GetCamera()->GetFocalPoint());
        // The distance is measured along the slab's own normal, so it needs no correction for
        // steepness. Either edge gives the same result, as the sign is dropped.
        return SetHalfThickness(
            std::abs(Dot(to - centre, VolumeVector::From(Space().GetCamera()->GetViewPlaneNormal()))));
    }
    const auto band = In(view);
    if (!band) return;
    if (kind == Centre) return Move(to - from);
    // Undoes the division in In: an edge dragged to 10 from the middle at a steepness of 0.5 means
    // a half thickness of 5.
    if (kind == Thickness) return SetHalfThickness(std::abs(Dot(to - band->Middle, band->Across)) * band->Steepness);
    const VolumeVector a = from - band->Middle, b = to - band->Middle, slice = view.GetWidgetNormal();
    // The signed angle from a to b about the slice's normal. Both arguments grow with the lengths
    // of a and b, so the distance of the mouse from the middle doesn't matter.
    const double angle = std::atan2(Dot(Cross(a, b), slice), Dot(a, b));
    Space().MoveCamera([&](vtkCamera& camera) {
        const VolumePoint focal = VolumePoint::From(camera.GetFocalPoint());
        // The slab turns about the focal point, which stays. Since the axis is the slice's normal,
        // the steepness and with it the width of the band stay too.
        camera.SetPosition((focal + Rotated(VolumePoint::From(camera.GetPosition()) - focal, angle, slice)).v);
        camera.SetViewUp(Rotated(VolumeVector::From(camera.GetViewUp()), angle, slice).v);
    });
}
