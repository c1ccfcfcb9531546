/*
 * Reduces a mesh towards a number of triangles and points without letting further triangles cross.
 * One full reduction of a copy is tried first and kept if it adds no crossing. Otherwise the work
 * starts again from the given mesh in halving steps, where points near new crossings are marked as
 * corners before a step is repeated. Crossings that the given mesh had are put up with.
 */
#include "VexelCAD/library/remesh/thin_out.h"

#include <algorithm>
#include <optional>

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/remesh/untangled.h"

namespace ml::csg {
namespace {

/// Thins a mesh out in steps. Each can hold what the one before has left near a wall, however coarse that is by now.
class stepwise {
public:
    // The given mesh's crossings are found once, before any step, so every step is judged against
    // the start and not against the step before.
    stepwise(edit_mesh& mesh, const quadric_decimate_params& params, Job& job)
        : m_mesh(mesh), m_params(params), m_job(job), m_given(find_tangles(mesh, job)) {}

    Result<bool> run() {
        while (true) {
            // Halves, but not to below the target: from 1000 triangles to 100 the steps aim at
            // 500, 250, 125 and 100.
            const long triangles = std::max<long>(m_params.triangles, m_mesh.triangle_count() / 2);
            const long points = std::max<long>(m_params.points, m_mesh.point_count() / 2);
            const bool last = triangles == m_params.triangles && points == m_params.points;
            const long before = m_mesh.triangle_count();
            const auto reached = step(triangles, points);
            // `!reached` is an error. A step that gives up returns false as its value and leaves
            // the mesh's count as it was, so the last condition ends the loop.
            if (!reached || last || m_mesh.triangle_count() == before) return reached;
        }
    }

private:
    Result<bool> step(long triangles, long points) {
        constexpr int Attempts = 8;
        quadric_decimate_params params = m_params;
        params.triangles = triangles;
        params.points = points;
        std::optional<rtree::points> places;
        for (int attempt = 1; attempt <= Attempts; ++attempt) {
            // A tangled attempt is thrown away with this copy; what stays for the next one are the
            // corner marks in m_mesh.
            edit_mesh fewer = m_mesh;
            const auto reached = quadric_decimate(fewer, params, m_job);
            if (!reached) return reached;
            fewer.compact();
            const std::vector<tangle> found = new_tangles(find_tangles(fewer, m_job), m_given);
            if (m_job.IsCancelled()) return Cancelled();
            if (found.empty()) {
                m_mesh = std::move(fewer);
                return reached;
            }
            // One tree lasts for the whole step, because m_mesh keeps its points until an attempt
            // succeeds.
            if (!places) places.emplace(m_mesh.points);
            // The reach grows with the attempts: around a triangle of size 2, points within 2 are
            // held first, and within 6 at the third.
            for (const tangle& t : found)
                for (const int near : places->within(t.place, t.size * static_cast<float>(attempt)))
                    m_mesh.flags[near] |= edit_mesh::corner;
        }
        return false;
    }

    edit_mesh& m_mesh;
    const quadric_decimate_params& m_params;
    Job& m_job;
    const std::vector<tangle> m_given;
};

}  // namespace

Result<bool> thin_out(edit_mesh& mesh, const quadric_decimate_params& params, Job& job) {
    edit_mesh fewer = mesh;
    const auto reached = quadric_decimate(fewer, params, job);
    if (!reached) return reached;
    fewer.compact();
    const std::vector<tangle> found = find_tangles(fewer, job);
    if (job.IsCancelled()) return Cancelled();
    // The given mesh is searched only once the result has crossings that it might explain.
    if (found.empty() || new_tangles(found, find_tangles(mesh, job)).empty()) {
        mesh = std::move(fewer);
        return reached;
    }
    return stepwise(mesh, params, job).run();
}

}  // namespace ml::csg
