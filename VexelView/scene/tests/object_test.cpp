/*
 * Tests saving, loading and undoing of plan objects, and the places of the coordinate system's
 * handles, with a FakeHost around them. Text() turns an object into one line, so that comparing
 * two strings covers colour, texts, flags, owners and points at once. The undo tests start
 * operations on the host's list, change objects and then walk that list back and forth. The random
 * one keeps its own model of the states and compares the scene with it after each step.
 */
#include <gmock/gmock.h>

#include <random>

#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/scene/tests/FakeHost.h"

// The fields come from a saved document, but the leading colour from GetColor(), so a highlight
// would show in it. Of a point only the first coordinate is written. A failed save is reported by
// EXPECT_TRUE, since ASSERT_TRUE can't be used in a function that returns a value.
static std::string Text(const TObject3D& object) {
    xVarororAzerudiDocument document;
    EXPECT_TRUE(object.SaveToXML(document, "O::"));
    std::string text = object.GetColor().name(QColor::HexArgb).toStdString();
    for (const char* key : {"OBJECT_NAME", "OBJECT_DISPLAY_TEXT", "OBJECT_NOTE", "OBJECT_TYPE", "OBJECT_SUB_TYPE",
                            "VISIBLE", "ENABLED", "DELETED", "OWNER_COUNT", "OWNER_1::", "CLRED", "CLALPHA"}) {
        std::string value;
        document.GetData(std::string("O::") + key, value);
        text += "|" + value;
    }
    for (const VolumePoint& p : object.Points()) text += "|" + std::to_string(p.v[0]);
    return text;
}

TEST(Object, ComesBackFromTheProject) {
    FakeHost host;
    TObject3D object(host), copy(host);
    object.SetType(_IMPLANT_OBJECT);
    object.SetSubType(_STL_OBJECT);
    object.SetName("ROI 1.5/2");
    object.SetDisplayText("36");
    object.SetNote("a: b");
    object.SetOriginalColor(QColor(1, 2, 3, 200));
    object.SetEnabled(false);
    object.AddOwner(&host.Window(TImageType::Axial));
    object.AddOwner(&host.Window(TImageType::Sagittal));
    // A second time the same window: the owner count below stays 2.
    object.AddOwner(&host.Window(TImageType::Axial));
    object.DeleteObject();
    EXPECT_EQ(object.GetDisplayText(), "36 (ROI 1_5_2)");
    EXPECT_FALSE(object.IsVisible());
    // The c8 is the alpha of 200. After the texts come type and sub-type, then invisible,
    // disabled, deleted, two owners, the owner at index 1, and red and alpha of the stored colour.
    EXPECT_EQ(Text(object), "#c8010203|ROI 1_5_2|36|a: b|8|33|0|0|1|2|SAGITTAL|1|200");

    xVarororAzerudiDocument document;
    ASSERT_TRUE(object.SaveToXML(document, "O::"));
    ASSERT_TRUE(copy.LoadFromXML(document, "O::"));
    EXPECT_EQ(Text(copy), Text(object));
    EXPECT_TRUE(copy.IsLoaded());

    // A highlight isn't the object's own colour.
    object.SetColor(Qt::yellow);
    ASSERT_TRUE(object.SaveToXML(document, "O::"));
    ASSERT_TRUE(copy.LoadFromXML(document, "O::"));
    EXPECT_EQ(copy.GetColor(), QColor(1, 2, 3, 200));

    // An empty document. The three texts become empty, hence four bars in a row, while numbers,
    // flags and owners keep what was loaded before.
    ASSERT_TRUE(copy.LoadFromXML(xVarororAzerudiDocument(), "O::"));
    EXPECT_EQ(Text(copy), "#c8010203||||8|33|0|0|1|2|SAGITTAL|1|200") << "only the texts are emptied";
    // An owner whose window has gone from the host is no longer listed: two become one.
    host.Windows.erase(TImageType::Sagittal);
    EXPECT_EQ(copy.Owners().size(), 1);
}

TEST(Object, HandlesLieOnTheOtherWindowsLines) {
    FakeHost host;
    host.Raw = std::move(*TRawData::Create([] {
        VolumeSource source;
        source.Dims = {100, 100, 100};
        source.Count = 1000000;
        // The parentheses at the end set the million voxels to 0.
        source.Voxels.reset(new short[source.Count]());
        source.Arrange = false;
        return source;
    }()));
    TCoordinateSystem cross(host);
    cross.LayoutChanged();
    cross.Reset(1);
    cross.SetLayoutType(_MPR_LAYOUT);
    const FakeWindow& axial = host.Window(TImageType::Axial);
    const auto centre = cross.GetHotSpot(&axial, _CENTER_HOTSPOT, 1, -1);
    ASSERT_TRUE(centre && centre->InVolume);
    EXPECT_EQ(centre->Centre, (VolumePoint{{50, 50, 50}}));
    const auto line = cross.GetHotSpot(&axial, _SLICE_HOTSPOT, 1, -1);
    ASSERT_TRUE(line);
    // From the first to the last of 100 voxels it is 99 steps.
    EXPECT_NEAR(planner::Distance2D(line->First, line->Second), 99, 1e-9);
    EXPECT_NEAR(line->First.v[1], 50, 1e-9) << "the coronal plane is a horizontal line";
    const auto handles = cross.GetHotSpot(&axial, _ROTATE_HOTSPOT, 2, -1);
    ASSERT_TRUE(handles);
    EXPECT_NEAR(planner::Distance2D(handles->First, handles->Second), 9, 1e-9);
    EXPECT_FALSE(cross.GetHotSpot(&axial, _SLICE_HOTSPOT, 3, -1));
    EXPECT_FALSE(cross.GetHotSpot(&axial, _THICKNESS_HOTSPOT, 1, 1)) << "a plain slice has no thickness";
}

