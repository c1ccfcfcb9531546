/*
 * Gives each site without a margin a place on the gum between prepared teeth. FindRoomForPontics
 * collects the prepared sites, and FindRoom divides the stretch between the nearest two by usual
 * tooth widths, drops the point found onto the scan and draws a round margin there. Sites are
 * changed in place, and the first failure ends the work.
 */
#include <cmath>
#include <numbers>

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/library/teeth/generic/CrownForm.h"
#include "VexelCAD/library/teeth/placement/seats.h"

namespace teeth {
namespace {

using ml::vec3d;
using ml::vec3f;

Status FindRoom(CrownSite& site, std::span<const CrownSite> prepared, xPolyData* jaw) {
    const CrownSite *before = nullptr, *after = nullptr;
    const int order = OrderOf(site.tooth);
    // Keeps the closest prepared tooth on either side by order in the arch, so `prepared` needn't
    // be sorted.
    for (const CrownSite& other : prepared) {
        const int place = OrderOf(other.tooth);
        if (place < order && (!before || place > OrderOf(before->tooth))) before = &other;
        if (place > order && (!after || place < OrderOf(after->tooth))) after = &other;
    }
    if (!before || !after)
        return Fail(Failure::Kind::BadInput,
                    "Tooth " + ToothText(site.tooth).toStdString() + " doesn't stand between two prepared teeth.");
    // Each tooth from one to the other gets room by its usual width.
    double width = 0, until = 0, own = 0;
    for (int place = OrderOf(before->tooth); place <= OrderOf(after->tooth); ++place) {
        const int number = NumberOf(place);
        const double part = generic_teeth::CrownForm::Of(PlaceOf(number), IsUpper(number)).width;
        const bool isEnd = number == before->tooth || number == after->tooth;
        // The end teeth count by half, as the stretch runs between their middles. Widths of 7, 7
        // and 10 put the middle one at 7 of 15.5, so t is .45.
        if (place == order) until = width + part / 2, own = part;
        width += isEnd ? part / 2 : part;
    }
    const double t = until / width;
    const vec3d from = Mean(before->margin), to = Mean(after->margin);
    const vec3d up = ml::normalized(vec3d(before->direction) * (1 - t) + vec3d(after->direction) * t);
    vec3d middle = from * (1 - t) + to * t;
    // The gum may lie above the margins or below them.
    const auto gum = jaw->polygon_tree()->first_hit({middle + up * 8., -up}, 0, 20);
    if (!gum)
        return Fail(Failure::Kind::NoResult,
                    "There is no gum in the scan where tooth " + ToothText(site.tooth).toStdString() + " stood.");
    middle = gum.point;
    // The part along `up` is taken off, so that the circle below lies square to the tooth's
    // direction.
    const vec3d along = ml::normalized(to - from - up * ml::dot(to - from, up)), across = ml::cross(up, along);
    for (int i = 0; i < 48; ++i) {
        // 48 points, 7.5 degrees apart; a usual width of 10 gives a radius of 3.5.
        const double angle = i * std::numbers::pi / 24, radius = own * .35;
        site.margin.push_back(vec3f(middle + along * (radius * std::cos(angle)) + across * (radius * std::sin(angle))));
    }
    site.direction = vec3f(up);
    return {};
}

}  // namespace

Status FindRoomForPontics(std::span<CrownSite> sites, xPolyData* jaw) {
    // Collected before any site is filled in, or a pontic's new margin would make it count as a
    // prepared neighbour of the next.
    std::vector<CrownSite> prepared;
    for (const CrownSite& site : sites)
        if (!site.margin.empty()) prepared.push_back(site);
    for (CrownSite& site : sites)
        if (site.margin.empty())
            if (Status found = FindRoom(site, prepared, jaw); !found) return found;
    return {};
}

}  // namespace teeth
