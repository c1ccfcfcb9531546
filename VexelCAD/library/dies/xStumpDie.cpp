/*
 * Describes a die as a stack of levels around the margin line, each with a radius and a height per
 * direction, in a frame whose z is the way out. Make tries the shape once and refuses what has no
 * room, so a die that exists has passed that check. Shape serves both the die and its socket,
 * which keeps them matched: the die is the model's part inside it, the socket the same shape grown
 * by the gap. The replica and the cutting cone start from the finished die mesh.
 */
#include "VexelCAD/library/dies/xStumpDie.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/ml/polygon.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Least = 0.01;      ///< smaller features are left out
constexpr double AboveFloor = 0.1;  ///< so that the model stands on its own bottom
constexpr double Tall = 20;         ///< higher than any stump is above its margin

double Tan(float degrees) {
    return std::tan(degrees * std::numbers::pi / 180);
}

// Column i of n lies at the angle 2πi / n, so with 360 columns number 90 is on the frame's +y.
// Levels of one body need equally many columns for them to match.
vec3d PointOf(const Level& level, std::size_t i, const abutments::Frame& frame) {
    const double angle = 2 * std::numbers::pi * static_cast<double>(i) / static_cast<double>(level.radii.size());
    return vec3d(frame.Out({level.radii[i] * std::cos(angle), level.radii[i] * std::sin(angle), level.heights[i]}));
}

}  // namespace

Result<xStumpDie> xStumpDie::Make(std::span<const vec3f> margin, const vec3d& out, const ModelFloor& floor,
                                  const TStumpDieParams& params) {
    const auto fail = [](const char* why) { return Fail(Failure::Kind::BadInput, why); };
    constexpr double Steepest = 1e-4;
    vec3d way = normalized(out);
    // OnFloor divides by this dot product, so a way that lies flat or leads down is replaced by
    // the floor's. A zero vector has no finite direction, and a comparison with NaN would be
    // false, hence the separate test.
    if (!std::isfinite(length(way)) || dot(way, floor.up) <= Steepest) way = floor.up;
    if (margin.size() < 3) return fail("its margin line isn't defined.");
    const abutments::Frame frame{vec3f(ml::crest::middle_of(margin)), vec3f(way)};
    auto outline = Outline::Around(margin, frame);
    if (!outline) return fail("its margin line doesn't go round the stump, seen along the way in which it comes out.");
    xStumpDie die(std::move(*outline), frame, way, floor, params);
    // A trial without growth. Empty radii mean that an inset left nothing; that is tested first
    // because PointOf divides by their number.
    const auto levels = die.Shape(0, false);
    for (std::size_t i = 0; i < levels.size(); ++i) {
        if (levels[i].radii.empty()) return fail("it is too narrow for its shape.");
        const bool isTop = i + 1 == levels.size();
        // Where the die leans, the seat around its pin drops along its way out, but not towards the floor.
        const auto drops = [&](std::size_t k) {
            return levels[i].heights[k] < levels[i - 1].heights[k] &&
                   dot(PointOf(levels[i], k, frame) - PointOf(levels[i - 1], k, frame), floor.up) < -Least;
        };
        // No level but the top may rise above the margin, and none may sink below the one before
        // it. The top is exempt because it lies above the margin on purpose.
        for (std::size_t k = 0; k < levels[i].heights.size(); ++k)
            if ((i > 0 && drops(k)) || (!isTop && levels[i].heights[k] > die.m_outline.Heights()[k]))
                return fail("there is no room for its shape between the margin and the model's bottom.");
    }
    return die;
}

// Finds for each direction how far along the way out the plane `above` over the floor lies. Going
// h along it climbs h * slope, so the missing climb is divided by the slope. With an upright die
// whose margin middle is 8 over the floor, `above` = 0.1 gives 0.1 - 8 = -7.9. A leaning die gets
// another height in each column.
Level xStumpDie::OnFloor(std::vector<double> radii, double above) const {
    Level level{std::move(radii), {}};
    const double slope = dot(m_out, m_floor.up);
    for (std::size_t i = 0; i < level.radii.size(); ++i) {
        const double angle = 2 * M_PI * static_cast<double>(i) / static_cast<double>(level.radii.size());
        const vec3d at(m_frame.Out({level.radii[i] * std::cos(angle), level.radii[i] * std::sin(angle), 0}));
        level.heights.push_back((m_floor.height + above - dot(at, m_floor.up)) / slope);
    }
    return level;
}

