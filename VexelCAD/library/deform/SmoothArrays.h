#pragma once

#include <algorithm>
#include <iterator>
#include <utility>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/vec3.h"

/// Smoothing of arrays of three floats an element, in place. neighbours(i) names the elements next to i, as any range
/// of numbers; an element without neighbours keeps its value. Every step reads only the values of the step before, so
/// results don't depend on the number of threads.
namespace xArrayLibrary {

namespace detail {

inline constexpr float TooShort = 0x1p-23f;

inline ml::vec3f* triples(float* array) {
    return reinterpret_cast<ml::vec3f*>(array);
}

/// Runs step(from, to, i) for all elements, `iterations` times.
template <class Step>
void iterate(float* array, long long count, long long iterations, Step&& step) {
    if (iterations <= 0 || count <= 0) return;
    ml::buffer<ml::vec3f> other(count);
    ml::vec3f *from = triples(array), *to = other.data();
    for (long long k = 0; k < iterations; ++k, std::swap(from, to))
        ml::alg::parallel_for(
            count, [&](long i) { to[i] = step(from, i); }, 512);
    if (from == other.data()) ml::alg::parallel_copy(other.data(), count, triples(array));
}

/// Half way to the mean of the neighbours, in which the farther ones count more.
template <class Range>
ml::vec3f relaxed(const ml::vec3f* points, long i, const Range& neighbours, float share) {
    const ml::vec3f at = points[i];
    ml::vec3f sum;
    float weights = 0;
    for (const auto j : neighbours) {
        const ml::vec3f d = points[j] - at;
        const float length = ml::length(d);
        const float weight = length < TooShort ? 0 : length;
        sum += d * weight;
        weights += weight;
    }
    return weights < TooShort ? at : at + sum * (0.5f * share / weights);
}

}  // namespace detail

/// Moves points towards their neighbours. weight(i) is 0 for a full step and 1 for a point that stays.
template <class Neighbours, class Weight>
void IterWeightedLaplacianSmoothArray3D(float* points, Neighbours&& neighbours, Weight&& weight, long long count,
                                        long long iterations) {
    detail::iterate(points, count, iterations, [&](const ml::vec3f* from, long i) {
        const float w = weight(i);
        return w > 1 - detail::TooShort ? from[i] : detail::relaxed(from, i, neighbours(i), 1 - w);
    });
}

template <class Neighbours>
void IterLaplacianSmoothArray3D(float* points, Neighbours&& neighbours, long long count, long long iterations) {
    detail::iterate(points, count, iterations,
                    [&](const ml::vec3f* from, long i) { return detail::relaxed(from, i, neighbours(i), 1); });
}

/// Replaces values by the mean of their neighbours' or, with `normalize`, by its direction.
template <class Neighbours>
void IterSmoothArray3D(float* values, Neighbours&& neighbours, long long count, long long iterations, bool normalize) {
    detail::iterate(values, count, iterations, [&](const ml::vec3f* from, long i) {
        const auto& around = neighbours(i);
        if (std::empty(around)) return from[i];
        ml::vec3f sum;
        for (const auto j : around) sum += from[j];
        return normalize ? ml::normalized(sum) : sum / static_cast<float>(std::size(around));
    });
}

/// Replaces values at points by the mean of their neighbours', in which the farther ones count more. The distances are
/// those of a surface that is smoothed along with the values; `points` itself stays. held(i) keeps an element.
template <class Neighbours, class Held>
void IterWeightedLaplacianSmoothArray3DViaPoints(const float* points, float* values, Neighbours&& neighbours,
                                                 Held&& held, long long count, long long iterations, bool normalize) {
    if (iterations <= 0 || count <= 0) return;
    struct element {
        ml::vec3f point, value;
    };
    ml::buffer<element> from(count), to(count);
    ml::vec3f* out = detail::triples(values);
    ml::alg::parallel_for(count, [&](long i) { from[i] = {ml::vec3f(points + 3 * i), out[i]}; });
    for (long long k = 0; k < iterations; ++k, from.swap(to)) {
        const auto step = [&](long i) {
            const element at = from[i];
            to[i] = at;
            if (held(i)) return;
            ml::vec3f move, value;
            float weights = 0;
            for (const auto j : neighbours(i)) {
                const ml::vec3f d = from[j].point - at.point;
                const float length = ml::length(d);
                if (length < detail::TooShort) continue;
                move += d * length;
                value += from[j].value * length;
                weights += length;
            }
            if (weights < detail::TooShort) return;
            value *= 1 / weights;
            to[i] = {at.point + move * (0.5f / weights), normalize ? ml::normalized(value) : value};
        };
        ml::alg::parallel_for(count, step, 512);
    }
    ml::alg::parallel_for(count, [&](long i) { out[i] = from[i].value; });
}

}  // namespace xArrayLibrary
