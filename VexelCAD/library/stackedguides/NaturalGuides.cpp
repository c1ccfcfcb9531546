/*
 * Makes the guide that stands beside a prosthesis, and proposes the lines of bars.
 * MakeScallopGuide comes first and may return several parts; AddRim then joins them with a plate.
 * ProposeHolder and LeadThrough only return points and build no body.
 */
#include "VexelCAD/library/stackedguides/NaturalGuides.h"

#include <algorithm>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"

using ml::vec3d;
using ml::vec3f;

namespace stacked {

namespace {

const std::string Step = "Scallop Guide";

}  // namespace

Result<xPolyDataPtr> MakeScallopGuide(xPolyData* shell, xPolyData* jaw, xPolyData* prosthesis,
                                      const GuideLevels& levels, Job& job) {
    constexpr double High = 1000;
    auto above = KeepBetween(shell, levels.Reduction, levels.Platform, High, Step, job);
    if (!above) return above;
    const xPolyDataPtr whole = MakePolyData();  // its teeth may be bodies of their own
    whole->ShallowCopy(prosthesis);
    if (Status sound = UniteOverlaps(whole.get(), job); !sound) return tl::unexpected(sound.error());
    // The largest part is kept before the prosthesis is taken out, not after: that cut may part
    // the guide, and then all its parts but crumbs have to last until the rim joins them.
    return SolidChain(std::move(*above), 3, job)
        .Subtract(Step, jaw)
        .KeepLargest(Step)
        .Subtract(Step, whole.get())
        .DropSmall(Step, 0.01)
        .Take();
}

Result<xPolyDataPtr> AddRim(xPolyData* guide, const std::vector<vec3f>& outline, xPolyData* jaw,
                            const GuideLevels& levels, Job& job) {
    constexpr double Overlap = 0.05;
    constexpr float Apart = 0.1f;  // from the jaw
    const std::string step = Step + " Outline";
    // The guide begins at the platform's height, so the plate goes 0.05 mm higher, to 1.3 for a
    // platform of 1.25, and the two share a volume.
    xPolyDataPtr plate = MakePrism(outline, levels.Reduction, levels.Gap, levels.Platform + Overlap);
    if (!plate) return Fail(Failure::Kind::BadInput, step + ": the curve doesn't enclose an area.");
    auto room = Grow(jaw, Apart, job);
    if (!room) return room;
    auto rim = SolidChain(std::move(plate), 1, job).Subtract(step, room->get()).Take();
    if (!rim) return rim;
    // What the rim doesn't join to the largest part is lost here.
    return SolidChain(guide, 2, job).Unite(step, rim->get()).KeepLargest(step).Take();
}

std::vector<vec3d> ProposeHolder(const PlacedConnector& connector, xPolyData* prosthesis, double thick,
                                 const GuideLevels& levels) {
    constexpr double Beside = 1, Farthest = 40;
    const ml::frame& place = connector.Place;
    // The bar's middle, half its thickness above the gap, so that its underside lies at the gap.
    const double floor = levels.Gap + thick / 2;
    const vec3d start(place.Out({0, connector.Sizes.DovetailDepth / 2, floor}));
    double low = Farthest, high = -Farthest;  // of what lies straight ahead
    for (const vec3f& p : prosthesis->Points()) {
        const vec3d at = place.In(p);
        if (std::abs(at.x) > Beside || std::abs(at.y) > Farthest) continue;
        low = std::min(low, at.z - floor);
        high = std::max(high, at.z - floor);
    }
    // Rises only when all that lies ahead is higher than the bar: from 2 to 8 mm above it gives 5.
    // With nothing ahead, `low` stays above `high` and the ray starts level.
    const vec3d up = place.z * (low > 0 && low < high ? (low + high) / 2 : 0.);
    const auto tree = prosthesis->polygon_tree();
    const auto ahead = tree->first_hit({start + up, place.y}, 0, Farthest);
    const vec3d side(ahead ? vec3d(ahead.point) : vec3d(tree->closest(vec3f(start)).point));
    const vec3d rise = place.z * dot(side - start, place.z), along = side - start - rise;
    const vec3d end = side + normalized(along) * (thick / 2);
    // The middle point has three quarters of the rise after a third of the way across, so the bar
    // climbs early: 4 mm up and 9 across put it at 3 and 3. The end lies half a thickness past the
    // surface, within the prosthesis.
    return {start, start + rise * 0.75 + (end - start - rise) / 3, end};
}

std::vector<vec3d> LeadThrough(const std::vector<vec3d>& places, double beyond) {
    if (places.size() < 2) return {};
    std::vector<vec3d> line = places;
    // Directions come from the two outermost places at either end, which therefore have to differ.
    // Places at 0 and 10 with 2 beyond lead from -2 to 12.
    line.insert(line.begin(), places.front() + normalized(places.front() - places[1]) * beyond);
    line.push_back(places.back() + normalized(places.back() - places[places.size() - 2]) * beyond);
    return line;
}

}  // namespace stacked
