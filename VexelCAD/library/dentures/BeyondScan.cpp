/*
 * Extends a closed jaw past the edge of its scan with a block of assumed gum around the teeth.
 * ContinueJaw samples heights on a grid across `up`: from the scan where a ray meets it, else from
 * the nearest point of its rim. If no tooth comes low enough beyond the scan, the result is null.
 * Otherwise the places over the scan are lowered to stay hidden in the jaw, and Field turns the
 * grid into a solid that is united with it. Grid and heights are in the frame `level`, not in that
 * of the meshes.
 */
#include "VexelCAD/library/dentures/BeyondScan.h"

#include <algorithm>
#include <limits>

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"

using ml::vec3d;
using ml::vec3f;

namespace dentures {

namespace {

constexpr double Step = 0.6;   ///< mm
constexpr double Around = 7;   ///< teeth, as far as gum is grown there
constexpr double Beneath = 1;  ///< the jaw, where that tells the height itself
constexpr double High = 1000;

/// Heights over a rectangle across the way out of the gum.
struct Field {
    ml::frame level;
    double x = 0, y = 0;  ///< of the first place
    int wide = 0, deep = 0;
    std::vector<double> heights{};

    // Places run along x first: with wide = 4, place 6 is column 2 of row 1, so it lies at x + 1.2
    // and y + 0.6.
    vec3d At(int i) const { return {x + i % wide * Step, y + i / wide * Step, 0}; }

