/*
 * Measures lines of points and spaces their points evenly.
 */
#include "ai/head/Lines.h"

#include <algorithm>

namespace ai {

double Length(const Line& line) {
    double sum = 0;
    for (std::size_t i = 1; i < line.size(); ++i) sum += ml::length(line[i] - line[i - 1]);
    return sum;
}

Line Evenly(const Line& line, int count) {
    if (line.size() < 2 || count < 2) return line;
    const double step = Length(line) / (count - 1);
    Line even{line.front()};
    double before = 0;  // way to the last point passed
    for (std::size_t i = 1; i < line.size(); ++i) {
        const double piece = ml::length(line[i] - line[i - 1]);
        // The last place is kept for the line's own end, so rounding can't add a point too many. A
        // line of 10 mm with count 5 gets points at 0, 2.5, 5, 7.5 and 10.
        while (int(even.size()) < count - 1 && before + piece >= even.size() * step)
            even.push_back(line[i - 1] + (line[i] - line[i - 1]) * ((even.size() * step - before) / piece));
        before += piece;
    }
    even.push_back(line.back());
    return even;
}

}  // namespace ai
