/*
 * Brings teeth and base together by boolean operations, and cuts a base free of the other jaw.
 * Grow() makes the enlarged bodies to cut with or to add. Finish() either shortens teeth near the
 * jaw or, with CoverHeels(), leads the base around them, never both. After that it unites each
 * tooth with the base or subtracts a pocket for it. Steps on a tooth carry its name, so that an
 * error can tell which one it was.
 */
#include "VexelCAD/library/dentures/FinishDenture.h"

#include <vtkImageData.h>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/guides/KeepOff.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/MeshVolumeOffset.h"

namespace dentures {

namespace {

// In mm, for the pockets. Grow() works with voxels twice as large.
constexpr float Spacing = 0.15f;

std::string NameOf(const Tooth& tooth) {
    return "Tooth " + std::to_string(tooth.number);
}

using Box = std::array<double, 6>;

/// All that lies less than `height` outside a body, as far as the box goes.
Result<xPolyDataPtr> Grow(xPolyData* body, const Box& box, float height, Job& job) {
    // The longest side of the box sets the number of samples: 30 mm at 0.3 mm each gives about
    // 100.
    double longest = 0;
    for (int k = 0; k < 6; k += 2) longest = std::max(longest, box[k + 1] - box[k]);
    const std::array<float, 6> margins{1, 1, 1, 1, 1, 1};
    vtkNew<vtkImageData> volume;
    const auto laid = xVolumeLibrary::MeshVolumeOffset(body, volume, height, true, margins.data(),
                                                       static_cast<int>(longest / (2 * Spacing)), {}, job, box.data());
    if (!laid) return tl::unexpected(laid.error());
    double range[2];
    volume->GetScalarRange(range);
    xPolyDataPtr grown = MakePolyData();
    // No voxel is nearer than `height`, so nothing of the grown body lies in the box. The empty
    // mesh is a valid result, not a failure.
    if (range[0] >= height) return grown;
    // The value handed over is at least 1 above the level of the surface and not below any in the
    // volume, so it counts as outside.
    xVolumeLibrary::CloseUndercutVolume(volume.Get(), std::max<double>(range[1], height + 1), true, true);
    xVolumeLibrary::MeshReconstruct(volume, height, grown.get(), xVolumeLibrary::Inside::Below);
    return grown;
}

/// Bought teeth stay whole until they are glued in. Where they come too near to the jaw the base goes around them, also
/// into the jaw.
Result<xPolyDataPtr> CoverHeels(xPolyData* base, xPolyData* jaw, std::span<const Tooth> teeth,
                                const TDentureParams& shape, Job& job) {
    // The pocket later takes TeethOffset away from the cover, and ToothHeelsOffset is what
    // remains: of 0.5 + 0.1 a wall of 0.5.
    const float thick = shape.ToothHeelsOffset + shape.TeethOffset;
    SolidChain chain(base, static_cast<int>(teeth.size()) + 1, job);
    for (const Tooth& tooth : teeth) {
        if (job.IsCancelled()) return Cancelled();
        Box box;
        tooth.body->GetBounds(box.data());
        // Even places hold the lower bounds and odd ones the upper, so the box grows on every
        // side. Twice the thickness leaves room for the cover, which goes out by `thick` from the
        // tooth.
        for (int k = 0; k < 6; ++k) box[k] += k % 2 ? 2 * thick : -2 * thick;
        // Within this distance of the jaw a tooth with its gap leaves the base too thin. With 0.1
        // + 1 + 0.1, a tooth 1.2 away leaves just 1 mm between gap and offset.
        const auto near = Grow(jaw, box, shape.Offset + shape.MinDentureThickness + shape.TeethOffset, job);
        if (!near) return tl::unexpected(near.error());
        if (!(*near)->HasPointsPolys() || !Meet(tooth.body, near->get())) continue;
        const xPolyDataPtr heel = MakePolyData();
        // Combine() writes its result into the first mesh, so it gets a copy and the tooth stays
        // whole.
        heel->DeepCopy(tooth.body);
        if (Status cut = xMeshLibrary::Combine(heel.get(), near->get(), BooleanIntersection, job); !cut)
            return tl::unexpected(cut.error());
        // Bodies that merely touch may have nothing in common, and then there is no heel to cover.
        if (!heel->HasPointsPolys()) continue;
        const auto cover = Grow(heel.get(), box, thick, job);
        if (!cover) return tl::unexpected(cover.error());
        chain.Unite(NameOf(tooth), cover->get());
    }
    constexpr double Crumb = 0.02;
    return chain.DropSmall("Heel Protection", Crumb).Take();
}

/// Where a tooth ends over the base some air may be shut in.
void FillHollows(xPolyData& body, double least) {
    // The wall of a closed hollow is a separate piece of the surface; without it the place is
    // solid. Pieces below `least` times the largest volume go: at 0.02 and 20000 mm3, those under
    // 400 mm3. A surface in one piece is left untouched.
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(&body, pieces, false);
    if (pieces.size() < 2) return;
    double largest = 0;
    for (const xPolyDataPtr& piece : pieces) largest = std::max(largest, piece->ComputeVolume());
    std::erase_if(pieces, [&](const xPolyDataPtr& piece) { return piece->ComputeVolume() < least * largest; });
    std::vector<xPolyData*> solid;
    for (const xPolyDataPtr& piece : pieces) solid.push_back(piece.get());
    const xPolyDataPtr whole = MakePolyData();
    xMeshLibrary::MergePolys(solid, whole.get(), true, false);
    body.ShallowCopy(whole.get());
}

}  // namespace

Result<std::map<int, xPolyDataPtr>> ShortenTeeth(std::span<const Tooth> teeth, xPolyData* jaw,
                                                 const TDentureParams& shape, Job& job) {
    std::map<int, xPolyDataPtr> shortened;
    // Without a jaw nothing is shortened and the empty map is a success. Finish() relies on this
    // when the base covers the heels instead.
    if (teeth.empty() || !jaw) return shortened;
    // Starts inside out, so that the first tooth sets all six bounds. One grown jaw then serves
    // all the teeth.
    Box box{1e9, -1e9, 1e9, -1e9, 1e9, -1e9};
    for (const Tooth& tooth : teeth) {
        double own[6];
        tooth.body->GetBounds(own);
        for (int k = 0; k < 6; ++k) box[k] = k % 2 ? std::max(box[k], own[k]) : std::min(box[k], own[k]);
    }
    // Only a pocket is wider than its tooth by TeethOffset; a tooth united with the base needs no
    // such allowance.
    const float gap = shape.ToothReductionCoping ? shape.TeethOffset : 0;
    const auto protection = Grow(jaw, box, shape.Offset + shape.MinDentureThickness + gap, job);
    if (!protection) return tl::unexpected(protection.error());
    for (const Tooth& tooth : teeth) {
        if (job.IsCancelled()) return Cancelled();
        if (!Meet(tooth.body, protection->get())) continue;
        auto cut = SolidChain(tooth.body, 2, Job::Silent())
                       .Subtract(NameOf(tooth), protection->get())
                       .KeepLargest(NameOf(tooth))
                       .Take();
        if (!cut) return tl::unexpected(cut.error());
        // The number is the key by which Finish() finds the cut body again, so no two teeth may
        // share one.
        shortened[tooth.number] = std::move(*cut);
    }
    return shortened;
}

Result<Finished> Finish(xPolyData* base, xPolyData* jaw, std::span<const Tooth> teeth, const TDentureParams& shape,
                        const std::optional<xMillingTool>& tool, Job& job) {
    const bool coversHeels = jaw && shape.ToothReductionCoping && shape.ToothHeelsOffset > 0;
    auto shortened = ShortenTeeth(teeth, coversHeels ? nullptr : jaw, shape, job);
    if (!shortened) return tl::unexpected(shortened.error());
    // Owns the mesh that `base` points to from then on, so it has to live until the end of the
    // function, beyond the block that fills it.
    xPolyDataPtr covered;
    if (coversHeels) {
        auto whole = CoverHeels(base, jaw, teeth, shape, job);
        if (!whole) return tl::unexpected(whole.error());
        covered = std::move(*whole);
        base = covered.get();
    }
    SolidChain chain(base, static_cast<int>(teeth.size()) + 1, job);
    for (const Tooth& tooth : teeth) {
        if (job.IsCancelled()) return Cancelled();
        const auto cut = shortened->find(tooth.number);
        xPolyData* const body = cut == shortened->end() ? tooth.body : cut->second.get();
        // Asks the base itself, not the chain with the teeth added so far, so a tooth that only
        // touches its neighbour isn't held. With covered heels the covers count as base.
        if (!Meet(body, base))
            return Fail(Failure::Kind::BadInput, NameOf(tooth) + " stands too far from the base: nothing holds it.");
        if (!shape.ToothReductionCoping) {
            chain.Unite(NameOf(tooth), body);
            continue;
        }
        // Blocked out against the tooth's way out, the pocket lets it leave along `up`, with
        // TeethOffset around it.
        const auto pocket = BlockOutUndercuts(body, -normalized(tooth.up),
                                              {.Tool = tool,
                                               .ToolSmoothness = static_cast<int>(shape.PocketSmoothness),
                                               .Offset = shape.TeethOffset,
                                               .Retention = 0,
                                               .SmoothDiameter = 0,
                                               .Spacing = Spacing},
                                              job);
        if (!pocket) return Fail(pocket.error().kind, NameOf(tooth) + ": " + pocket.error().text);
        chain.Subtract(NameOf(tooth), pocket->get());
    }
    constexpr double Crumb = 0.02;
    // Subtracting pockets can leave loose crumbs, which go here. Uniting teeth can shut in air
    // instead, which FillHollows() deals with.
    auto whole = shape.ToothReductionCoping ? chain.DropSmall("Finalize Denture", Crumb).Take() : chain.Take();
    if (!whole) return tl::unexpected(whole.error());
    if (!shape.ToothReductionCoping) FillHollows(**whole, Crumb);
    return Finished{std::move(*whole), std::move(*shortened)};
}

Result<std::optional<xPolyDataPtr>> CutFree(xPolyData* base, xPolyData* other, float gap, Job& job) {
    Box box, beside;
    base->GetBounds(box.data());
    other->GetBounds(beside.data());
    // Narrows the box to where the base and the other body, widened by the gap, can meet. A base
    // from 0 to 10 and a body from 10.3 on leave 9.8 to 10 with a gap of 0.5, but nothing with
    // 0.2. Then the base stays as it is, which is told by an empty optional, not by an error.
    for (int k = 0; k < 6; k += 2) {
        box[k] = std::max(box[k], beside[k] - gap);
        box[k + 1] = std::min(box[k + 1], beside[k + 1] + gap);
        if (box[k] >= box[k + 1]) return std::nullopt;
    }
    const auto grown = Grow(other, box, gap, job);
    if (!grown) return tl::unexpected(grown.error());
    // Boxes can overlap where the bodies themselves don't, so the surfaces decide.
    if (!Meet(base, grown->get())) return std::nullopt;
    constexpr double Crumb = 0.02;
    return SolidChain(base, 2, job)
        .Subtract("Cut", grown->get())
        .DropSmall("Cut", Crumb)
        .Take()
        .map([](xPolyDataPtr&& rest) { return std::optional(std::move(rest)); });
}

}  // namespace dentures
