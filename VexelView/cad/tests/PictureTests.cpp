/*
 * Shows and hides a patient's front picture through the toolbar of the CAD page. The button stays
 * hidden until a matched picture is in the document; its single menu entry then works as a switch,
 * told apart by what `PatientPicture` says is shown.
 */
#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/cad/PatientPicture.h"
#include "VexelView/cad/tests/ScannedWindow.h"

TEST(Pictures, StandBehindTheTeethFromTheToolbar) {
    const ScannedWindow scanned;
    const OpenWindow& window = scanned.window;
    Press(*window, "btnFilter");
    auto* const button = window->findChild<QToolButton*>("btnSmileSetupView");
    ASSERT_TRUE(button && button->isHidden());

    // From the lower left corner to the upper right one, before the patient.
    const xPolyDataPtr plane =
        MakeMesh({{-60, -60, -40}, {60, -60, -40}, {-60, -60, 40}, {60, -60, 40}}, {{0, 1, 3}, {0, 3, 2}});
    // The number 900 is the object's id, by which the picture is recognised below.
    const auto picture = std::make_shared<xMeshLabel>("Front", TCADObjectType::FrontPicture, 900, plane.get());
    picture->SetMatched(true);
    xDocument::GetInstance()->AddVisualObject(picture, false);
    kit::Settle();
    ASSERT_FALSE(button->isHidden());
    const auto choose = [&] {
        // The menu isn't really opened, so its signal is sent by hand before the entries are read.
        emit button->menu()->aboutToShow();
        ASSERT_EQ(button->menu()->actions().size(), 1);
        button->menu()->actions().front()->trigger();
        kit::Settle();
    };
    choose();
    EXPECT_EQ(PatientPicture::Get()->GetShown(), 900);
    kit::Save(*window, "patient-picture");
    // The same entry again takes the picture away, and a negative id means that none is shown.
    choose();
    EXPECT_LT(PatientPicture::Get()->GetShown(), 0);
}
