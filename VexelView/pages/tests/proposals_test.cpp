/*
 * Drives the real main window by its buttons to check the automatic finding of a jaw curve and of
 * the two nerves. Results are measured in millimetres against the known geometry of a phantom
 * head. The fixture builds a fresh window for each test, and its helpers look widgets up by object
 * name. A search counts as running while the cancel button beside its start button is visible. The
 * first test goes from a failed search to a curve, then to nerves that are confirmed and undone;
 * the second stops a search midway.
 */
#include <QDialog>
#include <QLabel>
#include <QListWidget>
#include <QTest>
#include <QToolButton>
#include <filesystem>
#include <fstream>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/pages/Pages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"
#include "ai/runtime/Library.h"
#include "foundation/paths/folders.h"

namespace {

class Proposals : public testing::Test {
protected:
    // The skip macro returns from here, so without the library no window is made and the test body
    // does not run. The static object is built once and serves the later tests too.
    void SetUp() override {
        if (const auto library = ai::runtime::Library::Get(); !library) GTEST_SKIP() << library.error().text;
        kit::ForgetDialogs();
        static const Program program;
        RegisterPages();
        window.emplace(QSize(1366, 768), std::array{260, 260, 200}, 0.45);
    }
    TMainForm& Form() { return **window; }
    TItem3DCollection& Items() { return static_cast<TItem3DCollection&>(*Form().Item3DCollection); }
    TNerve* Nerve(TObjectType side) { return qobject_cast<TNerve*>(Items().GetObject3DSubtype(_NERVE_OBJECT, side)); }
    template <class T>
    T& Widget(const char* name) {
        return *Form().findChild<T*>(name);
    }
    void Open(TabWidgetTab tab) {
        Form().MainTabWidget->getTabButton(tab)->click();
        kit::Settle(4000);
    }
    // Looks among the children of the start button's own parent, so each start button must share
    // its parent with its cancel button.
    QWidget& CancelOf(const char* button) {
        return *Widget<QToolButton>(button).parentWidget()->findChild<QWidget*>("btnCancelFinding");
    }
    /// Presses a button and waits until what it does is done.
    void Find(const char* button) {
        Widget<QToolButton>(button).click();
        // The cancel button has to be showing before the wait below, which would otherwise end at
        // once.
        kit::Settle();
        EXPECT_TRUE(QTest::qWaitFor([&] { return !CancelOf(button).isVisible(); }, 400'000));
        kit::Settle(4000);
    }
    /// Millimetres from the farthest point to the line.
    double Farthest(const TCurve3D& curve, phantom::Line line, bool flat) {
        // Takes the nearest line point for each curve point and keeps the largest of these
        // distances: nearest distances of 1 and 2.5 give 2.5. A flat measure ignores height. A
        // curve without points gives 0, so a caller that cares must check the count itself.
        double farthest = 0;
        for (int i = 0; i < curve.GetPointCount(); ++i) {
            const MmPoint p = Form().Volume()->Convert3D_mm(curve.GetPoint(i));
            // An empty line leaves this value standing, which fails any sensible limit.
            double nearest = 1e9;
            for (const phantom::Point& q : line)
                nearest = std::min(nearest, std::hypot(p.v[0] - q[0], p.v[1] - q[1], flat ? 0 : p.v[2] - q[2]));
            farthest = std::max(farthest, nearest);
        }
        return farthest;
    }

    std::optional<OpenWindow> window;
};

TEST_F(Proposals, LeadToACurveAndToNervesThatWaitForTheUser) {
    kit::WhenOpen("showWarningDialog", [](QDialog& dialog) {
        for (QAbstractButton* const button : dialog.findChildren<QAbstractButton*>())
            if (button->text() == "Mandible") return button->click();
    });
    Open(TabWidgetTab::PanoramicCurve);

    // A broken model is told, and the next try finds a sound one.
    const std::filesystem::path folder = std::filesystem::path(getCADAssetDir()) / "models";
    std::filesystem::create_directories(folder);
    // The temporary stream closes at the end of the statement, so the file is complete before the
    // search reads it.
    std::ofstream(folder / "head.onnx") << "broken";
    QString told;
    kit::WhenOpen("showWarningDialog", [&](QDialog& dialog) {
        for (const QLabel* const label : dialog.findChildren<QLabel*>()) told += label->text();
        dialog.accept();
    });
    Find("btnAssisted");
    EXPECT_TRUE(told.contains("Failed to initialize AI model session.")) << told.toStdString();
    std::filesystem::remove_all(folder);

    Find("btnAssisted");
    const phantom::Truth truth = phantom::Head().Truth();
    auto* const curve = qobject_cast<TCPRCurve*>(Form().GetCurrentCPR());
    ASSERT_TRUE(curve);
    EXPECT_EQ(curve->GetPointCount(), 9);
    // The last point goes first: deleting point 0 before it would move the last one to index 7.
    curve->DeletePoint(8), curve->DeletePoint(0);  // they lie beyond the teeth
    EXPECT_LT(Farthest(*curve, truth.lowerArch, true), 3);
    kit::Save(Form(), "proposals-curve");

    Open(TabWidgetTab::Nerve);
    Find("btnDetectNerves");
    kit::Save(Form(), "proposals-nerves");
    TNerve *const right = Nerve(_RIGHT_NERVE_OBJECT), *const left = Nerve(_LEFT_NERVE_OBJECT);
    ASSERT_TRUE(right && left);
    // Staying below the radius means that no point of the nerve leaves the canal.
    EXPECT_LT(Farthest(*right, truth.rightCanal.centre, false), truth.rightCanal.radius);
    EXPECT_LT(Farthest(*left, truth.leftCanal.centre, false), truth.leftCanal.radius);
    EXPECT_TRUE(right->IsProposed() && left->IsProposed());
    EXPECT_FALSE(Widget<QToolButton>("btnDetectNerves").isEnabled());

    // Opened and finished is confirmed; the other side still waits.
    auto& list = Widget<QListWidget>("listWidgetNerve");
    for (int i = 0; i < list.count(); ++i) {
        // The row is matched by the name kept in its item data, so the order of the list does not
        // matter.
        if (list.item(i)->data(Qt::AccessibleTextRole) != right->GetName()) continue;
        kit::Click(*list.viewport(), list.visualItemRect(list.item(i)).center());
        break;
    }
    kit::Settle();
    Widget<QToolButton>("btnFinishDrawing").click();
    EXPECT_TRUE(!right->IsProposed() && left->IsProposed());
    // Undo must bring back the waiting state, not just the shape.
    Form().Undo();
    EXPECT_TRUE(right->IsProposed());
}

TEST_F(Proposals, AreCancelledWithinASecond) {
    Form().MainTabWidget->showLayoutAndNotify(TabWidgetTab::Nerve, _WIZARD_DRAW_NERVE_LAYOUT);
    kit::Settle(4000);
    Widget<QToolButton>("btnDetectNerves").click();
    // Events are still handled during this wait, so the search is under way when it is cancelled.
    QTest::qWait(1500);
    QElapsedTimer time;
    time.start();
    static_cast<QToolButton&>(CancelOf("btnDetectNerves")).click();
    // The wait allows more than the limit checked next, so a stop after 1.2 seconds ends the wait
    // normally and fails only on the time.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !CancelOf("btnDetectNerves").isVisible(); }, 5000));
    EXPECT_LT(time.elapsed(), 1000);
    EXPECT_FALSE(Nerve(_RIGHT_NERVE_OBJECT));
    EXPECT_TRUE(Widget<QToolButton>("btnDetectNerves").isEnabled());
}

}  // namespace
