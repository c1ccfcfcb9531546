/*
 * Checks a plan of implants, pins, nerves and sleeves against an artificial patient whose canals
 * and arches are known exactly. Most tests open a window on the same small grid, draw canals from
 * that truth, place implants by tooth number, run the collision check and then read status,
 * warnings and colours. Undo and project files are tested by comparing the saved bytes of the
 * whole plan before and after. The geometry of meshes and guides is compared with brute force or
 * with sums done by hand.
 */
#include <gmock/gmock.h>

#include <vtkTransform.h>

#include <QTemporaryDir>
#include <random>

#include "VexelCAD/library/ml/triangle_distance.h"
#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/items/DesignedOn.h"
#include "VexelView/items/ImplantAngles.h"
#include "VexelView/items/MeshContact.h"
#include "VexelView/items/Shapes.h"
#include "VexelView/items/tests/PlanWindow.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;

namespace {

// Windows made from this one grid agree in their volume, so a plan saved in one can be loaded in
// another and compared byte for byte.
const phantom::Grid Small{{110, 100, 80}, {1, 1, 1}, {0, 42, 2}};

/// The whole plan as its project file holds it.
QByteArray Saved(PlanWindow& window) {
    // The folder lasts as long as the program, and each call overwrites the same file. The bytes
    // are therefore read and returned at once.
    static const QTemporaryDir folder;
    xVarororAzerudiDocument document;
    // These are EXPECT and not ASSERT because a fatal assertion can only stand in a function that
    // returns void.
    EXPECT_TRUE(window.Items.SaveToXML(document, "COLLECTION_3D::"));
    EXPECT_TRUE(document.SaveCXml(folder.filePath("plan")));
    QFile file(folder.filePath("plan"));
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    return file.readAll();
}

// Gives the distance from a point to the nearest place on a chain of straight pieces. Each piece
// needs two different ends, since its squared length is a divisor, and a line of fewer than two
// points leaves the 1e9.
double Distance(const vec3d& p, const phantom::Line& line) {
    double best = 1e9;
    for (std::size_t i = 1; i < line.size(); ++i) {
        const vec3d a(line[i - 1].data()), b(line[i].data()), d = b - a;
        // The clamp keeps the foot of the perpendicular on the piece. From a = (0, 0, 0) to b =
        // (4, 0, 0), the point (5, 3, 0) gives 20 / 16 = 1.25, which becomes 1, so the distance is
        // taken to b: the root of 10.
        best = std::min(best, distance(p, a + d * std::clamp(dot(p - a, d) / length2(d), 0., 1.)));
    }
    return best;
}

}  // namespace

// Compares the quick search with a loop over all pairs of triangles, in a hundred random
// placements.
TEST(Contact, DistancesAreThoseOfTheNearestTriangles) {
    // The fixed seed makes a failing round come again in the next run.
    std::mt19937 random(3);
    std::uniform_real_distribution<double> unit(-1, 1);
    const ItemMeshPtr a = shapes::Cylinder(3, -5, 5, 9), b = shapes::Pin(2, 8);
    for (int round = 0; round < 100; ++round) {
        const auto vector = [&] { return VolumeVector{{unit(random), unit(random), unit(random)}}; };
        const ItemPose pose = ItemPose::From({}, vector(), vector());
        // The three axes of the pose and the shift put b into the coordinates of a. The shift
        // stays within 8 in each direction, near enough for some pairs to meet and far enough for
        // others to be apart.
        const VolumeVector x = pose.Up, y = pose.Third(), z = pose.Axis, shift = vector() * 8;
        const MeshPlacement place{vec3d(x.v), vec3d(y.v), vec3d(z.v), vec3d(shift.v)};
        // This holds a squared distance until the root is taken in the comparisons.
        double brute = 1e9;
        const auto corners = [](const ItemMesh& mesh, const ml::triangle_ids& t, const auto& move) {
            return std::array{move(vec3d(mesh.Points()[t[0]])), move(vec3d(mesh.Points()[t[1]])),
                              move(vec3d(mesh.Points()[t[2]]))};
        };
        for (const auto& s : a->Triangles()) {
            for (const auto& t : b->Triangles()) {
                // Only the triangle of b is moved, because the placement leads from b to a and a
                // stays where it is.
                brute = std::min(brute, ml::geom::triangle_distance2(corners(*a, s, [](const vec3d& p) { return p; }),
                                                                     corners(*b, t, place)));
            }
        }
        EXPECT_NEAR(MeshDistance(*a, *b, place, 100), std::sqrt(brute), 1e-6);
        // Swapping the meshes and inverting the placement describes the same arrangement seen from
        // the other side, so the distance must be the same.
        EXPECT_NEAR(MeshDistance(*b, *a, place.Inverse(), 100), std::sqrt(brute), 1e-6);
        EXPECT_EQ(MeshesTouch(*a, *b, place), brute == 0);
    }
    // The small cylinder lies wholly within a, with nearly 1 between their surfaces. No triangles
    // meet, yet the solids do, and this must be seen whichever of them comes first.
    const ItemMeshPtr inner = shapes::Cylinder(1, -1, 1);
    EXPECT_TRUE(MeshesTouch(*a, *inner, {}));
    EXPECT_TRUE(MeshesTouch(*inner, *a, {}));
}

