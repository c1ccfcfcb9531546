#include "VexelCAD/gui/edit/tests/ScanToEdit.h"

namespace {

/// Every tool of the panel, by number.
constexpr int kinds[] = {16, 17, 18, 19, 21, 22, 87, 104, 146, 147, 150, 195, 196, 112};

struct Look {
    explicit Look(const xMeshLabel& object)
        : render(object.GetRender()),
          visible(object.GetVisibility()),
          pickable(object.GetPickable()),
          opacity(object.GetOpacity()),
          color(object.GetColor()) {}
    bool operator==(const Look&) const = default;
    int render;
    bool visible, pickable;
    double opacity;
    xColor color;
};

}  // namespace

/// Whatever the user does without pressing the last button, and whenever the tool is closed: nothing has changed.
TEST_F(ScanToEdit, IsAsBeforeAfterToolsThatWereLeft) {
    xInputMode& mode = *xDocument::GetInputMode();
    const unsigned long long mesh = Hash(scan);
    const Look look(*scan);
    const ml::vec3d rim = At({-12.2, 0, 5}), middle = At({0, 0, 6}), beside = At({15, -8, 2});
    const auto drag = [&](const ml::vec3d& from, const ml::vec3d& to, TModifierKeys keys) {
        const auto tool = [&] { return dynamic_cast<xWidget*>(mode.GetToolWidget()); };
        const auto x = [](const ml::vec3d& p) { return static_cast<int>(p.x); };
        const auto y = [](const ml::vec3d& p) { return static_cast<int>(p.y); };
        tool()->OnMouseMove(x(from), y(from), x(from), y(from), keys, &View());
        tool()->OnMouseLeftBeginDrag(x(from), y(from), keys, &View());
        for (const double t : {0.3, 0.7, 1.}) {
            const ml::vec3d at = from + (to - from) * t;
            tool()->OnMouseMove(x(at), y(at), x(from), y(from), keys, &View());
        }
        tool()->OnMouseLeftEndDrag(x(to), y(to), keys, &View());
    };
    const std::vector<std::function<void()>> script{
        [&] { drag(rim, middle, TModifierKeys::None); },
        [&] { drag(middle, beside, TModifierKeys::None); },
        [&] {
            xDocument::GetDocumentState()->NotifyProjectSavingStateChange(TProjectSavingState::eBEGIN);
            EXPECT_EQ(Look(*scan), look);
            xDocument::GetDocumentState()->NotifyProjectSavingStateChange(TProjectSavingState::eEND);
        },
        [&] { drag(beside, rim, TModifierKeys::None); },
        [&] { xDocument::GetUndoManager()->Undo(); },
        [&] { drag(rim, rim, TModifierKeys::Control); },
    };
    for (const int number : kinds) {
        const TTool kind{number};
        EXPECT_FALSE(mode.SetTool(kind)) << number << " has nothing to work on";
        EXPECT_FALSE(mode.SetTool(kind, std::make_unique<xObject>())) << number;
        for (std::size_t steps = 0; steps <= script.size(); ++steps) {
            SCOPED_TRACE(testing::Message() << "tool " << number << ", closed after step " << steps);
            ASSERT_TRUE(mode.SetTool(kind, ToolFor(scan)));
            QCoreApplication::processEvents();
            for (std::size_t i = 0; i < steps; ++i) script[i]();
            if (steps == script.size()) kit::Save(window, QString("edit-tool-%1").arg(number));
            mode.ResetTools();
            EXPECT_EQ(Hash(scan), mesh);
            EXPECT_EQ(Look(*scan), look);
            EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
        }
    }
}
