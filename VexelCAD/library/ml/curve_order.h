#pragma once

#include <cstdint>

#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/buffer.h"

namespace ml {

/// Orders items along a curve through space that keeps neighbours together.
class curve_order {
public:
    /// `bounds` hold the places of all items; those outside count as at a corner.
    curve_order(int count, const box3f& bounds) : m_min(bounds.min), m_values(count) {
        const vec3f size = bounds.max - bounds.min;
        m_scale = 1023.99f / std::max({size.x, size.y, size.z, std::numeric_limits<float>::min()});
    }

    /// Tells where an item is. Call it once for each, from any threads.
    void put(int item, const vec3f& place) {
        const vec3f at = (place - m_min) * m_scale;
        const std::uint64_t code = spread(at.x) << 2 | spread(at.y) << 1 | spread(at.z);
        m_values[item] = code << 32 | static_cast<std::uint32_t>(item);
    }
    void sort();

    int size() const { return static_cast<int>(m_values.size()); }
    int item(int position) const { return static_cast<int>(m_values[position] & 0xFFFFFFFF); }
    /// The cell of the item at a position; each bit halves space once more.
    std::uint32_t code(int position) const { return static_cast<std::uint32_t>(m_values[position] >> 32); }

private:
    /// Ten bits with two zeros between them.
    static std::uint32_t spread(float cell) {
        std::uint32_t x = cell > 0 && cell < 1024 ? static_cast<std::uint32_t>(cell) : 0;
        x = (x | x << 16) & 0x030000FF;
        x = (x | x << 8) & 0x0300F00F;
        x = (x | x << 4) & 0x030C30C3;
        return (x | x << 2) & 0x09249249;
    }

    vec3f m_min;
    float m_scale;
    buffer<std::uint64_t> m_values;
};

}  // namespace ml