// Works out the distance a second time from the patient's own canal, without using the nerve that
// was drawn, so that an error in the drawing or in the conversions would show.
TEST(Plan, DistanceToTheCanalAgreesWithThePatient) {
    PlanWindow window(Small, false);
    const phantom::CanalTruth& canal = PlanWindow::Truth().leftCanal;
    TNerve* const nerve = window.DrawCanal(canal, _LEFT_NERVE_OBJECT);
    TImplant* const implant = window.PlaceInGap(36, 4.1, 10);
    ASSERT_TRUE(implant);
    double truth = 1e9;
    const phantom::Point first = window.Grid.At(0, 0, 0);
    for (const ml::vec3f& corner : implant->GetPolyObjectVTK()->Mesh().Points()) {
        const VoxelPoint voxel = window.Volume()->Convert3D_Raw(implant->GetPolyObjectVTK()->At(vec3d(corner)));
        // Convert3D_Raw counts voxels from the first sample of the grid. Adding that sample's
        // place gives the patient's coordinates, in which the canal is described; here one voxel
        // counts as one unit.
        const vec3d p(first[0] + voxel.v[0], first[1] + voxel.v[1], first[2] + voxel.v[2]);
        // The distance to the centre line less the radius is the distance to the wall. Only
        // corners of the implant are measured, which is one reason for a tolerance.
        truth = std::min(truth, Distance(p, canal.centre) - canal.radius);
    }
    // An implant within the canal would give a negative number here, and the comparison below is
    // meant for one that stands clear.
    EXPECT_GT(truth, 0);
    EXPECT_NEAR(implant->DistanceToCanal(*nerve), truth, 0.05);
}

TEST(Plan, CallsNothingSafeThatWasNotChecked) {
    PlanWindow window(Small, false);
    // Only the right canal is drawn, so 46 can be checked and 36 can't. An implant without a
    // finding adds nothing to the warning.
    window.DrawCanal(PlanWindow::Truth().rightCanal, _RIGHT_NERVE_OBJECT);
    TImplant *const left = window.PlaceInGap(36, 4, 8), *const right = window.PlaceInGap(46, 4, 8);
    window.Items.CheckForImplantCollisions();
    EXPECT_EQ(left->GetCollisionStatus(), "Nerve not checked");
    EXPECT_EQ(right->GetCollisionStatus(), "");
    EXPECT_EQ(window.Warnings, QStringList("Implant 36 - Implant\nNerve not checked\n "));

    // A further object isn't the canal, a hidden canal isn't looked at, and one that ends in front says nothing of what
    // stands behind it.
    window.DrawCanal(PlanWindow::Truth().leftCanal, _BASE_OBJECT);
    TNerve* const canal = window.DrawCanal(PlanWindow::Truth().leftCanal, _LEFT_NERVE_OBJECT);
    // The status is read with no check called in between: drawing the canal has to bring it up to
    // date by itself.
    EXPECT_EQ(left->GetCollisionStatus(), "");
    EXPECT_EQ(window.Warnings.last(), "");
    // One that the program has found is no more than a proposal, also in the saved plan.
    canal->SetProposed(true);
    canal->SetTransparency(40);
    window.Items.CheckForImplantCollisions();
    EXPECT_EQ(left->GetCollisionStatus(), "Nerve not confirmed");
    xVarororAzerudiDocument document;
    ASSERT_TRUE(canal->SaveToXML(document, "N::"));
    // Both values are set to the opposite of what was saved. Otherwise the expectations below
    // would hold even if loading left them alone.
    canal->SetProposed(false);
    canal->SetTransparency(100);
    ASSERT_TRUE(canal->LoadFromXML(document, "N::"));
    EXPECT_TRUE(canal->IsProposed());
    EXPECT_EQ(canal->GetTransparency(), 40);
    canal->SetProposed(false);
    canal->SetVisible(false);
    window.Items.CheckForImplantCollisions();
    EXPECT_FALSE(left->IsNerveChecked());
    canal->SetVisible(true);
    std::vector<VolumePoint> front = window.Along(PlanWindow::Truth().leftCanal.centre, 12);
    // Of the twelve points along the canal only the last three stay, those at its front end.
    front.erase(front.begin(), front.begin() + 9);
    canal->SetPoints(front);
    window.Items.CheckForImplantCollisions();
    EXPECT_FALSE(left->IsNerveChecked());
    // Nor does one that begins behind a molar.
    std::vector<VolumePoint> rear = window.Along(PlanWindow::Truth().leftCanal.centre, 12);
    // Now the first five of the twelve are kept, which is the rear part.
    rear.resize(5);
    canal->SetPoints(rear);
    // The implant stays in its place and only its number changes, so the answer mustn't depend on
    // which of the two teeth it is called.
    for (const char* const name : {"36", "35"}) {
        left->SetName(name);
        window.Items.CheckForImplantCollisions();
        EXPECT_FALSE(left->IsNerveChecked()) << name;
    }
}

