/*
 * Checks how far Hinge opens the bite by needle, table and teeth, and that MovingJaw moves its
 * copies alone. The jaws for Hinge are boxes drawn in the articulator's coordinates and then
 * carried into the patient's by the articulator's place, while the resulting poses are read in the
 * articulator's coordinates.
 */
#include <gtest/gtest.h>

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/tools/articulator/Hinge.h"
#include "VexelCAD/tools/articulator/MovingJaw.h"
#include "foundation/Context.h"

using articulator::TMovementMode;
using ml::vec3d;
using ml::vec3f;
using teeth::ToothPose;

namespace {

// MakeBlock gets the four corners at the low z going round, then the four above them in the same
// order.
std::shared_ptr<xPolyData> Box(const vec3f& low, const vec3f& high) {
    return std::shared_ptr<xPolyData>(
        MakeBlock({vec3f(low.x, low.y, low.z), vec3f(high.x, low.y, low.z), vec3f(high.x, high.y, low.z),
                   vec3f(low.x, high.y, low.z), vec3f(low.x, low.y, high.z), vec3f(high.x, low.y, high.z),
                   vec3f(high.x, high.y, high.z), vec3f(low.x, high.y, high.z)}));
}

/// A needle of 3 mm that stands on a table 100 mm in front of the condyles.
xArticulatorLibrary MakeArticulator() {
    xArticulatorLibrary made;
    made.version = TArticulatorVersion::AmannGirrbachArtexCRIndividual;
    made.lengths = {{"IntercondylarDistance", 110.f}, {"AnteriorPosteriorDistance", 100.f}};
    // The tests change the opening of the bite as settings[2], so it has to stay the third.
    made.settings = {{TArticulatorMovement::CondylarAngleLeft, "", "", "°", 30, 0, 60},
                     {TArticulatorMovement::CondylarAngleRight, "", "", "°", 30, 0, 60},
                     {TArticulatorMovement::OpeningOfBite, "", "", "mm", 0, -5, 20}};
    // The needle ends at z -80, where the table begins, so both just touch while the opening is 0.
    made.parts = {{"IncisalNeedleMain", "", Box({-1.5f, 98.5f, -80}, {1.5f, 101.5f, 20})},
                  {"IncisalPlateMain", "", Box({-20, 80, -85}, {20, 120, -80})}};
    // Half a turn about z swaps front and back between articulator and patient, so a jaw that
    // isn't carried through this place lies on the wrong side of the condyles.
    made.place = teeth::Rotation({0, 0, 1}, 180, {5, 6, 7});
    return made;
}

}  // namespace

TEST(Hinge, OpensUntilTheNeedleStandsOnItsTable) {
    xArticulatorLibrary articulator = MakeArticulator();
    Hinge hinge(articulator, nullptr, nullptr);
    EXPECT_EQ(hinge.Move(TMovementMode::Protrusion, 0), ToothPose()) << "the bite is that of the scans";
    articulator.settings[2].value = 5;
    hinge.Set(articulator);
    const ToothPose opened = hinge.Move(TMovementMode::Protrusion, 0);
    EXPECT_NEAR(opened({0, 98.5, -80}).z, -85, 0.3) << "the needle came down by 5 mm";
    // 55 is half the distance of 110 between the condyles, so this point lies on the axis and must
    // stay put when the jaw merely turns.
    EXPECT_LT(distance(opened({55, 0, 0}), {55, 0, 0}), 1e-9);

    // Jaws out of a CT have bone at their joints, and teeth that touch.
    const auto jaw = [&] {
        // The joint box surrounds the axis, the tooth lies 70 to 80 mm in front of it.
        const auto joint = Box({-60, -9, -9}, {60, 9, 9}), tooth = Box({-3, 70, -50}, {3, 80, -40});
        std::shared_ptr<xPolyData> both = MakePolyData();
        ml::vtk::poly::concat(std::array<vtkPolyData*, 2>{joint.get(), tooth.get()}, both.get(), false);
        for (vec3f& p : both->Points()) p = vec3f(articulator.place(vec3d(p)));
        return both;
    };
    // Both jaws get the same shape, so their joints and teeth overlap entirely from the start. If
    // that overlap counted, the pose would differ from the one without meshes.
    Hinge withBone(articulator, jaw(), jaw());
    EXPECT_EQ(withBone.Move(TMovementMode::Protrusion, 0), opened) << "only the needle opens the bite";
    articulator.settings[2].value = 0;
    withBone.Set(articulator);
    // The upper tooth reaches down to z -50. The lower one's top edge starts at -40, so it has to
    // sink by about its whole height of 10 mm to pass.
    EXPECT_NEAR(withBone.Move(TMovementMode::Protrusion, 4)({0, 80, -40}).z, -50.5, 1) << "below the other tooth";
    // A negative opening would bring the jaws closer than the scans have them, but the teeth
    // already meet there, so the pose stays that of the scans.
    articulator.settings[2].value = -4;
    withBone.Set(articulator);
    EXPECT_EQ(withBone.Move(TMovementMode::Protrusion, 0), ToothPose()) << "the teeth are closed";
}

