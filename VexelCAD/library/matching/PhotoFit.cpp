/*
 * Finds the shift, turn and scale by which a mesh looks most like a photograph. Fit prepares the
 * photograph's edges and the usable triangles once; each trial then draws the mesh, smooths the
 * picture and compares edge directions. FitToPhoto searches six values between -1 and 1, first
 * widely, then finely around the best. Drawing and the final matrix go through the same Turn and
 * Shift, so the move returned is the one that was scored.
 */
#include "VexelCAD/library/matching/PhotoFit.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/turned.h"
#include "VexelCAD/library/optimise/cma_es.h"

namespace ml::matching {
namespace {

using Values = std::vector<double>;
/// Shifts to the right and up in mm, turns about these axes and the one to the viewer in degrees, and the scale.
constexpr std::array<double, 6> Reach{4, 4, 10, 10, 10, 0.08};

struct Image {
    int columns, rows;
    std::vector<float> values;
    // Places outside take the value at the rim, so smoothing and edges need no special case there.
    // The image must have at least one pixel.
    float At(int x, int y) const {
        return values[static_cast<std::size_t>(std::clamp(y, 0, rows - 1) * columns + std::clamp(x, 0, columns - 1))];
    }
};

/// Over about three pixels.
void Smooth(Image& image) {
    // The middle weight and twice the other two add up to 1, so the overall brightness stays.
    constexpr std::array<float, 3> weights{0.4026f, 0.2442f, 0.0545f};
    for (const auto& [dx, dy] : {std::array{1, 0}, {0, 1}}) {
        // The sums must read values that this pass hasn't changed, hence the copy. The second pass
        // then works on the result of the first.
        Image out = image;
        for (int y = 0; y < image.rows; ++y)
            for (int x = 0; x < image.columns; ++x) {
                float sum = weights[0] * image.At(x, y);
                for (int i = 1; i < 3; ++i)
                    sum += weights[static_cast<std::size_t>(i)] *
                           (image.At(x + i * dx, y + i * dy) + image.At(x - i * dx, y - i * dy));
                out.values[static_cast<std::size_t>(y * image.columns + x)] = sum;
            }
        image = std::move(out);
    }
}

/// The direction in which it grows brighter. Where it hardly does, that counts little.
std::array<float, 2> Edge(const Image& image, int x, int y) {
    // Under the root this damps weak edges and avoids a division by zero: a difference of 1 gives
    // a length of 0.98, one of 0.05 only 0.22.
    constexpr float noise = 0.05f;
    const float dx = image.At(x + 1, y) - image.At(x - 1, y), dy = image.At(x, y + 1) - image.At(x, y - 1);
    const float size = std::sqrt(dx * dx + dy * dy + noise);
    return {dx / size, dy / size};
}

// Keeps a reference to the photograph, which has to outlive it. Scoring changes no member, as the
// search is asked to run trials in parallel.
class Fit {
public:
    Fit(const PhotoGrid& photo, std::span<const vec3f> points, std::span<const triangle_ids> triangles)
        : m_photo(photo), m_front(cross(photo.right, photo.up)) {
        Image seen{photo.columns, photo.rows, photo.brightness};
        const auto [dark, bright] = std::ranges::minmax(seen.values);
        // Stretched to 0 to 1, so that the fixed noise in Edge means the same for pale and dark
        // photographs. An evenly coloured one doesn't divide by zero.
        for (float& value : seen.values) value = (value - dark) / std::max(bright - dark, 1e-6f);
        Smooth(seen);
        for (int y = 0; y < photo.rows; ++y)
            for (int x = 0; x < photo.columns; ++x)
                if (photo.counts[static_cast<std::size_t>(y * photo.columns + x)])
                    m_edges.push_back({x, y, Edge(seen, x, y)});
        Take(points, triangles);
    }
    // This also keeps the mean over the edges from dividing by zero.
    bool IsPossible() const { return m_edges.size() > 100 && m_triangles.size() > 100; }

    /// Below 0, the lower the better: how well the edges run along each other.
    double operator()(const Values& parts) const {
        Image image = Draw(parts);
        Smooth(image);
        double sum = 0;
        for (const auto& [x, y, seen] : m_edges) {
            const auto own = Edge(image, x, y);
            const float along = seen[0] * own[0] + seen[1] * own[1], across = own[0] * seen[1] - own[1] * seen[0];
            // For edges of length 1 this is -1 when they are parallel, 0 at 45 degrees and 1 at a
            // right angle. The squares make opposite directions count as parallel, so it doesn't
            // matter which side is brighter.
            sum += across * across - along * along;
        }
        return sum / static_cast<double>(m_edges.size());
    }

