#include "VexelCAD/library/volume/creases.h"

#include <Eigen/Eigenvalues>
#include <atomic>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml::voxel {
namespace {

/// Edges of triangles that lie across a crease, from both ends.
struct link {
    int from, to;
    bool across;
    bool operator<(const link& other) const { return from != other.from ? from < other.from : to < other.to; }
};

/// Looks for the place nearest to a point in which planes meet.
class meeting {
public:
    explicit meeting(const vec3f& from) : m_from(from) {}
    void add(const vec3f& normal, const vec3f& point) {
        const Eigen::Vector3d v(normal.x, normal.y, normal.z);
        m_normals += v * v.transpose();
        m_pull += v * dot(vec3d(normal), vec3d(point) - m_from);
    }
    vec3f find() const {
        Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> axes;
        axes.computeDirect(m_normals);
        vec3d place = m_from;
        for (int k = 0; k < 3; ++k) {
            // Planes that are nearly one say nothing about the way along them.
            if (axes.eigenvalues()[k] < 0.01 * axes.eigenvalues()[2]) continue;
            const Eigen::Vector3d axis = axes.eigenvectors().col(k);
            place += vec3d(axis.data()) * (axis.dot(m_pull) / axes.eigenvalues()[k]);
        }
        return vec3f(place);
    }

private:
    vec3d m_from;
    Eigen::Matrix3d m_normals = Eigen::Matrix3d::Zero();
    Eigen::Vector3d m_pull = Eigen::Vector3d::Zero();
};

class bevels {
public:
    bevels(std::span<const vec3f> points, std::span<const vec3f> away, std::span<const triangle_ids> triangles,
           const rtree::triangles& mesh, float distance, float voxel) {
        // Between points whose directions face each other there is an edge, or just a hollow, which needs no care.
        // Blades stay as they are: their edge is so far from some points that it would become ragged.
        const auto is_across = [&](long long a, long long b) {
            const float turn = dot(away[a], away[b]);
            if (turn > 0.97f || turn < -0.3f || dot(away[b] - away[a], points[b] - points[a]) >= 0) return false;
            const auto nearest = mesh.closest((points[a] + points[b]) * 0.5f);
            return turn < 0.8f || std::abs(std::sqrt(nearest.distance2) - distance) > voxel / 12;
        };
        std::vector<unsigned char> across(triangles.size());  // a bit for each side
        alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
            for (int k = 0; k < 3; ++k) across[i] |= is_across(triangles[i][k], triangles[i][(k + 1) % 3]) << k;
        });
        for (std::size_t i = 0; i < triangles.size(); ++i) {
            if (across[i] == 0) continue;
            for (int k = 0; k < 3; ++k) {
                const int a = static_cast<int>(triangles[i][k]), b = static_cast<int>(triangles[i][(k + 1) % 3]);
                m_links.push_back({a, b, (across[i] >> k & 1) != 0});
                m_links.push_back({b, a, (across[i] >> k & 1) != 0});
            }
        }
        alg::parallel_sort(m_links.begin(), m_links.end());
        for (std::size_t i = 0; i < m_links.size(); ++i)
            if (i == 0 || m_links[i].from != m_links[i - 1].from) m_starts.push_back(static_cast<int>(i));
        m_starts.push_back(static_cast<int>(m_links.size()));
    }

    /// The points next to creases, numbered.
    int size() const { return static_cast<int>(m_starts.size()) - 1; }
    int point(int n) const { return m_links[m_starts[n]].from; }
    std::span<const link> links(int n) const {
        return std::span(m_links).subspan(m_starts[n], m_starts[n + 1] - m_starts[n]);
    }
    int number(int point) const {
        const auto at = std::partition_point(m_starts.begin(), m_starts.end() - 1,
                                             [&](int start) { return m_links[start].from < point; });
        return static_cast<int>(at - m_starts.begin());
    }

private:
    std::vector<link> m_links;
    std::vector<int> m_starts;
};