// Turns the patient with all that is planned, and expects left and right, the middle of the arch
// and the nerve of each implant to be found as before.
TEST(Plan, KnowsTheCanalsHoweverThePatientLies) {
    PlanWindow window(Small, false);
    window.ShowPanorama();
    TNerve* const nerve = window.DrawCanal(PlanWindow::Truth().rightCanal, _RIGHT_NERVE_OBJECT);
    TImplant *const left = window.PlaceInGap(36, 4, 8), *const right = window.PlaceInGap(46, 4, 8);
    left->SetName("36"), right->SetName("46");
    const auto turn = [&](double degrees, const std::array<double, 3>& axis) {
        vtkNew<vtkTransform> step;
        const auto extent = window.Volume()->Get3DDims();
        // VTK applies the step added last to a point first. The middle of the volume thus goes to
        // zero, is turned there and comes back, so it stays in place under every turn.
        step->Translate(extent[0] / 2, extent[1] / 2, extent[2] / 2);
        step->RotateWXYZ(degrees, axis.data());
        step->Translate(-extent[0] / 2, -extent[1] / 2, -extent[2] / 2);
        std::array<double, 16> matrix;
        std::copy_n(step->GetMatrix()->GetData(), 16, matrix.begin());
        for (TObject3D* const item : window.Items.AllItems()) {
            auto* const curve = qobject_cast<TCPRCurve*>(item);
            // A curve is turned by its own method, which takes the transform itself; the other
            // items take the matrix copied from it.
            curve ? curve->TransfromCPR(step) : item->ApplyTransform(matrix);
        }
        // The study gets the same matrix as the items. Without this they would be turned against
        // the patient and not with him, and the sides would no longer fit.
        StudyPlace::Of(*window.Volume()).Move(matrix);
    };
    for (const std::array<double, 3>& axis : {std::array{1., 0., 0.}, {0., 1., 0.}, {0., 0., 1.}})
        for (const double degrees : {0., 90., -90.}) {
            // Each round undoes its turn at the end, so that every position starts from the first
            // one. With 0 degrees the patient lies as he was.
            turn(degrees, axis);
            window.Items.CheckForImplantCollisions();
            // The drawn canal is the right one, so 46 is checked in every position and 36 in none.
            EXPECT_TRUE(right->IsNerveChecked()) << degrees << " about " << axis[0] << axis[1] << axis[2];
            EXPECT_FALSE(left->IsNerveChecked()) << degrees << " about " << axis[0] << axis[1] << axis[2];
            const TCurveSource& arch = *FindCurrentCPR(window.Items)->GetSpline();
            EXPECT_NEAR(arch.MiddleFlip(), arch.Count() / 2, 3);  // where reports and panorama have its middle
            EXPECT_THAT(window.Items.FindMisplacedNerves(), testing::IsEmpty());
            // The nerve keeps its place and is merely called the left one, which must be reported
            // as lying on the right side. It gets its own side back before the patient is turned
            // back.
            nerve->SetSubType(_LEFT_NERVE_OBJECT);
            EXPECT_THAT(window.Items.FindMisplacedNerves().join(' ').toStdString(), testing::HasSubstr("right side"));
            nerve->SetSubType(_RIGHT_NERVE_OBJECT);
            turn(-degrees, axis);
        }

    // That is told also to those who want no warnings of collisions.
    WriteIntegerSetting("Implant", "Show_Collision_Message", 0);
    nerve->SetSubType(_LEFT_NERVE_OBJECT);
    window.Items.CheckForImplantCollisions();
    EXPECT_EQ(window.Warnings.last(),
              nerve->GetName() + "\nA point of this left nerve lies on the patient's right side.\n ");
    // Both are put back because the steps below wait for collision messages again, and for none
    // about this nerve.
    nerve->SetSubType(_RIGHT_NERVE_OBJECT);
    WriteIntegerSetting("Implant", "Show_Collision_Message", 1);

    // Nobody knows what is beyond the images.
    left->Move({{0, 0, 3 * window.Volume()->Get3DDims()[2]}});
    TPin* const pin = window.PlacePin(1.5, 14, {{30, 3, 30}}, {{0, -1, 0}});  // its head may lie there
    window.Items.CheckForImplantCollisions();
    // The collision type is a set of bits, and only the one for the images is asked for here.
    EXPECT_FALSE(pin->GetCollisionType() & _OUTSIDE_IMAGES);
    // The pin goes first, so that the last warning is about the implant alone.
    window.Items.DeleteItem(pin, true);
    window.Items.CheckForImplantCollisions();
    EXPECT_EQ(window.Warnings.last(), "36 - Implant\nOutside the images\nNerve not checked\n ");
}

