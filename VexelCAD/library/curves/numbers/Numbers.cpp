/*
 * Small number helpers: limiting, even spacing, combinations, counting, response curves and random
 * names. They keep no state between calls, except for the random generator, of which each thread
 * has its own. The spacing for whole numbers rounds what the general one returns, and the
 * smoothing map limits its strength with Clamp. Templates are defined here, so they exist just for
 * the types instantiated at the end.
 */
#include "VexelCAD/library/curves/numbers/Numbers.h"

#include <cmath>
#include <random>

namespace xMathLibrary {

template <class T>
T Clamp(const T& value, const T& low, const T& high) {
    // The upper limit is applied first, so the lower one has the last word: Clamp(5, 10, 1) is
    // capped to 1, then returns 10.
    const T capped = value < high ? value : high;
    return value == value && capped > low ? capped : low;
}

template <class T>
T FastAbs(T x) {
    return std::fabs(x);
}

template <class T>
std::vector<T> LinSpace(T a, T b, int count) {
    if (count == 0) return {};
    if (count < 2) return {count == 1 ? a : b};
    std::vector<T> values(count);
    const T step = (b - a) / static_cast<T>(count - 1);
    for (int i = 0; i + 1 < count; ++i) values[i] = static_cast<T>(i) * step + a;
    // Set directly, since the rounded step might miss b slightly.
    values.back() = b;
    return values;
}

template <class T>
std::vector<int> LinSpace(T a, T b, int count, int mode) {
    std::vector<int> whole;
    // From 1 to 2 in three steps, 1.5 becomes 1, 2 or 2 for modes 0, 1 and 2.
    for (const T value : LinSpace(a, b, count))
        whole.push_back(static_cast<int>(mode == 0   ? std::floor(value)
                                         : mode == 1 ? std::round(value)
                                                     : std::ceil(value)));
    return whole;
}

std::vector<std::vector<int>> MakeCombi(int n, int k) {
    std::vector<std::vector<int>> result;
    std::vector<int> current;
    // k = 0 passes and gives one empty set, while k > n gives no set at all.
    if (k >= 0 && k <= n) MakeCombiUtil(result, current, n, 1, k);
    return result;
}

void MakeCombiUtil(std::vector<std::vector<int>>& result, std::vector<int>& current, int n, int first, int k) {
    if (k == 0) return result.push_back(current);
    // Later numbers are larger than earlier ones, so no set comes twice. Branches with too few
    // numbers left end without a result, and `current` leaves as it came.
    for (int i = first; i <= n; ++i) {
        current.push_back(i);
        MakeCombiUtil(result, current, n, i + 1, k - 1);
        current.pop_back();
    }
}

int MostFrequent(std::vector<int>& values) {
    std::sort(values.begin(), values.end());
    int best = 0;
    long most = 0;
    for (auto begin = values.begin(); begin != values.end();) {
        const auto end = std::upper_bound(begin, values.end(), *begin);
        // Equal values stand together after sorting. A later run has to be longer to win, so {3,
        // 1, 3, 1} gives 1.
        if (end - begin > most) {
            most = end - begin;
            best = *begin;
        }
        begin = end;
    }
    return best;
}

template <class T>
T NormalizedSigmoid(T x, T k) {
    // With k = 0.5, x = 0.5 becomes 0.25 / 1 = 0.25, while 1 stays 1. The sign of x survives, as
    // the denominator sees only its size.
    return (x - x * k) / (k - 2 * k * FastAbs(x) + 1);
}

std::pair<int, int> SmoothValueIterationsKernelMapping(double value, double low, double high, int minIterations,
                                                       int maxIterations, int minKernel, int maxKernel,
                                                       double iterationsExponent, double kernelExponent) {
    if (value <= low) return {0, 0};
    // Equal limits would divide by zero; a value above them gets full strength. With both ranges 1
    // to 10 and exponents of 2, t = 0.5 gives 3.25, so 4 iterations and a kernel of 3.
    const double t = high == low ? 1 : Clamp((value - low) / (high - low), 0., 1.);
    return {
        static_cast<int>(std::ceil(minIterations + (maxIterations - minIterations) * std::pow(t, iterationsExponent))),
        static_cast<int>(std::round(minKernel + (maxKernel - minKernel) * std::pow(t, kernelExponent)))};
}

std::string GenerateRandomString(unsigned long length) {
    static constexpr char Letters[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    // Seeded anew in each run: identifiers from earlier runs are in the project already.
    thread_local std::mt19937_64 random{std::random_device{}()};
    // Both limits are included and sizeof counts the closing zero, so the last index is 61 for 62
    // characters.
    std::uniform_int_distribution<int> letter(0, sizeof Letters - 2);
    std::string text(length, ' ');
    for (char& c : text) c = Letters[letter(random)];
    return text;
}

template int Clamp(const int&, const int&, const int&);
#define INSTANTIATE(T)                                  \
    template T Clamp(const T&, const T&, const T&);     \
    template T FastAbs(T);                              \
    template std::vector<T> LinSpace(T, T, int);        \
    template std::vector<int> LinSpace(T, T, int, int); \
    template T NormalizedSigmoid(T, T)
INSTANTIATE(float);
INSTANTIATE(double);
#undef INSTANTIATE

}  // namespace xMathLibrary
