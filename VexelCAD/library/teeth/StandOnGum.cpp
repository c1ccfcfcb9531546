/*
 * Tells gum from teeth in a scan and lifts marks from bare gum to where tooth tops belong. The
 * test fits a curved sheet to the triangles around a place and takes what is left over as
 * roughness. Marks move only when that test and their heights both speak for a toothless jaw. Each
 * then rises by itself, and a last step lays them all into one plane.
 */
#include "VexelCAD/library/teeth/StandOnGum.h"

#include <Eigen/Dense>
#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/generic/CrownForm.h"

namespace teeth {
namespace {

using ml::cross;
using ml::dot;
using ml::vec3d;

/// How far the surface around a place leaves the best curved sheet, in mm; none: there is too little of it.
std::optional<double> Roughness(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles,
                                const ml::rtree::triangles& tree, const vec3d& place) {
    constexpr float reach = 5;  // mm: a crown with some of its sides
    struct Piece {
        vec3d middle;
        double area;
    };
    std::vector<Piece> pieces;
    vec3d up;
    for (const int id : tree.within(ml::vec3f(place), reach)) {
        const auto& [a, b, c] = triangles[id];
        const vec3d p(points[a]), q(points[b]), r(points[c]), normal = cross(q - p, r - p);
        up += normal;
        // The normal's length is twice the triangle's area. The factor cancels out, as the same
        // measure weighs the fit and divides its error.
        pieces.push_back({(p + q + r) / 3 - place, ml::length(normal)});
    }
    constexpr std::size_t enough = 12;
    // Six unknowns need clearly more than six pieces, and normals that cancel out give no
    // direction to measure heights along.
    if (pieces.size() < enough || ml::length(up) == 0) return {};
    const auto frame = ml::frame::upright({}, ml::normalized(up));
    Eigen::MatrixXd shape(pieces.size(), 6);
    Eigen::VectorXd height(pieces.size());
    double area = 0;
    for (Eigen::Index i = 0; i < height.size(); ++i) {
        const auto& [middle, size] = pieces[static_cast<std::size_t>(i)];
        const double x = dot(middle, frame.x), y = dot(middle, frame.y), weight = std::sqrt(size);
        // Weighted by the root of the area, squared errors count by area, however finely a spot is
        // meshed.
        shape.row(i) << weight, weight * x, weight * y, weight * x * x, weight * x * y, weight * y * y;
        height[i] = weight * dot(middle, frame.z);
        area += size;
    }
    const Eigen::VectorXd sheet = shape.colPivHouseholderQr().solve(height);
    return std::sqrt((shape * sheet - height).squaredNorm() / area);
}

/// Lays the marks into the plane that fits them best.
void Level(std::vector<ToothPlace>& marks, const ml::frame& frame) {
    // Few marks don't tell how it leans.
    constexpr double stiff = 10;
    // Pulls both slopes towards level, but not the height. Two marks 5 mm to either side of the
    // middle, one 1 mm above it and one 1 mm below, give a slope of 10 / (50 + 10) = .17 instead
    // of .2.
    Eigen::Matrix3d sum = Eigen::Vector3d(0, stiff, stiff).asDiagonal();
    Eigen::Vector3d goal = Eigen::Vector3d::Zero();
    vec3d middle;
    for (const ToothPlace& mark : marks) middle += mark.place / static_cast<double>(marks.size());
    const auto on = [&](const vec3d& p) {
        return Eigen::Vector3d(1, dot(p - middle, frame.x), dot(p - middle, frame.y));
    };
    for (const ToothPlace& mark : marks) {
        sum += on(mark.place) * on(mark.place).transpose();
        goal += on(mark.place) * dot(mark.place - middle, frame.z);
    }
    const Eigen::Vector3d plane = sum.ldlt().solve(goal);
    for (ToothPlace& mark : marks)
        mark.place += frame.z * (plane.dot(on(mark.place)) - dot(mark.place - middle, frame.z));
}

}  // namespace

bool IsGum(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles,
           const ml::rtree::triangles& tree, const vec3d& place) {
    constexpr double smooth = .42;
    const auto roughness = Roughness(points, triangles, tree, place);
    return roughness && *roughness < smooth;
}

bool IsGum(xPolyData& scan, const vec3d& place) {
    return IsGum(scan.Points(), scan.Triangles(), *scan.polygon_tree(), place);
}

void RaiseFromGum(std::vector<ToothPlace>& marks, const vec3d& up, xPolyData& scan, xPolyData* otherJaw) {
    if (marks.empty() || !scan.HasPointsPolys()) return;
    const auto frame = ml::frame::upright({}, ml::normalized(up));
    const auto height = [&](const ToothPlace& mark) { return dot(mark.place, frame.z); };
    // This reorders the caller's marks: those off the gum come first, and onGum is the rest.
    const auto onGum = std::ranges::partition(marks, [&](const ToothPlace& mark) { return !IsGum(scan, mark.place); });
    // What rises above the gum is a tooth; what doesn't is a rough place of it.
    constexpr double shortest = 4;
    const auto lies = [&](const ToothPlace& mark) {
        return std::ranges::all_of(onGum, [&](const ToothPlace& low) { return height(mark) < height(low) + shortest; });
    };
    const std::span seeming(marks.begin(), onGum.begin());
    // With 3 of 5 marks on gum it goes on, with 2 of 5 not. A rough mark 4 mm or more above the
    // lowest one on gum counts as a tooth.
    if (2 * onGum.size() < marks.size() || !std::ranges::all_of(seeming, lies)) return;

    constexpr double seat = .5, reach = 40;  // mm
    const auto other = otherJaw && otherJaw->HasPointsPolys() ? otherJaw->polygon_tree() : nullptr;
    for (ToothPlace& mark : marks) {
        double rise = generic_teeth::CrownForm::Of(PlaceOf(mark.number), IsUpper(mark.number)).height - seat;
        // With gum 12 mm above the mark it may rise by 6, with a tooth there by 12, if its crown
        // is that high.
        if (const auto hit = other ? other->first_hit({mark.place, frame.z}, 1, reach) : ml::rtree::ray_hit())
            rise = std::min(rise, IsGum(*otherJaw, hit.point) ? hit.t / 2 : hit.t);
        mark.place += frame.z * rise;
    }
    Level(marks, frame);
}

}  // namespace teeth