    std::array<double, 16> Move(const Values& parts) const {
        std::array<double, 16> move{};
        for (int i = 0; i < 3; ++i) {
            vec3d axis;
            axis[static_cast<std::size_t>(i)] = 1;
            // The columns of the matrix are the turned axes; it is stored row by row, so the shift
            // ends up at 3, 7 and 11.
            const vec3d column = Turn(parts, axis);
            for (int row = 0; row < 3; ++row) move[static_cast<std::size_t>(4 * row + i)] = column[std::size_t(row)];
        }
        // The turn is about the middle of the mesh. Written out, Turn(p - middle) + middle + shift
        // leaves this part that doesn't depend on p.
        const vec3d rest = m_middle + Shift(parts) - Turn(parts, m_middle);
        for (int row = 0; row < 3; ++row) move[static_cast<std::size_t>(4 * row + 3)] = rest[std::size_t(row)];
        move[15] = 1;
        return move;
    }

private:
    struct Pixel {
        int x, y;
        std::array<float, 2> edge;
    };

    vec3d Turn(const Values& parts, const vec3d& v) const {
        constexpr double degree = M_PI / 180;
        // The axes stay those of the photograph, so the order of the turns matters. A part of 0.5
        // turns by 5 degrees, and -1 in the last one scales to 0.92.
        vec3d out = turned(v, m_photo.right, parts[2] * Reach[2] * degree);
        out = turned(out, m_photo.up, parts[3] * Reach[3] * degree);
        return turned(out, m_front, parts[4] * Reach[4] * degree) * (1 + parts[5] * Reach[5]);
    }
    vec3d Shift(const Values& parts) const {
        // No shift towards the viewer is sought: the picture is drawn without perspective, so it
        // wouldn't show.
        return m_photo.right * (parts[0] * Reach[0]) + m_photo.up * (parts[1] * Reach[1]);
    }

    /// Only what may come to lie in the picture, and faces the viewer.
    void Take(std::span<const vec3f> points, std::span<const triangle_ids> triangles) {
        constexpr double Around = 6, Away = -0.3;  // mm, and how far a triangle may face away now
        const double width = m_photo.columns * m_photo.pixel, height = m_photo.rows * m_photo.pixel;
        // New numbers of the points, -1 for those not taken yet. Draw thus handles only points
        // that some kept triangle uses.
        std::vector<int> ids(points.size(), -1);
        std::vector<vec3d> normals;
        for (const triangle_ids& triangle : triangles) {
            const vec3d a(points[triangle[0]]), b(points[triangle[1]]), c(points[triangle[2]]);
            // Only the first corner decides whether a triangle is near the picture. Its normal may
            // point up to about 17 degrees behind the picture plane, since a turn can still bring
            // it into view.
            const vec3d normal = cross(b - a, c - a), way = a - m_photo.corner;
            const double x = dot(way, m_photo.right), y = dot(way, m_photo.up);
            if (x < -Around || y < -Around || x > width + Around || y > height + Around ||
                dot(normal, m_front) < Away * length(normal))
                continue;
            std::array<int, 3> own;
            for (std::size_t i = 0; i < 3; ++i) {
                int& id = ids[static_cast<std::size_t>(triangle[i])];
                if (id < 0) {
                    id = static_cast<int>(m_points.size());
                    m_points.emplace_back(points[triangle[i]]);
                    normals.emplace_back();
                }
                // Not normalised yet, so larger triangles count more; only kept ones contribute.
                normals[static_cast<std::size_t>(id)] += normal;
                own[i] = id;
            }
            m_triangles.push_back(own);
        }
        for (const vec3d& p : m_points) m_middle += p / static_cast<double>(m_points.size());
        for (const vec3d& normal : normals) m_normals.push_back(normalized(normal));
    }

