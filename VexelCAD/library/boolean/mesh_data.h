#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "VexelCAD/library/boolean/space.h"
#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/rtree.h"
#include "foundation/Result.h"

namespace ml::csg::exact {

/// What booleans need to know of a mesh, whatever the other one is. Read by any number of threads.
struct mesh_data {
    std::shared_ptr<const rtree::triangles> tree;
    /// No edge is open. Otherwise `part` numbers the connected parts, and `closed_parts` tells which of them are.
    bool closed = true;
    /// Triangles of different parts that touch or cross, when the mesh is closed.
    rtree::id_pairs touching;
    buffer<int> part;  ///< by triangle
    std::vector<unsigned char> closed_parts;

    bool is_closed(int triangle) const { return closed || closed_parts[part[triangle]]; }
};

/// Which of their own crossings meshes are divided at: a boolean of sound meshes needs none.
enum class own_crossings { none, between_parts, all };

/// Fails when a place isn't a number or farther away than any body, or when triangles name missing points.
Status check_numbers(const surface& mesh);

/// Fails when the mesh can't be used: undefined coordinates, or a closed surface whose triangles look to both sides.
/// `tree` gives one that the mesh keeps itself.
Result<mesh_data> prepare(const surface& mesh,
                          const std::function<std::shared_ptr<const rtree::triangles>()>& tree = {});

/// Whether triangles form closed surfaces: each edge is used as often in one direction as in the other. A sum of
/// random numbers that cancel out then, and else practically never.
class edge_balance {
public:
    void add(long long a, long long b, long long c) {
        const std::uint64_t fa = mix(a), fb = mix(b), fc = mix(c), ga = mix(~a), gb = mix(~b), gc = mix(~c);
        m_sum += fa * gb - ga * fb + fb * gc - gb * fc + fc * ga - gc * fa;
        m_uses ^= mix(fa * fb) ^ mix(fb * fc) ^ mix(fc * fa);
    }
    void add(const edge_balance& other) {
        m_sum += other.m_sum;
        m_uses ^= other.m_uses;
    }
    bool closed() const { return m_sum == 0; }
    /// Each edge is used an even number of times, in whatever direction.
    bool paired() const { return m_uses == 0; }

private:
    static std::uint64_t mix(std::uint64_t x) {
        x = (x ^ x >> 32) * 0xD6E8FEB86659FD93;
        x = (x ^ x >> 32) * 0xD6E8FEB86659FD93;
        return x ^ x >> 32;
    }
    std::uint64_t m_sum = 0, m_uses = 0;
};

edge_balance balance_of(std::span<const triangle_ids> triangles);

}  // namespace ml::csg::exact
