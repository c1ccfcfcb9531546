/*
 * Runs the waxup workflow from a host's design to the finished body on synthetic jaws, steering it
 * through `WizardNext` and `Change`. The expected places come from the phantom's truth and go
 * through the same turn as the scan, so that both stay in one frame. The steps build on each
 * other: blockout, markers, contours and gum come first, then three trips back to the placing of
 * the teeth, and at last the host takes the body.
 */
#include <gtest/gtest.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"

using ml::vec3d;

namespace {

/// About the axis through the ears.
struct Turned {
    // In radians; a positive one turns y towards z. 0.5 is about 29 degrees.
    double angle;
    vec3d operator()(const vec3d& p) const {
        const double c = std::cos(angle), s = std::sin(angle);
        return {p.x, p.y * c - p.z * s, p.y * s + p.z * c};
    }
};

// The points are overwritten in place, so `PointsModified` has to follow before anyone uses the
// scan.
MeshPtr Scan(phantom::Jaw jaw, const Turned& turn) {
    xPolyDataPtr scan = MakeArch({.jaw = jaw, .triangles = 20'000});
    for (vec3f& p : scan->Points()) p = vec3f(turn(vec3d(p)));
    scan->PointsModified();
    return scan;
}

}  // namespace

TEST(DigitalWaxup, GivesItsHostOneBodyWithGumThatEndsAtTheNecks) {
    const phantom::Truth truth = phantom::Head().Truth();
    // Tooth 36 lies in an upright lower jaw, 24 in a tilted upper one, so that nothing can pass by
    // taking z for the way up.
    for (const auto& [missing, jaw, turn] :
         {std::tuple(36, phantom::Jaw::Lower, Turned{0}), {24, phantom::Jaw::Upper, Turned{0.5}}}) {
        SCOPED_TRACE(missing);
        xDocument document{"", "", ""};
        document.Create({});
        const bool upper = jaw == phantom::Jaw::Upper;
        const int side = upper ? xDocument::Maxilla : xDocument::Mandible;
        Design host;
        host.jaw = side;
        host.teeth[missing];
        host.meshes[{Roles::Model, 0}] = Scan(jaw, turn);
        const auto guest = DigitalWaxup::OpenFor<Design>({host});
        auto& workflow = dynamic_cast<Reconstruction<SetupDesign>&>(*guest);
        const Act<SetupDesign> quickly = [](SetupDesign& design, Job&) -> Status {
            return design.blockout.ApplyTool = false, Status();
        };
        ASSERT_TRUE(workflow.Change("Blockout", {quickly}));
        // Tells the step's title and error when a step fails. The returned flag lets calls be
        // chained with `&&`, which stops at the first failure.
        const auto next = [&](int choice) {
            const Status went = workflow.WizardNext(choice);
            EXPECT_TRUE(went) << workflow.Title().toStdString() << ": " << went.error().text;
            return static_cast<bool>(went);
        };
        const auto gap = std::ranges::find(truth.gaps, missing, &phantom::GapTruth::fdi);
        const vec3d crest = turn(vec3d(gap->crest.data())), up = turn(vec3d(gap->axis.data()));
        // The marker floats 9 above the crest of the gap. The guides are the tips of the teeth in
        // the same jaw: numbers below 30 are upper ones, so 24 goes with `upper` and 36 without.
        TeethMarks marks{.markers = {{missing, vec3f(crest + up * 9.)}}};
        for (const phantom::ToothTruth& tooth : truth.teeth)
            if ((tooth.fdi < 30) == upper) marks.guides.push_back({tooth.fdi, vec3f(turn(vec3d(tooth.tip.data())))});
        ASSERT_TRUE(workflow.Change("Place Marker", {SetupWorkflow::SetMarkers(side, marks)}));
        ASSERT_TRUE(next(0) && next(1));

        const SetupDesign before = workflow.TakeJaw(side);
        const auto surface = before.Mesh(Roles::BlockoutSurface)->polygon_tree();
        TGingivaParams params;
        auto& contour = params.BaseContours.emplace_back();
        // Works for gaps with both neighbours in the same quadrant: 36 has 35 and 37, 24 has 23
        // and 25.
        const auto neighbour = [&](int fdi) {
            return turn(vec3d(std::ranges::find(truth.teeth, fdi, &phantom::ToothTruth::fdi)->cervix.data()));
        };
        const vec3d way = neighbour(missing + 1) - neighbour(missing - 1), across = normalized(cross(up, way));
        // Eight points, 45 degrees apart, on an ellipse about the crest. It reaches 0.32 of the
        // neighbours' distance to either side along the row and 7 across it; the point for i = 1
        // lies at about 0.23 of that distance and 4.95 across. Each is then dropped onto the
        // blockout surface.
        for (int i = 0; i < 8; ++i) {
            const vec3d beside = way * (std::cos(i * M_PI / 4) * 0.32) + across * (std::sin(i * M_PI / 4) * 7);
            contour.push_back(surface->closest(vec3f(crest + beside)).point);
        }
        ASSERT_TRUE(workflow.Change("Contours", {DigitalWaxup::SetGingiva(side, params)}));
        ASSERT_TRUE(next(0) && next(0) && next(0));
        // Takes the design anew at each call, so it judges the gum of that moment. A neck point
        // counts only if a ray from it along `up` meets no jaw surface within 10; it is met when
        // gum lies within 0.35, a limit passed as its square. With 3 points missed, at least 30
        // must be met.
        const auto reachesNecks = [&] {
            const SetupDesign design = workflow.TakeJaw(side);
            const auto gum = design.Mesh(DigitalWaxup::DentureBase)->polygon_tree();
            int met = 0, missed = 0;
            for (const SetupWorkflow::NeckLine& neck : SetupWorkflow::FindNeckLines(design))
                for (const vec3f& p : neck.points)
                    if (!surface->first_hit({vec3d(p), up}, 0, 10))  // the others lie in the jaw
                        ++(gum->closest(p, 0.35f * 0.35f) ? met : missed);
            EXPECT_GE(met, 10 * missed) << missed;
        };
        ASSERT_TRUE(workflow.TakeJaw(side).Mesh(DigitalWaxup::DentureBase));
        reachesNecks();

        // Placing the teeth once more keeps what the hand has shaped since, and the gum goes with them.
        const std::set<Role> shaped{DigitalWaxup::Merged, DigitalWaxup::DentureBase};
        const auto change = [&](const std::set<Role>& roles, const vec3f& way) {
            const Act<SetupDesign> move = [=](SetupDesign& design, Job& job) -> Status {
                // The copying comes first because acts must not write into meshes that they found;
                // the loop then moves the copies.
                if (Status copied = DigitalWaxup::CopyParts(roles)(design, job); !copied) return copied;
                for (auto& [part, mesh] : design.meshes)
                    if (roles.count(part.first))
                        for (vec3f& p : mesh->Points()) p += way;
                return {};
            };
            return static_cast<bool>(workflow.Change("Hand", {move}));
        };
        const auto look = [&] {
            const SetupDesign now = workflow.TakeJaw(side);
            return std::pair(now.Mesh(DigitalWaxup::Merged)->GetHash(0),
                             now.Mesh(DigitalWaxup::DentureBase)->GetHash(0));
        };
        constexpr int PlaceAnew = 11;
        // The tiny shift stands for the hand's work: it gives both meshes hashes of their own, by
        // which they are known again later.
        ASSERT_TRUE(change(shaped, {0, 0, 0.01f}));
        const auto shapes = look();
        std::string asked;
        // Agrees to every question and collects the texts. It refers to the local `asked`, which
        // is why `Ask` is emptied before this round ends.
        xReconstruction::Ask = [&](const QString& question) { return asked += question.toStdString(), true; };
        ASSERT_TRUE(next(PlaceAnew) && next(0));
        EXPECT_EQ(look(), shapes);
        EXPECT_EQ(asked, "");
        // Here the tooth itself moves by 0.3 between going back and going on, so the shaped meshes
        // no longer fit: both must be made anew, and the user must have been asked.
        ASSERT_TRUE(next(PlaceAnew) && change({SetupWorkflow::Body}, vec3f(up * 0.3)) && next(0));
        EXPECT_NE(look().first, shapes.first);
        EXPECT_NE(look().second, shapes.second);
        EXPECT_NE(asked, "") << "what was shaped is lost without a word";

        // Another tooth in its place gets the gum of the old one.
        const Act<SetupDesign> replace = [&](SetupDesign& design, Job&) -> Status {
            // Runs over a copy of the map, which also keeps the old meshes alive while `Set`
            // replaces them.
            for (const auto& [part, mesh] : std::map(design.meshes)) {
                if (!(part.first == SetupWorkflow::Body)) continue;
                std::vector<vec3f> points(mesh->Points().begin(), mesh->Points().end());
                for (vec3f& p : points) p += vec3f(up * 0.8);
                std::vector<ml::triangle_ids> turned(mesh->Triangles().begin(), mesh->Triangles().end());
                // Reverses the order of the triangles, not of the corners within each. The surface
                // still faces the same way, but it is numbered differently from the old tooth.
                std::ranges::reverse(turned);
                design.Set(part.first, part.second, MakeMesh(points, turned));
            }
            return {};
        };
        const int triangles = workflow.TakeJaw(side).Mesh(DigitalWaxup::DentureBase)->GetNumberOfPolys();
        ASSERT_TRUE(next(PlaceAnew) && workflow.Change("Replace", {replace}) && next(0));
        // An equal number of triangles is the sign that the old gum was led along; `reachesNecks`
        // then checks that it followed the tooth up by 0.8.
        EXPECT_EQ(workflow.TakeJaw(side).Mesh(DigitalWaxup::DentureBase)->GetNumberOfPolys(), triangles);
        reachesNecks();
        xReconstruction::Ask = {};

        ASSERT_TRUE(next(0));
        // The host finds the workflow's results through `guest`, so this must be set before
        // `TakeWaxup`.
        host.guest = guest.get();
        const xPolyDataPtr waxup = DigitalWaxup::TakeWaxup(host);
        ASSERT_TRUE(waxup);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(waxup.get()));
        EXPECT_EQ(waxup->GetNumberOfRegions(), 1);
    }
}
