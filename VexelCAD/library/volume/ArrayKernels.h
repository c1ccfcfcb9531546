#pragma once

#include <cmath>
#include <limits>
#include <type_traits>
#include <utility>

#include "VexelCAD/library/ml/parallel.h"

/// Element-wise work on the values of volumes. Counts of zero and less do nothing.
namespace xArrayLibrary {

/// Fractions are cut off; what the type can't hold becomes its nearest value, as a wrapped one would turn the inside
/// of a volume into its outside. Undefined numbers become 0 in integers.
template <class To, class From>
constexpr To Saturate(From value) {
    if constexpr (std::is_same_v<To, From> || std::is_floating_point_v<To>) {
        return static_cast<To>(value);
    } else if constexpr (std::is_floating_point_v<From>) {
        // The largest integers have no exact counterpart: compare with the power of two above them.
        constexpr From above = static_cast<From>(std::numeric_limits<To>::max() / 2 + 1) * 2;
        if (value != value) return 0;
        if (value >= above) return std::numeric_limits<To>::max();
        if (value <= static_cast<From>(std::numeric_limits<To>::min())) return std::numeric_limits<To>::min();
        return static_cast<To>(value);
    } else {
        using Wide = __int128;
        if (Wide(value) > Wide(std::numeric_limits<To>::max())) return std::numeric_limits<To>::max();
        if (Wide(value) < Wide(std::numeric_limits<To>::min())) return std::numeric_limits<To>::min();
        return static_cast<To>(value);
    }
}

inline constexpr long ParallelGrain = 50000;

/// Exchanges the values, each converted to the type of the array that it goes to.
template <class A, class B, class Index>
void SwapArray(A* first, B* second, const Index& count) {
    ml::alg::parallel_for(
        count,
        [=](long i) {
            const B old = second[i];
            second[i] = Saturate<B>(first[i]);
            first[i] = Saturate<A>(old);
        },
        ParallelGrain);
}

/// destination[i] = scalar * source[i]; both may be the same array. Signed products saturate. Unsigned ones are taken
/// modulo the type's range, in which the largest value acts as -1: so volumes of any type are negated.
template <class From, class To, class Index>
void MultiplyScalarArray(const From* source, To* destination, const From& scalar, const Index& count) {
    const From factor = scalar;
    ml::alg::parallel_for(
        count,
        [=](long i) {
            if constexpr (std::is_floating_point_v<From>)
                destination[i] = Saturate<To>(factor * source[i]);
            else if constexpr (std::is_unsigned_v<From>)
                destination[i] = Saturate<To>(static_cast<From>(1ull * factor * source[i]));
            else
                destination[i] = Saturate<To>(static_cast<__int128>(factor) * source[i]);
        },
        ParallelGrain);
}

/// data[i] + shift, within the limits of the type. The shift is of a wider type where it has to lower unsigned values.
template <class T, class Step, class Index>
void ShiftArray(T* data, const Step& shift, const Index& count) {
    ml::alg::parallel_for(
        count, [=, step = shift](long i) { data[i] = Saturate<T>(data[i] + step); }, ParallelGrain);
}

template <class T, class Index>
void MemSetArray(T* data, const T& value, const Index& count) {
    ml::alg::parallel_blocks(count, ParallelGrain,
                             [=](long begin, long end) { std::fill(data + begin, data + end, value); });
}

}  // namespace xArrayLibrary
