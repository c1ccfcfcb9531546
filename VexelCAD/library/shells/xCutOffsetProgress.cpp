/*
 * Changes voxel values in place so that a shell ends at a mesh. Execute folds the values if asked,
 * settles on a start voxel, labels the shell, floods it from that voxel with the mesh as walls,
 * then raises and smooths values by the labels. Later steps read what earlier ones left in the
 * labels and voxels, so their order matters. The offsets and the start are references, so folding
 * and the search change the caller's variables too.
 */
#include "VexelCAD/library/shells/xCutOffsetProgress.h"

#include <limits>

#include "VexelCAD/library/curves/numbers/Numbers.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/shells/shell_cut.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/xUtil.h"
#include "foundation/log/xLog.h"

namespace {

using namespace ml::voxel;
using ml::vec3d;
using ml::vec3f;

/// The point of the mesh whose voxel comes nearest to the middle of the shell; -1 when none lies in it.
template <class V>
int PointInShell(vtkImageData* volume, const V* voxels, std::span<const vec3f> points, float lower, float upper) {
    const grid g(volume);
    const double middle = double{lower + upper} * 0.5;
    double best = std::numeric_limits<double>::max();
    int found = -1;
    for (std::size_t i = 0; i < points.size(); ++i) {
        int index[3];
        if (!xVolumeLibrary::Point2Index(volume, &points[i].x, index)) continue;
        const auto value = static_cast<double>(voxels[g.index(index[0], index[1], index[2])]);
        const double score = upper == 0 ? value : std::abs(middle - value);
        if (score < best) {
            best = score;
            found = static_cast<int>(i);
        }
    }
    // The best point must still lie in the shell. For offsets 1 and 3 the middle is 2, so a score
    // up to 1 passes, which means values from 1 to 3. Without a usable point `best` is still the
    // largest double, which gives -1.
    return best > (upper == 0 ? 0 : double{upper} - middle) ? -1 : found;
}

/// The mean direction of the surface within 1 mm of a point.
vec3f NormalAround(xPolyData* mesh, int point) {
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const auto neighbours = mesh->point_point_connectivity();
    const auto around = mesh->point_poly_connectivity();
    // Both the result and the queue of a breadth-first walk along edges. It grows inside the loop,
    // hence the index instead of iterators.
    std::vector<int> near{point};
    std::vector<bool> seen(points.size());
    seen[point] = true;
    vec3f sum;
    for (std::size_t head = 0; head < near.size(); ++head) {
        for (const int t : (*around)[near[head]]) {
            const auto& [a, b, c] = triangles[t];
            sum += normalized(cross(points[b] - points[a], points[c] - points[a]));
        }
        for (const int next : (*neighbours)[near[head]]) {
            // The distance is squared and runs straight from the start point, but the walk follows
            // edges, so a close sheet that isn't connected adds nothing.
            if (seen[next] || distance2(points[next], points[point]) > 1) continue;
            seen[next] = true;
            near.push_back(next);
        }
    }
    return normalized(sum);
}

TSeed SeedAt(vtkImageData* volume, vec3d place) {
    TSeed seed;
    xVolumeLibrary::Point2Index(volume, &place.x, seed.index);
    xVolumeLibrary::Index2Point(volume, seed.index, seed.point);
    return seed;
}

bool IsSet(const TSeed& seed) {
    return seed.index[0] != -1 || seed.index[1] != -1 || seed.index[2] != -1;
}

}  // namespace

void xCutOffsetProgress::Execute() {
    m_lastInside = Unset();
    if (!m_mesh || !m_mesh->HasPointsPolys() || !m_volume) return;
    const auto cut = [this]<class V>(V* voxels) {
        if (!voxels || m_volume->GetNumberOfScalarComponents() != 1) return;
        const grid g(m_volume);
        if (m_fold) {
            // With offsets 1 and 3 the middle is 2: a value of 1.5 becomes 0.5 and the offsets
            // become -1 and 1. Integer voxel types lose the fraction.
            const double middle = double{m_lower + m_upper} * 0.5;
            ml::alg::parallel_for(g.count(), [&](long i) {
                voxels[i] = static_cast<V>(std::abs(static_cast<double>(voxels[i]) - middle));
            });
            m_upper = static_cast<float>(m_upper - middle);
            m_lower = static_cast<float>(m_lower - middle);
        }
        if (!IsSet(m_start)) {
            const int point = PointInShell<V>(m_volume, voxels, m_mesh->Points(), m_lower, m_upper);
            if (point < 0) {
                logging::xGlobalLogger::GetLogger()->WriteString("xCutOffsetProgress::Outside");
                return;
            }
            // Twice the mean voxel width, 0.6 for spacings of 0.2, 0.2 and 0.5, takes the start
            // off the wall. It follows the normal, so the side that the normals point to is kept.
            const double step = 2 * (g.spacing.x + g.spacing.y + g.spacing.z) / 3;
            m_start = SeedAt(m_volume, vec3d(m_mesh->Points()[point]) + vec3d(NormalAround(m_mesh, point)) * step);
        }
        // The step off the surface, or a start from the caller, may lie outside the volume, and
        // the index goes straight into g.index below.
        for (int k = 0; k < 3; ++k) m_start.index[k] = std::clamp(m_start.index[k], 0, g.size[k] - 1);

        shell_cut<V> shell(g, voxels, m_lower, m_upper);
        ml::buffer<cut_label> labels(g.count());
        shell.label(labels);
        const long start = g.index(m_start.index[0], m_start.index[1], m_start.index[2]);
        const auto behind = flood(g, mesh_walls(g, m_mesh->Points(), m_mesh->Triangles()), start, labels, m_job);
        if (!behind || m_job.IsCancelled()) return;

        const auto [passes, radius] =
            xMathLibrary::SmoothValueIterationsKernelMapping(m_smoothing, 0, 10, 0, 10, 1, 7, 1.1, 2.5);
        mark_bands(g, std::max(radius, 2), labels);
        const auto tree = m_mesh->polygon_tree();
        shell.raise(labels, block_search(*tree, m_mesh->Points(), m_mesh->Triangles()));
        for (int pass = 0; pass < passes && radius > 0 && !m_job.IsCancelled(); ++pass) {
            grow_smoothed(g, labels);
            shell.blur(labels, radius);
        }
        const long increments[3]{1, g.size[0], 1L * g.size[0] * g.size[1]};
        // A flat voxel index, taken apart from the slowest axis to the fastest. In a grid of 10 x
        // 20 x 5, 437 gives 2 for z, then 37 / 10 = 3 for y and 7 for x.
        const long edge = shell.edge_of_rest(*behind);
        m_lastInside.index[2] = static_cast<int>(edge / increments[2]);
        m_lastInside.index[1] = static_cast<int>(edge % increments[2] / increments[1]);
        m_lastInside.index[0] = static_cast<int>(edge % increments[1]);
        xVolumeLibrary::Index2Point(m_volume, m_lastInside.index, m_lastInside.point);
    };
    xUtil::ExecuteOnCastScalarPointerWithArgs(cut, m_volume);
}
