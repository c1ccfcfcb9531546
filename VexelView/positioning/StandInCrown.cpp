/*
 * Builds a closed, rounded block in the size of a typical crown, for a tooth that has no crown
 * model. The tooth number picks the size from a table, the two directions give a right-handed
 * frame, and a sphere of rings between two poles is bulged and scaled into it. The directions must
 * not be parallel, or the frame collapses.
 */
#include "VexelView/positioning/AutomaticPositioning.h"

namespace positioning {
namespace {

/// Of the crown: from neighbour to neighbour, from cheek to tongue, and its height.
struct CrownSize {
    float along, across, height;
};
constexpr CrownSize Upper[8] = {{8.5f, 7, 10.5f}, {6.5f, 6, 9},   {7.5f, 8, 10}, {7, 9, 8.5f},
                                {7, 9, 8.5f},     {10, 11, 7.5f}, {9, 11, 7},    {8.5f, 10, 6.5f}};
constexpr CrownSize Lower[8] = {{5, 6, 9}, {5.5f, 6.5f, 9.5f}, {7, 7.5f, 11},  {7, 7.5f, 8.5f},
                                {7, 8, 8}, {11, 10.5f, 7.5f},  {10.5f, 10, 7}, {10, 9.5f, 7}};

// An exponent below 1 pushes the sphere towards a box: 0.5 becomes about 0.66. The sign is put
// back afterwards because a negative base would give NaN.
float Rounded(double x) {
    return static_cast<float>(std::copysign(std::pow(std::abs(x), 0.6), x));
}

}  // namespace

Surface StandInCrown(int tooth, const ml::vec3f& middle, const ml::vec3f& axis, const ml::vec3f& along) {
    // Tooth 36 gives number 6 and the lower table, so 11 x 10.5 x 7.5. A last digit of 0 or 9 is
    // clamped to 1 or 8.
    const int number = std::clamp(tooth % 10, 1, 8);
    const CrownSize size = (tooth / 10 <= 2 ? Upper : Lower)[number - 1];
    const ml::vec3f up = ml::normalized(axis), across = ml::normalized(ml::cross(up, along));
    // This is `along` without its part in the direction of the axis, so a slanted input still
    // gives a right angle.
    const ml::vec3f side = ml::cross(across, up);

    constexpr int Rings = 24, Around = 48;
    Surface crown;
    const auto add = [&](double polar, double turn) {
        const float flat = Rounded(std::sin(polar));
        crown.points.push_back(middle + side * (flat * Rounded(std::cos(turn)) * size.along / 2) +
                               across * (flat * Rounded(std::sin(turn)) * size.across / 2) +
                               up * (Rounded(std::cos(polar)) * size.height / 2));
    };
    add(0, 0);
    for (int i = 1; i < Rings; ++i)
        for (int k = 0; k < Around; ++k) add(M_PI * i / Rings, 2 * M_PI * k / Around);
    add(M_PI, 0);

    // Ring 1 starts at index 1, after the upper pole. The remainder closes the seam: k = 48 is k =
    // 0 again.
    const auto id = [](int ring, int k) -> long long { return 1 + (ring - 1) * Around + k % Around; };
    const auto last = static_cast<long long>(crown.points.size()) - 1;
    for (int k = 0; k < Around; ++k) {
        crown.triangles.push_back({0, id(1, k), id(1, k + 1)});
        // The order is reversed against the upper cap, so that this one faces outwards too.
        crown.triangles.push_back({last, id(Rings - 1, k + 1), id(Rings - 1, k)});
        for (int i = 1; i + 1 < Rings; ++i) {
            crown.triangles.push_back({id(i, k), id(i + 1, k), id(i + 1, k + 1)});
            crown.triangles.push_back({id(i, k), id(i + 1, k + 1), id(i, k + 1)});
        }
    }
    return crown;
}

}  // namespace positioning
