#include "VexelCAD/library/bottoms/room.h"

#include <algorithm>

#include "VexelCAD/library/bottoms/facing.h"
#include "VexelCAD/library/fit/xMillingTool.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/interpolate.h"
#include "VexelCAD/library/volume/near_surface.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

namespace {

/// The cement gap `away` from the margin: it grows over half a millimetre above the tight band.
float Gap(float away, const TMilledBottomParams& params) {
    constexpr float Transition = 0.5f, Steepness = -0.3f;
    const float x = 2 * std::clamp((away - params.TightHeight) / Transition, 0.f, 1.f) - 1;
    const float smooth = (x - Steepness * x) / (1 + Steepness - 2 * Steepness * std::abs(x));
    const float part = 0.5f * smooth + 0.5f;
    return part * params.Offset + (1 - part) * params.TightOffset;
}

/// Lets the surface go on outwards from the margin; returns its new border.
loop AddBrim(sheet& stump, const loop& margin, float width) {
    const int n = static_cast<int>(margin.size());
    std::vector<vec3f> outwards(n), rim(n);
    for (int i = 0; i < n; ++i) {
        const vec3f along = stump.points[margin[(i + 1) % n]] - stump.points[margin[(i + n - 1) % n]];
        outwards[i] = normalized(vec3f(along.y, -along.x, 0));
    }
    for (int i = 0; i < n; ++i) {
        vec3f mean;
        for (int k = -3; k <= 3; ++k) mean += outwards[(i + k + n) % n];
        rim[i] = stump.points[margin[i]] + normalized(mean) * width;
    }
    const loop border = stump.Add(rim);
    stump.Join(margin, border);
    return border;
}

}  // namespace

Result<room> room::Make(const sheet& stump, const loop& margin, std::span<const float> away,
                        const TMilledBottomParams& params, double spacing, Job& job) {
    room made;
    sheet surface = stump;
    AddBrim(surface, margin, 0.5f);  // so that distances near the margin have a sign
    std::vector<float> gap(surface.points.size(), params.TightOffset);
    for (std::size_t i = 0; i < away.size(); ++i) gap[i] = Gap(away[i], params);

    const float tolerance = params.AllowUndercuts ? params.UndercutUpTo : 0;
    const float beyond = std::max({params.Offset, params.TightOffset, 0.f});
    const float reach = std::max(3 * static_cast<float>(spacing), tolerance + 2 * static_cast<float>(spacing)) + beyond;
    ml::box3f box;
    for (const vec3f& p : stump.points) box.add(p);
    box.grow((params.ApplyTool ? params.ToolDiameter / 2 : 0) + reach + static_cast<float>(spacing));
    const vec3d size = vec3d(box.max) - vec3d(box.min);
    // Stumps are smaller than two centimetres. What isn't gets larger voxels.
    spacing = std::max(spacing, std::max({size.x, size.y, size.z}) / 600);
    made.m_voxels = vtkSmartPointer<vtkImageData>::New();
    made.m_voxels->SetDimensions(static_cast<int>(size.x / spacing) + 2, static_cast<int>(size.y / spacing) + 2,
                                 static_cast<int>(size.z / spacing) + 2);
    made.m_voxels->SetOrigin(box.min.x, box.min.y, box.min.z);
    made.m_voxels->SetSpacing(spacing, spacing, spacing);
    made.m_voxels->AllocateScalars(VTK_FLOAT, 1);

    if (const Status done = made.Measure(surface, gap, reach, job); !done) return tl::unexpected(done.error());
    made.Clear(tolerance);
    if (params.ApplyTool && params.Offset >= 0) {
        if (const Status done = made.Mill(stump, margin, away, params, job); !done) return tl::unexpected(done.error());
        made.Clear(tolerance);
    }
    return made;
}

