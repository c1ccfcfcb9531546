/*
 * Checks the tables that describe how triangles, edges and points hang together, and the graph
 * helpers for paths, components and labels. Meshes mostly come from MakeFlat, where only the ids
 * matter and the places are random. Several tests fix the exact order of the results, so a change
 * that merely reorders a table will fail here. Large inputs repeat the checks where the work is
 * split among threads.
 */
#include <gmock/gmock.h>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/xPointsConnectivity.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/tests/shapes.h"

using namespace ml;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Eight points are there whatever the triangles use, so ids must stay below 8 and the unused ones
// show how isolated points are treated.
xPolyDataPtr MakeFlat(std::vector<triangle_ids> triangles) {
    return MakeMesh(RandomPoints(8, 1), triangles);
}

// Copies the packed lists into nested vectors, which can be compared and printed.
std::vector<std::vector<int>> Lists(const topology::id_lists& lists) {
    std::vector<std::vector<int>> all;
    for (int i = 0; i < lists.size(); ++i) all.emplace_back(lists[i].begin(), lists[i].end());
    return all;
}

/// Threads that write results next to each other must not lose one.
TEST(ParallelReduce, ForgetsNoPieceThatFails) {
    constexpr long Count = 6400;
    for (int run = 0; run < 300; ++run) {
        const bool all = ml::alg::parallel_reduce(
            Count, true,
            [&](long begin, long end, bool fine) {
                double work = 1;
                for (long i = begin; i < end; ++i) {
                    for (int k = 0; k < 20; ++k) work = std::sin(work + k);
                    // Exactly one index fails in each run. The highest is 299 * 7 = 2093, below
                    // Count, so the result must be false every time. The sine never exceeds 1, so
                    // the loop above only makes the pieces take a while.
                    fine = fine && i != run * 7 && work < 2;
                }
                return fine;
            },
            [](bool a, bool b) { return a && b; }, 100);
        ASSERT_FALSE(all) << run;
    }
}

TEST(MeshTables, NameNeighboursInAFixedOrder) {
    const xPolyDataPtr mesh = MakeFlat({{0, 1, 2}, {2, 1, 3}});
    // Triangles are listed from the highest id down, and a point without triangles has an empty
    // list.
    EXPECT_THAT((*mesh->point_poly_connectivity())[1], ElementsAre(1, 0));
    EXPECT_THAT((*mesh->point_poly_connectivity())[5], IsEmpty());
    EXPECT_THAT((*mesh->point_point_connectivity())[0], ElementsAre(2, 1));
    const auto across = *mesh->polygon_half_edges();
    // There is one entry for each side of a triangle, naming the triangle across it or -1. Side 1
    // of the first triangle runs from 1 to 2 and meets side 0 of the second, which runs from 2 to
    // 1.
    EXPECT_THAT(across, ElementsAre(std::array{-1, 1, -1}, std::array{0, -1, -1}));

    const auto halves = mesh->half_edges();
    // Each entry holds polygon, starting point, next and previous. Opposite halves are neighbours
    // in the list, such as 2 and 3 for the edge between points 1 and 2. The outer halves have
    // polygon -1 and form a ring of their own: 1, 7, 9, 5.
    const std::vector<topology::half_edge> expected{{0, 0, 2, 6}, {-1, 1, 7, 5}, {0, 1, 6, 0}, {1, 2, 4, 8},
                                                    {1, 1, 8, 3}, {-1, 3, 1, 9}, {0, 2, 0, 2}, {-1, 0, 9, 1},
                                                    {1, 3, 3, 4}, {-1, 2, 5, 7}};
    EXPECT_EQ(halves->edges, expected);
    EXPECT_THAT(halves->polygon_handles, ElementsAre(0, 3));
    // Each used point names a half edge that starts there; the four points without triangles get
    // -1.
    EXPECT_THAT(halves->point_handles, ElementsAre(0, 2, 3, 8, -1, -1, -1, -1));
}

TEST(MeshTables, AreTheSameForLargeMeshesOnManyThreads) {
    const xPolyDataPtr ball = MakeBall(150);  // large enough to be built in parallel
    const auto triangles = ball->Triangles();
    const auto around = ball->point_poly_connectivity();
    std::vector<std::vector<int>> expected(ball->GetNumberOfPoints());
    // Counting down gives the same highest-first order that the table promises, whatever the
    // threads did.
    for (int t = int(triangles.size()) - 1; t >= 0; --t)
        for (const long long p : triangles[t]) expected[p].push_back(t);
    EXPECT_EQ(Lists(*around), expected);

    const auto halves = ball->half_edges();
    // The ball is closed, so each half edge belongs to a triangle and there are three for every
    // triangle with no outer ones.
    EXPECT_EQ(halves->edges.size(), 3 * triangles.size());
    for (int h = 0; h < int(halves->edges.size()); ++h) {
        const auto& edge = halves->edges[h];
        ASSERT_GE(edge.polygon, 0);
        ASSERT_EQ(halves->edges[edge.next].prev, h);
        ASSERT_EQ(halves->edges[edge.next].point, halves->target(h));
    }
}

