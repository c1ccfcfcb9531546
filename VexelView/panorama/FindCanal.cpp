#include "VexelView/panorama/FindCanal.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "VexelView/core/TRawData.h"
#include "VexelView/views/ViewPlane.h"

using namespace views;

namespace {

/// The jaw's cross-section around a point, averaged over a short way along the jaw. Millimetres.
class Section {
public:
    Section(const TRawData& volume, const VolumePoint& middle, const CurveFrame& frame)
        : m_volume(volume),
          m_middle(middle),
          m_across(frame.Normal * volume.ConvertScalar_mm_3D({1}).units),
          m_up(frame.Binormal * volume.ConvertScalar_mm_3D({1}).units),
          m_along(frame.Tangent * volume.ConvertScalar_mm_3D({0.6}).units) {}

    VolumePoint At(double across, double up) const { return m_middle + m_across * across + m_up * up; }
    double operator()(double across, double up) const {
        constexpr int air = -1000;
        const VolumePoint p = At(across, up);
        double sum = 0;
        for (const double step : {-1., 0., 1.}) sum += m_volume.GetRawIntensityValue(p + m_along * step).value_or(air);
        return sum / 3;
    }

private:
    const TRawData& m_volume;
    VolumePoint m_middle;
    VolumeVector m_across, m_up, m_along;
};

/// By how much the wall around a place is denser than the place itself.
double WallAround(const Section& section, double across, double up) {
    constexpr int around = 12;
    const auto ring = [&](double radius) {
        std::array<double, around> values;
        for (int i = 0; i < around; ++i) {
            const double angle = 2 * M_PI * i / around;
            values[std::size_t(i)] = section(across + radius * std::cos(angle), up + radius * std::sin(angle));
        }
        std::ranges::sort(values);
        return values;
    };
    constexpr double softest = -300;  // fat; what is softer is air
    const auto inner = ring(0.7);
    const double core = std::max(section(across, up), inner[around * 3 / 4]);
    if (core < softest) return 0;
    double wall = -1000;  // canals differ in width; a gap in the wall is allowed
    for (const double radius : {1.4, 1.7, 2.0, 2.3}) wall = std::max(wall, ring(radius)[around / 4]);
    return wall - core;
}

struct Place {
    double Across, Up, Wall;
};

/// Whether a canal leads on from a place. Sockets and the spaces of the marrow end within a few millimetres.
bool GoesOn(const TRawData& volume, const VolumePoint& middle, const CurveFrame& frame, Place place, double step,
            double least) {
    constexpr double drift = 1.5, raster = 0.5;  // mm
    for (const int steps : {1, 2}) {
        const Section section(volume, middle + frame.Tangent * (steps * step), frame);
        Place next{0, 0, 0};
        for (double across = -drift; across <= drift; across += raster)
            for (double up = -drift; up <= drift; up += raster) {
                const double wall = WallAround(section, place.Across + across, place.Up + up);
                if (wall > next.Wall) next = {place.Across + across, place.Up + up, wall};
            }
        if (next.Wall < least) return false;
        place = next;
    }
    return true;
}

}  // namespace

std::optional<VolumePoint> FindCanal(const TRawData& volume, const VolumePoint& seen, const CurveFrame& frame) {
    constexpr double reach = 12, rise = 7, near = 2.5, raster = 0.25;  // mm
    constexpr double clear = 150, apart = 2.5, rival = 0.8;
    constexpr double coarsest = 1;  // voxels that are larger show no wall of a canal
    const auto& voxel = volume.GetRawSpacing();
    if (*std::ranges::max_element(voxel) > coarsest) return {};
    const Section section(volume, seen, frame);
    std::vector<Place> places;
    for (double across = -reach; across <= reach; across += raster)
        for (double up = -rise; up <= rise; up += raster)
            if (const double wall = WallAround(section, across, up); wall > clear) places.push_back({across, up, wall});
    const auto best = std::ranges::max_element(places, {}, &Place::Wall);
    // A canal that is seen elsewhere wasn't meant, and what lies here is none.
    if (best == places.end() || std::abs(best->Up) > near) return {};
    const bool doubtful = std::ranges::any_of(places, [&](const Place& place) {
        return std::hypot(place.Across - best->Across, place.Up - best->Up) > apart && place.Wall > rival * best->Wall;
    });
    if (doubtful) return {};
    const double step = volume.ConvertScalar_mm_3D({2.5}).units;
    if (!GoesOn(volume, seen, frame, *best, step, clear / 2) && !GoesOn(volume, seen, frame, *best, -step, clear / 2))
        return {};
    // The middle of all that looks as much like it.
    double across = 0, up = 0, weight = 0;
    for (const Place& place : places) {
        if (place.Wall < 0.9 * best->Wall) continue;
        across += place.Across, up += place.Up, ++weight;
    }
    return section.At(across / weight, up / weight);
}
