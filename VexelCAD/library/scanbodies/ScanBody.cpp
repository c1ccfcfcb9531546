/*
 * Finds how a scan body of known shape stands in a scan, and tells how well that is borne out. The
 * constructor turns the body upright and strews spots over what a scanner can see of it. Each
 * search makes poses from a click, from marked pairs or from a given pose, draws them to the scan
 * with Approach, makes them exact with Settle and leaves it to Judge to take or refuse the result.
 * Within all these steps a pose belongs to the upright body, so m_upright is applied where places
 * or poses come in and where a fit goes out.
 */
#include "VexelCAD/library/scanbodies/ScanBody.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <functional>
#include <map>
#include <numbers>
#include <numeric>
#include <random>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/median.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/scanbodies/PlaneStep.h"
#include "VexelCAD/library/scanbodies/Scan.h"
#include "VexelCAD/library/teeth/LibraryTooth.h"

using ml::vec3d;

namespace {

constexpr double Reach = 13;  ///< mm; the farthest that a part of a scan body is from a click on it

/// Two unit vectors that stand upright on a third and on each other.
std::pair<vec3d, vec3d> Across(const vec3d& normal) {
    // The helper axis must not run along the normal, or the cross product would vanish. If x is
    // 0.6 or more, y is at most 0.8, so the product is never shorter than 0.6.
    const vec3d other = std::abs(normal.x) < 0.6 ? vec3d(1, 0, 0) : vec3d(0, 1, 0);
    const vec3d u = normalized(cross(normal, other));
    return {u, cross(normal, u)};
}

/// Brings a place with its normal onto another one, in each of so many turns about the normal.
template <class Spot>
void Lay(const Spot& own, const Spot& seen, int turns, const std::function<void(const teeth::ToothPose&)>& take) {
    const auto [u, v] = Across(seen.normal);
    const auto [p, q] = Across(own.normal);
    for (int i = 0; i < turns; ++i) {
        // With 24 turns, the poses are 15 degrees apart.
        const double angle = 2 * std::numbers::pi * i / turns;
        const vec3d s = u * std::cos(angle) + v * std::sin(angle), t = cross(seen.normal, s);
        const auto turn = [&](const vec3d& e) {
            // Takes the vector apart along the body's own frame and puts it together along the
            // seen one, so that the own normal becomes the seen normal.
            return s * dot(e, p) + t * dot(e, q) + seen.normal * dot(e, own.normal);
        };
        teeth::ToothPose pose{turn({1, 0, 0}), turn({0, 1, 0}), turn({0, 0, 1}), {}};
        // Has to come after the axes, since the shift is what the turned place still lacks to the
        // seen one.
        pose.origin = seen.place - pose.Turn(own.place);
        take(pose);
    }
}

teeth::ToothPose TurnedAboutAxis(double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return {{c, s, 0}, {-s, c, 0}, {0, 0, 1}, {}};
}

}  // namespace

