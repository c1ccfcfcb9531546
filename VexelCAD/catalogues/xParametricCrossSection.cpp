/*
 * Builds, edits, draws and stores the outline that bars are swept along. Usual shapes are computed
 * from diameters, rotation and translation, whereas a custom one is a chain of curves in
 * `objects`, so edits change the numbers of the first and the points of the second. GetOutline
 * brings both to one form, a polygon without a repeated end point, and Offset and GetScreenshot
 * start from that. WriteData and ReadData share one list of plain values and keep the curves as
 * polylines.
 */
#include "VexelCAD/catalogues/xParametricCrossSection.h"

#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/curves/shape/CurveOffset.h"

using bars::Outline;
using ml::plane::point;
using Shape = TCrossSectionShape;
using namespace xSerializeLibrary;

namespace {

// Points on the outline of a usual shape.
constexpr int Fine = 100;

// Points nearer than 0.0001 mm count as one, which absorbs the rounding of stored or computed
// ends.
bool Meet(const point& a, const point& b) {
    return std::hypot(a[0] - b[0], a[1] - b[1]) < 1e-4;
}

Outline Usual(Shape shape, double across, double upwards) {
    // The square's corners are round: between a circle's and sharp ones.
    const auto bend = [&](double value) {
        // The root pushes the diagonal outwards and keeps the four extremes. With 3 mm across, the
        // point at 45° lies at x = 1.5 · √0.707 = 1.26, where a circle has 1.06 and a sharp corner
        // 1.5. The sign is put back because the root is taken of the absolute value.
        return shape == Shape::Square ? std::copysign(std::sqrt(std::abs(value)), value) : value;
    };
    Outline outline;
    for (int i = 0; i < Fine; ++i) {
        const double angle = 2 * std::numbers::pi * i / Fine;
        outline.push_back({across / 2 * bend(std::cos(angle)), upwards / 2 * bend(std::sin(angle))});
    }
    return outline;
}

/// Calls visit(element, value) for the plain values.
void VisitValues(auto& section, auto&& visit) {
    // Writing and reading both go through this list, so a value added here is stored and restored
    // at once. The names are those of the XML elements; changing one cuts off projects already
    // saved.
    visit("Shape", section.shape);
    visit("MinorDiameter", section.minorDiameter);
    visit("MajorDiameter", section.majorDiameter);
    visit("Maxilla", section.maxilla);
    visit("Rotation", section.rotation);
}

Outline ToOutline(xPolyData& curve) {
    Outline outline;
    const auto points = curve.Points();
    const auto add = [&](const auto& p) { outline.push_back({p.x, p.y}); };
    // The order comes from the lines, since points may be stored in another one. A curve without
    // lines is taken in the order of its points.
    for (const long long id : curve.Lines().ids()) add(points[id]);
    if (outline.empty()) std::for_each(points.begin(), points.end(), add);
    return outline;
}

// The line isn't closed here: a closed curve has to bring its first point again as its last.
xPolyDataPtr ToLine(const Outline& outline) {
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> lines;
    lines->InsertNextCell(static_cast<int>(outline.size()));
    for (const auto& [x, y] : outline) lines->InsertCellPoint(points->InsertNextPoint(x, y, 0));
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetLines(lines);
    return mesh;
}

}  // namespace

bool xParametricCrossSection::IsClosed() const {
    if (shape != Shape::Custom) return true;
    // Compares just the two ends of the whole chain; the joints between curves aren't looked at.
    // One curve that returns to its start is enough.
    return !objects.empty() && objects.front().size() > 1 && objects.back().size() > 1 &&
           Meet(objects.front().front(), objects.back().back());
}

