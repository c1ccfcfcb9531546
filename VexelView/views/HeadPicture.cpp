/*
 * Draws a shaded head without a graphics card. Head() describes the shape as an approximate
 * distance, built from ellipsoids that are joined softly. Surface() finds that shape's corners
 * once by following rays from outside towards the middle, and they are kept for later calls.
 * HeadPicture() projects them for the wanted camera, fills the triangles between them with a depth
 * buffer at twice the size, and scales the result down.
 */
#include "VexelView/views/HeadPicture.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VexelView/views/ViewPlane.h"

using namespace views;

namespace {

/// About the distance from an ellipsoid's surface, below 0 inside.
double Ellipsoid(const VolumeVector& p, const VolumeVector& centre, const VolumeVector& radii) {
    // With q as the offset in radii, inner becomes its length and outer the length of q divided by
    // the radii once more. For a sphere of radius 2 and a point 3 from its centre they are 1.5 and
    // 0.75, which gives 1.5 * 0.5 / 0.75 = 1, the true distance.
    double inner = 0, outer = 0;
    for (int a = 0; a < 3; ++a) {
        const double q = (p.v[a] - centre.v[a]) / radii.v[a];
        inner += q * q;
        outer += q * q / (radii.v[a] * radii.v[a]);
    }
    inner = std::sqrt(inner);
    // At the very centre the quotient would be 0 / 0, so a radius serves as the depth.
    return outer > 0 ? inner * (inner - 1) / std::sqrt(outer) : -radii.v[0];
}

/// The nearer of two shapes, with the seam between them filled.
double Join(double a, double b, double seam) {
    // The filling is strongest where both distances are equal: h is 1 and a quarter of the seam is
    // taken off. Where they differ by the seam or more, h is 0 and the plain minimum remains.
    const double h = std::max(seam - std::abs(a - b), 0.0) / seam;
    return std::min(a, b) - h * h * seam / 4;
}

/// A head about 2 high. Its left is +x, its back +y.
double Head(const VolumeVector& p) {
    // Folding x to its absolute value makes both halves alike, so one ellipsoid at a positive x
    // appears on either side.
    const VolumeVector q{{std::abs(p.v[0]), p.v[1], p.v[2]}};
    double d = Ellipsoid(q, {{0, .14, .30}}, {{.72, .88, .70}});
    d = Join(d, Ellipsoid(q, {{0, -.24, -.30}}, {{.54, .52, .72}}), .2);
    d = Join(d, Ellipsoid(q, {{0, -.56, -.84}}, {{.22, .18, .16}}), .2);
    d = Join(d, Ellipsoid(q, {{0, .26, -1.1}}, {{.40, .44, .85}}), .15);
    // Joining the negated shape with an ellipsoid and negating again cuts a hollow with a soft
    // rim. The next ellipsoid sits inside that hollow and has to come after it, or it would be cut
    // away as well.
    d = -Join(-d, Ellipsoid(q, {{.25, -.88, .08}}, {{.16, .16, .10}}), .12);
    d = Join(d, Ellipsoid(q, {{.24, -.68, .07}}, {{.11, .11, .08}}), .02);
    d = Join(d, Ellipsoid(q, {{0, -.74, -.10}}, {{.07, .14, .26}}), .08);
    d = Join(d, Ellipsoid(q, {{0, -.86, -.26}}, {{.10, .10, .08}}), .12);
    d = Join(d, Ellipsoid(q, {{0, -.72, -.50}}, {{.17, .09, .05}}), .06);
    d = Join(d, Ellipsoid(q, {{.72, .14, .0}}, {{.09, .17, .24}}), .05);
    return d;
}

struct Corner {
    VolumeVector Place, Normal;
};

// Numbers of steps, not of corners: there are 73 corners in each of 49 rings.
constexpr int Around = 72, Rings = 48;

std::vector<Corner> Surface() {
    std::vector<Corner> corners;
    corners.reserve((Around + 1) * (Rings + 1));
    for (int ring = 0; ring <= Rings; ++ring) {
        // The last corner of a ring repeats the first, so the triangles need no wrap-around.
        for (int i = 0; i <= Around; ++i) {
            const double polar = M_PI * ring / Rings, turn = 2 * M_PI * i / Around;
            const VolumeVector out{
                {std::sin(polar) * std::cos(turn), std::sin(polar) * std::sin(turn), std::cos(polar)}};
            // Every point can be seen from the middle: one ray from outside finds it.
            double away = 2.2;
            // The lowest ellipsoid ends at z = -1.95, so the start at 2.2 lies outside. Taking 0.8
            // of the gap leaves a margin, because Ellipsoid() only approximates the distance and a
            // full step could pass the surface.
            for (int step = 0; step < 40 && away > 0; ++step) {
                const double gap = Head(out * away);
                if (gap < 1e-3) break;
                away -= gap * 0.8;
            }
            const VolumeVector place = out * away;
            VolumeVector normal;
            for (int a = 0; a < 3; ++a) {
                VolumeVector aside;
                aside.v[a] = 0.01;
                // The difference isn't divided by the distance of the two places, since Unit()
                // takes the length out anyway.
                normal.v[a] = Head(place + aside) - Head(place + -aside);
            }
            corners.push_back({place, Unit(normal)});
        }
    }
    return corners;
}

}  // namespace

