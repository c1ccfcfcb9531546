/*
 * Builds a surface from points with normals by solving for a smooth field that is negative inside
 * and zero at the surface. Read gathers unit normals and extra samples from large triangles, and
 * LayOut picks a grid to suit their density. The class evidence then averages what the samples say
 * about nearby cubes, from which PoissonReconstruction sets a pull and a hold for each cube. After
 * the solve the zero level becomes a mesh, stray pieces are dropped, and the output is written as
 * the very last step.
 */
#include "VexelCAD/library/volume/xPoissonReconstruction.h"

#include <vtkImageData.h>

#include <atomic>
#include <cmath>
#include <set>

#include "VexelCAD/library/mesh/ValidPlaces.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/grid.h"
#include "VexelCAD/library/volume/smooth_field.h"

using ml::vec3d;
using ml::vec3f;

namespace xPoissonReconstruction {
namespace {

constexpr double Reach = 2.5;  // of a point, in cubes

// The two lists run in step, with one normal for each point. Normals have length 1, or 0 where
// none was usable.
struct samples {
    std::vector<vec3f> points, normals;
};

/// Large triangles say more than their corners do.
void AddFromTriangles(xPolyData* mesh, samples& to) {
    const auto points = mesh->Points();
    ml::box3f box;
    for (const vec3f& p : points) box.add(p);
    // The spacing of added samples: a 150th of the diagonal of the box around all points.
    const float step = length(box.max - box.min) / 150;
    for (const auto& ids : mesh->Triangles()) {
        // In rows across it, from the tip above its shortest side.
        const auto side = [&](int k) { return distance2(points[ids[(k + 1) % 3]], points[ids[(k + 2) % 3]]); };
        // side(k) is the squared length of the side facing corner k, so the tip is the corner that
        // faces the shortest side. Taking the other two in cyclic order keeps the winding, and
        // with it the direction of the normal.
        const int tip = side(0) <= side(1) && side(0) <= side(2) ? 0 : side(1) <= side(2) ? 1 : 2;
        const vec3f &p = points[ids[tip]], u = points[ids[(tip + 1) % 3]] - p, v = points[ids[(tip + 2) % 3]] - p;
        const vec3f normal = normalized(cross(u, v));
        const int rows = static_cast<int>(std::max(length(u), length(v)) / step);
        // A triangle less than two steps long is described well enough by its corners, and one
        // without area has no normal to give.
        if (rows < 2 || !(length(normal) > 0)) continue;
        for (int i = 0; i < rows; ++i) {
            const float down = (static_cast<float>(i) + 0.5f) / static_cast<float>(rows);
            // Rows widen away from the tip, and so does their number of samples. With 4 rows and a
            // far side of 4 steps, `down` is 0.125, 0.375, 0.625 and 0.875, which gives 1, 2, 3
            // and 4 samples.
            const int across = 1 + static_cast<int>(length(v - u) * down / step);
            for (int k = 0; k < across; ++k) {
                const float part = (static_cast<float>(k) + 0.5f) / static_cast<float>(across);
                to.points.push_back(p + (u + (v - u) * part) * down);
                to.normals.push_back(normal);
            }
        }
    }
}

/// Cubes that cover the points, as many as possible along the longest side, but so that there is about one point for
/// every four of those at the surface.
ml::voxel::grid LayOut(std::span<const vec3f> points, const TParams& params) {
    ml::box3f box;
    for (const vec3f& p : points) box.add(p);
    const vec3d middle(box.center()), size(box.max - box.min);
    const double longest = std::max({size.x, size.y, size.z}) * std::max(params.scale, 1.f);
    constexpr int Coarse = 32;
    // The coarse cubes that hold points measure how much surface there is, whatever its shape.
    std::set<std::array<int, 3>> taken;
    for (const vec3f& p : points) {
        const auto cube = [&](int axis) { return static_cast<int>(std::floor(p[axis] * Coarse / longest)); };
        taken.insert({cube(0), cube(1), cube(2)});
    }
    // The number of cubes at a surface grows with the square of the resolution. For 10000 points
    // in 1000 coarse cubes the aim is 40 times as many cubes, so the side becomes 32 * sqrt(40),
    // about 202.
    const double most = Coarse * std::sqrt(4. * static_cast<double>(points.size()) / static_cast<double>(taken.size()));
    // The depth is limited to 5 to 9, so the side lies between 32 and 512.
    const int side = static_cast<int>(std::clamp<double>(most, Coarse, 1 << std::clamp(params.depth, 5, 9)));
    // Eight cubes of the side are kept back as a margin, four at each end; a side of 202 leaves
    // 194 for the points.
    const double cube = longest / (side - 8);
    // Room for what bulges out where points are missing. Flat scans need as much below as beside them: outside would
    // press what closes them up against their surface.
    const double room = longest - std::max({size.x, size.y, size.z});
    std::array<int, 3> cubes;
    vec3d origin;
    for (int k = 0; k < 3; ++k) {
        const int needed = static_cast<int>(std::ceil((size[k] + room) / cube)) + 8;
        // Rounds up to a multiple of 16, at least 16: 202 becomes 208.
        cubes[k] = std::max(16, (needed + 15) / 16 * 16);
        // The origin is the centre of the first cube, so there are cubes - 1 steps from the first
        // to the last, half of them on each side of the middle.
        origin[k] = middle[k] - (cubes[k] - 1) * cube / 2;
    }
    return {cubes, origin, {cube, cube, cube}};
}

/// What the points say of the cubes near them: their distance to the surface and its normal, in cubes. Sums are whole
/// numbers, so that the order in which threads add doesn't matter. Worth nothing after a cancel.
class evidence {
public:
    // Goes over the samples twice: first to mark the cubes they reach, then to add up five sums
    // for each of these. Memory for sums thus grows with the surface, not with the whole grid.
    evidence(const ml::voxel::grid& g, const samples& from, const Job& job) : m_grid(g), m_job(job) {
        m_index.resize(g.count());
        ml::alg::parallel_fill(m_index, 0);
        each(from, [&](long cube, std::size_t, const vec3d&) {
            std::atomic_ref(m_index[cube]).store(1, std::memory_order_relaxed);
        });
        // Turns marks into numbers: 0, 1, 1, 0, 1 becomes 0, 0, 1, 2, 2 with a count of 3. A cube
        // was marked if the number after it is larger, so the marks themselves need not be kept.
        const long count = ml::alg::exclusive_sum(m_index.data(), g.count());
        // One spare set of sums, because unmarked cubes after the last marked one have the number
        // `count`, and at() forms a pointer there.
        m_sums.resize(5 * (count + 1));
        ml::alg::parallel_fill(m_sums, 0LL);
        each(from, [&](long cube, std::size_t point, const vec3d& apart) {
            const vec3d n(from.normals[point]);
            // The weight falls smoothly from 1 at the point to 0 at Reach; at half of it, 1.25
            // cubes away, it is 0.75 * 0.75 = 0.5625. The product of normal and `apart` is the
            // height above the point's tangent plane, positive outside.
            const double near = 1 - dot(apart, apart) / (Reach * Reach), weight = near * near;
            const double values[]{weight, weight * dot(n, apart), weight * n.x, weight * n.y, weight * n.z};
            for (int k = 0; k < 5; ++k)
                std::atomic_ref(m_sums[5L * m_index[cube] + k])
                    .fetch_add(std::llround(values[k] * Unit), std::memory_order_relaxed);
        });
    }
    struct place {
        double weight, distance;
        vec3d normal;
    };
    place at(long cube) const {
        const long long* const sum = &m_sums[5L * m_index[cube]];
        // The last cube has no successor to compare with, so the size of the sums stands in for
        // it: the test comes down to its number being below the count.
        const bool has = cube + 1 < m_grid.count() ? m_index[cube + 1] > m_index[cube]
                                                   : 5L * (m_index[cube] + 1) < static_cast<long>(m_sums.size());
        // The weight of a marked cube can still round to 0, which must not become a divisor. The
        // empty result leads to neither hold nor pull.
        if (!has || sum[0] == 0) return {};
        const double weight = static_cast<double>(sum[0]);
        const vec3d n(static_cast<double>(sum[2]), static_cast<double>(sum[3]), static_cast<double>(sum[4]));
        // Unit cancels out in distance and normal. The normal is a plain average and is not
        // stretched back to length 1, so samples that disagree give a weaker direction.
        return {weight / Unit, static_cast<double>(sum[1]) / weight, n / weight};
    }

private:
    static constexpr double Unit = 1 << 24;

