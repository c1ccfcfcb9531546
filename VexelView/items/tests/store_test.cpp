/*
 * Checks what a plan's items write into a document and what comes back from it. Each test fills
 * one window, saves its items under "P::", and either reads single tags or loads the document into
 * a further window and compares the items there. In between, some tags are erased or overwritten
 * to imitate records that other programs wrote. Objects are numbered in the order in which they
 * were added.
 */
#include <gtest/gtest.h>
#include <vtkUnsignedCharArray.h>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelView/items/Shapes.h"
#include "VexelView/items/tests/PlanWindow.h"

static const phantom::Grid Small{{110, 100, 80}, {1, 1, 1}, {0, 42, 2}};

// A path that can't be read fails the test without ending it: the caller gets a zero or empty
// value and the remaining checks still run.
template <class Value>
static Value Read(const xVarororAzerudiDocument& document, const QString& path) {
    Value value{};
    EXPECT_EQ(document.GetData(path, value), 0) << path.toStdString();
    return value;
}

TEST(ItemRecords, AreReadByOthers) {
    PlanWindow window(Small, false);
    TImplant* const implant = window.PlaceInGap(36, 4, 10);
    TAbutmentInfo part;
    part.name = "A 15", part.guid = part.fileName = "a", part.mesh = shapes::Pin(4, 6);
    implant->SetAbutmentInfo(part);
    // The same part serves twice: the abutment was set as "A 15" before the name changed, and both
    // share one mesh.
    part.name = "Scan body";
    implant->SetPartInfo(_PRIMARY_SCAN_ABUTMENT_OBJECT, part);
    TPinInfo pin;
    pin.name = "Pin C";
    TSleeveInfo sleeve;
    sleeve.dExternal = 5, sleeve.lLip = 2, sleeve.rotationAll = 30;
    TPin* const fixation = window.Items.AddPin(pin);
    fixation->InitVtkHandle({{30, 30, 30}}, {{0, 0, 1}}, {});
    fixation->SetSleeveParameters(sleeve);

    xVarororAzerudiDocument plan, summary;
    ASSERT_TRUE(window.Items.SaveToXML(plan, "P::"));
    window.Items.SaveInfoToXML(summary, "P::");
    // The pin came second, so it is OBJECT_1. INFO holds the item's own name; the part's name,
    // "Pin C", is checked after loading.
    EXPECT_EQ(Read<QString>(plan, "P::OBJECT_1::INFO::NAME"), "Pin 3");
    // The lip of 2 mm is stored in units of the volume, so the expected value goes through the
    // same conversion.
    EXPECT_EQ(Read<double>(plan, "P::OBJECT_1::IMPLANT_GUIDE::guide_lip_length"),
              window.Volume()->ConvertScalar_mm_3D({2}).units);
    EXPECT_TRUE(plan.TagExists("P::OBJECT_0::ScanAbutmentSTLFile::FileStream"));
    EXPECT_EQ(Read<QString>(summary, "P::OBJECT_0::ABUTMENT::NAME"), "A 15");
    // The summary names the parts without their meshes, and has no entry for a part that was not
    // set.
    EXPECT_FALSE(summary.TagExists("P::OBJECT_0::ABUTMENT::STLFile"));
    EXPECT_FALSE(summary.TagExists("P::OBJECT_0::SECONDARY_ABUTMENT"));

    PlanWindow again(Small, false);
    plan.EraseTag("P::OBJECT_1::SLEEVE_INFO::ROTATION_ALL");  // others have it with the guide
    ASSERT_TRUE(again.Items.LoadFromXML(plan, "P::"));
    auto& loaded = dynamic_cast<TPin&>(*again.Items.GetItem(1));
    EXPECT_EQ(loaded.GetPinInfo().name, "Pin C");
    EXPECT_EQ(loaded.SleeveInfo().rotationAll, 30);
}