QImage HeadPicture(int size, const VolumeVector& directionOfProjection, const VolumeVector& viewUp) {
    static const std::vector<Corner> surface = Surface();
    // The upward direction needn't be at right angles to the view, because up is computed anew
    // from the other two. It must not be parallel to it, or there would be no direction to the
    // right.
    const VolumeVector away = Unit(directionOfProjection), right = Unit(Cross(away, viewUp)), up = Cross(right, away);
    const VolumeVector light = Unit(up * 0.5 + right * -0.35 + away * -0.8);
    const int fine = 2 * size;  // every pixel is the mean of four
    struct Seen {
        double X, Y, Depth, Light;
    };
    std::vector<Seen> seen;
    for (const Corner& corner : surface) {
        // The square spans 2.7 units. Lifting the head by 0.15 leaves a margin above it in an
        // upright view and lets the lower end run out of the picture.
        const VolumeVector place = corner.Place + VolumeVector{{0, 0, 0.15}};
        seen.push_back({fine * (0.5 + Dot(place, right) / 2.7), fine * (0.5 - Dot(place, up) / 2.7), Dot(place, away),
                        0.30 + 0.70 * std::max(0.0, Dot(corner.Normal, light))});
    }
    QImage picture(fine, fine, QImage::Format_ARGB32_Premultiplied);
    picture.fill(Qt::transparent);
    std::vector<double> depth(std::size_t(fine) * fine, 1e9);
    // Pixels of 32 bits leave no padding at the end of a row, so y * fine + x finds a pixel.
    QRgb* const pixels = reinterpret_cast<QRgb*>(picture.bits());
    const auto fill = [&](const Seen& a, const Seen& b, const Seen& c) {
        // Twice the area, with a sign for the sense of rotation. As v and w are divided by it,
        // both senses are filled, and the depth buffer sorts out the far side. Triangles at the
        // poles shrink to nothing and are skipped.
        const double area = (b.X - a.X) * (c.Y - a.Y) - (c.X - a.X) * (b.Y - a.Y);
        if (std::abs(area) < 1e-9) return;
        const int x0 = std::max(0, int(std::min({a.X, b.X, c.X}))),
                  x1 = std::min(fine - 1, int(std::max({a.X, b.X, c.X})));
        const int y0 = std::max(0, int(std::min({a.Y, b.Y, c.Y}))),
                  y1 = std::min(fine - 1, int(std::max({a.Y, b.Y, c.Y})));
        for (int y = y0; y <= y1; ++y) {
            for (int x = x0; x <= x1; ++x) {
                const double px = x + 0.5 - a.X, py = y + 0.5 - a.Y;
                // The shares of b and c at the pixel's centre. With a = (0, 0), b = (4, 0), c =
                // (0, 4) and pixel (1, 1) both are 6 / 16 = 0.375; their sum is below 1, so the
                // pixel is inside.
                const double v = (px * (c.Y - a.Y) - (c.X - a.X) * py) / area;
                const double w = ((b.X - a.X) * py - px * (b.Y - a.Y)) / area;
                // The small tolerance keeps pixels on the edge between two triangles from being
                // missed by both.
                if (v < -1e-6 || w < -1e-6 || v + w > 1 + 1e-6) continue;
                const double z = a.Depth + v * (b.Depth - a.Depth) + w * (c.Depth - a.Depth);
                double& nearest = depth[std::size_t(y) * fine + x];
                if (z >= nearest) continue;
                nearest = z;
                const double shade = a.Light + v * (b.Light - a.Light) + w * (c.Light - a.Light);
                const auto tone = [&](int full) { return std::min(255, int(full * shade)); };
                pixels[std::size_t(y) * fine + x] = qRgb(tone(232), tone(224), tone(214));
            }
        }
    };
    for (int ring = 0; ring < Rings; ++ring) {
        for (int i = 0; i < Around; ++i) {
            const int corner = ring * (Around + 1) + i;
            // The four corners of a patch, two from this ring and two from the next; the triangles
            // share the diagonal from b to c.
            const Seen &a = seen[corner], &b = seen[corner + 1], &c = seen[corner + Around + 1],
                       &d = seen[corner + Around + 2];
            fill(a, b, c);
            fill(b, d, c);
        }
    }
    // Averaging suits colours that are multiplied by their alpha: the rim fades into the
    // transparent ground without a dark fringe.
    return picture.scaled(size, size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}
