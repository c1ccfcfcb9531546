/*
 * Tests panels that fold away and the overlay that carries panels above a view. Panels are opened
 * through their header button or by expand(), and the tests then look at real visibility, at the
 * order of signals and at which widget lies under a point. Each panel is shown first, because a
 * child counts as visible only when its parents are.
 */
#include <QFrame>
#include <QSignalSpy>

#include "foundation/widgets/TButton.h"
#include "foundation/widgets/panels/TCADOverlayWidget.h"
#include "foundation/widgets/panels/TExclusiveCollapsibleContainerWidget.h"
#include "foundation/widgets/tests/WidgetsTest.h"

using PanelsTest = WidgetsTest;

TEST_F(PanelsTest, HeaderShowsTheContent) {
    TCollapsibleWidget panel;
    panel.setHeaderText("Cut");
    QWidget* const tool = panel.addToolWidget(new TButton);
    kit::Show(panel, {200, 200});
    EXPECT_FALSE(tool->isVisible());
    QStringList heard;
    QObject::connect(&panel, &TCollapsibleWidget::expanded, [&] { heard << "expanded"; });
    QObject::connect(&panel, &TCollapsibleWidget::toggled, [&](bool on) { heard << QString("toggled %1").arg(on); });
    QObject::connect(&panel, &TCollapsibleWidget::manuallyToggled, [&] { heard << "manually"; });
    auto* const header = panel.findChild<TButton*>();
    QTest::keyClick(header, Qt::Key_Space);
    EXPECT_TRUE(tool->isVisible());
    EXPECT_TRUE(header->isChecked());
    // The order matters to listeners: the content opens, the new state is told, and only then that
    // a user caused it.
    EXPECT_EQ(heard, (QStringList{"expanded", "toggled 1", "manually"}));
}

TEST_F(PanelsTest, FormsPanelAdoptsItsButtonOnce) {
    TCollapsibleWidget panel;
    // A button that is already a child before the first show becomes the header.
    auto* const button = new TButton(&panel);
    kit::Show(panel, {200, 200});
    // The content is added while the panel is hidden, since Qt shows such a child along with its
    // parent. The second show must therefore fold it away, and must not connect the button again:
    // two toggles for one click would cancel out.
    panel.hide();
    auto* const content = new QFrame(&panel);
    kit::Show(panel, {200, 200});
    EXPECT_FALSE(content->isVisible());
    button->click();
    EXPECT_TRUE(content->isVisible());
}

TEST_F(PanelsTest, OnePanelAtATime) {
    TExclusiveCollapsibleContainerWidget column;
    std::vector<TCollapsibleWidget*> panels;
    for (int i = 0; i < 4; ++i) {
        panels.push_back(new TCollapsibleWidget);
        panels[i]->setHeaderText("Panel");
        panels[i]->addToolWidget(new QWidget);
        column.addWidget(panels[i]);
    }
    // Named after it was added, so the container cannot settle the matter in addWidget. With a
    // name of its own the panel stays open while the others close each other.
    panels[3]->setObjectName("apart");
    kit::Show(column, {200, 300});
    panels[3]->expand();
    panels[0]->expand();
    panels[1]->expand();
    EXPECT_FALSE(panels[0]->contentShowing());
    EXPECT_TRUE(panels[1]->contentShowing());
    EXPECT_TRUE(panels[3]->contentShowing());
}

TEST_F(PanelsTest, OverlayTakesTheMouseOnlyAtItsPanels) {
    QWidget view;
    TCADOverlayWidget overlay(&view);
    auto* const panel = new QWidget;
    panel->setMinimumHeight(50);
    overlay.addWidget(panel);
    overlay.resize(600, 400);
    overlay.setRightMargin(40);
    kit::Show(view, {600, 400});
    // The left edge is 600 - 265 - 41 = 294: the margin of 40 and one pixel more, like the one at
    // the top.
    EXPECT_EQ(panel->geometry(), QRect(600 - 265 - 41, 1, 265, 50));
    EXPECT_EQ(view.childAt(400, 20), panel);
    // Null means that no child lies there, so the mouse reaches the view although the overlay
    // covers all of it.
    EXPECT_EQ(view.childAt(100, 20), nullptr);
    panel->hide();
    EXPECT_EQ(view.childAt(400, 20), nullptr);
}
