/*
 * Describes a slot as a prism between two rings with equally many corners, turns it into a mesh,
 * places it on bodies and lets its sides, edges and height be changed. The bottom ring turns
 * counterclockwise seen from above, and the outward directions and the triangles' order rest on
 * that. Heights are measured from the first bottom corner along the up direction. Each edit
 * changes a copy and passes it to Take, which adopts it if both rings are still sound; otherwise
 * the edit returns false and the slot stays as it was.
 */
#include "VexelCAD/library/joints/SlotPrism.h"

#include <QObject>
#include <algorithm>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/library/plane/triangulate.h"

using ml::vec3d;
using ml::vec3f;

namespace {

using Ring = std::vector<vec3d>;

/// Twice the area that it encloses, along the way that it turns about.
vec3d TurnOf(const Ring& ring) {
    vec3d turn;
    // Sums a fan of triangles around the first corner. In a concave ring, triangles that turn the
    // other way subtract themselves. A unit square that turns counterclockwise about z gives (0,
    // 0, 2), and fewer than three corners give zero.
    for (std::size_t i = 1; i + 1 < ring.size(); ++i) turn += cross(ring[i] - ring[0], ring[i + 1] - ring[0]);
    return turn;
}

std::vector<ml::plane::point> Seen(const Ring& ring, const ml::frame& from) {
    // Height over the frame is dropped, and the order is kept, so triangle indices made from these
    // points also hold for the ring.
    std::vector<ml::plane::point> seen;
    for (const vec3d& corner : ring) {
        const vec3d way = corner - from.origin;
        seen.push_back({dot(way, from.x), dot(way, from.y)});
    }
    return seen;
}

/// Empty when it crosses or touches itself.
std::vector<ml::plane::triangle> Fill(const Ring& ring, const vec3d& up) {
    ml::plane::triangulation inside;
    // A simple polygon with n corners splits into n - 2 triangles, so 6 corners must give 4.
    // Another count means that the ring wasn't used corner for corner.
    const bool isFilled = ring.size() >= 3 &&
                          inside.run_polygon(Seen(ring, ml::frame::upright(ring[0], up))) == ml::plane::outcome::ok &&
                          inside.triangles().size() + 2 == ring.size();
    if (!isFilled) return {};
    return {inside.triangles().begin(), inside.triangles().end()};
}

}  // namespace

Result<SlotPrism> SlotPrism::Over(std::span<const vec3d> outline, const vec3d& up, double height) {
    constexpr double Same = 1e-3;
    Ring bottom;
    for (const vec3d& corner : outline) {
        // Moves the corner along up into the plane through the first corner, for which up must
        // have length 1. With up along z and the first corner at z = 5, (3, 2, 7) becomes (3, 2,
        // 5).
        const vec3d flat = corner - up * dot(corner - outline[0], up);
        if (bottom.empty() || length(flat - bottom.back()) > Same) bottom.push_back(flat);
    }
    while (bottom.size() > 1 && length(bottom.back() - bottom[0]) < Same) bottom.pop_back();
    // Between takes its up direction from the way the bottom turns. A clockwise outline would turn
    // that direction round and make the height negative, so it is reversed first.
    if (bottom.size() >= 3 && dot(TurnOf(bottom), up) < 0) std::ranges::reverse(bottom);
    Ring top = bottom;
    for (vec3d& corner : top) corner += up * height;
    return Between(std::move(bottom), std::move(top));
}

Result<SlotPrism> SlotPrism::Between(Ring bottom, Ring top) {
    // The turn has to be read before the ring is moved away on the next line. The upright
    // direction used for a ring without area is just a placeholder, as such a ring is refused
    // below.
    const vec3d turn = bottom.size() < 3 ? vec3d() : TurnOf(bottom);
    SlotPrism slot(std::move(bottom), std::move(top), length(turn) > 0 ? normalized(turn) : vec3d(0, 0, 1));
    if (slot.m_bottom.size() != slot.m_top.size() || Fill(slot.m_bottom, slot.m_up).empty() ||
        Fill(slot.m_top, slot.m_up).empty() || slot.GetHeight() <= 0)
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("The outline has to enclose an area and mustn't cross itself.").toStdString());
    return slot;
}