ScanBody::ScanBody(xPolyData& own, double searchHeight) {
    constexpr double Spots = 2500, HiddenInImplant = 0.1;
    const double* const bounds = own.GetBounds();
    xPolyDataPtr turned;
    // A body that reaches from -10 to 2 hangs head down. Half a turn about x makes that -2 to 10
    // without mirroring it, and the same turn leads back.
    if (-bounds[4] > bounds[5]) {
        m_upright = {{1, 0, 0}, {0, -1, 0}, {0, 0, -1}, {}};
        turned = teeth::PlacedTooth(&own, m_upright);
    }
    xPolyData& mesh = turned ? *turned : own;
    m_surface = mesh.polygon_tree();
    const auto points = mesh.Points();
    const auto triangles = mesh.Triangles();
    double area = 0;
    for (const auto& [a, b, c] : triangles) {
        const vec3d normal = cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a]));
        // Stands at the triangle's own index, because the ids that the tree gives are looked up
        // here.
        m_normals.push_back(normalized(normal));
        area += length(normal) / 2;
    }
    FindEdges(mesh);
    double top = 0;
    for (const ml::vec3f& p : points) {
        top = std::max<double>(top, p.z);
        m_radius = std::max<double>(m_radius, std::hypot(p.x, p.y));
    }
    // With a top of 10 mm and a searchHeight of 0.6, only what lies above 4 mm is looked for.
    m_low = std::max(HiddenInImplant, top * (1 - searchHeight));

    // The fixed seed gives the same spots, and so the same fit, in every run.
    std::mt19937 chance(1);
    const auto random = [&] { return chance() / 4294967296.; };
    double due = 0;
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const vec3d a(points[triangles[i][0]]), b(points[triangles[i][1]]), c(points[triangles[i][2]]);
        // What is due carries over from triangle to triangle, so small ones get their share, too.
        // At 5 spots per square millimetre, a triangle of 0.3 adds 1.5: it gets one spot and
        // leaves 0.5 to the next.
        for (due += length(cross(b - a, c - a)) / 2 / area * Spots; due >= 1; --due) {
            double u = random(), v = random();
            // Folds the far half of the parallelogram back into the triangle: 0.7 and 0.6 become
            // 0.3 and 0.4.
            if (u + v > 1) u = 1 - u, v = 1 - v;
            const Spot spot{a + (b - a) * u + (c - a) * v, m_normals[i]};
            if (spot.place.z > m_low && IsSeen(spot)) m_spots.push_back(spot);
        }
    }
    // Shuffled, since Cost and Approach take only the first spots, which have to be spread over
    // the whole body.
    for (std::size_t i = m_spots.size(); i > 1; --i)
        std::swap(m_spots[i - 1],
                  m_spots[std::min(i - 1, static_cast<std::size_t>(random() * static_cast<double>(i)))]);
}

void ScanBody::FindEdges(xPolyData& mesh) {
    constexpr double Sharp = 0.87, Step = 0.1;  // the cosine of 30 degrees, and mm
    const auto points = mesh.Points();
    const auto triangles = mesh.Triangles();
    std::map<std::pair<int, int>, std::size_t> open;
    std::vector<ml::vec3f> places;
    for (std::size_t i = 0; i < triangles.size(); ++i)
        for (std::size_t k = 0; k < 3; ++k) {
            const int from = triangles[i][k], to = triangles[i][(k + 1) % 3];
            // The first triangle at an edge is only noted. The next one there is compared with it,
            // which needs m_normals to be filled already.
            const auto [edge, isNew] = open.try_emplace(std::minmax(from, to), i);
            if (isNew || dot(m_normals[edge->second], m_normals[i]) > Sharp) continue;
            const vec3d a(points[from]), way = vec3d(points[to]) - a;
            // An edge of 0.35 mm gets 4 steps and so 5 places with both ends. Neighbours are never
            // more than 0.1 mm apart, so that a search near the edge can't slip between them.
            const int steps = 1 + static_cast<int>(length(way) / Step);
            for (int step = 0; step <= steps; ++step) places.emplace_back(a + way * (1. * step / steps));
        }
    m_edges = std::make_shared<const ml::rtree::points>(places);
}

vec3d ScanBody::SmoothNormal(const std::vector<Spot>& spots, const vec3d& place) {
    constexpr double Smoothed = 0.4;
    vec3d sum;
    for (const Spot& spot : spots)
        if (distance(spot.place, place) < Smoothed) sum += spot.normal;
    // No spots nearby, or normals that cancel each other out, give a zero vector, for which the
    // guess from pairs tests.
    return length(sum) > 0 ? normalized(sum) : vec3d();
}

/// Scanners look neither into the screw's channel nor under edges.
bool ScanBody::IsSeen(const Spot& spot) const {
    const auto isFree = [&](const vec3d& direction) {
        // Starts a little above the surface, or the ray would hit the triangle that the spot lies
        // on.
        return !m_surface->first_hit({spot.place + spot.normal * 1e-3, direction});
    };
    if (!isFree(spot.normal)) return false;
    const auto [u, v] = Across(spot.normal);
    int free = 0;
    for (int i = 0; i < 6; ++i) {
        const double angle = i * std::numbers::pi / 3;
        // Six directions around the normal, each tilted by 45 degrees. Three free ones are enough,
        // so a spot at the foot of a wall still counts as seen.
        free += isFree(spot.normal * 0.7 + (u * std::cos(angle) + v * std::sin(angle)) * 0.7);
    }
    return free >= 3;
}

