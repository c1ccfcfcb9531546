/*
 * Turns a mesh into one that solid operations can take, by a chain of repairs that each run only
 * while the surface is still open: borders first, then directions, then small holes. Once it is
 * closed, parts that face inwards without reason are turned and a body that crosses itself is
 * united. The mender works on its own copy of the triangles and reads the points from the mesh, so
 * that mesh has to outlive it. A mesh that needed nothing goes into a short memory shared by the
 * whole program, which lets the next call return at once.
 */
#include "VexelCAD/library/boolean/mend.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/boolean/mesh_data.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/library/ml/weld.h"
#include "VexelCAD/library/remesh/borders.h"

namespace ml::csg {
namespace {

using exact::edge_balance;

// A closed rim repeats its first point, so 6 edges are 7 entries.
constexpr std::size_t PinholeEdges = 6;
/// How much of its part's area a pinhole may take. One missing triangle leaves no doubt, even on a coarse body.
constexpr double PinholeArea = 0.1, TriangleArea = 0.25;

/// A mesh whose equal points have one number, and what becomes of its triangles.
class mender {
public:
    // A mesh that is closed by its own numbers keeps them. Only otherwise do points at the same
    // place get one number, since a seam of doubled points looks like a border.
    explicit mender(xPolyData* mesh) : m_points(mesh->Points()) {
        const auto triangles = mesh->Triangles();
        m_triangles.assign(triangles.begin(), triangles.end());
        m_closed = exact::balance_of(m_triangles).closed();
        if (m_closed) return;
        const buffer<int> same = equal_points(m_points);
        alg::parallel_for(static_cast<long>(m_triangles.size()), [&](long i) {
            for (long long& id : m_triangles[i]) id = same[id];
        });
        m_closed = exact::balance_of(m_triangles).closed();
    }

    bool is_closed() const { return m_closed; }
    std::span<const triangle_ids> triangles() const { return m_triangles; }

    bool mend_borders();
    bool align();
    bool close_pinholes();
    bool face_outward();
    /// The parts as meshes, when they are many and none is a hollow.
    std::vector<xPolyDataPtr> solid_parts(xPolyData* mesh) const;

private:
    int count() const { return static_cast<int>(m_triangles.size()); }
    vec3d corner(int triangle, int k) const { return vec3d(m_points[m_triangles[triangle][k]]); }
    vec3d area(int triangle) const {
        const vec3d a = corner(triangle, 0);
        return cross(corner(triangle, 1) - a, corner(triangle, 2) - a) / 2;
    }
    void turn(int triangle) { std::swap(m_triangles[triangle][1], m_triangles[triangle][2]); }
    int label(std::vector<int>& labels) const;
    double winding(const std::vector<int>& labels, int part, const vec3d& at) const;

