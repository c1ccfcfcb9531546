#include "VexelCAD/library/ml/weld.h"

#include <atomic>
#include <bit>
#include <cstdint>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml {
namespace {

std::uint64_t Hash(const vec3f& p) {
    const auto bits = [](float x) { return std::uint64_t{std::bit_cast<std::uint32_t>(x + 0.f)}; };  // -0 + 0 is +0
    std::uint64_t h = bits(p.x) * 0x9E3779B97F4A7C15u ^ (bits(p.y) << 32 | bits(p.z)) * 0xC2B2AE3D27D4EB4Fu;
    return h ^ h >> 29;
}

}  // namespace

buffer<int> equal_points(std::span<const vec3f> points) {
    const long count = static_cast<long>(points.size());
    buffer<int> first(count);
    // An open table that all threads fill. A slot's point may give way to a lower equal one, never to a different
    // one, so everybody who looks for a point ends at the same slot.
    const std::size_t size = std::bit_ceil(static_cast<std::size_t>(count) * 2 + 1);
    buffer<int> table(size), slot(count);
    alg::parallel_fill(table, -1);
    alg::parallel_for(count, [&](long i) {
        const vec3f& p = points[i];
        slot[i] = -1;
        if (!(p == p)) return;
        const int id = static_cast<int>(i);
        for (std::size_t at = Hash(p) * 0x9E3779B97F4A7C15u >> std::countl_zero(size - 1);; ++at) {
            at &= size - 1;
            std::atomic_ref<int> entry(table[at]);
            int held = entry.load(std::memory_order_relaxed);
            if (held < 0 && entry.compare_exchange_strong(held, id, std::memory_order_relaxed)) {
                slot[i] = static_cast<int>(at);
                return;
            }
            if (points[held] != p) continue;
            while (held > id && !entry.compare_exchange_weak(held, id, std::memory_order_relaxed)) {
            }
            slot[i] = static_cast<int>(at);
            return;
        }
    });
    alg::parallel_for(count, [&](long i) { first[i] = slot[i] < 0 ? static_cast<int>(i) : table[slot[i]]; });
    return first;
}

}  // namespace ml
