/*
 * Rounds a request up to whole, aligned pages of 2 MiB and throws std::bad_alloc when it can't be
 * met.
 */
#include "VexelCAD/library/ml/buffer.h"

#include <new>

#ifdef __linux__
#include <sys/mman.h>
#endif

void* ml::allocate_large(std::size_t bytes) {
    constexpr std::size_t Page = 2 << 20;
    // Otherwise the rounding below could wrap around to a tiny size.
    if (bytes > static_cast<std::size_t>(-1) - Page) throw std::bad_alloc();
    const std::size_t size = (bytes + Page - 1) / Page * Page;
    void* const memory = std::aligned_alloc(Page, size);
    if (!memory) throw std::bad_alloc();
#ifdef MADV_HUGEPAGE
    madvise(memory, size, MADV_HUGEPAGE);  // only a wish
#endif
    return memory;
}
