/*
 * Divides a flat picture along a closed line into a face part and a mouth part. CutAlongLips
 * expresses the line in the picture's own plane, with the first corner as origin, triangulates
 * both parts there, and PutBack returns them to space with texture coordinates. Sheet holds the
 * frame that both directions of this conversion share.
 */
#include "VexelCAD/library/smile/LipCut.h"

#include <vtkFloatArray.h>
#include <vtkPointData.h>

#include <algorithm>

#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"

using ml::vec3d;
using ml::vec3f;

std::vector<vec3f> smile::LipLine(std::span<const vec3f> places) {
    constexpr int PerPiece = 12;
    if (places.size() < 3) return {};
    // Twelve samples for each place, so 8 places give 96.
    return xMeshLibrary::SampleSpline(places, PerPiece * static_cast<int>(places.size()), true, SplineKochanek, false);
}

namespace {

/// The rectangle, as its points tell it.
struct Sheet {
    explicit Sheet(std::span<const vec3f> points) : corner(points.front()) {
        const vec3d across = vec3d(points.back()) - corner;
        right = normalized(vec3d(points[1]) - corner);
        // The diagonal's share along the first row is the width, what remains is the height. A
        // diagonal of (100, 0, 60) with the row along x gives 100 and 60. This needs the second
        // point to lie in the first point's row.
        width = dot(across, right);
        height = length(across - right * width);
        up = (across - right * width) / height;
    }
    vec3d corner, right, up;
    double width, height;
};

/// From the plane of the sheet into its place, with the picture on it.
void PutBack(xPolyData& part, const Sheet& sheet) {
    vtkNew<vtkFloatArray> texture;
    texture->SetNumberOfComponents(2);
    for (vec3f& p : part.Points()) {
        // Must come before the next statement, which replaces the plane coordinates that the
        // division needs.
        texture->InsertNextTuple2(p.x / sheet.width, p.y / sheet.height);
        p = vec3f(sheet.corner + sheet.right * double(p.x) + sheet.up * double(p.y));
    }
    part.GetPointData()->SetTCoords(texture);
    part.PointsModified();
}

vec3f MiddleOf(xPolyData& surface) {
    vec3d sum;
    double area = 0;
    const auto points = surface.Points();
    for (const auto& [a, b, c] : surface.Triangles()) {
        // Twice the triangle's area; the factor cancels in the final division. Weighting by it
        // keeps many small triangles along the edge from pulling the middle towards them.
        const double size = length(cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a])));
        sum += vec3d(points[a] + points[b] + points[c]) * (size / 3);
        area += size;
    }
    return vec3f(sum / area);
}

}  // namespace

std::optional<smile::LipCut> smile::CutAlongLips(xPolyData& picture, std::span<const vec3f> line) {
    if (picture.GetNumberOfPoints() < 4 || line.size() < 3) return {};
    const Sheet sheet(picture.Points());
    // Written as a negation so that NaN from a degenerate rectangle is turned away too.
    if (!(sheet.width > 0 && sheet.height > 0)) return {};
    vtkNew<vtkPoints> edge, lips;
    for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {1, 1}, {0, 1}})
        edge->InsertNextPoint(x * sheet.width, y * sheet.height, 0);
    // A line that was drawn along the edge may bend a little beyond it.
    const auto within = [](double at, double size) { return std::clamp(at, 1e-3 * size, (1 - 1e-3) * size); };
    // Only the parts along the two sides are used, so any distance from the plane is dropped. For
    // a width of 100, x is held between 0.1 and 99.9.
    for (const vec3f& p : line) {
        const vec3d way = vec3d(p) - sheet.corner;
        lips->InsertNextPoint(within(dot(way, sheet.right), sheet.width), within(dot(way, sheet.up), sheet.height), 0);
    }
    LipCut cut{MakePolyData(), MakePolyData(), {}};
    xMeshLibrary::TriangulateOnPlaneContour(edge, {lips.Get()}, cut.face.get(), true, nullptr, nullptr);
    xMeshLibrary::TriangulateOnPlaneContour(lips, {}, cut.mouth.get(), true, nullptr, nullptr);
    constexpr double Least = 1e-4;
    const double whole = sheet.width * sheet.height;
    // For a picture of 100 x 60 a part below 0.6 counts as no room.
    if (!cut.face->HasPolys() || !cut.mouth->HasPolys() || cut.mouth->ComputeArea() < Least * whole ||
        cut.face->ComputeArea() < Least * whole)
        return {};
    for (xPolyData* const part : {cut.face.get(), cut.mouth.get()}) PutBack(*part, sheet);
    // Follows PutBack, so that the middle is a place in space and not in the plane.
    cut.middle = MiddleOf(*cut.mouth);
    return cut;
}