namespace {

struct PointObject : TObject3D {
    // More room than 200 random steps can fill, so the limit on points plays no part in the undo
    // test.
    explicit PointObject(PlannerHost& host) : TObject3D(host) { SetMaxPoints(1000); }
    void Change(std::mt19937& random) {
        // Drawn before the case is chosen, also when a flag is merely flipped, so each change
        // takes two numbers from the generator.
        const int value = int(random() % 256);
        switch (random() % 5) {
            case 0:
                SetOriginalColor(QColor(value, 0, 0));
                break;
            case 1:
                SetName(QString::number(value));
                break;
            case 2:
                SetVisible(!IsVisible());
                break;
            case 3:
                SetDeleted(!IsDeleted());
                break;
            default:
                AddPoint({{double(value), 0, 0}});
        }
    }
};

}  // namespace

// The vector states holds the scenes that the list can reach, and now is the index of the present
// one. Undo and redo move now by one or, at either end, not at all. The fixed seed makes a failing
// step come back in the next run.
TEST(Undo, TwoHundredRandomStepsAreExact) {
    FakeHost host;
    std::mt19937 random(7);
    std::vector<std::unique_ptr<PointObject>> objects;
    for (int i = 0; i < 3; ++i) objects.push_back(std::make_unique<PointObject>(host));
    const auto scene = [&] {
        std::string text;
        for (const auto& object : objects) text += Text(*object) + "\n";
        return text;
    };
    std::vector<std::string> states{scene()};  // what the list can lead to
    std::size_t now = 0;
    for (int step = 0; step < 200; ++step) {
        const int action = int(random() % 4);
        if (action < 2) {
            auto& object = *objects[random() % objects.size()];
            const int operation = host.StartUndoOperation(&object, "Change", 0);
            object.Change(random);
            EXPECT_TRUE(host.EndUndoOperation(operation, 0));
            // A change ends what could be redone. With five states and now at 2, three stay, the
            // new one becomes the fourth and now turns 3.
            states.resize(now + 1);
            states.push_back(scene());
            // A full list forgets its oldest step. The model drops its first state, and now moves
            // back because the indexes shift by one.
            if (++now > std::size_t(TUndoList::Capacity)) states.erase(states.begin()), --now;
        } else if (action == 2) {
            EXPECT_EQ(bool(host.Undo.Undo()), now > 0);
            now -= now > 0;
        } else {
            EXPECT_EQ(bool(host.Undo.Redo()), now + 1 < states.size());
            now += now + 1 < states.size();
        }
        ASSERT_EQ(scene(), states[now]) << "step " << step;
    }
}

TEST(Undo, KeepsItsOrderWhenOperationsOverlapAndObjectsGo) {
    FakeHost host;
    PointObject stays(host);
    auto goes = std::make_unique<PointObject>(host);
    TUndoList& list = host.Undo;
    const int first = list.StartUndoOperation(&stays, "A");
    stays.SetName("a");
    // For i = 1, 3, 5 and 7 the operation belongs to the object that is destroyed below, for the
    // other five to the one that stays. With the first operation that makes 10 entries.
    for (int i = 0; i < 9; ++i) list.StartUndoOperation(i % 2 ? goes.get() : &stays, "B");
    EXPECT_EQ(list.Count(), 10);
    EXPECT_TRUE(list.EndUndoOperation(first));
    EXPECT_FALSE(list.EndUndoOperation(first));
    // Its destruction takes its four entries along: 10 - 4 = 6.
    goes.reset();
    EXPECT_EQ(list.Count(), 6);
    for (int i = 0; i < 6; ++i) EXPECT_TRUE(list.Undo());
    EXPECT_EQ(stays.GetName(), "Object3D");
    EXPECT_FALSE(list.CanUndo());
    EXPECT_TRUE(list.Redo());
    EXPECT_EQ(stays.GetName(), "a");
    // Without an object no operation begins: the number is 0, and the steps that can be redone
    // stay.
    EXPECT_EQ(list.StartUndoOperation(nullptr, "none"), 0);
    EXPECT_TRUE(list.CanRedo());
    list.ClearUndoStack();
    EXPECT_FALSE(list.CanUndo() || list.CanRedo());
}

TEST(Undo, KeepsFewLargeStatesAndNoGapsBehindThem) {
    struct Volume : TUndoObject {
        struct State : UndoState {
            bool IsLarge() const override { return true; }
        };
        std::unique_ptr<UndoState> SaveUndoState(int) override { return std::make_unique<State>(); }
    };
    FakeHost host;
    PointObject small(host);
    Volume volume;
    for (int i = 0; i < TUndoList::LargeCapacity; ++i) {
        host.Undo.StartUndoOperation(&small, "small");
        host.Undo.StartUndoOperation(&volume, "large");
    }
    EXPECT_EQ(host.Undo.Count(), 2 * TUndoList::LargeCapacity);
    // One large state too many. Of the 2 * LargeCapacity + 1 entries two go: the oldest large one
    // and the small one before it, which would otherwise lie behind a gap.
    host.Undo.StartUndoOperation(&volume, "large");
    EXPECT_EQ(host.Undo.Count(), 2 * TUndoList::LargeCapacity - 1);
}
