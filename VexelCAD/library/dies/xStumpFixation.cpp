/*
 * Turns one outline of radii and heights into three round bodies: the clip, the hole cut for it,
 * and a larger body around it to be shown. As they share the outline, a changed measure moves clip
 * and hole together. Heights count from the die's bottom, upwards into the die.
 */
#include "VexelCAD/library/dies/xStumpFixation.h"

#include <vector>

namespace {

constexpr double Head = 1.5, Neck = 1.35, Foot = 2.4, FootHeight = 0.8;

xPolyDataPtr Make(const abutments::Frame& bottom, double height, int shape, double wider, double lower) {
    // `wider` grows the radii and the upper end alike. For a Regular hole with an offset of 0.1 it
    // is 0.05: neck 1.4, head 1.55, end at 5.35.
    const double top = xStumpFixation::GetLength(shape) + wider;
    const std::vector<std::array<double, 2>> profile{{Foot + wider, -height - lower},
                                                     {Foot + wider, -height + FootHeight},
                                                     {Neck + wider, -height + FootHeight},
                                                     {Neck + wider, top - 1.3},
                                                     {Head + wider, top - 1},
                                                     {Head + wider, top - 0.6},
                                                     {Neck - 0.3 + wider, top}};
    return MakeRoundBody(bottom, profile);
}

}  // namespace

xPolyDataPtr xStumpFixation::MakeClip(const abutments::Frame& bottom, double height, int shape) {
    return Make(bottom, height, shape, 0, 0);
}

xPolyDataPtr xStumpFixation::MakeHole(const abutments::Frame& bottom, double height, int shape, double offset) {
    // The extra 5 carries the hole past the model's bottom, so that it opens there.
    return Make(bottom, height, shape, offset / 2, 5);
}

xPolyDataPtr xStumpFixation::MakeRoom(const abutments::Frame& bottom, double height, int shape, double room) {
    return Make(bottom, height, shape, room, room);
}

double xStumpFixation::GetRadius() {
    return Head;
}

double xStumpFixation::GetLength(int shape) {
    constexpr double Usual = 1.6;
    switch (shape) {
        case Short:
            return Usual + 0.9;
        case Large:
            return Usual + 2.2;
        default:
            // Legacy and Regular both end up here, with 5.3; Large gives 3.8 and Short 2.5.
            return Usual + 3.7;
    }
}
