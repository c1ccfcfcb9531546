/*
 * Checks the planning of abutments and of crowns on implants with simple shapes instead of scans:
 * an implant at the origin pointing up, a round margin, and balls for jaw and tooth. Some tests
 * run single acts on a design, others go through the steps of a workflow, and those with a Stage
 * drag handles in a real window. After a drag they read the plan back from the workflow, so the
 * whole way from mouse to plan is covered.
 */
#include <gtest/gtest.h>

#include <vtkSphereSource.h>

#include <QDomDocument>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"
#include "VexelCAD/reconstructions/abutments/AbutmentInfo.h"
#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/abutments/AbutmentPanels.h"
#include "VexelView/cad/scanbodies/ScanBodiesPanel.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

using namespace AbutmentWorkflow;
using ml::vec3f;

namespace {

constexpr int tooth = 36;

xPolyDataPtr Ball(double radius, double height) {
    vtkNew<vtkSphereSource> ball;
    ball->SetRadius(radius);
    ball->SetCenter(0, 0, height);
    ball->SetThetaResolution(60);
    ball->SetPhiResolution(60);
    ball->Update();
    xPolyDataPtr made = MakePolyData();
    // Shares the arrays with the source's output; they are counted by reference and so outlive the
    // source, which ends with this function.
    made->ShallowCopy(ball->GetOutput());
    return made;
}

// A design at the step of the profiles, with one implant and no post yet. Tests that need a post
// call ShapePosts or take the workflow a step on.
AbutmentDesign Start() {
    AbutmentDesign design;
    design.jaw = xDocument::Mandible;
    design.step = EmergenceProfiles;
    design.teeth[tooth] = {};
    abutments::Plan& plan = design.plans[tooth];
    plan.seat = {{}, {0, 0, 1}, 2.1f};
    plan.direction = plan.seat.axis;
    abutments::Ring margin;
    // Ten points, 0.628 or a tenth of a full turn apart, on a circle of radius 4 at height 2.
    // Points 0 and 5 lie opposite each other.
    for (int i = 0; i < 10; ++i)
        margin.emplace_back(4 * std::cos(0.628f * static_cast<float>(i)), 4 * std::sin(0.628f * static_cast<float>(i)),
                            2.f);
    plan.profile = abutments::StartProfile(plan.seat, margin);
    auto implant = std::make_shared<xImplantLibraryEntry>();
    implant->gingivalMarginDiameterLimit = {{4, 14}};
    // The margin is 8 across and so fits between 4 and 14; made twice as wide, at 16, it doesn't.
    // The other limits are so wide that they don't get in the way.
    implant->gingivalMarginHeightLimit = implant->heightAbutmentLimit = implant->heightAbutmentPostLimit = {{0, 20}};
    implant->angulationAbutmentLimit = implant->abutmentExtrusionMaxAngulation = {{0, 180}};
    design.implants[tooth].implant = implant;
    design.implants[tooth].transform.emplace();
    design.Set(Profile, tooth, abutments::MakeProfileSurface(plan));
    // With radius 20 and its centre at -20, the jaw just reaches height 0, where the implant's
    // platform is.
    design.Set(Roles::Model, 0, Ball(20, -20));
    return design;
}

/// A window with the space view, and room for a panel beside it.
struct Stage {
    Stage() {
        RegisterAbutmentPanels();
        Restorations::Register();
        document.SetMode(TMode::CAD_RECONSTRUCTION);
        document.Create([&] {
            auto made = std::make_unique<xViewLayout>(&window, nullptr);
            views = made.get();
            return made;
        });
        row = new QHBoxLayout(&window);
        row->addWidget(views->GetWidget(), 1);
        views->SetViewLayout(TViewLayout(xViewLayouts::View3D));
    }
    // Done by hand, while the window and the views in it still exist.
    ~Stage() { document.Destroy(); }