/// Moves points to new places, but leaves those where a triangle would turn over or stand up, unless hardly anything is
/// left of it.
void move_without_folds(std::span<vec3f> points, std::span<const vec3f> away, std::span<const triangle_ids> triangles,
                        std::vector<std::pair<int, vec3f>>& places, float voxel) {
    std::vector<unsigned char> moved(points.size()), folds(points.size());
    for (auto& [point, place] : places) {
        std::swap(points[point], place);
        moved[point] = 1;
    }
    const auto before = [&](int point) {
        const auto at = std::lower_bound(places.begin(), places.end(), point,
                                         [](const auto& entry, int p) { return entry.first < p; });
        return at != places.end() && at->first == point ? at->second : points[point];
    };
    const auto normal = [](const vec3f& a, const vec3f& b, const vec3f& c) { return cross(b - a, c - a); };
    for (bool folded = true; folded;) {
        alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
            const auto& t = triangles[i];
            if (!(moved[t[0]] | moved[t[1]] | moved[t[2]])) return;
            vec3f old[3];
            for (int k = 0; k < 3; ++k) old[k] = before(static_cast<int>(t[k]));
            const vec3f now = normal(points[t[0]], points[t[1]], points[t[2]]);
            const float size = length(now);
            if (size < 0.01f * voxel * voxel) return;
            // It should lie on one of the sides now.
            const bool aside = std::none_of(t.begin(), t.end(),
                                            [&](long long id) { return std::abs(dot(away[id], now)) > 0.8f * size; });
            if (!aside && dot(normal(old[0], old[1], old[2]), now) >= 0) return;
            for (const long long id : t) std::atomic_ref(folds[id]).store(1, std::memory_order_relaxed);
        });
        folded = false;
        for (const auto& [point, place] : places) {
            if (!moved[point] || !folds[point]) continue;
            points[point] = place;
            moved[point] = 0;
            folded = true;
        }
    }
}

}  // namespace

void sharpen_creases(std::span<vec3f> points, std::span<const vec3f> away, std::span<const triangle_ids> triangles,
                     const rtree::triangles& mesh, float distance, float voxel) {
    const bevels near(points, away, triangles, mesh, distance, voxel);
    const int count = near.size();
    if (count == 0) return;
    const auto foot_of = [&](const vec3f& p) {
        const vec3f foot = mesh.closest(p).point;
        return std::pair(foot, normalized(p - foot));
    };
    std::vector<vec3f> targets(count);
    std::vector<std::pair<float, int>> order(count);
    alg::parallel_for(
        count,
        [&](long n) {
            const std::span<const link> links = near.links(static_cast<int>(n));
            const vec3f from = points[links[0].from];
            order[n] = {rtree::Anywhere, static_cast<int>(n)};
            vec3f place = from;
            for (int round = 0; round < 4; ++round) {
                // On curved sides the planes are those halfway to where the crease seems to be.
                meeting planes(from);
                const auto add = [&](const vec3f& probe) {
                    const auto [foot, direction] = foot_of(probe);
                    planes.add(direction, foot + direction * distance);
                };
                const auto between = [&](int point) {
                    return round == 0 ? points[point] : (points[point] + place) * 0.5f;
                };
                if (round > 0) add(place);
                add(between(links[0].from));
                for (const link& l : links)
                    if (l.across) add(between(l.to));
                place = planes.find();
                if (ml::distance(place, from) > 1.5f * voxel) return;
            }
            const auto [foot, direction] = foot_of(place);
            if (std::abs(ml::distance(place, foot) - distance) < voxel / 10) {
                targets[n] = place;
                order[n].first = ml::distance(place, from);
            }
        },
        64);
    std::vector<float> ways(count);
    for (const auto& [way, n] : order) ways[n] = way;
    std::sort(order.begin(), order.end());

    // One end of each edge across has to move. If all of them lie on one side, no two come to the same place: so the
    // choice spreads along the crease from where the way is shortest.
    std::vector<unsigned char> moved(count);
    const auto needed = [&](int n) {
        return !moved[n] && ways[n] < rtree::Anywhere &&
               std::any_of(near.links(n).begin(), near.links(n).end(),
                           [&](const link& l) { return l.across && !moved[near.number(l.to)]; });
    };
    std::vector<int> next;
    for (const auto& [way, first] : order) {
        next.assign(1, first);
        while (!next.empty()) {
            const int n = next.back();
            next.pop_back();
            if (!needed(n)) continue;
            moved[n] = 1;
            for (const link& l : near.links(n))
                if (!l.across) next.push_back(near.number(l.to));
        }
    }
    std::vector<std::pair<int, vec3f>> places;
    for (int n = 0; n < count; ++n)
        if (moved[n]) places.emplace_back(near.point(n), targets[n]);
    move_without_folds(points, away, triangles, places, voxel);
}

}  // namespace ml::voxel