/// The other way round: how far the piece's points are away from the body, to which they all belong. Or only how many
/// are.
double ScanBody::CostOfPiece(const Scan& scan, const Pose& pose, float reach, bool isCounted) const {
    constexpr std::size_t Points = 250;
    const Pose back = pose.Inverse();
    // Takes at most 250 points, evenly through the list: of 1000, every fifth, which makes 200.
    const std::size_t step = 1 + scan.Points().size() / Points;
    double cost = 0, count = 0;
    for (std::size_t i = 0; i < scan.Points().size(); i += step, ++count) {
        const auto near = m_surface->closest(ml::vec3f(back(scan.Points()[i].place)), reach * reach);
        const bool fits = near && dot(m_normals[near.id], back.Turn(scan.Points()[i].normal)) > 0.6;
        // A point that doesn't fit costs 1. With `isCounted` the others cost nothing, so that the
        // mean is the share of strange points.
        cost += !fits ? 1 : isCounted ? 0 : std::sqrt(near.distance2) / reach;
    }
    return cost / count;
}

/// Mean over spots, from 0 to 1: how far the scan is away, as a part of the reach.
double ScanBody::Cost(const Scan& scan, const Pose& pose, std::size_t spots, float reach) const {
    if (scan.IsPiece) return CostOfPiece(scan, pose, reach);
    double cost = 0;
    spots = std::min(spots, m_spots.size());
    for (std::size_t i = 0; i < spots; ++i) {
        const auto near = scan.Closest(pose(m_spots[i].place), reach);
        const bool fits = near && dot(scan.Normal(near.id), pose.Turn(m_spots[i].normal)) > 0.6;
        // At a reach of 0.3, a spot 0.1 mm off costs 0.33. One beyond the reach, or one where the
        // scan faces elsewhere, costs 1, so the cost can't fall by moving away from the scan.
        cost += fits ? std::sqrt(near.distance2) / reach : 1;
    }
    return cost / static_cast<double>(spots);
}

/// The clicked place can be any on the body, and the body can be turned about the normal there.
std::vector<ScanBody::Pose> ScanBody::Guess(const Scan& scan, const vec3d& click, Job& job) const {
    constexpr double Apart = 1.2;
    constexpr int Turns = 24;
    constexpr std::size_t Kept = 48;
    std::vector<Spot> seeds;
    // Thins the spots out: one is left out only if a seed is near it and also faces about the same
    // way. Both sides of a thin wall therefore keep their seeds.
    for (const Spot& spot : m_spots)
        if (std::ranges::none_of(seeds, [&](const Spot& s) {
                return distance(s.place, spot.place) < Apart && dot(s.normal, spot.normal) > 0.7;
            }))
            seeds.push_back(spot);

    std::vector<std::pair<double, Pose>> guesses;
    // The click needn't be exact, as each seed is laid onto several anchors around it. With 6
    // anchors and 100 seeds, this makes 14400 guesses, which is why each is rated by 90 spots
    // only.
    for (const Spot& anchor : scan.Anchors(click))
        for (const Spot& seed : seeds)
            Lay(seed, anchor, Turns, [&](const Pose& pose) { guesses.emplace_back(0, pose); });
    ml::alg::parallel_for(
        static_cast<long>(guesses.size()),
        [&](long i) {
            // Guesses skipped after a cancellation keep a cost of 0, but Choose returns before it
            // uses them.
            if (!job.IsCancelled()) guesses[i].first = Cost(scan, guesses[i].second, 90, 1);
        },
        32);
    const auto isBetter = [](const auto& a, const auto& b) { return a.first < b.first; };
    const auto kept = guesses.begin() + static_cast<long>(std::min(Kept, guesses.size()));
    std::partial_sort(guesses.begin(), kept, guesses.end(), isBetter);
    std::vector<Pose> best;
    for (auto guess = guesses.begin(); guess != kept; ++guess) best.push_back(guess->second);
    return best;
}

