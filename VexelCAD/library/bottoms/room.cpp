/*
 * Finds the space that a crown has to leave free around a stump, as a field of voxels that is
 * negative within that space, and turns it into a surface. Make lets the stump go on past its
 * margin, has Measure write signed distances, frees the way out with Clear, subtracts the gap, and
 * lets Mill widen the room for a tool. Surface then draws the surface at 0, and Smooth evens out
 * what the tool changed. In the voxels x is the insertion direction: Lay leads into that frame,
 * and Raise out of it.
 */
#include "VexelCAD/library/bottoms/room.h"

#include <vtkPointData.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/fit/xMillingTool.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/inside_rows.h"
#include "VexelCAD/library/volume/interpolate.h"
#include "VexelCAD/library/volume/near_surface.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

namespace {

/// The voxels' x axis is the direction, so that what a crown passes on its way lies in one row.
vec3f Lay(const vec3f& p) {
    // The axes change places in a circle, (1, 2, 3) becoming (3, 1, 2), so nothing is mirrored and
    // triangles keep facing the same way.
    return {p.z, p.x, p.y};
}
vec3f Raise(const vec3f& p) {
    return {p.y, p.z, p.x};
}
void Lay(sheet& surface) {
    ml::alg::parallel_for(static_cast<long>(surface.points.size()),
                          [&](long i) { surface.points[i] = Lay(surface.points[i]); });
}

/// Lets the surface go on outwards from the margin, and down; returns its new border.
loop AddBrim(sheet& stump, const loop& margin, float width, float down) {
    // Each margin point gets one partner, which is what JoinPairs needs. The new points come last,
    // so values kept for the stump's points still fit.
    const std::vector<vec3f> outwards = Outwards(stump.At(margin));
    std::vector<vec3f> rim(margin.size());
    for (std::size_t i = 0; i < rim.size(); ++i)
        rim[i] = stump.points[margin[i]] + outwards[i] * width - vec3f(0, 0, down);
    const loop border = stump.Add(rim);
    stump.JoinPairs(margin, border);
    return border;
}

}  // namespace

Result<room> room::Make(const sheet& stump, const loop& margin, const cement_gap& gap,
                        const TMilledBottomParams& params, double spacing, Seat seat, Job& job) {
    room made;
    sheet surface = stump;
    // Around a cavity the tooth is thicker than what the gap takes of it.
    const float width = seat == Seat::Cavity ? 0.4f + std::max(*std::ranges::max_element(gap.gap), 0.f) : 0.4f;
    const loop brim = AddBrim(surface, margin, width, 0.4f);
    // The brim's points lie behind those of the stump and continue the tight gap of the margin.
    std::vector<float> all = gap.gap;
    all.resize(surface.points.size(), params.TightOffset);
    const auto [least, most] = std::minmax_element(all.begin(), all.end());

    const float tolerance = params.AllowUndercuts ? params.UndercutUpTo : 0;
    // How far from the surface distances are measured. It has to outlast the tolerance and the
    // widest gap with two voxels to spare: voxels of 0.04 and gaps from 0.03 to 0.05 give 0.13.
    const float reach = 2 * static_cast<float>(spacing) + tolerance + std::max(*most, 0.f) - std::min(*least, 0.f);
    ml::box3f box;
    for (const vec3f& p : stump.points) box.add(Lay(p));
    box.grow((params.ApplyTool ? params.ToolDiameter / 2 : 0) + reach + static_cast<float>(spacing));
    const vec3d size = vec3d(box.max) - vec3d(box.min);
    // Stumps are smaller than two centimetres. What isn't gets larger voxels.
    spacing = std::max(spacing, std::max({size.x, size.y, size.z}) / 600);
    made.m_voxels = vtkSmartPointer<vtkImageData>::New();
    // Division drops the rest, and a row has one point more than it has steps. A size of 1 at a
    // spacing of 0.3 gives 5 points, which span 1.2.
    made.m_voxels->SetDimensions(static_cast<int>(size.x / spacing) + 2, static_cast<int>(size.y / spacing) + 2,
                                 static_cast<int>(size.z / spacing) + 2);
    made.m_voxels->SetOrigin(box.min.x, box.min.y, box.min.z);
    made.m_voxels->SetSpacing(spacing, spacing, spacing);
    made.m_voxels->AllocateScalars(VTK_FLOAT, 1);

    ml::buffer<unsigned char> gaps(made.m_voxels->GetNumberOfPoints());
    if (const Status done = made.Measure(surface, brim, all, reach, gaps, job); !done)
        return tl::unexpected(done.error());
    // First the bare stump gets its way: a gap that widens upwards must not open the tight band below it.
    made.Clear(tolerance);
    auto* const values = static_cast<float*>(made.m_voxels->GetScalarPointer());
    // The gaps are stored as bytes from 0 for the least to 255 for the most. Subtracting them
    // moves the place where the field is 0 outwards by the gap.
    const float step = (*most - *least) / 255;
    ml::alg::parallel_for(static_cast<long>(gaps.size()),
                          [&, low = *least](long i) { values[i] -= low + step * static_cast<float>(gaps[i]); });
    // Clears once more with the gap included, so that it is free on the way out as well.
    if (params.ExtendUndercuts) made.Clear(tolerance);

    if (params.ApplyTool && params.Offset >= 0 && params.CustomOffset >= 0) {
        // Kept from before the milling, for the last Clear and for Smooth, which both ask what the
        // tool has changed.
        made.m_unmilled = made.m_voxels->GetPointData()->GetScalars();
        made.m_smoothing = params.FillIters;
        if (const Status done = made.Mill(stump, margin, gap.open, params, job); !done)
            return tl::unexpected(done.error());
        made.Clear(tolerance, static_cast<const float*>(made.m_unmilled->GetVoidPointer(0)));
    }
    return made;
}

