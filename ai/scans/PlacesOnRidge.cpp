#include "ai/scans/PlacesOnRidge.h"

#include <algorithm>

#include "ai/scans/TellJaw.h"

namespace ai {
namespace {

/// That far along it.
ml::vec3d PointAt(const std::vector<ml::vec3d>& line, double way) {
    for (std::size_t i = 1; i < line.size(); ++i) {
        const double step = ml::length(line[i] - line[i - 1]);
        if (way <= step && step > 0) return line[i - 1] + (line[i] - line[i - 1]) * (way / step);
        way -= step;
    }
    return line.back();
}

/// From between the middle incisors; below 0 towards the first place.
double FromFront(int place, Jaw jaw) {
    return (WayBetween(7, place, jaw) + WayBetween(8, place, jaw)) / 2;
}

/// Without its bumps, which would make it longer.
std::vector<ml::vec3d> Even(std::vector<ml::vec3d> line) {
    for (int round = 0; round < 12; ++round) {
        const std::vector<ml::vec3d> last = line;
        for (std::size_t i = 1; i + 1 < line.size(); ++i) line[i] = (last[i - 1] + last[i] * 2. + last[i + 1]) * .25;
    }
    return line;
}

}  // namespace

std::vector<ScanTooth> PlacesOnRidge(const std::vector<int>& teeth, std::vector<ml::vec3d> ridge, const ml::vec3d& up,
                                     Jaw jaw) {
    if (ridge.size() < 2) return {};
    ridge = Even(std::move(ridge));
    double half = 0;
    for (std::size_t i = 1; i < ridge.size(); ++i) half += ml::length(ridge[i] - ridge[i - 1]) / 2;
    const ml::vec3d lips = PointAt(ridge, half) - (ridge.front() + ridge.back()) * .5;
    // Places begin at the left, seen with the lips up.
    if (ml::dot(ridge.front() - ridge.back(), ml::cross(lips, up)) > 0) std::ranges::reverse(ridge);
    const double size = std::min(1., half / FromFront(15, jaw));  // lost teeth leave a shorter ridge
    std::vector<ScanTooth> found;
    for (int place = 0; place < 16; ++place)
        if (const int tooth = NumberOf(place, jaw); std::ranges::count(teeth, tooth))
            found.push_back({tooth, ml::vec3f(PointAt(ridge, half + size * FromFront(place, jaw)))});
    return found;
}

}  // namespace ai
