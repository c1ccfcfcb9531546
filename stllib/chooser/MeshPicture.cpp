/*
 * Draws a part's triangles in software into a picture with a transparent background. Prepare turns
 * them into corners in the picture's space with smoothed normals; drawPart then fits their
 * bounding box into a canvas three times as fine, where each triangle is filled and shaded pixel
 * by pixel, and scales the result down. A depth per pixel settles what hides what, so the
 * triangles may come in any order.
 */
#include "stllib/chooser/MeshPicture.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <unordered_map>

namespace stllib {

namespace {

struct Vec {
    float x = 0, y = 0, z = 0;
    Vec operator+(Vec o) const { return {x + o.x, y + o.y, z + o.z}; }
    Vec operator-(Vec o) const { return {x - o.x, y - o.y, z - o.z}; }
    Vec operator*(float f) const { return {x * f, y * f, z * f}; }
};
float Dot(Vec a, Vec b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
Vec Cross(Vec a, Vec b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
// A zero vector, such as the normal of a triangle without area, comes back unchanged instead of
// dividing by zero.
Vec Unit(Vec a) {
    const float length = std::sqrt(Dot(a, a));
    return length > 0 ? a * (1 / length) : a;
}

/// From the part's space to the picture's: x right, y up, z towards the eye.
class Camera {
public:
    // The three axes stay perpendicular and of length one, so sizes are kept and there is no
    // perspective. With all angles 0 the eye looks along +y, with x to the right and z up. An
    // above of 90 looks straight down on the part, and a positive lean tips its top to the right.
    explicit Camera(const PartView& view) {
        const auto rad = [](double degrees) { return static_cast<float>(degrees * M_PI / 180); };
        const float t = rad(view.turn), e = rad(view.above), l = rad(view.lean);
        const Vec right{std::cos(t), std::sin(t), 0}, depth{-std::sin(t), std::cos(t), 0};
        const Vec up = Vec{0, 0, std::cos(e)} + depth * std::sin(e);
        m_z = Vec{0, 0, std::sin(e)} - depth * std::cos(e);
        m_x = right * std::cos(l) + up * std::sin(l);
        m_y = up * std::cos(l) - right * std::sin(l);
    }
    Vec operator()(Vec p) const { return {Dot(p, m_x), Dot(p, m_y), Dot(p, m_z)}; }

private:
    Vec m_x, m_y, m_z;
};

// Neighbours are found by their exact coordinates, without tolerance: corners a rounding error
// apart count as different points and aren't smoothed together.
struct PointHash {
    std::size_t operator()(const StlPoint& p) const {
        std::uint32_t bits[3];
        std::memcpy(bits, p.data(), sizeof(bits));
        return (bits[0] * 73856093u) ^ (bits[1] * 19349663u) ^ (bits[2] * 83492791u);
    }
};

/// Three make a triangle; in the picture's space.
struct Corner {
    Vec at, normal;
};

/// Round surfaces look round, edges stay sharp.
std::vector<Corner> Prepare(const std::vector<StlTriangle>& triangles, const Camera& camera) {
    constexpr float kSmoothest = 0.82f;  // cosine between faces that make one surface
    std::vector<Vec> faces(triangles.size());
    std::unordered_map<StlPoint, std::vector<std::uint32_t>, PointHash> around;
    around.reserve(triangles.size());
    const auto vec = [](const StlPoint& p) { return Vec{p[0], p[1], p[2]}; };
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const auto& [a, b, c] = triangles[i];
        // Left at its full length, twice the triangle's area, so large faces weigh more in the
        // sums below.
        faces[i] = Cross(vec(b) - vec(a), vec(c) - vec(a));
        for (const StlPoint& point : triangles[i]) around[point].push_back(static_cast<std::uint32_t>(i));
    }
    std::vector<Corner> corners;
    corners.reserve(3 * triangles.size());
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const Vec own = Unit(faces[i]);
        for (const StlPoint& point : triangles[i]) {
            Vec sum;
            // 0.82 is the cosine of about 35 degrees. A cylinder of 24 sides turns 15 degrees from
            // one to the next and is shaded round; a cube's faces meet at 90 degrees and keep
            // their own normals.
            for (const std::uint32_t face : around[point])
                if (Dot(own, Unit(faces[face])) > kSmoothest) sum = sum + faces[face];
            corners.push_back({camera(vec(point)), camera(Unit(sum))});
        }
    }
    return corners;
}

/// Polished metal under soft lamps: bright bands where it mirrors them, dark where it mirrors the room.
Vec Shade(Vec normal, Vec colour) {
    static const Vec kKey = Unit({-0.45f, 0.55f, 0.7f}), kFill = Unit({0.8f, 0.1f, 0.45f});
    const Vec n = Unit(normal);
    const float key = std::max(0.f, Dot(n, kKey)), fill = std::max(0.f, Dot(n, kFill));
    // The direction to the eye, (0, 0, 1), mirrored at the surface. A normal tilted 45 degrees to
    // the right, (0.71, 0, 0.71), gives (1, 0, 0): that spot mirrors what lies to the right.
    const Vec mirrored{2 * n.z * n.x, 2 * n.z * n.y, 2 * n.z * n.z - 1};
    const float lamp = std::pow(std::max(0.f, Dot(mirrored, kKey)), 18.f);
    const float rim = std::pow(1 - std::max(0.f, n.z), 3.f);
    const float light = 0.16f + 0.62f * key + 0.22f * fill + 0.18f * rim;
    const Vec lit = colour * light;
    // Added equally to all three channels, so highlights are white whatever the colour. The sum
    // can exceed 1; Canvas clamps it.
    const float gloss = 0.42f * lamp;
    return {lit.x + gloss, lit.y + gloss, lit.z + gloss};
}

// z grows towards the eye, so depths start at -1e30, behind everything drawn, and the greater one
// wins.
class Canvas {
public:
    explicit Canvas(QSize size)
        : m_width(size.width()),
          m_height(size.height()),
          m_depth(static_cast<std::size_t>(m_width) * static_cast<std::size_t>(m_height), -1e30f),
          m_image(size, QImage::Format_ARGB32_Premultiplied) {
        m_image.fill(Qt::transparent);
    }

