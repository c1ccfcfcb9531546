#pragma once

#include <memory>
#include <utility>
#include <vector>

namespace ml {

/// Leaves new elements unwritten, so that a parallel loop is the first to touch them.
template <class T>
struct uninitialized_allocator : std::allocator<T> {
    template <class U>
    struct rebind {
        using other = uninitialized_allocator<U>;
    };
    using std::allocator<T>::allocator;
    template <class U>
    void construct(U* p) noexcept {
        ::new (static_cast<void*>(p)) U;
    }
    template <class U, class... Args>
    void construct(U* p, Args&&... args) {
        ::new (static_cast<void*>(p)) U(std::forward<Args>(args)...);
    }
};

/// A vector whose `resize` doesn't clear what it adds.
template <class T>
using buffer = std::vector<T, uninitialized_allocator<T>>;

}  // namespace ml
