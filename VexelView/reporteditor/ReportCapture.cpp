/*
 * Makes report pictures from the volume, the plan and the views. FromPicture turns a rendered
 * picture into a TListItem whose outlines are in pixels; Cut adds the plane it lies in, and
 * Sections, Slices and CurveSlice choose such planes. View instead reads what a widget saves as
 * XML. The stored plane, scale and curve are what TakeAnew later needs to draw the outlines again
 * without replacing the picture.
 */
#include "VexelView/reporteditor/ReportCapture.h"

#include <algorithm>
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/report/PlanPictures.h"
#include "VexelView/views/ViewLetters.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"

namespace capture {

// Each subpath becomes a chain of separate segments; one with a single point adds none. All plan
// lines get the same object type, whatever body they come from.
static TPageItemObject Outline(const ReportPicture::Line& line, const QTransform& toPixels) {
    TPageItemObject object;
    object.Type = _IMPLANT_OBJECT;
    object.Color = line.Color;
    for (const QPolygonF& part : line.Path.toSubpathPolygons(toPixels))
        for (int i = 1; i < part.size(); ++i) object.Lines << QLineF(part[i - 1], part[i]);
    return object;
}

// Without a widget of this type the item keeps the window it had.
static void TakeWindow(const TMainForm& form, TImageType type, TListItem& item) {
    if (const xViewWidgetBase* const view = form.LayoutManager->FindImageWidget(type))
        view->GetScalarRange(item.WindowWidth, item.WindowLevel);
}

// The picture must not be empty, as its width divides here. 60 mm over 600 pixels give a PixelSize
// of 0.1, so a line point at 5 mm lands on pixel 50.
static TListItem FromPicture(const ReportPicture& picture, const char* type) {
    TListItem item;
    item.Picture = picture.Image;
    item.ImageType = type;
    item.PixelSize = picture.Size.width() / picture.Image.width();
    item.Focus = QRectF(picture.Image.rect()).center();
    item.LeftLabel = picture.Left;
    item.RightLabel = picture.Right;
    const QTransform toPixels = QTransform::fromScale(1 / item.PixelSize, 1 / item.PixelSize);
    for (const ReportPicture::Line& line : picture.Lines) item.Objects.push_back(Outline(line, toPixels));
    return item;
}

/// The plane's slice around `plane.Origin`.
static TListItem Cut(const TMainForm& form, const ViewPlane& plane, QSizeF mm, double pixel, const char* type) {
    TListItem item = FromPicture(CutPicture(form, plane, mm, pixel), type);
    // Volume units per pixel. X and Y are scaled by it while the normal keeps its length, and the
    // offset of -Focus puts the plane's origin in the picture's middle.
    const double step = form.Volume()->ConvertScalar_mm_3D({item.PixelSize}).units;
    item.Plane = {plane.Origin, -item.Focus, plane.Tangent * step, plane.ViewUp * step, plane.Normal};
    return item;
}

std::optional<TListItem> View(const TMainForm& form, xViewWidgetBase& view) {
    xVarororAzerudiDocument document;
    auto item = TImageList::ReadImage(document, view.SaveToXML(document, "IMAGES::"));
    if (!item) return {};
    item->XmlName.clear();
    item->DistanceFromStart.reset();
    // Without a scale neither the focus nor the outlines can be placed, so the picture goes out as
    // it was read.
    if (!item->HasScale()) return item;
    item->Plane.Offset -= QPointF(0.5, 0.5);  // there a pixel's middle counts, here its corner
    double x = 0, y = 0;
    const QSize size = view.DisplaySize();
    view.Convert3D_2D(view.DisplayToWorld(size.width() / 2., size.height() / 2.), x, y);
    // The middle of the widget, as a place in the picture. If the view was moved so far that its
    // middle lies beside the picture, the nearest edge is taken: x = -20 becomes 0.
    item->Focus = {std::clamp(x + 0.5, 0., double(item->Picture.width())),
                   std::clamp(y + 0.5, 0., double(item->Picture.height()))};
    if (view.GetFilterMode() != TFilterMode::MPR) return item;
    // PlanLines measures from the plane's origin, not from the picture's corner, so the offset has
    // to be taken off after scaling. With 0.1 mm per pixel and an offset of -300, a point at 5 mm
    // lands on 50 + 300 = 350.
    const QTransform toPixels = QTransform::fromScale(1 / item->PixelSize, 1 / item->PixelSize) *
                                QTransform::fromTranslate(-item->Plane.Offset.x(), -item->Plane.Offset.y());
    for (const ReportPicture::Line& line : PlanLines(form, view.GetWidgetPlane()))
        item->Objects.push_back(Outline(line, toPixels));
    return item;
}

// The letters come in the order top, bottom, left, right, with a blank for a side that has none:
// "AP R" leaves the left label empty.
static void TakeSides(const QString& letters, TListItem& item) {
    QString TListItem::*const sides[] = {&TListItem::TopLabel, &TListItem::BottomLabel, &TListItem::LeftLabel,
                                         &TListItem::RightLabel};
    for (int side = 0; side < 4; ++side) item.*sides[side] = letters.mid(side, 1).trimmed();
}

TListItem Scout(const TMainForm& form, TImageType type) {
    const std::array<double, 3> extent = form.Volume()->Get3DDims();
    const double unit = form.Volume()->GetDataSpacing();
    const ViewPlane plane = ViewPlane::Standard(type, {{extent[0] / 2, extent[1] / 2, extent[2] / 2}});
    const QSizeF size(views::Depth(extent, plane.Tangent) * unit, views::Depth(extent, plane.ViewUp) * unit);
    TListItem item = FromPicture(ScoutPicture(form, plane, size, unit), {});
    item.ImageType = GetStringFromImageType(type);
    item.FilterType = GetStringFromFilterMode(TFilterMode::SCT);
    // The axes stay unscaled, unlike in Cut, because a pixel here is one volume unit.
    item.Plane = {plane.Origin, -item.Focus, plane.Tangent, plane.ViewUp, plane.Normal};
    TakeSides(ViewLetters(plane, type, form), item);
    return item;
}

TListItem Panorama(const TMainForm& form, const TCPRCurve& curve, const PanoramaCut& cut) {
    ReportPicture picture = PanoramaPicture(form, curve, cut);
    // The check has to come before FromPicture, which divides by the width. PanoramaOutlines
    // relies on getting an empty item here.
    if (picture.Image.isNull()) return {};
    TListItem item = FromPicture(picture, "CPR");
    item.FilterType = GetStringFromFilterMode(cut.Mode);
    item.DistanceFromStart = cut.Offset;
    item.Thickness = cut.Mode == TFilterMode::MPR ? 0 : cut.Thickness;
    item.Curve = std::move(picture.Columns);
    // The last lines are the implants', in the order of their numbers.
    const std::size_t first = item.Objects.size() - picture.Labels.size();
    // With 7 outlines and 2 labels, objects 5 and 6 get the names. There must be at least as many
    // lines as labels, or the unsigned difference would wrap round. The labels' places are in mm
    // like the lines.
    for (std::size_t i = 0; i < picture.Labels.size(); ++i) {
        item.Objects[first + i].Name = picture.Labels[i].Text;
        item.Objects[first + i].Info = picture.Labels[i].At / item.PixelSize;
    }
    TakeWindow(form, TImageType::CPR, item);
    return item;
}

TListItem CurveSlice(const TMainForm& form, const TCPRCurve& curve) {
    VolumeVector normal;
    VolumePoint origin;
    curve.GetPlaneNormal(normal, origin);
    const std::array<double, 3> extent = form.Volume()->Get3DDims();
    const double unit = form.Volume()->GetDataSpacing();
    // Only the height comes from the curve; the slice is a plain axial one around the middle of
    // the volume, even if the curve's plane is tilted.
    ViewPlane plane = ViewPlane::Standard(TImageType::Axial, {{extent[0] / 2, extent[1] / 2, origin.v[2]}});
    TListItem item = Cut(form, plane, QSizeF(extent[0], extent[1]) * unit, unit, "AXIAL");
    TakeSides(ViewLetters(plane, TImageType::Axial, form), item);
    TakeWindow(form, TImageType::Axial, item);
    return item;
}

std::vector<TListItem> Sections(const TMainForm& form, const TCPRCurve& curve, double start, double end, double step,
                                double size, const Progress& progress) {
    std::vector<TListItem> sections;
    const TCurveSource& line = *curve.GetSpline();
    // Millimetres between neighbouring curve points: 100 mm with 201 points give 0.5, so a section
    // at 12.2 mm uses point 24. The lower limit of 1 avoids a division by zero for a curve of one
    // point.
    const double spacing = curve.GetCurveLength().mm / std::max(1, line.Count() - 1);
    // `step` must be above zero, or the loop never ends. Multiplying instead of adding up keeps
    // rounding errors from growing, and the small allowance saves the section that falls exactly
    // on the end.
    for (int i = 0; start + i * step <= end + 1e-6; ++i) {
        const double at = start + i * step;
        const CurveFrame frame = line.GetCrossImageVectors(qRound(at / spacing));
        // The curve's direction becomes the plane's normal, so that the section stands across the
        // curve, with the binormal upwards.
        ViewPlane plane{frame.Point, frame.Tangent, frame.Binormal, frame.Normal};
        planner::GetBLOrientation(plane.Origin, plane.Tangent, plane.ViewUp, plane.Normal);  // as in the views
        TListItem item = Cut(form, plane, {size, size}, 0.1, "CROSS_SECTION");
        item.StackImageType = "CPR";
        item.DistanceFromStart = at;
        TakeSides(ViewLetters(plane, TImageType::CrossSection, form), item);
        TakeWindow(form, TImageType::CrossSection, item);
        sections.push_back(std::move(item));
        progress();
    }
    return sections;
}

/// How far the slices reach through the volume, in mm.
static double Reach(const TMainForm& form, const xViewWidgetBase& view, double range) {
    return views::Depth(form.Volume()->Get3DDims(), view.GetWidgetNormal()) * form.Volume()->GetDataSpacing() * range;
}

// 50 mm in steps of 2 make 25 slices; the small deduction keeps a rounding error from making 26.
// There is at least one, and `step` must not be zero.
int SliceCount(const TMainForm& form, const xViewWidgetBase& view, double step, double range) {
    return std::max(1, int(std::ceil(Reach(form, view, range) / step - 1e-6)));
}

// The half is a whole number, so one slice always lies in the view's own plane: 5 slices run from
// -2 to 2 steps, 4 slices from -2 to 1.
double OffsetOf(int slice, int count, double step) {
    return (slice - count / 2) * step;
}

std::vector<TListItem> Slices(const TMainForm& form, const xViewWidgetBase& view, double step, double range,
                              const Progress& progress) {
    const TRawData& volume = *form.Volume();
    const std::array<double, 3> extent = volume.Get3DDims();
    const double unit = volume.GetDataSpacing();
    ViewPlane plane = view.GetWidgetPlane();
    const VolumePoint middle{{extent[0] / 2, extent[1] / 2, extent[2] / 2}};
    // The slices are centred on the volume and sized to cover it, wherever the view itself has
    // been moved.
    const VolumePoint centre = plane.Project(middle);
    const QSizeF size(views::Depth(extent, plane.Tangent) * unit, views::Depth(extent, plane.ViewUp) * unit);
    const QString type = GetStringFromImageType(view.GetImageType());
    std::vector<TListItem> slices;
    const int count = SliceCount(form, view, step, range);
    for (int i = 0; i < count; ++i) {
        plane.Origin = centre + plane.Normal * (OffsetOf(i, count, step) / unit);
        // Slices outside the volume are left out without a call of `progress`, so there can be
        // fewer than SliceCount says. DistanceFromStart still counts them, as it follows `i`.
        if (!volume.PointInside3D(plane.Origin)) continue;
        TListItem item = Cut(form, plane, size, unit, "CROSS_SECTION");
        item.StackImageType = type;
        item.DistanceFromStart = i * step;
        TakeSides(ViewLetters(plane, view.GetImageType(), form), item);
        TakeWindow(form, view.GetImageType(), item);
        slices.push_back(std::move(item));
        progress();
    }
    return slices;
}

/// Nothing when the panorama itself would be another one.
static std::optional<std::vector<TPageItemObject>> PanoramaOutlines(const TMainForm& form, const TListItem& item) {
    const TCPRCurve* const curve = FindCurrentCPR(*form.Item3DCollection);
    PanoramaCut cut{.Thickness = item.Thickness, .Offset = item.DistanceFromStart.value_or(0)};
    // The item keeps only the mode's name, so the mode is found by comparing; an unknown name
    // leaves the default of PanoramaCut.
    for (const TFilterMode mode : {TFilterMode::MPR, TFilterMode::MIP, TFilterMode::RAY})
        if (item.FilterType == GetStringFromFilterMode(mode)) cut.Mode = mode;
    TListItem now = curve ? Panorama(form, *curve, cut) : TListItem();  // empty without a picture
    // The outlines fit only if the columns run along the same curve and the picture has the same
    // size. A missing curve gives an empty item, which fails here against any real picture.
    if (now.Curve != item.Curve || now.Picture.size() != item.Picture.size()) return {};
    return std::move(now.Objects);
}

// Replaces the outlines only; the pixels stay. The item is not touched before the last step, so a
// false return leaves it as it was.
bool TakeAnew(const TMainForm& form, TListItem& item) {
    if (!item.HasScale()) return false;
    std::vector<TPageItemObject> objects;
    if (item.IsPanorama()) {
        auto outlines = PanoramaOutlines(form, item);
        if (!outlines) return false;
        objects = std::move(*outlines);
    } else {
        const QTransform toPixels = QTransform::fromScale(1 / item.PixelSize, 1 / item.PixelSize) *
                                    QTransform::fromTranslate(-item.Plane.Offset.x(), -item.Plane.Offset.y());
        // The stored axes are as long as a pixel, so they are brought back to unit length. The
        // order is normal, up, tangent, hence Y before X.
        const ViewPlane plane{item.Plane.Origin, item.Plane.Normal, views::Unit(item.Plane.Y),
                              views::Unit(item.Plane.X)};
        for (const ReportPicture::Line& line : PlanLines(form, plane)) objects.push_back(Outline(line, toPixels));
    }
    // What is no outline is carried over behind the new outlines, and has to be copied before the
    // old list is replaced.
    std::ranges::copy_if(item.Objects, std::back_inserter(objects), [](const auto& one) { return !one.IsOutline(); });
    item.Objects = std::move(objects);
    return true;
}

}  // namespace capture
