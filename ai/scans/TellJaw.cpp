#include "ai/scans/TellJaw.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace ai {
namespace {

/// Of crowns along the arch, from the middle to the back, in mm.
constexpr std::array upperWidths{8.6, 6.6, 7.6, 7.1, 6.8, 10.2, 10., 9.},
    lowerWidths{5.3, 5.9, 6.9, 7.1, 7.2, 11.2, 10.6, 10.8};

double Width(int place, const std::array<double, 8>& widths) {
    return widths[place < 8 ? 7 - place : place - 8];
}

double WayBetween(int from, int to, const std::array<double, 8>& widths) {
    if (to < from) return -WayBetween(to, from, widths);
    double way = (Width(to, widths) - Width(from, widths)) / 2;
    for (int place = from; place < to; ++place) way += Width(place, widths);
    return way;
}

/// How badly the teeth fit a jaw with such ones, whatever its size.
double Misfit(const ScanSight& sight, const std::array<double, 8>& widths) {
    constexpr double scatter = .8, sizes = .06;  // mm; and of people
    constexpr int farthest = 2;                  // over more teeth the arch's form counts
    double least = std::numeric_limits<double>::max();
    for (double size = .8; size < 1.21; size += .02) {
        double misfit = std::pow((size - 1) / sizes, 2);
        for (std::size_t i = 0; i < sight.teeth.size(); ++i)
            for (std::size_t k = i + 1; k < sight.teeth.size(); ++k) {
                const auto& [from, start] = sight.teeth[i];
                const auto& [to, end] = sight.teeth[k];
                if (to - from > farthest) break;
                const double off =
                    (ml::length(end - start) - size * WayBetween(from, to, widths)) / (scatter * (to - from));
                misfit += std::min(off * off, 9.) / farthest;
            }
        least = std::min(least, misfit);
    }
    return least;
}

}  // namespace

double WayBetween(int from, int to, Jaw jaw) {
    return WayBetween(from, to, jaw == Jaw::Upper ? upperWidths : lowerWidths);
}

double RatherUpper(const ScanSight& sight) {
    return Misfit(sight, lowerWidths) - Misfit(sight, upperWidths);
}

}  // namespace ai
