#include "VexelCAD/library/teeth/placement/seats.h"

#include <vtkNew.h>
#include <vtkPoints.h>

#include <Eigen/Dense>
#include <algorithm>
#include <cmath>
#include <map>

#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ArchShape.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothOrder.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/library/teeth/generic/CrownForm.h"
#include "VexelCAD/library/teeth/placement/depths.h"
#include "VexelCAD/library/teeth/placement/midline.h"

namespace teeth {

using ml::vec3d;
using ml::vec3f;

vec3d Mean(std::span<const vec3f> points) {
    vec3d sum;
    for (const vec3f& p : points) sum += vec3d(p);
    return sum / static_cast<double>(points.size());
}

bool Seat::IsStump(const vec3d& p, const vec3d& normal) const {
    if (p.z < -1) return false;
    const bool facing = p.x * normal.x + p.y * normal.y < -.5 * std::hypot(p.x, p.y) * ml::length(normal);
    return Encloses(p, facing && p.z > .3 ? .9 : 1.15);
}

bool Seat::Encloses(const vec3d& p, double scale) const {
    bool inside = false;
    for (std::size_t i = 0, j = line.size() - 1; i < line.size(); j = i++) {
        const vec3d a = line[i] * scale, b = line[j] * scale;
        if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) inside = !inside;
    }
    return inside;
}

namespace {

constexpr double kReach = 16;     ///< how far around a tooth its neighbours are looked for
constexpr double kPapilla = 2;    ///< up to here over the margin there may be gum between the teeth
constexpr double kCrown = 9;      ///< what a crown is wide along the row
constexpr double kWall = 1;       ///< how far a crown reaches beside its margin
constexpr double kContact = 2.5;  ///< from the row's line to the sides, where neighbours touch
constexpr double kUneven = 2.5;   ///< more than that a tooth doesn't differ from what its neighbours let expect

/// But for a few points, which may be noise.
template <class T, class By = std::identity>
T Highest(std::vector<T>& points, By height = {}) {
    const auto high = points.begin() + static_cast<long>(static_cast<double>(points.size()) * .995);
    std::ranges::nth_element(points, high, {}, height);
    return *high;
}

class SeatSearch {
public:
    /// `given`: the same before pontics got a margin.
    SeatSearch(std::span<const CrownSite> sites, std::span<const CrownSite> given, xPolyData* jaw, Bite bite)
        : m_sites(sites), m_jaw(jaw), m_bite(std::move(bite)) {
        for (std::size_t i = 0; i < sites.size(); ++i) {
            m_seats.push_back(StandUp(sites[i]));
            m_seats.back().isPontic = given[i].margin.empty();
        }
    }

    Result<Seats> Run(Job& job) {
        RemoveStumps(job);
        if (job.IsCancelled()) return Cancelled();
        for (Seat& seat : m_seats) TurnAlongRow(seat);
        for (std::size_t i = 0; i < m_seats.size(); ++i) MeasureGap(i);
        ShareHeights();
        ShareBulks();
        return Seats{std::move(m_seats), std::move(m_tree)};
    }

private:
    Seat StandUp(const CrownSite& site) const {
        Seat seat;
        seat.tooth = site.tooth;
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
            if (!seat.isPontic)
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
            weight /= std::max(q.x * q.x + q.y * q.y, 1e-6);
            xx += weight * q.x * q.x, xy += weight * q.x * q.y, yy += weight * q.y * q.y;
        };
        for (const vec3d& p : m_around) {
            if (ml::distance(p, seat.frame.origin) > 2 * kReach) continue;
            const vec3d q = back(p);
            if (q.z < kPapilla || q.z > 12) continue;
            // What is high is a crown rather than gum, and the nearest ones count most.
            const double weight = (q.z - kPapilla) * (q.z - kPapilla) / std::max(q.x * q.x + q.y * q.y, 1.0);
            add(q, weight), sum += weight, ++count;
        }
        // The next prepared tooth counts as much as all of these, and half as much across a gap.
        const int order = OrderOf(seat.tooth);
        for (std::size_t i = 0; i < m_seats.size(); ++i) {
            const int steps = std::abs(OrderOf(m_seats[i].tooth) - order);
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
        std::vector<vec3d> crowns, around;
        auto limit = [&](double y) {
            if (y > 0)
                seat.high = seat.hasHigh ? std::min(seat.high, y) : y, seat.hasHigh = true;
            else
                seat.low = seat.hasLow ? std::max(seat.low, y) : y, seat.hasLow = true;
        };
        for (const vec3d& p : m_around) {
            if (ml::distance(p, seat.frame.origin) > 2 * kReach) continue;
            const vec3d q = back(p);
            if (q.z < 0 || q.z > 14) continue;
            around.push_back(q);
            if (q.z < kPapilla) continue;
            if (q.z > kLeastHeight) crowns.push_back(q);
            if (std::abs(q.x) < kContact && std::abs(q.y) < 10) limit(q.y);
        }
        // Two prepared teeth side by side share the room between them.
        for (std::size_t other = 0; other < m_seats.size(); ++other) {
            if (other == which) continue;
            const vec3d middle = back(m_seats[other].frame.origin);
            if (std::abs(OrderOf(m_seats[other].tooth) - OrderOf(m_seats[which].tooth)) != 1) continue;
            const vec3d way = ml::normalized(vec3d{middle.x, middle.y, 0});
            double own = 0, theirs = 1e9;
            for (const vec3d& p : seat.line) own = std::max(own, ml::dot(p, way));
            for (const vec3f& p : m_sites[other].margin) theirs = std::min(theirs, ml::dot(back(vec3d(p)), way));
            double border = (own + theirs) / 2;
            if (seat.isPontic && !m_seats[other].isPontic) {
                border = std::min(border, theirs - kWall);
                way.y > 0 ? seat.mostHigh = border : seat.leastLow = -border;
            }
            limit(border * (way.y > 0 ? 1 : -1));
        }
        seat.top = TopBeside(seat, crowns);
        if (PlaceOf(seat.tooth) <= 3)
            seat.edge = EdgeBetween(crowns);
        else if (!seat.isPontic)
            seat.bulk = FindBulk(seat, around, NextTo(seat, -1), NextTo(seat, 1));
        // Rows rise and fall, on both sides in the same way.
        const vec3d same = TopOfSame(seat, crowns);
        if (same.z == 0 || (seat.top > 0 && std::abs(same.z - seat.top) > kUneven)) return;
        seat.top = same.z;
        if (seat.edge) seat.edge = (*seat.edge + same.x) / 2;
    }

