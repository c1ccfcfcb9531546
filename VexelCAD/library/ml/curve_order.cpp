/*
 * Sorts the values by their upper half, the cell code, in three stable passes that threads share.
 * The item numbers below aren't compared; as put() stores by item number, items of one cell stay
 * in ascending order.
 */
#include "VexelCAD/library/ml/curve_order.h"

#include <array>

#include "VexelCAD/library/ml/parallel.h"

namespace ml {

void curve_order::sort() {
    // Ten bits a pass, from the lowest on; each pass keeps the order of equal digits.
    constexpr int Bits = 10;
    constexpr std::uint64_t Mask = (1 << Bits) - 1;
    const long count = size();
    const long pieces = std::clamp<long>(count / 32768, 1, 2L * thread::concurrency());
    const long piece = (count + pieces - 1) / pieces;
    std::vector<std::array<int, Mask + 1>> next(pieces);
    buffer<std::uint64_t> other(count);
    for (int shift = 32; shift < 62; shift += Bits) {
        const auto digit = [&](std::uint64_t v) { return v >> shift & Mask; };
        const auto each = [&](auto&& use) {
            alg::parallel_for(
                pieces,
                [&](long p) {
                    for (long i = p * piece; i < std::min(count, (p + 1) * piece); ++i) use(next[p], m_values[i]);
                },
                1);
        };
        for (auto& counts : next) counts.fill(0);
        each([&](auto& counts, std::uint64_t v) { ++counts[digit(v)]; });
        int start = 0;
        // Turns counts into first places, digit by digit and within a digit piece by piece, which
        // keeps equal digits in order. If two pieces hold digit 0 twice and three times, they
        // start at 0 and 2, and digit 1 starts at 5.
        for (std::size_t d = 0; d <= Mask; ++d)
            for (auto& counts : next) start += std::exchange(counts[d], start);
        each([&](auto& places, std::uint64_t v) { other[places[digit(v)]++] = v; });
        m_values.swap(other);
    }
}

}  // namespace ml
