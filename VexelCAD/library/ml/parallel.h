#pragma once

#include <algorithm>
#include <cstddef>
#include <type_traits>
#include <utility>
#include <vector>

/// Loops on the task pool that VTK shares. All return when the work is done and pass on what a body throws.
/// A thread that waits for its loop takes no foreign work, so a body may use scratch data of its thread.
namespace ml::thread {

/// The threads that a loop can use.
int concurrency();

namespace detail {
using block_call = void (*)(void* body, long begin, long end);
void run_blocks(long count, long grain, void* body, block_call call);
using task_call = void (*)(void* task);
void run_pair(void* first, task_call callFirst, void* second, task_call callSecond);
}  // namespace detail

/// Runs both, at the same time when a thread is free.
template <class First, class Second>
void invoke(First&& first, Second&& second) {
    detail::run_pair(
        &first, [](void* f) { (*static_cast<std::remove_reference_t<First>*>(f))(); }, &second,
        [](void* f) { (*static_cast<std::remove_reference_t<Second>*>(f))(); });
}

}  // namespace ml::thread

namespace ml::alg {

/// Calls body(begin, end) for pieces that cover [0, count), each at least `grain` long where possible.
template <class Body>
void parallel_blocks(long count, long grain, Body&& body) {
    if (count <= 0) return;
    if (count <= grain) {
        body(0L, count);
        return;
    }
    using B = std::remove_reference_t<Body>;
    thread::detail::run_blocks(count, grain, const_cast<std::remove_const_t<B>*>(&body),
                               [](void* b, long begin, long end) { (*static_cast<B*>(b))(begin, end); });
}

/// Calls body(i) for each i of [0, count). The grain is right for bodies of a few dozen instructions.
template <class Body>
void parallel_for(long count, Body&& body, long grain = 2048) {
    parallel_blocks(count, grain, [&](long begin, long end) {
        for (long i = begin; i < end; ++i) body(i);
    });
}

/// Folds [0, count): body(begin, end, value) returns value with its piece added, join(a, b) unites two values.
/// Pieces and their order are fixed, so that sums repeat to the last bit on every machine.
template <class Value, class Body, class Join>
Value parallel_reduce(long count, Value start, Body&& body, Join&& join, long piece = 8192) {
    if (count <= piece) return count > 0 ? body(0L, count, std::move(start)) : start;
    const long pieces = (count + piece - 1) / piece;
    struct slot {  // a place of its own for each piece, which vector<bool> wouldn't give
        Value value;
    };
    std::vector<slot> partial(pieces, slot{start});
    parallel_for(
        pieces,
        [&](long i) {
            partial[i].value = body(i * piece, std::min(count, (i + 1) * piece), std::move(partial[i].value));
        },
        1);
    for (long i = 1; i < pieces; ++i) partial[0].value = join(std::move(partial[0].value), std::move(partial[i].value));
    return std::move(partial[0].value);
}

template <class Range, class Value>
void parallel_fill(Range& range, const Value& value) {
    auto* data = std::data(range);
    parallel_blocks(static_cast<long>(std::size(range)), 32768,
                    [&](long begin, long end) { std::fill(data + begin, data + end, value); });
}

/// Copies `count` elements between arrays that don't overlap.
template <class From, class To>
void parallel_copy(const From* from, long count, To* to) {
    parallel_blocks(count, 32768, [&](long begin, long end) { std::copy(from + begin, from + end, to + begin); });
}

/// Replaces counts by their running starts and returns the total: {2, 0, 3} becomes {0, 2, 2}, and 5.
template <class T>
T exclusive_sum(T* values, long count) {
    constexpr long Piece = 16384;
    const long pieces = (count + Piece - 1) / Piece;
    std::vector<T> sums(pieces + 1);
    const auto end_of = [&](long i) { return std::min(count, (i + 1) * Piece); };
    if (pieces > 1)
        parallel_for(
            pieces,
            [&](long i) {
                T sum{};
                for (long k = i * Piece; k < end_of(i); ++k) sum += values[k];
                sums[i + 1] = sum;
            },
            1);
    for (long i = 0; i < pieces; ++i) sums[i + 1] += sums[i];
    parallel_for(
        pieces,
        [&](long i) {
            T sum = sums[i];
            for (long k = i * Piece; k < end_of(i); ++k) sum += std::exchange(values[k], sum);
            if (i + 1 == pieces) sums[pieces] = sum;
        },
        1);
    return pieces > 0 ? sums[pieces] : T{};
}

}  // namespace ml::alg
