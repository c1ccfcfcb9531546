/*
 * Finds where the tooth row of a scan lies on a photograph, as a place, a turn and a size. Row
 * turns the scan into probes, points on and beside each tooth in mm from the middle of the row.
 * Search tries poses all over a small picture, Improve refines the best of them on a larger one,
 * and both rank them by Judge. FindArchOnPhoto carries poses from one picture to the other and
 * finally to pixels of the photograph.
 */
#include "ai/photos/ArchOnPhoto.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <ranges>

namespace ai {
namespace {

struct Flat {
    double x = 0, y = 0;  ///< in mm to the right and down, seen from above with the lips up
};
Flat operator-(const Flat& a, const Flat& b) {
    return {a.x - b.x, a.y - b.y};
}

/// Places on a tooth, and beside it towards the lips and towards the tongue.
struct Probe {
    std::vector<Flat> on, before, behind;
};

class Row {
public:
    explicit Row(const ScanSight& sight) : m_sight(sight) {
        std::array<int, 16> counts{};
        for (int i = 0; i < kSide * kSide; ++i)
            if (const int place = sight.places[std::size_t(i)]; place >= 0) {
                Flat& sum = m_middles[std::size_t(place)];
                sum.x += At(i).x, sum.y += At(i).y, ++counts[std::size_t(place)];
            }
        for (std::size_t place = 0; place < counts.size(); ++place)
            if (counts[place] > 0) {
                m_middles[place].x /= counts[place], m_middles[place].y /= counts[place];
                m_places.push_back(place);
                // Each tooth counts the same here, however large it is.
                middle.x += m_middles[place].x, middle.y += m_middles[place].y;
            }
        middle.x /= double(m_places.size()), middle.y /= double(m_places.size());
        // Last, because MakeProbe needs the middles of all teeth and of the row.
        for (std::size_t i = 0; i < m_places.size(); ++i) probes.push_back(MakeProbe(i));
    }

    /// On the scan, at the height of the teeth.
    ml::frame Frame() const {
        ml::frame frame = m_sight.map.Frame();
        double height = 0;
        // Measured before the origin moves, as In depends on it.
        for (const auto& tooth : m_sight.teeth) height += frame.In(tooth.middle).z / double(m_sight.teeth.size());
        // y runs down in Flat but up in the frame, hence the minus.
        frame.origin = ml::vec3d(frame.Out({middle.x, -middle.y, height}));
        return frame;
    }

    Flat middle;
    std::vector<Probe> probes;

private:
    static constexpr int kSide = HeightMap::kSide / 2;
    // One cell of `places` spans two pixels of the height map each way.
    static constexpr double kStep = 2 * HeightMap::kPixel;
    static Flat At(int i) { return {(i % kSide + .5) * kStep, (i / kSide + .5) * kStep}; }

    bool IsOn(const Flat& p, std::size_t place) const {
        const int column = int(p.x / kStep), row = int(p.y / kStep);
        return column >= 0 && row >= 0 && column < kSide && row < kSide &&
               m_sight.places[std::size_t(row * kSide + column)] == std::int8_t(place);
    }

    /// Along lines across the row.
    Probe MakeProbe(std::size_t i) const {
        const std::size_t place = m_places[i];
        const Flat own = m_middles[place];
        // From the tooth before to the one after; at the ends of the row the tooth itself stands
        // in for the missing one.
        const Flat along =
            m_middles[m_places[std::min(i + 1, m_places.size() - 1)]] - m_middles[m_places[i ? i - 1 : 0]];
        const double length = std::max(1e-6, std::hypot(along.x, along.y));
        // With y running down, a way of (1, 0) gives an out of (0, -1), which is up.
        const Flat way{along.x / length, along.y / length}, out{way.y, -way.x};  // from the left to the right: lips up
        Probe probe;
        for (const double beside : {-1.5, 0., 1.5}) {
            const auto at = [&](double far) {
                return Flat{own.x + way.x * beside + out.x * far, own.y + way.y * beside + out.y * far};
            };
            double edges[2];
            for (const int side : {0, 1}) {
                // Walks from the middle of the tooth in steps of .25 mm until it leaves the tooth,
                // or 9 mm at most: edges[1] towards the lips, edges[0] towards the tongue.
                double& far = edges[side] = 0;
                while (far < 9 && IsOn(at(side ? far : -far), place)) far += .25;
            }
            const auto middleWay = [&](double far) { return at(far) - middle; };
            // Stays clear of the edges: with both at 4 mm, the points are at -3.4, -2.2, -1, .2,
            // 1.4 and 2.6.
            for (double far = .6 - edges[0]; far < edges[1] - .5; far += 1.2) probe.on.push_back(middleWay(far));
            for (const double far : {1., 2., 3.2}) {
                // The farthest point comes last, and FindArchOnPhoto relies on that when it takes
                // back() for the outline.
                probe.before.push_back(middleWay(edges[1] + far));
                probe.behind.push_back(middleWay(-edges[0] - far));
            }
        }
        return probe;
    }

