#include "VexelCAD/library/teeth/PlaceCrowns.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/generic/CrownForm.h"

namespace teeth {
namespace {

using ml::vec3d;
using ml::vec3f;

constexpr double kReach = 16;       ///< how far around a tooth its neighbours are looked for
constexpr double kPapilla = 2;      ///< up to here over the margin there may be gum between the teeth
constexpr double kLeastHeight = 3;  ///< of neighbours over the margin; what is lower isn't one
constexpr double kCrown = 9;        ///< what a crown is wide along the row
constexpr double kContact = 2.5;    ///< from the row's line to the sides, where neighbours touch

vec3d Mean(std::span<const vec3f> points) {
    vec3d sum;
    for (const vec3f& p : points) sum += vec3d(p);
    return sum / static_cast<double>(points.size());
}

/// One place for a crown, in a frame of its own: z out of the gum, x to the tongue, y along the row.
struct Seat {
    ToothPose frame;           ///< rigid; its origin is the margin's middle
    std::vector<vec3d> line;   ///< the margin in it
    double low = 0, high = 0;  ///< the gap along y
    bool hasLow = false, hasHigh = false;
    double top = 0;  ///< of the neighbours; 0 without any

    /// Above the margin or a little beside it; there the surface of neighbours looks at this place.
    bool IsStump(const vec3d& p, const vec3d& normal) const {
        if (p.z < -1) return false;
        const bool facing = p.x * normal.x + p.y * normal.y < -.5 * std::hypot(p.x, p.y) * ml::length(normal);
        return Encloses(p, facing && p.z > .3 ? .9 : 1.15);
    }
    bool Encloses(const vec3d& p, double scale) const {
        bool inside = false;
        for (std::size_t i = 0, j = line.size() - 1; i < line.size(); j = i++) {
            const vec3d a = line[i] * scale, b = line[j] * scale;
            if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) inside = !inside;
        }
        return inside;
    }
};

class Placement {
public:
    Placement(std::span<const CrownSite> sites, xPolyData* jaw, xPolyData* antagonist)
        : m_sites(sites.begin(), sites.end()), m_isPontic(sites.size()), m_jaw(jaw), m_antagonist(antagonist) {}