    xViewWidget& View() const { return dynamic_cast<xViewWidget&>(*views->GetView(TViewMode::View3D)); }
    QPoint At(const vec3f& p) const {
        const ml::vec3d place = View().WorldToDisplay(ml::vec3d(p));
        // The view counts rows from the bottom, Qt from the top: in a view 800 high, row 0 becomes
        // 799.
        return {static_cast<int>(place.x), View().height() - 1 - static_cast<int>(place.y)};
    }

    // The order counts, as members go in reverse: the document ends before the window in which its
    // layout was made, and the context ends last.
    Context context;
    QWidget window;
    xDocument document{"", "", ""};
    xViewLayout* views = nullptr;
    QHBoxLayout* row = nullptr;
};

}  // namespace

TEST(AbutmentPanels, ShapeTheProfileByItsPoints) {
    Stage stage;
    QWidget& window = stage.window;
    QHBoxLayout* const row = stage.row;
    {
        // The inner block ends workflow and panels before the Stage destroys the document.
        AbutmentReconstruction work(Table);
        work.Begin({Start()});
        auto panel = std::make_unique<EmergencePanel>(work, nullptr);
        row->addWidget(panel.get());
        kit::Show(window, {1100, 800});
        xDocument::GetDocumentState()->SceneRepaint(true);
        xViewWidget* const view = &stage.View();
        const auto at = [&](const vec3f& p) { return stage.At(p); };
        const auto margin = [&] { return work.TakeJaw(xDocument::Mandible).plans.at(tooth).profile.controls.back(); };
        const abutments::Ring before = margin();
        const xPolyDataPtr surface = MakePolyData();
        surface->DeepCopy(work.Find({Profile, tooth})->GetMesh());
        kit::Save(window, "emergence-1");
        // Pulls the first point outwards to 1.3 times its place. It has to follow by more than
        // 0.3, while point 5 may not change at all.
        kit::Drag(*view, at(before[0]), at(before[0] * 1.3f));
        kit::Save(window, "emergence-2");
        EXPECT_GT(distance(margin()[0], before[0]), 0.3f);
        EXPECT_EQ(margin()[5], before[5]);
        EXPECT_TRUE(work.Find({Profile, tooth})->GetVisibility());
        // The whole drag is one step of undo, and it brings back exactly the same ring.
        xDocument::GetUndoManager()->Undo();
        EXPECT_EQ(margin(), before);
        panel.reset();

        // What the implant's maker doesn't allow is no way on.
        const abutments::Plan sound = work.TakeJaw(xDocument::Mandible).plans.at(tooth);
        abutments::Plan wide = sound;
        // Twice the width at the same height: 16 across, beyond the 14 that the implant allows.
        for (vec3f& p : wide.profile.controls.back()) p = {2 * p.x, 2 * p.y, p.z};
        ASSERT_TRUE(work.Change("Wide", {SetPlan(tooth, wide)}));
        const Status refused = work.WizardNext(0);
        ASSERT_FALSE(refused);
        EXPECT_NE(refused.error().text.find("36: Abutment parameters are outside constraints."), std::string::npos);
        // The workflow refused to go on, so it is still at the same step and takes the sound plan
        // back.
        ASSERT_TRUE(work.Change("Sound", {SetPlan(tooth, sound)}));
        ASSERT_TRUE(work.WizardNext(0));
        // An uncut jaw would fail here: within 3.5 of the axis, its ball lies above -0.31. The
        // margin has radius 4, but a straight edge between two of its ten points comes as near as
        // 3.8, hence 3.5. Points below -1 belong to the rest of the jaw.
        for (const vec3f& p : work.Find({Gingiva, 0})->GetMesh()->Points())
            EXPECT_TRUE(p.z < -1 || std::hypot(p.x, p.y) > 3.5f) << "the gum is open within the margin";
        AbutmentsPanel above(work, nullptr);
        row->addWidget(&above);
        kit::Settle();
        xDocument::GetDocumentState()->SceneRepaint(true);
        // Heights are dragged as seen from the side.
        view->MoveCamera([](xCameraInterface& camera) { camera.Elevation(-40); });
        kit::Save(window, "abutment-1");
        const auto post = [&] { return work.TakeJaw(xDocument::Mandible).plans.at(tooth).post; };
        const abutments::Rings rings = post();
        // Sampled to 200 points, so that 150 is three quarters of the way round.
        const abutments::Ring top = abutments::Sample(rings.back(), 200);
        kit::Drag(*view, at(top[150]), at(top[150] + vec3f(0, 0, 2)), Qt::LeftButton, Qt::ControlModifier);
        kit::Save(window, "abutment-2");
        // With Ctrl held, the whole ring rises and not just the place that is dragged: the first
        // 10 of 200 points, far from it, must be more than 1 higher too.
        for (std::size_t i = 0; i < top.size() / 20; ++i) EXPECT_GT(post().back()[i].z, rings.back()[i].z + 1);
        // The lowest ring of the post adjoins the margin and has to stay there.
        EXPECT_EQ(post().front(), rings.front());
    }
}

