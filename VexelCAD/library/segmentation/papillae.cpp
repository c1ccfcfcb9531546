#include <algorithm>
#include <limits>

#include "VexelCAD/library/segmentation/ground.h"

using ml::vec3f;

namespace {

/// Between narrow front teeth the gingiva reaches up in points that hardly stand out from them. What lies this far down
/// the crowns and this near to the middle between them is such a point.
constexpr float papillaStart = 0.75f;  // of the crown's height
constexpr float papillaTip = 0.2f, papillaSlope = 0.15f, papillaWidth = 0.5f, papillaDepth = 3, papillaReach = 5;

}  // namespace

/// Out of the gingiva, as the clicked surfaces look.
vec3f ToothGround::FindUp(std::span<const ToothMark> marks) const {
    vec3f up;
    for (const ToothMark& mark : marks)
        if (mark.IsClick())
            for (const int id : tree.within(mark.place, papillaDepth)) up += normals[id] * areas[id];
    return normalized(up);
}

void ToothGround::FixPapilla(const ToothMark& left, const ToothMark& right, const vec3f& up,
                             const std::vector<int>& found, std::vector<int>& fixed,
                             std::vector<unsigned char>& beside) const {
    const vec3f between = (left.place + right.place) * 0.5f;
    const auto round = tree.within(between, crownReach);
    float top = std::numeric_limits<float>::lowest(), leftEnd = -top, rightEnd = -top;
    for (const int id : round) {
        if (found[id] != left.tooth && found[id] != right.tooth) continue;
        const float height = dot(points[id], up);
        top = std::max(top, height);
        float& end = found[id] == left.tooth ? leftEnd : rightEnd;
        end = std::min(end, height);
    }
    const float start = (top - std::max(leftEnd, rightEnd)) * papillaStart;
    // Clicks may be off the middle of their teeth: what counts is where the crowns touch.
    vec3f contact;
    int touching = 0;
    for (const int id : round)
        if (found[id] == left.tooth && top - dot(points[id], up) < start)
            for (const Neighbour& next : Around(id))
                if (found[next.id] == right.tooth) contact += points[id], ++touching;
    if (touching == 0) return;
    contact = contact / static_cast<float>(touching);
    vec3f along = right.place - left.place;
    along = normalized(along - up * dot(along, up));
    for (const int id : tree.within(between - up * start, papillaReach)) beside[id] = 1;
    for (const int id : round) {
        const vec3f way = points[id] - contact, flat = way - up * dot(way, up);
        const float below = top - dot(points[id], up) - start;
        if (below > 0 && fixed[id] < 0 && length(flat) < papillaDepth &&
            std::abs(dot(flat, along)) < std::min(papillaWidth, papillaTip + papillaSlope * below))
            fixed[id] = 0;
    }
}

std::vector<unsigned char> ToothGround::FixPapillae(std::span<const ToothMark> marks, const std::vector<int>& found,
                                                    std::vector<int>& fixed) const {
    const auto click = [&](int tooth) {
        return std::ranges::find_if(marks, [=](const ToothMark& m) { return m.IsClick() && m.tooth == tooth; });
    };
    std::vector<unsigned char> beside;
    constexpr std::pair<int, int> fronts[] = {{13, 12}, {12, 11}, {11, 21}, {21, 22}, {22, 23},
                                              {43, 42}, {42, 41}, {41, 31}, {31, 32}, {32, 33}};
    const vec3f up = FindUp(marks);
    for (const auto& [left, right] : fronts) {
        if (click(left) == marks.end() || click(right) == marks.end()) continue;
        beside.resize(points.size());
        FixPapilla(*click(left), *click(right), up, found, fixed, beside);
    }
    return beside;
}