Status room::Measure(const sheet& stump, std::span<const float> gap, float reach, Job& job) {
    const ml::voxel::grid g(m_voxels);
    auto* const values = static_cast<float*>(m_voxels->GetScalarPointer());
    ml::alg::parallel_blocks(g.count(), 1 << 16,
                             [&](long begin, long end) { std::fill(values + begin, values + end, reach); });

    const std::span<const vec3f> points = stump.points;
    const std::span<const ml::triangle_ids> triangles = stump.triangles;
    const ml::rtree::triangles tree(points, triangles);
    const facing normals(points, triangles);
    const bool done = ml::voxel::near_surface(
        tree, points, triangles, g, reach,
        [&](int x, int y, int z, float distance, int triangle) {
            const auto& t = triangles[triangle];
            const vec3f p = g.at(x, y, z), &a = points[t[0]], &b = points[t[1]], &c = points[t[2]];
            const auto nearest = ml::geom::closest_point_on_triangle(p, a, b, c);
            const vec3f up = normals.At(triangle, nearest.where);
            float free = gap[t[0]];
            if (gap[t[1]] != free || gap[t[2]] != free) {
                const float wa = length(cross(b - nearest.point, c - nearest.point)),
                            wb = length(cross(c - nearest.point, a - nearest.point)),
                            wc = length(cross(a - nearest.point, b - nearest.point)), all = wa + wb + wc;
                if (all > 0) free = (wa * gap[t[0]] + wb * gap[t[1]] + wc * gap[t[2]]) / all;
            }
            values[g.index(x, y, z)] = (dot(p - nearest.point, up) < 0 ? -distance : distance) - free;
        },
        [&](double part) {
            job.Report(0.4 * part);
            return !job.IsCancelled();
        });
    return done ? Status() : Cancelled();
}

void room::Clear(float tolerance) {
    const ml::voxel::grid g(m_voxels);
    auto* const values = static_cast<float*>(m_voxels->GetScalarPointer());
    ml::alg::parallel_for(
        g.size[1],
        [&](long y) {
            std::vector<float> lowest(g.size[0], ml::rtree::Anywhere);
            for (int z = g.size[2] - 1; z >= 0; --z) {
                float* const row = values + g.index(0, static_cast<int>(y), z);
                for (int x = 0; x < g.size[0]; ++x) {
                    lowest[x] = std::min(lowest[x], row[x]);
                    row[x] = std::min(row[x], lowest[x] + tolerance);
                }
            }
        },
        1);
}

Status room::Mill(const sheet& stump, const loop& margin, std::span<const float> away,
                  const TMilledBottomParams& params, Job& job) {
    // The tool keeps off the tight band, which would lose its fit.
    const float clearance = params.TightHeight + 0.35f;
    sheet above;
    above.points = stump.points;
    for (const auto& t : stump.triangles)
        if (std::min({away[t[0]], away[t[1]], away[t[2]]}) > clearance) above.triangles.push_back(t);
    if (above.triangles.empty()) return {};
    const xMillingTool tool{
        .Diameter = params.ToolDiameter, .Roundness = params.FlatTool ? params.ToolRoundness : 1, .Axis = {0, 0, -1}};
    // Below the margin it has all the room it needs.
    sheet whole = stump;
    const loop brim = AddBrim(whole, margin, params.ToolDiameter);
    std::vector<vec3f> foot = whole.At(brim);
    for (vec3f& p : foot) p.z -= 2 * params.ToolDiameter;
    whole.Join(brim, whole.Add(foot));
    const xPolyDataPtr surface = above.ToMesh(), body = whole.ToMesh();
    return tool.MakeRoom(m_voxels, nullptr, surface.get(), params.Offset, job, body.get());
}

float room::At(const vec3f& p) const {
    const ml::voxel::grid g(m_voxels);
    return static_cast<float>(
        ml::voxel::interpolate(g, static_cast<const float*>(m_voxels->GetScalarPointer()), vec3d(p), 1));
}

sheet room::Surface() const {
    const xPolyDataPtr surface = MakePolyData();
    xVolumeLibrary::MeshReconstruct(m_voxels, 0, surface.get(), xVolumeLibrary::Inside::Below);
    return sheet(surface.get());
}

}  // namespace crowns