TEST(AbutmentWorkflow, KeepsAbutmentsWhoseImplantsStay) {
    AbutmentDesign before = Start();
    ASSERT_TRUE(ShapePosts({}, tooth)(before, Job::Silent()));
    abutments::Plan& shaped = before.plans[tooth];
    // Raises the top by 1, so that a post that was kept can be told from one that is shaped anew
    // with the same parameters.
    for (vec3f& p : shaped.post.back()) p.z += 1;
    for (const bool isMarginMoved : {false, true}) {
        AbutmentDesign design = Start();
        // The plans must come from the former design, not from Start.
        design.plans.clear();
        ASSERT_TRUE(KeepAbutments({before})(design, Job::Silent()));
        for (const Step step : {AbutmentWorkflow::ScanBodies, EmergenceProfiles}) {
            // Moved after the step of the scan bodies and before the acts of the profiles, as if
            // the user had changed the margin in between.
            if (step == EmergenceProfiles && isMarginMoved) design.plans[tooth].profile.controls.back()[0].x += 1;
            for (const auto& act : Table.steps.at(step).ways.front().acts) {
                const Status done = act(design, Job::Silent());
                ASSERT_TRUE(done) << done.error().text;
            }
        }
        // An unmoved margin brings back the very same plan, raised top included; a moved one
        // doesn't.
        EXPECT_EQ(design.plans[tooth] == shaped, !isMarginMoved);
        // Either way nothing of the former design is left waiting after these steps.
        EXPECT_TRUE(design.former.empty());
    }
}

TEST(AbutmentWorkflow, LeadsASkippedMarginWhereItWas) {
    AbutmentDesign design = Start();
    const auto margin = [&] { return design.plans[tooth].profile.controls.back(); };
    ASSERT_TRUE(SkipMargin(tooth)(design, Job::Silent()));
    // What skipping gives before anything was drawn; the second skip is measured against it.
    const abutments::Ring found = margin();
    std::vector<vec3f> line;
    // A circle of radius 5 at height 0, clearly apart from the margin of radius 4 at height 2, so
    // that tracing must change something.
    for (float angle = 0; angle < 6.28f; angle += 0.1f) line.emplace_back(5 * std::cos(angle), 5 * std::sin(angle), 0);
    ASSERT_TRUE(TraceMargin(tooth, line)(design, Job::Silent()));
    ASSERT_NE(margin(), found);
    ASSERT_TRUE(SkipMargin(tooth)(design, Job::Silent()));
    // Exactly equal: the line drawn in between leaves no trace.
    EXPECT_EQ(margin(), found);
}