    template <class Use>
    void each(const samples& from, Use&& use) {
        ml::alg::parallel_for(
            static_cast<long>(from.points.size()),
            [&](long i) {
                // Skips the remaining points, which leaves the sums incomplete, so the caller has
                // to check the job before using them.
                if (m_job.IsCancelled()) return;
                vec3d p;
                int low[3], high[3];
                for (int k = 0; k < 3; ++k) {
                    // From here on in cubes: with origin 1 and spacing 0.5, a point at 3.2 lies at
                    // 4.4 and reaches cubes 2 to 6. Clamping to the grid keeps the index valid.
                    p[k] = (from.points[i][k] - m_grid.origin[k]) / m_grid.spacing[k];
                    low[k] = std::max(0, static_cast<int>(std::ceil(p[k] - Reach)));
                    high[k] = std::min(m_grid.size[k] - 1, static_cast<int>(std::floor(p[k] + Reach)));
                }
                for (int z = low[2]; z <= high[2]; ++z)
                    for (int y = low[1]; y <= high[1]; ++y)
                        for (int x = low[0]; x <= high[0]; ++x) {
                            const vec3d apart = vec3d(x, y, z) - p;
                            if (dot(apart, apart) < Reach * Reach)
                                use(m_grid.index(x, y, z), static_cast<std::size_t>(i), apart);
                        }
            },
            256);
    }

