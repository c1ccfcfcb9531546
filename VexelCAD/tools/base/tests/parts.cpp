/*
 * Tests how handles share the mouse, how previews report that they compute, and how a mesh tool
 * locks its layer. For a move, press, release or leave a handle writes a letter and its left end
 * into one common string, so a single comparison shows who was asked, in what order, and who was
 * not. The tests of the handles send their events without a view; the other two run real
 * computations.
 */
#include <gtest/gtest.h>

#include <QTest>

#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/base/ToolParts.h"
#include "VexelCAD/tools/base/xMeshEditWidget.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

namespace {

/// Lies between two places along x, and notes what it hears.
struct Handle : xToolInput {
    Handle(int from, int to, std::string& heard) : from(from), to(to), heard(heard) {}
    ~Handle() override { heard += "~"; }
    // A move is noted before the place is checked, so handles that turn it down show up too; a
    // press is noted only by the one that takes it.
    bool OnMouseMove(int x, int, int, int, TModifierKeys, xViewWidget*) override {
        heard += "m" + std::to_string(from);
        return x >= from && x < to;
    }
    bool OnMouseLeftBeginDrag(int x, int, TModifierKeys, xViewWidget*) override {
        if (x < from || x >= to) return false;
        heard += "p" + std::to_string(from);
        if (pressed) pressed();
        return true;
    }
    bool OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) override {
        heard += "r" + std::to_string(from);
        return true;
    }
    double GetCameraDistance(int x, int, const xViewWidget*) const override {
        return x >= from && x < to ? away : HUGE_VAL;
    }
    double away = HUGE_VAL;
    void OnLeave(xViewWidget*) override { heard += "l" + std::to_string(from); }

    const int from, to;
    std::string& heard;
    std::function<void()> pressed;
};

struct Parts : testing::Test {
    std::string Taken() { return std::exchange(heard, {}); }
    void Move(int x) { parts.OnMouseMove(x, 0, x, 0, TModifierKeys::None, nullptr); }
    bool Press(int x) { return parts.OnMouseLeftBeginDrag(x, 0, TModifierKeys::None, nullptr); }
    bool Release(int x) { return parts.OnMouseLeftEndDrag(x, 0, TModifierKeys::None, nullptr); }

    Context context;
    // Handles owned by parts write to this from their destructor, so it is declared first and
    // outlives them.
    std::string heard;
    ToolParts parts;
};

}  // namespace

TEST_F(Parts, GiveTheMouseToTheOneThatTookThePress) {
    Handle wide(0, 10, heard), front(4, 6, heard);
    parts.Add(wide, front);
    Move(5);
    EXPECT_EQ(Taken(), "m4l0") << "only what lies in front lights up";
    EXPECT_TRUE(Press(5));
    // Place 1 lies outside of front, yet after its press front hears the move and the release, and
    // wide hears nothing.
    Move(1);
    EXPECT_TRUE(Release(1));
    EXPECT_EQ(Taken(), "p4m4r4");
    EXPECT_FALSE(Press(20));
    parts.SetActive(&front, false);
    EXPECT_TRUE(Press(5));
    EXPECT_EQ(Taken(), "p0");
    parts.Remove(&wide);
    parts.Remove(&front);
    EXPECT_FALSE(Press(5));
}

TEST_F(Parts, GiveTheMouseToTheNearestHandle) {
    Handle near(0, 10, heard), far(4, 6, heard), other(7, 10, heard);
    parts.Add(near, far, other);
    near.away = 1, far.away = 2;
    // At 5 near wins with 1 against 2. At 8 other gives no distance although it lies there, and
    // still goes before near.
    EXPECT_TRUE(Press(5) && Release(5) && Press(8) && Release(8));
    EXPECT_EQ(Taken(), "p0r0p7r7");
    near.away = 3;
    Move(5);
    EXPECT_EQ(Taken(), "m7m4l0");
}

TEST_F(Parts, MayBeReplacedInTheirOwnCallback) {
    Handle* handle = parts.Own(std::make_unique<Handle>(0, 10, heard));
    // The callback is stored in the handle and runs inside its press, so deleting the handle at
    // once would destroy the function that is running.
    handle->pressed = [&] {
        parts.Remove(handle);
        handle = parts.Own(std::make_unique<Handle>(20, 30, heard));
        heard += "!";
    };
    EXPECT_TRUE(Press(5));
    EXPECT_EQ(Taken(), "p0!") << "it lives until the event is done";
    kit::Settle();
    EXPECT_EQ(Taken(), "~");
    EXPECT_FALSE(Press(5));
    EXPECT_TRUE(Press(25));
}

TEST(Preview, TellsWhetherAnyComputes) {
    const Context context;
    std::string heard;
    Preview::BusyChanged = [&](bool on) { heard += on ? "+" : "-"; };
    {
        Preview one, other;
        const auto ask = [&](Preview& preview) { preview.Ask([](Job&) { return 1; }, [&](int) { heard += "!"; }); };
        ask(one);
        one.Drop();
        EXPECT_EQ(heard, "+-") << "it may not have begun yet";
        // Two at work are reported as one stretch: a plus when the first starts, a minus after the
        // last is done.
        ask(one), ask(other);
        EXPECT_TRUE(QTest::qWaitFor([&] { return heard.size() == 6; }, 20000));
        EXPECT_EQ(heard, "+-+!!-");
    }
    // The hook is static and refers to the local string, so it must not outlast the test.
    Preview::BusyChanged = nullptr;
}

TEST(MeshEditWidget, StaysOnWhileItComputes) {
    struct Tool : xMeshEditWidget {
        using xMeshEditWidget::Compute;
        using xMeshEditWidget::xMeshEditWidget;
        QString GetLabel() const override { return "Tool"; }
    };
    const Context context;
    xDocument document{"", "", ""};
    document.Create({});
    const ml::vec3f points[]{{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    const ml::triangle_ids triangles[]{{0, 1, 2}};
    const auto object =
        std::make_shared<xMeshLabel>("Object", TCADObjectType::Generic, 1, MakeMesh(points, triangles).get());
    document.AddVisualObject(object, false);
    const Tool tool(object.get());
    xInputMode& input = *xDocument::GetInputMode();
    EXPECT_TRUE(tool.Compute([&](xPolyData&, Job&) -> Status {
        // The lock that Compute holds makes this one fail; after Compute it succeeds.
        EXPECT_FALSE(input.LockTool(TToolLayer::Default));
        return {};
    }));
    EXPECT_TRUE(input.LockTool(TToolLayer::Default));
}