TEST(AbutmentPanels, CutAnatomicalAbutmentsOffAndPullThem) {
    Stage stage;
    {
        AbutmentDesign design = Start();
        design.step = Abutments;
        abutments::Plan& plan = design.plans.at(tooth);
        plan.params.Kind = TAbutmentKind::Anatomical;
        plan.params.Shape = TAbutmentShape::Angular;
        // Cuts at height 5, facing up. The ball that stands for the tooth reaches from -1 to 9, so
        // the plane goes right through it.
        plan.flatTops = {{{0, 0, 5}, {0, 0, 1}}};
        design.Set(Restoration, tooth, Ball(5, 4));
        Job job;
        // Comes after the plane and the tooth shape, as the post is made from what the design
        // holds at that time.
        ASSERT_TRUE(ShapePosts(plan.params, tooth)(design, job));
        AbutmentReconstruction work(Table);
        work.Begin({design});
        AbutmentsPanel panel(work, nullptr);
        stage.row->addWidget(&panel);
        kit::Show(stage.window, {1100, 900});
        xDocument::GetDocumentState()->SceneRepaint(true);
        xViewWidget& view = stage.View();
        view.SetViewOrientation(TViewOrientation::Top);  // the panel turns it for the first tooth only
        view.MoveCamera([](xCameraInterface& camera) { camera.Elevation(-70); });
        const auto now = [&] { return work.TakeJaw(xDocument::Mandible).plans.at(tooth); };
        const auto top = [&] { return abutments::Measure(now()).PostHeight; };
        EXPECT_NEAR(top(), 5, 0.05);
        kit::Drag(view, stage.At({0, 0, 5}), stage.At({0, 0, 6}));
        kit::Save(stage.window, "flat-top-1");
        // The plane was dragged from 5 to 6. The room of 0.3 is for the mouse, which moves by
        // whole pixels.
        EXPECT_NEAR(top(), 6, 0.3);
        const vec3f rim = abutments::FindRim(now())[0];
        kit::Drag(view, stage.At(rim), stage.At(rim - vec3f(0, 0, 0.6f)));
        kit::Save(stage.window, "flat-top-2");
        // Of the 0.6 by which the rim was pulled down, at least half must arrive.
        EXPECT_LT(abutments::FindRim(now())[0].z, rim.z - 0.3f);

        // The handle that tilts the plane is gripped 4 above its origin. Moved 1.5 sideways, it
        // leans the normal to about x = 1.5 / 4.27 = 0.35, well over the 0.2 asked for.
        const vec3f tip = now().flatTops[0].origin + vec3f(0, 0, 4);
        kit::Drag(view, stage.At(tip), stage.At(tip + vec3f(1.5f, 0, 0)));
        EXPECT_GT(now().flatTops[0].normal.x, 0.2f);
        xDocument::GetUndoManager()->Undo();
        EXPECT_EQ(now().flatTops[0].normal, vec3f(0, 0, 1));
        kit::Settle();

        // A drag that ends where it starts is a click; with Ctrl on the plane's handle it removes
        // the plane.
        kit::Drag(view, stage.At(now().flatTops[0].origin), stage.At(now().flatTops[0].origin), Qt::LeftButton,
                  Qt::ControlModifier);
        EXPECT_TRUE(now().flatTops.empty());
    }
}

