#include "ai/head/CheckTooth.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "ai/head/Clumps.h"
#include "ai/head/ToothRow.h"

namespace ai {
namespace {

/// Of the teeth from the first incisor to the wisdom tooth, with their roots.
constexpr std::array<std::array<double, 8>, 2> kVolumes{
    {{560, 400, 700, 530, 520, 1200, 1080, 900}, {300, 340, 600, 450, 490, 1150, 1060, 900}}};  // mm3
constexpr std::array<std::array<double, 8>, 2> kLengths{
    {{22, 22, 26, 21, 21, 20, 20, 18}, {21, 22, 25, 22, 22, 20, 20, 18}}};  // mm

/// How much of a part's length lies in two pieces, as two neighbours do that run together at their crowns alone.
double LengthInTwo(const ToothPart& part) {
    constexpr double least = 5;  // mm2: no spike of metal
    Grid layer = part.grid;
    layer.size[2] = 1;
    double length = 0;
    for (std::size_t from = 0; from < part.likely.size(); from += layer.Count()) {
        std::vector<std::uint8_t> inside(layer.Count());
        for (std::size_t i = 0; i < inside.size(); ++i) inside[i] = part.likely[from + i] > kSurely;
        const std::vector<Clump> pieces = TakeClumps(layer, inside);
        if (pieces.size() > 1 && double(pieces[1].voxels.size()) * layer.spacing * layer.spacing > least)
            length += layer.spacing;
    }
    return length;
}

}  // namespace

bool LooksWhole(int number, const ToothPart& part) {
    struct Layer {
        double count = 0, x = 0, y = 0, squares = 0;
    };
    std::vector<Layer> layers(part.grid.size[2]);
    for (std::size_t i = 0; i < part.likely.size(); ++i) {
        if (part.likely[i] <= kSurely) continue;
        const auto [x, y, z] = part.grid.Voxel(i);
        Layer& layer = layers[z];
        ++layer.count, layer.x += x, layer.y += y, layer.squares += double(x) * x + double(y) * y;
    }
    // How far it reaches around its middle, layer by layer: leaning doesn't count.
    double count = 0, spread = 0, length = 0;
    for (const Layer& layer : layers) {
        if (layer.count == 0) continue;
        count += layer.count;
        spread += layer.squares - (layer.x * layer.x + layer.y * layer.y) / layer.count;
        if (layer.count > 3) length += part.grid.spacing;
    }
    if (count == 0) return false;
    const double side = part.grid.spacing, volume = count * side * side * side,
                 reach = std::sqrt(spread / count) * side;
    const int jaw = number < 30 ? 0 : 1, tooth = std::clamp(number % 10, 1, 8) - 1;
    const bool hasOneRoot = tooth < (jaw == 0 ? 3 : 5);
    constexpr double forked = .25;  // of its length: some roots are, at their tips
    if (hasOneRoot && LengthInTwo(part) > forked * length) return false;
    return volume > .4 * kVolumes[jaw][tooth] && volume < 2 * kVolumes[jaw][tooth] &&
           length > .55 * kLengths[jaw][tooth] && reach < .44 * WidthOf(number);
}

}  // namespace ai