/// Other programs embed the catalogue's file as it is, with the platform at zero.
TEST(ItemRecords, OfOthersStandWhereTheyStood) {
    PlanWindow window(Small, false), again(Small, false);
    TImplant* const implant = window.PlaceInGap(36, 4, 10);
    xVarororAzerudiDocument plan;
    ASSERT_TRUE(window.Items.SaveToXML(plan, "P::"));
    const ItemMesh& body = implant->GetPolyObjectVTK()->Mesh();
    // The points are copied because the mesh is const, and are then lowered by the highest z. A
    // body from -5 to 5 would then reach from -10 to 0.
    std::vector<ml::vec3f> points(body.Points().begin(), body.Points().end());
    for (ml::vec3f& p : points) p.z -= body.Bounds().max.z;
    const QByteArray file = ItemMesh(points, {body.Triangles().begin(), body.Triangles().end()}).ToStl();
    const QString record = "P::OBJECT_0::";
    // Overwrites the body inside a record that was just saved, so the pose in it still belongs to
    // the unshifted mesh and loading has to make up for the difference.
    plan.SetData(record + "IMPLANT::STLFile::FileStream", file.constData(), file.size());
    plan.SetData(record + "IMPLANT::TextureCount", 0);
    plan.SetData(record + "CAD_TYPE", 27);
    // Gives three keys the value 2. Together with CAD_TYPE they must come out unchanged when the
    // loaded plan is saved again.
    for (const char* const key : {"COUNT", "0", "1"}) plan.SetData(record + "SAME_MANUFACTURER_IMPLANTS_" + key, 2);

    ASSERT_TRUE(again.Items.LoadFromXML(plan, "P::"));
    auto& loaded = dynamic_cast<TImplant&>(*again.Items.GetItem(0));
    EXPECT_LT(views::Length(loaded.GetTopOfImplantPoint() - implant->GetTopOfImplantPoint()), 1e-4);
    EXPECT_EQ(loaded.GetImplantInfo().mesh->Height(), body.Height());
    xVarororAzerudiDocument saved;
    ASSERT_TRUE(again.Items.SaveToXML(saved, "P::"));
    EXPECT_EQ(Read<int>(saved, record + "CAD_TYPE"), 27);
    EXPECT_EQ(Read<int>(saved, record + "SAME_MANUFACTURER_IMPLANTS_COUNT"), 2);
    EXPECT_EQ(Read<int>(saved, record + "SAME_MANUFACTURER_IMPLANTS_1"), 2);
    // A second round trip shows that the correction is not applied twice: the platform must still
    // be where the first window had it.
    PlanWindow third(Small, false);
    ASSERT_TRUE(third.Items.LoadFromXML(saved, "P::"));
    EXPECT_EQ(third.Items.GetItem(0)->GetName(), loaded.GetName());
    EXPECT_LT(views::Length(dynamic_cast<TImplant&>(*third.Items.GetItem(0)).GetTopOfImplantPoint() -
                            implant->GetTopOfImplantPoint()),
              1e-4);
}

TEST(ItemRecords, KeepTheColorsOfScans) {
    PlanWindow window(Small, false), again(Small, false);
    const xPolyDataPtr block =
        MakeBlock({{{-3, 0, 0}, {3, 0, 0}, {3, 4, 0}, {-3, 4, 0}, {-3, 0, 5}, {3, 0, 5}, {3, 4, 5}, {-3, 4, 5}}});
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetNumberOfComponents(4);
    // The four corners at x = -3 get 250 as their first value and the four at x = 3 get 10, so a
    // mix-up in the order of points would show.
    for (const ml::vec3f& p : block->Points()) colors->InsertNextTuple4(p.x < 0 ? 250 : 10, 20, 30, 255);
    const auto mesh = std::make_shared<const ItemMesh>(
        std::vector(block->Points().begin(), block->Points().end()),
        std::vector<ml::triangle_ids>(block->Triangles().begin(), block->Triangles().end()), colors);
    TSurface* const scan = window.Items.AddSurface("Scan", mesh, {{{30, 30, 30}}});
    scan->Record.MeshColor = QColor(Qt::white).name();
    scan->SetColor(Qt::white);

    xVarororAzerudiDocument plan;
    ASSERT_TRUE(window.Items.SaveToXML(plan, "P::"));
    const Status read = again.Items.LoadFromXML(plan, "P::");
    ASSERT_TRUE(read) << read.error().text;
    auto& loaded = dynamic_cast<TSurface&>(*again.Items.GetItem(0));
    TPolyObjectVTK& body = *loaded.GetPolyObjectVTK();
    ASSERT_TRUE(body.Mesh().Colors());
    // Drawn with each corner tripled.
    auto& shape = static_cast<xPolyData&>(*body.GetPolyData());
    auto* const drawn = vtkArrayDownCast<vtkUnsignedCharArray>(shape.GetPointData()->GetArray("Colors"));
    ASSERT_TRUE(drawn);
    // A box has 8 corners and each belongs to three faces: 8 * 3 = 24 points.
    ASSERT_EQ(drawn->GetNumberOfTuples(), 24);
    // Steps by three values a point, as the drawn colours carry no alpha, though the mesh was
    // given four components.
    for (int i = 0; i < 24; ++i) EXPECT_EQ(drawn->GetValue(3 * i), shape.Points()[i].x < 0 ? 250 : 10);
    EXPECT_TRUE(body.ShowsMeshColors());
    // The scan was saved in white and still shows the colours of its mesh; choosing another colour
    // for the whole item replaces them.
    loaded.SetColor(Qt::green);
    EXPECT_FALSE(body.ShowsMeshColors());
}