TEST(ImplantCrowns, SitOnTheBaseOrOnTheImplantItself) {
    Stage stage;
    for (const bool hasBase : {false, true}) {
        constexpr float Post = 1.8f, Gap = 0.03f;
        AbutmentDesign design = Start();
        if (hasBase) {
            abutments::Rings rings(4);
            // 100 points a ring, 0.0628318 or a hundredth of a turn apart. The rings make a foot
            // of radius 2.1 from -1 to 0 and a post of radius 1.8 up to 4; 0.001 between the
            // middle two makes a flat shoulder.
            for (int i = 0; i < 100; ++i) {
                const double angle = 0.0628318 * i, c = std::cos(angle), s = std::sin(angle);
                for (const auto& [ring, radius, z] :
                     {std::tuple(0, 2.1, -1.), {1, 2.1, 0.}, {2, double(Post), 0.001}, {3, double(Post), 4.}})
                    rings[ring].emplace_back(ml::vec3d(radius * c, radius * s, z));
            }
            const vec3f below(0, 0, -1), above(0, 0, 4);
            design.Set(Base, tooth, abutments::MakeSurface(rings, &below, &above));
        }
        AbutmentReconstruction work(Table);
        work.Begin({design});
        // Finds a way by its label, so the test doesn't depend on the order of choices. An unknown
        // label gives a failure that names it.
        const auto go = [&](const QString& label) {
            for (const auto& [choice, text] : work.Ways())
                if (text == label) return work.WizardNext(choice);
            return Status(Fail(Failure::Kind::NotFound, label.toStdString()));
        };
        for (const char* const way : {"Anatomical Crowns", "Next Step", "Next Step", "Fully Anatomical", "Next Step"}) {
            const Status went = go(way);
            ASSERT_TRUE(went) << way << ": " << went.error().text;
        }
        const xMeshLabel* const crown = work.Find({Crown, tooth});
        ASSERT_TRUE(crown);
        EXPECT_TRUE(xMeshLibrary::IsMeshClosed(crown->GetMesh()));
        // The lowest point of the crown: it ends at the platform, with or without a base.
        EXPECT_NEAR(crown->GetMesh()->GetBounds()[4], 0, 0.02);
        // Starts above what is expected and shrinks to the smallest distance from the axis between
        // heights 2 and 3.5, beside the post and below its top at 4. With a base that is the wall
        // of the hole: 1.8 + 0.03 = 1.83.
        float narrowest = 9;
        for (const vec3f& p : crown->GetMesh()->Points())
            if (p.z > 2 && p.z < 3.5f) narrowest = std::min(narrowest, std::hypot(p.x, p.y));
        if (hasBase) {
            EXPECT_NEAR(narrowest, Post + Gap, 0.01);
        }
    }
}

TEST(ImplantCrowns, OfABridgeComeOffAlongOneDirection) {
    const Stage stage;
    AbutmentDesign design = Start();
    constexpr int next = tooth + 1, other = tooth + 2;
    design.teeth[next] = {Tooth::Type::Pontic};
    design.teeth[other] = {};
    // Copies the first implant's plan to the other end of the bridge; the reference is to the
    // copy, so the first plan stays as it is.
    abutments::Plan& plan = design.plans[other] = design.plans.at(tooth);
    const vec3f away(0, 18, 0);
    plan.seat.platform += away;
    // Leans by about 8.5 degrees, so that the two implants disagree on the direction.
    plan.seat.axis = plan.direction = ml::normalized(vec3f(0.15f, 0, 1));
    for (auto& ring : plan.profile.controls)
        for (vec3f& p : ring) p += away;
    design.Set(Gingiva, 0, Ball(20, -20));
    const auto crowns = AbutmentCrowns::OpenOnImplants({design});
    const auto& work = dynamic_cast<Reconstruction<CrownDesign>&>(*crowns);
    const auto directions = [&] {
        const CrownDesign now = work.TakeJaw(xDocument::Mandible);
        return std::pair(now.DirectionOf(tooth), now.DirectionOf(other));
    };
    // Makes sure that the equality below comes from the step and wasn't there from the start.
    EXPECT_NE(directions().first, directions().second);
    const Status went = crowns->WizardNext(0);
    ASSERT_TRUE(went) << went.error().text;
    EXPECT_EQ(directions().first, directions().second);
}

TEST(AbutmentPanels, TellAllTeethOfABridgeOnImplants) {
    AbutmentDesign design = Start();
    // Without a post, the crown stands on the implant itself.
    design.plans.at(tooth).post.clear();
    // The second tooth is known from the bridge alone, having neither a plan nor an entry among
    // the teeth, and both files must still list it.
    for (const int one : {tooth, tooth + 1}) design.bridges[one] = tooth;
    for (const QByteArray& file : {MakeAbutmentInfo(design, tooth, "bridge.stl"), MakeAbutmentPart(design, tooth)}) {
        QDomDocument document;
        ASSERT_TRUE(document.setContent(file));
        QStringList numbers;
        const QDomElement teeth = document.documentElement().firstChildElement("Teeth");
        for (QDomElement own = teeth.firstChildElement("Tooth"); !own.isNull(); own = own.nextSiblingElement("Tooth"))
            numbers << own.firstChildElement("Number").text();
        EXPECT_EQ(numbers, QStringList({QString::number(tooth), QString::number(tooth + 1)}));
    }
}