    ml::voxel::grid m_grid;
    const Job& m_job;
    ml::buffer<int> m_index;
    ml::buffer<long long> m_sums;
};

/// The distance as the field has it: exact at the surface, even beyond the reach of points.
double Level(double distance) {
    const double d = std::clamp(distance / Reach, -1., 1.);
    // Rises with slope 1 at the surface and levels off at Reach: 1.25 cubes give about 1.15, and
    // 2.5 or more give 1.67.
    return Reach * (d - d * d * d / 3);
}
// The derivative of Level, so the two must change together; otherwise pull and hold would ask for
// different fields.
double Slope(double distance) {
    const double d = std::clamp(distance / Reach, -1., 1.);
    return 1 - d * d;
}

Result<samples> Read(xPolyData* input) {
    if (!input || !input->HasPoints())
        return Fail(Failure::Kind::BadInput, "There are no points to lay a surface through.");
    if (!ml::have_valid_places(input->Points()))
        return Fail(Failure::Kind::BadInput, "Some of the points have no valid place.");
    samples from{{input->Points().begin(), input->Points().end()}, {}};
    // Normals are computed on a shallow copy, so that the input doesn't gain any. Points without
    // polygons must bring their own.
    const xPolyDataPtr own = MakePolyData();
    own->ShallowCopy(input);
    if (!own->HasPointNormals() && own->HasPolys()) own->ComputeNormals(false);
    const auto* const normals = reinterpret_cast<const vec3f*>(own->GetPointNormalsPointer());
    if (!normals) return Fail(Failure::Kind::BadInput, "The points don't tell which side of them is outside.");
    from.normals.assign(normals, normals + from.points.size());
    for (std::size_t i = 0; i < from.points.size(); ++i) {
        const float size = length(from.normals[i]);
        // A point with a zero normal still adds weight, but neither distance nor direction.
        from.normals[i] = size > 0 && std::isfinite(size) ? from.normals[i] / size : vec3f();
    }
    // Must come after the normals are read, because their number is taken from the size of
    // from.points, which grows here.
    if (input->HasPolys()) AddFromTriangles(input, from);
    return from;
}

/// Drops pieces that no point lies at: bubbles between points that contradict each other.
void DropBubbles(xPolyData* surface, std::span<const vec3f> points, float cube) {
    const auto triangles = surface->Triangles();
    std::vector<int> labels(surface->Points().size());
    ml::graph::detail::disjoint_sets sets(static_cast<int>(labels.size()));
    for (const auto& [a, b, c] : triangles) {
        // Two unions join all three corners, so a piece is whatever hangs together through shared
        // points.
        sets.unite(static_cast<int>(a), static_cast<int>(b));
        sets.unite(static_cast<int>(b), static_cast<int>(c));
    }
    std::vector<unsigned char> met(ml::graph::detail::number_components(sets, labels.data()));
    if (met.size() < 2) return;
    const auto tree = surface->polygon_tree();
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        // Only the nearest triangle within one cube's edge is credited, so a piece is kept if at
        // least one sample finds it closest.
        if (const auto nearest = tree->closest(points[i], cube * cube))
            std::atomic_ref(met[labels[triangles[nearest.id][0]]]).store(1, std::memory_order_relaxed);
    });
    std::vector<unsigned char> used(labels.size()), kept(triangles.size());
    for (std::size_t i = 0; i < used.size(); ++i) used[i] = met[labels[i]];
    // One corner is enough, since a triangle lies within a single piece.
    for (std::size_t i = 0; i < kept.size(); ++i) kept[i] = used[triangles[i][0]];
    ml::vtk::poly::subset_polys(surface, surface, ml::alg_r::mapping_from_mask(kept),
                                ml::alg_r::mapping_from_mask(used), false);
}

}  // namespace

