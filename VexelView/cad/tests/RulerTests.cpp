/*
 * Measures a distance on a scan in the CAD view by real clicks, then removes it and an annotation
 * through menus. The window's ruler button gets another menu while a CAD page is open, so the
 * usual one is remembered first and must be back after leaving. The measures are shared by the
 * whole program, hence the exact counts after each step.
 */
#include <QMenu>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/tests/ScannedWindow.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/widgets/TButton.h"

TEST(Ruler, MeasuresOnWhatACadPageShows) {
    const ScannedWindow scanned;
    const OpenWindow& window = scanned.window;
    TButton* const ruler = window->UpperToolbar->Button("Ruler");
    const QMenu* const usual = ruler->menu();
    Press(*window, "btnFilter");
    const auto entries = ruler->menu()->actions();
    (*std::ranges::find(entries, "Distance", &QAction::text))->trigger();
    kit::Settle();

    xViewWidget& space = *xVexelCADPlanner::Of(*window)->GetViews()->GetViewWidget(TViewMode::View3D);
    const xVisualObject& scan = *xDocument::GetInstance()->GetVisualObjects().front();
    const auto points = scan.GetMesh()->Points();
    // Mesh points are in the object's own coordinates, so its transform comes first. VTK counts
    // display rows from below and Qt from above: in a view 600 high, row 100 becomes 499.
    const auto click = [&](const ml::vec3f& place) {
        ml::vec3d world(place);
        scan.GetTransform()->TransformPoint(world.data(), world.data());
        const ml::vec3d at = space.WorldToDisplay(world);
        kit::Click(space, {static_cast<int>(at.x), space.height() - 1 - static_cast<int>(at.y)});
    };
    // Looks for a high point near x = -20, and then for one near x = 20. A point at x = -20, z = 5
    // scores -5 and wins over one at x = -22, z = 6, which scores -4.
    click(*std::ranges::min_element(points, {}, [](const ml::vec3f& p) { return std::abs(p.x + 20) - p.z; }));
    click(*std::ranges::min_element(points, {}, [](const ml::vec3f& p) { return std::abs(p.x - 20) - p.z; }));
    kit::Settle();
    kit::Save(*window, "ruler-cad");
    ASSERT_EQ(xMeasures::GetAll().size(), 1u);
    EXPECT_TRUE(xMeasures::GetAll()[0].GetText().endsWith(" mm"));
    xMeasures::Add({.type = xMeasure::Annotation, .annotation = "Check", .points = {{0, 0, 0}, {1, 0, 0}}});
    // The last entry clears the distance but spares the annotation, so one of two measures is
    // left.
    ruler->menu()->actions().back()->trigger();
    ASSERT_EQ(xMeasures::GetAll().size(), 1u) << "annotations stay";
    EXPECT_EQ(xMeasures::GetAll()[0].GetText(), "Check");

    // The annotation's first point is the origin, so a right click there opens its own menu.
    const ml::vec3d text = space.WorldToDisplay({});
    kit::Click(space, {static_cast<int>(text.x), space.height() - 1 - static_cast<int>(text.y)}, Qt::RightButton);
    auto* const own = qobject_cast<QMenu*>(QApplication::activePopupWidget());
    ASSERT_TRUE(own && own->actions().front()->text() == "Edit Annotation");
    own->actions().back()->trigger();
    // Triggering an action from code doesn't close the popup.
    own->close();
    kit::Settle();
    EXPECT_TRUE(xMeasures::GetAll().empty());

    Press(*window, "nextButton");
    EXPECT_EQ(ruler->menu(), usual);
}