    const ScanSight& m_sight;
    std::array<Flat, 16> m_middles{};
    std::vector<std::size_t> m_places;
};

constexpr float kDark = 25;  ///< differences of less than this are noise

struct Shade {
    float blue = 0;  ///< which tells teeth from gum and lips best
    float red = 0;   ///< how much redder than blue
};

struct Small {
    int width, height;
    double shrunk;  ///< pixels of the photograph in one
    std::vector<Shade> values;

    Small(const Photo& photo, int longest) {
        // At least 1, so a small photograph isn't enlarged. One of 4000 x 3000 with a longest side
        // of 160 gives 25 and a picture of 160 x 120.
        shrunk = std::max(1., double(std::max(photo.width, photo.height)) / longest);
        width = std::max(1, int(photo.width / shrunk)), height = std::max(1, int(photo.height / shrunk));
        values.resize(std::size_t(width) * std::size_t(height));
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                float red = 0, blue = 0, count = 0;
                // Limits are rounded the same way for neighbours, so blocks neither overlap nor
                // leave gaps: at 2.5 the first takes columns 0 and 1, the second 2 to 4.
                for (int row = int(y * shrunk); row < std::min(photo.height, int((y + 1) * shrunk)); ++row)
                    for (int column = int(x * shrunk); column < std::min(photo.width, int((x + 1) * shrunk));
                         ++column) {
                        const auto at = (std::size_t(row) * std::size_t(photo.width) + std::size_t(column)) * 3;
                        red += photo.rgb[at], blue += photo.rgb[at + 2], ++count;
                    }
                red /= std::max(1.f, count), blue /= std::max(1.f, count);
                // kDark damps the ratio in shadows: red 10 and blue 5 give .125 instead of .33,
                // while 200 and 100 still give .31.
                values[std::size_t(y) * std::size_t(width) + std::size_t(x)] = {blue,
                                                                                (red - blue) / (red + blue + kDark)};
            }
    }
    const Shade& At(double x, double y) const {
        // Points beyond the picture read its nearest edge pixel, so a pose may stick out.
        const int column = std::clamp(int(x), 0, width - 1), row = std::clamp(int(y), 0, height - 1);
        return values[std::size_t(row) * std::size_t(width) + std::size_t(column)];
    }
};

struct Pose {
    // `size` is in pixels for each mm, and `turn` in radians, clockwise on the picture.
    double x = 0, y = 0, turn = 0, size = 1;  ///< in pixels of the small picture
    double score = -1;
};

/// How clearly teeth are brighter than both sides of them, from 0 to 1, on average. `clear`: the part of those that
/// are.
double Judge(const Small& photo, const std::vector<Probe>& probes, const Pose& pose, double* clear = nullptr) {
    constexpr float most = .22f, redder = .08f, enough = .25f;
    const double cosine = std::cos(pose.turn) * pose.size, sine = std::sin(pose.turn) * pose.size;
    const auto mean = [&](const std::vector<Flat>& places) {
        Shade sum;
        for (const Flat& p : places) {
            // Turns and scales the point around the middle of the row, then moves it to the pose.
            const Shade& one = photo.At(pose.x + p.x * cosine - p.y * sine, pose.y + p.x * sine + p.y * cosine);
            sum.blue += one.blue, sum.red += one.red;
        }
        return Shade{sum.blue / float(places.size()), sum.red / float(places.size())};
    };
    double sum = 0, count = 0;
    for (const Probe& probe : probes) {
        const Shade on = mean(probe.on);
        const auto over = [&](const Shade& other) {
            // The weaker of the two signs counts. Blue of 180 against 100 gives .26 / .22 = 1.19,
            // but if the neighbour is redder by only .06, the result is .75.
            return std::min((on.blue - other.blue) / (on.blue + other.blue + kDark) / most,
                            (other.red - on.red) / redder);
        };
        // The worse side decides, so a bright stripe with one clear edge isn't a tooth. A tooth
        // darker than a side counts down to -1, which can pull the average below 0.
        const float least = std::clamp(std::min(over(mean(probe.before)), over(mean(probe.behind))), -1.f, 1.f);
        sum += least;
        count += least > enough;
    }
    if (clear) *clear = count / double(probes.size());
    return sum / double(probes.size());
}

/// Over all of the photograph.
std::vector<Pose> Search(const Small& photo, const std::vector<Probe>& probes, double away, Job& job) {
    constexpr int turns = 24, kept = 24;
    constexpr double smallest = .13, grows = 1.1;
    std::vector<Pose> best;
    const double longest = std::max(photo.width, photo.height);
    for (int turn = 0; turn < turns && !job.IsCancelled(); ++turn) {
        // `reach` is the distance in pixels from the middle to the farthest tooth point. It takes
        // 17 sizes, each tried at 24 turns of 15 degrees.
        for (double reach = smallest * longest; reach < .6 * longest; reach *= grows) {
            // Larger rows are moved in larger steps: 2 pixels for a reach of 20, 5 for one of 60.
            // The rim lets a fifth of the reach hang over the edge.
            const double step = std::max(2., reach / 12), rim = reach * .8;
            for (double y = rim; y <= photo.height - rim; y += step)
                for (double x = rim; x <= photo.width - rim; x += step) {
                    Pose pose{x, y, turn * 2 * std::numbers::pi / turns, reach / away};
                    pose.score = Judge(photo, probes, pose);
                    // `best` is sorted from the highest score down, so its last entry is the one
                    // to beat once 24 are kept.
                    if (best.size() == kept && pose.score <= best.back().score) continue;
                    if (best.size() == kept) best.pop_back();
                    best.insert(std::ranges::upper_bound(best, pose.score, std::greater(), &Pose::score), pose);
                }
        }
        job.Report(double(turn + 1) / turns);
    }
    return best;
}

Pose Improve(const Small& photo, const std::vector<Probe>& probes, double away, Pose pose) {
    // The score it came with was judged on another picture and can't be compared with those below.
    pose.score = Judge(photo, probes, pose);
    // Climbs with each step until none of the eight moves helps, then halves it: .12, .06 and so
    // on down to .00375.
    for (double step = .12; step > .002; step /= 2)
        for (bool better = true; better;) {
            better = false;
            for (int i = 0; i < 8; ++i) {
                Pose next = pose;
                const double by = i % 2 ? step : -step;
                if (i < 2)
                    next.x += by * away * pose.size;
                else if (i < 4)
                    next.y += by * away * pose.size;
                else if (i < 6)
                    next.turn += by;
                else
                    next.size *= 1 + by;
                next.score = Judge(photo, probes, next);
                // Scores can't exceed 1, so asking for a real gain makes the loop end.
                if (next.score > pose.score + 1e-6) pose = next, better = true;
            }
        }
    return pose;
}

}  // namespace