// How much narrower the shaft is at its end: tan(7°) * 2, about 0.25 mm, with the default values.
double xStumpDie::TaperInset() const {
    return m_params.WithConcavity && m_params.TaperHeight > Least ? Tan(m_params.ShaftTaper) * m_params.TaperHeight : 0;
}

// 0 means no pin, also when there is a fixation. The pin stays 0.1 inside the narrowest part of
// the foot: where that is 1.2 and the taper 0.25, a SittingWidth of 1 becomes 0.85.
double xStumpDie::PinRadius() const {
    constexpr double Clearance = 0.1;
    if (!m_params.WithDiePin || m_params.WithFixation || m_params.PinHeight <= Least) return 0;
    const double radius = std::min<double>(m_params.SittingWidth, m_outline.Narrowest() - TaperInset() - Clearance);
    return radius > Least ? radius : 0;
}

/// From below.
std::vector<Level> xStumpDie::Shape(double grown, bool isSocket) const {
    const TStumpDieParams& p = m_params;
    const double bottom = BottomHeight(), pin = PinRadius(), taper = TaperInset();
    const double seat = bottom + (pin > 0 ? p.PinHeight : 0);
    std::vector<Level> levels;
    // Adds a level that follows the margin `below` it. `grown` widens every level alike, so the
    // socket stays outside the die.
    const auto add = [&](double inset, double below) {
        Level level{m_outline.Offset(grown - inset), m_outline.Heights()};
        for (double& height : level.heights) height -= below;
        levels.push_back(std::move(level));
    };

    // Without a fixation the socket is open below, so that the die can be pushed out.
    const double end = isSocket && !p.WithFixation ? -3 : bottom;
    const bool slants = !p.WithConcavity && p.ReductionAngle > 0 && p.ReductionOffset > Least;
    // At least 0.5 of the narrowest radius is left: with 1 there, an offset of 0.6 becomes 0.5.
    const double inset = slants ? std::min<double>(p.ReductionOffset, m_outline.Narrowest() - 0.5) : taper;
    const std::vector<double> foot = m_outline.Offset(grown - inset);
    // The round pin ends at the height at which the foot begins, which makes the flat seat around
    // it. Without a pin the seat is the bottom, so an extra level is needed just for a socket that
    // goes on through the floor.
    if (pin > 0) {
        const std::vector<double> round(foot.size(), pin + grown);
        levels.push_back(OnFloor(round, end));
        levels.push_back(OnFloor(round, seat));
    } else if (end < seat) {
        levels.push_back(OnFloor(foot, end));
    }
    levels.push_back(OnFloor(foot, seat));
    if (taper > 0) levels.push_back(OnFloor(m_outline.Offset(grown), seat + p.TaperHeight));
    if (slants) {
        // A slanting wall keeps its distance when it also moves down.
        const double lower = grown * Tan(p.ReductionAngle / 2);
        // The angle is measured from the way out: an inset of 0.6 at 15 degrees takes 0.6 /
        // tan(15°) = 2.24 of height, below the upright ReductionHeight.
        add(inset, p.ReductionHeight + inset / Tan(p.ReductionAngle) + lower);
        add(0, p.ReductionHeight + lower);
    }
    // The groove belongs to the die alone; the socket's wall passes it straight, or the die
    // couldn't come out.
    if (p.WithConcavity && !isSocket && p.DitchWidth > Least) {
        constexpr int Steps = 11;
        // The groove is an arc through both its edges and its deepest point. A width of 0.7 and a
        // depth of 0.35 give 0.175 + 0.175 = 0.35, a half circle, and the clamp allows nothing
        // deeper.
        const double width = p.DitchWidth, depth = std::clamp<double>(p.DitchDeepness, Least, width / 2),
                     radius = depth / 2 + width * width / (8 * depth);
        // Starts at the lower edge, since levels go from below. The inset is 0 at both edges, and
        // max catches rounding under 0.
        for (int i = 0; i <= Steps; ++i) {
            const double at = width * (0.5 - static_cast<double>(i) / Steps);
            add(std::max(0., std::sqrt(radius * radius - at * at) - (radius - depth)),
                p.MarginExtrusion + width / 2 + at);
        }
    }
    // Flat and above the whole margin, so that the intersection with the model keeps the stump.
    const double top = *std::ranges::max_element(m_outline.Heights()) + Tall;
    std::vector<double> rim = m_outline.Offset(grown);
    const std::size_t columns = rim.size();
    levels.push_back({std::move(rim), std::vector<double>(columns, top)});
    return levels;
}

