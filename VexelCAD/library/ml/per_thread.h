#pragma once

#include <tbb/enumerable_thread_specific.h>

namespace ml::thread {

/// Scratch data or partial results of a parallel loop, one for each thread that takes part: `local()` is the calling
/// thread's own, and the loop's caller goes through all of them afterwards.
template <class T>
using per_thread = tbb::enumerable_thread_specific<T>;

}  // namespace ml::thread