    Result<std::vector<ToothPose>> Run(Job& job) {
        if (!m_jaw || !m_jaw->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan of the jaw is empty.");
        for (CrownSite& site : m_sites)
            if (Status ready = site.margin.empty() ? FindRoomForPontic(site) : NeedMargin(site); !ready)
                return tl::unexpected(ready.error());
        for (const CrownSite& site : m_sites) m_seats.push_back(StandUp(site));
        RemoveStumps(job);
        if (job.IsCancelled()) return Cancelled();
        for (Seat& seat : m_seats) {
            if (job.IsCancelled()) return Cancelled();
            TurnAlongRow(seat);
        }
        for (std::size_t i = 0; i < m_seats.size(); ++i) MeasureGap(i);
        ShareHeights();
        if (m_antagonist && m_antagonist->HasPointsPolys()) m_opposite = m_antagonist->polygon_tree();
        std::vector<ToothPose> poses;
        for (std::size_t i = 0; i < m_seats.size(); ++i) {
            if (job.IsCancelled()) return Cancelled();
            const auto tooth = FindLibraryTooth(m_sites[i].tooth);
            if (!tooth) return tl::unexpected(tooth.error());
            xPolyData* const body = (m_isPontic[i] ? (*tooth)->pontic : (*tooth)->crown).get();
            poses.push_back(Touch(m_seats[i], body));
            m_placed.push_back(PlacedTooth(body, poses.back()));
        }
        return poses;
    }

private:
    static Status NeedMargin(const CrownSite& site) {
        if (site.margin.size() >= 3 && ml::length(site.direction) > 0) return {};
        return Fail(Failure::Kind::BadInput, "Tooth " + std::to_string(site.tooth) + " has no margin line.");
    }

    /// On the gum between the two nearest prepared teeth.
    Status FindRoomForPontic(CrownSite& site) {
        const CrownSite *before = nullptr, *after = nullptr;
        const int order = OrderOf(site.tooth);
        for (const CrownSite& other : m_sites) {
            if (other.margin.empty() || m_isPontic[&other - m_sites.data()]) continue;
            const int place = OrderOf(other.tooth);
            if (place < order && (!before || place > OrderOf(before->tooth))) before = &other;
            if (place > order && (!after || place < OrderOf(after->tooth))) after = &other;
        }
        if (!before || !after)
            return Fail(Failure::Kind::BadInput,
                        "Tooth " + std::to_string(site.tooth) + " doesn't stand between two prepared teeth.");
        // Each tooth from one to the other gets room by its usual width.
        double width = 0, until = 0, own = 0;
        for (int place = OrderOf(before->tooth); place <= OrderOf(after->tooth); ++place) {
            const int number = NumberOf(place);
            const double part = generic_teeth::CrownForm::Of(PlaceOf(number), IsUpper(number)).width;
            const bool isEnd = number == before->tooth || number == after->tooth;
            if (place == order) until = width + part / 2, own = part;
            width += isEnd ? part / 2 : part;
        }
        const double t = until / width;
        const vec3d from = Mean(before->margin), to = Mean(after->margin);
        const vec3d up = ml::normalized(vec3d(before->direction) * (1 - t) + vec3d(after->direction) * t);
        vec3d middle = from * (1 - t) + to * t;
        // The gum may lie above the margins or below them.
        const auto gum = m_jaw->polygon_tree()->first_hit({middle + up * 8., -up}, 0, 20);
        if (!gum)
            return Fail(Failure::Kind::NoResult,
                        "There is no gum in the scan where tooth " + std::to_string(site.tooth) + " stood.");
        middle = gum.point;
        const vec3d along = ml::normalized(to - from - up * ml::dot(to - from, up)), across = ml::cross(up, along);
        for (int i = 0; i < 48; ++i) {
            const double angle = i * std::numbers::pi / 24, radius = own * .35;
            site.margin.push_back(
                vec3f(middle + along * (radius * std::cos(angle)) + across * (radius * std::sin(angle))));
        }
        site.direction = vec3f(up);
        m_isPontic[&site - m_sites.data()] = 1;
        return {};
    }

    Seat StandUp(const CrownSite& site) const {
        Seat seat;
        seat.frame.origin = Mean(site.margin);
        seat.frame.z = ml::normalized(vec3d(site.direction));
        // The middle of the scan lies behind the row of teeth.
        const vec3d inwards = Mean(m_jaw->Points()) - seat.frame.origin;
        Turn(seat, inwards, site);
        return seat;
    }
    static void Turn(Seat& seat, const vec3d& inwards, const CrownSite& site) {
        vec3d x = inwards - seat.frame.z * ml::dot(inwards, seat.frame.z);
        if (ml::length(x) < 1e-6)
            x = ml::cross(seat.frame.z, std::abs(seat.frame.z.x) < .9 ? vec3d{1, 0, 0} : vec3d{0, 1, 0});
        seat.frame.x = ml::normalized(x);
        seat.frame.y = ml::cross(seat.frame.z, seat.frame.x);
        const ToothPose back = seat.frame.Inverse();
        seat.line.clear();
        for (const vec3f& p : site.margin) seat.line.push_back(back(vec3d(p)));
    }

    /// What is left of the scan are neighbours and gum.
    void RemoveStumps(Job& job) {
        const std::span<const vec3f> points = m_jaw->Points();
        std::vector<vec3f> normals(points.size());
        for (const ml::triangle_ids& t : m_jaw->Triangles()) {
            const vec3f normal = ml::cross(points[t[1]] - points[t[0]], points[t[2]] - points[t[0]]);
            for (const long long id : t) normals[id] += normal;
        }
        std::vector<unsigned char> gone(points.size());
        for (std::size_t which = 0; which < m_seats.size(); ++which) {
            const Seat& seat = m_seats[which];
            const ToothPose back = seat.frame.Inverse();
            // What the margin encloses, and, should the scan be torn there, what looks like it.
            std::shared_ptr<const ml::rtree::triangles> stump;
            if (!m_isPontic[which])
                if (const auto cut = ExtractMarginMesh(m_jaw, {.tooth = 0, .points = m_sites[which].margin}, job))
                    stump = (*cut)->polygon_tree();
            ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
                const vec3d p(points[i]);
                if (ml::distance(p, seat.frame.origin) > kReach) return;
                if ((stump && stump->closest(points[i], 1e-4f)) || seat.IsStump(back(p), back.Turn(vec3d(normals[i]))))
                    gone[i] = 1;
            });
        }
        for (std::size_t i = 0; i < points.size(); ++i)
            if (!gone[i]) m_around.push_back(vec3d(points[i]));
        std::vector<ml::triangle_ids> kept;
        for (const ml::triangle_ids& t : m_jaw->Triangles())
            if (!gone[t[0]] && !gone[t[1]] && !gone[t[2]]) kept.push_back(t);
        m_tree = ml::rtree::triangles(points, kept);
    }

