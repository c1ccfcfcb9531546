/*
 * Cuts a crown back by way of a field of signed distances. CutBack checks the input and turns the
 * surfaces into an upright frame, where Carve fills the field, shifts it by the local amount and
 * extracts what is left. With a bottom, EndAt then removes the wall under the border and joins the
 * rest to the old rim; a closed pontic is only simplified. The cut is measured before the result
 * is turned back, and the rim is restored last.
 */
#include "VexelCAD/library/cutback/CutBack.h"

#include <vtkImageData.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/bottoms/outside.h"
#include "VexelCAD/library/bottoms/pillar.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/cutback/amounts.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/inside_rows.h"
#include "VexelCAD/library/volume/near_surface.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

namespace {

// The finest edge of a voxel, in mm, which Carve widens for large crowns. It is also the least
// thickness that Guard uses.
constexpr double Spacing = 0.08;

// Each row of voxels along x has its own stretch of memory, so rows can be filled at the same time
// without two threads writing to one voxel.
void FillInside(const ml::voxel::grid& g, const sheet& body, float value, float* voxels) {
    const ml::voxel::inside_rows inside(g, body.points, body.triangles);
    ml::alg::parallel_for(
        inside.size(),
        [&](long row) {
            float* const first = voxels + row * g.size[0];
            inside.visit(row, [&](int begin, int end) { std::fill(first + begin, first + end, value); });
        },
        64);
}

/// Calls found(voxel, place, distance, triangle) near the first triangles of the surface.
template <class Found>
Status Visit(const ml::voxel::grid& g, const sheet& surface, std::size_t count, float reach, Job& job, Found&& found) {
    // The counted triangles stand first in the list, so the number that the search reports is also
    // valid for the whole surface.
    const auto triangles = std::span(surface.triangles).first(count);
    const bool done = ml::voxel::near_surface(
        ml::rtree::triangles(surface.points, triangles), surface.points, triangles, g, reach,
        [&](int x, int y, int z, float distance, int triangle) {
            found(g.index(x, y, z), g.at(x, y, z), distance, triangles[triangle]);
        },
        [&](double) { return !job.IsCancelled(); });
    return done ? Status() : Cancelled();
}

/// Above 0 where the crown may be cut, above its inside by the thickness that has to stay.
Status Guard(const ml::voxel::grid& g, const sheet& inside, float thickness, float far, Job& job, float* voxels) {
    const loop border = LongestBorder(inside);
    const ml::rtree::segments edge = ClosedLine(inside.At(border));
    thickness = std::max(thickness, static_cast<float>(Spacing));  // less would be none
    const auto keep = [&](const sheet& surface, float ramp) {
        // Voxels farther away than this keep the value that Carve gave them, which sets no limit
        // to the cut.
        return Visit(g, surface, surface.triangles.size(), thickness + 2 * static_cast<float>(Spacing), job,
                     [&](long voxel, const vec3f& p, float distance, const ml::triangle_ids&) {
                         const auto near = edge.closest(p, ramp * ramp);
                         // The demanded thickness grows evenly from 0 at the border to the full
                         // amount at `ramp`. With a ramp of 0.25 and a thickness of 0.5, a place
                         // 0.1 from the border has a share of 0.4 and needs 0.2.
                         const float share = near ? std::sqrt(near.distance2) / ramp : 1;
                         // Both surfaces write to the same voxels, and the stricter demand counts.
                         voxels[voxel] = std::min(voxels[voxel], distance - thickness * share);
                     });
    };
    // The ways from the crown's edge on which the wall gets its thickness: over the tooth, and over the ledge that may
    // lead there, however flat it is.
    constexpr float Grows = 0.25f, Slope = 0.35f;
    Status done = keep(WithoutEdge(inside, border), Grows);
    if (done) done = keep(inside, thickness / Slope);
    // The distances above have no sign, so places within the tooth would look as roomy as those
    // outside. Overwriting them with -far rules out any cut there.
    if (done) FillInside(g, pillar(inside, border).body, -far, voxels);
    return done;
}

/// What is left of the crown, as a surface. It still has the wall below its border.
Result<sheet> Carve(const pillar& crown, const amounts& cut, const sheet* inside, float thickness, Job& job) {
    // A voxel turns from inside to outside only if its depth is less than the cut, so a band as
    // deep as the greatest cut, plus three voxels, holds all that can change.
    const auto far = cut.Most() + 3 * static_cast<float>(Spacing);
    ml::box3f box;
    // Only the crown's own triangles count, so the wall that was added below its border doesn't
    // enlarge the grid.
    for (std::size_t i = 0; i < crown.surface; ++i)
        for (const long long id : crown.body.triangles[i]) box.add(crown.body.points[id]);
    box.grow(3 * static_cast<float>(Spacing));
    const vec3d size = vec3d(box.max) - vec3d(box.min);
    // Limits the longest side to about 400 steps: 40 mm gives 0.1 instead of 0.08, while anything
    // up to 32 mm keeps 0.08.
    const double spacing = std::max(Spacing, std::max({size.x, size.y, size.z}) / 400);
    vtkNew<vtkImageData> image;
    // The division is cut off, so one sample is added for the broken step and one because n steps
    // need n + 1 samples: 1 mm at 0.08 gives 12 + 2 = 14 samples, which span 1.04 mm.
    image->SetDimensions(static_cast<int>(size.x / spacing) + 2, static_cast<int>(size.y / spacing) + 2,
                         static_cast<int>(size.z / spacing) + 2);
    image->SetOrigin(box.min.x, box.min.y, box.min.z);
    image->SetSpacing(spacing, spacing, spacing);
    image->AllocateScalars(VTK_FLOAT, 1);
    const ml::voxel::grid g(image);

    ml::buffer<float> room(g.count());
    // Starting at `far` means no limit, and without an inside it stays that way.
    ml::alg::parallel_fill(room, far);
    if (inside)
        if (const Status done = Guard(g, *inside, thickness, far, job, room.data()); !done)
            return tl::unexpected(done.error());
    auto* const values = static_cast<float*>(image->GetScalarPointer());
    // These two fills give each voxel its sign, which the visit below reads to turn a plain
    // distance into a signed one. They have to come first.
    std::fill_n(values, g.count(), far);
    FillInside(g, crown.body, -far, values);
    const Status done = Visit(
        g, crown.body, crown.surface, far, job,
        [&](long voxel, const vec3f& p, float distance, const ml::triangle_ids& t) {
            const auto& points = crown.body.points;
            const vec3f foot = ml::geom::closest_point_on_triangle(p, points[t[0]], points[t[1]], points[t[2]]).point;
            const float now = values[voxel] < 0 ? -distance : distance;
            // At a depth of 0.5 (now = -0.5) a cut of 0.8 would give 0.3, which is outside. With a
            // room of -0.2 the voxel gets -0.2 and stays in the crown. The outer maximum keeps a
            // room below `now` from adding material: -1 leaves -0.5.
            values[voxel] = std::max(now, std::min(now + cut.At(crown.body, t, foot), room[voxel]));
        });
    if (!done) return tl::unexpected(done.error());
    const xPolyDataPtr surface = MakePolyData();
    xVolumeLibrary::MeshReconstruct(image, 0, surface.get(), xVolumeLibrary::Inside::Below);
    if (!surface->HasPointsPolys()) return Fail(Failure::Kind::NoResult, "Nothing would be left of the crown.");
    return sheet(surface.get());
}

/// Triangles that say nothing about the shape go.
Result<sheet> Simplify(const sheet& surface, Job& job) {
    const xPolyDataPtr mesh = surface.ToMesh();
    if (const auto done = xMeshLibrary::Decimate(mesh.get(), mesh.get(), 0.6f, 1, true, job); !done)
        return tl::unexpected(done.error());
    return sheet(mesh.get());
}

/// Takes off what lies below the border of the whole crown, and leads the rest to it.
Result<sheet> EndAt(std::span<const vec3f> rim, const sheet& carved, Job& job) {
    const ml::rtree::segments line = ClosedLine(rim);
    constexpr float Seam = 0.12f, Far = 1;
    // Only the values around Seam decide where the cut runs, so points without a rim within 1 mm
    // can all keep that value.
    std::vector<float> away(carved.points.size(), Far);
    ml::alg::parallel_for(
        static_cast<long>(away.size()),
        [&](long i) {
            if (const auto near = line.closest(carved.points[i], Far * Far)) away[i] = std::sqrt(near.distance2);
        },
        64);
    const xPolyDataPtr mesh = carved.ToMesh(), kept = MakePolyData();
    ml::vtk::poly::scalar_cutter cutter;
    if (const Status cut = cutter.build<float>(mesh.get(), away, Seam); !cut) return tl::unexpected(cut.error());
    // Dropping the strip within 0.12 of the rim separates the crown from the wall below it.
    // HighestPiece then picks the crown, which works only while the points are in the upright
    // frame.
    kept->ShallowCopy(cutter.take(ml::csg::classification::above, false).mesh);
    Result<sheet> above = Simplify(HighestPiece(sheet(kept.get())), job);
    if (!above) return above;
    // The border can be led to the rim only if it is the only one; another one means that the cut
    // broke through.
    if (CountBorders(*above) != 1)
        return Fail(Failure::Kind::NoResult, "The crown is too thin near its margin to be cut back.");
    const loop border = LongestBorder(*above);
    above->Join(border, above->Add(rim));
    return above;
}

/// The smallest cut at places where all of it was wanted.
float LeastCut(const sheet& crown, const sheet& carved, const amounts& cut, float wanted) {
    // Compares the carved points with the whole crown, so both must be in the same frame. The
    // minimum starts at `wanted`, which is thus also the answer if no point lies where the full
    // amount was due. For 0.8, places with an amount above 0.799 count.
    const ml::rtree::triangles whole(crown.points, crown.triangles);
    return ml::alg::parallel_reduce(
        static_cast<long>(carved.points.size()), wanted,
        [&](long begin, long end, float least) {
            for (long i = begin; i < end; ++i) {
                const auto near = whole.closest(carved.points[i]);
                if (cut.At(crown, crown.triangles[near.id], near.point) > wanted - 1e-3f)
                    least = std::min(least, std::sqrt(near.distance2));
            }
            return least;
        },
        [](float a, float b) { return std::min(a, b); }, 256);
}

}  // namespace