// Cuts the model with the room of the ungrown shape. That room goes up 20 mm and may catch loose
// pieces, so only the largest is kept.
Result<xPolyDataPtr> xStumpDie::GetStumpDieMesh(xPolyData* model, Job& job) const {
    const xPolyDataPtr room = MakeBody(m_frame, Shape(0, false));
    xPolyDataPtr die = MakePolyData();
    die->ShallowCopy(model);
    if (const Status cut = xMeshLibrary::Combine(die.get(), room.get(), BooleanIntersection, job); !cut)
        return tl::unexpected(cut.error());
    return SolidChain(std::move(die), 1, job).KeepLargest("Detachable Die").Take();
}

// A gap of 0.15 becomes 0.155, and a gap of 0 still leaves 0.005.
xPolyDataPtr xStumpDie::GetSocketMesh(float gap) const {
    constexpr double Free = 0.005;  // what touches everywhere can't be moved
    return MakeBody(m_frame, Shape(gap + Free, true));
}

// Null when no cone is wanted. The cone rises to 1.5 times the stump's height over the middle of
// the margin: for a stump of 6 and an angle of 20 degrees it is 9 high and widens by 9 * tan(20°)
// = 3.3.
xPolyDataPtr xStumpDie::GetStumpDieConeMesh(xPolyData* die) const {
    const TStumpDieParams& p = m_params;
    if (!p.WithCuttingCone) return nullptr;
    constexpr double Beyond = 1.5;
    double stump = 0;
    for (const vec3f& point : die->Points()) stump = std::max(stump, m_frame.In(point).z);
    const double height = Beyond * stump;
    Level foot{m_outline.Offset(p.ConeHorizontalOffset), m_outline.Heights()};
    for (double& height : foot.heights) height -= p.ConeVerticalOffset;
    // Keeps the top above the highest point of the margin, even for a low stump.
    const double top = std::max(height, *std::ranges::max_element(m_outline.Heights()) + Least);
    Level wide{m_outline.Offset(p.ConeHorizontalOffset + Tan(p.ConeAngle) * height),
               std::vector<double>(foot.radii.size(), top)};
    // At least 0.01 higher, or two levels would coincide when ConeExtrusion is 0.
    Level end{wide.radii, std::vector<double>(foot.radii.size(), top + std::max(0.01f, p.ConeExtrusion))};
    return MakeBody(m_frame, std::array{foot, wide, end});
}

namespace {

/// Lays flat letters around a wall, with their middle at the point of the ring that lies farthest along -x. The ring
/// runs anticlockwise, seen from where `up` leads. Null when they don't fit around it.
xPolyDataPtr LayAround(xPolyData* flat, std::span<const vec3d> ring, const vec3d& up) {
    constexpr double Smooth = 0.4, Most = 0.9;
    // The length along the ring up to each corner. The last step closes the ring, so there is one
    // entry more than corners and the last one is the full length.
    std::vector<double> ways{0};
    for (std::size_t i = 1; i <= ring.size(); ++i)
        ways.push_back(ways.back() + distance(ring[i - 1], ring[i % ring.size()]));
    const double around = ways.back();
    double bounds[6];
    flat->GetBounds(bounds);
    if (bounds[1] - bounds[0] > Most * around) return nullptr;
    // Any length is wrapped into one turn first: with 30 around, -0.4 becomes 29.6.
    const auto at = [&](double way) {
        way -= around * std::floor(way / around);
        const auto next = std::clamp<std::size_t>(std::ranges::upper_bound(ways, way) - ways.begin(), 1, ring.size());
        const double part = (way - ways[next - 1]) / (ways[next] - ways[next - 1]);
        return ring[next - 1] * (1 - part) + ring[next % ring.size()] * part;
    };
    const double start = ways[std::ranges::min_element(ring, {}, &vec3d::x) - ring.begin()];
    xPolyDataPtr laid = MakePolyData();
    laid->DeepCopy(flat);
    for (vec3f& p : laid->Points()) {
        const double way = start + p.x;
        // The tangent is taken over 0.8 mm, which evens out the ring's corners. Crossed with `up`
        // it points outwards, as the ring runs anticlockwise. The letters' x follows the ring, y
        // goes up and z out.
        const vec3d out = normalized(cross(at(way + Smooth) - at(way - Smooth), up));
        p = vec3f(at(way) + up * double{p.y} + out * double{p.z});
    }
    laid->PointsModified();
    return laid;
}

}  // namespace