TEST(Plan, InventsNoSleeve) {
    PlanWindow window(Small, false);
    TSleeveInfo sleeve;
    sleeve.name = "Maker__S", sleeve.distanceFromImplant = 9;
    // The list is filled from left to right, so the pins stand in it in the order they were
    // placed. WithoutSleeve is compared with it in that order.
    std::vector<TPin*> pins{window.PlaceInGap(36, 4, 10), window.PlaceInGap(46, 4, 10),
                            window.PlacePin(1.5, 14, {{30, 30, 30}}, {{0, 0, 1}})};
    for (TPin* const pin : pins) pin->SetSleeveVisibility(true);
    pins[1]->SetSleeveParameters(sleeve);  // the catalogue has no sizes for it
    EXPECT_EQ(window.Items.WithoutSleeve(), pins);
    EXPECT_FALSE(pins[1]->GetSleevePolyObject() || pins[1]->MakeGuide(solids::GuidePart::Whole));
    EXPECT_TRUE(pins[1]->GetCollisionStatus().contains("Sleeve Parameters are not set!"));

    // Plans of earlier versions have the sizes of a usual sleeve instead.
    xVarororAzerudiDocument plan;
    ASSERT_TRUE(window.Items.SaveToXML(plan, "P::"));
    // This writes entries such as P::OBJECT_0::SLEEVE_INFO::SLEEVE_DEXTERNAL = 6 for the first two
    // items. After loading, these sizes mustn't pass for a sleeve that was chosen, so all three
    // are still reported.
    for (const char* const item : {"P::OBJECT_0::", "P::OBJECT_1::"})
        for (const auto& [key, mm] :
             {std::pair("DEXTERNAL", 6), {"DINTERNAL", 5}, {"LSLEEVE", 3}, {"DISTANCE_FROM_IMPLANT", 5}})
            plan.SetData(QString(item) + "SLEEVE_INFO::SLEEVE_" + key, mm);
    PlanWindow again(Small, false);
    ASSERT_TRUE(again.Items.LoadFromXML(plan, "P::"));
    EXPECT_EQ(again.Items.WithoutSleeve().size(), 3u);

    // What the catalogue leaves out, the sleeve's own mesh tells.
    sleeve.mesh = shapes::Sleeve(6, 5, 4, 0, 0);
    pins[1]->SetSleeveParameters(sleeve);
    // The outer width and the length come from the mesh, made 6 wide and 4 long, as the record
    // itself gives neither. The round wall is made of flat faces, hence the wider tolerance for
    // its width.
    EXPECT_NEAR(pins[1]->SleeveInfo().dExternal, 6, 0.02);
    EXPECT_NEAR(pins[1]->SleeveInfo().lSleeve, 4, 1e-4);
    pins[0]->SetVisible(false);
    // The first pin is hidden and the second has its sizes now, so the third is left.
    EXPECT_EQ(window.Items.WithoutSleeve(), std::vector{pins[2]});
}

TEST(Plan, SaysEachConflictOnceAndTakesItBack) {
    PlanWindow window(Small, false);
    TNerve* const nerve = window.DrawCanal(PlanWindow::Truth().leftCanal, _LEFT_NERVE_OBJECT);
    window.DrawCanal(PlanWindow::Truth().rightCanal, _RIGHT_NERVE_OBJECT);
    TImplant *const a = window.PlaceInGap(36, 4, 8), *const b = window.PlaceInGap(46, 4, 8);
    const ItemPose home = a->Pose();
    // Only the moved implant is named to the check, yet the colour and message of its partner must
    // follow as well.
    const auto place = [&](const VolumePoint& at) {
        a->SetPosition(at);
        window.Items.CheckForImplantCollisions(a);
    };
    // With both canals drawn and nothing in the way there is no message at all. The colour read
    // next is the one that must come back later.
    place(home.Position);
    EXPECT_THAT(window.Warnings, testing::IsEmpty());
    const QColor own = a->GetColor();

    place(b->GetOrigin() + VolumeVector{{2, 0, 0}});
    ASSERT_EQ(window.Warnings.size(), 1);
    EXPECT_EQ(window.Warnings[0],
              "Implant 36 - Implant\nImplant collision\n \nImplant 46 - Implant\nImplant collision\n ");
    EXPECT_NE(a->GetColor(), own);
    EXPECT_NE(b->GetColor(), own);
    // The same two implants still collide, only elsewhere. That is no new conflict, so the count
    // of warnings stays at 1.
    place(b->GetOrigin() + VolumeVector{{1, 0, 0}});
    EXPECT_EQ(window.Warnings.size(), 1);
    place(b->GetOrigin() + VolumeVector{{6, 0, 0}});  // only the safety zones meet
    EXPECT_EQ(a->GetCollisionStatus(), "Security zone collision");

    place(home.Position);
    ASSERT_EQ(window.Warnings.size(), 2);
    // The empty text takes back the message that was shown before.
    EXPECT_EQ(window.Warnings[1], "");
    EXPECT_EQ(a->GetColor(), own);
    EXPECT_EQ(b->GetColor(), own);

    // A point in the middle of the nerve's curve is sure to lie within the nerve.
    place(nerve->GetSpline()->Points()[nerve->GetSpline()->Count() / 2]);
    ASSERT_EQ(window.Warnings.size(), 3);
    EXPECT_EQ(window.Warnings[2], "Implant 36 - Implant\nNerve collision\n ");
    EXPECT_TRUE(nerve->IsInCollision());
    // A hidden implant no longer counts, so the nerve loses its mark at the next check.
    a->SetVisible(false);
    window.Items.CheckForImplantCollisions();
    EXPECT_FALSE(nerve->IsInCollision());

    TSleeveInfo sleeve;
    // The sleeve stands at 9.5 where its original distance is 9, which the status gives as +0.5mm.
    sleeve.dExternal = 5, sleeve.lSleeve = 4, sleeve.distanceFromImplant = 9.5, sleeve.originalDistanceFromImplant = 9;
    b->SetSleeveParameters(sleeve);
    b->SetSleeveVisibility(true);
    window.Items.CheckForImplantCollisions();
    EXPECT_EQ(b->GetCollisionStatus(), "Sleeve Changed +0.5mm");
    EXPECT_EQ(b->GetSleevePolyObject()->GetColor(), QColor(255, 255, 0));
    EXPECT_TRUE(window.Items.CheckIfSleevesAreManuallyChanged());
}