Status PoissonReconstruction(xPolyData* input, xPolyData* output, const TParams& params, Job& job) {
    const auto from = Read(input);
    if (!from) return tl::unexpected(from.error());
    // Samples added from large triangles count too, so a mesh with few corners can pass.
    if (from->points.size() < 10) return Fail(Failure::Kind::BadInput, "There are too few points for a surface.");
    const ml::voxel::grid grid = LayOut(from->points, params);
    if (job.IsCancelled()) return Cancelled();

    ml::voxel::smooth_field field(grid.size, static_cast<float>(Level(Reach)));
    {
        // Lives only in this block, so its tables are freed before the solve.
        const evidence known(grid, *from, job);
        if (job.IsCancelled()) return Cancelled();
        const long steps[]{1, grid.size[0], 1L * grid.size[0] * grid.size[1]};
        ml::alg::parallel_for(
            1L * grid.size[1] * grid.size[2],
            [&](long row) {
                const int y = static_cast<int>(row % grid.size[1]), z = static_cast<int>(row / grid.size[1]);
                for (int x = 0; x < grid.size[0]; ++x) {
                    const long i = row * grid.size[0] + x;
                    const auto here = known.at(i);
                    const int place[]{x, y, z};
                    const auto wanted = [&](const evidence::place& p, int axis) {
                        return p.normal[axis] * Slope(p.distance);
                    };
                    // The wanted slopes to both sides of each axis.
                    double pull = 0;
                    for (int axis = 0; axis < 3; ++axis) {
                        // The mean slope wanted on the near side counts for, that on the far side
                        // against. Slopes of 1, 1, 1 along an axis cancel out, while 1, 1, 0 leave
                        // 1 - 0.5 = 0.5. At the edge of the grid the missing side is left out.
                        if (place[axis] > 0) pull += (wanted(known.at(i - steps[axis]), axis) + wanted(here, axis)) / 2;
                        if (place[axis] + 1 < grid.size[axis])
                            pull -= (wanted(known.at(i + steps[axis]), axis) + wanted(here, axis)) / 2;
                    }
                    // Capped at 1, so that densely sampled places don't hold harder than others.
                    // With a pointWeight of 4 and a weight of 0.5 the hold is 2, and a distance of
                    // 1.25 then adds 2 * 1.15 to the pull.
                    const double hold = params.pointWeight * std::min(here.weight, 1.);
                    field.hold()[i] = static_cast<float>(hold);
                    field.pull()[i] = static_cast<float>(pull + hold * Level(here.distance));
                }
            },
            16);
    }
    job.Report(0.3);
    if (!field.solve(1e-3f, job)) return Cancelled();
    job.Report(0.9);

    vtkNew<vtkImageData> volume;
    volume->SetDimensions(grid.size.data());
    volume->SetOrigin(grid.origin.x, grid.origin.y, grid.origin.z);
    volume->SetSpacing(grid.spacing.x, grid.spacing.y, grid.spacing.z);
    volume->AllocateScalars(VTK_FLOAT, 1);
    ml::alg::parallel_copy(field.values().data(), field.count(), static_cast<float*>(volume->GetScalarPointer()));
    const xPolyDataPtr surface = MakePolyData();
    // Level 0 is the surface, and values below it are inside because the distances grow along the
    // outward normals.
    xVolumeLibrary::MeshReconstruct(volume, 0, surface.get(), xVolumeLibrary::Inside::Below);
    DropBubbles(surface.get(), from->points, static_cast<float>(grid.spacing.x));
    // Checked after the bubbles are gone, since that step removes everything if no sample lies
    // near any piece.
    if (!surface->HasPolys()) return Fail(Failure::Kind::NoResult, "The points don't form a surface.");
    if (job.IsCancelled()) return Cancelled();
    output->ShallowCopy(surface.get());
    return {};
}

}  // namespace xPoissonReconstruction