// Unites the die with a foot that starts 0.05 inside it, above the seat if there is a pin, and
// reaches SocketHeight below its bottom. Without such a height the die comes back as it is. Null
// or empty letters leave the foot blank.
Result<xPolyDataPtr> xStumpDie::GetStumpDieReplicaMesh(xPolyData* die, xPolyData* letters, Job& job) const {
    constexpr double Into = 0.05;  // bodies that only touch don't become one
    xPolyDataPtr body = MakePolyData();
    body->ShallowCopy(die);
    if (m_params.SocketHeight < Least) return body;
    const double top = BottomHeight() + (PinRadius() > 0 ? m_params.PinHeight : 0) + Into,
                 low = BottomHeight() - m_params.SocketHeight;
    // The offset counts from the die's foot, not from its margin: 1 with an inset of 0.6 gives a
    // ring 0.4 outside the outline.
    const std::vector<double> radii = m_outline.Offset(std::max<double>(m_params.SocketOffset, Into) - BottomInset());
    if (radii.empty()) return Fail(Failure::Kind::BadInput, "it is too narrow for its shape.");
    const xPolyDataPtr foot = MakeBody(m_frame, std::array{OnFloor(radii, low), OnFloor(radii, top)});
    SolidChain chain(std::move(body), 2, job);
    chain.Unite("Detachable Die Replica", foot.get());
    if (letters && letters->HasPolys()) {
        // The name runs around halfway up the foot, along the same columns that its wall is made
        // of.
        const Level middle = OnFloor(radii, (low + top) / 2);
        std::vector<vec3d> ring;
        for (std::size_t i = 0; i < radii.size(); ++i) ring.push_back(PointOf(middle, i, m_frame));
        const xPolyDataPtr laid = LayAround(letters, ring, m_out);
        if (!laid) return Fail(Failure::Kind::BadInput, "its name has no room on the foot.");
        chain.Subtract("Engrave Text", laid.get());
    }
    return chain.Take();
}

double xStumpDie::BottomHeight() const {
    return m_params.WithFixation ? m_params.FixationHeight : AboveFloor;
}

double xStumpDie::BottomInset() const {
    return m_params.WithConcavity ? TaperInset() : std::max(m_params.ReductionOffset, 0.f);
}

// A single column of radius 0 gives the point where the axis meets the bottom. The frame's z is
// the way out, even where the bottom, parallel to the floor, isn't at right angles to it.
abutments::Frame xStumpDie::GetBottomFrame() const {
    return {m_frame.Out({0, 0, OnFloor({0}, BottomHeight()).heights[0]}), vec3f(m_out)};
}

// -1 means that the outline is too narrow for the inset. Otherwise `place` is taken into the die's
// frame and measured there against the outline of the foot.
double xStumpDie::GetBottomRadius(const vec3f& place) const {
    const auto line = m_outline.Offset(-BottomInset());
    if (line.empty()) return -1;
    std::vector<vec3d> corners;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const double angle = 2 * M_PI * static_cast<double>(i) / static_cast<double>(line.size());
        corners.emplace_back(line[i] * std::cos(angle), line[i] * std::sin(angle), 0);
    }
    return ml::geom::room_inside(corners, m_frame.In(place));
}
