#include <gtest/gtest.h>

#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "testing/phantom/head.h"

using ml::vec3d;
using ml::vec3f;

namespace {

xPolyDataPtr ToMesh(const phantom::Mesh& made) {
    vtkNew<vtkPoints> points;
    std::vector<ml::triangle_ids> triangles;
    for (const auto& p : made.points) points->InsertNextPoint(p[0], p[1], p[2]);
    for (const auto& t : made.triangles) triangles.push_back({t[0], t[1], t[2]});
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}

phantom::HeadOptions Prepared(std::vector<int> stumps) {
    phantom::HeadOptions options;
    options.stumps = std::move(stumps);
    return options;
}

/// The largest distance from the line to the true margin.
float Error(std::span<const vec3f> line, const phantom::Line& truth) {
    float worst = 0;
    for (const vec3f& p : line) {
        float nearest = 1e9f;
        for (std::size_t i = 0; i < truth.size(); ++i) {
            const vec3f a(truth[i].data()), way = vec3f(truth[(i + 1) % truth.size()].data()) - a;
            nearest = std::min(nearest, distance(p, a + way * std::clamp(dot(p - a, way) / length2(way), 0.f, 1.f)));
        }
        worst = std::max(worst, nearest);
    }
    return worst;
}

TEST(Margins, FollowTheEdgeThroughClicksBesideIt) {
    const phantom::Head head(Prepared({35, 37}));
    const xPolyDataPtr scan = ToMesh(head.Scan());
    const auto detection = xMarginLineDetection::Make(scan.get());
    ASSERT_TRUE(detection);
    for (const auto& margin : head.Truth().margins) {
        SCOPED_TRACE(margin.fdi);
        std::vector<vec3f> clicks;
        for (const int at : {20, 110, 200, 290})
            clicks.push_back(
                scan->polygon_tree()->closest(vec3f(margin.line[at].data()) + vec3f(0.2f, 0.1f, 0.2f)).point);
        const auto line = detection->Trace(clicks);
        ASSERT_TRUE(line) << line.error().text;
        EXPECT_LT(Error(*line, margin.line), 0.05f);

        const xMarginLine defined{margin.fdi, clicks, *line, {}, true};
        const auto tooth = ExtractMarginMesh(scan.get(), defined);
        ASSERT_TRUE(tooth) << tooth.error().text;
        const auto& axis = std::find_if(head.Truth().teeth.begin(), head.Truth().teeth.end(), [&](const auto& t) {
                               return t.fdi == margin.fdi;
                           })->axis;
        EXPECT_GT(dot(FindInsertDirection(defined, tooth->get()), vec3f(axis.data())), 0.97f);
        EXPECT_LT((*tooth)->ComputeArea(), 200);
    }
}

}  // namespace
