/*
 * Draws a contour on a scan with four clicks through the tool's own mouse handlers, has the tool
 * build the gum, then checks its jaw, its volume, its removal and undo. The steps build on one
 * another, and the count of objects in the document tells when a button has done its work.
 */
#include <QTest>

#include "VexelCAD/gui/edit/tests/ScanToEdit.h"
#include "VexelCAD/tools/abutments/xEditEmergencyProfilesWidget.h"
#include "VexelCAD/tools/abutments/xVirtualGingivaWidget.h"

/// It belongs to the jaw that it lies on, and can be taken away alone.
TEST_F(ScanToEdit, GetsGumWithinAContour) {
    RegisterAbutmentTools();
    scan->SetMaxilla(true);
    xDocument::GetInputMode()->SetTool(xVirtualGingivaWidget::Kind, ToolFor(scan));
    kit::Settle(200);
    auto& tool = dynamic_cast<xVirtualGingivaWidget&>(*xDocument::GetInputMode()->GetToolWidget());
    for (const ml::vec3d& corner : {ml::vec3d(-5, -4, 6), {3, -3, 6}, {3, 4, 6}, {-5, 4, 6}}) {
        const ml::vec3d pixel = At(corner);
        EXPECT_TRUE(tool.OnMouseLeftBeginDrag(int(pixel.x), int(pixel.y), TModifierKeys::None, &View()));
        tool.OnMouseLeftEndDrag(int(pixel.x), int(pixel.y), TModifierKeys::None, &View());
    }
    const auto& objects = document.GetVisualObjects();
    // Calls the button's method by name, then waits until the count is right, at most 30 seconds.
    const auto invoke = [&](const char* button, std::size_t count) {
        EXPECT_TRUE(QMetaObject::invokeMethod(tool.GetParams().first().mParams, button));
        EXPECT_TRUE(QTest::qWaitFor([&] { return objects.size() == count; }, 30000));
    };
    invoke("InvokeGenerateBase", 2);
    ASSERT_EQ(objects.size(), 2u);
    const auto* const gum = dynamic_cast<const xMeshLabel*>(objects.back().get());
    ASSERT_TRUE(gum);
    EXPECT_TRUE(gum->GetMaxilla());
    // 82 times 3, the default thickness, is 246, so volumes from 226 to 266 pass. Straight lines
    // between the corners would enclose only 60.
    constexpr double Area = 82, Thickness = 3;  // within the curve through the corners
    EXPECT_NEAR(gum->ComputeVolume(true).second, Area * Thickness, 20);
    kit::Save(window, "virtual_gingiva");
    invoke("InvokeRemoveLast", 1);
    xDocument::GetUndoManager()->Undo();
    EXPECT_EQ(objects.size(), 2u);
}