    /// The neighbours' crowns show where the row runs.
    void TurnAlongRow(Seat& seat) {
        const ToothPose back = seat.frame.Inverse();
        double xx = 0, xy = 0, yy = 0, sum = 0;
        int count = 0;
        const auto add = [&](const vec3d& q, double weight) {
            weight /= q.x * q.x + q.y * q.y;
            xx += weight * q.x * q.x, xy += weight * q.x * q.y, yy += weight * q.y * q.y;
        };
        for (const vec3d& p : m_around) {
            if (ml::distance(p, seat.frame.origin) > 2 * kReach) continue;
            const vec3d q = back(p);
            if (q.z < kPapilla || q.z > 12) continue;
            // What is high is a crown rather than gum, and the nearest ones count most.
            const double weight = (q.z - kPapilla) * (q.z - kPapilla) / (q.x * q.x + q.y * q.y);
            add(q, weight), sum += weight, ++count;
        }
        // The next prepared tooth counts as much as all of these, and half as much across a gap.
        const int order = OrderOf(m_sites[&seat - m_seats.data()].tooth);
        for (std::size_t i = 0; i < m_seats.size(); ++i) {
            const int steps = std::abs(OrderOf(m_sites[i].tooth) - order);
            if (steps == 0 || steps > 2) continue;
            add(back(m_seats[i].frame.origin), std::max(sum, 1.0) / steps), count += 50;
        }
        if (count < 50) return;
        const double angle = .5 * std::atan2(2 * xy, xx - yy);  // of the longer axis
        const vec3d along = seat.frame.x * std::cos(angle) + seat.frame.y * std::sin(angle);
        vec3d inwards = ml::cross(along, seat.frame.z);
        if (ml::dot(inwards, seat.frame.x) < 0) inwards = -inwards;
        Turn(seat, inwards, m_sites[&seat - m_seats.data()]);
    }

    void MeasureGap(std::size_t which) {
        Seat& seat = m_seats[which];
        const ToothPose back = seat.frame.Inverse();
        std::vector<std::pair<double, double>> crowns;  // how far away, and how high
        auto limit = [&](double y) {
            if (y > 0)
                seat.high = seat.hasHigh ? std::min(seat.high, y) : y, seat.hasHigh = true;
            else
                seat.low = seat.hasLow ? std::max(seat.low, y) : y, seat.hasLow = true;
        };
        for (const vec3d& p : m_around) {
            if (ml::distance(p, seat.frame.origin) > 2 * kReach) continue;
            const vec3d q = back(p);
            if (q.z < kPapilla || q.z > 14) continue;
            if (q.z > kLeastHeight) crowns.emplace_back(std::hypot(q.x, q.y), q.z);
            if (std::abs(q.x) < kContact && std::abs(q.y) < 10) limit(q.y);
        }
        // Two prepared teeth side by side share the room between them.
        for (std::size_t other = 0; other < m_seats.size(); ++other) {
            if (other == which) continue;
            const vec3d middle = back(m_seats[other].frame.origin);
            if (std::abs(OrderOf(m_sites[other].tooth) - OrderOf(m_sites[which].tooth)) != 1) continue;
            const vec3d way = ml::normalized(vec3d{middle.x, middle.y, 0});
            double own = 0, theirs = 1e9;
            for (const vec3d& p : seat.line) own = std::max(own, ml::dot(p, way));
            for (const vec3f& p : m_sites[other].margin) theirs = std::min(theirs, ml::dot(back(vec3d(p)), way));
            limit((own + theirs) / 2 * (way.y > 0 ? 1 : -1));
        }
        if (crowns.size() < 50) return;
        // The nearest crown, or both when they are equally near, in their whole width.
        const double first = std::ranges::min_element(crowns)->first;
        std::erase_if(crowns, [&](const auto& point) { return point.first > first + kCrown; });
        const auto high = crowns.begin() + static_cast<long>(crowns.size() * .98);
        std::ranges::nth_element(crowns, high, {}, &std::pair<double, double>::second);
        seat.top = high->second;
    }

    /// Where no neighbour stands, the next prepared tooth that has one tells how high the bite is.
    void ShareHeights() {
        std::vector<double> shared;
        for (const Seat& seat : m_seats) {
            double top = seat.top, nearest = 1e300;
            for (const Seat& other : m_seats) {
                const double distance = ml::distance(other.frame.origin, seat.frame.origin);
                if (seat.top > kLeastHeight || other.top <= kLeastHeight || distance >= nearest) continue;
                nearest = distance;
                top = seat.frame.Inverse()(other.frame.origin + other.frame.z * other.top).z;
            }
            shared.push_back(top);
        }
        for (std::size_t i = 0; i < m_seats.size(); ++i) m_seats[i].top = shared[i];
    }

    /// The room that a crown fills, in the seat's frame.
    struct Room {
        vec3d low, high;
    };
    static Room BoxOf(auto&& points) {
        Room box{vec3d(points[0]), vec3d(points[0])};
        for (const auto& p : points)
            for (int axis = 0; axis < 3; ++axis) {
                box.low[axis] = std::min<double>(box.low[axis], p[axis]);
                box.high[axis] = std::max<double>(box.high[axis], p[axis]);
            }
        return box;
    }