TEST(Plan, ADeletedNerveComesBackAsItWas) {
    PlanWindow window(Small, false);
    TNerve* const nerve = window.DrawCanal(PlanWindow::Truth().leftCanal, _LEFT_NERVE_OBJECT);
    TPin* const implant = window.PlaceInGap(36, 4, 10);
    // Moving by the difference puts the implant's origin exactly on the second point of the nerve,
    // which makes a collision certain.
    implant->Move(nerve->GetPoint(1) - implant->GetOrigin());
    window.Items.CheckConflicts();
    ASSERT_TRUE(nerve->IsInCollision());
    const QByteArray with = Saved(window);

    ASSERT_TRUE(designedon::Delete({nerve}));
    const QByteArray without = Saved(window);
    EXPECT_NE(without, with);
    // The deleted nerve is hidden and still exists, since Undo has to bring the same object back.
    // That is why the pointer may be used from here on.
    EXPECT_FALSE(nerve->GetPolyObject()->GetVisibility());
    EXPECT_EQ(implant->GetCollisionStatus(), "Nerve not checked");
    // The second round starts from what Redo has left and not from the first deletion, so it shows
    // that nothing is lost on the way.
    for (int i = 0; i < 2; ++i) {
        ASSERT_TRUE(window.Undo.Undo());
        EXPECT_EQ(Saved(window), with);
        EXPECT_TRUE(nerve->GetPolyObject()->GetVisibility());
        EXPECT_TRUE(nerve->IsInCollision());
        ASSERT_TRUE(window.Undo.Redo());
        EXPECT_EQ(Saved(window), without);
        EXPECT_FALSE(nerve->GetPolyObject()->GetVisibility());
    }
    ASSERT_TRUE(window.Undo.Undo());
    window.Items.SelectItem(nerve);
    // The nerve is being drawn when Redo deletes it again. The tool must then be put down, or it
    // would go on working on a deleted item.
    window.Items.SetMode(TItem3DCollection::DrawNerve);
    ASSERT_EQ(window.Tools.GetTool(), TActiveTool::Nerve);
    ASSERT_TRUE(window.Undo.Redo());
    EXPECT_EQ(window.Tools.GetTool(), TActiveTool::None);
}