    /// Corners in pixels.
    void Triangle(const Corner* corners, Vec colour) {
        const Vec a = corners[0].at, b = corners[1].at, c = corners[2].at;
        // Twice the area, with a sign for the winding. The sign cancels out in u and v, so both
        // windings are drawn; a triangle seen edge-on is skipped, as it would divide by almost
        // nothing.
        const float area = (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
        if (std::abs(area) < 1e-9f) return;
        const auto [left, right] = std::minmax({a.x, b.x, c.x});
        const auto [low, high] = std::minmax({a.y, b.y, c.y});
        const int x1 = std::min(m_width - 1, static_cast<int>(right)),
                  y1 = std::min(m_height - 1, static_cast<int>(high));
        for (int y = std::max(0, static_cast<int>(low)); y <= y1; ++y) {
            auto* line = reinterpret_cast<QRgb*>(m_image.scanLine(y));
            for (int x = std::max(0, static_cast<int>(left)); x <= x1; ++x) {
                const float px = static_cast<float>(x) + 0.5f, py = static_cast<float>(y) + 0.5f;
                // u and v are the weights of b and c, and a has the rest. For a (0, 0), b (4, 0),
                // c (0, 4), pixel (1, 0) has its centre at (1.5, 0.5), which gives u 0.375 and v
                // 0.125: inside.
                const float u = ((px - a.x) * (c.y - a.y) - (py - a.y) * (c.x - a.x)) / area;
                const float v = ((b.x - a.x) * (py - a.y) - (b.y - a.y) * (px - a.x)) / area;
                if (u < 0 || v < 0 || u + v > 1) continue;
                const float depth = a.z + u * (b.z - a.z) + v * (c.z - a.z);
                float& nearest = m_depth[static_cast<std::size_t>(y) * static_cast<std::size_t>(m_width) +
                                         static_cast<std::size_t>(x)];
                if (depth <= nearest) continue;
                nearest = depth;
                const Vec normal = corners[0].normal * (1 - u - v) + corners[1].normal * u + corners[2].normal * v;
                const Vec lit = Shade(normal, colour);
                const auto byte = [](float value) { return static_cast<int>(255 * std::clamp(value, 0.f, 1.f)); };
                line[x] = qRgb(byte(lit.x), byte(lit.y), byte(lit.z));
            }
        }
    }
    const QImage& Image() const { return m_image; }

private:
    // Declared before m_depth, whose size is computed from them.
    int m_width, m_height;
    std::vector<float> m_depth;
    QImage m_image;
};

}  // namespace

QImage drawPart(const std::vector<StlTriangle>& triangles, QSize size, const QColor& colour, const PartView& view) {
    constexpr int kFiner = 3;  // for smooth edges
    constexpr float kMargin = 0.04f;
    if (size.isEmpty()) return {};
    std::vector<Corner> corners = Prepare(triangles, Camera(view));
    Vec low{1e30f, 1e30f, 0}, high{-1e30f, -1e30f, 0};
    for (const Corner& corner : corners) {
        low = {std::min(low.x, corner.at.x), std::min(low.y, corner.at.y), 0};
        high = {std::max(high.x, corner.at.x), std::max(high.y, corner.at.y), 0};
    }
    Canvas canvas(size * kFiner);
    const auto width = static_cast<float>(size.width() * kFiner), height = static_cast<float>(size.height() * kFiner);
    // highest sets a least height for the scale, so a short part can be drawn smaller than the
    // picture allows. At 100 pixels high, a part of 10 with a highest of 20 gets 0.92 * 300 / 20 =
    // 13.8 and ends up 46 pixels tall, unless the width limits it first.
    const float tall = std::max({1e-6f, high.y - low.y, static_cast<float>(view.highest)});
    const float scale = (1 - 2 * kMargin) * std::min(width / std::max(1e-6f, high.x - low.x), height / tall);
    const Vec middle = (low + high) * 0.5f;
    const Vec metal{static_cast<float>(colour.redF()), static_cast<float>(colour.greenF()),
                    static_cast<float>(colour.blueF())};
    // y changes sign because image rows run downwards; z keeps its sign for the depth test.
    for (Corner& corner : corners)
        corner.at = {width / 2 + scale * (corner.at.x - middle.x), height / 2 - scale * (corner.at.y - middle.y),
                     scale * corner.at.z};
    for (std::size_t i = 0; i + 2 < corners.size(); i += 3) canvas.Triangle(&corners[i], metal);
    // Each pixel blends about nine fine ones, alpha included, which softens the outline.
    return canvas.Image().scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

}  // namespace stllib