/// Each pair leaves only the turn about the surface's normal open, which the others tell.
std::vector<ScanBody::Pose> ScanBody::Guess(const Scan& scan, const std::vector<Pair>& pairs) const {
    constexpr int Turns = 36;
    constexpr std::size_t Kept = 36;
    std::vector<std::pair<double, Pose>> guesses;
    for (const Pair& pair : pairs) {
        const Spot own{pair.own, SmoothNormal(m_spots, pair.own)}, seen{pair.scan, scan.SmoothNormal(pair.scan)};
        // A pair without a normal on either side can't be laid, but it still counts in the
        // distances of the others.
        if (!(length(own.normal) > 0 && length(seen.normal) > 0)) continue;
        Lay(own, seen, Turns, [&](const Pose& pose) {
            double apart = 0;
            // The laid pair itself adds about nothing. If it is the only one, all turns are
            // equally good, and as many are kept as there are turns, so none is lost before the
            // scan decides.
            for (const Pair& other : pairs) apart += distance(pose(other.own), other.scan);
            guesses.emplace_back(apart, pose);
        });
    }
    std::ranges::stable_sort(guesses, {}, [](const auto& guess) { return guess.first; });
    std::vector<Pose> best;
    for (std::size_t i = 0; i < std::min(Kept, guesses.size()); ++i) best.push_back(guesses[i].second);
    return best;
}

/// From the body to the scan, which finds its way from afar.
ScanBody::Pose ScanBody::Approach(const Scan& scan, Pose pose) const {
    constexpr std::size_t Spots = 250;
    for (int i = 0; i < 20; ++i) {
        // Shrinks from 1.2 mm to 0.3 mm in the tenth round: wide at first to catch the surface
        // from afar, then narrow to leave out what isn't the body.
        const float reach = std::max(0.3f, 1.2f - 0.1f * static_cast<float>(i));
        // The middle of the turn is 5 mm up the axis and moves along with the pose, which keeps
        // turn and shift less dependent on each other.
        PlaneStep step(pose({0, 0, 5}));
        for (std::size_t k = 0; k < std::min(Spots, m_spots.size()); ++k) {
            const vec3d at = pose(m_spots[k].place), normal = pose.Turn(m_spots[k].normal);
            const auto near = scan.Closest(at, reach);
            if (near && dot(scan.Normal(near.id), normal) > 0.5) step.Add(at, vec3d(near.point), normal, 1);
        }
        // Apply moves the pose and so has to stand first in the condition, or the early rounds
        // would change nothing.
        if (step.Apply(pose) < 1e-3 && i > 10) break;
    }
    return pose;
}

/// How far the turn of a fit may be off. Part of what a scan does wrong differs from point to point, and makes up for
/// itself. The rest is alike over a millimetre or two, and is told by how far whole patches lie off.
class TurnDoubt {
public:
    /// `noise`: the standard deviation of single points, in mm.
    TurnDoubt(const PlaneStep& step, const vec3d& axis, double noise) : m_turn(step, axis), m_noise(noise) {}

    /// `own`: the place on the body, in its frame.
    void Add(const vec3d& own, const vec3d& at, const vec3d& normal, double off, double weight) {
        constexpr double Size = 2;  // mm
        // Rounds down, also below 0. A plain cast would put -1.5 and 1.5 into the same cell.
        const auto cell = [](double x) { return static_cast<int>(std::floor(x / Size)); };
        Patch& patch = m_patches[{cell(own.x), cell(own.y), cell(own.z)}];
        const double turn = m_turn.By(at, normal, weight);
        patch.weight += weight;
        // Summed with its sign, so errors that differ from point to point cancel out within a
        // patch, while a patch that lies off as a whole stands out.
        patch.off += weight * off;
        patch.turn += turn;
        // Single errors are independent, so their squares add up, unlike the turn of a patch,
        // which is summed before it is squared.
        m_single += turn * turn;
    }
    /// The standard deviation, in radians.
    double Get() const {
        constexpr double Fitted = 6;    // what the pose took from them
        constexpr double Made = 0.005;  // mm; no body is made more exactly
        const auto count = static_cast<double>(m_patches.size());
        // The pose has six freedoms, so six patches or fewer can be fitted whatever their error.
        // Half a turn then stands for not known.
        if (count <= Fitted) return std::numbers::pi;
        double all = 0, off = 0, turn = 0;
        for (const auto& [cell, patch] : m_patches) {
            all += patch.weight;
            off += patch.off * patch.off / patch.weight;
            turn += patch.turn * patch.turn;
        }
        // Takes off what single noise alone would leave in the patches, and makes up for what the
        // fit has hidden: with 30 patches, by 30 / 24 = 1.25. It can fall below 0, for which the
        // next line has its least value.
        const double alike = (off - m_noise * m_noise * count) / all * count / (count - Fitted);
        return std::sqrt(m_single * m_noise * m_noise + turn * std::max(alike, Made * Made));
    }

private:
    struct Patch {
        double weight = 0, off = 0, turn = 0;
    };
    const PlaneStep::Turn m_turn;
    const double m_noise;
    double m_single = 0;
    std::map<std::array<int, 3>, Patch> m_patches;
};