    /// All that is beneath them, down to that height.
    xPolyDataPtr Solid(double bottom) const {
        // The first `count` points are the top and the next ones the bottom in the same order, so
        // place i has its lower point at count + i.
        const int count = wide * deep;
        std::vector<vec3f> points;
        for (const bool top : {true, false})
            for (int i = 0; i < count; ++i) {
                vec3d p = At(i);
                p.z = top ? heights[i] : bottom;
                points.push_back(level.Out(p));
            }
        std::vector<ml::triangle_ids> triangles;
        const auto quad = [&](long long a, long long b, long long c, long long d) {
            triangles.push_back({a, b, c});
            triangles.push_back({a, c, d});
        };
        for (int row = 0; row + 1 < deep; ++row)
            for (int column = 0; column + 1 < wide; ++column) {
                const int a = row * wide + column, b = a + 1, c = b + wide, d = a + wide;
                quad(a, b, c, d);
                // The corners run the other way round than on top, so that the bottom faces down.
                quad(count + a, count + d, count + c, count + b);
            }
        // A wall faces outwards only if a to b goes counterclockwise as seen from above. That is
        // why the last row and the first column are walked backwards.
        const auto wall = [&](int a, int b) { quad(a, count + a, count + b, b); };
        for (int column = 0; column + 1 < wide; ++column) {
            wall(column, column + 1);
            wall((deep - 1) * wide + column + 1, (deep - 1) * wide + column);
        }
        for (int row = 0; row + 1 < deep; ++row) {
            wall((row + 1) * wide, row * wide);
            wall(row * wide + wide - 1, (row + 1) * wide + wide - 1);
        }
        return MakeMesh(points, triangles);
    }
};

}  // namespace

Result<xPolyDataPtr> ContinueJaw(xPolyData* jaw, xPolyData* scan, const vec3d& up, std::span<const Tooth> teeth,
                                 Job& job) {
    if (!jaw || !scan) return xPolyDataPtr();
    const xPolyDataPtr rim = MakePolyData();
    xMeshLibrary::BoundaryEdges(scan, rim.get());
    if (!rim->HasPointsLines() || teeth.empty()) return xPolyDataPtr();
    xMeshLibrary::ExtractLongestCurve(rim.get(), false);  // the others are holes
    Field field{ml::frame::upright({}, normalized(up))};
    std::vector<vec3f> flat;
    std::vector<double> rims;
    for (const vec3f& p : rim->Points()) {
        const vec3d at = field.level.In(p);
        // The height is dropped so that the nearest rim point is found by sideways distance alone;
        // `rims` keeps the heights in the same order.
        flat.emplace_back(vec3d(at.x, at.y, 0));
        rims.push_back(at.z);
    }
    constexpr double Far = std::numeric_limits<double>::max();
    double low[2]{Far, Far}, high[2]{-Far, -Far};
    std::vector<double> depths;
    for (const Tooth& tooth : teeth) {
        double least = Far, most = -Far;
        for (const vec3f& p : tooth.body->Points()) {
            const vec3d at = field.level.In(p);
            for (int k = 0; k < 2; ++k) low[k] = std::min(low[k], at[k]), high[k] = std::max(high[k], at[k]);
            least = std::min(least, at.z);
            most = std::max(most, at.z);
        }
        // A tooth from 4 to 12 gives 2 * 4 - 12 = -4, which is 8 below its lowest point.
        depths.push_back(2 * least - most);  // gum may fill what is below it, as deep as it is high
    }
    field.x = low[0] - Around;
    field.y = low[1] - Around;
    // A span of 50 gives 64 / 0.6 = 106.7, so 106 + 2 = 108 places. The last is at 107 * 0.6 =
    // 64.2, just past the end.
    field.wide = static_cast<int>((high[0] - low[0] + 2 * Around) / Step) + 2;
    field.deep = static_cast<int>((high[1] - low[1] + 2 * Around) / Step) + 2;
    const int count = field.wide * field.deep;
    field.heights.resize(count);
    // Bytes, because threads write neighbouring places at once, and the bits of a vector<bool>
    // share memory.
    std::vector<unsigned char> known(count);
    const auto ground = scan->polygon_tree();
    const ml::rtree::points edge(flat);
    ml::alg::parallel_for(count, [&](long i) {
        vec3d at = field.At(static_cast<int>(i));
        at.z = High;
        // Starting from High and going down, the ray meets the topmost surface first: a hit at t =
        // 997.5 is a height of 2.5.
        const auto hit = ground->first_hit({vec3d(field.level.Out(at)), -field.level.z});
        known[i] = bool(hit);
        at.z = 0;
        field.heights[i] = hit ? High - hit.t : rims[edge.closest(vec3f(at)).id];
    });
    // Only what is near a tooth counts.
    bool isNeeded = false;
    for (std::size_t tooth = 0; tooth < teeth.size(); ++tooth)
        for (const vec3f& p : teeth[tooth].body->Points()) {
            const vec3d at = field.level.In(p);
            // Rounds to the nearest place. The margin around the teeth keeps both terms positive,
            // where the cast rounds as wanted, and the index inside the grid.
            const int i = static_cast<int>((at.x - field.x) / Step + 0.5) +
                          field.wide * static_cast<int>((at.y - field.y) / Step + 0.5);
            isNeeded |= !known[i] && field.heights[i] > depths[tooth];
        }
    if (!isNeeded) return xPolyDataPtr();
    // Beneath the jaw it stays below all that is beside a place, so that it comes out nowhere.
    const std::vector<double> all = field.heights;
    double bottom = Far;
    for (int i = 0; i < count; ++i) {
        if (known[i])
            for (int row = -1; row <= 1; ++row)
                for (int column = -1; column <= 1; ++column) {
                    const int x = std::clamp(i % field.wide + column, 0, field.wide - 1),
                              y = std::clamp(i / field.wide + row, 0, field.deep - 1), other = y * field.wide + x;
                    // Reading from the copy keeps a lowered place from lowering the next ones in
                    // turn. A known 5 beside a known 4.8 and an unknown 4.5 becomes min(4, 3.8,
                    // 4.5) = 3.8.
                    field.heights[i] = std::min(field.heights[i], all[other] - (known[other] ? Beneath : 0));
                }
        bottom = std::min(bottom, field.heights[i]);
    }
    // The floor lies further down than the lowest height, so the block has some thickness
    // everywhere.
    return SolidChain(jaw, 1, job).Unite("Jaw", field.Solid(bottom - Beneath).get()).Take();
}

}  // namespace dentures
