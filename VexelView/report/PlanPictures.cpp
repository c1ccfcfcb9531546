/*
 * Makes the report's flat pictures from the volume: slices and slabs along a plane, and the
 * panorama along the dental curve. PlanesOf derives an implant's two planes; CutPicture samples
 * grey values on such a plane and lays the outlines of the visible bodies over them, while
 * ScoutPicture sums up the depth without outlines. PanoramaPicture reslices the volume afresh and
 * projects nerves and implants with the same curve frames. Sizes and lines are in millimetres,
 * positions in volume units, and voxel coordinates appear only at the samplers.
 */
#include "VexelView/report/PlanPictures.h"

#include <algorithm>

#include "VexelCAD/views/picture/SideLetters.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/report/ImplantReport.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/SliceSampler.h"
#include "VexelView/views/ViewLetters.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"

using namespace views;

namespace {

QImage GreyImage(const TMainForm& form, TImageType type, const std::vector<short>& values, int width, int height) {
    GreyWindow window{double(form.Volume()->WindowWidth), double(form.Volume()->WindowLevel)};
    // The volume's own window is the fallback; where a view of this type exists, its current width
    // and level replace it, so the report shows the greys the user has set.
    if (const xViewWidgetBase* const view = form.LayoutManager->FindImageWidget(type))
        view->GetScalarRange(window.Width, window.Level);
    std::vector<std::uint32_t> pixels;
    PaintGrey(values, window, pixels);
    // This QImage only borrows the pixels. The conversion to another format makes a copy that owns
    // its data, which must happen before the vector goes out of scope.
    return QImage(reinterpret_cast<const uchar*>(pixels.data()), width, height, QImage::Format_RGBA8888)
        .convertToFormat(QImage::Format_Grayscale8);
}

// Gathers bodies as borrowed pointers, valid only as long as their items. The type tests don't
// exclude each other: an implant is also a pin, so its sleeve and abutments come in beside its own
// body. Missing or invisible bodies are dropped one by one.
std::vector<const TPolyObjectVTK*> Bodies(const TMainForm& form) {
    std::vector<const TPolyObjectVTK*> bodies;
    const auto add = [&](const TPolyObjectVTK* body) {
        if (body && body->GetVisibility()) bodies.push_back(body);
    };
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        if (item->IsDeleted() || !item->IsVisible()) continue;
        if (const auto* const nerve = dynamic_cast<const TNerve*>(item)) add(nerve->GetPolyObject());
        if (const auto* const body = dynamic_cast<const TItem3D*>(item)) add(body->GetPolyObjectVTK());
        if (const auto* const pin = dynamic_cast<const TPin*>(item)) add(pin->GetSleevePolyObject());
        if (const auto* const implant = dynamic_cast<const TImplant*>(item)) {
            for (const TObjectType part : {_ABUTMENT_OBJECT, _SECONDARY_ABUTMENT_OBJECT})
                add(implant->GetPartPolyObject(part));
        }
    }
    return bodies;
}

/// Where a plane cuts a body, in the plane's own millimetres from its origin.
QPainterPath Outline(const TPolyObjectVTK& body, const ViewPlane& plane, double mm) {
    struct Corner {
        double Side, X, Y;
    };
    std::vector<Corner> corners;
    corners.reserve(body.Mesh().Points().size());
    for (const ml::vec3f& point : body.Mesh().Points()) {
        const VolumeVector d = body.At({point.x, point.y, point.z}) - plane.Origin;
        // The distance from the plane can stay in volume units, as only its sign and ratios are
        // used. X and Y are drawn, so they become millimetres.
        corners.push_back({Dot(d, plane.Normal), Dot(d, plane.Tangent) * mm, Dot(d, plane.ViewUp) * mm});
    }
    QPainterPath path;
    for (const ml::triangle_ids& triangle : body.Mesh().Triangles()) {
        QPointF ends[2];
        int count = 0;
        for (int i = 0; i < 3 && count < 2; ++i) {
            const Corner &a = corners[triangle[i]], &b = corners[triangle[(i + 1) % 3]];
            // Zero counts as the positive side, so even with a corner exactly on the plane a
            // triangle has either no crossing or two. It also means the two distances differ, and
            // the division below can't be by zero.
            if ((a.Side < 0) == (b.Side < 0)) continue;
            // Distances of -1 and 3 give t = 0.25, a quarter of the way from a to b.
            const double t = a.Side / (a.Side - b.Side);
            ends[count++] = {a.X + t * (b.X - a.X), a.Y + t * (b.Y - a.Y)};
        }
        if (count < 2) continue;
        // Each triangle adds a loose segment of its own; the segments are not joined into closed
        // loops, so the path suits stroking, not filling.
        path.moveTo(ends[0]);
        path.lineTo(ends[1]);
    }
    return path;
}

