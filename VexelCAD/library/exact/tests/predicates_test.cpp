/*
 * Compares the predicates with integer arithmetic on random points, then tries moves by a single
 * bit, and the expansions by themselves. Grid draws whole numbers from a fixed seed, Real scales
 * them to doubles for the predicates, and the same numbers go through 128-bit formulas for the
 * expected signs.
 */
#include "VexelCAD/library/exact/predicates.h"
#include "VexelCAD/library/exact/expansion.h"

#include <gtest/gtest.h>

#include <array>
#include <random>

using namespace ml::exact;
using Wide = __int128;

namespace {

// Points on a fine grid far from the origin: plain doubles get many of these signs wrong, 128-bit integers none.
struct Grid {
    std::mt19937 random{7};
    std::array<long, 3> near{(1L << 30) + 1, (1L << 29) - 3, 5};

    std::array<long, 3> Next(int reach) {
        std::uniform_int_distribution<long> d(-reach, reach);
        return {near[0] + d(random), near[1] + d(random), near[2] + d(random)};
    }
};

std::array<double, 3> Real(const std::array<long, 3>& p) {
    // A power of two keeps the doubles exact: whole numbers near 2^30 fit into their 53 bits, and
    // the scale doesn't change a sign.
    constexpr double unit = 1.0 / (1L << 40);
    return {p[0] * unit, p[1] * unit, p[2] * unit};
}

int SignOf(Wide a) {
    return (a > 0) - (a < 0);
}

}  // namespace

TEST(Predicates, AgreeWithIntegers) {
    Grid grid;
    int flat = 0;
    for (int i = 0; i < 30000; ++i) {
        // A reach of 1 leaves 27 places for a point, so many triples lie on a line; 30000 brings
        // the clear cases.
        const int reach = i % 3 == 0 ? 1 : i % 3 == 1 ? 3 : 30000;
        const auto a = grid.Next(reach), b = grid.Next(reach), c = grid.Next(reach), d = grid.Next(reach);
        const auto A = Real(a), B = Real(b), C = Real(c), D = Real(d);
        // Differences go up to 60000, and a product of four of them to about 1.3e19, which is too
        // much for a signed 64-bit number.
        std::array<Wide, 3> u, v, w;
        for (int k = 0; k < 3; ++k) {
            u[k] = b[k] - a[k];
            v[k] = c[k] - a[k];
            w[k] = d[k] - a[k];
        }
        const int turn = SignOf(u[0] * v[1] - u[1] * v[0]);
        flat += turn == 0;
        ASSERT_EQ(Orient2D(A.data(), B.data(), C.data()), turn);
        ASSERT_EQ(Orient3D(A.data(), B.data(), C.data(), D.data()),
                  SignOf((u[1] * v[2] - u[2] * v[1]) * w[0] + (u[2] * v[0] - u[0] * v[2]) * w[1] +
                         (u[0] * v[1] - u[1] * v[0]) * w[2]));
        const auto lift = [](const std::array<Wide, 3>& p) { return p[0] * p[0] + p[1] * p[1]; };
        // Here the differences are taken from a instead of d, which turns the sign.
        ASSERT_EQ(InCircle(A.data(), B.data(), C.data(), D.data()),
                  -SignOf(lift(u) * (v[0] * w[1] - v[1] * w[0]) + lift(v) * (w[0] * u[1] - w[1] * u[0]) +
                          lift(w) * (u[0] * v[1] - u[1] * v[0])));
    }
    // Makes sure that the hard case came up often enough to count.
    EXPECT_GT(flat, 1000);
}

TEST(Predicates, NoticeTheLastBit) {
    // x and y are the same double in each of these, so they lie on one line however 0.1 is
    // rounded.
    const double a[2] = {0.1, 0.1}, b[2] = {0.3, 0.3}, on[2] = {12.7, 12.7};
    const double above[2] = {12.7, std::nextafter(12.7, 13)}, below[2] = {12.7, std::nextafter(12.7, 12)};
    EXPECT_EQ(Orient2D(a, b, on), 0);
    EXPECT_EQ(Orient2D(a, b, above), 1);
    EXPECT_EQ(Orient2D(a, b, below), -1);
}

TEST(Expansions, KeepWhatDoublesLose) {
    // Doubles near 1e16 are 2 apart, so a plain sum would lose the 1e-9.
    const Expansion<2> big = Sum(1e16, 1e-9), small = Difference(1e16, 0);
    EXPECT_EQ((big - small).Value(), 1e-9);
    // The square of x + e, less x * x and 2 * x * e, leaves e * e.
    EXPECT_EQ((big * big - small * small - small * 1e-9 * 2.0).Value(), 1e-9 * 1e-9);
    EXPECT_EQ((big * small - small * big).Sign(), 0);
}