TEST(HalfEdges, MarkWhatIsNoSurface) {
    const auto outer = [](std::vector<triangle_ids> triangles) {
        std::vector<int> marks;
        const auto mesh = MakeFlat(triangles);
        const auto halves = mesh->half_edges();
        // Looks at the second half of each pair and keeps the marks below the ordinary boundary.
        for (std::size_t h = 1; h < halves->edges.size(); h += 2)
            if (const int p = halves->edges[h].polygon; p < topology::Boundary) marks.push_back(p);
        return marks;
    };
    // Three triangles at one edge give a mark for each of them. Two triangles that run along the
    // edge in the same direction get a different mark.
    EXPECT_THAT(outer({{0, 1, 2}, {1, 0, 3}, {0, 1, 4}}), ElementsAre(-2, -2, -2));
    EXPECT_THAT(outer({{0, 1, 2}, {0, 1, 3}}), ElementsAre(-3, -3));
    outer({{0, 0, 0}, {0, 0, 1}, {1, 0, 0}, {0, 1, 0}, {0, 1, 2}, {0, 1, 2}});  // must only survive
}

// One surface and what the queries should say of it. bad lists the triangles expected at
// non-manifold edges, and loops is compared only where bad is empty.
struct SurfaceCase {
    const char* name;
    std::vector<triangle_ids> triangles;
    bool closed, manifold;
    std::vector<int> bad;
    std::size_t loops;
};

TEST(MeshQueries, TellClosedManifoldAndBoundary) {
    // An empty mesh counts as neither closed nor manifold. The last case is a tetrahedron with one
    // triangle turned over, which must not change the answers.
    const SurfaceCase cases[] = {
        {"nothing", {}, false, false, {}, 0},
        {"one triangle", {{0, 1, 2}}, false, true, {}, 1},
        {"tetrahedron", {{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}}, true, true, {}, 0},
        {"three at an edge", {{0, 1, 2}, {1, 0, 3}, {0, 1, 4}, {5, 6, 7}}, false, false, {0, 1, 2}, 3},
        {"two that touch in a point", {{0, 1, 2}, {0, 3, 4}}, false, true, {}, 2},
        {"opposite directions", {{0, 2, 1}, {0, 3, 1}, {1, 2, 3}, {2, 0, 3}}, true, true, {}, 0}};
    for (const SurfaceCase& c : cases) {
        const xPolyDataPtr mesh = MakeFlat(c.triangles);
        EXPECT_EQ(xMeshLibrary::IsMeshClosed(mesh.get()), c.closed) << c.name;
        EXPECT_EQ(xMeshLibrary::IsMeshManifold(mesh.get()), c.manifold) << c.name;
        EXPECT_EQ(xMeshLibrary::GetNonManifoldTriangles(mesh.get()), c.bad) << c.name;
        std::vector<xPolyDataPtr> loops;
        xMeshLibrary::BoundaryEdges(mesh.get(), loops);
        if (c.bad.empty()) {
            EXPECT_EQ(loops.size(), c.loops) << c.name;
        }
        for (const auto& loop : loops) {
            // Only a manifold mesh promises that each of its boundary loops closes.
            EXPECT_TRUE(!c.manifold || xMeshLibrary::IsCurveClosed(loop.get())) << c.name;
        }
    }
}

TEST(BoundaryEdges, RunWithTheSurfaceOnTheirLeft) {
    const xPolyDataPtr mesh = MakeFlat({{4, 5, 6}}), boundary = MakePolyData();
    xMeshLibrary::BoundaryEdges(mesh.get(), boundary.get());
    ASSERT_EQ(boundary->Lines().size(), 1);
    EXPECT_THAT(boundary->Lines()[0], ElementsAre(0, 1, 2, 0));
    // The boundary has only the three used points, beginning with 6, and the line runs 6, 4, 5, 6,
    // the same way round as the triangle.
    EXPECT_THAT(boundary->Points(), ElementsAre(mesh->Points()[6], mesh->Points()[4], mesh->Points()[5]));

    std::vector<std::pair<int, int>> edges;
    xMeshLibrary::BoundaryEdges(MakeFlat({{0, 1, 2}, {2, 1, 3}}).get(), edges);
    // Each pair has the lower id first and the pairs are sorted. The edge 1-2 is missing because
    // both triangles share it.
    EXPECT_THAT(edges, ElementsAre(std::pair(0, 1), std::pair(0, 2), std::pair(1, 3), std::pair(2, 3)));
}

TEST(BoundaryPaths, KeepTouchingLoopsApartAndOpenLinesWhole) {
    using edges = std::vector<std::pair<int, int>>;
    const auto paths = [](const edges& e) { return Lists(topology::compute_boundary_paths_from_edges(e)); };
    // A large loop 0-1-2-3 that two small ones touch in 1 and 3.
    EXPECT_THAT(paths({{0, 1}, {1, 2}, {2, 3}, {3, 0}, {1, 7}, {7, 1}, {3, 9}, {9, 3}}), testing::SizeIs(3));
    // The pieces come out of order, yet they join into one line that begins where no edge ends.
    EXPECT_THAT(paths({{4, 5}, {3, 4}, {5, 6}}), ElementsAre(ElementsAre(3, 4, 5, 6)));
}