/// From the scan's points to the body, whose surface is exact. Points that lie off count less and less.
ScanBody::Pose ScanBody::Settle(const Scan& scan, Pose pose, int most, double* turnError) const {
    struct Pair {
        vec3d on, point, normal;
        double off;
    };
    std::vector<Pair> pairs;
    std::vector<double> sizes;
    constexpr float Blunt = 0.25f;  // scans round edges off by less than that
    double reach = 0.4;
    for (int i = 0; i < most; ++i) {
        const Pose back = pose.Inverse();
        pairs.clear();
        sizes.clear();
        for (const Spot& point : scan.Points()) {
            const vec3d own = back(point.place);
            // Sorts out gum and neighbours by two cheap tests before the tree is asked.
            if (own.z < m_low || std::hypot(own.x, own.y) > m_radius + reach) continue;
            const auto near = m_surface->closest(ml::vec3f(own), static_cast<float>(reach * reach));
            if (!near) continue;
            const vec3d normal = pose.Turn(m_normals[near.id]);
            // Near a sharp edge the scan is rounded, and its points would pull the pose inwards.
            if (dot(normal, point.normal) < 0.85 || m_edges->closest(near.point, Blunt * Blunt)) continue;
            const vec3d on = pose(vec3d(near.point));
            pairs.push_back({on, point.place, normal, dot(normal, point.place - on)});
            sizes.push_back(std::abs(pairs.back().off));
        }
        // Too few pairs leave the pose as it is and `turnError` unwritten, so a caller has to give
        // that a value beforehand.
        if (pairs.size() < 50) break;
        const double middle = ml::median(sizes);
        // With a median of 0.01 mm, points count up to 0.06 mm. One that is 0.03 mm off has a part
        // of 0.5 and a weight of 0.56. The lower limit keeps a nearly perfect fit from throwing
        // most points out.
        const double counts = std::clamp(6 * middle, 0.03, reach);
        PlaneStep step(pose({0, 0, 5}));
        for (const Pair& pair : pairs) {
            const double part = pair.off / counts;
            if (std::abs(part) < 1) step.Add(pair.on, pair.point, pair.normal, std::pow(1 - part * part, 2));
        }
        if (turnError) {
            // Has to come before the pose moves, as pairs and step belong to the pose of this
            // round. For normally distributed errors, 1.48 times the median of their sizes is the
            // standard deviation.
            TurnDoubt doubt(step, pose.z, 1.48 * middle);
            for (const Pair& pair : pairs) {
                const double part = pair.off / counts;
                if (std::abs(part) < 1)
                    doubt.Add(back(pair.on), pair.on, pair.normal, pair.off, std::pow(1 - part * part, 2));
            }
            *turnError = 2 * doubt.Get();
        }
        reach = std::max(0.15, 0.8 * reach);
        // The reach is down to 0.15 from the sixth round on, so a small move counts as the end
        // only after that.
        if (step.Apply(pose) < 2e-5 && i > 6) break;
    }
    return pose;
}

