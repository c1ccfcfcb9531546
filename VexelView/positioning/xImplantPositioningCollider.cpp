/*
 * Answers how a cylinder lies to a triangle mesh. The constructor fetches search trees and copies
 * points and normals, which the queries then only read. DistanceToCylinder first tests for
 * contact; then it either measures along lines on the cylinder how deep they run on the wrong
 * side, or takes the nearest mesh point and lets normals tell on which side the cylinder lies.
 * Distances run to mesh points and not to triangles, so they are as fine as the mesh is.
 */
#include "VexelView/positioning/xImplantPositioningCollider.h"

#include <limits>

namespace {

using positioning::Cylinder;
using positioning::Vec;

// AnyOfDisc counts on 50: ten steps of 5 close its decagon, and its spokes use fixed indexes up to
// 48.
constexpr int RimPoints = 50;
using Rim = std::array<Vec, RimPoints>;
using Segment = std::pair<Vec, Vec>;

// Worked out on the first call; the language makes other threads wait until a local static is
// ready, so the table needs no lock.
const std::array<std::pair<double, double>, RimPoints>& Turns() {
    static const auto turns = [] {
        std::array<std::pair<double, double>, RimPoints> table;
        for (int i = 0; i < RimPoints; ++i)
            table[i] = {std::cos(2 * M_PI * i / RimPoints), std::sin(2 * M_PI * i / RimPoints)};
        return table;
    }();
    return turns;
}

// The directions depend on the axis alone, so equal indexes on the rims of both ends are joined by
// a line parallel to the axis. The callers draw the wall that way.
Rim RimAt(const Cylinder& c, const Vec& middle) {
    // The helper must not be parallel to the axis, or the cross product would vanish and have no
    // direction: (0, 0, 1) takes x instead of z.
    const Vec helper = std::abs(c.axis.z) > 0.99 ? Vec(1, 0, 0) : Vec(0, 0, 1);
    const Vec e1 = ml::normalized(ml::cross(c.axis, helper)), e2 = ml::normalized(ml::cross(c.axis, e1));
    Rim rim;
    for (int i = 0; i < RimPoints; ++i) rim[i] = middle + (e1 * Turns()[i].first + e2 * Turns()[i].second) * c.radius;
    return rim;
}

/// Lines that cross an end disc: a decagon, a star and five spokes.
template <class Visit>
bool AnyOfDisc(const Rim& rim, const Vec& middle, Visit&& visit) {
    // A visit that returns true ends the walk, one that returns false lets all 25 lines pass. The
    // star's chords span 15 points, 108 degrees: 2 to 17, 17 to 32, 32 to 47, 47 to 12, and close
    // after ten.
    for (int i = 0; i < 10; ++i) {
        if (visit(rim[5 * i], rim[(5 * i + 5) % RimPoints])) return true;
        if (visit(rim[(15 * i + 2) % RimPoints], rim[(15 * i + 17) % RimPoints])) return true;
    }
    for (const int k : {3, 18, 33, 48, 13})
        if (visit(rim[k], middle)) return true;
    return false;
}

}  // namespace

xImplantPositioningCollider::xImplantPositioningCollider(xPolyData* mesh) {
    // Leaves m_triangles null, which is what IsEmpty() reports and what the queries ask before
    // they touch the trees.
    if (!mesh || !mesh->HasPointsPolys()) return;
    // Must come before the normals are copied below; the caller's own mesh is changed by it.
    mesh->ComputeNormals(false);
    m_triangles = mesh->polygon_tree();
    m_tree = mesh->point_tree();
    m_around = mesh->point_poly_connectivity();
    const auto copy = [](const float* values, long long count) {
        std::vector<ml::vec3f> out(count);
        for (long long i = 0; i < count; ++i) out[i] = ml::vec3f(values + 3 * i);
        return out;
    };
    m_pointNormals = copy(mesh->GetPointNormalsPointer(), mesh->GetNumberOfPoints());
    m_polyNormals = copy(mesh->GetPolyNormalsPointer(), mesh->GetNumberOfPolys());
    m_points.assign(mesh->Points().begin(), mesh->Points().end());
    for (const ml::vec3f& p : m_points) {
        m_columns.x.push_back(p.x);
        m_columns.y.push_back(p.y);
        m_columns.z.push_back(p.z);
    }
}

