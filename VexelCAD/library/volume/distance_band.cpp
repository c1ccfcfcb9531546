#include "VexelCAD/library/volume/distance_band.h"

#include <atomic>

#include "VexelCAD/library/volume/iso_surface.h"
#include "VexelCAD/library/volume/near_surface.h"

namespace ml::voxel {
namespace {

constexpr int Side = tiles::Side;

/// Measures blocks from their middle and divides only those that may hold distances between the limits. What is nearest
/// to a block's middle is a good first guess for its parts.
class measuring {
public:
    /// With a `level` only what lies nearer and what lies farther than that is certain; distances are close to it.
    measuring(const grid& g, const distance_band::surface& s, float low, float high, std::optional<float> level)
        : m_grid(g), m_low(low), m_high(high), m_level(level) {
        if (s.closed) m_inside.emplace(g, s.points, s.triangles);
    }

    /// Calls uniform(x, y, z, side, limit) for blocks that lie beyond a limit by more than `margin`, and
    /// part(x, y, z, triangle, distance) for all others of the smallest side.
    template <class Uniform, class Part>
    void divide(block_search& search, int x, int y, int z, int side, int smallest, float margin, int guess,
                Uniform&& uniform, Part&& part) const {
        const double half = (side - 1) / 2.0;
        const vec3d &o = m_grid.origin, &s = m_grid.spacing;
        const vec3f middle(vec3d(o.x + (x + half) * s.x, o.y + (y + half) * s.y, o.z + (z + half) * s.z));
        const auto around = static_cast<float>(half * length(s) * 1.00001);
        if (const float near = std::max(m_low, -m_high) - margin - around; near > 0 && guess >= 0) {
            // Nearer than both limits for sure, whatever is nearest.
            if (search.distance2_to(guess, middle) < near * near)
                return uniform(x, y, z, side, m_low > 0 ? m_low : m_high);
        }
        if (side == 1 && m_level && guess >= 0) return part(x, y, z, guess, std::sqrt(compare(search, middle, guess)));
        const float reach = std::max(std::abs(m_low), std::abs(m_high)) + margin + around;
        const auto [triangle, distance2] = search.nearest(middle, reach * reach, guess);
        const float distance = triangle < 0 ? std::numeric_limits<float>::infinity() : std::sqrt(distance2);
        if (side > 1 || triangle < 0) {
            const bool sure = distance > around, negative = sure && is_inside(x, y, z);
            const float least = negative || (!sure && m_inside) ? -distance - around : distance - around;
            const float most = negative ? around - distance : distance + around;
            if (least >= m_high + margin) return uniform(x, y, z, side, m_high);
            if (most <= m_low - margin) return uniform(x, y, z, side, m_low);
        }
        if (side == smallest) return part(x, y, z, triangle, distance);
        if (side == block_search::Side) search.enter(middle, around, distance);
        const int next = side / 2;
        for (int k = z; k < std::min(z + side, m_grid.size[2]); k += next)
            for (int j = y; j < std::min(y + side, m_grid.size[1]); j += next)
                for (int i = x; i < std::min(x + side, m_grid.size[0]); i += next)
                    divide(search, i, j, k, next, smallest, margin, triangle, uniform, part);
        if (side == block_search::Side) search.leave();
    }

    bool is_inside(int x, int y, int z) const {
        bool found = false;
        if (m_inside)
            m_inside->visit(y + 1L * m_grid.size[1] * z, [&](int begin, int end) { found |= begin <= x && x < end; });
        return found;
    }

private:
    /// The squared distance to a triangle that is almost the nearest, unless another one is nearer than the level.
    float compare(const block_search& search, const vec3f& p, int triangle) const {
        const float near2 = search.distance2_to(triangle, p), level2 = *m_level * *m_level;
        if (near2 <= level2) return near2;
        const auto [nearer, distance2] = search.nearest(p, level2, -1);
        return nearer >= 0 ? distance2 : near2;
    }

