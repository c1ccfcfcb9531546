/*
 * Marks the bone as a filled body, with the soft marrow inside it, from a volume of densities.
 * Dense voxels are the walls. Voxels that see walls in nearly all of 26 directions are added,
 * which plugs openings in the shell. A flood from the air and the volume's border then finds the
 * outside, and all that it doesn't reach is bone.
 */
#include "VexelView/positioning/Marrow.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "VexelCAD/library/ml/parallel.h"

namespace positioning {
namespace {

/// Looks from each voxel in one direction and counts whether there is a wall within reach. Looks that end at the border
/// of the volume don't count.
class Look {
public:
    Look(const Voxels& voxels, const std::vector<char>& walls, std::array<int, 3> way)
        : m_size(voxels.size), m_steps(voxels.steps()), m_walls(walls), m_way(way) {
        constexpr double Reach = 15;
        const auto& s = voxels.spacing;
        // Reach in steps, so diagonal looks take fewer: at a spacing of 0.5 it is 30 along an axis
        // and 17 along a full diagonal. The limit of 250 keeps distances clear of 255, which has
        // its own meaning in a byte.
        m_most = static_cast<int>(std::min(250.0, Reach / std::hypot(way[0] * s.x, way[1] * s.y, way[2] * s.z)));
    }

    void Count(std::vector<std::uint8_t>& seen, std::vector<std::uint8_t>& missed) const {
        const long shift = m_way[0] * m_steps[0] + m_way[1] * m_steps[1] + m_way[2] * m_steps[2];
        // How far the wall is: 0 beyond the volume's border, 255 out of reach. Each voxel asks the next one on its way.
        std::vector<std::uint8_t> distance(m_walls.size());
        // Runs against the look, from the far end back, so that the next voxel's distance is final
        // before it is asked for.
        const auto ordered = [&](int axis, int i) { return m_way[axis] > 0 ? m_size[axis] - 1 - i : i; };
        const auto isLast = [&](int axis, int at) {
            return m_way[axis] != 0 && at == (m_way[axis] > 0 ? m_size[axis] - 1 : 0);
        };
        for (int k = 0; k < m_size[2]; ++k)
            for (int j = 0; j < m_size[1]; ++j)
                for (int i = 0; i < m_size[0]; ++i) {
                    const int x = ordered(0, i), y = ordered(1, j), z = ordered(2, k);
                    const long at = x + y * m_steps[1] + z * m_steps[2];
                    // The distance stays 0 here, and voxels further back inherit it until a wall
                    // comes between. They add to neither count.
                    if (isLast(0, x) || isLast(1, y) || isLast(2, z)) continue;
                    const int next = distance[at + shift];
                    // A wall next door gives 1, and each voxel further back one more. Past
                    // `m_most` it turns to 255 and stays so until another wall.
                    const int here = m_walls[at + shift] ? 1 : next == 0 || next == 255 ? next : next + 1;
                    distance[at] = static_cast<std::uint8_t>(here > m_most ? 255 : here);
                    seen[at] += here > 0 && here <= m_most;
                    missed[at] += here > m_most;
                }
    }

private:
    std::array<int, 3> m_size;
    std::array<long, 3> m_steps;
    const std::vector<char>& m_walls;
    std::array<int, 3> m_way;
    int m_most;
};

/// The same space in voxels twice as wide. Any wall in them counts, which closes small gaps.
struct Halved {
    Voxels voxels;
    std::vector<char> walls;