ScanBody::Evidence ScanBody::Compare(const Scan& scan, const Pose& pose) const {
    constexpr float Near = 0.12f, Least = 0.05f, Noise = 5, MostBlunt = 0.25f;
    std::vector<float> distances;
    std::vector<float> beside;  // a hole or a blunt edge, which says nothing
    Evidence evidence;
    // Triangles cut sharp edges off, by half their length at most.
    const auto isBlunt = [&](const Spot& spot, int triangle, float away) {
        const float size = std::min(MostBlunt, scan.LengthOf(triangle));
        // Where the scan's triangle is 0.2 mm long, a spot is blunt if it is less than 0.1 mm off
        // and an edge is within 0.2 mm.
        return away < size / 2 && m_edges->closest(ml::vec3f(spot.place), size * size);
    };
    for (const Spot& spot : m_spots) {
        const vec3d at = pose(spot.place);
        const auto near = scan.Closest(at);
        const vec3d normal = scan.Normal(near.id), way = at - vec3d(near.point);
        const double above = dot(way, normal);
        const float away = std::sqrt(near.distance2);
        const bool isUnsure = scan.IsAtEnd(near.id) || isBlunt(spot, near.id, away);
        if (away < Near && dot(normal, pose.Turn(spot.normal)) > 0.7) {
            (isUnsure ? beside : distances).push_back(away);
        } else if (!scan.IsPiece && above > 0.3 * away && !isUnsure) {
            // The scan passes below. What lies deeper is under the gum.
            ++evidence.missing;
        }
    }
    // Nothing was found then, so Judge gets a share of 0 and refuses.
    if (distances.empty()) return evidence;
    // What lies farther away than the scan's noise leads belongs to another body, however alike it is.
    std::ranges::sort(distances);
    // A median of 0.015 mm gives a limit of 0.075. The median itself is always below the limit, so
    // at least one distance is left and the mean never divides by 0.
    const float same = std::clamp(Noise * distances[distances.size() / 2], Least, Near);
    const auto last = std::ranges::lower_bound(distances, same);
    evidence.distance = std::accumulate(distances.begin(), last, 0.) / static_cast<double>(last - distances.begin());
    evidence.missing += static_cast<int>(distances.end() - last);
    evidence.found = static_cast<int>(last - distances.begin() +
                                      std::ranges::count_if(beside, [&](float away) { return away < same; }));
    if (scan.IsPiece) {
        // It needn't show all of the body, but the body has to be all that it shows.
        const double strange = CostOfPiece(scan, pose, same, true);
        // Replaces the count so that found / (found + missing) becomes the share of the piece that
        // belongs to the body: 900 found and 0.1 strange give about 100 missing and a share of
        // 0.9. The lower limit avoids a division by 0 if everything is strange.
        evidence.missing = static_cast<int>(evidence.found * strange / std::max(0.01, 1 - strange));
    }
    return evidence;
}

/// Whether the body, moved like this, covers itself.
bool ScanBody::LooksAlike(const Pose& turned) const {
    return std::ranges::all_of(m_spots, [&](const Spot& spot) {
        // An id below 0 means that no surface is within 0.05 mm. A single such spot tells the two
        // positions apart.
        return m_surface->closest(ml::vec3f(turned(spot.place)), 0.05f * 0.05f).id >= 0;
    });
}

