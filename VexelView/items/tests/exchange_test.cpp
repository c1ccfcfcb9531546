// What the plan exchanges with other programs.
#include <gmock/gmock.h>

#include <nlohmann/json.hpp>

#include "VexelView/items/ProductionOrder.h"
#include "VexelView/items/Shapes.h"
#include "VexelView/items/tests/PlanWindow.h"

// The same extent as the default grid of PlanWindow at twice the spacing, which makes 880,000
// voxels instead of 7,040,000.
static const phantom::Grid Small{{110, 100, 80}, {1, 1, 1}, {0, 42, 2}};

TEST(ProductionOrder, ListsPartsAndCountsSleeves) {
    PlanWindow window(Small, false);
    TSleeveInfo sleeve;
    sleeve.name = "Maker__5.0", sleeve.sellingCode = "S-50", sleeve.dExternal = 4.1f;
    window.PlaceInGap(36, 4.1, 10)->SetSleeveParameters(sleeve);
    window.PlaceInGap(46, 3.75, 8);
    window.PlacePin(1.5, 14, {{30, 30, 30}}, {{0, 0, 1}})->SetSleeveParameters(sleeve);
    // A deleted pin must appear neither among the pins nor in the count of sleeves.
    window.PlacePin(1.5, 14, {{40, 30, 30}}, {{0, 0, 1}})->DeleteObject();
    window.Volume()->PatientId = "17";

    // The hash is above 2^63, so it would come out negative if it passed through a signed 64-bit
    // number.
    const std::vector<DesignRecord> designs{{"Crown 36", 0, 4, 18'000'000'000'000'000'000u, 3}};
    const auto order = nlohmann::json::parse(
        ProductionOrder(window.Items, *window.Volume(), "1.2.3", "Łódź 1", designs).toStdString());
    const auto& project = order["project"];
    EXPECT_EQ(project["name"], "Łódź 1");
    EXPECT_EQ(project["zazadazId"].get<std::string>().substr(0, 5), "1.2.3");
    EXPECT_EQ(project["patient"]["id"], "17");
    ASSERT_EQ(project["implants"].size(), 2u);
    EXPECT_EQ(project["implants"][0]["diameter"], "4.1");
    // The sleeve's diameter is a float and written as a number, so the nearest double to 4.1 would
    // not match. The implant's own diameter is a text.
    EXPECT_EQ(project["implants"][0]["sleeve"]["d_external"], double(4.1f));
    EXPECT_EQ(project["implants"][1]["diameter"], "3.75");
    EXPECT_FALSE(project["implants"][1].contains("sleeve"));
    EXPECT_EQ(project["pins"].size(), 1u);
    EXPECT_EQ(project["cad_reconstructions"][0]["cad_reconstruction"]["hash"], designs[0].hash);
    // The implant at 36 and the pin that was kept share the code, hence 2.
    EXPECT_EQ(project["sleeve_list"], (nlohmann::json{{"S-50", 2}, {"VKO00986", 1}}));

    // The second document is made from the text of the first one alone, without the window.
    const auto guides =
        nlohmann::json::parse(OrderOfStackedGuides(QByteArray::fromStdString(order.dump())).toStdString())["project"];
    EXPECT_EQ(guides["id"], "Łódź 1");
    EXPECT_EQ(guides["implants"][0]["sleeve"]["selling_code"], "abutment_sleeve");
    // The space at the end belongs to the key.
    EXPECT_EQ(guides["implants"][0]["sleeve"]["IsSleeveLess "], false);
    EXPECT_FALSE(guides["implants"][1].contains("sleeve"));
    EXPECT_EQ(guides["pins"][0]["sleeve"]["selling_code"], "fixation_sleeve");
    EXPECT_EQ(guides["sleeve_list"], project["sleeve_list"]);
}

TEST(CompanionDocument, DecidesWhatThereIsAndWhere) {
    PlanWindow window(Small, false);
    TImplant* const implant = window.PlaceInGap(36, 4, 10);
    implant->SetMesh(shapes::Implant(4, 10, 3));
    // Kept to check below that the implant still has this very mesh, not an equal one.
    const ItemMeshPtr mesh = implant->GetImplantInfo().mesh;
    window.PlaceInGap(46, 4, 10);
    window.PlacePin(1.5, 14, {{30, 30, 30}}, {{0, 0, 1}});
    xVarororAzerudiDocument companion, other;
    ASSERT_TRUE(window.Items.SaveToXML(companion, "P::"));
    other.SetData("PATIENT", "a document without items");
    EXPECT_FALSE(window.Items.LoadFromMinimalXML(other, "P::"));
    // A document that says nothing of items is refused and must leave the three items in place.
    EXPECT_EQ(window.Items.GetItemCount(), 3);

    // The first implant was moved, the second one has lost its place, the pin is gone.
    const double place[3] = {50, 40, 20};
    companion.SetVector("P::OBJECT_0::ORIGIN", place, 3);
    // Without the file name in the document, the mesh can only come from the implant that is
    // already there.
    companion.EraseTag("P::OBJECT_0::IMPLANT::STLFile");
    companion.EraseTag("P::OBJECT_1::ORIGIN");
    // The tags of the third item are still in the document; the count alone drops the pin.
    companion.SetData("P::OBJECTS_COUNT", 2);
    const VolumePoint before = dynamic_cast<TImplant&>(*window.Items.GetItem(1)).GetOrigin();
    const Status followed = window.Items.LoadFromMinimalXML(companion, "P::");
    // The load reports the implant that has no place, yet the checks below expect the rest to be
    // applied: the pin is gone and the first implant has moved.
    ASSERT_FALSE(followed);
    EXPECT_THAT(followed.error().text, testing::HasSubstr("Implant 46"));
    ASSERT_EQ(window.Items.GetItemCount(), 2);
    // The pointer from before the load is used again, so the item has to be updated in place and
    // not replaced by a new one.
    EXPECT_EQ(implant->GetOrigin().v[0], 50);
    EXPECT_EQ(implant->GetImplantInfo().mesh, mesh);
    EXPECT_EQ(dynamic_cast<TImplant&>(*window.Items.GetItem(1)).GetOrigin().v[0], before.v[0]);
}