TEST(ConnectedComponents, AreNumberedByTheirLowestElement) {
    constexpr int Count = 100000;
    std::vector<int> labels(Count);
    const int components = graph::find_connected_components(labels, [](int i, auto&& push) {
        // Links go only forwards, so elements must be joined although the later one never names
        // the earlier. Elements with the same remainder by 7 form one chain, and the first seven
        // begin the chains.
        if (i + 7 < Count) push(i + 7);
    });
    EXPECT_EQ(components, 7);
    for (int i = 0; i < Count; ++i) ASSERT_EQ(labels[i], i % 7);
}

TEST(UniqueLabels, GiveSmallPiecesToTheirLargestNeighbour) {
    std::vector<int> labels{1, 1, 1, 2, 2, 1, 2, 2, 2, 2, 3};
    topology::id_lists row;  // each element touches the next
    // The list of element i reaches from offsets[i] to offsets[i + 1], hence the leading 0. The
    // first offsets are 0, 1, 3, as element 0 has one neighbour and element 1 has two.
    row.offsets.push_back(0);
    for (int i = 0; i < int(labels.size()); ++i) {
        if (i > 0) row.ids.push_back(i - 1);
        if (i + 1 < int(labels.size())) row.ids.push_back(i + 1);
        row.offsets.push_back(int(row.ids.size()));
    }
    auto limited = labels;
    graph::enforce_unique_labels_by_min_merging(labels, row, 100);
    // Label 1 has pieces of 3 and 1. The single one at index 5 lies between 2s and becomes 2,
    // which also joins the two pieces of that label. The 3 stays although it is small, being the
    // only piece of its label.
    EXPECT_THAT(labels, ElementsAre(1, 1, 1, 2, 2, 2, 2, 2, 2, 2, 3));
    const auto before = limited;
    graph::enforce_unique_labels_by_min_merging(limited, row, 0);
    EXPECT_EQ(limited, before) << "no piece is small enough";
}

TEST(SimplePaths, BreakAtBranchesAndReportDoubledLoopsOnce) {
    const auto paths = [](std::vector<graph::edge> edges, graph::path_options options) {
        return Lists(graph::connect_contiguous_simple_paths(edges, graph::vertex_edge_connectivity(6, edges), options));
    };
    using graph::path_options;
    constexpr auto Once = path_options::skip_reversed_loops;
    EXPECT_THAT(paths({}, Once), IsEmpty());
    EXPECT_THAT(paths({{0, 1}, {1, 2}, {2, 0}}, Once), ElementsAre(ElementsAre(0, 1, 2, 0)));
    // The same loop is given in both directions, and the option leaves one of them. A loop repeats
    // its first point at the end.
    EXPECT_THAT(paths({{0, 1}, {1, 2}, {2, 0}, {1, 0}, {2, 1}, {0, 2}}, Once), ElementsAre(ElementsAre(0, 1, 2, 0)));
    // Without the second option the way there and back is one path; with it, only the way there
    // remains.
    EXPECT_THAT(paths({{0, 1}, {1, 2}, {1, 0}, {2, 1}}, Once), ElementsAre(ElementsAre(0, 1, 2, 1, 0)));
    EXPECT_THAT(paths({{0, 1}, {1, 2}, {1, 0}, {2, 1}}, Once | path_options::skip_reversed_paths),
                ElementsAre(ElementsAre(0, 1, 2)));
    // Four edges meet in point 1, so no path may run through it and each edge stands alone.
    EXPECT_THAT(paths({{0, 1}, {1, 2}, {1, 3}, {1, 4}}, Once), testing::SizeIs(4));
}

TEST(PointNeighbours, ComeRingByRing) {
    const xPolyDataPtr ball = MakeBall(12);
    xPointsConnectivity near, far;
    near.BuildLinks(ball.get(), 0);
    far.BuildLinks(ball.get(), 2);
    const auto& ring = near.GetNeighbors(0);
    const auto& both = far.GetNeighbors(0);
    // Point 0 is a pole, and a ball of 12 rings has 24 points in each, so one ring gives 24
    // neighbours and two give 48.
    EXPECT_EQ(ring.size(), 24u);
    EXPECT_EQ(both.size(), 48u);
    // The nearer ring comes first and in the same order.
    EXPECT_TRUE(std::equal(ring.begin(), ring.end(), both.begin()));
    xFacesConnectivity faces;
    faces.BuildLinks(MakeCube().get(), 1);
    // Faces count as neighbours when they share a corner. Of the other eleven triangles, only the
    // three that avoid corners 0, 2 and 3 are left out.
    EXPECT_THAT(faces.GetNeighbors(0), testing::SizeIs(8));
}

}  // namespace