Status room::Measure(sheet& stump, const loop& brim, std::span<const float> gap, float reach,
                     ml::buffer<unsigned char>& gaps, Job& job) {
    const ml::voxel::grid g(m_voxels);
    auto* const values = static_cast<float*>(m_voxels->GetScalarPointer());

    // A foot below all voxels makes it a body. Counting what rows pass tells inside from outside even where the scan
    // has slivers and folds, whose normals say nothing.
    Lay(stump);
    // Counted before the foot is added. The wall and floor below only serve to tell inside from
    // outside, and have no gap of their own.
    const std::size_t surface = stump.triangles.size();
    std::vector<vec3f> foot = stump.At(brim);
    vec3f middle;
    for (vec3f& p : foot) {
        p.x = static_cast<float>(g.origin.x) - 1;
        middle += p / static_cast<float>(foot.size());
    }
    const loop end = stump.Add(foot);
    stump.JoinPairs(brim, end);
    const int centre = stump.Add({&middle, 1}).front();
    for (std::size_t i = 0; i < end.size(); ++i) stump.triangles.push_back({end[i], centre, end[(i + 1) % end.size()]});
    const ml::voxel::inside_rows inside(g, stump.points, stump.triangles);
    ml::alg::parallel_for(
        inside.size(),
        [&](long row) {
            // For now each voxel is just inside or outside, at full reach. Those near the surface
            // get their distance further down.
            float* const first = values + row * g.size[0];
            std::fill(first, first + g.size[0], reach);
            inside.visit(row, [&](int begin, int end) { std::fill(first + begin, first + end, -reach); });
        },
        64);

    const auto [least, most] = std::minmax_element(gap.begin(), gap.end());
    const float low = *least, steps = *most > low ? 255 / (*most - low) : 0;
    // Voxels that aren't visited below count as having the widest gap. The reach is larger than
    // that, so those outside stay above 0 once it is subtracted.
    ml::alg::parallel_fill(gaps, 255);
    const std::span<const vec3f> points = stump.points;
    const auto triangles = std::span<const ml::triangle_ids>(stump.triangles).first(surface);
    const bool done = ml::voxel::near_surface(
        ml::rtree::triangles(points, triangles), points, triangles, g, reach,
        [&](int x, int y, int z, float distance, int triangle) {
            const auto& t = triangles[triangle];
            // With the same gap at all three corners there is nothing to blend, and the nearest
            // place needn't be found.
            float free = gap[t[0]];
            if (gap[t[1]] != free || gap[t[2]] != free) {
                const vec3f &a = points[t[0]], &b = points[t[1]], &c = points[t[2]];
                const vec3f nearest = ml::geom::closest_point_on_triangle(g.at(x, y, z), a, b, c).point;
                // Each corner weighs as much as the triangle between the nearest place and the
                // other two corners. At corner a the other weights are 0, and its gap comes out. A
                // triangle without area keeps the first corner's gap.
                const float wa = length(cross(b - nearest, c - nearest)), wb = length(cross(c - nearest, a - nearest)),
                            wc = length(cross(a - nearest, b - nearest)), all = wa + wb + wc;
                if (all > 0) free = (wa * gap[t[0]] + wb * gap[t[1]] + wc * gap[t[2]]) / all;
            }
            const long voxel = g.index(x, y, z);
            // The distance comes without a sign, so the one from counting rows is kept.
            values[voxel] = values[voxel] < 0 ? -distance : distance;
            gaps[voxel] = static_cast<unsigned char>(std::lround((free - low) * steps));
        },
        [&](double part) {
            job.Report(0.4 * part);
            return !job.IsCancelled();
        });
    return done ? Status() : Cancelled();
}