    std::span<const vec3f> m_points;
    std::vector<triangle_ids> m_triangles;
    bool m_closed = false;
};

bool mender::mend_borders() {
    bool changed = false;
    for (const auto& mend : {&drop_fins, &sew_cracks})
        if (std::vector<triangle_ids> mended = mend(m_points, m_triangles); !mended.empty()) {
            m_triangles = std::move(mended);
            changed = true;
        }
    if (changed) m_closed = exact::balance_of(m_triangles).closed();
    return changed;
}

/// Makes neighbours face the same way: the way of most of the area. A surface with one side only stays as it is.
bool mender::align() {
    const topology::point_poly_connectivity around(m_triangles, static_cast<int>(m_points.size()));
    const auto across = topology::compute_polygon_half_edges(m_triangles, around);
    // Neighbours face alike when they run their shared edge in opposite directions, as (0, 1, 2)
    // and (1, 0, 3) do with the edge between 0 and 1.
    const auto agree = [&](int triangle, int k, int other) {
        const auto from = m_triangles[triangle][k], to = m_triangles[triangle][(k + 1) % 3];
        for (int i = 0; i < 3; ++i)
            if (m_triangles[other][i] == to && m_triangles[other][(i + 1) % 3] == from) return true;
        return false;
    };
    const bool fine = alg::parallel_reduce(
        count(), true,
        [&](long begin, long end, bool all) {
            for (int i = static_cast<int>(begin); i < end && all; ++i)
                for (int k = 0; k < 3; ++k) all = all && (across[i][k] < 0 || agree(i, k, across[i][k]));
            return all;
        },
        [](bool a, bool b) { return a && b; });
    if (fine) return false;

    enum : unsigned char { unseen, kept, turned };
    std::vector<unsigned char> state(m_triangles.size());
    std::vector<int> part;
    bool changed = false;
    for (int start = 0; start < count(); ++start) {
        if (state[start] != unseen) continue;
        part.assign(1, start);
        state[start] = kept;
        bool twoSided = true;
        double balance = 0;
        for (std::size_t i = 0; i < part.size(); ++i) {
            const int triangle = part[i];
            balance += state[triangle] == kept ? length(area(triangle)) : -length(area(triangle));
            for (int k = 0; k < 3; ++k) {
                const int other = across[triangle][k];
                if (other < 0) continue;
                // A neighbour that agrees gets the same state as this triangle, one that doesn't
                // gets the other state. If this one is turned and they disagree, the neighbour is
                // kept.
                const unsigned char wanted = agree(triangle, k, other) == (state[triangle] == kept) ? kept : turned;
                if (state[other] == unseen) {
                    state[other] = wanted;
                    part.push_back(other);
                } else if (state[other] != wanted) {
                    // Reached by two ways that want different states. The fill still goes on, so
                    // that no triangle of this surface starts another one.
                    twoSided = false;
                }
            }
        }
        if (!twoSided) continue;
        // With area 3 kept and 5 turned the balance is -2: the kept ones are then turned instead,
        // which changes less of the surface. A tie goes to the first triangle's direction.
        const unsigned char wrong = balance < 0 ? kept : turned;
        for (const int triangle : part)
            if (state[triangle] == wrong) {
                turn(triangle);
                changed = true;
            }
    }
    m_closed = changed && exact::balance_of(m_triangles).closed();
    return changed;
}

// Triangles belong to one part when points link them, so two bodies that share a single point
// number get the same label.
int mender::label(std::vector<int>& labels) const {
    graph::detail::disjoint_sets sets(static_cast<int>(m_points.size()));
    alg::parallel_for(count(), [&](long i) {
        const auto& [a, b, c] = m_triangles[i];
        sets.unite(static_cast<int>(a), static_cast<int>(b));
        sets.unite(static_cast<int>(b), static_cast<int>(c));
    });
    std::vector<int> byPoint(m_points.size());
    const int found = graph::detail::number_components(sets, byPoint.data());
    labels.resize(m_triangles.size());
    alg::parallel_for(count(), [&](long i) { labels[i] = byPoint[m_triangles[i][0]]; });
    return found;
}

bool mender::close_pinholes() {
    const topology::point_poly_connectivity around(m_triangles, static_cast<int>(m_points.size()));
    const topology::id_lists rims = topology::compute_boundary_paths(m_triangles, around);
    std::vector<int> labels;
    std::vector<double> size;
    const std::size_t before = m_triangles.size();
    for (int i = 0; i < rims.size(); ++i) {
        const auto rim = rims[i];
        if (rim.size() < 4 || rim.size() > PinholeEdges + 1 || rim.front() != rim.back()) continue;
        // Areas are summed at the first fitting rim, before any lid is added, so lids never count
        // towards the size of a part.
        if (labels.empty()) {
            size.resize(label(labels));
            for (int t = 0; t < static_cast<int>(before); ++t) size[labels[t]] += length(area(t));
        }
        std::vector<vec3f> corners;
        // The lid has to run its edges against the rim, so the rim is read backwards: 5 8 9 5
        // gives 5 9 8, and id(1) leads back to 9.
        for (std::size_t k = rim.size() - 1; k > 0; --k) corners.push_back(m_points[rim[k]]);
        std::vector<std::array<int, 3>> lid;
        geom::triangulate_polygon(corners, lid);
        const std::size_t start = m_triangles.size();
        double covered = 0;
        for (const auto& [a, b, c] : lid) {
            const auto id = [&](int k) -> long long { return rim[rim.size() - 1 - k]; };
            m_triangles.push_back({id(a), id(b), id(c)});
            covered += length(area(count() - 1));
        }
        const int beside = around[rim[0]].empty() ? -1 : around[rim[0]][0];
        // A unit cube that lacks one triangle has area 5.5 left: the lid of 0.5 is below 0.25 *
        // 5.5 and stays. If a whole face is missing, the lid of 1 is above 0.1 * 5 and is taken
        // off again.
        if (beside < 0 || covered > (lid.size() == 1 ? TriangleArea : PinholeArea) * size[labels[beside]])
            m_triangles.resize(start);
    }
    if (m_triangles.size() == before) return false;
    m_closed = exact::balance_of(m_triangles).closed();
    return true;
}

/// How often the other parts enclose a place.
double mender::winding(const std::vector<int>& labels, int part, const vec3d& at) const {
    // Adds up the signed solid angles of the triangles as seen from the place. A full turn is 4
    // pi, so an enclosing part that faces outwards gives 1 and one that faces inwards gives -1.
    // The part itself is left out because the place lies on it.
    return alg::parallel_reduce(
               count(), 0.,
               [&](long begin, long end, double sum) {
                   for (int i = static_cast<int>(begin); i < end; ++i) {
                       if (labels[i] == part) continue;
                       const vec3d a = corner(i, 0) - at, b = corner(i, 1) - at, c = corner(i, 2) - at;
                       const double x = length(a), y = length(b), z = length(c);
                       sum += 2 * std::atan2(dot(a, cross(b, c)),
                                             x * y * z + dot(a, b) * z + dot(b, c) * x + dot(c, a) * y);
                   }
                   return sum;
               },
               std::plus<>()) /
           (4 * M_PI);
}

/// Turns parts of a closed mesh that have no material behind them. A hollow inside another part faces inwards rightly.
bool mender::face_outward() {
    std::vector<int> labels;
    const int parts = label(labels);
    std::vector<double> volume(parts);
    std::vector<int> largest(parts, -1);
    std::vector<double> most(parts, -1);
    // Any origin gives a closed part the same volume; one on the mesh keeps the numbers small. The
    // sums are six times the volume, but only their sign is used.
    const vec3d origin = corner(0, 0);
    for (int i = 0; i < count(); ++i) {
        const vec3d a = corner(i, 0) - origin, b = corner(i, 1) - origin, c = corner(i, 2) - origin,
                    n = cross(b - a, c - a);
        volume[labels[i]] += dot(a, cross(b, c));
        if (const double size = dot(n, n); size > most[labels[i]]) {
            most[labels[i]] = size;
            largest[labels[i]] = i;
        }
    }
    if (std::none_of(volume.begin(), volume.end(), [](double v) { return v < 0; })) return false;
    std::vector<unsigned char> wrong(parts);
    for (int p = 0; p < parts; ++p) {
        if (largest[p] < 0) continue;
        const int t = largest[p];
        const double around = winding(labels, p, (corner(t, 0) + corner(t, 1) + corner(t, 2)) / 3.);
        // Alone and inside out: 0 + 0, turned. A hollow in a sound block: 1 + 0, kept. If block
        // and hollow are both inside out, the block gives 0 + 0 and the hollow -1 + 1, so both are
        // turned.
        wrong[p] = std::lround(around) + (volume[p] >= 0) <= 0;
    }
    // Turned only after all parts are judged, since winding() reads the triangles of the other
    // parts.
    bool changed = false;
    for (int i = 0; i < count(); ++i)
        if (wrong[labels[i]]) {
            turn(i);
            changed = true;
        }
    return changed;
}

/// The meshes seen last. No two changes have the same time.
class fit_meshes {
public:
    void add(xPolyData* mesh) {
        const std::lock_guard lock(m_mutex);
        // A ring of 64: once it is full, the newest entry takes the place of the oldest. The mesh
        // is kept as a bare address to compare, not owned and not followed later.
        m_seen[m_next++ % m_seen.size()] = {mesh, mesh->structure_mod_time()};
    }
    bool has(xPolyData* mesh) {
        const std::lock_guard lock(m_mutex);
        return std::ranges::find(m_seen, std::pair(mesh, mesh->structure_mod_time())) != m_seen.end();
    }

private:
    std::mutex m_mutex;
    std::array<std::pair<xPolyData*, vtkMTimeType>, 64> m_seen{};
    std::size_t m_next = 0;
};

fit_meshes& Fit() {
    static fit_meshes fit;
    return fit;
}

}  // namespace

void set_fit(xPolyData* mesh) {
    Fit().add(mesh);
}

void inherit_fit(xPolyData* from, xPolyData* to) {
    if (Fit().has(from)) Fit().add(to);
}

Result<xPolyDataPtr> mend(xPolyData* mesh, Job& job) {
    if (Fit().has(mesh)) return xPolyDataPtr();
    // Has to come first: mender uses the triangles' numbers as indices without a look at them.
    if (const Status sound = exact::check_numbers({{mesh->Points(), {}}, mesh->Triangles()}); !sound)
        return tl::unexpected(sound.error());
    mender work(mesh);
    bool changed = false;
    if (!work.is_closed()) changed = work.mend_borders();
    if (job.IsCancelled()) return Cancelled();
    if (!work.is_closed()) changed |= work.align();
    if (job.IsCancelled()) return Cancelled();
    if (!work.is_closed()) changed |= work.close_pinholes();
    if (job.IsCancelled()) return Cancelled();
    if (work.is_closed()) changed |= work.face_outward();
    if (job.IsCancelled()) return Cancelled();

    xPolyDataPtr mended;
    if (changed) {
        mended = MakePolyData();
        mended->ShallowCopy(mesh);
        mended->SetPolys(vtk::memory::make_polys(work.triangles()));
        mended->ClearNormals();
    }
    xPolyData* const now = mended ? mended.get() : mesh;
    if (work.is_closed() && xMeshLibrary::IsSelfIntersecting(now, job)) {
        xPolyDataPtr united = MakePolyData();
        united->ShallowCopy(now);
        const Status done = UniteOverlaps(united.get(), job);
        if (done) return united;
        // Any failure but a cancel is dropped, and what was mended so far is the answer.
        if (done.error().kind == Failure::Kind::Cancelled) return Cancelled();
    }
    // A cancelled search for crossings may have ended early, so this has to be asked before the
    // mesh is remembered.
    if (job.IsCancelled()) return Cancelled();
    if (!mended) set_fit(mesh);
    return mended;
}

}  // namespace ml::csg