Result<ArchOnPhoto> FindArchOnPhoto(const Photo& photo, const ScanSight& sight, Job& job) {
    const Row row(sight);
    double away = 0;
    for (const Probe& probe : row.probes)
        for (const Flat& p : probe.on) away = std::max(away, std::hypot(p.x, p.y));
    const Small rough(photo, 160), fine(photo, 480);
    const double finer = rough.shrunk / fine.shrunk;
    Pose best;
    for (Pose pose : Search(rough, row.probes, away, job)) {
        // Same place on the finer picture: shrunk by 25 and 8.33, all lengths grow by 3, while the
        // turn stays.
        pose.x *= finer, pose.y *= finer, pose.size *= finer;
        // All candidates are refined, since the best on the rough picture needn't be the best on
        // the fine one.
        if (pose = Improve(fine, row.probes, away, pose); pose.score > best.score) best = pose;
    }
    // A cancelled search returns only what it had found, which must not be judged as a result.
    if (job.IsCancelled()) return Cancelled();
    constexpr double enough = .5, most = .8;
    double clear = 0;
    // A high average alone could hide teeth that don't fit: of 14 probes, at least 12 must be
    // clear.
    if (Judge(fine, row.probes, best, &clear) < enough || clear < most)
        return Fail(Failure::Kind::NoResult, "The photograph shows no teeth from above.");
    // The size becomes pixels of the photograph for each mm.
    ArchOnPhoto arch{row.Frame(), {}, best.turn, best.size * fine.shrunk, {}};
    const auto at = [&](const Flat& p) {
        const double x = p.x * std::cos(best.turn) - p.y * std::sin(best.turn),
                     y = p.x * std::sin(best.turn) + p.y * std::cos(best.turn);
        return PhotoPoint{(best.x + x * best.size) * fine.shrunk, (best.y + y * best.size) * fine.shrunk};
    };
    arch.at = at({});
    for (const Probe& probe : row.probes) arch.around.push_back(at(probe.before.back()));
    // Back along the tongue side in reverse, so the points go once around the row.
    for (const Probe& probe : row.probes | std::views::reverse) arch.around.push_back(at(probe.behind.back()));
    return arch;
}

}  // namespace ai