TEST(ScrewChannels, LeanAsFarAsTheirOwnImplantAllows) {
    Context context;
    TPillarParams leaning;
    leaning.Inclined = true;
    leaning.Inclination = 45;
    xImplantLibraryEntry implant;
    // An implant that sets no limit leaves the parameters untouched; one with 15 degrees cuts the
    // 45 down to 15.
    EXPECT_EQ(xScrewChannelParams::FitTo(implant, leaning), leaning);
    implant.axisScrewChannelMaxUserAngle = 15;
    EXPECT_EQ(xScrewChannelParams::FitTo(implant, leaning).Inclination, 15);
    implant.angulatedScrewChannelType = 7;  // never
    EXPECT_FALSE(xScrewChannelParams::FitTo(implant, leaning).Inclined);
}

TEST(ImplantRotation, IsAskedForWhereNoLibraryTellsIt) {
    Context context;
    xImplantLibraryEntryRotationParams params;
    xImplantLibraryEntry implant;
    // Writes the answer into the implant, so that a later Update with it finds the shape already
    // chosen.
    params.OnPolygonShape = [&](xImplantLibraryEntry::TPolygonShape shape) {
        implant.polygonShape = shape;
        implant.isPolygonShapeChosen = true;
    };
    params.Update(implant);
    // No shape is known yet, so there is no step to turn by.
    EXPECT_FALSE(params.Rotate.Enable);
    EXPECT_EQ(params.GetStep(), 0);
    params.SetPolygonShapeSelectedItemEmit(xImplantLibraryEntry::TPolygonShape::Hexagon, true);
    EXPECT_TRUE(params.Rotate.Enable);
    params.Update({});
    EXPECT_FALSE(params.Rotate.Enable) << "that is another implant";
    params.Update(implant);
    // Six sides: 360 / 6 = 60.
    EXPECT_EQ(params.GetStep(), 60);
    // A count of locks from the library goes before the chosen hexagon: 360 / 4 = 90, and the
    // question about the shape disappears.
    implant.rotationLockCount = 4;
    params.Update(implant);
    EXPECT_EQ(params.GetStep(), 90);
    EXPECT_FALSE(params.PolygonShape.Visible);
}

TEST(AbutmentPanels, TellHyperDentWhereTheScrewGoes) {
    AbutmentDesign design = Start();
    Job job;
    ASSERT_TRUE(ShapePosts({}, tooth)(design, job));
    QDomDocument document;
    ASSERT_TRUE(document.setContent(MakeAbutmentPart(design, tooth)));
    const QDomElement part = document.documentElement(),
                      own = part.firstChildElement("Teeth").firstChildElement("Tooth");
    EXPECT_EQ(part.tagName(), "Part");
    EXPECT_EQ(part.firstChildElement("Restoration").attribute("type"), "abutment_single");
    // The axis is written as three numbers parted by spaces, and points straight up like the
    // plan's direction.
    EXPECT_EQ(own.firstChildElement("ScrewHole").firstChildElement("Axis").text(), "0 0 1");
    EXPECT_EQ(own.firstChildElement("ScrewHole").firstChildElement("Diameter").text(), "3");
    EXPECT_EQ(own.firstChildElement("Margin").attribute("type"), "Margin");
    // The margin is written with the fixed number of columns, not with the ten points it was
    // started from.
    EXPECT_EQ(own.firstChildElement("Margin").firstChildElement("Points").childNodes().size(), abutments::Columns);
}
