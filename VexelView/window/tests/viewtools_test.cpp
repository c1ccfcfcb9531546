/*
 * Checks the implants button with two implants in the plan: a click hides both, holding the button
 * fades both, and one Undo takes back either.
 */
#include <QTest>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/window/tests/openwindow.h"
#include "foundation/widgets/TButton.h"

/// A click, and holding the button.
TEST(ViewTools, ShowHideAndFadeAllImplants) {
    const Program program;
    OpenWindow window({1366, 768}, {100, 100, 80}, 1.2);
    auto* const button = window->findChild<TButton*>("btnImplants");
    ASSERT_TRUE(button && button->isHidden()) << "there are none";
    auto& plan = static_cast<TItem3DCollection&>(*window->Item3DCollection);
    const TImplant *const first = plan.AddImplantAtPoint({{40, 50, 40}}), *const second =
                                                                              plan.AddImplantAtPoint({{60, 50, 40}});
    // The button stays hidden while there are no implants; it is expected to appear after this
    // draw.
    window->Draw();
    kit::Settle();
    ASSERT_FALSE(button->isHidden());
    button->click();
    EXPECT_FALSE(first->IsVisible() || second->IsVisible());
    window->Undo();
    EXPECT_TRUE(first->IsVisible() && second->IsVisible());

    QTest::mousePress(button, Qt::LeftButton);
    // Fading goes on while the button is held, so the test polls for up to 20 seconds until the
    // value has left 100.
    EXPECT_TRUE(QTest::qWaitFor([&] { return first->GetTransparency() < 100; }, 20000));
    QTest::mouseRelease(button, Qt::LeftButton);
    EXPECT_TRUE(first->IsVisible()) << "the release of a hold is no click";
    EXPECT_EQ(first->GetTransparency(), second->GetTransparency());
    // One step takes back the whole fade, however far it went before the release.
    window->Undo();
    EXPECT_EQ(first->GetTransparency(), 100);
}
