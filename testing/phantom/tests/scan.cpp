/*
 * Checks the simulated surfaces against independent measures: the CT volume of the same head, the
 * truth that the head reports, and the distance functions of its teeth. Some tests look at whole
 * scans for closedness, margins and folds, others at single teeth for size, gaps and contact. The
 * helpers read a volume between voxels, measure to a mesh edge and count unpaired edges.
 */
#include <gtest/gtest.h>

#include "testing/phantom/head.h"
#include "testing/phantom/scan.h"

using namespace phantom;

namespace {

/// Hounsfield value between the voxels.
double Sample(const Volume& volume, const std::array<float, 3>& p) {
    const Point first = volume.grid.At(0, 0, 0);
    std::array<int, 3> i;
    Point f;
    for (int c = 0; c < 3; ++c) {
        const double at = (p[c] - first[c]) / volume.grid.spacing[c];
        // The cast rounds down only for numbers from 0 up, and the next voxel is read too, so the
        // point must lie inside the grid and before its last voxels. The grid must not be tilted.
        i[c] = static_cast<int>(at);
        f[c] = at - i[c];
    }
    double value = 0;
    for (int n = 0; n < 8; ++n) {
        const int x = n & 1, y = n >> 1 & 1, z = n >> 2;
        // Each of the eight voxels around counts by its nearness. A quarter of the way along x,
        // the left ones weigh .75 and the right ones .25.
        value += (x ? f[0] : 1 - f[0]) * (y ? f[1] : 1 - f[1]) * (z ? f[2] : 1 - f[2]) *
                 volume.At(i[0] + x, i[1] + y, i[2] + z);
    }
    return value;
}

double ToEdge(const Point& p, const std::array<float, 3>& a, const std::array<float, 3>& b) {
    double along = 0, length = 0, distance = 0;
    for (int c = 0; c < 3; ++c) along += (p[c] - a[c]) * (b[c] - a[c]), length += (b[c] - a[c]) * (b[c] - a[c]);
    // The clamp keeps the foot of the perpendicular between the ends. The 1e-12 avoids a division
    // by zero for an edge without length.
    const double t = std::clamp(along / std::max(length, 1e-12), 0.0, 1.0);
    for (int c = 0; c < 3; ++c) distance += std::pow(p[c] - a[c] - t * (b[c] - a[c]), 2);
    return std::sqrt(distance);
}

/// Edges that don't have exactly one triangle on each side.
int LooseEdges(const Mesh& mesh) {
    // Edges are kept with their direction. In a closed mesh whose triangles all turn the same way,
    // 3 to 7 occurs once and 7 to 3 once; a triangle turned the wrong way shows up as a double.
    std::map<std::pair<std::uint32_t, std::uint32_t>, int> edges;
    for (const auto& t : mesh.triangles)
        for (int i = 0; i < 3; ++i) ++edges[{t[i], t[(i + 1) % 3]}];
    int loose = 0;
    for (const auto& [edge, count] : edges) {
        const auto back = edges.find({edge.second, edge.first});
        loose += count != 1 || back == edges.end();
    }
    return loose;
}

}  // namespace

TEST(Scan, AgreesWithTheCt) {
    const Head head;
    const ToothTruth tooth = head.Truth().teeth[5];
    ASSERT_EQ(tooth.fdi, 16);
    Grid grid;
    grid.size = {130, 130, 110};
    grid.spacing = {.1, .1, .1};
    // The grid spans 13 x 13 x 11 mm and its centre is moved up into the crown.
    for (int c = 0; c < 3; ++c) grid.centre[c] = tooth.cervix[c] + tooth.axis[c] * 3;
    const Volume volume = head.Volume(grid);

    // On a crown's surface in air the value is half of enamel and half of air; it falls by 3900 a voxel.
    ScanOptions options;
    options.jaw = Jaw::Upper;
    options.triangles = 100'000;
    const Mesh scan = head.Scan(options);
    int points = 0, far = 0;
    for (std::size_t i = 0; i < scan.points.size(); ++i) {
        const auto& p = scan.points[i];
        double height = 0, aside = 0;
        for (int c = 0; c < 3; ++c) height += (p[c] - tooth.cervix[c]) * tooth.axis[c];
        for (int c = 0; c < 3; ++c) aside += (p[c] - tooth.cervix[c]) * tooth.distal[c];
        // Keeps to a band on the crown, away from the gum and the neighbouring teeth, where the
        // surface borders on air.
        if (height < 4 || height > 9 || std::abs(aside) > 4) continue;
        ++points;
        // The allowed 0.05 mm is half a voxel, so the value may be off by 1950.
        far += std::abs(Sample(volume, p) - 950) > 3900 * .05 / .1;
    }
    // Without this the next check could pass on hardly any points.
    EXPECT_GT(points, 500);
    EXPECT_LT(far, points / 100) << "points more than 0.05 mm away, of " << points;
}

TEST(Scan, IsClosedOnDemand) {
    const Head head;
    for (Jaw jaw : {Jaw::Upper, Jaw::Lower})
        for (int triangles : {2'000, 60'000}) {
            ScanOptions options;
            options.jaw = jaw;
            options.triangles = triangles;
            // A closed scan isn't trimmed, so each edge must have its partner.
            options.closed = true;
            const Mesh mesh = head.Scan(options);
            // The number is only aimed at through the cell size, hence the 15 percent: 1'700 to
            // 2'300 for 2'000.
            EXPECT_NEAR(mesh.triangles.size(), triangles, triangles * .15);
            EXPECT_EQ(LooseEdges(mesh), 0) << triangles;
        }
}

