#include "ai/scans/FindScanTeeth.h"

#include <Eigen/Dense>
#include <algorithm>
#include <numbers>

#include "ai/scans/HeightMap.h"

namespace ai {
namespace {

constexpr int kPlaces = 16, kSide = HeightMap::kSide / 2;  // of the answer

/// What the network sees in one pose.
struct Sight {
    double sure = 0;               ///< grows with the teeth and how clear they are
    std::vector<ScanTooth> teeth;  ///< from the picture's left to its right
};

int NumberOf(int place, Jaw jaw) {
    const int tooth = place < 8 ? 8 - place : place - 7;
    return (jaw == Jaw::Upper ? (place < 8 ? 10 : 20) : (place < 8 ? 30 : 40)) + tooth;
}

/// The pixel of the tooth that lies nearest to its middle.
ml::vec3f Middle(const HeightMap& map, const std::vector<int>& pixels) {
    double x = 0, y = 0;
    for (const int i : pixels) x += i % kSide / double(pixels.size()), y += i / kSide / double(pixels.size());
    const int nearest =
        *std::ranges::min_element(pixels, {}, [&](int i) { return std::hypot(i % kSide - x, i / kSide - y); });
    return ml::vec3f(map.Place(nearest % kSide * 2, nearest / kSide * 2));
}

Result<Sight> Look(std::span<const ml::vec3f> points, const ScanPose& pose, Jaw jaw, const Model& model, Job& job) {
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
        int best = 0;
        for (int place = 1; place <= kPlaces; ++place)
            if (likely[place * area + i] > likely[best * area + i]) best = place;
        if (best) pixels[best - 1].push_back(i), sums[best - 1] += likely[best * area + i];
    }
    constexpr double smallest = 12, largest = 160;                                               // mm2 seen from above
    const auto clear = [](int place) { return place == 0 || place == kPlaces - 1 ? .95 : .6; };  // gum looks like one
    constexpr double pixel = 4 * HeightMap::kPixel * HeightMap::kPixel;
    Sight sight;
    for (int place = 0; place < kPlaces; ++place) {
        const double count = double(pixels[place].size()), mean = count > 0 ? sums[place] / count : 0;
        if (count * pixel < smallest || count * pixel > largest || mean < clear(place)) continue;
        sight.sure += mean;
        sight.teeth.push_back({NumberOf(place, jaw), Middle(map, pixels[place])});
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
    return Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d>(spread).eigenvectors();
}

ml::vec3d ToVec(const Eigen::Vector3d& v) {
    return {v.x(), v.y(), v.z()};
}

}  // namespace

Result<std::vector<ScanTooth>> FindScanTeeth(const Scan& scan, Jaw jaw, const Models& models, Job& job) {
    const auto model = models.Get(Network::Scan);
    if (!model) return tl::unexpected(model.error());
    const std::vector<ml::vec3f> points = Scatter(scan);
    const auto none = [] { return Fail(Failure::Kind::NoResult, "No teeth were found on the scan."); };
    if (points.size() < 1000) return none();
    const Eigen::Matrix3d axes = Axes(points);
    const ml::vec3d flat = ToVec(axes.col(0)), wide = ToVec(axes.col(1)), wider = ToVec(axes.col(2));
    constexpr int turns = 12;
    Sight best;
    ScanPose pose;
    for (int i = 0; i < 2 * turns; ++i) {
        const double angle = i % turns * 2 * std::numbers::pi / turns;
        const ScanPose way{i < turns ? flat : -flat, wide * std::cos(angle) + wider * std::sin(angle)};
        auto sight = Look(points, way, jaw, **model, job);
        if (!sight) return tl::unexpected(sight.error());
        if (sight->sure > best.sure) best = std::move(*sight), pose = way;
        job.Report(double(i + 1) / (2 * turns + 1));
    }
    if (best.teeth.size() < 3) return none();
    // Straight from above, and from between the front teeth, it is surer.
    std::vector<ml::vec3f> places;
    for (const ScanTooth& tooth : best.teeth) places.push_back(tooth.place);
    const ml::vec3d plane = ToVec(Axes(places).col(0));
    const ml::vec3d across = ml::vec3d(places.back() - places.front());
    const ml::vec3d up = ml::dot(plane, pose.up) < 0 ? -plane : plane;
    if (places.size() > 6 && ml::dot(up, pose.up) > .8) {
        auto sight = Look(points, {up, ml::cross(up, across)}, jaw, **model, job);
        if (!sight) return tl::unexpected(sight.error());
        if (sight->sure > best.sure) best = std::move(*sight);
    }
    return std::move(best.teeth);
}

}  // namespace ai
