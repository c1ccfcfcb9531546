#include <gtest/gtest.h>

#include <vtkTransform.h>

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

struct Patient {
    phantom::Jaw jaw;
    std::vector<int> stumps;
    bool turned;
};

TEST(Margins, FollowTheEdgeThroughClicksBesideIt) {
    for (const Patient& patient :
         {Patient{phantom::Jaw::Lower, {35, 37}, false}, {phantom::Jaw::Upper, {15, 26}, true}}) {
        const phantom::Head head(Prepared(patient.stumps));
        const xPolyDataPtr scan = ToMesh(head.Scan({.jaw = patient.jaw}));
        const vtkNew<vtkTransform> place;
        if (patient.turned) place->RotateWXYZ(30, 1, 2, 0.5);
        scan->TransformPoints(place, false);
        const auto detection = xMarginLineDetection::Make(scan.get());
        ASSERT_TRUE(detection);
        for (const auto& margin : head.Truth().margins) {
            SCOPED_TRACE(margin.fdi);
            phantom::Line truth = margin.line;
            for (auto& p : truth) place->TransformPoint(p.data(), p.data());
            std::vector<vec3f> clicks;
            for (const int at : {20, 110, 200, 290})
                clicks.push_back(
                    scan->polygon_tree()->closest(vec3f(truth[at].data()) + vec3f(0.2f, 0.1f, 0.2f)).point);
            const auto line = detection->Trace(clicks);
            ASSERT_TRUE(line) << line.error().text;
            EXPECT_LT(Error(*line, truth), 0.05f);

            const xMarginLine defined{margin.fdi, clicks, *line, {}, true};
            const auto tooth = ExtractMarginMesh(scan.get(), defined);
            ASSERT_TRUE(tooth) << tooth.error().text;
            const auto& teeth = head.Truth().teeth;
            const auto known =
                std::find_if(teeth.begin(), teeth.end(), [&](const auto& t) { return t.fdi == margin.fdi; });
            vec3d axis(known->axis.data());
            place->TransformVector(axis.data(), axis.data());
            EXPECT_GT(dot(FindInsertDirection(defined, tooth->get()), vec3f(axis)), 0.97f);
            EXPECT_GT((*tooth)->ComputeArea(), 60);
            EXPECT_LT((*tooth)->ComputeArea(), 200);
        }
    }
}

TEST(Margins, RefuseWhatIsNoMargin) {
    const phantom::Head head(Prepared({35}));
    const xPolyDataPtr scan = ToMesh(head.Scan({.triangles = 60000, .loosePieces = 1}));
    const auto detection = xMarginLineDetection::Make(scan.get());
    ASSERT_TRUE(detection);
    const auto& truth = head.Truth().margins[0].line;
    const vec3f onEdge(truth[0].data());
    const auto pieces = scan->Points();
    EXPECT_FALSE(detection->Trace({}));
    EXPECT_FALSE(detection->Trace(std::vector{onEdge + vec3f(0, 0, 20)})) << "off the scan";
    EXPECT_FALSE(detection->Trace(std::vector{onEdge, pieces.back()})) << "on a loose piece";
    const auto at = [&](int i) { return vec3f(truth[i].data()); };
    EXPECT_FALSE(detection->Trace(std::vector{at(0), at(180), at(90), at(270)})) << "across the tooth";
    EXPECT_FALSE(xMarginLineDetection::Make(MakePolyData().get()));
    EXPECT_FALSE(ExtractMarginMesh(scan.get(), {}));
}

}  // namespace