TEST(Hinge, LetsTheTeethLeadTheJaw) {
    const xArticulatorLibrary articulator = MakeArticulator();
    const auto inPatient = [&](std::shared_ptr<xPolyData> mesh) {
        for (vec3f& p : mesh->Points()) p = vec3f(articulator.place(vec3d(p)));
        mesh->PointsModified();
        return mesh;
    };
    // The upper tooth ends 1 mm behind the lower one's front: from there on both must part by its height.
    const auto lower = inPatient(Box({-3, 70, -50}, {3, 76, -40})), upper = inPatient(Box({-3, 77, -42}, {3, 83, -30}));
    Hinge hinge(articulator, lower, upper);
    const vec3d edge(0, 76, -40);
    const auto heightOf = [&](double amount) { return hinge.Move(TMovementMode::Protrusion, amount)(edge).z; };
    // Half a millimetre doesn't bridge the gap from y 76 to 77, so the teeth don't lead yet.
    EXPECT_GT(heightOf(0.5), -41);
    // After 4 mm the edge is under the upper tooth, which ends at z -42: 2 mm lower than the edge
    // began.
    EXPECT_LT(heightOf(4), -41.9) << "it passes below the other tooth";
    hinge.IgnoreTeeth(true);
    // The same 4 mm without the teeth leave the edge higher, which shows that they caused the
    // descent above.
    EXPECT_GT(heightOf(4), -41.5);
}

TEST(MovingJaw, LeavesTheObjectsWhereTheyAre) {
    Context context;
    xDocument document("", "", "");
    document.Create({});
    const auto jaw = std::make_shared<xMeshLabel>("Model", TCADObjectType::Model, document.GetFirstAvailableObjectId(),
                                                  Box({0, 0, 0}, {1, 2, 3}).get());
    vtkNew<vtkTransform> place;
    place->Translate(1, 2, 3);
    jaw->SetMatrix(place->GetMatrix());
    document.AddVisualObject(jaw, false);
    {
        // The block ends the life of the copies, and the check after it relies on that: the object
        // is rendered again once they are gone.
        const MovingJaw moving({jaw.get()});
        moving.Move(ToothPose().Moved({0, 0, -4}));
        // The object rests at z 3, and 3 - 4 gives -1 for its copy.
        EXPECT_EQ(moving.Find(jaw->GetId())->GetTransform()->GetMatrix()->GetElement(2, 3), -1);
        EXPECT_EQ(jaw->GetTransform()->GetMatrix()->GetElement(2, 3), 3);
        EXPECT_EQ(jaw->GetRender(), 0);
        EXPECT_EQ(document.GetVisualObjects().size(), 1u);
    }
    EXPECT_NE(jaw->GetRender(), 0);
    document.Destroy();
}
