#include "ai/scans/FindWork.h"

#include <Eigen/Dense>
#include <algorithm>
#include <array>
#include <optional>

#include "ai/scans/FindScanTeeth.h"
#include "ai/scans/TellJaw.h"

namespace ai {
namespace {

constexpr int kSide = HeightMap::kSide / 2;
constexpr double kPixel = 2 * HeightMap::kPixel;

/// Seen from above, from the middle to the back, in mm2.
constexpr std::array upperAreas{48., 33., 50., 58., 57., 97., 82., 75.},
    lowerAreas{23., 28., 42., 48., 53., 105., 103., 100.};

/// One tooth as it is seen from above.
struct Form {
    int place;
    Eigen::Vector3d at;  ///< its middle in the picture, and how high its cusps reach
    double size = 0;     ///< of its area, beside the usual one
    double pit = 0;      ///< how far its middle lies below its cusps
};

double Quantile(std::vector<double>& values, double part) {
    if (values.empty()) return 0;
    const auto nth = values.begin() + std::ptrdiff_t(part * double(values.size() - 1));
    std::ranges::nth_element(values, nth);
    return *nth;
}

Form FormOf(const ScanSight& sight, int place, Jaw jaw) {
    std::vector<Eigen::Vector3d> pixels;
    std::vector<double> heights, inside;
    Eigen::Vector3d sum = Eigen::Vector3d::Zero();
    for (int i = 0; i < kSide * kSide; ++i)
        if (sight.places[i] == place) {
            const double height = sight.map.Height(i % kSide * 2, i / kSide * 2);
            sum += pixels.emplace_back(i % kSide * kPixel, i / kSide * kPixel, height);
            heights.push_back(height);
        }
    const auto count = double(pixels.size());
    Eigen::Vector3d middle = sum / count;
    const double area = count * kPixel * kPixel, within = std::sqrt(area / M_PI) / 2;
    for (const Eigen::Vector3d& p : pixels)
        if ((p - middle).head<2>().norm() < within) inside.push_back(p.z());
    middle.z() = Quantile(heights, .95);
    const auto& usual = jaw == Jaw::Upper ? upperAreas : lowerAreas;
    return {place, middle, area / usual[place < 8 ? 7 - place : place - 8], middle.z() - Quantile(inside, .2)};
}

/// Heights over the plane of the cusps, on which prepared teeth have no say where there are others.
class BitingPlane {
public:
    explicit BitingPlane(const std::vector<Form>& forms) {
        std::vector<Eigen::Vector3d> tops;
        for (const double smallest : {.85, 0.}) {
            tops.clear();
            for (const Form& form : forms)
                if (form.size > smallest) tops.push_back(form.at);
            if (tops.size() > 4) break;
        }
        Eigen::MatrixXd places(tops.size(), 3);
        Eigen::VectorXd heights(tops.size());
        for (std::size_t i = 0; i < tops.size(); ++i)
            places.row(Eigen::Index(i)) << tops[i].x(), tops[i].y(), 1, heights[Eigen::Index(i)] = tops[i].z();
        m_plane = places.colPivHouseholderQr().solve(heights);
    }
    double Above(const Eigen::Vector3d& p) const { return p.z() - m_plane.dot(Eigen::Vector3d(p.x(), p.y(), 1)); }

private:
    Eigen::Vector3d m_plane;
};

/// Tops of scan bodies: as high as cusps, but no teeth.
std::vector<Eigen::Vector3d> FindTowers(const ScanSight& sight, const BitingPlane& plane) {
    constexpr double lowest = -3.5, smallest = 4, largest = 45;  // mm over the plane; mm2
    std::vector<char> isHigh(std::size_t(kSide) * kSide);
    const auto at = [&](int i) {
        return Eigen::Vector3d(i % kSide * kPixel, i / kSide * kPixel, sight.map.Height(i % kSide * 2, i / kSide * 2));
    };
    for (int y = 1; y + 1 < kSide; ++y)
        for (int x = 1; x + 1 < kSide; ++x) {
            const int i = y * kSide + x;
            isHigh[i] = sight.map.IsThere(x * 2, y * 2) && plane.Above(at(i)) > lowest;
            for (const int next : {i, i - 1, i + 1, i - kSide, i + kSide}) isHigh[i] &= sight.places[next] < 0;
        }
    std::vector<Eigen::Vector3d> towers;
    for (int first = 0; first < kSide * kSide; ++first) {
        if (!isHigh[first]) continue;
        std::vector<int> pixels{first};
        isHigh[first] = false;
        Eigen::Vector3d sum = Eigen::Vector3d::Zero();
        for (std::size_t n = 0; n < pixels.size(); ++n) {
            sum += at(pixels[n]);
            for (const int step : {-1, 1, -kSide, kSide})
                if (std::exchange(isHigh[pixels[n] + step], false)) pixels.push_back(pixels[n] + step);
        }
        const double count = double(pixels.size()), area = count * kPixel * kPixel;
        if (area > smallest && area < largest) towers.emplace_back(sum / count);
    }
    return towers;
}

/// Where the middle of a lost tooth was, by its neighbours.
std::optional<Eigen::Vector2d> WhereWas(int place, const std::vector<Form>& forms, Jaw jaw) {
    const auto after = std::ranges::find_if(forms, [=](const Form& form) { return form.place > place; });
    auto from = after, to = after;
    if (after == forms.begin())
        ++to;
    else if (after == forms.end())
        from -= 2, --to;
    else
        --from;
    if (from < forms.begin() || to >= forms.end()) return {};
    const double all = WayBetween(from->place, to->place, jaw), part = WayBetween(from->place, place, jaw);
    return from->at.head<2>() + (to->at - from->at).head<2>() * (part / all);
}

}  // namespace

std::vector<ScanTooth> PlacesOf(const std::vector<int>& teeth, const ScanSight& sight, Jaw jaw) {
    std::vector<Form> forms;
    for (const ScanSight::Tooth& tooth : sight.teeth) forms.push_back(FormOf(sight, tooth.place, jaw));
    std::vector<ScanTooth> places;
    for (int place = 0; place < 16; ++place) {
        const int number = NumberOf(place, jaw);
        if (!std::ranges::count(teeth, number)) continue;
        const auto found = std::ranges::find(sight.teeth, place, &ScanSight::Tooth::place);
        if (found != sight.teeth.end()) {
            places.push_back({number, found->middle});
        } else if (const auto was = WhereWas(place, forms, jaw)) {
            const int column = int(was->x() / HeightMap::kPixel), row = int(was->y() / HeightMap::kPixel);
            if (column >= 0 && row >= 0 && column < HeightMap::kSide && row < HeightMap::kSide &&
                sight.map.IsThere(column, row))
                places.push_back({number, ml::vec3f(sight.map.Place(column, row))});
        }
    }
    return places;
}

ScanWork FindWork(const ScanSight& sight, Jaw jaw) {
    std::vector<Form> forms;
    std::vector<double> sizes;
    for (const ScanSight::Tooth& tooth : sight.teeth) {
        forms.push_back(FormOf(sight, tooth.place, jaw));
        sizes.push_back(forms.back().size);
    }
    const double usual = std::clamp(Quantile(sizes, .6), .8, 1.2);
    for (Form& form : forms) form.size /= usual;
    const BitingPlane plane(forms);
    ScanWork work;
    for (const Form& form : forms) {
        const int number = NumberOf(form.place, jaw);
        constexpr double deep = 3.5;  // mm; no fissure is
        if (number % 10 > 3 && form.pit > deep)
            work.hollow.push_back(number);
        else if ((1 - form.size) / .15 - plane.Above(form.at) > 2.2)
            work.prepared.push_back(number);
    }
    const std::vector<Eigen::Vector3d> towers = FindTowers(sight, plane);
    for (int place = 1; place < 15; ++place) {  // nobody misses wisdom teeth
        if (std::ranges::count(forms, place, &Form::place)) continue;
        constexpr double near = 5;  // mm
        const auto was = WhereWas(place, forms, jaw);
        const bool hasTower = was && std::ranges::any_of(towers, [&](const auto& tower) {
                                  return (tower.template head<2>() - *was).norm() < near;
                              });
        (hasTower ? work.implants : work.missing).push_back(NumberOf(place, jaw));
    }
    return work;
}

}  // namespace ai