/// Finds small pieces that pass between the rays.
bool xImplantPositioningCollider::HoldsAPoint(const Cylinder& c) const {
    const ml::vec3f base(c.base), axis(c.axis);
    const auto radius2 = static_cast<float>(c.radius * c.radius), length = static_cast<float>(c.length);
    int inside = 0;
    const float *x = m_columns.x.data(), *y = m_columns.y.data(), *z = m_columns.z.data();
    const int count = static_cast<int>(m_points.size());
    for (int i = 0; i < count; ++i) {
        const float dx = x[i] - base.x, dy = y[i] - base.y, dz = z[i] - base.z;
        // The minus makes `down` grow from the base towards the other end, since the cylinder runs
        // against its axis. For base (3, 0, 0), axis (1, 0, 0) and the point (0.5, 0.5, 0), `down`
        // is 2.5 and `out2` is 6.5 - 6.25 = 0.25, well within a radius of 2.
        const float down = -(dx * axis.x + dy * axis.y + dz * axis.z);
        const float out2 = dx * dx + dy * dy + dz * dz - down * down;
        // Joined by bits, without a branch or an early end, so that the compiler can handle
        // several points in one step.
        inside |= int(down > 0) & int(down < length) & int(out2 < radius2);
    }
    return inside != 0;
}

bool xImplantPositioningCollider::IsCollidingWithCylinder(const Cylinder& c) const {
    if (IsEmpty()) return false;
    if (HoldsAPoint(c)) return true;
    const auto meets = [&](const Vec& from, const Vec& to) {
        // The direction keeps its full length, so the range from 0 to 1 covers just the way
        // between the two ends.
        return bool(m_triangles->first_hit({from, to - from}, 0, 1));
    };
    const Rim rim = RimAt(c, c.base), far = RimAt(c, c.End());
    for (int i = 0; i < RimPoints; ++i)
        if (meets(rim[i], far[i])) return true;
    return AnyOfDisc(far, c.End(), meets) || AnyOfDisc(rim, c.base, meets);
}

double xImplantPositioningCollider::DistanceToCylinder(const Cylinder& c, Side side) const {
    if (IsEmpty()) return 0;
    // The signed distance takes it that the whole cylinder lies on one side, so it is asked only
    // when there is no contact.
    return IsCollidingWithCylinder(c) ? -ApproxPenetrationDepthToCylinder(c, side) : SignedDistanceToCylinder(c, side);
}

/// The normals of the nearest point and of three triangles around it vote.
int xImplantPositioningCollider::SideOf(const ml::vec3d& point, int nearest) const {
    const Vec to = point - Vec(m_points[nearest]);
    int votes = 0;
    const auto vote = [&](const ml::vec3f& normal) {
        const double side = ml::dot(to, Vec(normal));
        // A normal nearly at right angles to the way, or a point on the surface itself, tells no
        // side and so doesn't vote.
        if (std::abs(side) >= 1e-4) votes += side > 0 ? 1 : -1;
    };
    vote(m_pointNormals[nearest]);
    const auto around = (*m_around)[nearest];
    for (const int polygon : around.first(std::min<std::size_t>(3, around.size()))) vote(m_polyNormals[polygon]);
    // Up to four votes can tie, as two against two; that gives 0, and callers must be ready for
    // it.
    return votes > 0 ? 1 : votes < 0 ? -1 : 0;
}

auto xImplantPositioningCollider::Look(const ml::vec3d& point) const -> Found {
    const auto nearest = m_tree->closest(ml::vec3f(point));
    if (!nearest) return {};
    return {nearest.distance2, SideOf(point, nearest.id)};
}