// Makes 200 random edits, then goes all the way back and forth again, and compares the whole saved
// plan after each step.
TEST(Plan, UndoAndRedoGiveEveryStateBackExactly) {
    PlanWindow window(Small, false);
    TNerve* const nerve = window.DrawCanal(PlanWindow::Truth().rightCanal, _RIGHT_NERVE_OBJECT);
    const VolumePoint cheek = window.At(PlanWindow::Truth().lowerArch[3]);
    TPin* const pins[] = {window.PlaceInGap(36, 4, 10), window.PlaceInGap(46, 3.5, 8),
                          window.PlacePin(1.5, 14, cheek, {{1, 0.2, 0}})};
    // The fixed seed gives the same edits in every run, so the step named in a failure can be
    // looked at again.
    std::mt19937 random(11);
    std::uniform_real_distribution<double> unit(-1, 1);
    const auto vector = [&] { return VolumeVector{{unit(random), unit(random), unit(random)}}; };
    // The first state is the plan before any edit, so states[i] is the plan after i edits and
    // there are 201 in the end.
    std::vector<QByteArray> states{Saved(window)};
    for (int step = 0; step < 200; ++step) {
        TPin& pin = *pins[random() % 3];
        auto* const implant = dynamic_cast<TImplant*>(&pin);
        const int change = int(random() % 11);
        // The operation has to be started for the object that is going to change: the nerve for
        // 10, the chosen pin for 0 to 9.
        TUndoObject* const object = change == 10 ? static_cast<TUndoObject*>(nerve) : &pin;
        const int number = window.Undo.StartUndoOperation(object, "Edit");
        ASSERT_NE(number, 0);
        switch (change) {
            case 0:
            case 1:
                pin.Move(vector() * 5);
                break;
            case 2:
                pin.RotateImplantFi(unit(random), vector(), random() % 2 ? TurnAbout::Top : TurnAbout::Bottom);
                break;
            case 3:
                pin.SetRotation(180 * unit(random));
                break;
            case 4:
                pin.SetVisible(!pin.IsVisible());
                break;
            case 5:
                pin.SetSleeveVisibility(!pin.GetSleeveVisibility());
                break;
            case 6:
                pin.SetColor(QColor::fromHsv(int(random() % 360), 200, 200));
                break;
            case 7:
                // For a pin that is no implant nothing changes in this and the two cases below.
                // The step is opened and ended all the same, and it counts among the 200 that Undo
                // must find.
                if (implant) implant->SetLength(8 + random() % 8);
                break;
            case 8:
                if (implant) implant->SetDiameter(3 + random() % 3);
                break;
            case 9: {
                TAbutmentInfo abutment;
                abutment.fileName = "abutment", abutment.angle = 15 * unit(random);
                if (implant) implant->SetAbutmentInfo(abutment);
                break;
            }
            default:
                nerve->SetPoint(int(random() % nerve->GetPointCount()), nerve->GetPoint(0) + vector() * 9);
                // The curve is made from the points, so it is built anew after one has moved, and
                // before the step ends.
                nerve->CreateSpline();
        }
        window.Undo.EndUndoOperation(number);
        states.push_back(Saved(window));
    }
    // The first Undo leaves the plan as it was after 199 edits, the last one as it was before any.
    for (int step = 199; step >= 0; --step) {
        ASSERT_TRUE(window.Undo.Undo());
        ASSERT_EQ(Saved(window), states[step]) << "undo " << step;
    }
    // Redo counts from 1, because the plan stands at states[0] when the loop above is done.
    for (int step = 1; step <= 200; ++step) {
        ASSERT_TRUE(window.Undo.Redo());
        ASSERT_EQ(Saved(window), states[step]) << "redo " << step;
    }
}

TEST(Plan, ComesBackFromItsProjectEqual) {
    PlanWindow window(Small, false), again(Small, false);
    window.DrawCanal(PlanWindow::Truth().leftCanal, _LEFT_NERVE_OBJECT);
    TImplant* const implant = window.PlaceInGap(36, 4, 10);
    TImplantInfo info = implant->GetImplantInfo();
    // The meshes of the implant, the abutment and the analog differ from one another, so that one
    // saved in the place of another would be noticed.
    info.guid = "library", info.mesh = shapes::Implant(4.3, 11, 3);
    implant->SetImplantInfo(info);
    TAbutmentInfo abutment;
    abutment.name = "A 15\u00b0", abutment.fileName = "a.stl", abutment.angle = 15, abutment.mesh = shapes::Pin(4, 6);
    implant->SetAbutmentInfo(abutment);
    TModelInfo analog;
    analog.name = "Analog", analog.mesh = shapes::Cylinder(4, -12, 0);
    implant->SetModelInfo(analog);
    implant->SetRotation(33);
    implant->SetSleeveVisibility(true);
    window.PlacePin(1.5, 18, {{50, 30, 40}}, {{0.3, -1, 0.1}});
    const QByteArray first = Saved(window);

    xVarororAzerudiDocument document;
    ASSERT_TRUE(window.Items.SaveToXML(document, "P::"));
    ASSERT_TRUE(again.Items.LoadFromXML(document, "P::"));
    // Equal bytes cover all that is saved. The lines below look at the loaded item itself, whose
    // pose must be equal and whose mesh must be the one in use.
    EXPECT_EQ(Saved(again), first);
    auto* const loaded = dynamic_cast<TImplant*>(again.Items.GetItem("Implant 36"));
    ASSERT_TRUE(loaded);
    EXPECT_EQ(loaded->Pose(), implant->Pose());
    EXPECT_EQ(loaded->GetPolyObjectVTK()->Mesh().Triangles().size(), info.mesh->Triangles().size());

    // The canal is item 0, the implant item 1 and the pin item 2, so this spoils the implant's
    // mesh. Loading must fail and count that one record as unread.
    document.SetData("P::OBJECT_1::IMPLANT::STLFile::FileStream", "damaged", 7);
    PlanWindow third(Small, false);
    EXPECT_FALSE(third.Items.LoadFromXML(document, "P::"));
    EXPECT_EQ(third.Items.UnreadRecords(), 1);
}