// Makes sure that the crown can come off. What lies at a voxel passes all those above it, so none
// may exceed the lowest value from there upwards by more than the tolerance. From the top, 0.1,
// -0.2, 0.3 with a tolerance of 0.05 become 0.1, -0.2, -0.15. With `before`, only voxels that are
// lower than they were then count, so undercuts allowed earlier aren't cleared again.
void room::Clear(float tolerance, const float* before) {
    const ml::voxel::grid g(m_voxels);
    auto* const values = static_cast<float*>(m_voxels->GetScalarPointer());
    ml::alg::parallel_for(
        1L * g.size[1] * g.size[2],
        [&](long i) {
            float* const row = values + i * g.size[0];
            const float* const old = before ? before + i * g.size[0] : nullptr;
            float lowest = ml::rtree::Anywhere;
            for (int x = g.size[0] - 1; x >= 0; --x) {
                if (!old || row[x] < old[x]) lowest = std::min(lowest, row[x]);
                row[x] = std::min(row[x], lowest + tolerance);
            }
        },
        64);
}

Status room::Mill(const sheet& stump, const loop& margin, std::span<const unsigned char> open,
                  const TMilledBottomParams& params, Job& job) {
    sheet above;
    above.points = stump.points;
    // The tool works only at triangles whose corners are all open. This leaves the tight band to
    // its own fit.
    for (const auto& t : stump.triangles)
        if (open[t[0]] && open[t[1]] && open[t[2]]) above.triangles.push_back(t);
    // Nothing to mill is no failure; the room stays as it was measured.
    if (above.triangles.empty()) return {};
    const xMillingTool tool{
        .Diameter = params.ToolDiameter, .Roundness = params.FlatTool ? params.ToolRoundness : 1, .Axis = {-1, 0, 0}};
    // Below the margin it has all the room it needs.
    sheet whole = stump;
    // A level brim as wide as the tool, with a wall down from it, stands in for what lies around
    // the stump.
    const loop brim = AddBrim(whole, margin, params.ToolDiameter, 0);
    std::vector<vec3f> foot = whole.At(brim);
    float lowest = foot.front().z;  // the floor of a cavity lies deeper
    for (const vec3f& p : stump.points) lowest = std::min(lowest, p.z);
    for (vec3f& p : foot) p.z = lowest - 2 * params.ToolDiameter;
    whole.JoinPairs(brim, whole.Add(foot));
    // Done last, as the brim and the foot above are built with z upwards.
    Lay(above);
    Lay(whole);
    const xPolyDataPtr surface = above.ToMesh(), body = whole.ToMesh();
    return tool.MakeRoom(m_voxels, nullptr, surface.get(), params.Offset, job, body.get());
}

namespace {

/// Moves a point to where the values between the voxels are 0.
vec3f OntoSurface(const ml::voxel::grid& g, const float* values, const vec3f& from) {
    // Steps along the slope by the value divided by the steepness, as Newton's method does. A
    // value of 0.02 on a slope of 1 moves the point back by 0.02.
    const double step = g.spacing.x;
    const auto at = [&](const vec3d& p) { return ml::voxel::interpolate(g, values, p, 1); };
    vec3d p(from);
    for (int pass = 0; pass < 4; ++pass) {
        const double value = at(p);
        // Near enough. It also means that the way below is never 0 when its length divides.
        if (std::abs(value) < 1e-3 * step) break;
        vec3d slope;
        for (int k = 0; k < 3; ++k) {
            vec3d ahead = p, behind = p;
            ahead[k] += step / 2;
            behind[k] -= step / 2;
            slope[k] = (at(ahead) - at(behind)) / step;
        }
        // On an almost level field the division would throw the point far off, so it stays where
        // it is.
        if (length2(slope) < 0.01) break;
        const vec3d way = slope * (-value / length2(slope));
        // No step is longer than one voxel, as the slope holds only nearby.
        p += way * std::min(1., step / length(way));
    }
    return vec3f(p);
}

}  // namespace