double xImplantPositioningCollider::SignedDistanceToCylinder(const Cylinder& c, Side side) const {
    if (IsEmpty()) return 0;
    // Of all points at once, in the cylinder's own frame: how far beyond its ends and its wall they are.
    const ml::vec3f base(c.base), axis(c.axis);
    const auto radius = static_cast<float>(c.radius), half = static_cast<float>(c.length / 2);
    const int count = static_cast<int>(m_points.size());
    // One buffer for each thread: queries can run side by side, and repeated ones reuse the
    // memory. All values are written anew before they are read.
    thread_local std::vector<float> distances;
    distances.resize(count);
    const float *x = m_columns.x.data(), *y = m_columns.y.data(), *z = m_columns.z.data();
    float* out = distances.data();
    for (int i = 0; i < count; ++i) {
        const float dx = x[i] - base.x, dy = y[i] - base.y, dz = z[i] - base.z;
        const float down = -(dx * axis.x + dy * axis.y + dz * axis.z);
        // Rounding can make the difference slightly negative for a point on the axis; without the
        // limit its root would not be a number.
        const float beside = std::sqrt(std::max(dx * dx + dy * dy + dz * dz - down * down, 0.f)) - radius;
        // Folds both ends into one: with a length of 6, `down` = 8 gives |8 - 3| - 3 = 2 beyond
        // the end, `down` = -2 gives 2 as well, and 1 gives -1, between the ends.
        const float beyond = std::abs(down - half) - half;
        const float wall = std::max(beside, 0.f), end = std::max(beyond, 0.f);
        out[i] = wall * wall + end * end;
    }
    const int nearest = static_cast<int>(std::min_element(out, out + count) - out);

    // A cylinder that doesn't cross the surface lies on one side of it: its own nearest point tells which.
    const Vec to = Vec(m_points[nearest]) - c.base;
    const double down = std::clamp(-ml::dot(to, c.axis), 0.0, c.length);
    const Vec beside = positioning::Across(to, c.axis);
    const double reach = ml::length(beside);
    // The spot of the cylinder closest to that mesh point: the part along the axis is held between
    // the ends, the part across is shortened to the radius. With a reach of 4 and a radius of 2 it
    // is halved.
    const Vec touch = c.base - c.axis * down + beside * (reach > c.radius ? c.radius / reach : 1);
    int sign = SideOf(touch, nearest);
    // After a tie the middle of the cylinder is asked, which lies on the same side as the rest. If
    // that is undecided too, the answer is a huge positive number, about 1.8e19.
    if (sign == 0) sign = Look(c.base - c.axis * (c.length / 2)).sign;
    if (sign == 0) return std::sqrt(std::numeric_limits<float>::max());
    // Sign 1, where the normals point, counts as outside; 1 with Outside and -1 with Inside are
    // both right.
    if ((sign > 0) == (side == Side::Outside)) return std::sqrt(out[nearest]);

    // Wrong all over: the way back counts from the farthest part.
    double farthest = 0;
    // Asks ten points on each rim. For a ball of radius 10 and a cylinder of radius 2 from x = 12
    // to 18 that should be inside, the far rim is hypot(18, 2) = 18.1 from the middle, so the
    // result is about -8.1.
    for (const Vec& end : {c.base, c.End()}) {
        const Rim rim = RimAt(c, end);
        for (int i = 0; i < RimPoints; i += 5)
            farthest = std::max<double>(farthest, m_tree->closest(ml::vec3f(rim[i])).distance2);
    }
    return -std::sqrt(farthest);
}

double xImplantPositioningCollider::ApproxPenetrationDepthToCylinder(const Cylinder& c, Side side) const {
    if (IsEmpty()) return 0;
    constexpr double Tiny = 1e-4;
    const int forbidden = side == Side::Inside ? 1 : -1;
    double deepest = 0;
    // Cuts a line where it meets the surface and judges each piece by its middle, since the side
    // can change only at a cut. This counts on hits that come in rising order.
    const auto measure = [&](const Vec& from, const Vec& to) {
        const double length = ml::distance(from, to);
        if (length < Tiny) return false;
        const Vec way = (to - from) / length;
        double start = 0;
        const auto piece = [&](double end) {
            // Two hits at almost the same place, as on an edge that two triangles share, leave no
            // piece to judge.
            if (end - start < Tiny) return;
            const Found middle = Look(from + way * ((start + end) / 2));
            if (middle.sign == forbidden) {
                deepest = std::max(deepest, middle.distance2);
                // A piece that ends where the segment does may be deepest there.
                const double quarter = (end - start) / 4;
                // At a cut the surface is near, so the look moves a quarter inwards; at a free end
                // it stays. A piece from a cut at 2 to the line's end at 6 is asked at 3 and 6,
                // besides its middle at 4.
                for (const double at :
                     {start > Tiny ? start + quarter : start, end < length - Tiny ? end - quarter : end})
                    if (const Found found = Look(from + way * at); found.sign != 0)
                        deepest = std::max(deepest, found.distance2);
            }
            start = end;
        };
        for (const ml::rtree::ray_hit& hit : m_triangles->hits({from, way}, Tiny, length - Tiny)) piece(hit.t);
        piece(length);
        return false;
    };
    const Rim rim = RimAt(c, c.base), far = RimAt(c, c.End());
    for (int i = 0; i < RimPoints; ++i) measure(rim[i], far[i]);
    AnyOfDisc(rim, c.base, measure);
    AnyOfDisc(far, c.End(), measure);
    return std::sqrt(deepest);
}
