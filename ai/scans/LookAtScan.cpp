/*
 * Finds the teeth of a scan that may lie in any direction, by looking at it from many sides and
 * keeping the look that is surest. The spread of its points gives the axes, FindUps narrows down
 * where the crowns may point, and Look runs the network for twelve turns about each of these
 * directions. Level then straightens the best pose by the teeth found, for one more look, and
 * IsToothless can still reject the result. All looks share the same scattered points.
 */
#include "ai/scans/LookAtScan.h"

#include <Eigen/Dense>
#include <algorithm>
#include <numbers>

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/teeth/StandOnGum.h"

namespace ai {
namespace {

constexpr int kPlaces = 16, kSide = HeightMap::kSide / 2;  // of the answer

/// The pixel of the tooth that lies nearest to its middle.
ml::vec3f Middle(const HeightMap& map, const std::vector<int>& pixels) {
    double x = 0, y = 0;
    for (const int i : pixels) x += i % kSide / double(pixels.size()), y += i / kSide / double(pixels.size());
    // The mean itself may fall beside the pixels of a bent shape, where the map may have no
    // height, so one of its own is taken. `pixels` must not be empty. Doubling leads from the
    // answer's pixels to the map's.
    const int nearest =
        *std::ranges::min_element(pixels, {}, [&](int i) { return std::hypot(i % kSide - x, i / kSide - y); });
    return ml::vec3f(map.Place(nearest % kSide * 2, nearest / kSide * 2));
}

Result<ScanSight> Look(std::span<const ml::vec3f> points, const ScanPose& pose, const Model& model, Job& job) {
    const HeightMap map(points, pose);
    const Tensor input = map.Input();
    const auto ran = model.Run({&input, 1}, job);
    if (!ran) return tl::unexpected(ran.error());
    constexpr std::size_t area = std::size_t(kSide) * kSide;
    if (ran->empty() || ran->front().values.size() != (kPlaces + 1) * area)
        return Fail(Failure::Kind::BadFile, "The model's answer has another shape than it should.");
    const std::vector<float>& likely = ran->front().values;
    std::array<std::vector<int>, kPlaces> pixels;
    std::array<double, kPlaces> sums{};
    for (int i = 0; i < int(area); ++i) {
        if (!map.IsThere(i % kSide * 2, i / kSide * 2)) continue;
        // Layer 0 stands for no tooth and layers 1 to 16 for places 0 to 15, hence `best - 1`. On
        // a tie the lower layer stays.
        int best = 0;
        for (int place = 1; place <= kPlaces; ++place)
            if (likely[place * area + i] > likely[best * area + i]) best = place;
        if (best) pixels[best - 1].push_back(i), sums[best - 1] += likely[best * area + i];
    }
    constexpr double largest = 160;  // mm2 seen from above
    // Scan bodies are as high as teeth, but thinner. What is left of prepared ones isn't.
    const auto smallest = [](int place) {
        // Places 0 to 2 and 13 to 15 need 40 mm2, 3 to 5 and 10 to 12 need 22, and the four in the
        // middle 12. A pixel of the answer covers .49 mm2, so 12 mm2 take 25 of them.
        return std::abs(place - 7.5) > 5 ? 40 : std::abs(place - 7.5) > 2 ? 22 : 12;
    };
    const auto clear = [](int place) { return place == 0 || place == kPlaces - 1 ? .95 : .6; };  // gum looks like one
    constexpr double pixel = 4 * HeightMap::kPixel * HeightMap::kPixel;
    ScanSight sight{.pose = pose, .teeth = {}, .map = map, .places = std::vector<std::int8_t>(area, -1)};
    // Going up by place leaves `teeth` sorted, with no place twice. Misfit in TellJaw.cpp needs
    // both: it stops at the first tooth too far on, and divides by the difference of places.
    for (int place = 0; place < kPlaces; ++place) {
        const double count = double(pixels[place].size()), mean = count > 0 ? sums[place] / count : 0;
        if (count * pixel < smallest(place) || count * pixel > largest || mean < clear(place)) continue;
        sight.sure += mean;
        sight.teeth.push_back({place, Middle(map, pixels[place])});
        for (const int i : pixels[place]) sight.places[i] = std::int8_t(place);
    }
    return sight;
}

/// The directions in which a jaw is wide, long and flat.
Eigen::Matrix3d Axes(std::span<const ml::vec3f> points) {
    Eigen::Vector3d mean = Eigen::Vector3d::Zero();
    for (const ml::vec3f& p : points) mean += Eigen::Vector3d(p.x, p.y, p.z) / double(points.size());
    Eigen::Matrix3d spread = Eigen::Matrix3d::Zero();
    for (const ml::vec3f& p : points) {
        const Eigen::Vector3d off = Eigen::Vector3d(p.x, p.y, p.z) - mean;
        spread += off * off.transpose();
    }
    // Eigen sorts by growing eigenvalue, so column 0 is the flat direction and column 2 that of
    // the widest spread. The signs are arbitrary; callers have to choose them.
    return Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d>(spread).eigenvectors();
}

ml::vec3d ToVec(const Eigen::Vector3d& v) {
    return {v.x(), v.y(), v.z()};
}

/// By the plane of the teeth, and by the way from those on one side to the same ones on the other.
ScanPose Level(const ScanSight& sight) {
    std::vector<ml::vec3f> places;
    ml::vec3d across(0, 0, 0);
    for (const auto& [place, middle] : sight.teeth) {
        places.push_back(middle);
        // Each pair, such as places 3 and 12, adds the way from its left tooth to its right one. A
        // tooth without its counterpart is left out, as its bare position would bend the sum.
        const auto other = std::ranges::find(sight.teeth, kPlaces - 1 - place, &ScanSight::Tooth::place);
        if (other != sight.teeth.end()) across += ml::vec3d(middle) * (place < other->place ? -1. : 1.);
    }
    ScanPose pose = sight.pose;
    constexpr std::size_t enough = 7;
    const ml::vec3d plane = ToVec(Axes(places).col(0)), up = ml::dot(plane, pose.up) < 0 ? -plane : plane;
    // Fewer than 7 teeth, or a plane more than about 37 degrees off, leave `up` as it was. It has
    // to be settled before `front`, which is built on it.
    if (places.size() >= enough && ml::dot(up, pose.up) > .8) pose.up = up;
    if (ml::length(across) > 0) pose.front = ml::cross(pose.up, across);
    return pose;
}

/// Where the crowns may point. An open scan is seen from its outside only, which its surface tells.
std::vector<ml::vec3d> FindUps(const Scan& scan, const ml::vec3d& flat) {
    ml::vec3d sum(0, 0, 0);
    double area = 0;
    for (const auto& [a, b, c] : scan.triangles) {
        const ml::vec3d corner(scan.points[a]);
        const ml::vec3d part = ml::cross(ml::vec3d(scan.points[b]) - corner, ml::vec3d(scan.points[c]) - corner);
        sum = sum + part;
        area += ml::length(part);
    }
    constexpr double open = .2, same = .97;
    // The parts of a closed surface cancel out, so a short sum tells no side and both are tried.
    // This relies on triangles that wind the same way.
    if (ml::length(sum) < open * area) return {flat, -flat};
    const ml::vec3d out = ml::normalized(sum), up = ml::dot(flat, out) < 0 ? -flat : flat;
    // Directions less than about 14 degrees apart count as one, which saves twelve looks.
    if (ml::dot(up, out) > same) return {up};
    return {up, out};
}

/// The network takes the ridge of a toothless jaw for some teeth.
bool IsToothless(const Scan& scan, const ScanSight& sight) {
    const ml::rtree::triangles tree(scan.points, scan.triangles);
    const auto gum = std::ranges::count_if(sight.teeth, [&](const ScanSight::Tooth& tooth) {
        return teeth::IsGum(scan.points, scan.triangles, tree, ml::vec3d(tooth.middle));
    });
    // Of 14 teeth, 8 on gum make the jaw toothless, 7 don't.
    return 2 * std::size_t(gum) > sight.teeth.size();
}

}  // namespace

Result<ScanSight> LookAtScan(const Scan& scan, const Models& models, Job& job) {
    const auto model = models.Get(Network::Scan);
    if (!model) return tl::unexpected(model.error());
    const std::vector<ml::vec3f> points = Scatter(scan);
    const auto none = [] { return Fail(Failure::Kind::NoResult, "No teeth were found on the scan."); };
    if (points.size() < 1000) return none();
    const Eigen::Matrix3d axes = Axes(points);
    const ml::vec3d flat = ToVec(axes.col(0)), wide = ToVec(axes.col(1)), wider = ToVec(axes.col(2));
    constexpr int turns = 12;
    std::optional<ScanSight> best;
    const std::vector<ml::vec3d> ups = FindUps(scan, flat);
    for (std::size_t i = 0; i < ups.size() * turns; ++i) {
        const double angle = double(i % turns) * 2 * std::numbers::pi / turns;
        const ScanPose way{ups[i / turns], wide * std::cos(angle) + wider * std::sin(angle)};
        auto sight = Look(points, way, **model, job);
        if (!sight) return tl::unexpected(sight.error());
        if (!best || sight->sure > best->sure) best = std::move(*sight);
        // The 1 in the divisor leaves room for the look from `level`: after 12 of 12 turns this
        // reports 12/13.
        job.Report(double(i + 1) / double(ups.size() * turns + 1));
    }
    if (best->teeth.size() < 3) return none();
    // Straight from above, and from between the front teeth, it is surer.
    const ScanPose level = Level(*best);
    auto sight = Look(points, level, **model, job);
    if (!sight) return tl::unexpected(sight.error());
    if (sight->sure > best->sure) best = std::move(*sight);
    if (IsToothless(scan, *best)) return none();
    // Set even if an earlier look stays the best. `map` keeps the axes it was made with, so its
    // pixels have to be led back by its own Place and Frame, not by this pose.
    best->pose = level;
    return std::move(*best);
}

}  // namespace ai
