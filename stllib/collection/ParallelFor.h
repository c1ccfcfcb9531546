#pragma once

#include <cstddef>

// Qt's keyword is a member's name in oneTBB.
#pragma push_macro("emit")
#undef emit
#include <tbb/parallel_for.h>
#pragma pop_macro("emit")

namespace stllib {

/// Calls `each(i)` for every i below `count`, on all cores. Records are small, so a core takes many at once.
template <class F>
void ParallelFor(std::size_t count, const F& each, std::size_t grain = 256) {
    const auto some = [&](const auto& range) {
        for (std::size_t i = range.begin(); i != range.end(); ++i) each(i);
    };
    // Small shares, so that one busy core doesn't hold up the others.
    tbb::parallel_for(tbb::blocked_range<std::size_t>(0, count, grain), some, tbb::simple_partitioner());
}

}  // namespace stllib
