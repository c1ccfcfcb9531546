/*
 * Checks that what was made from a plan, a guide or a design begun on a scan, can tell which of
 * its sources have changed since. The sources are first written down as text; each test then
 * alters the plan, asks for the changes, and puts the plan back to see the list empty again. Both
 * tests also send their surface through a document.
 */
#include <gtest/gtest.h>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/items/DesignedOn.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/Shapes.h"
#include "VexelView/items/tests/PlanWindow.h"

TEST(PlanSources, AGuideIsOutdatedAsLongAsThePlanDiffers) {
    PlanWindow window({{110, 100, 80}, {1, 1, 1}, {0, 42, 2}}, false);
    TImplant* const first = window.PlaceInGap(46, 4, 10);
    TImplant* const second = window.PlaceInGap(36, 4, 10);
    TSleeveInfo sleeve;
    sleeve.dExternal = 5, sleeve.dInternal = 4, sleeve.lSleeve = 5, sleeve.distanceFromImplant = 9;
    first->SetSleeveParameters(sleeve);
    second->SetVisible(false);  // not held by the guide

    TSurface* const guide = window.Items.AddSurface("Surgical Guide", shapes::Ball(10), {first->GetOrigin()});
    // Taken after the second implant was hidden, so its later move by 3 must not be listed.
    guide->Record.Sources = sources::OfGuide(window.Items, {}).ToText();
    const auto changes = [&] { return sources::Changes(*guide).join(' '); };
    const QString name = first->GetDisplayText();
    EXPECT_EQ(changes(), "");
    window.PlaceInGap(24, 4, 10);
    EXPECT_EQ(changes(), "") << "the other jaw isn't its matter";

    const ItemPose pose = first->Pose();
    first->MoveDelta({{1, 0, 0}}, 0.1);
    EXPECT_EQ(changes(), name);
    window.Items.CheckForImplantCollisions();
    EXPECT_TRUE(guide->GetCollisionType() & _GUIDE_OUTDATED);
    first->SetPose(pose);
    window.Items.CheckForImplantCollisions();
    EXPECT_FALSE(guide->GetCollisionType() & _GUIDE_OUTDATED);

    sleeve.lLip = 1;
    first->SetSleeveParameters(sleeve);
    EXPECT_EQ(changes(), name);
    sleeve.lLip = 0;
    first->SetSleeveParameters(sleeve);
    second->MoveDelta({{1, 0, 0}}, 3);
    // Changes are listed by display name, yet a new name alone is no change.
    first->SetName("Other");
    EXPECT_EQ(changes(), "");

    // It goes with the guide into the project.
    xVarororAzerudiDocument document;
    ASSERT_TRUE(guide->SaveToXML(document, "GUIDE::"));
    TSurface read(window);
    ASSERT_TRUE(read.LoadFromXML(document, "GUIDE::"));
    EXPECT_EQ(read.Record.Sources, guide->Record.Sources);
    // An implant that is gone counts as one change, even for the copy that was read.
    first->DeleteObject();
    EXPECT_EQ(sources::Changes(read).size(), 1);
}

TEST(PlanSources, AScanKnowsTheDesignsThatWereBegunOnIt) {
    PlanWindow window({{110, 100, 80}, {1, 1, 1}, {0, 42, 2}}, false);
    const VolumePoint place = window.PlaceInGap(46, 4, 10)->GetOrigin();
    TSurface* const scan =
        window.Items.AddSurface("Scan", shapes::Ball(10), ItemPose::From(place, {{0.3, 0.2, 0.9}}, {{1, 0, 0}}));
    designedon::Remember(*scan, 1, "Crowns");
    // Taken before the markers are set, so the first count of 0 also shows that neither they nor
    // the way through the document matter.
    const QString kept = sources::Of({scan}).ToText();
    scan->Record.Markers = "1 2 3 1";
    xVarororAzerudiDocument document;
    ASSERT_TRUE(scan->SaveToXML(document, "SCAN::"));
    ASSERT_TRUE(scan->LoadFromXML(document, "SCAN::"));
    EXPECT_EQ(scan->Record.Markers, "1 2 3 1");
    // Four comparisons for each count: two texts, each in the plan and in CAD.
    const auto expectChanges = [&](int count) {
        for (const QString& made : {kept, designedon::Find(window.Items, 1).ToText()})
            for (const auto where : {sources::Where::InPlan, sources::Where::InCad})
                EXPECT_EQ(sources::Changes(made, window.Items, where).size(), count);
    };
    expectChanges(0);
    const ItemPose pose = scan->Pose();
    scan->MoveDelta({{1, 0, 0}}, 0.1);
    expectChanges(1);
    scan->SetPose(pose);
    expectChanges(0);
    scan->SetMesh(shapes::Ball(9));
    expectChanges(1);
    // Renewing takes over the smaller ball, so nothing differs although the scan was not put back.
    EXPECT_TRUE(sources::Changes(sources::Renewed(plan::Sources::FromText(kept), window.Items).ToText(), window.Items)
                    .isEmpty());
}
