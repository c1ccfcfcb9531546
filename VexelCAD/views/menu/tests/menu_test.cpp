#include <gtest/gtest.h>

#include <QApplication>
#include <QMenu>
#include <QTest>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/menu/ObjectCommands.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelCAD/views/menu/ObjectShortcuts.h"
#include "testing/kit/screen.h"

namespace {

struct Menu : testing::Test {
    Menu() {
        document.SetMode(TMode::CAD_SANDBOX);
        document.Create({});
        for (const char* name : {"Scan", "Splint"}) {
            auto label = std::make_shared<xMeshLabel>(name, TCADObjectType::Generic,
                                                      document.GetFirstAvailableObjectId(), Sphere(5, 20).get());
            document.AddVisualObject(label, false);
            objects.push_back(label.get());
        }
        kit::Show(window, {400, 300});
    }
    ~Menu() override { document.Destroy(); }
    /// Names the way through the menus.
    void Choose(const QStringList& path) {
        ShowObjectMenu(objects, ObjectMenuPlace::Tree, window.mapToGlobal({10, 10}), &window);
        const QMenu* menu = window.findChild<QMenu*>("objectMenu");
        ASSERT_TRUE(menu);
        for (const QString& text : path) {
            const auto actions = menu->actions();
            const auto found = std::find_if(actions.begin(), actions.end(), [&](auto* a) { return a->text() == text; });
            ASSERT_NE(found, actions.end()) << text.toStdString();
            if ((*found)->menu())
                menu = (*found)->menu();
            else
                (*found)->trigger();
        }
        delete window.findChild<QMenu*>("objectMenu");
    }

    QWidget window;
    xDocument document{"", "", ""};
    std::vector<xVisualObject*> objects;
};

}  // namespace

TEST_F(Menu, ChangesAllObjectsInOneStep) {
    auto* const scan = static_cast<xMeshLabel*>(objects[0]);
    const xColor color = scan->GetColor();
    Choose({"Material", "Tooth", "A2"});
    EXPECT_EQ(scan->GetCurvatureRendering(), TCurvatureRendering::ToothA2);
    EXPECT_NE(scan->GetColor(), color);
    Choose({"Transparency", "80%"});
    EXPECT_NEAR(objects[1]->GetOpacity(), 0.2, 1e-9);
    ASSERT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(objects[0]->GetOpacity(), 1);
    ASSERT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(scan->GetCurvatureRendering(), TCurvatureRendering::None);
    EXPECT_EQ(scan->GetColor(), color);
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
}

TEST_F(Menu, CopiesGetTheFirstFreeNumber) {
    EXPECT_EQ(objectcommands::Duplicate(*objects[0])->GetName(), "Scan Copy");
    xVisualObject* const second = objectcommands::Duplicate(*objects[0]);
    EXPECT_EQ(second->GetName(), "Scan Copy 2");
    EXPECT_EQ(objectcommands::Duplicate(*objects[0])->GetName(), "Scan Copy 3");
    document.DeleteVisualObject(second, true);
    EXPECT_EQ(objectcommands::Duplicate(*objects[0])->GetName(), "Scan Copy 2");
}

TEST_F(Menu, MiddleClicksHideAndShowWhileAKeyIsHeld) {
    objectshortcuts::WatchKeys();
    const auto click = [&](int key, xVisualObject* object) {
        QTest::keyPress(&window, Qt::Key(key));
        const bool used = objectshortcuts::Run(object, {});
        QTest::keyRelease(&window, Qt::Key(key));
        return used;
    };
    const auto shown = [&] { return std::pair(objects[0]->GetVisibility(), objects[1]->GetVisibility()); };
    EXPECT_FALSE(objectshortcuts::Run(objects[0], {})) << "no key is held: the view moves";
    EXPECT_TRUE(click(Qt::Key_F4, objects[0]));
    EXPECT_EQ(shown(), std::pair(true, false));
    EXPECT_TRUE(click(Qt::Key_F1, objects[0]));
    EXPECT_EQ(shown(), std::pair(false, false));
    EXPECT_TRUE(click(Qt::Key_F3, nullptr));
    EXPECT_EQ(shown(), std::pair(true, false));
    EXPECT_TRUE(click(Qt::Key_F3, nullptr));
    EXPECT_EQ(shown(), std::pair(true, true));
    EXPECT_FALSE(click(Qt::Key_F3, nullptr));
    EXPECT_TRUE(click(Qt::Key_F2, objects[1]));
    EXPECT_EQ(objects[1]->GetOpacity(), 0.5);
}
