/*
 * Lays a flat picture onto a surface by paired points. Both sets are taken about their middles and
 * projected to complex numbers, so that a single complex factor holds turn and scale. With enough
 * points, a search first tilts the line of sight to where the projections agree best. The factor
 * and the two frames then make the matrix, and the middles give its shift.
 */
#include "VexelCAD/library/matching/PictureMatch.h"

#include <cmath>
#include <complex>
#include <vector>

#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/optimise/cma_es.h"

namespace ml::matching {
namespace {

using Flat = std::complex<double>;

/// With z towards the viewer.
frame FacingWay(const vec3d& way) {
    return frame::upright({}, normalized(way));
}
Flat Seen(const frame& view, const vec3d& p) {
    return {dot(p, view.x), dot(p, view.y)};
}

// Adds to `middle`, so that has to come in as zero.
std::vector<vec3d> AroundMiddle(std::span<const vec3f> points, vec3d& middle) {
    for (const vec3f& p : points) middle += vec3d(p) / static_cast<double>(points.size());
    std::vector<vec3d> around;
    for (const vec3f& p : points) around.push_back(vec3d(p) - middle);
    return around;
}

/// The turn and scale that bring the points of the picture nearest to those of the surface, and the square of what is
/// left between them.
struct Similarity {
    Flat turn;
    double rest = 0;

    Similarity(const std::vector<Flat>& picture, const std::vector<vec3d>& surface, const frame& view) {
        double size = 0;
        for (std::size_t i = 0; i < picture.size(); ++i) {
            const Flat goal = Seen(view, surface[i]);
            turn += std::conj(picture[i]) * goal;
            size += std::norm(picture[i]);
            rest += std::norm(goal);
        }
        // Needs `turn` as the plain sum, before the division below. Rounding could push the
        // difference just under zero, which would spoil the root taken of it later.
        rest = std::max(0., rest - std::norm(turn) / size);
        turn /= size;
    }
};

/// The user's direction is a guess, more so than his clicks.
vec3d FindView(const std::vector<Flat>& picture, const std::vector<vec3d>& surface, const vec3d& view) {
    constexpr double clicks = 0.2, guess = 0.2, most = 0.6;  // mm, and tangents
    const frame seen = FacingWay(-view);
    const auto tilted = [&](const std::vector<double>& tilt) { return seen.z + seen.x * tilt[0] + seen.y * tilt[1]; };
    const auto cost = [&](const std::vector<double>& tilt) {
        // How a frame is turned about its z doesn't matter here, as the fitted turn takes that up.
        // A rest of 0.04 square mm costs 1, as much as a tilt of 0.2.
        return Similarity(picture, surface, FacingWay(tilted(tilt))).rest / (clicks * clicks) +
               (tilt[0] * tilt[0] + tilt[1] * tilt[1]) / (guess * guess);
    };
    const std::array start{0., 0.}, lower{-most, -most}, upper{most, most};
    optimise::cma_options options;
    options.step = 0.1;
    return -tilted(optimise::minimise(cost, start, lower, upper, options).best);
}

}  // namespace

std::optional<PictureMatch> MatchPicture(std::span<const vec3f> picture, const vec3d& front,
                                         std::span<const vec3f> surface, const vec3d& view) {
    const std::size_t count = std::min(picture.size(), surface.size());
    vec3d from, to;
    const std::vector<vec3d> flat = AroundMiddle(picture.first(count), from),
                             solid = AroundMiddle(surface.first(count), to);
    const frame own = FacingWay(front);
    std::vector<Flat> marks;
    double size = 0;
    for (const vec3d& p : flat) {
        marks.push_back(Seen(own, p));
        size += std::norm(marks.back());
    }
    constexpr double least = 1e-12;
    if (size < least) return {};
    // Three points give six numbers for six unknowns: two each for shift, tilt, and turn with
    // scale. Only a fourth leaves a surplus to judge the tilt by.
    constexpr std::size_t enough = 4;  // to tell the direction, too
    const frame seen = FacingWay(-(count < enough ? view : FindView(marks, solid, view)));
    const Similarity found(marks, solid, seen);
    const double scale = std::abs(found.turn);
    if (scale * scale * size < least) return {};

    // The picture's x axis is 1 and its y axis is i, each times the factor. With a factor of 2i,
    // own.x goes to twice seen.y and own.y to twice -seen.x.
    const vec3d x = seen.x * found.turn.real() + seen.y * found.turn.imag(),
                y = seen.y * found.turn.real() - seen.x * found.turn.imag(), z = seen.z * scale;
    PictureMatch match{{}, std::sqrt(found.rest / static_cast<double>(count))};
    for (int row = 0; row < 3; ++row) {
        double* const line = match.Move.data() + 4 * row;
        for (int column = 0; column < 3; ++column)
            line[column] = x[row] * own.x[column] + y[row] * own.y[column] + z[row] * own.z[column];
        // Takes the middle of the picture's points to that of the surface's, which also settles
        // the depth that the view can't show.
        line[3] = to[row] - line[0] * from.x - line[1] * from.y - line[2] * from.z;
    }
    match.Move[15] = 1;
    return match;
}

}  // namespace ml::matching
