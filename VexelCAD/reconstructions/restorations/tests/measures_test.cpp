/*
 * Builds a bridge of three teeth on two stumps of a simulated patient and measures it against the
 * formulas of that patient. The fixture's constructor makes the scans, traces the margins and runs
 * the workflow's steps, and the three checks then read the design. Scans and seeds go through
 * Frame::Out into the patient's turned place, and what is compared with the formulas comes back
 * through Frame::In, since these know only their own axes. The bridge is built anew for either
 * jaw.
 */
#include <gtest/gtest.h>

#include <vtkMatrix4x4.h>

#include <cmath>

#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/margins/tests/stumps.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "testing/phantom/anatomy.h"

using ml::vec3d;
using ml::vec3f;
using phantom::Vec;

namespace {

/// A patient who lies turned by 30 degrees.
class Frame {
public:
    // The axes are the columns of a rotation about the direction (1, 1, 1). With c = 0.866, k =
    // 0.045 and s * r = 0.289 the first one is (0.911, 0.333, -0.244). They must stay
    // perpendicular and of length 1, because In undoes Out by dot products alone.
    Frame() {
        const double a = M_PI / 6, c = std::cos(a), s = std::sin(a), r = 1 / std::sqrt(3.), k = (1 - c) / 3;
        m_axes = {vec3d(c + k, k + s * r, k - s * r), vec3d(k - s * r, c + k, k + s * r),
                  vec3d(k + s * r, k - s * r, c + k)};
    }
    vec3f Out(const Vec& p) const { return vec3f(m_axes[0] * p.x + m_axes[1] * p.y + m_axes[2] * p.z + m_origin); }
    Vec In(const vec3f& q) const {
        const vec3d from = vec3d(q) - m_origin;
        return {dot(from, m_axes[0]), dot(from, m_axes[1]), dot(from, m_axes[2])};
    }

private:
    std::array<vec3d, 3> m_axes;
    const vec3d m_origin{20, -30, 10};
};

struct range {
    double least = 1e9, most = -1e9;
    std::vector<double> all;
    void Add(double value) {
        least = std::min(least, value), most = std::max(most, value);
        all.push_back(value);
    }
    /// As much of them as `share` is less.
    double At(double share) {
        // NAN is neither less nor greater than a limit, so a check of a share without values
        // fails. Else the place is rounded down: of 101 values At(0.9) takes the one that 90 come
        // before. The search reorders `all`, which then no longer shows the order of adding.
        if (all.empty()) return NAN;
        const auto place = all.begin() + static_cast<long>(share * static_cast<double>(all.size() - 1));
        std::ranges::nth_element(all, place);
        return *place;
    }
};

/// A bridge over two stumps, made as the steps make it, and measured against the formulas of the stumps.
class BridgeOnStumps : public testing::TestWithParam<std::vector<int>> {
protected:
    // The same options make the anatomy and the scanned head, so the formulas describe the teeth
    // in the scan. The margins are traced on the model of the design that Begin returns, and are
    // set before the steps run.
    BridgeOnStumps() : m_anatomy(Options()) {
        const phantom::Head head(Options());
        const auto scan = [&](phantom::Jaw jaw) {
            xPolyDataPtr mesh = ToMesh(head.Scan({.jaw = jaw, .triangles = 150'000}));
            for (vec3f& p : mesh->Points()) p = m_frame.Out({p.x, p.y, p.z});
            mesh->PointsModified();
            return MeshPtr(std::move(mesh));
        };
        const std::vector<int>& stumps = GetParam();
        const int pontic = (stumps[0] + stumps[1]) / 2;
        auto begun = CrownWorkflow::Begin({"",
                                           {{stumps[0], {}}, {pontic, {Tooth::Type::Pontic}}, {stumps[1], {}}},
                                           scan(phantom::Jaw::Lower),
                                           scan(phantom::Jaw::Upper)});
        m_design = begun->front();
        const auto detection = xMarginLineDetection::Make(m_design.Mesh(Roles::Model));
        for (const phantom::MarginTruth& truth : m_anatomy.Truth().margins) {
            if (!m_design.teeth.count(truth.fdi)) continue;
            xMarginLine line;
            line.tooth = truth.fdi;
            // Four seeds at the quarters of the true line, such as points 0, 50, 100 and 150 of
            // 200; the rest has to come from the detection.
            for (std::size_t i = 0; i < 4; ++i)
                line.seeds.push_back(m_frame.Out(truth.line[truth.line.size() * i / 4]));
            line.points = detection->Trace(line.seeds).value();
            Go(CrownWorkflow::SetMargin(line));
        }
        using namespace CrownWorkflow;
        for (const SharedStep* const step : {&Steps::MarginLines, &Steps::InsideParts, &Steps::TeethPlacement})
            Take(*step, 0);
        Take(Steps::Modelation, 1);
        Take(Steps::Connectors, 0);
    }

    static phantom::HeadOptions Options() {
        phantom::HeadOptions options;
        options.stumps = {15, 17, 35, 37};
        options.missing.push_back(16);
        options.opening = 0;
        return options;
    }
    void Go(const Act<CrownDesign>& act) {
        const Status done = act(m_design, Job::Silent());
        EXPECT_TRUE(done) << done.error().text;
    }
    void Take(const SharedStep& step, int choice) {
        const WorkflowTable& table = Restorations::Table(Restorations::Crowns);
        for (const auto& way : table.steps.at(*Steps::Find(table, step)).ways)
            if (way.choice == choice)
                for (const auto& act : way.acts) Go([&](CrownDesign& design, Job& job) { return act(design, job); });
    }

    /// Along the stump's own frame from a place outside of it to its surface.
    static Vec Reach(const phantom::ToothShape& stump, Vec from, Vec way) {
        // Walks at most 500 steps of 0.02, which is 10 in all, until the point is no longer
        // outside, and then halves the last step 20 times, down to about 2e-8. `near` stays
        // outside and `far` within or on the surface, so the start has to be outside and `way` of
        // length 1.
        constexpr double Step = 0.02;
        for (int i = 0; stump.Surface(from) > 0 && i < 500; ++i) from = from + way * Step;
        double near = -Step, far = 0;
        for (int i = 0; i < 20; ++i) {
            const double middle = (near + far) / 2;
            (stump.Surface(from + way * middle) > 0 ? near : far) = middle;
        }
        return from + way * far;
    }
    static Vec Normal(const phantom::ToothShape& stump, Vec p) {
        // The central differences aren't divided by 2 * h, as Unit drops the length anyway.
        // Surface is positive outside, so the result points out of the stump.
        constexpr double h = 1e-4;
        const auto slope = [&](Vec d) { return stump.Surface(p + d * h) - stump.Surface(p - d * h); };
        return phantom::Unit({slope({1, 0, 0}), slope({0, 1, 0}), slope({0, 0, 1})});
    }
    /// From the stump to the inside of its crown, and from there to its outside.
    std::pair<double, double> Shoot(const phantom::ToothShape& stump, Vec p, xPolyData* crown) const {
        // The ray starts 0.2 under the stump's surface, so it also finds a crown that cuts into
        // the stump. A hit at 0.23 gives a gap of 0.03, and one at 0.15 gives -0.05. The second
        // search starts 0.02 further on, so that it doesn't find the same wall again.
        constexpr double Within = 0.2;
        const Vec out = Normal(stump, p);
        const vec3f from = m_frame.Out(stump.ToWorld(p - out * Within)), to = m_frame.Out(stump.ToWorld(p + out));
        const vec3d way = normalized(vec3d(to - from));
        const auto inside = crown->polygon_tree()->first_hit({vec3d(from), way}, 0, 5);
        if (!inside) return {NAN, NAN};
        const auto outside = crown->polygon_tree()->first_hit({vec3d(from), way}, inside.t + 0.02, 15);
        return {inside.t - Within, outside ? outside.t - inside.t : NAN};
    }

    void CheckFit();
    /// The distances that the user sees are those to the real teeth.
    void CheckContacts();
    void CheckBody();

    const phantom::Anatomy m_anatomy;
    const Frame m_frame;
    CrownDesign m_design;
};

void BridgeOnStumps::CheckFit() {
    for (const int tooth : GetParam()) {
        SCOPED_TRACE(tooth);
        const phantom::ToothShape& stump = *m_anatomy.Find(tooth);
        xPolyData* const crown = m_design.Mesh(CrownWorkflow::Whole, tooth);
        ASSERT_TRUE(crown);
        const phantom::Line margin = stump.MarginLine();
        std::vector<vec3f> traced;
        for (const vec3f& p : m_design.margins.at(tooth).points) {
            const Vec q = m_frame.In(p);
            traced.emplace_back(vec3d(q.x, q.y, q.z));
        }
        const float error = MarginError(traced, margin);
        range rim, tight, gap, walls, room;
        for (std::size_t i = 0; i < margin.size(); i += 4) {
            rim.Add(std::sqrt(crown->polygon_tree()->closest(m_frame.Out(margin[i])).distance2));
            // At 0.3 inwards from the edge the crown has to lie almost on the stump, between
            // -0.005 and 0.03. The point is sought from 0.4 above the edge downwards.
            const Vec edge = stump.ToLocal(margin[i]), inwards = phantom::Unit({-edge.x, -edge.y, 0});
            tight.Add(Shoot(stump, Reach(stump, edge + inwards * 0.3 + Vec(0, 0, 0.4), {0, 0, -1}), crown).first);
        }
        for (int turn = 0; turn < 72; ++turn)
            for (const double above : {0.8, 1.2, 1.6}) {
                const double a = turn * M_PI / 36;
                const Vec out(std::cos(a), std::sin(a), 0);
                // The margin's height changes with x, so the wall and the height to seek it at
                // depend on each other. The first pass guesses the wall at 4 from the axis; the
                // second takes the height 1 outside the wall that the first one found.
                Vec wall = out * 4;
                for (int i = 0; i < 2; ++i)
                    wall = Reach(stump, out * 8 + Vec(0, 0, stump.MarginHeight(wall.x + out.x) + above), out * -1);
                const auto [inside, thickness] = Shoot(stump, wall, crown);
                gap.Add(inside);
                walls.Add(thickness);
            }
        // Moves the crown's inside along the tooth's direction by up to 4. If a moved point got
        // deeper than 0.02 into the stump, the crown couldn't be lifted off that way.
        const vec3f off = m_design.DirectionOf(tooth);
        for (const vec3f& p : m_design.Mesh(CrownWorkflow::Bottom, tooth)->Points())
            for (const float way : {0.2f, 0.5f, 1.f, 2.f, 4.f}) room.Add(stump.Distance(m_frame.In(p + off * way)));
        EXPECT_LT(error, 0.05);
        EXPECT_LT(rim.most, 0.05);
        EXPECT_GT(tight.least, -0.005);
        EXPECT_LT(tight.most, 0.03);
        EXPECT_GT(gap.At(0.05), 0.015) << "less than the scan's triangles take off round edges";
        EXPECT_NEAR(gap.At(0.5), 0.03, 0.01);
        EXPECT_GT(walls.least, 0.39);
        EXPECT_GT(room.least, -0.02);
    }
}

void BridgeOnStumps::CheckContacts() {
    const vtkNew<vtkMatrix4x4> here;
    for (const Role& role : {Roles::Model, CrownWorkflow::Antagonist}) {
        // For the stumps 35 and 37 the model is the lower jaw and the antagonist the upper one;
        // for 15 and 17 it's the other way round.
        const bool isOther = role == CrownWorkflow::Antagonist, isUpper = (GetParam().front() < 30) != isOther;
        const xMeshLibrary::xMeshContacts scan(m_design.Mesh(role));
        range wrong;
        for (const int tooth : m_design.Restored()) {
            xPolyData* const crown = m_design.Mesh(CrownWorkflow::Whole, tooth);
            const std::vector<float> told = scan.Measure(crown, here, 1);
            for (std::size_t i = 0; i < told.size(); ++i) {
                if (told[i] > 0.8f || told[i] < 0) continue;
                const Vec p = m_frame.In(crown->Points()[i]);
                for (const phantom::ToothShape& other : m_anatomy.AllTeeth()) {
                    if (other.IsUpper() != isUpper || other.IsPrepared()) continue;
                    const Vec foot = phantom::Project(other, p);
                    const double away = phantom::Length(foot - p);
                    if (away > 1 || other.ToLocal(foot).z < 3) continue;  // the gum is nearer
                    wrong.Add(std::abs(away - told[i]));
                }
            }
        }
        EXPECT_GT(wrong.all.size(), 20u) << role.name;
        EXPECT_LT(wrong.At(0.9), 0.02) << role.name;
    }
}

void BridgeOnStumps::CheckBody() {
    for (const auto& [tooth, joint] : m_design.joints) {
        xPolyData* const bar = m_design.Mesh(CrownWorkflow::ConnectorBody, tooth);
        ASSERT_TRUE(bar);
        // Two directions perpendicular to the connector and to each other. The fixed vector only
        // has to be not parallel to `along`, else the cross product would vanish.
        const vec3d middle(joint.shape.points[1]),
            across = normalized(cross(vec3d(joint.shape.along), {0.3, 0.5, 0.7})),
            up = normalized(cross(vec3d(joint.shape.along), across));
        double area = 0;
        constexpr int Around = 360;
        for (int i = 0; i < Around; ++i) {
            const double a = 2 * M_PI * i / Around;
            const auto hit = bar->polygon_tree()->first_hit({middle, across * std::cos(a) + up * std::sin(a)}, 0, 9);
            // A sector with the angle 2 * pi / 360 has the area t * t * pi / 360. If all rays were
            // 1.5 long, the sum would be 2.25 * pi, about 7.07.
            area += hit.t * hit.t * M_PI / Around;
        }
        EXPECT_NEAR(area, m_design.minimalArea + 0.05, 0.1);
    }
    EXPECT_EQ(m_design.joints.size(), 2u);
    const int first = GetParam()[0], pontic = first + 1;
    range beside;
    const phantom::ToothShape& neighbour = *m_anatomy.Find(first - 1);
    for (const vec3f& p : m_design.Mesh(CrownWorkflow::Whole, first)->Points())
        if (const Vec at = m_frame.In(p); neighbour.ToLocal(at).z > 3) beside.Add(neighbour.Distance(at));
    EXPECT_NEAR(beside.least, 0, 0.05) << "it doesn't touch the tooth beside it, or cuts into it";
    for (const int tooth : GetParam()) {
        range gap;
        for (const vec3f& p : m_design.Mesh(CrownWorkflow::Merged, pontic)->Points())
            gap.Add(std::sqrt(m_design.Mesh(CrownWorkflow::Merged, tooth)->polygon_tree()->closest(p).distance2));
        EXPECT_LT(gap.least, 0.05) << tooth << " leaves the pontic alone";
    }
    // The whole bridge is kept under the lowest of its teeth, 35 or 15.
    xPolyData* const bridge = m_design.Mesh(CrownWorkflow::Finished, std::ranges::min(GetParam()));
    ASSERT_TRUE(bridge) << m_design.remarks.toStdString();
    EXPECT_TRUE(xMeshLibrary::IsMeshClosed(bridge));
    EXPECT_EQ(bridge->GetNumberOfRegions(), 1);
    // Nor does the pontic stand in the walls of the crowns beside it.
    for (const int tooth : GetParam()) {
        xPolyData* const inside = m_design.Mesh(CrownWorkflow::Bottom, tooth);
        EXPECT_GT(crowns::FindThinnestWall(bridge, inside, crowns::Seat::Stump, 0.4f).thickness, 0.39) << tooth;
    }
}

}  // namespace

// A failed ASSERT leaves only the check that it stands in, so the other ones still report.
TEST_P(BridgeOnStumps, FitsLikeTheFormulasSay) {
    CheckFit();
    CheckContacts();
    CheckBody();
}

INSTANTIATE_TEST_SUITE_P(Jaws, BridgeOnStumps, testing::Values(std::vector{35, 37}, std::vector{15, 17}));