Result<CutBackCrown> CutBack(xPolyData* outside, xPolyData* bottom, const vec3f& direction, float thickness,
                             const TCrownShrinkParams& params, const ShrinkAreas& areas, Job& job) {
    if (!outside || !outside->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no crown.");
    if (!(length(direction) > 0)) return Fail(Failure::Kind::BadInput, "The insertion direction isn't set.");
    // Written as a negation so that NaN is refused too, as with the direction above.
    if (!(params.Shrink >= 0 && params.CustomShrink >= 0))
        return Fail(Failure::Kind::BadInput, "A crown can't be cut back by less than nothing.");
    const auto count = static_cast<std::size_t>(outside->GetNumberOfPoints());
    // The areas hold one value for each point of the crown, so another length can't belong to it.
    // An empty area is valid and means that nothing was painted.
    for (const std::vector<float>* const area : {&areas.keep, &areas.custom})
        if (!area->empty() && area->size() != count)
            return Fail(Failure::Kind::BadInput, "The areas were painted on another crown.");

    const upright frame(direction, vec3d(outside->GetPointsCenter()));
    sheet crown(outside);
    const loop border = LongestBorder(crown);
    // An opening and a bottom must come together or both be absent. The condition holds when just
    // one of them is there, and the message tells which.
    if (border.empty() != !bottom)
        return Fail(Failure::Kind::BadInput,
                    bottom ? "The crown has no opening for its tooth." : "The crown has no inside yet.");
    // Copied before the crown is turned, so that the border can be put back at the end with its
    // exact old coordinates, free of rounding.
    const std::vector<vec3f> rim = crown.At(border);
    const amounts cut(outside, border, params, areas);
    // With nothing to cut the crown is returned as it came, without passing through voxels, which
    // would cost detail.
    if (params.SkipShrink || cut.Most() == 0) return CutBackCrown{crown.ToMesh(), 0};

    frame.In(crown.points);
    sheet inside;
    if (bottom) {
        inside = sheet(bottom);
        frame.In(inside.points);
    }
    Result<sheet> carved = Carve(pillar(crown, border), cut, bottom ? &inside : nullptr, thickness, job);
    // The border is read again from the turned crown, because the carved surface is in that frame
    // and `rim` isn't.
    if (carved) carved = bottom ? EndAt(crown.At(border), *carved, job) : Simplify(HighestPiece(*carved), job);
    if (!carved) return tl::unexpected(carved.error());
    // Has to run before the carved points leave the frame, as the crown stays in it.
    const float least = LeastCut(crown, *carved, cut, params.Shrink);
    frame.Out(carved->points);
    SnapTo(*carved, rim);
    return CutBackCrown{carved->ToMesh(), least};
}

}  // namespace crowns