    const grid& m_grid;
    std::optional<inside_rows> m_inside;
    float m_low, m_high;
    std::optional<float> m_level;
};

/// Finds the tiles that come within `rim` of the limits, and returns a triangle near each of them. Nothing when
/// stopped.
std::optional<buffer<int>> find_tiles(const measuring& measured, const distance_band::surface& s,
                                      const std::array<int, 3>& size, float low, float rim, tiles& layout,
                                      const distance_band::go_on& proceed) {
    constexpr int Start = 4 * Side;
    // Until the tiles have their numbers, each place holds its triangle.
    layout.numbers.resize(layout.count());
    const auto set = [&](int x, int y, int z, int side, int value) {
        std::array<int, 3> end;
        for (int k = 0; k < 3; ++k) end[k] = std::min(std::array{x, y, z}[k] / Side + side / Side, layout.blocks[k]);
        for (int k = z / Side; k < end[2]; ++k)
            for (int j = y / Side; j < end[1]; ++j)
                for (int i = x / Side; i < end[0]; ++i) layout.numbers[layout.place(i, j, k)] = value;
    };
    const auto starts = [&](int axis) { return (size[axis] + Start - 1) / Start; };
    const int nx = starts(0), ny = starts(1);
    std::atomic<bool> stopped{false};
    alg::parallel_for(
        1L * nx * ny * starts(2),
        [&](long i) {
            if (stopped.load(std::memory_order_relaxed)) return;
            block_search search(s.tree, s.points, s.triangles);
            measured.divide(
                search, static_cast<int>(i % nx) * Start, static_cast<int>(i / nx % ny) * Start,
                static_cast<int>(i / nx / ny) * Start, Start, Side, rim, -1,
                [&](int x, int y, int z, int side, float limit) {
                    set(x, y, z, side, limit == low ? tiles::Below : tiles::Above);
                },
                [&](int x, int y, int z, int triangle, float) { set(x, y, z, Side, triangle); });
            if (!proceed(0)) stopped = true;
        },
        2);
    if (stopped) return std::nullopt;

    buffer<int> next(layout.count());
    alg::parallel_for(layout.count(), [&](long i) { next[i] = layout.numbers[i] >= 0; });
    const int count = alg::exclusive_sum(next.data(), layout.count());
    layout.places.resize(count);
    buffer<int> guesses(count);
    alg::parallel_for(layout.count(), [&](long i) {
        if (layout.numbers[i] < 0) return;
        layout.places[next[i]] = i;
        guesses[next[i]] = std::exchange(layout.numbers[i], next[i]);
    });
    return guesses;
}

}  // namespace

std::optional<distance_band> distance_band::measure_around(const grid& g, const surface& s, float distance,
                                                           const go_on& proceed) {
    // The surface passes between neighbours, whose distances differ by a voxel at most. But it also cuts cells of which
    // only the far corner is that near: their tiles are needed too.
    const auto reach = static_cast<float>(1.01 * std::max({g.spacing.x, g.spacing.y, g.spacing.z}));
    return build(g, s, distance - reach, distance + reach, static_cast<float>(length(g.spacing)), proceed);
}

std::optional<distance_band> distance_band::build(const grid& g, const surface& s, float low, float high, float rim,
                                                  const go_on& proceed) {
    if (!proceed(0)) return std::nullopt;
    const measuring measured(g, s, low, high, rim > 0 ? std::optional((low + high) / 2) : std::nullopt);
    distance_band band(g, low, high);
    const tiles& layout = band.m_tiles;
    const auto guesses = find_tiles(measured, s, g.size, low, rim, band.m_tiles, proceed);
    if (!guesses) return std::nullopt;

    const long count = static_cast<long>(guesses->size());
    band.m_values.resize(count * tiles::Voxels);
    std::atomic<long> done{0};
    std::atomic<bool> stopped{false};
    alg::parallel_for(
        count,
        [&](long i) {
            if (stopped.load(std::memory_order_relaxed)) return;
            float* values = &band.m_values[i * tiles::Voxels];
            const auto [x0, y0, z0] = layout.corner(layout.places[i]);
            const auto value = [&](int x, int y, int z) -> float& {
                return values[x - x0 + Side * (y - y0 + Side * (z - z0))];
            };
            std::fill_n(values, tiles::Voxels, high);  // also what lies beyond the grid
            block_search search(s.tree, s.points, s.triangles);
            measured.divide(
                search, x0, y0, z0, Side, 1, 0, (*guesses)[i],
                [&](int x, int y, int z, int side, float limit) {
                    for (int k = z; k < z + side; ++k)
                        for (int j = y; j < y + side; ++j) std::fill_n(&value(x, j, k), side, limit);
                },
                [&](int x, int y, int z, int, float distance) {
                    value(x, y, z) = std::clamp(measured.is_inside(x, y, z) ? -distance : distance, low, high);
                });
            if (++done % 64 == 0 && !proceed(static_cast<double>(done) / static_cast<double>(count))) stopped = true;
        },
        8);
    if (stopped || !proceed(1)) return std::nullopt;
    return band;
}

float distance_band::at(int x, int y, int z) const {
    const int tile = m_tiles.numbers[m_tiles.place(x / Side, y / Side, z / Side)];
    if (tile < 0) return tile == tiles::Below ? m_low : m_high;
    return m_values[tile * 1L * tiles::Voxels + x % Side + Side * (y % Side + Side * (z % Side))];
}

std::size_t distance_band::bytes() const {
    return m_values.size() * sizeof(float) + m_tiles.numbers.size() * sizeof(int) +
           m_tiles.places.size() * sizeof(long);
}

void distance_band::extract(float distance, xPolyData* out) const {
    buffer<tile_bits> below(m_tiles.places.size());
    alg::parallel_for(
        static_cast<long>(below.size()),
        [&](long i) {
            const float* values = &m_values[i * tiles::Voxels];
            for (std::uint64_t& word : below[i]) {
                word = 0;
                for (int bit = 0; bit < 64; ++bit) word |= std::uint64_t{*values++ <= distance} << bit;
            }
        },
        64);
    const auto value = [&](int tile, const std::array<int, 3>& v) -> double {
        if (v[0] < Side && v[1] < Side && v[2] < Side)
            return m_values[tile * 1L * tiles::Voxels + v[0] + Side * (v[1] + Side * v[2])];
        const auto [x, y, z] = m_tiles.corner(m_tiles.places[tile]);
        return at(x + v[0], y + v[1], z + v[2]);
    };
    // Between two neighbouring floats, so that no voxel has the very value.
    const double next = std::nextafter(distance, std::numeric_limits<float>::infinity());
    iso_surface(m_tiles, below, m_grid, (distance + next) / 2, true, value, out);
}

}  // namespace ml::voxel
