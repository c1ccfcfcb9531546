/*
 * Finds where crowns meet a scan, and which tooth each crown belongs to. FindCrownIntersections
 * cuts the two surfaces and keeps the closed curves of sufficient length, evenly resampled.
 * FindTeethOfCrowns sorts the crowns by angle around the jaw, lays the sorted tooth numbers along
 * them in both directions and accepts the result if just one direction fits.
 */
#include "VexelCAD/tools/margins/CrownIntersection.h"

#include <vtkCellArray.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/boolean/IntersectionCurve.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothOrder.h"

using ml::vec3d;
using ml::vec3f;

Result<std::vector<std::vector<vec3f>>> FindCrownIntersections(xPolyData* scan, xPolyData* crown) {
    constexpr float Shortest = 8, Spacing = 0.1f;
    const xPolyDataPtr cut = MakePolyData();
    if (const Status done = xMeshLibrary::IntersectionCurve(scan, crown, cut.get()); !done)
        return tl::unexpected(done.error());
    std::vector<std::vector<vec3f>> found;
    const auto points = cut->Points();
    vtkIdType count = 0;
    const vtkIdType* ids = nullptr;
    for (cut->GetLines()->InitTraversal(); cut->GetLines()->GetNextCell(count, ids);) {
        // A closed line repeats its first id at the end, so a triangle has four ids, such as 5, 6,
        // 7, 5. Open lines and anything smaller are skipped.
        if (count < 4 || ids[0] != ids[count - 1]) continue;
        std::vector<vec3f> curve;
        // Leaves out the repeated last point, as the functions for closed curves join the ends
        // themselves.
        for (vtkIdType i = 0; i + 1 < count; ++i) curve.push_back(points[ids[i]]);
        if (ml::crest::closed_length(curve) > Shortest) found.push_back(ml::crest::resample_closed(curve, Spacing));
    }
    return found;
}

std::vector<int> FindTeethOfCrowns(xPolyData* scan, std::span<const CrownEdge> crowns, std::vector<int> numbers) {
    const std::size_t count = crowns.size();
    // Unequal counts give an empty result; with one crown or none there is no order to find, so
    // the numbers go back as they came.
    if (numbers.size() != count || count < 2) return numbers.size() == count ? numbers : std::vector<int>();
    std::ranges::sort(numbers, {}, teeth::OrderOf);
    std::vector<vec3d> places;
    vec3d up;
    for (const CrownEdge& crown : crowns) {
        places.push_back(ml::crest::middle_of(crown.line));
        // Normalized, so that crowns count equally towards the common direction.
        up += vec3d(normalized(crown.up));
    }
    // Around the middle of the jaw, beginning behind the widest gap.
    const ml::frame jaw = ml::frame::upright(vec3d(scan->GetPointsCenter()), normalized(up));
    std::vector<std::pair<double, std::size_t>> around;
    for (std::size_t i = 0; i < count; ++i) {
        const vec3d at = jaw.In(vec3f(places[i]));
        around.emplace_back(std::atan2(at.y, at.x), i);
    }
    std::ranges::sort(around);
    const auto gapBefore = [&](std::size_t i) {
        // The gap before the first crown runs across the jump from pi to -pi. Angles -3, -2.5 and
        // 2.5 give gaps of 0.78, 0.5 and 5, so the row begins at 2.5 and goes on with -3 and -2.5.
        return i == 0 ? around[0].first + 2 * std::numbers::pi - around[count - 1].first
                      : around[i].first - around[i - 1].first;
    };
    std::size_t first = 0;
    for (std::size_t i = 1; i < count; ++i)
        if (gapBefore(i) > gapBefore(first)) first = i;
    std::ranges::rotate(around, around.begin() + static_cast<std::ptrdiff_t>(first));

    std::vector<int> found;
    for (const bool turned : {false, true}) {
        std::vector<int> owners(count);
        std::vector<teeth::ToothPlace> row;
        for (std::size_t i = 0; i < count; ++i) {
            const std::size_t crown = around[turned ? count - 1 - i : i].second;
            // Indexed by the crown's place in the input, so the result runs parallel to `crowns`
            // whatever the order around the jaw.
            owners[crown] = numbers[i];
            row.push_back({numbers[i], places[crown]});
        }
        if (!FindExchangedTeeth(scan, row, up).empty()) continue;
        // Both directions fit, so the numbers cannot be told apart and none are given. If neither
        // fits, `found` stays empty as well.
        if (!found.empty()) return {};
        found = owners;
    }
    return found;
}