Result<ScanBodyFit> ScanBody::Judge(const Scan& scan, const Pose& pose) const {
    constexpr double MostDistance = 0.07;
    // Hands paint some of the gum, too.
    const auto [leastShare, leastSeen] = scan.IsPiece ? std::pair(0.7, 0.1) : std::pair(0.92, 0.2);
    const Evidence evidence = Compare(scan, pose);
    const double share = static_cast<double>(evidence.found) / std::max(1, evidence.found + evidence.missing);
    // Covered spots lower this but not the share. Of 2000 spots with 900 found and 50 missing, the
    // share is 0.95 and what is seen 0.45, which passes.
    const double seen = static_cast<double>(evidence.found) / static_cast<double>(m_spots.size());
    const auto percent = [](double part) { return std::to_string(static_cast<int>(std::lround(part * 100))) + " %"; };
    if (share < leastShare)
        return Fail(Failure::Kind::NoResult, "The scan shows another shape there: it has only " + percent(share) +
                                                 " of what should be seen of the scan body.");
    if (seen < leastSeen)
        return Fail(Failure::Kind::NoResult, "The scan shows too little of the scan body: " + percent(seen) + ".");
    if (evidence.distance > MostDistance)
        return Fail(Failure::Kind::NoResult, "The scan lies " + std::to_string(evidence.distance).substr(0, 4) +
                                                 " mm away from the scan body on average.");
    // Where the flat is covered, other turns fit as well.
    constexpr long Turns = 12;
    std::atomic<bool> isTurnKnown = true;
    ml::alg::parallel_for(
        Turns - 1,
        [&](long i) {
            const double angle = 2 * std::numbers::pi * static_cast<double>(i + 1) / Turns;
            // `apart` is the move between both fits in the body's own frame, so its x.x tells the
            // turn about the axis and its z.z the tilt.
            const Pose other = Settle(scan, pose * TurnedAboutAxis(angle), 12), apart = pose.Inverse() * other;
            // Within about 6 degrees the fit has slid back to the first one, and with more tilt
            // than that it stands otherwise altogether. Neither says anything about the turn.
            if (!isTurnKnown || apart.x.x > 0.995 || apart.z.z < 0.995) return;
            const Evidence alike = Compare(scan, other);
            // Another turn casts doubt only if it fits nearly as well and the body doesn't look
            // the same in it. A body with equal sides is therefore not refused for them.
            if (alike.found > 0.97 * evidence.found && alike.distance < 1.3 * evidence.distance + 0.003 &&
                !LooksAlike(apart))
                isTurnKnown = false;
        },
        1);
    if (!isTurnKnown) return Fail(Failure::Kind::NoResult, "The scan doesn't show how the scan body is turned.");
    double turnError = std::numbers::pi;
    // One round at the final pose, for the error only: the moved pose is dropped. Half a turn
    // stays as the error if too few pairs are found.
    Settle(scan, pose, 1, &turnError);
    return ScanBodyFit{pose * m_upright, evidence.distance, share, turnError * 180 / std::numbers::pi};
}

Result<ScanBodyFit> ScanBody::Choose(const Scan& scan, std::vector<Pose> guesses, Job& job) const {
    constexpr std::size_t Tried = 6;
    if (job.IsCancelled()) return Cancelled();
    if (guesses.empty()) return Fail(Failure::Kind::NotFound, "The scan has no surface at the chosen place.");
    std::vector<double> costs(guesses.size());
    // Each guess writes only its own place in both lists, so the threads need no lock.
    const auto improve = [&](std::size_t count, std::size_t spots, float reach, const auto& step) {
        ml::alg::parallel_for(
            static_cast<long>(count),
            [&](long i) {
                if (job.IsCancelled()) return;
                guesses[i] = step(guesses[i]);
                costs[i] = Cost(scan, guesses[i], spots, reach);
            },
            1);
    };
    improve(guesses.size(), 600, 0.3f, [&](const Pose& pose) { return Approach(scan, pose); });
    std::vector<std::size_t> order(guesses.size());
    std::iota(order.begin(), order.end(), 0);
    // Sorts numbers instead of poses, since costs and guesses are two lists that have to stay in
    // step.
    std::ranges::stable_sort(order, {}, [&](std::size_t i) { return costs[i]; });
    std::vector<Pose> best;
    for (std::size_t i = 0; i < std::min(Tried, order.size()); ++i) best.push_back(guesses[order[i]]);
    guesses = std::move(best);
    // Settle is slower and exact, so only the best few get it. Their costs overwrite the first
    // ones in the list, and the rest of it is out of date.
    improve(guesses.size(), m_spots.size(), 0.15f, [&](const Pose& pose) { return Settle(scan, pose); });
    if (job.IsCancelled()) return Cancelled();
    // Looks only as far as there are guesses left, past which the costs still belong to the first
    // pass.
    return Judge(scan, guesses[std::min_element(costs.begin(), costs.begin() + std::ssize(guesses)) - costs.begin()]);
}

