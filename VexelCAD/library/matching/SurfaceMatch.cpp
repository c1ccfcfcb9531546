/*
 * Finds the rigid move that lays one scan onto another. Without a start, places of similar shape
 * are paired, random couples of pairs propose moves, and votes of the other pairs rank them.
 * Approach then improves a move step by step, first with few probes to choose among candidates,
 * then in Finish with many to decide whether the place is accepted as exact or as rough. The
 * refining functions enter at that second stage with given starts. Matrices are stored row by row
 * and lead from the moving scan to the still one, except where the roles are swapped.
 */
#include "VexelCAD/library/matching/SurfaceMatch.h"

#include <Eigen/Core>
#include <algorithm>
#include <cmath>
#include <random>

#include "VexelCAD/library/curves/registration/FitLandmarks.h"
#include "VexelCAD/library/curves/registration/move.h"
#include "VexelCAD/library/matching/Differences.h"
#include "VexelCAD/library/matching/Features.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::matching {

using registration::MoveNormal;
using registration::MovePoint;

namespace {

constexpr Matrix Nowhere{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
constexpr float Cell = 1;
constexpr float Same = 0.1f;  ///< two scans of one surface differ by less nearly everywhere

/// Of a move that neither scales nor mirrors.
Matrix Back(const Matrix& move) {
    // The inverse of a rigid move is the transposed turn, with the shift turned back and negated.
    // With scale in it the transpose would no longer be the inverse.
    Matrix back = Nowhere;
    for (std::size_t row = 0; row < 3; ++row) {
        back[4 * row + 3] = 0;
        for (std::size_t column = 0; column < 3; ++column) {
            back[4 * row + column] = move[4 * column + row];
            back[4 * row + 3] -= move[4 * column + row] * move[4 * column + 3];
        }
    }
    return back;
}

double AreaOf(const Scan& scan) {
    double area = 0;
    for (const triangle_ids& ids : scan.Triangles)
        area += length(cross(scan.Points[ids[1]] - scan.Points[ids[0]], scan.Points[ids[2]] - scan.Points[ids[0]]));
    // Each cross product is twice the area of its triangle.
    return area / 2;
}

// The product step * before, so `before` acts on a point first.
Matrix Then(const Matrix& step, const Matrix& before) {
    Matrix both{};
    for (std::size_t row = 0; row < 4; ++row)
        for (std::size_t column = 0; column < 4; ++column)
            for (std::size_t k = 0; k < 4; ++k) both[4 * row + column] += step[4 * row + k] * before[4 * k + column];
    return both;
}

/// The scan that stays: finds what belongs to a point.
class Ground {
public:
    explicit Ground(const Scan& scan)
        : m_scan(scan), m_tree(scan.Points, scan.Triangles), m_normals(SumNormals(scan)) {}
    struct Partner {
        vec3f Point, Normal;
    };
    const Scan& Seen() const { return m_scan; }
    /// Nothing beyond the scan's rim or where it faces another way.
    std::optional<Partner> Find(const vec3f& point, const vec3f& normal, float reach) const {
        const rtree::closest_point found = m_tree.closest(point, reach * reach);
        if (!found) return std::nullopt;
        const triangle_ids& ids = m_scan.Triangles[std::size_t(found.id)];
        const vec3f &a = m_scan.Points[ids[0]], &b = m_scan.Points[ids[1]], &c = m_scan.Points[ids[2]];
        const vec3f flat = cross(b - a, c - a);
        const float area = dot(flat, flat);
        // Written as a negation so that NaN is refused along with triangles of no area, before
        // anything is divided by it.
        if (!(area > 0)) return std::nullopt;
        // The shares of corners a and b at the found point, each the area of the triangle opposite
        // to the corner over the whole. At a itself u is 1 and v is 0; c gets what is left.
        const float u = dot(cross(c - b, found.point - b), flat) / area;
        const float v = dot(cross(a - c, found.point - c), flat) / area;
        // Brought to one length first, so that a corner amid large triangles doesn't outweigh the
        // other two.
        const auto unit = [&](auto id) { return normalized(m_normals[id]); };
        const vec3f smooth = normalized(u * unit(ids[0]) + v * unit(ids[1]) + (1 - u - v) * unit(ids[2]));
        const vec3f way = point - found.point;
        // Straight above the surface the way runs along the normal; past the rim it slants. At a
        // distance of 1 it may go 0.53 sideways, while up to 0.06 any slant passes, as the
        // direction of so short a way says little. The normals may differ by about 41 degrees.
        const vec3f aside = way - dot(way, smooth) * smooth;
        if (!(dot(smooth, normal) > 0.75f) || length(aside) > 0.03f + 0.5f * length(way)) return std::nullopt;
        return Partner{found.point, smooth};
    }

private:
    Scan m_scan;
    rtree::triangles m_tree;
    std::vector<vec3f> m_normals;
};

/// Points of the moving scan itself, not means, with their normals.
struct Probes {
    std::vector<vec3f> Points, Normals;

    // Walks through the corners, adding up the area around each, and takes one whenever a full
    // share has come together. There can be fewer than `most`, since a corner is taken at most
    // once and those on sharp creases are left out.
    Probes(const Scan& scan, std::size_t most) {
        std::vector<vec3f> normals(scan.Points.size());
        std::vector<float> around(scan.Points.size());
        for (const triangle_ids& ids : scan.Triangles) {
            const vec3f& a = scan.Points[ids[0]];
            const vec3f normal = cross(scan.Points[ids[1]] - a, scan.Points[ids[2]] - a);
            for (const auto id : ids) normals[id] += normal, around[id] += length(normal);
        }
        // As many for each square millimetre, however fine the triangles are there.
        double total = 0;
        for (const float area : around) total += area;
        const double each = total / double(most);
        double sum = each / 2;
        for (std::size_t i = 0; i < normals.size(); ++i) {
            sum += around[i];
            if (sum < each) continue;
            // A corner that brings several shares still gives one probe, and the surplus is
            // dropped. With a share of 2 and an area of 1 at each corner, the sum goes 1, 2, 0, 1,
            // 2, so every second one is taken. This comes before the crease test, so a refused
            // corner uses up its share too.
            sum = std::fmod(sum, each);
            // The summed normals are as long as the summed areas only where all triangles face one
            // way. Two equal ones at a right angle reach 0.707 and just pass; sharper folds have
            // no normal to rely on.
            if (length(normals[i]) < 0.7f * around[i]) continue;
            Points.push_back(scan.Points[i]);
            Normals.push_back(normalized(normals[i]));
        }
    }
    std::size_t size() const { return Points.size(); }
};

struct Place {
    Matrix Move = Nowhere;
    double Distance = 0;                    ///< mean, of the points that lie on the other surface
    double On = 0, Beside = 0;              ///< parts of the probes: on the surface, and near it without lying on it
    bool Held = false;                      ///< what lies on it can't slide
    std::vector<Difference> Differences{};  ///< there and beside it

    // Surface that runs close by without touching speaks against a place: 0.5 on with 0.4 beside
    // is worth 0.4, less than 0.45 on with nothing beside.
    double Worth() const { return On - Beside / 4; }
};

/// Nothing can slide along what lies there: some of it faces each way, and not round one axis either.
bool CantSlide(const std::vector<vec3f>& points, const std::vector<vec3f>& normals) {
    if (points.size() < 30) return false;
    vec3d middle;
    for (const vec3f& p : points) middle += vec3d(p) / double(points.size());
    std::array<std::array<double, 6>, 6> sums{};
    double size = 0;
    // The mean distance from the middle. Dividing by it makes turns comparable to shifts, whatever
    // the size of the patch.
    for (const vec3f& p : points) size += length(vec3d(p) - middle) / double(points.size());
    for (std::size_t i = 0; i < points.size(); ++i) {
        const vec3d n(normals[i]), turn = cross(vec3d(points[i]) - middle, n) / size;
        // How much the distance at this point changes for a small shift along, or turn about, each
        // axis. The sums thus give the mean square change for any small movement, and a movement
        // that changes next to nothing is a slide.
        const std::array<double, 6> row{n.x, n.y, n.z, turn.x, turn.y, turn.z};
        for (std::size_t r = 0; r < 6; ++r)
            for (std::size_t c = 0; c < 6; ++c) sums[r][c] += row[r] * row[c] / double(points.size());
    }
    // Positive definite, also with a little less on the diagonal.
    constexpr double least = 0.01;
    // Every movement of unit size has to change the distances by more than 0.1 in the root mean
    // square. On a plane facing z the entry for x is 0, falls to -0.01 here and fails at the first
    // pivot.
    for (std::size_t r = 0; r < 6; ++r) sums[r][r] -= least;
    // Gaussian elimination: the matrix is positive definite just when all pivots are positive. The
    // negated test also ends on NaN, as when all points coincide.
    for (std::size_t k = 0; k < 6; ++k) {
        if (!(sums[k][k] > 0)) return false;
        for (std::size_t r = k + 1; r < 6; ++r)
            for (std::size_t c = k + 1; c < 6; ++c) sums[r][c] -= sums[r][k] * sums[k][c] / sums[k][k];
    }
    return true;
}

/// Steps from pairs to pairs, which are sought ever nearer.
std::optional<Place> Approach(const Probes& probes, const Ground& ground, Matrix move, float reach, int steps,
                              Job& job) {
    const std::size_t count = probes.size();
    std::vector<vec3f> points(count), goals(count), normals(count);
    std::vector<float> ways(count), weights(count);
    const auto pair = [&](float limit) {
        alg::parallel_for(
            long(count),
            [&](long index) {
                const auto i = std::size_t(index);
                points[i] = MovePoint(move, probes.Points[i]);
                const auto partner = ground.Find(points[i], MoveNormal(move, probes.Normals[i]), limit);
                // The signed distance along the partner's normal. Without a partner it is twice
                // the limit, which gives a weight of 0 below and keeps the probe out of the final
                // counts.
                ways[i] = partner ? dot(points[i] - partner->Point, partner->Normal) : 2 * limit;
                goals[i] = partner ? partner->Point : points[i];
                normals[i] = partner ? partner->Normal : vec3f(0, 0, 1);
            },
            256);
    };
    for (int step = 0; step < steps; ++step) {
        if (job.IsCancelled()) return std::nullopt;
        // Shrinks by a quarter each step, but not below 0.15: from a reach of 2 it goes 2, 1.5,
        // 1.125 and stays at 0.15 from the eleventh step on.
        const float limit = std::max(0.15f, reach * std::pow(0.75f, float(step)));
        pair(limit);
        std::size_t used = 0;
        for (std::size_t i = 0; i < count; ++i) {
            // Falls smoothly from 1 at no distance to 0 at the limit, with 0.56 halfway, so pairs
            // don't jump in and out of the fit and far ones hardly pull.
            const float ratio = ways[i] / limit, rest = std::max(0.f, 1 - ratio * ratio);
            weights[i] = rest * rest;
            used += weights[i] > 0;
        }
        if (used < 30) return std::nullopt;
        const auto next = registration::fit_planes(points, goals, normals, weights);
        if (!next) return std::nullopt;
        // The fit started from points that had already been moved, so its step comes after the
        // move so far.
        move = Then(*next, move);
    }
    constexpr float near = 1;
    // The last step changed the move, so the pairs are out of date. The fixed limit makes places
    // comparable whatever reach they were sought with.
    pair(near);
    Place place{move};
    std::vector<vec3f> on, facing;
    std::size_t beside = 0;
    for (std::size_t i = 0; i < count; ++i) {
        if (std::abs(ways[i]) <= near) place.Differences.push_back({points[i], normals[i], ways[i]});
        if (std::abs(ways[i]) <= Same) {
            on.push_back(points[i]);
            facing.push_back(normals[i]);
            place.Distance += std::abs(ways[i]);
        } else {
            beside += std::abs(ways[i]) <= near;
        }
    }
    // Keeps the mean at 0 when nothing lies on the surface.
    place.Distance /= double(std::max<std::size_t>(1, on.size()));
    place.On = double(on.size()) / double(count);
    place.Beside = double(beside) / double(count);
    place.Held = CantSlide(on, facing);
    return place;
}

constexpr std::size_t FinalProbes = 20'000;
constexpr float RoughMost = 0.4f;  ///< mm, between most places of surfaces that were made in different ways

/// Surfaces that were recorded or smoothed in different ways lie beside each other nearly everywhere, but not far. A
/// first look at a few probes allows a little more.
bool MayBeRough(const Place& place, float more = 1) {
    const float half = 0.2f * more, most = RoughMost * more;
    if (!place.Held || place.On < 0.12 || place.On + place.Beside < 0.3) return false;
    std::vector<float> ways;
    for (const Difference& d : place.Differences) ways.push_back(std::abs(d.Way));
    const auto part = [&](std::size_t quarters) {
        // With 10 distances, two quarters is index 5 and three quarters index 7. There is at least
        // one distance, since the test of `On` above has passed.
        const auto at = ways.begin() + long(quarters * ways.size() / 4);
        std::nth_element(ways.begin(), at, ways.end());
        return *at;
    };
    return part(2) < half && part(3) < most;
}

/// Jaws of two people can be so alike that most of one comes to lie within a tenth of a millimetre of the other. Then
/// it lies anywhere in that tenth, and much of it beside.
bool IsExact(const Place& place) {
    constexpr double close = 0.03;  // mm
    // With 0.5 on and 0.2 beside, a mean distance of 0.02 is enough to pass, but 0.05 is not, as
    // that asks for more than 0.8 on.
    return place.Held && place.On > 0.12 && place.On > (place.Distance < close ? 1.5 : 4) * place.Beside;
}

/// Points of both scans with the same shape around them.
struct Likeness {
    std::vector<vec3f> From, To, FromNormals, ToNormals;

    Likeness(const Samples& moving, const Samples& still) {
        constexpr float reach = 6;
        const std::vector<Shape> a = Shapes(moving, reach), b = Shapes(still, reach);
        const std::vector<std::size_t> ours = Telling(moving), theirs = Telling(still);
        // Two partners are sought for each point, so the still scan has to offer at least two.
        if (ours.empty() || theirs.size() < 2) return;
        const Table from = Rows(a, ours), to = Rows(b, theirs);
        std::vector<std::array<std::size_t, 2>> best(ours.size());
        constexpr Eigen::Index block = 32;
        alg::parallel_for(
            long(ours.size()) / block + 1,
            [&](long part) {
                const Eigen::Index first = part * block, count = std::min(block, from.rows() - first);
                if (count <= 0) return;
                Table alike = from.middleRows(first, count) * to.transpose();
                for (Eigen::Index i = 0; i < count; ++i) {
                    for (std::size_t& each : best[std::size_t(first + i)]) {
                        Eigen::Index at = 0;
                        alike.row(i).maxCoeff(&at);
                        // Takes the best one out of the running, so that the second pass finds the
                        // runner-up.
                        alike(i, at) = -1;
                        each = theirs[std::size_t(at)];
                    }
                }
            },
            1);
        // Gathered in order after the parallel part, so the pairs have the same order in each run,
        // which the seeded draws in Guesses depend on.
        for (std::size_t i = 0; i < ours.size(); ++i) {
            for (const std::size_t j : best[i]) {
                From.push_back(moving.Points[ours[i]]), FromNormals.push_back(moving.Normals[ours[i]]);
                To.push_back(still.Points[j]), ToNormals.push_back(still.Normals[j]);
            }
        }
    }

private:
    using Table = Eigen::Matrix<float, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor>;

    static std::vector<std::size_t> Telling(const Samples& samples) {
        std::vector<std::size_t> ids;
        for (std::size_t i = 0; i < samples.Points.size(); ++i)
            if (samples.Telling[i]) ids.push_back(i);
        return ids;
    }
    /// Of one length each, so that the most alike have the greatest product.
    static Table Rows(const std::vector<Shape>& shapes, const std::vector<std::size_t>& ids) {
        Table rows(ids.size(), std::tuple_size_v<Shape>);
        // Copies the shapes as they are; that they have one length has to come from Shapes.
        for (std::size_t i = 0; i < ids.size(); ++i)
            rows.row(Eigen::Index(i)) = Eigen::Map<const Eigen::RowVectorXf>(shapes[ids[i]].data(), rows.cols());
        return rows;
    }
};

struct Guess {
    Matrix Move{};
    int Votes = 0;
};

/// The move that two pairs of points with their normals tell.
std::optional<Matrix> MoveOf(const Likeness& like, std::size_t i, std::size_t j) {
    const vec3f from = like.From[j] - like.From[i], to = like.To[j] - like.To[i];
    const float far = length(from);
    // A rigid move keeps lengths. Pairs that are close together would fix the direction badly, and
    // this also refuses a pair drawn with itself.
    if (far < 6 || std::abs(far - length(to)) > 1) return std::nullopt;
    const vec3f way = from / far, goal = normalized(to);
    const vec3f &a = like.FromNormals[i], &b = like.FromNormals[j], &c = like.ToNormals[i], &d = like.ToNormals[j];
    constexpr float off = 0.2f;
    // Angles between the normals and the line, and between the two normals, stay the same under a
    // rigid move too. These cheap tests spare most wrong couples the fit.
    if (std::abs(dot(a, way) - dot(c, goal)) > off || std::abs(dot(b, way) - dot(d, goal)) > off ||
        std::abs(dot(a, b) - dot(c, d)) > off)
        return std::nullopt;
    // Two points leave the turn about their line open, so a point out along each normal is added.
    // It weighs less, as normals are less certain than places.
    const std::array<vec3f, 4> source{like.From[i], like.From[j], like.From[i] + a * far, like.From[j] + b * far};
    const std::array<vec3f, 4> target{like.To[i], like.To[j], like.To[i] + c * far, like.To[j] + d * far};
    constexpr std::array<float, 4> weights{1, 1, 0.2f, 0.2f};
    return registration::fit_landmarks(source, target, weights, registration::freedom::rigid);
}

/// Counts the pairs that agree; a later look asks for more and moves to what they say.
int Vote(const Likeness& like, Matrix& move, float limit, std::size_t step, bool follow) {
    int votes = 0;
    std::vector<vec3f> from, to;
    for (std::size_t i = 0; i < like.From.size(); i += step) {
        if (distance2(MovePoint(move, like.From[i]), like.To[i]) > limit * limit) continue;
        ++votes;
        if (follow) from.push_back(like.From[i]), to.push_back(like.To[i]);
    }
    // Fewer than three points don't fix a rigid move. Then, or when the fit fails, the move stays
    // as it was, and the count returned is that of the move before the fit.
    if (follow && votes >= 3) {
        const std::vector<float> weights(from.size(), 1);
        if (const auto better = registration::fit_landmarks(from, to, weights, registration::freedom::rigid))
            move = *better;
    }
    return votes;
}

constexpr unsigned Rounds = 5;

std::vector<Guess> Guesses(const Likeness& like, unsigned round, Job& job) {
    constexpr long blocks = 8, tries = 30'000;
    // Looks at about 800 pairs in the first count: with 8000 pairs, every tenth.
    const std::size_t quick = std::max<std::size_t>(1, like.From.size() / 800);
    std::vector<std::vector<Guess>> found(blocks);
    // Also keeps the draws below from dividing by zero when there are no pairs.
    if (like.From.size() < 10) return {};
    alg::parallel_for(
        blocks,
        [&](long block) {
            // Each block of each round has its own seed, 0 to 39 in all, so the outcome doesn't
            // depend on the threads, and a later round makes new draws.
            std::mt19937 random(round * blocks + unsigned(block));
            std::vector<Guess>& best = found[std::size_t(block)];
            for (long attempt = 0; attempt < tries && !job.IsCancelled(); ++attempt) {
                const std::size_t i = random() % like.From.size(), j = random() % like.From.size();
                std::optional<Matrix> move = MoveOf(like, i, j);
                if (!move) continue;
                const int votes = Vote(like, *move, 3, quick, false);
                // The list is sorted, so the last of six is the one to beat.
                if (best.size() == 6 && votes <= best.back().Votes) continue;
                best.push_back({*move, votes});
                std::sort(best.begin(), best.end(), [](const Guess& a, const Guess& b) { return a.Votes > b.Votes; });
                if (best.size() > 6) best.pop_back();
            }
            for (Guess& guess : best) {
                for (const float limit : {3.f, 2.f, 1.5f, 1.5f}) Vote(like, guess.Move, limit, 1, true);
                // The last fit moved the guess once more, so its votes are counted anew, now over
                // all pairs. The quick counts before can't be compared with these.
                guess.Votes = Vote(like, guess.Move, 1.5f, 1, false);
            }
        },
        1);
    std::vector<Guess> all;
    for (const auto& some : found) all.insert(all.end(), some.begin(), some.end());
    std::stable_sort(all.begin(), all.end(), [](const Guess& a, const Guess& b) { return a.Votes > b.Votes; });
    // Each place once.
    std::vector<Guess> places;
    // Two moves count as one place when they carry both of these points to nearly the same spots.
    // As the list is sorted by votes, the best of each group is kept.
    const vec3f middle = like.From[like.From.size() / 2], end = like.From.front();
    for (const Guess& guess : all) {
        const bool known = std::any_of(places.begin(), places.end(), [&](const Guess& other) {
            return distance(MovePoint(guess.Move, middle), MovePoint(other.Move, middle)) < 1.5f &&
                   distance(MovePoint(guess.Move, end), MovePoint(other.Move, end)) < 1.5f;
        });
        if (!known) places.push_back(guess);
        if (places.size() == 12) break;
    }
    return places;
}

/// The place, when both are one thing there. Hidden sheets and gaps can blur it from one side, but not from the other.
std::optional<Place> Rough(Place place, const Scan& moving, const Scan& still, Job& job) {
    if (!MayBeRough(place)) return std::nullopt;
    if (AreOfOneThing(place.Differences)) return place;
    // The roles are swapped here: probes of the still scan seek the moving one, so the move goes
    // in inverted and its result is inverted again below.
    auto back = Approach(Probes(still, FinalProbes), Ground(moving), Back(place.Move), 0.5f, 12, job);
    if (!back || !AreOfOneThing(back->Differences)) return std::nullopt;
    place.Move = Back(back->Move);
    place.Differences = std::move(back->Differences);
    return place;
}

std::optional<Match> Finish(const Scan& moving, const Ground& ground, const Matrix& start, float reach, Job& job) {
    const auto place = Approach(Probes(moving, FinalProbes), ground, start, reach, 24, job);
    if (!place) return std::nullopt;
    const double share = place->On + place->Beside;
    if (IsExact(*place)) return Match{place->Move, place->Distance, share};
    const auto rough = Rough(*place, moving, ground.Seen(), job);
    if (!rough) return std::nullopt;
    // `Distance` covers just what lies within a tenth of a millimetre and would flatter a rough
    // place, so the mean is taken anew over the wider range.
    double sum = 0, count = 0;
    for (const Difference& d : rough->Differences)
        if (std::abs(d.Way) < RoughMost) sum += std::abs(d.Way), ++count;
    return Match{rough->Move, sum / count, share};
}

}  // namespace

std::optional<Match> FindMatch(const Scan& moving, const Scan& still, Job& job) {
    const Samples from(moving, Cell), to(still, Cell);
    job.Report(0.1);
    const Likeness like(from, to);
    job.Report(0.3);
    const Ground ground(still);
    const Probes probes(moving, 2000);
    for (unsigned round = 0; round < Rounds && !job.IsCancelled(); ++round) {
        // Chosen anew in each round, among places that can't slide. When Finish refuses it, the
        // next round draws other guesses rather than trying the second best.
        std::optional<Place> best;
        for (const Guess& guess : Guesses(like, round, job)) {
            const auto place = Approach(probes, ground, guess.Move, 2, 16, job);
            if (place && place->Held && (!best || place->Worth() > best->Worth())) best = place;
        }
        // The wider limits allow for the error of 2000 probes; Finish applies the strict ones with
        // more probes.
        if (best && (IsExact(*best) || MayBeRough(*best, 1.25f)))
            if (const auto match = Finish(moving, ground, best->Move, 0.5f, job)) return match;
        job.Report(0.3 + 0.7 * (round + 1) / Rounds);
    }
    return std::nullopt;
}

std::optional<Match> RefineMatch(const Scan& moving, const Scan& still, const Matrix& start, Job& job) {
    const Ground ground(still);
    // What only one of them shows, as gum over a bone, pulls it away from a place that is nearly right.
    for (const float reach : {3.f, 1.f})
        if (const auto match = Finish(moving, ground, start, reach, job)) return match;
    return std::nullopt;
}

// Tries all starts with few probes and a wide reach, and gives only the best one that can't slide
// to the costly Finish.
std::optional<Match> RefineMatch(const Scan& moving, const Scan& still, std::span<const Matrix> starts, Job& job) {
    const Ground ground(still);
    const Probes probes(moving, 2000);
    std::optional<Place> best;
    for (const Matrix& start : starts) {
        const auto place = Approach(probes, ground, start, 4, 20, job);
        if (place && place->Held && (!best || place->Worth() > best->Worth())) best = place;
    }
    return best ? Finish(moving, ground, best->Move, 0.5f, job) : std::nullopt;
}

/// The smaller one moves: much of the larger one belongs nowhere.
std::optional<Match> MatchParts(const Scan& moving, const Scan& still, const std::optional<Matrix>& start, Job& job) {
    // Strictly larger, so the swapped call can't swap again, not even with equal areas. The start
    // is inverted on the way in and the result on the way out.
    if (AreaOf(moving) > AreaOf(still)) {
        auto match = MatchParts(still, moving, start ? std::optional(Back(*start)) : std::nullopt, job);
        if (match) match->Move = Back(match->Move);
        return match;
    }
    // A start that leads nowhere isn't final: the search without one follows.
    if (start)
        if (const auto near = RefineMatch(moving, still, *start, job)) return near;
    return FindMatch(moving, still, job);
}

}  // namespace ml::matching