TEST(Plan, SizesKeepThePlatformAndTurnsTheirEnd) {
    PlanWindow window(Small, false);
    TImplant* const implant = window.PlaceInGap(46, 4, 10);
    const auto expect = [](const VolumePoint& a, const VolumePoint& b) { EXPECT_LT(views::Length(a - b), 1e-6); };
    const VolumePoint top = implant->GetTopOfImplantPoint();
    // A change of size leaves the top where it is, so the three added millimetres go to the other
    // end.
    implant->SetLength(13);
    implant->SetDiameter(5);
    expect(implant->GetTopOfImplantPoint(), top);
    EXPECT_NEAR(implant->GetPolyObjectVTK()->GetHeight(), 13, 1e-4);
    // This end is read only after the length has changed, because that has moved it.
    const VolumePoint tip = implant->GetRotateOrigin(TurnAbout::Bottom);
    implant->RotateImplantFi(0.3, {{0, 1, 0}}, TurnAbout::Bottom);
    expect(implant->GetRotateOrigin(TurnAbout::Bottom), tip);
    // The target stands straight above the fixed end, so the axis becomes (0, 0, 1), whatever turn
    // was made before.
    implant->RotateNormal(tip + VolumeVector{{0, 0, 30}}, TurnAbout::Bottom);
    EXPECT_NEAR(implant->Pose().Axis.v[2], 1, 1e-9);
    TImplantInfo taller = implant->GetImplantInfo();
    taller.guid = "taller", taller.connectorHeight = 1;
    const VolumePoint before = implant->GetTopOfImplantPoint();
    window.Items.UpdateImplantInfo(*implant, taller);
    // The connector is 1 high, and the top rises by that much along the axis. It is compared with
    // the top after the turns, not with the first one.
    expect(implant->GetTopOfImplantPoint(), before + implant->Pose().Axis);
}

TEST(Plan, DrillsKeepTheSleeveClearOfTheScan) {
    PlanWindow window(Small, false);
    TImplant* const implant = window.PlaceInGap(36, 4, 10);
    const VolumeVector axis = implant->Pose().Axis;
    const double mm = window.Volume()->ConvertScalar_mm_3D({1}).units;
    // Makes a wide, shallow funnel of four triangles across the implant's axis. Its middle is 0.1
    // lower than its rim, so at a height of 7 the scan begins at about 6.9, within the tolerance
    // used below.
    const auto plate = [&](const char* name, double above) {
        const auto mesh = std::make_shared<ItemMesh>(
            std::vector<ml::vec3f>{{-20, -20, 0}, {20, -20, 0}, {20, 20, 0}, {-20, 20, 0}, {0, 0, -0.1f}},
            std::vector<ml::triangle_ids>{{0, 1, 4}, {1, 2, 4}, {2, 3, 4}, {3, 0, 4}});
        return window.Items.AddSurface(
            name, mesh,
            ItemPose::From(implant->GetTopOfImplantPoint() + axis * (above * mm), axis, implant->Pose().Up));
    };
    TSleeveInfo sleeve;
    sleeve.name = "S", sleeve.dExternal = 5, sleeve.dInternal = 4, sleeve.lSleeve = 5;
    // The blank and the negative entry are no lengths to choose from, which leaves 20, 25 and 30.
    sleeve.drillSizes = "20;;25;-3;30";
    implant->SetSleeveVisibility(true);
    implant->SetSleeveParameters(sleeve);
    // Without a scan there is no least distance, and -1 says so.
    EXPECT_EQ(implant->CalculateMinimalSleeveDistance(), -1);
    EXPECT_EQ(implant->GetDrillLengthMM(), 20) << "the first one, without a scan";
    // The drill's 20 less the implant's 10 and the sleeve's 5 leave a distance of 5.
    EXPECT_NEAR(implant->SleeveInfo().distanceFromImplant, 5, 1e-4);

    TSurface* const scan = plate("Anatomy", 7);
    EXPECT_NEAR(implant->CalculateMinimalSleeveDistance(), 7, 0.15);
    EXPECT_TRUE(implant->CheckCollision(*scan));
    implant->SetDrillLengthAutomatically();
    // The scan asks for about 7. A drill of 20 gives only 5, while 25 gives 25 - 10 - 5 = 10 and
    // is enough, so 30 isn't needed.
    EXPECT_EQ(implant->GetDrillLengthMM(), 25);
    EXPECT_NEAR(implant->SleeveInfo().distanceFromImplant, 10, 1e-4);
    implant->ResetCollisionColors();
    EXPECT_FALSE(implant->CheckCollision(*scan));

    scan->SetVisible(false);
    implant->SetSleeveVisibility(false);
    implant->SetSleeveParameters(sleeve);
    EXPECT_EQ(implant->GetDrillLengthMM(), 25) << "for a new implant, whose sleeve isn't shown yet";
    implant->SetSleeveVisibility(true);
    // This brings the sleeve back down to 5, below the scan at 7.
    implant->SetDrillLength(20);
    EXPECT_TRUE(implant->CheckCollision(*scan)) << "hidden, but still the patient's";
}