Result<ScanBodyFit> ScanBody::Find(xPolyData& scan, const vec3d& click, Job& job) const {
    if (m_spots.empty()) return Fail(Failure::Kind::BadInput, "The library's scan body has no surface to look for.");
    const Scan around(scan, click, Reach);
    return Choose(around, around.IsEmpty() ? std::vector<Pose>() : Guess(around, click, job), job);
}

Result<ScanBodyFit> ScanBody::Find(xPolyData& scan, const std::vector<Pair>& pairs, Job& job) const {
    if (m_spots.empty()) return Fail(Failure::Kind::BadInput, "The library's scan body has no surface to look for.");
    if (pairs.empty()) return Fail(Failure::Kind::BadInput, "Mark a place on the scan body and the same in the scan.");
    vec3d middle;
    std::vector<Pair> upright;
    for (const Pair& pair : pairs) {
        middle += pair.scan / static_cast<double>(pairs.size());
        // Marked places are in the library's frame, but the spots are upright.
        upright.push_back({m_upright(pair.own), pair.scan});
    }
    const Scan around(scan, middle, Reach);
    return Choose(around, Guess(around, upright), job);
}

Result<ScanBodyFit> ScanBody::FindIn(xPolyData& piece, Job& job) const {
    if (m_spots.empty()) return Fail(Failure::Kind::BadInput, "The library's scan body has no surface to look for.");
    const auto points = piece.Points();
    const auto triangles = piece.Triangles();
    vec3d middle;
    for (const auto& ids : triangles) middle += vec3d(points[ids[0]]) / static_cast<double>(triangles.size());
    const Scan all(piece, middle, Reach, true);
    if (all.IsEmpty()) return Choose(all, {}, job);
    const auto away = [&](const Spot& point) { return distance(point.place, middle); };
    // The middle of a hollow piece can lie far from its surface, and anchors are sought within 2
    // mm only, so the nearest point takes the place of the click.
    return Choose(all, Guess(all, std::ranges::min(all.Points(), {}, away).place, job), job);
}

Result<ScanBodyFit> ScanBody::Refine(xPolyData& scan, const Pose& given) const {
    // The given pose belongs to the body as the library has it. As m_upright is its own inverse,
    // this leads to the upright one, and Judge leads back.
    const Pose start = given * m_upright;
    const Scan around(scan, start({0, 0, 5}), Reach);
    if (around.IsEmpty() || m_spots.empty())
        return Fail(Failure::Kind::NotFound, "The scan has no surface at the chosen place.");
    // No guesses are made here, so the given pose has to be near already: Approach looks no
    // farther than 1.2 mm from the body.
    return Judge(around, Settle(around, Approach(around, start)));
}

Result<std::vector<ScanBodyCandidate>> FindScanBodies(const std::vector<ScanBody>& bodies, xPolyData& scan,
                                                      const vec3d& click, Job& job) {
    constexpr double Apart = 0.01;
    std::vector<ScanBodyCandidate> found;
    Failure why{Failure::Kind::NotFound, "There is no scan body to look for."};
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        job.Report(static_cast<double>(i) / static_cast<double>(bodies.size()));
        const auto fit = bodies[i].Find(scan, click, job);
        // Comes before the fit is looked at, or a cancelled search would be taken for a body that
        // doesn't fit.
        if (job.IsCancelled()) return Cancelled();
        if (fit)
            found.push_back({i, *fit});
        else
            why = fit.error();
    }
    if (found.empty())
        return tl::unexpected(bodies.size() == 1 ? why : Failure{why.kind, "None of the scan bodies fits there."});
    // Less is better. A share of 0.98 at 0.02 mm gives 0.06, and 0.97 at 0.03 mm gives 0.09, which
    // is more than 0.01 behind and is dropped.
    const auto worth = [](const ScanBodyCandidate& one) { return 1 - one.fit.share + 2 * one.fit.distance; };
    std::ranges::stable_sort(found, {}, worth);
    // The best value is taken before anything is erased, and needs the sorted list, whose first
    // entry it is.
    std::erase_if(found, [&, best = worth(found.front())](const auto& one) { return worth(one) - best > Apart; });
    return found;
}
