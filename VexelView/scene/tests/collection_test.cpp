/*
 * Tests how a collection of objects saves, loads, deletes, finds and selects. Item is an object
 * whose saving or loading can be made to fail, and Plan is a collection that registers a factory
 * of such items for several kinds. The tests change the saved document by hand to get damaged or
 * unknown records, and read the host's counters to see what was destroyed.
 */
#include <gmock/gmock.h>

#include "VexelView/scene/TObject3D.h"
#include "VexelView/scene/tests/FakeHost.h"

namespace {

/// An object with a value that can't always be read.
struct Item : TObject3D {
    Item(PlannerHost& host, TObjectType type, TObjectType subType) : TObject3D(host) {
        SetType(type);
        SetSubType(subType);
        SetMaxPoints(9);
    }
    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override {
        // The name is the switch: an item called "unwritable" fails before it writes a tag.
        if (GetName() == "unwritable") return Fail(Failure::Kind::Io, "no");
        document.SetData(prefix + "DEPTH::VALUE", 7);
        return TObject3D::SaveToXML(document, prefix);
    }
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override {
        int value = 0;
        // Saving writes this value, so a normal record has it; a test that erases the tag gets a
        // record that can't be read.
        if (document.GetData(prefix + "DEPTH::VALUE", value) != 0) return Fail(Failure::Kind::BadFile, "no depth");
        return TObject3D::LoadFromXML(document, prefix);
    }
};

struct Plan : TObject3DCollection {
    explicit Plan(PlannerHost& host) : TObject3DCollection(host) {
        for (const TObjectType type : {_IMPLANT_OBJECT, _PIN_OBJECT, _DISTANCE_OBJECT, _NERVE_OBJECT, _CPR_CURVE_OBJECT,
                                       _THIN_SLAB_OBJECT, _STL_OBJECT, _SCULPTING_OBJECT}) {
            // type is captured by value, because the factory runs long after the loop variable is
            // gone.
            RegisterObject(type, [type](PlannerHost& owner, TObjectType subType) {
                return std::make_unique<Item>(owner, type, subType);
            });
        }
    }
    TObject3D* Add(TObjectType type, const QString& name, TObjectType subType = _BASE_OBJECT) {
        TObject3D* item = AddObject(type, subType);
        item->SetName(name);
        return item;
    }
    // Goes through AllItems, which still contains items that were deleted but kept for undo.
    QStringList Names() const {
        QStringList names;
        for (const TObject3D* item : AllItems()) names << item->GetName();
        return names;
    }
};

}  // namespace

static const QString prefix = "COLLECTION_3D::";

TEST(Collection, SavesWhatBelongsToThePlan) {
    FakeHost host;
    Plan plan(host), loaded(host);
    plan.Add(_IMPLANT_OBJECT, "Implant_1");
    plan.Add(_IMPLANT_OBJECT, "deleted");
    plan.DeleteItem("deleted");
    plan.Add(_THIN_SLAB_OBJECT, "slab");
    plan.Add(_NERVE_OBJECT, "nerve")->AddPoint({});
    plan.Add(_STL_OBJECT, "mesh", _STL_OBJECT);
    xVarororAzerudiDocument document;
    ASSERT_TRUE(plan.SaveToXML(document, prefix));
    int count = 0;
    document.GetData(prefix + "OBJECTS_COUNT", count);
    // Five were added and two count: the implant and the mesh. The deleted implant, the slab and
    // the nerve with a single point stay out.
    EXPECT_EQ(count, 2);
    const auto checked = plan.ValidateXMLFile(document);
    ASSERT_FALSE(checked);
    // Records count from 0, so OBJECT_1 is the mesh. It fails the check for want of a file size,
    // and yet the load below succeeds.
    EXPECT_THAT(checked.error().text, testing::HasSubstr("COLLECTION_3D::OBJECT_1::IMPLANT::STLFile::FileSize"));
    ASSERT_TRUE(loaded.LoadFromXML(document, prefix));
    EXPECT_EQ(loaded.Names(), QStringList({"Implant_1", "mesh"}));
    EXPECT_FALSE(loaded.IsModified());

    plan.Add(_DISTANCE_OBJECT, "unwritable");
    const auto saved = plan.SaveToXML(document, prefix);
    ASSERT_FALSE(saved);
    // Two records are written before this item, so its own number is 2.
    EXPECT_THAT(saved.error().text, testing::HasSubstr("ID=2 NAME=unwritable"));
}

