/*
 * Works out how much room a crown leaves at each point of a stump, from the distance to the margin
 * along the surface. MeasureGap keeps a tight band beside the margin, which ends at a fixed height
 * or at a drawn curve, passes over to the wider gap, and then blends in a custom area.
 * FindTightCurve turns a fixed height into a curve on the tooth. Both get their distances from
 * Away.
 */
#include "VexelCAD/library/bottoms/cement_gap.h"

#include <algorithm>

#include "VexelCAD/library/curves/numbers/Numbers.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/ml/parallel.h"

namespace crowns {

using ml::vec3f;

namespace {

constexpr float Transition = 0.5f;  // over which one gap becomes another

/// From 0 to 1, evenly at both ends.
float Ease(float part) {
    // The part is stretched to -1 to 1 for the sigmoid and brought back afterwards; 0.25 goes in
    // as -0.5. What lies outside 0 to 1 counts as the nearer end.
    return 0.5f * xMathLibrary::NormalizedSigmoid(2 * std::clamp(part, 0.f, 1.f) - 1, -0.3f) + 0.5f;
}

/// Along the surface, up to `limit`.
Result<std::vector<float>> Away(xPolyData* stump, const std::vector<long long>& from, float limit) {
    std::vector<float> away;
    xMeshLibrary::ComputeDistanceFieldFromPoints(stump, from, away, limit);
    // Callers read one distance for each point, so a field of another size would be read beyond
    // its end.
    if (away.size() != stump->Points().size())
        return Fail(Failure::Kind::BadInput, "The surface of the prepared tooth is damaged.");
    return away;
}

}  // namespace

Result<cement_gap> MeasureGap(const sheet& stump, const loop& margin, const TMilledBottomParams& params,
                              const GapDrawing& drawn) {
    const xPolyDataPtr mesh = stump.ToMesh();
    const std::vector<long long> border(margin.begin(), margin.end());
    const bool byCurve = drawn.tightCurve.size() >= 3;
    const long count = static_cast<long>(stump.points.size());
    constexpr float Clearance = 0.35f, Everywhere = 100;
    // For a fixed height nothing matters past the end of the transition: a band of 1 needs 1.6. A
    // drawn curve may run anywhere, so the whole stump is measured.
    Result<std::vector<float>> away =
        Away(mesh.get(), border, byCurve ? Everywhere : params.TightHeight + Transition + 0.1f);
    if (!away) return tl::unexpected(away.error());

    // How far beyond the tight band each point lies. A drawn curve moves the band's end up and down.
    std::vector<float> beyond(count);
    if (byCurve) {
        const ml::rtree::points points(stump.points), curve(drawn.tightCurve);
        std::vector<float> height(drawn.tightCurve.size());
        // The curve's height at each of its points is the distance from the margin at the nearest
        // stump point. A point 2 away, beside a place of the curve that is 1.5 away, lies 0.5
        // beyond.
        for (std::size_t i = 0; i < height.size(); ++i) height[i] = (*away)[points.closest(drawn.tightCurve[i]).id];
        ml::alg::parallel_for(
            count, [&](long i) { beyond[i] = (*away)[i] - height[curve.closest(stump.points[i]).id]; }, 256);
    } else {
        for (long i = 0; i < count; ++i) beyond[i] = (*away)[i] - params.TightHeight;
    }
    cement_gap made{std::vector<float>(count), std::vector<unsigned char>(count)};
    for (long i = 0; i < count; ++i) {
        // Within the band the part is 0 and the tight offset holds; from 0.5 mm beyond it the full
        // offset does.
        const float part = Ease(beyond[i] / Transition);
        made.gap[i] = part * params.Offset + (1 - part) * params.TightOffset;
        // The tool may begin at 0.35 mm, a little before the transition ends.
        made.open[i] = beyond[i] > Clearance;
    }
    if (drawn.customArea.empty()) return made;

    const ml::rtree::points points(stump.points);
    std::vector<long long> inside;
    for (const vec3f& p : drawn.customArea) inside.push_back(points.closest(p).id);
    const Result<std::vector<float>> from = Away(mesh.get(), inside, Transition + 0.1f);
    if (!from) return tl::unexpected(from.error());
    // Added as a difference: in the area and far from the band both factors are 1, which leaves
    // just the custom offset. The first fades out over 0.5 mm around the area, the second keeps
    // the tight band as it is.
    for (long i = 0; i < count; ++i)
        made.gap[i] +=
            (params.CustomOffset - params.Offset) * (1 - Ease((*from)[i] / Transition)) * Ease(beyond[i] / Transition);
    return made;
}

Result<std::vector<vec3f>> FindTightCurve(xPolyData* prepared, float height) {
    if (!prepared || !prepared->HasPointsPolys())
        return Fail(Failure::Kind::BadInput, "There is no prepared tooth within the margin line.");
    const loop margin = LongestBorder(sheet(prepared));
    if (margin.empty()) return Fail(Failure::Kind::BadInput, "The prepared tooth has no margin.");
    // Measured well past the height, so that the cut finds values on both sides of it.
    const auto away = Away(prepared, {margin.begin(), margin.end()}, 2 * height + 1);
    if (!away) return tl::unexpected(away.error());
    ml::vtk::poly::scalar_cutter cutter;
    if (const Status cut = cutter.build<float>(prepared, *away, height); !cut) return tl::unexpected(cut.error());
    const xPolyDataPtr above = MakePolyData();
    above->ShallowCopy(cutter.take(ml::csg::classification::above, false).mesh);
    const sheet inner(above.get());
    // What lies above the height begins at the wanted curve, which is therefore its longest
    // border.
    const std::vector<vec3f> curve = inner.At(LongestBorder(inner));
    if (curve.empty()) return Fail(Failure::Kind::NoResult, "The prepared tooth is too low for this band.");
    return ml::crest::smooth_closed(ml::crest::resample_closed(curve, 0.2f), 2);
}

}  // namespace crowns