/// The convex outline of points, which is how an implant looks on the panorama.
QPainterPath Hull(std::vector<QPointF> points) {
    // Positive if c lies on the one side of the line a to b that the hull keeps: (0,0), (1,0),
    // (1,1) give 1. Points in a row give 0, and the middle one is dropped.
    const auto turn = [](const QPointF& a, const QPointF& b, const QPointF& c) {
        return (b.x() - a.x()) * (c.y() - a.y()) - (b.y() - a.y()) * (c.x() - a.x());
    };
    std::sort(points.begin(), points.end(),
              [](const QPointF& a, const QPointF& b) { return std::pair(a.x(), a.y()) < std::pair(b.x(), b.y()); });
    QPolygonF hull;
    // The first pass builds one half of the hull from the sorted points, the second the other half
    // from the reversed ones. `start` keeps the second pass from removing points of the first.
    for (int pass = 0; pass < 2; ++pass) {
        const int start = hull.size();
        for (const QPointF& point : points) {
            while (hull.size() - start > 1 && turn(hull[hull.size() - 2], hull.back(), point) <= 0) hull.pop_back();
            hull.push_back(point);
        }
        // The last point of each half is the first of the other, so it is left out here. With no
        // points at all there is nothing to remove.
        if (!hull.isEmpty()) hull.pop_back();
        std::reverse(points.begin(), points.end());
    }
    QPainterPath path;
    path.addPolygon(hull);
    path.closeSubpath();
    return path;
}

/// Millimetres of a panorama that has all implants and the nerves below them in it.
double HeightOfPlan(const TMainForm& form, const TCPRCurve& curve) {
    constexpr double margin = 4, largest = 80;
    const TCurveSource& line = *curve.GetSpline();
    double farthest = 0;
    const auto include = [&](const VolumePoint& point) {
        const CurveFrame frame = line.GetCrossImageVectors(line.FindNearestPoint(point));
        farthest = std::max(farthest, std::abs(Dot(point - frame.Point, frame.Binormal)));
    };
    for (const TImplant* const implant : ImplantsOf(form)) {
        VolumePoint bottom, top;
        implant->GetRotatePoints(bottom, top, false);
        include(bottom);
        include(top);
        for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
            const auto* const nerve = dynamic_cast<const TNerve*>(item);
            // Only the nerve's point nearest to the implant's bottom counts; a part of the nerve
            // far from the implants doesn't make the panorama taller.
            if (nerve && !nerve->IsDeleted() && nerve->GetPolyObject())
                include(nerve->GetSpline()->Points()[nerve->GetSpline()->FindNearestPoint(bottom)]);
        }
    }
    // Doubled because the curve runs at half height. With 60 units as the farthest and 0.3 mm a
    // unit, 18 + 4 mm give a height of 44 mm. Without implants it is 8 mm, and the caller then
    // takes the curve's own height if that is larger.
    return std::min(largest, 2 * (farthest * form.Volume()->GetDataSpacing() + margin));
}

}  // namespace

std::vector<ReportPicture::Line> PlanLines(const TMainForm& form, const ViewPlane& plane) {
    std::vector<ReportPicture::Line> lines;
    for (const TPolyObjectVTK* const body : Bodies(form)) {
        const QPainterPath path = Outline(*body, plane, form.Volume()->GetDataSpacing());
        // A body that the plane misses has an empty path and gets no line.
        if (!path.isEmpty()) lines.push_back({path, body->GetColor()});
    }
    return lines;
}

