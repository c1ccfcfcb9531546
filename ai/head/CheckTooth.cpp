#include "ai/head/CheckTooth.h"

#include <algorithm>
#include <array>

namespace ai {
namespace {

/// Of the teeth from the first incisor to the wisdom tooth, with their roots.
constexpr std::array<std::array<double, 8>, 2> kVolumes{
    {{560, 400, 700, 530, 520, 1200, 1080, 900}, {300, 340, 600, 450, 490, 1150, 1060, 900}}};  // mm3
constexpr std::array<std::array<double, 8>, 2> kLengths{
    {{22, 22, 26, 21, 21, 20, 20, 18}, {21, 22, 25, 22, 22, 20, 20, 18}}};  // mm

}  // namespace

bool LooksWhole(int number, const ToothPart& part) {
    std::vector<int> layers(part.grid.size[2]);
    int count = 0;
    for (std::size_t i = 0; i < part.likely.size(); ++i)
        if (part.likely[i] > kSurely) ++layers[part.grid.Voxel(i)[2]], ++count;
    const double side = part.grid.spacing, volume = count * side * side * side;
    const double length = double(std::ranges::count_if(layers, [](int voxels) { return voxels > 3; })) * side;
    const int jaw = number < 30 ? 0 : 1, tooth = std::clamp(number % 10, 1, 8) - 1;
    return volume > .4 * kVolumes[jaw][tooth] && volume < 2 * kVolumes[jaw][tooth] &&
           length > .55 * kLengths[jaw][tooth];
}

}  // namespace ai