TEST(Plan, AnglesAreReadAsTheyWereTyped) {
    PlanWindow window(Small, false);
    TImplant* const implant = window.PlaceInGap(46, 4, 10);
    const VolumePoint top = implant->GetTopOfImplantPoint();
    for (const auto& [mesial, buccal] : {std::pair{0., 0.}, {12., -7.5}, {-30., 45.}}) {
        // The angles are absolute: each pair follows the last with no reset between them, and the
        // result mustn't add up. The implant turns about its top, which stays in place.
        SetAngles(*implant, {mesial, buccal});
        EXPECT_NEAR(GetAngles(*implant).MesioDistal, mesial, 1e-6);
        EXPECT_NEAR(GetAngles(*implant).BuccoLingual, buccal, 1e-6);
        EXPECT_LT(views::Length(implant->GetTopOfImplantPoint() - top), 1e-6);
    }
}

TEST(Solids, PiecesOfGuidesAndModelsLieWhereTheSleeveIs) {
    TSleeveInfo sleeve;
    sleeve.dExternal = 5, sleeve.lSleeve = 4, sleeve.lLip = 1, sleeve.distanceFromImplant = 9, sleeve.dHexagon = 7;
    const solids::GuideShape shape{.SupportDiameter = 10, .Height = 40, .Tolerance = 0.2, .IsPin = false};
    // Measures a piece along its axis and across it. The width is twice the greater reach in x or
    // y, which presumes that the piece is centred on the axis.
    const auto expect = [](const ItemMeshPtr& mesh, double low, double high, double width) {
        ASSERT_TRUE(mesh);
        EXPECT_NEAR(mesh->Bounds().min.z, low, 0.1);
        EXPECT_NEAR(mesh->Bounds().max.z, high, 0.1);
        EXPECT_NEAR(2 * std::max(mesh->Bounds().max.x, mesh->Bounds().max.y), width, 0.02);
    };
    // The sleeve begins at 9 and is 4 long, so the support goes from 9 to 13.
    expect(solids::Guide(sleeve, shape, solids::GuidePart::Support), 9, 13, 10);
    // The collar begins under the lip, at 9 + 4 - 1 = 12, and is as wide as the hexagon with the
    // tolerance, 7 + 0.2. The body below it ends there and is 5 + 0.2 wide.
    expect(solids::Guide(sleeve, shape, solids::GuidePart::Collar), 12, 40, 7.2);
    expect(solids::Guide(sleeve, shape, solids::GuidePart::Body), -5, 12, 5.2);
    expect(solids::Guide(sleeve, shape, solids::GuidePart::Whole), -5, 40, 10);
    TModelInfo model;
    model.supportR = 6, model.supportLength = 3, model.d1 = 5, model.l1 = 8, model.d2 = 4, model.l2 = 2;
    // The two parts are 8 and 2 long, so the analog ends at -10, and the wider one gives the width
    // of 5. The extrusion adds the tolerance and goes up by the support's length of 3.
    expect(solids::ModelTool(model, 0.2, false, solids::ModelPart::Analog), -10, 0, 5);
    expect(solids::ModelTool(model, 0.2, false, solids::ModelPart::AnalogExtrusion), -10, 3, 5.2);
    // A model without sizes and without a mesh gives no piece at all.
    EXPECT_FALSE(solids::ModelTool({}, 0.2, false, solids::ModelPart::Whole));
    model.mesh = shapes::Cylinder(4, -12, 0);  // the library's own
    // The mesh now takes the place of the sizes: the piece ends at -12 instead of -10, and is 4 +
    // 0.2 wide.
    expect(solids::ModelTool(model, 0.2, false, solids::ModelPart::Whole), -12, 0, 4.2);
}

TEST(Records, ReadSizesAndNamesAsCataloguesWriteThem) {
    const std::tuple<const char*, bool, double, double> sizes[] = {
        {"4,1x10mm", true, 4.1, 10}, {"3.5X8.5mm", true, 3.5, 8.5}, {"10mm", false, 0, 0}, {"", false, 0, 0}};
    for (const auto& [text, valid, d, l] : sizes) {
        // Starting from -1 shows that a text without both sizes sets the results to 0 and doesn't
        // just leave them.
        double diameter = -1, length = -1;
        EXPECT_EQ(getDiameterAndLength(text, diameter, length), valid) << text;
        EXPECT_DOUBLE_EQ(diameter, d);
        EXPECT_DOUBLE_EQ(length, l);
    }
    EXPECT_EQ(extractPrefix(" BL 4.1"), "BL");
    EXPECT_EQ(extractPrefix("4.1"), "");
    TSleeveInfo a, b;
    b.distanceFromImplant = 2, b.sellingCode = "x";
    EXPECT_FALSE(IsEqualSleeve(a, b));
    // The distance and the selling code still differ. The same list of drills in both records is
    // enough to make them equal.
    a.drillSizes = b.drillSizes = "20;25";
    EXPECT_TRUE(IsEqualSleeve(a, b));
}