/// A slice around the plane's origin, or a slab of the whole volume.
static ReportPicture Sampled(const TMainForm& form, const ViewPlane& plane, QSizeF size, double pixel, bool through) {
    const TRawData& volume = *form.Volume();
    const double step = volume.ConvertScalar_mm_3D({pixel}).units;
    SliceFrame frame;
    // Size and pixel are both in millimetres: 40 by 30 at 0.25 gives 160 by 120 samples. `step` is
    // the same pixel in volume units.
    frame.Width = int(size.width() / pixel);
    frame.Height = int(size.height() / pixel);
    VolumePoint corner =
        plane.Origin - plane.Tangent * (frame.Width * step / 2) - plane.ViewUp * (frame.Height * step / 2);
    const double depth = Depth(volume.Get3DDims(), plane.Normal);
    if (through) {
        // Samples lie one unit apart along the normal, half of them on either side of the plane's
        // origin: a depth of 400 gives 401 samples from -200 to 200.
        frame.Samples = int(depth) + 1;
        corner = corner - plane.Normal * (depth / 2);
    }
    // The sampler walks in voxels. Converting the corner and its neighbours and subtracting gives
    // the steps there, with whatever scale and direction the conversion has, provided it is the
    // same everywhere.
    const VoxelPoint first = volume.Convert3D_Raw(corner), right = volume.Convert3D_Raw(corner + plane.Tangent * step),
                     down = volume.Convert3D_Raw(corner + plane.ViewUp * step),
                     behind = volume.Convert3D_Raw(corner + plane.Normal);
    for (int axis = 0; axis < 3; ++axis) {
        frame.Corner[axis] = first.v[axis];
        frame.Right[axis] = right.v[axis] - first.v[axis];
        frame.Up[axis] = down.v[axis] - first.v[axis];
        if (through) frame.Through[axis] = behind.v[axis] - first.v[axis];
    }
    std::vector<short> values;
    SampleSlice({volume.GetMainImageArray().data(), volume.GetRawDims()}, frame, values);

    ReportPicture picture;
    picture.Size = size;
    picture.Image = GreyImage(form, TImageType::CrossSection, values, frame.Width, frame.Height);
    return picture;
}

ReportPicture CutPicture(const TMainForm& form, const ViewPlane& plane, QSizeF size, double pixel) {
    ReportPicture picture = Sampled(form, plane, size, pixel, false);
    picture.Lines = PlanLines(form, plane);
    // Outlines are measured from the plane's origin, which lies in the middle of the picture,
    // while the picture counts from its corner.
    for (ReportPicture::Line& line : picture.Lines) line.Path.translate(size.width() / 2, size.height() / 2);
    return picture;
}

ReportPicture ScoutPicture(const TMainForm& form, const ViewPlane& plane, QSizeF size, double pixel) {
    return Sampled(form, plane, size, pixel, true);
}

ImplantPlanes PlanesOf(const TImplant& implant, const TCPRCurve& curve) {
    VolumePoint bottom, top;
    implant.GetRotatePoints(bottom, top, false);
    const VolumePoint middle = bottom + (top - bottom) * 0.5;
    const VolumeVector axis = implant.Pose().Axis;
    const VolumeVector down = axis.v[2] > 0 ? -axis : axis;  // the patient's feet are below in every picture

    const TCurveSource& line = *curve.GetSpline();
    const int sample = line.FindNearestPoint(middle);
    CurveFrame frame = line.GetCrossImageVectors(sample);
    const VolumeVector way = -frame.Tangent;  // towards the patient's left
    // Taking out the part of the curve's direction that runs along the implant leaves a vector at
    // right angles to it, so both planes contain the axis even of a tilted implant. The curve must
    // not run parallel to the axis, or nothing would be left to normalise.
    const VolumeVector along = Unit(way - axis * Dot(way, axis));
    VolumeVector out = Unit(Cross(axis, along));
    // The cross product may point to either side; this turns it towards the cheek.
    if (Dot(out, TowardsCheek(&curve, middle)) < 0) out = -out;
    // The same side is right as in the cross-section on the screen.
    planner::GetBLOrientation(frame.Point, frame.Normal, frame.Binormal, frame.Tangent);

    ImplantPlanes planes;
    // `out` keeps pointing to the cheek for the other plane; only here may its sign change, to
    // agree with the frame's normal.
    planes.Across = {middle, along, down, Dot(out, frame.Normal) < 0 ? -out : out};
    planes.Along = {middle, out, down, along};
    planes.MesialLeft = sample > line.MiddleFlip();
    return planes;
}