Outline xParametricCrossSection::GetOutline() const {
    if (!IsClosed()) return {};
    Outline outline;
    if (shape == Shape::Custom) {
        for (const Outline& curve : objects)
            for (const auto& [x, y] : curve)
                if (const point p{maxilla ? -x : x, y}; outline.empty() || !Meet(outline.back(), p))
                    outline.push_back(p);
        // The polygon closes by itself, so the last point goes when it repeats the first.
        if (outline.size() > 1 && Meet(outline.front(), outline.back())) outline.pop_back();
    } else {
        outline = Usual(shape, minorDiameter, shape == Shape::Circle ? minorDiameter : majorDiameter);
        // Turning comes first and then the shift, so the shape turns about its own middle. At 90°
        // the point (1.5, 0) becomes (0, 1.5), and the translation is added to that.
        const double angle = rotation * std::numbers::pi / 180, c = std::cos(angle), s = std::sin(angle);
        for (auto& [x, y] : outline)
            std::tie(x, y) = std::pair(c * x - s * y + translation[0], s * x + c * y + translation[1]);
    }
    // A drawing may run clockwise, and turning it over for the upper jaw reverses its direction,
    // so the order is settled last, from the sign of the area.
    if (bars::SignedArea(outline) < 0) std::reverse(outline.begin(), outline.end());
    return outline;
}

/// `move` goes from the middle of all points.
void xParametricCrossSection::MoveDrawn(const std::function<point(const point&)>& move) {
    // The middle is the mean of the points, not of the area: stretches with many points pull it
    // towards them, and a point shared by two curves counts twice.
    point middle{};
    std::size_t count = 0;
    for (const Outline& curve : objects)
        for (const point& p : curve) middle[0] += p[0], middle[1] += p[1], ++count;
    if (count == 0) return;
    middle = {middle[0] / static_cast<double>(count), middle[1] / static_cast<double>(count)};
    for (Outline& curve : objects)
        for (point& p : curve) {
            const point moved = move({p[0] - middle[0], p[1] - middle[1]});
            p = {middle[0] + moved[0], middle[1] + moved[1]};
        }
}

void xParametricCrossSection::Rotate(float angle) {
    if (shape != Shape::Custom) {
        // Keeps the angle within a turn, with its sign: 350 and 20 more give 10, while -350 and 20
        // less give -10.
        rotation = std::fmod(rotation + angle, 360.f);
        return;
    }
    const double c = std::cos(angle * std::numbers::pi / 180), s = std::sin(angle * std::numbers::pi / 180);
    MoveDrawn([=](const point& p) { return point{c * p[0] - s * p[1], s * p[0] + c * p[1]}; });
}

void xParametricCrossSection::Mirror(bool horizontal) {
    if (shape != Shape::Custom) {
        // Usual shapes are symmetric about both of their axes, so either mirroring comes down to
        // the opposite rotation: 30° becomes -30°. The translation stays.
        rotation = -rotation;
        return;
    }
    MoveDrawn([=](const point& p) { return horizontal ? point{p[0], -p[1]} : point{-p[0], p[1]}; });
}

bool xParametricCrossSection::Offset(float distance) {
    xParametricCrossSection drawn = *this;
    // The new curve is stored as drawn, before the turn for the upper jaw. Taking the outline with
    // that turn would apply it a second time at the next GetOutline.
    drawn.maxilla = false;
    const Outline outline = drawn.GetOutline();
    if (shape != Shape::Custom || outline.size() < 3) return false;
    constexpr float Scale = 10'000, Clean = 0.001f;
    vtkNew<vtkPoints> points;
    for (const auto& [x, y] : outline) points->InsertNextPoint(x, y, 0);
    xMeshLibrary::CurveOffset(points, nullptr, distance, ClipperLib::jtMiter, Scale, Clean, nullptr,
                              ClipperLib::etClosedPolygon);
    // The points were replaced by the result. If too few are left, `objects` is still untouched
    // and the section stays as it was.
    if (points->GetNumberOfPoints() < 3) return false;
    Outline wider;
    for (vtkIdType i = 0; i < points->GetNumberOfPoints(); ++i)
        wider.push_back({points->GetPoint(i)[0], points->GetPoint(i)[1]});
    // IsClosed wants the ends to meet, and GetOutline gave a polygon without the repeated point,
    // so it is added again. The curves are now a single one.
    if (!Meet(wider.front(), wider.back())) wider.push_back(wider.front());
    objects = {std::move(wider)};
    return true;
}