    /// As the photograph would show it, lit from the front before a dark mouth.
    Image Draw(const Values& parts) const {
        constexpr float Ambient = 0.25f;
        // The axes are turned back once instead of turning every point, which leaves one dot
        // product per axis and point. Dividing by the pixel size gives places in pixels.
        const vec3d x = Back(parts, m_photo.right) / m_photo.pixel, y = Back(parts, m_photo.up) / m_photo.pixel;
        const vec3d z = Back(parts, m_front);
        const vec3d shift = m_middle + Shift(parts) - m_photo.corner;
        const double left = dot(shift, m_photo.right) / m_photo.pixel, low = dot(shift, m_photo.up) / m_photo.pixel;
        struct Seen {
            float x, y, z, light;
        };
        std::vector<Seen> seen(m_points.size());
        // Turn also scales, so `z` is as long as the scale; dividing by it keeps the light
        // independent of size.
        const double size = length(z);
        for (std::size_t i = 0; i < m_points.size(); ++i) {
            const vec3d way = m_points[i] - m_middle;
            seen[i] = {static_cast<float>(dot(way, x) + left), static_cast<float>(dot(way, y) + low),
                       static_cast<float>(dot(way, z)),
                       Ambient + (1 - Ambient) * std::max(0.f, static_cast<float>(dot(m_normals[i], z) / size))};
        }
        Image image{m_photo.columns, m_photo.rows,
                    std::vector<float>(static_cast<std::size_t>(m_photo.columns * m_photo.rows))};
        // Larger depths are nearer to the viewer, so the first triangle at a pixel beats this
        // start value.
        std::vector<float> depths(image.values.size(), std::numeric_limits<float>::lowest());
        for (const auto& [i, j, k] : m_triangles) {
            const Seen &a = seen[std::size_t(i)], &b = seen[std::size_t(j)], &c = seen[std::size_t(k)];
            const float area = (b.x - a.x) * (c.y - a.y) - (c.x - a.x) * (b.y - a.y);
            // Triangles seen from behind or edge-on are left out, which also keeps the divisions
            // by `area` valid.
            if (area <= 0) continue;
            // Pixels lie at whole numbers: corners from 2.3 to 5.8 cover columns 3 to 5. The box
            // is cut to the image, so the indices below stay inside.
            const int first = std::max(0, static_cast<int>(std::ceil(std::min({a.x, b.x, c.x})))),
                      last = std::min(image.columns - 1, static_cast<int>(std::max({a.x, b.x, c.x}))),
                      bottom = std::max(0, static_cast<int>(std::ceil(std::min({a.y, b.y, c.y})))),
                      top = std::min(image.rows - 1, static_cast<int>(std::max({a.y, b.y, c.y})));
            for (int row = bottom; row <= top; ++row)
                for (int column = first; column <= last; ++column) {
                    const float px = static_cast<float>(column), py = static_cast<float>(row);
                    // The shares of corners b and c at this pixel; a has the rest. If one of the
                    // three is negative, the pixel lies outside.
                    const float v = ((px - a.x) * (c.y - a.y) - (c.x - a.x) * (py - a.y)) / area,
                                w = ((b.x - a.x) * (py - a.y) - (px - a.x) * (b.y - a.y)) / area;
                    const auto at = static_cast<std::size_t>(row * image.columns + column);
                    const float depth = a.z + v * (b.z - a.z) + w * (c.z - a.z);
                    if (v < 0 || w < 0 || v + w > 1 || depth <= depths[at]) continue;
                    depths[at] = depth;
                    image.values[at] = a.light + v * (b.light - a.light) + w * (c.light - a.light);
                }
        }
        return image;
    }
    /// What a turned point is along an axis, the point itself is along this.
    vec3d Back(const Values& parts, const vec3d& axis) const {
        // Works because Turn is linear: its effect on the three unit axes gives the transposed
        // matrix times `axis`.
        return {dot(Turn(parts, {1, 0, 0}), axis), dot(Turn(parts, {0, 1, 0}), axis),
                dot(Turn(parts, {0, 0, 1}), axis)};
    }

    const PhotoGrid& m_photo;
    const vec3d m_front;
    std::vector<Pixel> m_edges;
    std::vector<vec3d> m_points, m_normals;
    std::vector<std::array<int, 3>> m_triangles;
    vec3d m_middle;
};

}  // namespace

std::optional<std::array<double, 16>> FitToPhoto(const PhotoGrid& photo, std::span<const vec3f> points,
                                                 std::span<const triangle_ids> triangles, Job& job) {
    const Fit fit(photo, points, triangles);
    if (!fit.IsPossible()) return {};
    // All zeros leave the mesh where it is, and the bounds of 1 stand for the full Reach.
    const Values start(Reach.size()), lower(Reach.size(), -1), upper(Reach.size(), 1);
    const double before = fit(start);
    optimise::cma_options options;
    options.parallel = true;
    options.stop = [&job] { return job.IsCancelled(); };
    options.population = 40;
    options.generations = 30;
    const auto near = optimise::minimise(fit, start, lower, upper, options);
    job.Report(0.7);
    options.population = 16;
    // The second search starts from the first result with small steps: 0.02 is 0.08 mm of shift or
    // 0.2 degrees of turn. The other options, such as the stop on cancelling, still hold.
    options.step = 0.02;
    const auto found = optimise::minimise(fit, near.best, lower, upper, options);
    // Nothing is returned unless the score beats that of the unmoved mesh; a NaN fails this test
    // as well.
    if (job.IsCancelled() || !(found.value < before)) return {};
    return fit.Move(found.best);
}

}  // namespace ml::matching