ReportPicture PanoramaPicture(const TMainForm& form, const TCPRCurve& curve, const PanoramaCut& cut) {
    const TRawData& volume = *form.Volume();
    TCPRReslicer panorama(volume);
    std::vector<VoxelPoint> points;
    const TCurveSource& drawn = curve.InputSpline();
    const double offset = volume.ConvertScalar_mm_3D({cut.Offset}).units;
    // Shifts the drawn curve sideways by the offset along its normals, then converts to voxels,
    // which the reslicer takes. The binormals are passed on unchanged.
    for (std::size_t i = 0; i < drawn.Points().size(); ++i)
        points.push_back(volume.Convert3D_Raw(drawn.Points()[i] + drawn.Normals()[i] * offset));
    panorama.SetInput(std::move(points), curve.InputSpline().Binormals());
    // The plan can only make the panorama taller than the curve's own setting, not lower. This and
    // the other settings must come before PerformCPR.
    panorama.SetCPRHeight(std::max(curve.GetCPRHeight(), HeightOfPlan(form, curve)));
    panorama.SetCPRFilterMode(cut.Mode);
    panorama.SetCPRThickness(cut.Thickness);
    ReportPicture picture;
    // On failure the caller gets a picture without image, size or lines.
    if (!panorama.PerformCPR()) return picture;

    const CPRImage& image = panorama.GetOutputImage();
    const double mm = image.ColumnSpacing;
    // The reslicer's rows run from the bottom up, so the image is flipped; `at` below has to flip
    // its rows in the same way.
    picture.Image = GreyImage(form, TImageType::CPR, image.Values, image.Columns, image.Rows).mirrored();
    picture.Size = QSizeF(image.Columns, image.Rows) * mm;
    picture.Columns = panorama.Points();
    // Columns run from the first point to the last, and the binormals point down in the finished
    // picture, hence the minus.
    const VolumeVector along = panorama.Points().back() - panorama.Points().front(), up = -panorama.Binormals().front();
    const QString sides = SideLetters(along, up);
    picture.Left = sides.mid(2, 1).trimmed();
    picture.Right = sides.mid(3, 1).trimmed();
    const auto at = [&](const VolumePoint& point) {
        const int sample = panorama.FindNearestPoint(point);
        const CurveFrame frame = panorama.GetCrossImageVectors(sample);
        const VolumeVector d = point - frame.Point;
        // The curve lies on the middle row. With 200 rows and a point 30 units along the binormal,
        // the row is 70, and 129 after the flip. Across, the nearest sample is the column,
        // corrected by the rest along the tangent, which runs against the order of samples.
        const double row = image.Rows / 2 - Dot(d, frame.Binormal);
        return QPointF(sample - Dot(d, frame.Tangent), image.Rows - 1 - row) * mm;
    };
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        if (item->IsDeleted() || !item->IsVisible()) continue;
        if (const auto* const nerve = dynamic_cast<const TNerve*>(item)) {
            QPainterPath path;
            for (const VolumePoint& point : nerve->GetSpline()->Points())
                path.elementCount() == 0 ? path.moveTo(at(point)) : path.lineTo(at(point));
            picture.Lines.push_back({path, nerve->GetColor(), 0.5});
        }
    }
    for (const TImplant* const implant : ImplantsOf(form)) {
        const TPolyObjectVTK& body = *implant->GetPolyObjectVTK();
        std::vector<QPointF> corners;
        const auto& mesh = body.Mesh().Points();
        // Thins a large mesh to at most 500 points, since each one needs a search for its nearest
        // sample: 2600 points give a step of 6 and 434 points. Smaller meshes than 500 are taken
        // whole.
        for (std::size_t i = 0; i < mesh.size(); i += 1 + mesh.size() / 500)
            corners.push_back(at(body.At({mesh[i].x, mesh[i].y, mesh[i].z})));
        picture.Lines.push_back({Hull(std::move(corners)), body.GetColor(), 0.35});
        const bool up = implant->Pose().Axis.v[2] > 0;
        // Moves the label 4 mm past the implant's top, away from its body: up in the picture if
        // the axis points up, otherwise down.
        picture.Labels.push_back({at(body.Top()) + QPointF(0, up ? -4 : 4), PositionOf(*implant)});
    }
    return picture;
}