    /// As high as the next teeth to both sides, less what these stand out, and more what it does. Lateral incisors are
    /// shorter than both their neighbours, and tell little alone.
    double TopBeside(const Seat& seat, std::span<const vec3d> crowns) const {
        const vec3d bite = seat.frame.Inverse().Turn(m_bite.direction);  // back teeth lean away from it
        double sum = 0, weights = 0;
        for (const int side : {-1, 1}) {
            const int next = NextTo(seat, side), beyond = PlaceOf(seat.tooth) == 1 ? 1 : 0;
            double first = 1e9;
            for (const vec3d& q : crowns)
                if (q.y * side > 0) first = std::min(first, std::hypot(q.x, q.y));
            for (int i = 0; i <= beyond; ++i) {
                std::vector<double> heights;
                for (const vec3d& q : crowns)
                    if (const double away = std::hypot(q.x, q.y) - first - i * kCrown;
                        q.y * side > 0 && away >= 0 && away < kCrown)
                        heights.push_back(ml::dot(q, bite));
                if (heights.size() < 25) continue;
                const double weight = 1 / (1 + first * first) / (1 + i);
                sum += weight * (Highest(heights) - RiseOf(Along(next, side * i))), weights += weight;
            }
        }
        return weights > 0 ? (sum / weights + RiseOf(seat.tooth)) / bite.z : 0;
    }

    /// Some teeth on along the row. Seen from the tongue, with the crowns upwards, it runs the other way in the upper
    /// jaw.
    static int Along(int tooth, int steps) {
        const int order = OrderOf(tooth) + (IsUpper(tooth) ? -steps : steps);
        return order >= 0 && order / 16 == OrderOf(tooth) / 16 ? NumberOf(order) : tooth;
    }
    /// The first one there that isn't prepared, too. `side`: along y.
    int NextTo(const Seat& seat, int side) const {
        int tooth = Along(seat.tooth, side);
        for (std::size_t i = 0; i < m_seats.size() && std::ranges::count(m_seats, tooth, &Seat::tooth); ++i)
            tooth = Along(tooth, side);
        return tooth;
    }

    /// The highest place of the same tooth on the other side, mirrored; at 0 when it isn't there.
    vec3d TopOfSame(const Seat& seat, std::span<const vec3d> crowns) const {
        const auto midline = FindMidline(m_bite.tops, m_bite.direction, seat.tooth, seat.frame.origin);
        if (!midline) return {};
        const ToothPose back = seat.frame.Inverse();
        const double half = .3 * generic_teeth::CrownForm::Of(PlaceOf(seat.tooth), IsUpper(seat.tooth)).width;
        std::vector<vec3d> mirrored, crown;
        for (const vec3d& p : m_around) {
            const vec3d q = back(midline->Reflect(p));
            if (q.z <= kLeastHeight || q.z >= 14) continue;
            mirrored.push_back(q);
            if (std::abs(q.y) < half && std::abs(q.x) < kCrown / 2) crown.push_back(q);
        }
        if (crown.size() < 10) return {};
        vec3d top = Highest(crown, &vec3d::z);
        if (PlaceOf(seat.tooth) > 2) top.z += HigherThan(mirrored, crowns);  // incisors are near to the midline
        return top;
    }

