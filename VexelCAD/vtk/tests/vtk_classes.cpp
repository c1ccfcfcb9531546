/*
 * Checks three VTK subclasses with small worked values: a transform that replaces its output
 * points and can be undone in place, a plane whose modification time moves on request, and a
 * command that notes events even while disabled.
 */
#include <gmock/gmock.h>

#include "VexelCAD/vtk/xCallbackCommand.h"
#include "VexelCAD/vtk/xPlane.h"
#include "VexelCAD/vtk/xTransform.h"

using testing::ElementsAre;

namespace {

TEST(Transform, ReplacesTheOutputAndFindsBack) {
    vtkNew<xTransform> transform;
    transform->Translate(1, 2, 3);
    // VTK applies the latest operation first by default: (1, 0, 0) turns into (0, 1, 0), then
    // moves to (1, 3, 3).
    transform->RotateZ(90);
    vtkNew<vtkPoints> in, out;
    in->InsertNextPoint(1, 0, 0);
    out->InsertNextPoint(9, 9, 9);
    transform->TransformPoints(in, out);
    ASSERT_EQ(out->GetNumberOfPoints(), 1);
    EXPECT_NEAR(out->GetPoint(0)[1], 3, 1e-6);
    xTransform::TransformPoints(out, transform, true);
    EXPECT_NEAR(out->GetPoint(0)[0], 1, 1e-6);
    EXPECT_EQ(xTransform::SafeDownCast(vtkNew<vtkTransform>()), nullptr);
}

TEST(Plane, IsModifiedOnlyWhenAsked) {
    vtkNew<xPlane> plane;
    const auto time = plane->GetMTime();
    const float normal[]{0, 0, 2};
    plane->SetNormal(normal, false);
    // The length of 2 is kept; the normal isn't scaled to a unit vector.
    EXPECT_THAT(std::span(plane->GetNormal(), 3), ElementsAre(0, 0, 2));
    EXPECT_EQ(plane->GetMTime(), time);
    plane->SetOriginNormal(normal, normal, true);
    EXPECT_GT(plane->GetMTime(), time);
}

TEST(CallbackCommand, RemembersEventsWhileSwitchedOff) {
    std::string calls;
    {
        const auto command = vtkSmartPointer<xCallbackCommand>::New();
        command->SetClientData(&calls);
        command->SetClientDataDeleteCallback([](void* data) { *static_cast<std::string*>(data) += "end"; });
        command->SetCallbackVoid([&] { calls += "void "; });
        command->SetCallback(
            [](vtkObject*, unsigned long, void* data, void*) { *static_cast<std::string*>(data) += "full "; });
        vtkNew<vtkPoints> observed;
        observed->AddObserver(vtkCommand::ModifiedEvent, command);
        command->SetEnabled(0);
        observed->Modified();
        EXPECT_EQ(command->GetTriggered(), 1);
        EXPECT_EQ(calls, "");
        command->SetEnabled(1);
        observed->Modified();
    }
    // The event during the switched-off time left no text. Leaving the block released both
    // references to the command, so its destructor appended "end".
    EXPECT_EQ(calls, "full void end");
}

}  // namespace