/// Triangles of every second voxel are as many as the surface needs. Their points are then moved onto the surface as
/// all voxels tell it.
sheet room::Surface() const {
    const ml::voxel::grid g(m_voxels);
    const auto* const values = static_cast<const float*>(m_voxels->GetScalarPointer());
    vtkNew<vtkImageData> coarse;
    // Rounded up, so that the first and each second voxel are taken: 7 give 4 samples at 0, 2, 4
    // and 6, and 8 give the same. Twice an index therefore never leaves the full grid.
    coarse->SetDimensions((g.size[0] + 1) / 2, (g.size[1] + 1) / 2, (g.size[2] + 1) / 2);
    coarse->SetOrigin(g.origin.x, g.origin.y, g.origin.z);
    coarse->SetSpacing(2 * g.spacing.x, 2 * g.spacing.y, 2 * g.spacing.z);
    coarse->AllocateScalars(VTK_FLOAT, 1);
    const ml::voxel::grid half(coarse);
    auto* const sampled = static_cast<float*>(coarse->GetScalarPointer());
    ml::alg::parallel_for(
        1L * half.size[1] * half.size[2],
        [&](long row) {
            const int y = static_cast<int>(row % half.size[1]), z = static_cast<int>(row / half.size[1]);
            for (int x = 0; x < half.size[0]; ++x) sampled[half.index(x, y, z)] = values[g.index(2 * x, 2 * y, 2 * z)];
        },
        64);
    const xPolyDataPtr surface = MakePolyData();
    xVolumeLibrary::MeshReconstruct(coarse, 0, surface.get(), xVolumeLibrary::Inside::Below);

    sheet exact(surface.get());
    ml::alg::parallel_for(
        static_cast<long>(exact.points.size()),
        [&](long i) { exact.points[i] = OntoSurface(g, values, exact.points[i]); }, 64);
    // Has to come before Raise, since it reads the voxels at the points' places. Without milling
    // there is no earlier field to compare with.
    if (m_unmilled && m_smoothing > 0) Smooth(exact);
    for (vec3f& p : exact.points) p = Raise(p);
    return exact;
}

void room::Smooth(sheet& surface) const {
    const ml::voxel::grid g(m_voxels);
    const auto* const values = static_cast<const float*>(m_voxels->GetScalarPointer());
    const auto* const unmilled = static_cast<const float*>(m_unmilled->GetVoidPointer(0));
    const int count = static_cast<int>(surface.points.size());
    std::vector<float> share(count);  // by which a point follows its neighbours
    constexpr float Full = 0.05f;     // mm that the tool took away there
    ml::alg::parallel_for(
        count,
        [&](long i) {
            // On the new surface the field from before the milling tells how far the tool moved
            // it. 0.025 gives a share of 0.5; where nothing was taken the share is 0, and the fit
            // isn't touched.
            const double taken = ml::voxel::interpolate(g, unmilled, vec3d(surface.points[i]), 0);
            share[i] = std::clamp(static_cast<float>(taken) / Full, 0.f, 1.f);
        },
        256);
    const ml::topology::point_poly_connectivity around(surface.triangles, count);
    const ml::topology::point_point_connectivity next(surface.triangles, around);
    for (int pass = 0; pass < m_smoothing; ++pass) {
        // All points follow the places from before the pass, so the result doesn't depend on the
        // order in which threads reach them.
        const std::vector<vec3f> before = surface.points;
        ml::alg::parallel_for(count, [&](long i) {
            const auto others = next[static_cast<int>(i)];
            if (share[i] == 0 || others.empty()) return;
            vec3f mean;
            for (const int other : others) mean += before[other];
            // Even with a full share a point goes only half the way to the middle of its
            // neighbours in one pass.
            surface.points[i] += (mean / static_cast<float>(others.size()) - before[i]) * (0.5f * share[i]);
        });
    }
    ml::alg::parallel_for(
        count,
        [&](long i) {
            vec3f& p = surface.points[i];
            // A negative value means that smoothing drew the point into the room that has to stay
            // free, so it goes back to the surface. Points drawn the other way only add room, and
            // stay.
            if (share[i] > 0 && ml::voxel::interpolate(g, values, vec3d(p), 1) < 0) p = OntoSurface(g, values, p);
        },
        64);
}

}  // namespace crowns
