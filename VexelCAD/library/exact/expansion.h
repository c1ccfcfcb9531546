#pragma once
#include <algorithm>
#include <cmath>
#include <utility>

// Numbers as exact sums of doubles, smallest first. They grow with each operation and never round,
// as long as nothing over- or underflows, which lengths in millimetres don't.
namespace ml::exact {

struct Two {
    double high, low;
};

inline Two Sum(double a, double b) {
    const double sum = a + b, b1 = sum - a;
    return {sum, (a - (sum - b1)) + (b - b1)};
}

// The product and what rounding took from it. Where the processor has a fused multiply-add, the compiler may
// fuse other steps too, which the second way wouldn't survive.
#ifdef FP_FAST_FMA
inline Two Product(double a, double b) {
    const double product = a * b;
    return {product, std::fma(a, b, -product)};
}
#else
inline Two Halves(double a) {
    const double c = 134217729.0 * a, high = c - (c - a);
    return {high, a - high};
}

inline Two Product(double a, double b) {
    const double product = a * b;
    const Two x = Halves(a), y = Halves(b);
    return {product, x.low * y.low - (((product - x.high * y.high) - x.low * y.high) - x.high * y.low)};
}
#endif

namespace detail {
// Both write at most as many parts as their inputs can make, and return how many; `out` is no input.
int Add(const double* a, int na, const double* b, int nb, double* out);
int Scale(const double* a, int na, double b, double* out);
}  // namespace detail

template <int N>
struct Expansion {
    double part[N];
    int count = 0;

    Expansion() = default;
    Expansion(double a) { Put(a); }
    Expansion(Two a) requires(N >= 2) {
        Put(a.low);
        Put(a.high);
    }
    void Put(double a) {
        if (a != 0) part[count++] = a;
    }
    int Sign() const { return count == 0 ? 0 : part[count - 1] > 0 ? 1 : -1; }
    // The nearest double but for its last bits.
    double Value() const {
        double sum = 0;
        for (int i = 0; i < count; ++i) sum += part[i];
        return sum;
    }
    Expansion operator-() const {
        Expansion out;
        for (int i = 0; i < count; ++i) out.Put(-part[i]);
        return out;
    }
};

template <int N, int M>
Expansion<N + M> operator+(const Expansion<N>& a, const Expansion<M>& b) {
    Expansion<N + M> out;
    out.count = detail::Add(a.part, a.count, b.part, b.count, out.part);
    return out;
}

template <int N, int M>
Expansion<N + M> operator-(const Expansion<N>& a, const Expansion<M>& b) {
    return a + -b;
}

template <int N>
Expansion<2 * N> operator*(const Expansion<N>& a, double b) {
    Expansion<2 * N> out;
    out.count = detail::Scale(a.part, a.count, b, out.part);
    return out;
}

template <int N, int M>
Expansion<2 * N * M> operator*(const Expansion<N>& a, const Expansion<M>& b) {
    if constexpr (N < M) {
        return b * a;
    } else {
        Expansion<2 * N * M> out;
        double other[2 * N * M], term[2 * N];
        double *sum = out.part, *next = other;
        for (int i = 0; i < b.count; ++i) {
            const int n = detail::Scale(a.part, a.count, b.part[i], term);
            out.count = detail::Add(sum, out.count, term, n, next);
            std::swap(sum, next);
        }
        if (sum == other) std::copy_n(other, out.count, out.part);
        return out;
    }
}

inline Expansion<2> Difference(double a, double b) {
    return Sum(a, -b);
}

}  // namespace ml::exact
