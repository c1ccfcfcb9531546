#pragma once

#include <cstddef>
#include <cstdlib>
#include <memory>
#include <utility>
#include <vector>

namespace ml {

/// Memory for arrays of millions, which the system hands out in large pages where it can: touching it for the first
/// time is then many times faster. Freed with std::free.
void* allocate_large(std::size_t bytes);

/// Leaves new elements unwritten, so that a parallel loop is the first to touch them.
template <class T>
struct uninitialized_allocator {
    using value_type = T;
    uninitialized_allocator() = default;
    template <class U>
    uninitialized_allocator(const uninitialized_allocator<U>&) {}

    T* allocate(std::size_t count) {
        return static_cast<T*>(count * sizeof(T) >= Large ? allocate_large(count * sizeof(T))
                                                          : ::operator new(count * sizeof(T), Alignment));
    }
    void deallocate(T* p, std::size_t count) {
        if (count * sizeof(T) >= Large)
            std::free(p);
        else
            ::operator delete(p, Alignment);
    }
    template <class U>
    void construct(U* p) noexcept {
        ::new (static_cast<void*>(p)) U;
    }
    template <class U, class... Args>
    void construct(U* p, Args&&... args) {
        ::new (static_cast<void*>(p)) U(std::forward<Args>(args)...);
    }
    friend bool operator==(const uninitialized_allocator&, const uninitialized_allocator&) { return true; }

private:
    static constexpr std::size_t Large = 1 << 20;
    static constexpr std::align_val_t Alignment{alignof(T) > 16 ? alignof(T) : 16};
};

/// A vector whose `resize` doesn't clear what it adds.
template <class T>
using buffer = std::vector<T, uninitialized_allocator<T>>;

}  // namespace ml