std::optional<SlotPrism> SlotPrism::Of(xPolyData& body) {
    constexpr double Flat = 0.01;
    const auto points = body.Points();
    const std::size_t corners = points.size() / 2;
    // Expects the layout that MakeBody writes: all bottom corners, then the top ones in the same
    // order. Caps of n - 2 triangles each and two for each side make 4n - 4, so a slot with 4
    // corners has 8 points and 12 triangles.
    if (corners < 3 || points.size() % 2 || body.Triangles().size() != 4 * corners - 4) return {};
    Ring bottom, top;
    for (std::size_t i = 0; i < corners; ++i) {
        bottom.emplace_back(points[i]);
        top.emplace_back(points[i + corners]);
    }
    const vec3d turn = TurnOf(bottom);
    if (length(turn) == 0) return {};
    SlotPrism slot(std::move(bottom), std::move(top), normalized(turn));
    const double height = slot.GetHeight();
    // Both rings must be level within the tolerance, or the mesh isn't taken for a slot.
    for (std::size_t i = 0; i < corners; ++i)
        if (std::abs(dot(slot.m_bottom[i] - slot.m_bottom[0], slot.m_up)) > Flat ||
            std::abs(dot(slot.m_top[i] - slot.m_bottom[0], slot.m_up) - height) > Flat)
            return {};
    return height > 0 ? std::optional(std::move(slot)) : std::nullopt;
}

xPolyDataPtr SlotPrism::MakeBody() const {
    std::vector<vec3f> points;
    for (const Ring* const ring : {&m_bottom, &m_top})
        for (const vec3d& corner : *ring) points.emplace_back(corner);
    std::vector<ml::triangle_ids> triangles;
    const auto n = static_cast<long long>(m_bottom.size());
    // The filled triangles face up. On the bottom two corners are swapped so that they face down,
    // out of the body.
    for (const auto& [a, b, c] : Fill(m_bottom, m_up)) triangles.push_back({a, c, b});
    for (const auto& [a, b, c] : Fill(m_top, m_up)) triangles.push_back({a + n, b + n, c + n});
    // Two triangles close each side, facing outwards. With 4 corners the last side, i = 3, wraps
    // round to 0 and gives (3, 0, 4) and (3, 4, 7).
    for (long long i = 0; i < n; ++i) {
        const long long next = (i + 1) % n;
        triangles.push_back({i, next, next + n});
        triangles.push_back({i, next + n, i + n});
    }
    return MakeMesh(points, triangles);
}

// Reads the corners as coordinates in the given frame and returns them in the space around it. The
// up direction is turned but not shifted. SeenFrom is the way back, provided that the frame's axes
// are perpendicular and of length 1.
SlotPrism SlotPrism::PutInto(const ml::frame& place) const {
    const auto out = [&](const vec3d& way) { return place.x * way.x + place.y * way.y + place.z * way.z; };
    SlotPrism there = *this;
    for (Ring* const ring : {&there.m_bottom, &there.m_top})
        for (vec3d& corner : *ring) corner = place.origin + out(corner);
    there.m_up = out(m_up);
    return there;
}

SlotPrism SlotPrism::SeenFrom(const ml::frame& place) const {
    const auto in = [&](const vec3d& way) { return vec3d(dot(way, place.x), dot(way, place.y), dot(way, place.z)); };
    SlotPrism seen = *this;
    for (Ring* const ring : {&seen.m_bottom, &seen.m_top})
        for (vec3d& corner : *ring) corner = in(corner - place.origin);
    seen.m_up = in(m_up);
    return seen;
}

// Returns the greatest height over the first bottom corner, comparable with GetHeight, or nothing
// when no body lies over the outline. With anywhere set, points beside the outline count too.
std::optional<double> SlotPrism::FindHighest(std::span<xPolyData* const> bodies, bool anywhere) const {
    const ml::frame above = ml::frame::upright(m_bottom[0], m_up);
    const auto outline = Seen(m_bottom, above);
    ml::box3d box;
    for (const auto& [x, y] : outline) box.add(vec3d(x, y, 0));
    const auto isOver = [&](const vec3d& seen) {
        // The box sorts out most distant points cheaply before the polygon is tested. Points on
        // the outline count as over it.
        return seen.x >= box.min.x && seen.x <= box.max.x && seen.y >= box.min.y && seen.y <= box.max.y &&
               ml::geom::room_inside(outline, seen) >= 0;
    };
    std::optional<double> highest;
    const auto raise = [&](double height) { highest = std::max(highest.value_or(height), height); };
    for (xPolyData* const body : bodies) {
        for (const vec3f& p : body->Points())
            if (const vec3d seen = above.In(p); (!highest || seen.z > *highest) && (anywhere || isOver(seen)))
                raise(seen.z);
        // Large triangles may have no corner there.
        const double far = body->GetLength() + length(vec3d(body->GetCenter()) - m_bottom[0]) + 1;
        for (const vec3d& corner : m_bottom)
            if (const auto hit = body->polygon_tree()->first_hit({corner + m_up * far, -m_up})) raise(far - hit.t);
    }
    return highest;
}

