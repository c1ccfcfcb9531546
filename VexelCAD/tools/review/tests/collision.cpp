/*
 * Sets up two overlapping balls as jaws and drives the collision tool by its parameters. The
 * blocks build on each other: the first moves without storing, the second stores a lift of 2 mm,
 * the third needs that lift to find nothing left to do, and the undo after it brings the overlap
 * back for the last.
 */
#include <gtest/gtest.h>
#include <vtkMatrix4x4.h>

#include <QApplication>
#include <QTimer>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/tools/review/xOcclusionCollisionWidget.h"
#include "foundation/Context.h"
#include "testing/kit/screen.h"

TEST(OcclusionCollision, PartsTheJaws) {
    Context context;
    xDocument document("", "", "");
    document.Create({});
    const auto add = [&](TCADObjectType type, float height, bool upper) {
        auto jaw = std::make_shared<xMeshLabel>("Jaw", type, document.GetFirstAvailableObjectId(),
                                                MakeBall(40, 10, {0, 0, height}).get());
        jaw->SetMaxilla(upper);
        document.AddVisualObject(jaw, false);
        return jaw;
    };
    // The balls have a radius of 10 mm and middles 18 mm apart, so they overlap by 10 + 10 - 18 =
    // 2 mm, which is the lift expected below.
    const auto lower = add(TCADObjectType::Model, 0, false), upper = add(TCADObjectType::ModelAntagonist, 18, true);
    ASSERT_EQ(xOcclusionCollisionWidget::FindOtherJaw(*upper), lower.get());
    const auto height = [&] { return upper->GetTransform()->GetMatrix()->GetElement(2, 3); };
    const auto params = [](xOcclusionCollisionWidget& tool) -> xOcclusionCollisionParams& {
        return *static_cast<xOcclusionCollisionParams*>(tool.GetParams()[0].mParams);
    };
    {
        xOcclusionCollisionWidget tool(upper.get());
        params(tool).SetTransZ(1);
        EXPECT_NEAR(tool.GetShown().GetTransform()->GetMatrix()->GetElement(2, 3), 1, 1e-6);
        EXPECT_EQ(height(), 0) << "what is stored or exported meanwhile has its own place";
    }
    {
        xOcclusionCollisionWidget tool(upper.get());
        params(tool).SetTransX(0.1f);
        params(tool).Automatically.InvokeCallback();
        kit::Settle();
        EXPECT_NEAR(height(), 2, 0.01);
        EXPECT_NEAR(upper->GetTransform()->GetMatrix()->GetElement(0, 3), 0.1, 1e-6) << "what the user moved stays";
    }
    EXPECT_NEAR(height(), 2, 0.01);
    {
        xOcclusionCollisionWidget tool(upper.get());
        bool told = false;
        // Has to be started before the callback: a modal dialog holds the test up, and the timer
        // then closes it from within the dialog's event loop.
        QTimer answer;
        QObject::connect(&answer, &QTimer::timeout, [&] {
            if (QWidget* const dialog = QApplication::activeModalWidget()) told = dialog->close();
        });
        answer.start(20);
        params(tool).Automatically.InvokeCallback();
        kit::Settle();
        EXPECT_TRUE(told) << "nothing is left to part";
    }
    // The third block stored nothing, so one undo takes back the lift of the second.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(height(), 0);
    {
        xOcclusionCollisionWidget tool(upper.get());
        params(tool).SetLowerJaw(true);
        std::vector<float> top;
        // Values below 0 are left out of the search. Without the cap above 9.5 the upper ball
        // meets the rim first, where 18 + h - 9.5 = 9.5, so a lift h of about 1 mm is enough.
        for (const ml::vec3f& p : lower->GetMesh()->Points()) top.push_back(p.z > 9.5f ? -1 : 1);
        tool.GetPainted(false)->SetScalars(top);
        params(tool).Automatically.InvokeCallback();
        kit::Settle();
        EXPECT_GT(height(), 0.1);
        EXPECT_LT(height(), 1.5) << "what was painted doesn't count";
    }
}