    /// How much higher the next teeth are than their mirrored ones: a midline that leans by a degree lowers these by
    /// half a millimetre.
    static double HigherThan(std::span<const vec3d> mirrored, std::span<const vec3d> crowns) {
        constexpr double Most = 1.5;  // what differs more is prepared, worn or lost
        double sum = 0, weights = 0;
        for (const int side : {-1, 1}) {
            double first = 1e9;
            for (const vec3d& q : crowns)
                if (q.y * side > 0) first = std::min(first, std::hypot(q.x, q.y));
            const auto highest = [&](std::span<const vec3d> points) {
                std::vector<double> heights;
                for (const vec3d& q : points)
                    if (const double away = std::hypot(q.x, q.y) - first; q.y * side > 0 && away >= 0 && away < kCrown)
                        heights.push_back(q.z);
                return heights.size() < 25 ? std::nullopt : std::optional(Highest(heights));
            };
            const auto own = highest(crowns), other = highest(mirrored);
            if (!own || !other || std::abs(*own - *other) > Most) continue;
            const double weight = 1 / (1 + first * first);
            sum += weight * (*own - *other), weights += weight;
        }
        return weights > 0 ? sum / weights : 0;
    }

    /// Edges of front teeth lie in a curve.
    static std::optional<double> EdgeBetween(std::span<const vec3d> crowns) {
        constexpr double Step = 1, Reach = 13, Lower = 2.5, Bend = 1 / 36., Certain = 2e3;
        std::map<int, vec3d> tops;
        double highest = 0;
        for (const vec3d& q : crowns) {
            if (std::abs(q.y) > Reach) continue;
            vec3d& top = tops[static_cast<int>(std::floor(q.y / Step))];
            if (q.z > top.z) top = q;
            highest = std::max(highest, q.z);
        }
        // x = a + b y + c y2, and c is likely as in most jaws.
        Eigen::Matrix3d sums = Eigen::Matrix3d::Zero();
        Eigen::Vector3d goal = Eigen::Vector3d::Zero();
        int count = 0;
        for (const auto& [at, top] : tops) {
            if (top.z < highest - Lower) continue;
            const Eigen::Vector3d row(1, top.y, top.y * top.y);
            sums += row * row.transpose(), goal += row * top.x, ++count;
        }
        if (count < 5) return {};
        sums(2, 2) += Certain, goal[2] += Certain * Bend;
        return sums.ldlt().solve(goal)[0];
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

    /// Pontics are as deep as the crowns that carry them.
    void ShareBulks() {
        for (Seat& seat : m_seats) {
            if (!seat.isPontic || PlaceOf(seat.tooth) <= 3) continue;
            double sum = 0, weights = 0;
            for (const Seat& other : m_seats) {
                if (other.isPontic || !other.bulk) continue;
                const double weight = 1 / ml::length2(other.frame.origin - seat.frame.origin);
                sum += weight * *other.bulk, weights += weight;
            }
            if (weights > 0) seat.bulk = sum / weights;
        }
    }

    std::span<const CrownSite> m_sites;
    xPolyData* m_jaw;
    Bite m_bite;
    std::vector<Seat> m_seats;
    std::vector<vec3d> m_around;
    ml::rtree::triangles m_tree;
};

/// The points of the scan but for the prepared teeth, which are lower than they were.
xPolyDataPtr TakeOthers(xPolyData* jaw, std::span<const CrownSite> sites) {
    struct Stump {
        vec3d middle, up;
        double radius;
    };
    std::vector<Stump> stumps;
    for (const CrownSite& site : sites) {
        const vec3d middle = Mean(site.margin);
        stumps.push_back({middle, ml::normalized(vec3d(site.direction)), ml::distance(middle, vec3d(site.margin[0]))});
    }
    vtkNew<vtkPoints> others;
    for (const vec3f& p : jaw->Points()) {
        const bool isStump = std::ranges::any_of(stumps, [&](const Stump& stump) {
            const vec3d way = vec3d(p) - stump.middle;
            const double height = ml::dot(way, stump.up);
            return height > -1 && ml::length(way - stump.up * height) < stump.radius;
        });
        if (!isStump) others->InsertNextPoint(p.data());
    }
    xPolyDataPtr left = MakePolyData();
    left->SetPoints(others);
    return left;
}

}  // namespace

Result<Seats> FindSeats(std::span<const CrownSite> sites, xPolyData* jaw, Job& job) {
    std::vector<CrownSite> all(sites.begin(), sites.end());
    for (const CrownSite& site : all)
        if (!site.margin.empty() && (site.margin.size() < 3 || ml::length(site.direction) == 0))
            return Fail(Failure::Kind::BadInput,
                        "Tooth " + ToothText(site.tooth).toStdString() + " has no margin line.");
    if (Status room = FindRoomForPontics(all, jaw); !room) return tl::unexpected(room.error());
    // Crowns bite like their neighbours, however they come off. Back teeth lean, and their chewing surfaces do so half
    // as much: a level crown would cut into its stump.
    vec3d up;
    for (const CrownSite& site : all) up += ml::normalized(vec3d(site.direction));
    Bite found = FindBite(TakeOthers(jaw, all).get(), up);
    const vec3f bite(found.direction);
    for (CrownSite& site : all)
        site.direction = site.tooth % 10 > 3 ? ml::normalized(bite + ml::normalized(site.direction)) : bite;
    return SeatSearch(all, sites, jaw, std::move(found)).Run(job);
}

}  // namespace teeth