void SlotPrism::SettleOn(std::span<xPolyData* const> bodies) {
    auto highest = FindHighest(bodies, false);
    if (!highest) highest = FindHighest(bodies, true);
    if (!highest) return;
    // Brings the top level with the highest place found. At a height of 10 and a surface at 12,
    // the slot rises by 2. Where nothing lies over the outline, the highest point anywhere serves
    // instead, and without any the slot stays put.
    const vec3d way = m_up * (*highest - GetHeight());
    for (Ring* const ring : {&m_bottom, &m_top})
        for (vec3d& corner : *ring) corner += way;
}

bool SlotPrism::IsOpenAbove(xPolyData* body) const {
    constexpr double Flush = 0.01;
    const auto highest = FindHighest({&body, 1}, false);
    // The margin lets a surface flush with the top pass despite rounding. For a slot 10 high,
    // 10.005 is open and 10.02 isn't.
    return !highest || *highest < GetHeight() + Flush;
}

// Tests sample places in the slot and stops at the first that lies in the body. A ray from inside
// a closed body crosses its surface an odd number of times.
bool SlotPrism::Holds(xPolyData* body) const {
    constexpr double Step = 0.5, Trace = 0.3;  // mm
    constexpr double Corner = 0.9, Side = (1 - Corner) / 2;
    const auto tree = body->polygon_tree();
    // The ray leans by uneven amounts so that it is unlikely to run along a face or through an
    // edge, where crossings could be miscounted.
    const vec3d aslant = normalized(m_up + Beside(0) * 0.123 + (m_bottom[1] - m_bottom[0]) * 0.0077);
    const auto isInside = [&](const vec3d& place) { return tree->hits({place, aslant}).size() % 2 == 1; };
    const double height = GetHeight();
    for (const auto& [a, b, c] : Fill(m_bottom, m_up))
        for (const vec3d& part : {vec3d(Corner, Side, Side), vec3d(Side, Corner, Side), vec3d(Side, Side, Corner)}) {
            const auto in = [&](const Ring& ring) { return ring[a] * part.x + ring[b] * part.y + ring[c] * part.z; };
            const vec3d low = in(m_bottom), way = in(m_top)-low;
            // Levels keep clear of both ends, where the body's surface may coincide with the
            // slot's. A height of 2 gives 0.3, 0.8 and 1.3; one of 0.6 or less gives none, and the
            // answer is false.
            for (double level = Trace; level < height - Trace; level += Step)
                if (isInside(low + way * (level / height))) return true;
        }
    return false;
}

bool SlotPrism::ComesNear(std::span<const vec3f> places, double distance) const {
    const xPolyDataPtr body = MakeBody();
    const auto tree = body->polygon_tree();
    const ml::frame above = ml::frame::upright(m_bottom[0], m_up);
    const auto bottom = Seen(m_bottom, above), top = Seen(m_top, above);
    const double height = GetHeight();
    const auto holds = [&](const vec3d& seen) {
        const double t = seen.z / height;
        if (t < 0 || t > 1) return false;
        // Corners run straight from bottom to top, so the section at a given height lies between
        // both outlines in proportion. Halfway up, a corner at x = 0 below and x = 2 above is at
        // 1.
        auto level = bottom;
        for (std::size_t i = 0; i < level.size(); ++i)
            for (const int axis : {0, 1}) level[i][axis] += (top[i][axis] - bottom[i][axis]) * t;
        return ml::geom::room_inside(level, seen) >= 0;
    };
    const auto reach = static_cast<float>(std::max(distance, 0.));
    return std::ranges::any_of(places, [&](const vec3f& place) {
        // Places inside count however far they are from the surface. The search takes the squared
        // distance, and is left out when the distance is 0 or negative.
        return holds(above.In(place)) || (reach > 0 && tree->closest(place, reach * reach));
    });
}

vec3d SlotPrism::GetOut(std::size_t side) const {
    // The normal of the side as it leans, whereas Beside stays level. They agree when the side is
    // upright.
    return normalized(cross(m_bottom[After(side)] - m_bottom[side], m_top[side] - m_bottom[side]));
}

vec3d SlotPrism::Beside(std::size_t side) const {
    return normalized(cross(m_bottom[After(side)] - m_bottom[side], m_up));
}