    Halved(const Voxels& fine, const std::vector<char>& fineWalls) : m_fine(fine.size) {
        voxels.spacing = fine.spacing * 2;
        // Rounded up, so that an odd last voxel has a place: size 5 becomes 3, and voxel 4 falls
        // into 2.
        for (int axis = 0; axis < 3; ++axis) voxels.size[axis] = (fine.size[axis] + 1) / 2;
        walls.resize(voxels.count());
        // Not parallel, since up to eight fine voxels write to the same coarse one.
        for (long i = 0; i < fine.count(); ++i) walls[Of(i)] |= fineWalls[i];
    }
    long Of(long fine) const {
        const long x = fine % m_fine[0], y = fine / m_fine[0] % m_fine[1], z = fine / m_fine[0] / m_fine[1];
        return x / 2 + voxels.size[0] * (y / 2 + voxels.size[1] * (z / 2));
    }

private:
    std::array<int, 3> m_fine;
};

/// Voxels with walls on nearly all sides.
std::vector<char> Surrounded(const Voxels& fine, const std::vector<char>& fineWalls) {
    const Halved half(fine, fineWalls);
    const Voxels& voxels = half.voxels;
    std::vector<std::array<int, 3>> ways;
    for (int z = -1; z <= 1; ++z)
        for (int y = -1; y <= 1; ++y)
            for (int x = -1; x <= 1; ++x)
                if (x != 0 || y != 0 || z != 0) ways.push_back({x, y, z});
    constexpr int Workers = 8;
    // Each worker has its own counts, so none of them needs a lock. It takes every eighth
    // direction, at most 4 of the 26, and the sums are made afterwards.
    std::vector<std::vector<std::uint8_t>> seen(Workers), missed(Workers);
    ml::alg::parallel_for(
        Workers,
        [&](long worker) {
            seen[worker].resize(voxels.count());
            missed[worker].resize(voxels.count());
            for (std::size_t i = worker; i < ways.size(); i += Workers)
                Look(voxels, half.walls, ways[i]).Count(seen[worker], missed[worker]);
        },
        1);
    std::vector<char> surrounded(voxels.count());
    ml::alg::parallel_for(voxels.count(), [&](long i) {
        int hits = 0, misses = 0;
        for (int worker = 0; worker < Workers; ++worker) {
            hits += seen[worker][i];
            misses += missed[worker][i];
        }
        // When all 26 looks count, two misses pass (24 > 16) and three don't (23 < 24). At least
        // 13 must count, so a voxel near the border isn't judged by a few looks.
        surrounded[i] = hits > 8 * misses && hits + misses > 12;
    });
    std::vector<char> result(fine.count());
    ml::alg::parallel_for(fine.count(), [&](long i) { result[i] = surrounded[half.Of(i)]; });
    return result;
}

/// All that can be reached without going through walls.
class Outside {
public:
    explicit Outside(const Voxels& voxels) : reached(voxels.count()), m_size(voxels.size), m_steps(voxels.steps()) {}

    bool IsBorder(long i) const {
        for (int axis = 0; axis < 3; ++axis)
            if (const int at = Place(i, axis); at == 0 || at == m_size[axis] - 1) return true;
        return false;
    }
    // Marks a voxel before queueing it, so it can't be entered twice and the flood ends.
    void Enter(long i, const std::vector<char>& walls) {
        if (walls[i] || reached[i]) return;
        reached[i] = 1;
        m_front.push_back(i);
    }
    void Spread(const std::vector<char>& walls) {
        while (!m_front.empty()) {
            const long i = m_front.back();
            m_front.pop_back();
            EnterNeighbours(i, walls);
        }
    }
    /// The same, but only for so many steps from what is reached already.
    void Creep(int count, const std::vector<char>& walls) {
        for (long i = 0; i < static_cast<long>(reached.size()); ++i)
            if (reached[i]) m_front.push_back(i);
        for (int step = 0; step < count; ++step)
            for (const long i : std::exchange(m_front, {})) EnterNeighbours(i, walls);
    }

    std::vector<char> reached;

private:
    int Place(long i, int axis) const { return static_cast<int>(i / m_steps[axis] % m_size[axis]); }
    void EnterNeighbours(long i, const std::vector<char>& walls) {
        for (int axis = 0; axis < 3; ++axis) {
            if (Place(i, axis) > 0) Enter(i - m_steps[axis], walls);
            if (Place(i, axis) + 1 < m_size[axis]) Enter(i + m_steps[axis], walls);
        }
    }

    std::array<int, 3> m_size;
    std::array<long, 3> m_steps;
    std::vector<long> m_front;
};

}  // namespace

std::vector<char> SolidBone(const Voxels& voxels, float threshold) {
    constexpr float Air = -500;
    std::vector<char> dense(voxels.count());
    ml::alg::parallel_for(voxels.count(), [&](long i) { dense[i] = voxels.values[i] >= threshold; });
    std::vector<char> solid = Surrounded(voxels, dense);
    // Air is kept out even when surrounded, so that hollows filled with air don't become bone.
    ml::alg::parallel_for(voxels.count(), [&](long i) { solid[i] = dense[i] || (solid[i] && voxels.values[i] > Air); });

    Outside outside(voxels);
    // Air anywhere is a start, also inside the bone, while softer voxels need a link to it or to
    // the border.
    for (long i = 0; i < voxels.count(); ++i)
        if (voxels.values[i] <= Air || outside.IsBorder(i)) outside.Enter(i, solid);
    outside.Spread(solid);
    // Dents of the surface are surrounded too, but open.
    outside.Creep(4, dense);
    for (char& voxel : outside.reached) voxel = !voxel;
    // A member isn't moved by a plain return, so this saves copying the volume.
    return std::move(outside.reached);
}

}  // namespace positioning
