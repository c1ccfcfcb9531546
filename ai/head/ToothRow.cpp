/*
 * Divides the profile of a tooth row by looking for the cheapest way through 16 places of the jaw
 * and the points of the arch. Division prepares running volumes and the expected middle of each
 * tooth; Find then fills a table of lowest costs and walks back through it to collect the teeth. A
 * way pays for odd widths, shifted teeth, borders in thick parts of the row, missing teeth and
 * tooth volume left over.
 */
#include "ai/head/ToothRow.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace ai {
namespace {

constexpr int kPlaces = 16;  // of a jaw, from the left wisdom tooth to the right one

/// Mean widths of the teeth, from the first incisor to the wisdom tooth.
constexpr std::array<double, 8> kUpper{8.5, 6.6, 7.7, 7, 6.8, 10.3, 9.7, 8.8},
    kLower{5.3, 5.8, 6.9, 7, 7.2, 11.2, 10.6, 10.3};

int NumberOf(int place, Jaw jaw) {
    // Place 0 is 28 or 38, place 7 is 21 or 31, place 8 is 11 or 41 and place 15 is 18 or 48.
    const bool left = place < 8;
    const int tooth = left ? 8 - place : place - 7;
    return (jaw == Jaw::Upper ? (left ? 20 : 10) : (left ? 30 : 40)) + tooth;
}

/// The cheapest division up to a place of the jaw and a point of the arch, and its last tooth or gap.
struct Way {
    double cost = std::numeric_limits<double>::infinity();
    // Where the last step came from; a point of -1 marks the start.
    int place = 0, point = -1;
    bool tooth = false;
};

class Division {
public:
    Division(const std::vector<double>& section, double step, double middle, Jaw jaw)
        : m_section(section), m_step(step), m_jaw(jaw), m_volume(section.size() + 1) {
        std::vector<double> there;
        for (std::size_t i = 0; i < section.size(); ++i) {
            m_volume[i + 1] = m_volume[i] + section[i] * step;
            if (section[i] > 20) there.push_back(section[i]);
        }
        if (!there.empty()) {
            std::ranges::nth_element(there, there.begin() + there.size() / 2);
            // The median of the sections above 20 mm2, so gaps don't lower it. Without any, the
            // default of 60 keeps the border cost from dividing by 0.
            m_usual = there[there.size() / 2];
        }
        const auto& widths = jaw == Jaw::Upper ? kUpper : kLower;
        double right = middle, left = middle;
        for (int i = 0; i < 8; ++i) {
            m_width[8 + i] = m_width[7 - i] = widths[i];
            // For an upper jaw, place 8 is centred 4.25 mm right of the middle and place 9 at 8.5
            // + 3.3 = 11.8 mm.
            m_centre[8 + i] = right + widths[i] / 2, right += widths[i];
            m_centre[7 - i] = left - widths[i] / 2, left -= widths[i];
        }
    }

    std::vector<ToothSpan> Find() {
        const int points = int(m_section.size());
        m_ways.assign(kPlaces + 1, std::vector<Way>(points));
        m_ways[0][0].cost = 0;
        // Steps lead to the next point or the next place, never back, so an entry is final when
        // its turn comes.
        for (int place = 0; place <= kPlaces; ++place)
            for (int point = 0; point < points; ++point) {
                constexpr double lost = 25, empty = .08;  // mm3 of tooth that none has; cost of a mm without a tooth
                if (point > 0) {
                    // Arch before the first place and after the last one is free, but tooth volume
                    // passed over there still costs: 50 mm3 cost 2.
                    const double idle = place > 0 && place < kPlaces ? empty * m_step : 0;
                    Try(place, point,
                        {Cost(place, point - 1) + idle + m_section[point - 1] * m_step / lost, place, point - 1});
                }
                if (place == kPlaces || std::isinf(Cost(place, point))) continue;
                const bool wisdom = place == 0 || place == kPlaces - 1;
                // Leaves a tooth out without using any length; wisdom teeth are missed almost for
                // free.
                Try(place + 1, point, {Cost(place, point) + (wisdom ? .05 : 1.5), place, point});
                TryTeeth(place, point);
            }
        std::vector<ToothSpan> teeth;
        // `way` is the step that ended at `at`, so a tooth reaches from the point of one to that
        // of the other.
        for (Way way = m_ways[kPlaces][points - 1], at{0, kPlaces, points - 1}; way.point >= 0;
             at = way, way = m_ways[way.place][way.point])
            if (way.tooth) teeth.push_back({NumberOf(way.place, m_jaw), way.point * m_step, at.point * m_step});
        std::ranges::reverse(teeth);
        return teeth;
    }

private:
    double Cost(int place, int point) const { return m_ways[place][point].cost; }
    void Try(int place, int point, const Way& way) {
        if (way.cost < Cost(place, point)) m_ways[place][point] = way;
    }
    void TryTeeth(int place, int from) {
        constexpr double least = 60, gap = .3;  // mm3; cost of a gap as wide as its tooth
        const double width = m_width[place];
        const int last = std::min(int(m_section.size()) - 1, from + int(width * 1.4 / m_step));
        for (int to = from + int(width * .65 / m_step); to <= last; ++to) {
            // Room for a tooth with too little in it is a gap, cheaper than a tooth missing
            // without room.
            if (m_volume[to] - m_volume[from] < least) {
                Try(place + 1, to, {Cost(place, from) + gap, place, from});
                continue;
            }
            // 15% too wide costs .5, 5 mm off the expected middle another .5, and two borders at
            // half the usual section 1.2.
            const double wide = ((to - from) * m_step / width - 1) / .15,
                         off = ((from + to) / 2. * m_step - m_centre[place]) / 5,
                         border = (m_section[from] + m_section[to]) / m_usual;
            Try(place + 1, to, {Cost(place, from) + (wide * wide + off * off) / 2 + 1.2 * border, place, from, true});
        }
    }

    const std::vector<double>& m_section;
    const double m_step;
    const Jaw m_jaw;
    std::vector<double> m_volume;  ///< of all before each point
    double m_usual = 60;
    std::array<double, kPlaces> m_width{}, m_centre{};
    std::vector<std::vector<Way>> m_ways;
};

}  // namespace

std::vector<ToothSpan> DivideRow(const std::vector<double>& section, double step, double middle, Jaw jaw) {
    // One point has no length to divide, and Find needs a last point to walk back from.
    if (section.size() < 2) return {};
    return Division(section, step, middle, jaw).Find();
}

double WidthOf(int number) {
    // 36 gives the sixth lower width, 11.2 mm.
    return (number < 30 ? kUpper : kLower)[std::clamp(number % 10, 1, 8) - 1];
}

}  // namespace ai