/// Where the top's edges over both of the corner's sides meet.
void SlotPrism::PutTop(std::size_t corner, double height, double slopeBefore, double slope) {
    constexpr double Parallel = 1e-4;
    const vec3d before = Beside(Before(corner)), own = Beside(corner);
    // Slopes are lengths: how far the top edge stands out from the bottom edge. The shift must
    // reach slopeBefore along one side's outward direction and slope along the other's. With these
    // directions at -x and -y and slopes of 1 and 2, it is (-1, -2, 0). Sides in line leave no
    // single crossing, and dividing by a turn near 0 would throw the corner far away, so the own
    // slope is used alone.
    const double turn = dot(cross(own, m_up), before);
    const vec3d aside =
        std::abs(turn) < Parallel ? own * slope : (cross(own, m_up) * slopeBefore - cross(before, m_up) * slope) / turn;
    m_top[corner] = m_bottom[corner] + m_up * height + aside;
}

bool SlotPrism::Take(SlotPrism next) {
    constexpr double Shortest = 0.2, Same = 1e-9;
    const auto isSound = [&](const Ring& was, const Ring& is) {
        for (std::size_t i = 0; i < is.size(); ++i) {
            const vec3d before = was[After(i)] - was[i], now = is[After(i)] - is[i];
            // Edges that didn't change are passed over, so a short edge from before doesn't block
            // other edits. A changed one may not shrink below the minimum or turn by 90 degrees or
            // more, which happens when corners are pushed past each other.
            if (length(now - before) > Same && (length(now) < Shortest || dot(now, before) <= 0)) return false;
        }
        return !Fill(is, m_up).empty();
    };
    if (!isSound(m_bottom, next.m_bottom) || !isSound(m_top, next.m_top)) return false;
    *this = std::move(next);
    return true;
}

bool SlotPrism::SetHeight(double height, bool fromTop) {
    if (height <= 0) return false;
    SlotPrism next = *this;
    const Ring& stays = fromTop ? m_top : m_bottom;
    Ring& moves = fromTop ? next.m_bottom : next.m_top;
    // Stretches each slanted edge from the ring that stays, so the sides keep their lean. Going
    // from 10 to 15, an offset of (2, 0, 10) becomes (3, 0, 15).
    for (std::size_t i = 0; i < moves.size(); ++i) moves[i] = stays[i] + (moves[i] - stays[i]) * (height / GetHeight());
    return Take(std::move(next));
}

bool SlotPrism::PushSide(std::size_t side, const vec3d& way) {
    constexpr double Along = 1e-3;  // an edge that the side can't slide on
    const std::size_t end = After(side);
    const vec3d out = Beside(side);
    SlotPrism next = *this;
    for (const auto& [corner, from] : {std::pair(side, Before(side)), {end, After(end)}}) {
        const vec3d edge = normalized(m_bottom[corner] - m_bottom[from]);
        if (std::abs(dot(edge, out)) < Along) return false;
        // The corner slides along the neighbouring edge until it has moved out by the wanted
        // amount, so the neighbours keep their direction. If that edge leans 45 degrees, moving
        // out by 2 takes about 2.83 along it.
        next.m_bottom[corner] += edge * (dot(way, out) / dot(edge, out));
    }
    // The top follows once both bottom corners are in place, since PutTop reads the sides from
    // them. Slopes come from the unchanged slot, so each side leans as before.
    for (const std::size_t corner : {side, end}) next.PutTop(corner, GetHeight(), Slope(Before(corner)), Slope(corner));
    return Take(std::move(next));
}

bool SlotPrism::PushUpright(std::size_t corner, const vec3d& way) {
    SlotPrism next = *this;
    // The part along up is taken out to keep the bottom level.
    next.m_bottom[corner] += way - m_up * dot(way, m_up);
    // Moving one corner turns the two sides that meet there, which also shifts the top corners at
    // their other ends.
    for (const std::size_t one : {Before(corner), corner, After(corner)})
        next.PutTop(one, GetHeight(), Slope(Before(one)), Slope(one));
    return Take(std::move(next));
}

bool SlotPrism::PushTopEdge(std::size_t side, const vec3d& way) {
    // Just the outward part of the move counts: a slope of 1 pushed out by 0.5 becomes 1.5. The
    // bottom stays, and both ends of the top edge are placed with the new slope.
    const double slope = Slope(side) + dot(way, Beside(side));
    SlotPrism next = *this;
    next.PutTop(side, GetHeight(), Slope(Before(side)), slope);
    next.PutTop(After(side), GetHeight(), slope, Slope(After(side)));
    return Take(std::move(next));
}
