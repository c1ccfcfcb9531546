// What context menus do, and marks of teeth.
#include <gtest/gtest.h>

#include <QTemporaryDir>

#include "VexelView/items/DesignedOn.h"
#include "VexelView/items/Shapes.h"
#include "VexelView/items/tests/PlanWindow.h"
#include "VexelView/scene/PlanStep.h"

namespace {

/// A window whose user answers every question in one way.
struct MenuWindow : PlanWindow {
    MenuWindow() : PlanWindow({{110, 100, 80}, {1, 1, 1}, {0, 42, 2}}, false) {}
    // An empty Answer accepts the proposed text, as a user does who just confirms, and any other
    // replaces it. The same string is the path that ChooseSaveFile gives, so a test sets it before
    // the command that asks for a file.
    std::optional<QString> ChooseText(const QString&, const QString& start) override {
        return Answer.isEmpty() ? start : Answer;
    }
    QString ChooseSaveFile(const QString&, const QString&, const QString&) override { return Answer; }
    bool Ask(const QString&, const QString&) override { return Yes; }
    QString Answer;
    bool Yes = true;
};

// Compares the whole command with its argument, so "change_tooth_number 46" is found only if that
// very number is on offer.
bool Offers(const TObject3D& item, const QString& command) {
    const auto commands = item.SetupPopup(nullptr);
    return std::any_of(commands.begin(), commands.end(), [&](const auto& c) { return c.Command == command; });
}

}  // namespace

TEST(Menus, ANewToothNumberStays) {
    MenuWindow window;
    TImplant* const implant = window.PlaceInGap(36, 4, 10);
    // This number is taken before the first implant's menu is built, which must then leave 46 out.
    window.PlaceInGap(46, 4, 10)->SetName("46");
    EXPECT_FALSE(Offers(*implant, "change_tooth_number 46"));
    ASSERT_TRUE(Offers(*implant, "change_tooth_number 35"));
    implant->popupTriggered("change_tooth_number 35");
    EXPECT_EQ(implant->GetName(), "35");
    TImplantInfo longer = implant->GetImplantInfo();
    // The new guid makes this a different implant. Changing to it mustn't bring back the tooth
    // number that the menu command has replaced.
    longer.guid = "longer", longer.length = 12;
    window.Items.UpdateImplantInfo(*implant, longer);
    EXPECT_EQ(implant->GetName(), "35");
}

TEST(Menus, DeleteNoLockedImplantAndNoCurveUnasked) {
    MenuWindow window;
    TImplant *const locked = window.PlaceInGap(36, 4, 10), *const other = window.PlaceInGap(46, 4, 10);
    // One locked item refuses the whole deletion, so the unlocked one beside it stays too.
    locked->SetEnabled(false);
    EXPECT_FALSE(designedon::Delete({other, locked}));
    EXPECT_FALSE(other->IsDeleted() || locked->IsDeleted());
    locked->SetEnabled(true);
    EXPECT_TRUE(designedon::Delete({other, locked}));
    EXPECT_TRUE(other->IsDeleted() && locked->IsDeleted());

    TCPRCurve* const curve = AddCprCurve(window, "Mandible_CPR");
    // The user now says no, and the curve must outlive the request.
    window.Yes = false;
    EXPECT_FALSE(designedon::Delete({curve}));
    EXPECT_FALSE(curve->IsDeleted());
}

TEST(Menus, ScansAreNamedCopiedAndWritten) {
    MenuWindow window;
    TSurface* const scan = window.Items.AddSurface("Antagonist", shapes::Cylinder(10, -5, 5, 360), {{{40, 40, 40}}});
    {
        // The block ends the step before Undo is called, so that the change of Markers is an entry
        // which can be taken back.
        const PlanStep step(*scan, "Matching");
        scan->Record.Markers = "1 2 3 4";
    }
    EXPECT_TRUE(window.Undo.Undo());
    EXPECT_EQ(scan->Record.Markers, "");
    EXPECT_TRUE(window.Undo.Redo());
    scan->Record.FileOrigin = {{5, 6, 7}};
    // Markers and FileOrigin describe the scan and go into the copy. Designs belongs to this one
    // scan, so the copy must start with none.
    scan->Record.Designs = "a design on it";
    scan->popupTriggered("duplicate_object");
    ASSERT_EQ(window.Items.GetItemCount(), 2);
    const auto& copy = dynamic_cast<const TSurface&>(*window.Items.GetItem(1));
    EXPECT_EQ(copy.GetRawDisplayText(), "Antagonist_copy");
    EXPECT_EQ(copy.Pose(), scan->Pose());
    EXPECT_EQ(copy.Record.Markers, "1 2 3 4");
    EXPECT_EQ(copy.Record.FileOrigin, scan->Record.FileOrigin);
    EXPECT_EQ(copy.Record.Designs, "");

    scan->popupTriggered("change_object_type Surgical Guide");
    EXPECT_EQ(scan->GetName(), "Surgical Guide");
    EXPECT_FALSE(Offers(*scan, "change_object_type Bar"));  // its place belongs to the implants

    QTemporaryDir folder;
    window.Answer = folder.filePath("scan.stl");
    scan->popupTriggered("export_file");
    QFile file(window.Answer);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const auto written = ItemMesh::FromStl(file.readAll());
    ASSERT_TRUE(written);
    // The cylinder reaches from -5 to 5 about its origin, so the middle of its bounds is that
    // origin however it is turned. The file is in millimetres, hence the conversion.
    const MmPoint middle = window.Volume()->Convert3D_mm(scan->GetOrigin());
    EXPECT_NEAR((*written)->Bounds().center().z, middle.v[2], 1e-3);

    bool closed = false;
    // Diameter 10 and height 10 give pi * 25 * 10, about 785.4. With 360 sides the mesh holds
    // about 785.36, well within the tolerance of 1.
    EXPECT_NEAR((*written)->Volume(closed), M_PI * 250, 1);
    EXPECT_TRUE(closed);
}

TEST(ToothMarkers, ComeBackHiddenAndTakeNewNumbers) {
    MenuWindow window, again;
    window.Items.AddToothMarker({{10, 10, 10}}, "36");
    // A number has one marker: the second call leaves a single item, at the later place.
    window.Items.AddToothMarker({{20, 30, 40}}, "36");
    ASSERT_EQ(window.Items.GetItemCount(), 1);
    xVarororAzerudiDocument plan;
    ASSERT_TRUE(window.Items.SaveToXML(plan, "P::"));
    ASSERT_TRUE(again.Items.LoadFromXML(plan, "P::"));
    // Tooth 36 of the FDI scheme is 19 in the universal one, so the marker must be found under its
    // new number.
    again.Items.ConvertToothNames(true);
    const TToothMarker* const marker = again.Items.GetToothMarker("19");
    ASSERT_TRUE(marker);
    EXPECT_EQ(marker->GetOrigin(), (VolumePoint{{20, 30, 40}}));
    EXPECT_FALSE(marker->IsVisible());
}