    /// As the gap and the margin ask for it.
    static Room FirstRoom(const Seat& seat, const Room& crown) {
        const Room line = BoxOf(seat.line);
        const vec3d size = crown.high - crown.low, middle = (line.low + line.high) / 2;
        const double usual = std::max(line.high.y - line.low.y + 1.5, size.y * .8);
        double from = seat.low, to = seat.high;
        if (!seat.hasLow && !seat.hasHigh)
            from = middle.y - usual / 2, to = middle.y + usual / 2;
        else if (!seat.hasLow)
            from = std::min(to - usual, line.low.y - .5);
        else if (!seat.hasHigh)
            to = std::max(from + usual, line.high.y + .5);
        const double width = (to - from) / size.y;
        const double top = seat.top > kLeastHeight ? seat.top : size.z * width;
        const double depth = std::max(size.x * std::clamp(width, .85, 1.15), line.high.x - line.low.x + 1);
        return {{middle.x - depth / 2, from, std::max(0.0, top - 1.4 * size.z)}, {middle.x + depth / 2, to, top}};
    }
    static ToothPose Fill(const Room& room, const Room& crown) {
        ToothPose pose;
        for (int axis = 0; axis < 3; ++axis) {
            const double scale = (room.high[axis] - room.low[axis]) / (crown.high[axis] - crown.low[axis]);
            (axis == 0 ? pose.x : axis == 1 ? pose.y : pose.z)[axis] = scale;
            pose.origin[axis] = room.low[axis] - scale * crown.low[axis];
        }
        return pose;
    }

    /// Widens or narrows the crown until it touches its neighbours, and lowers it until it is clear of the other jaw.
    ToothPose Touch(const Seat& seat, xPolyData* body) const {
        const std::span<const vec3f> points = body->Points();
        const Room crown = BoxOf(points);
        Room room = FirstRoom(seat, crown);
        std::vector<const ml::rtree::triangles*> beside{&m_tree};
        std::vector<std::shared_ptr<const ml::rtree::triangles>> crowns;
        for (const xPolyDataPtr& placed : m_placed) beside.push_back(crowns.emplace_back(placed->polygon_tree()).get());
        for (int round = 0; round < 6; ++round) {
            const ToothPose pose = seat.frame * Fill(room, crown);
            const double right = FreeWay(points, crown, pose, seat.frame.y, 1, beside);
            const double left = FreeWay(points, crown, pose, -seat.frame.y, 1, beside);
            const double over = m_opposite ? FreeWay(points, crown, pose, seat.frame.z, 2, {m_opposite.get()}) : kFar;
            if (right < kFar) room.high.y += right;
            if (left < kFar) room.low.y -= left;
            if (over < 0) room.high.z += over;
        }
        return seat.frame * Fill(room, crown);
    }
    static constexpr double kFar = 1.5;

    /// How far the crown's upper part can go in a direction until it touches; below 0 when it has to go back. `axis`
    /// is the one of the tooth that looks there.
    static double FreeWay(std::span<const vec3f> points, const Room& crown, const ToothPose& pose, const vec3d& way,
                          int axis, const std::vector<const ml::rtree::triangles*>& others) {
        constexpr double inside = 2;
        const vec3d along = axis == 1 ? pose.y : pose.z;
        const double sign = ml::dot(along, way) > 0 ? 1 : -1;
        const vec3d middle = (crown.low + crown.high) / 2, half = (crown.high - crown.low) / 2;
        return ml::alg::parallel_reduce(
            static_cast<long>(points.size()), kFar,
            [&](long begin, long end, double least) {
                for (long i = begin; i < end; ++i) {
                    const vec3d p(points[i]);
                    if ((p[axis] - middle[axis]) * sign < half[axis] * (axis == 1 ? .6 : 0)) continue;
                    if (p.z < middle.z - half.z * .6) continue;
                    const vec3d from = pose(p) - way * inside;
                    for (const auto* other : others)
                        if (const auto hit = other->first_hit({from, way}, 0, inside + least))
                            least = std::min(least, hit.t - inside);
                }
                return least;
            },
            [](double a, double b) { return std::min(a, b); }, 512);
    }

    std::vector<CrownSite> m_sites;
    std::vector<char> m_isPontic;
    xPolyData *m_jaw, *m_antagonist;
    std::vector<Seat> m_seats;
    std::vector<vec3d> m_around;
    ml::rtree::triangles m_tree;
    std::shared_ptr<const ml::rtree::triangles> m_opposite;
    std::vector<xPolyDataPtr> m_placed;
};

}  // namespace

Result<std::vector<ToothPose>> PlaceCrowns(std::span<const CrownSite> sites, xPolyData* jaw, xPolyData* antagonist,
                                           Job& job) {
    return Placement(sites, jaw, antagonist).Run(job);
}

}  // namespace teeth