TEST(Scan, FollowsTheMarginOfAStump) {
    HeadOptions options;
    options.stumps = {16};
    const Head head(options);
    ASSERT_EQ(head.Truth().margins.size(), 1u);
    ScanOptions scan;
    scan.jaw = Jaw::Upper;
    scan.triangles = 60'000;
    const Mesh mesh = head.Scan(scan);
    // Measured to edges, not to triangles: a face could pass close by the margin and still cut its
    // corner off.
    for (const Point& p : head.Truth().margins[0].line) {
        double nearest = 1e9;
        for (const auto& t : mesh.triangles)
            for (int i = 0; i < 3; ++i)
                nearest = std::min(nearest, ToEdge(p, mesh.points[t[i]], mesh.points[t[(i + 1) % 3]]));
        EXPECT_LT(nearest, .03);
    }
}

/// Hardly a triangle of a stump looks into it.
TEST(Scan, FoldsNothingBesideMargins) {
    for (const std::vector<int>& stumps : {std::vector{35, 37}, {15, 26}}) {
        HeadOptions options;
        options.stumps = stumps;
        // Anatomy is used directly because the test needs the distance functions of the teeth.
        const Anatomy head(options);
        ScanOptions scan;
        scan.jaw = stumps[0] < 30 ? Jaw::Upper : Jaw::Lower;
        const Mesh mesh = MakeScan(head, scan);
        for (const MarginTruth& margin : head.Truth().margins) {
            const ToothShape& tooth = *head.Find(margin.fdi);
            int folded = 0;
            double farthest = 0;  // from the shoulder, where nothing else can be
            for (const auto& t : mesh.triangles) {
                const auto at = [&](int i) {
                    return Vec(mesh.points[t[i]][0], mesh.points[t[i]][1], mesh.points[t[i]][2]);
                };
                const Vec middle = (at(0) + at(1) + at(2)) * (1 / 3.), q = tooth.ToLocal(middle);
                // Its length is twice the area. Tiny triangles are skipped below because their
                // direction means little.
                const Vec across = Cross(at(1) - at(0), at(2) - at(0));
                // Leaves a ring about the stump, from .2 below the margin's height to 1.2 above
                // it.
                if (Hypot(q.x, q.y) > 7 || std::abs(q.z - tooth.MarginHeight(q.x) - .5) > .7 || Length(across) < 2e-3)
                    continue;
                if (Hypot(q.x, q.y) < tooth.Width() * .42)
                    farthest = std::max(farthest, std::abs(tooth.Distance(middle)));
                // A small step along the triangle's normal should raise the distance by about .02.
                // If it falls instead, the triangle faces into the tooth. Only triangles within .2
                // of the tooth are judged, as the ring holds gum too.
                const double outside = tooth.Distance(middle + Unit(across) * .02) - tooth.Distance(middle);
                folded += std::abs(tooth.Distance(middle)) < .2 && outside < -.01;
            }
            EXPECT_EQ(folded, 0) << margin.fdi;
            EXPECT_LT(farthest, .05) << margin.fdi;
        }
    }
}

TEST(Tooth, MeasuresAsItsTruthSays) {
    const Head head;
    for (const ToothTruth& truth : head.Truth().teeth) {
        const Mesh mesh = head.Tooth(truth.fdi, 8'000);
        double distal = -1e9, mesial = 1e9, top = -1e9, low = 1e9;
        for (const auto& p : mesh.points) {
            double x = 0, z = 0;
            for (int c = 0; c < 3; ++c) x += (p[c] - truth.cervix[c]) * truth.distal[c];
            for (int c = 0; c < 3; ++c) z += (p[c] - truth.cervix[c]) * truth.axis[c];
            top = std::max(top, z);
            low = std::min(low, z);
            // The width is that of the crown, so root points count only for the height and depth
            // taken above.
            if (z < 0) continue;
            distal = std::max(distal, x);
            mesial = std::min(mesial, x);
        }
        EXPECT_NEAR(distal - mesial, truth.width, .05) << truth.fdi;
        EXPECT_NEAR(top, truth.crownHeight, .05) << truth.fdi;
        EXPECT_NEAR(-low, truth.rootLength, .1) << truth.fdi;
    }
}

TEST(Tooth, LeavesTheGapThatTheTruthSays) {
    const Head head;
    int measured = 0;
    for (const GapTruth& gap : head.Truth().gaps) {
        // The neighbours are found by number, one below and one above the gap.
        const Mesh before = head.Tooth(gap.fdi - 1, 4'000), after = head.Tooth(gap.fdi + 1, 4'000);
        double nearest = 1e9;
        for (const auto& p : before.points)
            for (const auto& q : after.points)
                nearest = std::min<double>(nearest, std::hypot(p[0] - q[0], p[1] - q[1], p[2] - q[2]));
        EXPECT_NEAR(nearest, gap.width, .05) << gap.fdi;
        ++measured;
    }
    // Makes sure that the loop had gaps to measure.
    EXPECT_EQ(measured, 3);
}

TEST(Tooth, MeetsItsAntagonistsWhenTheJawsClose) {
    HeadOptions options;
    options.missing = {};
    options.opening = 0;
    Grid grid;
    grid.size = {200, 200, 60};
    grid.centre = {0, 25, 0};
    grid.spacing = {.3, .3, .2};
    auto count = [&] {
        int voxels = 0;
        // The head is built anew at each call, so that it follows the changed opening.
        for (std::uint8_t label : Head(options).Labels(grid)) voxels += label >= 31 && label <= 48;
        return voxels;
    };
    // Lower teeth that cut into upper ones would lose those voxels to them.
    const int closed = count();
    options.opening = 0.6;
    // The grid moves down with the lower jaw, by three whole voxels, so that both counts sample
    // the teeth at the same places.
    grid.centre[2] -= .6;
    EXPECT_NEAR(closed, count(), closed * .003);
}