QImage xParametricCrossSection::GetScreenshot(int width, int height, const QColor& background) const {
    // At least one pixel each way, since an image of size 0 would be null and couldn't be painted
    // on.
    QImage picture(std::max(width, 1), std::max(height, 1), QImage::Format_RGB32);
    picture.fill(background);
    QPolygonF outline;
    // In a picture y runs downwards, in the section upwards.
    for (const auto& [x, y] : GetOutline()) outline << QPointF(x, -y);
    const QRectF bounds = outline.boundingRect();
    // A drawing that isn't closed has no outline and gives the bare background; this also keeps
    // the division below from a zero size.
    if (bounds.isEmpty()) return picture;
    // The tighter direction decides, with some room left: an outline of 3 × 5 mm in 110 × 110
    // pixels gets min(36.7, 22) / 1.1 = 20 pixels per mm, so its height takes 100.
    const double scale = std::min(width / bounds.width(), height / bounds.height()) / 1.1;
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(width / 2., height / 2.);
    painter.scale(scale, scale);
    // The painter applies the last transformation first: the outline's centre goes to the origin,
    // is scaled there, and then moves to the middle of the picture.
    painter.translate(-bounds.center());
    // The pen is scaled along with the outline; dividing by the scale keeps it 1.5 pixels wide.
    painter.setPen(QPen(Qt::white, 1.5 / scale));
    painter.drawPolygon(outline);
    return picture;
}

void xParametricCrossSection::WriteData(QDomDocument& document, QDomElement parent, xSaveProject& project) const {
    QDomElement element = document.createElement("ParametricCrossSection");
    if (parent.isNull()) {
        document.appendChild(element);
        SetTimestamp(element);
        SetVersion(element);
    } else {
        parent.appendChild(element);
    }
    VisitValues(*this, [&](const char* name, const auto& value) { WriteArray(document, element, name, &value, 1); });
    // The translation is in doubles and is stored as two floats, apart from the shared list.
    const float moved[]{static_cast<float>(translation[0]), static_cast<float>(translation[1])};
    WriteArray(document, element, "TranslationX", moved, 1);
    WriteArray(document, element, "TranslationY", moved + 1, 1);
    if (objects.empty()) return;
    QDomElement list = document.createElement("Objects");
    element.appendChild(list);
    for (const Outline& curve : objects) {
        QDomElement own = document.createElement("PolyLine2DLabel");
        list.appendChild(own);
        WriteLines(document, own, "PolyLine", ToLine(curve).get(), &project);
    }
}

bool xParametricCrossSection::ReadData(const QDomElement& element, xLoadProject& project) {
    VisitValues(*this, [&](const char* name, auto& value) {
        if (const QDomElement stored = element.firstChildElement(name); !stored.isNull()) ReadArray(stored, &value);
    });
    for (const int axis : {0, 1}) {
        float moved = 0;
        ReadArray(element.firstChildElement(axis == 0 ? "TranslationX" : "TranslationY"), &moved);
        translation[axis] = moved;
    }
    // Curves are replaced, not added to, so reading into a section that was in use leaves none of
    // its old ones.
    objects.clear();
    for (QDomElement own = element.firstChildElement("Objects").firstChildElement(); !own.isNull();
         own = own.nextSiblingElement()) {
        // An arc has three points that it was drawn with, and beside them its curve.
        const QDomElement arc = own.firstChildElement("Arc");
        const xPolyDataPtr curve = MakePolyData();
        // One unreadable curve fails the whole section, because the chain would have a gap without
        // it.
        if (!ReadLines(arc.isNull() ? own.firstChildElement("PolyLine") : arc, curve.get(), &project)) return false;
        objects.push_back(ToOutline(*curve));
    }
    // The stored number was taken over unchecked, so it is compared here with the range of the
    // shapes, 0 to 3.
    return static_cast<int>(shape) >= 0 && shape <= Shape::Custom;
}