TEST(Collection, KeepsRecordsThatItCantRead) {
    FakeHost host;
    Plan plan(host);
    for (const char* name : {"one", "damaged", "three"}) plan.Add(_IMPLANT_OBJECT, name);
    xVarororAzerudiDocument document, again;
    ASSERT_TRUE(plan.SaveToXML(document, prefix));
    // Three records exist, 0 to 2. The second loses the value that Item needs, and a fourth of
    // unknown kind is added by hand, so the count must be raised to 4.
    document.EraseTag(prefix + "OBJECT_1::DEPTH");
    document.SetData(prefix + "OBJECT_3::OBJECT_TYPE", 99);  // a kind that this program doesn't know
    document.SetData(prefix + "OBJECT_3::PART::SIZE", "4.5");
    document.SetData(prefix + "OBJECTS_COUNT", 4);

    Plan loaded(host);
    const auto result = loaded.LoadFromXML(document, prefix);
    ASSERT_FALSE(result);
    EXPECT_THAT(result.error().text, testing::AllOf(testing::HasSubstr("ID=1"), testing::HasSubstr("ID=3")));
    // One bad record doesn't end the load: the error names both, and the readable ones are there
    // all the same.
    EXPECT_EQ(loaded.Names(), QStringList({"one", "three"}));
    EXPECT_EQ(loaded.UnreadRecords(), 2);
    ASSERT_TRUE(loaded.SaveToXML(again, prefix));
    int count = 0;
    again.GetData(prefix + "OBJECTS_COUNT", count);
    EXPECT_EQ(count, 4);
    QString name, size;
    // The two loaded items are saved first as 0 and 1, so the unread records follow as 2 and 3
    // with their contents kept: "damaged" moves from 1 to 2.
    again.GetData(prefix + "OBJECT_2::OBJECT_NAME", name);
    again.GetData(prefix + "OBJECT_3::PART::SIZE", size);
    EXPECT_EQ(name + size, "damaged4.5");

    // A count far beyond the records present must end in an error.
    document.SetData(prefix + "OBJECTS_COUNT", 2000000000);
    EXPECT_THAT(Plan(host).LoadFromXML(document, prefix).error().text, testing::HasSubstr("objects are missing"));
    EXPECT_TRUE(Plan(host).LoadFromXML({}, prefix)) << "an empty plan";
}

TEST(Collection, HidesWhatUndoMayBringBackAndDestroysTheRest) {
    FakeHost host;
    Plan plan(host);
    TObject3D* implant = plan.Add(_IMPLANT_OBJECT, "i");
    TObject3D* ruler = plan.Add(_DISTANCE_OBJECT, "d");
    for (int i = 0; i < 3; ++i) plan.Add(_DISTANCE_OBJECT, "same");
    plan.SelectItem(ruler);
    plan.SetModified(false);
    // The cast picks the pointer overload. Neither call finds an item, so both return false and
    // the plan stays unmodified.
    EXPECT_FALSE(plan.DeleteItemIndex(-1) || plan.DeleteItem(static_cast<TObject3D*>(nullptr)));
    EXPECT_FALSE(plan.IsModified());
    EXPECT_TRUE(plan.DeleteItem(implant) && plan.DeleteItem(ruler) && plan.DeleteItem("same"));
    // The implant is only hidden and still listed, while the ruler and the three items of one name
    // are gone: 1 + 3 = 4 destroyed.
    EXPECT_EQ(plan.Names(), QStringList("i"));
    EXPECT_EQ(plan.CurrentItem(), nullptr);
    EXPECT_EQ(host.Destroyed, 4);
    // Bookmarks go in both cases, so the hidden implant's is in the list as well.
    EXPECT_EQ(host.LostBookmarks, QStringList({"i", "d", "same", "same", "same"}));
    EXPECT_TRUE(plan.IsModified());
    EXPECT_EQ(plan.FindItem("i", _IMPLANT_OBJECT), nullptr);
    EXPECT_TRUE(plan.unDeleteItem("i"));
    // Undeleting brings back the same object, so pointers to it remain valid.
    EXPECT_EQ(plan.FindItem("i", _IMPLANT_OBJECT), implant);
    // With true, even an implant is destroyed and not hidden.
    EXPECT_TRUE(plan.DeleteItem(implant, true));
    EXPECT_EQ(plan.GetItemCount(), 0);
}

TEST(Collection, FindsAndSelects) {
    FakeHost host;
    Plan plan(host);
    TObject3D* pin = plan.Add(_PIN_OBJECT, "x");
    TObject3D* curve = plan.Add(_NERVE_OBJECT, "x", _CPR_CURVE_OBJECT);
    TObject3D* ruler = plan.Add(_DISTANCE_OBJECT, "y");
    ruler->SetDisplayText("7");
    EXPECT_EQ(plan.FindItem("", _CPR_CURVE_OBJECT), curve) << "by sub type";
    EXPECT_EQ(plan.FindItem("x", _NERVE_OBJECT), curve);
    // Pin and curve share the name; without a type, the one added first is found.
    EXPECT_EQ(plan.FindItem("x"), pin);
    EXPECT_EQ(plan.FindItem("y", "7", _BASE_OBJECT), ruler);
    EXPECT_EQ(plan.FindItem("y", "y", _BASE_OBJECT), nullptr);
    EXPECT_EQ(plan.FindItems("x").size(), 2);

    plan.SelectItem(ruler);
    plan.SelectItem(pin);
    EXPECT_FALSE(ruler->IsSelected());
    EXPECT_EQ(plan.GetSelectedObject3D(_PIN_OBJECT), pin);
    // With false the pin stays selected; true clears it.
    plan.DeSelectAll(false);
    EXPECT_TRUE(pin->IsSelected());
    plan.DeSelectAll(true);
    EXPECT_FALSE(pin->IsSelected());

    plan.SetModified(false);
    // Neither adding a sculpting object nor changing it marks the plan as modified.
    plan.Add(_SCULPTING_OBJECT, "cut")->SetModified(true);
    EXPECT_FALSE(plan.IsModified());
}
