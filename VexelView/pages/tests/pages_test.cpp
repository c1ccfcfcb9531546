/*
 * Tests the planning pages by driving a real main window over a synthetic head whose anatomy is
 * known exactly. The fixture opens the window, draws curves from the known arches and turns points
 * of the head into clicks on views and charts. The tests then compare what the program placed, in
 * millimetres, with the true canals, gaps, teeth and bone, and check undo, collisions, notes,
 * density and markers. Two plain tests at the end need no main window: one for the chart's
 * numbers, one for grouping implant sizes by their sleeves.
 */
#include <QDialog>
#include <QDir>
#include <QGraphicsTextItem>
#include <QGraphicsView>
#include <QInputDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>
#include <algorithm>
#include <ranges>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/library/ImplantLine.h"
#include "VexelView/library/TSTLLibraryWizard.h"
#include "VexelView/pages/AutomaticImplants.h"
#include "VexelView/pages/BoneDensity.h"
#include "VexelView/pages/ChartPage.h"
#include "VexelView/pages/LibraryDialog.h"
#include "VexelView/pages/Pages.h"
#include "VexelView/pages/TImplantPlanningWizard.h"
#include "VexelView/pages/TImplantWizard.h"
#include "VexelView/pages/TMaxillaMandible.h"
#include "VexelView/pages/TPinView.h"
#include "VexelView/pages/TPinWizard.h"
#include "VexelView/pages/TTeethView.h"
#include "VexelView/pages/ToothPlace.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/widgets/TPButton.h"
#include "stllib/chooser/LibraryForm.h"
#include "testing/phantom/anatomy.h"

namespace {

// Worked out once and shared by the tests. The head is declared first because the truth is taken
// from it.
const phantom::Truth& Truth() {
    static const phantom::Head head;
    static const phantom::Truth truth = head.Truth();
    return truth;
}

// Opens a new main window for each test, while the program object is shared by all of them.
class PlanningPages : public testing::Test {
protected:
    PlanningPages() {
        // The asset library keeps to the home folder that it was first opened in.
        static const Program program;
        RegisterPages();
        // Opened in the body and not with the members, so that the program exists and the pages
        // are registered before the form is built.
        window.emplace(QSize(1366, 768), std::array{300, 300, 240}, 0.4);
    }
    TMainForm& Form() { return **window; }
    TItem3DCollection& Items() { return static_cast<TItem3DCollection&>(*Form().Item3DCollection); }

    // Takes millimetres of the head and returns the coordinates in which the volume, curves and
    // items work.
    VolumePoint At(const phantom::Point& p) { return Form().Volume()->Convertmm_3D(MmPoint::From(p.data())); }
    // Draws a finished curve through eleven points spread over the arch, both ends included: with
    // 101 arch points it takes 0, 10, 20 and so on up to 100. `raised` shifts it in millimetres
    // along z, before the conversion to volume coordinates.
    void DrawCurve(bool upper = false, double raised = 0) {
        TCPRCurve* const curve = AddCprCurve(Form(), upper ? "Maxilla_CPR" : "Mandible_CPR");
        const phantom::Line& arch = upper ? Truth().upperArch : Truth().lowerArch;
        for (std::size_t i = 0; i < 11; ++i) {
            phantom::Point p = arch[i * (arch.size() - 1) / 10];
            p[2] += raised;
            curve->AppendPoint(At(p));
        }
        curve->EndDraw();
    }
    void ClickTab(TabWidgetTab tab) {
        Form().MainTabWidget->getTabButton(tab)->click();
        kit::Settle();
    }
    // The chart has to be the scene that the named view shows, as its coordinates are mapped
    // through that view.
    void ClickPlace(const char* view, const JawChart& chart, const QString& name) {
        auto* const shown = Form().findChild<QGraphicsView*>(view);
        kit::Click(*shown->viewport(), shown->mapFromScene(chart.Centre(name)));
        kit::Settle();
    }
    /// Clicks where a view shows points of a line.
    void ClickAlong(const phantom::Line& line, std::size_t points, TImageType type) {
        auto* const view = dynamic_cast<xViewWidgetBase*>(Form().FindPresenterWindow(type, false)->GetMainWidgetVTK());
        // A failed assertion here leaves just this helper, not the test that called it.
        ASSERT_TRUE(view);
        for (std::size_t i = 0; i < points; ++i) {
            // Spreads the clicks over the line with both ends included, so at least two points are
            // needed to avoid dividing by zero.
            const DisplayPoint at = view->WorldToDisplay(At(line[i * (line.size() - 1) / (points - 1)]));
            // Display coordinates count from the bottom and widget coordinates from the top: in a
            // view 400 high, 0 becomes 399.
            kit::Click(*view, {int(at.v[0]), view->height() - 1 - int(at.v[1])});
            kit::Settle(500);
        }
    }
    // Finds a widget by its object name. The result is dereferenced unchecked, so the page that
    // owns it has to exist by then.
    template <class T>
    T& Widget(const char* name) {
        return *Form().findChild<T*>(name);
    }
    // Waits longer than after a click, so that the views have finished drawing before the picture
    // is taken.
    void Save(const char* name) {
        kit::Settle(4000);
        kit::Save(Form(), QString("pages-") + name);
    }

    std::optional<OpenWindow> window;
};

// Volume vectors count in voxels, so their length is multiplied by the spacing.
double Millimetres(const TRawData& volume, const VolumeVector& d) {
    return std::hypot(d.v[0], d.v[1], d.v[2]) * volume.GetDataSpacing();
}

}  // namespace

// Walks through the pages as a user would: curve, nerve, then pin. Each step works on what the one
// before it left behind.
TEST_F(PlanningPages, DrawTheCurveTheCanalAndAPin) {
    // The first visit asks for the jaw.
    kit::WhenOpen("showWarningDialog", [](QDialog& dialog) {
        for (QAbstractButton* const button : dialog.findChildren<QAbstractButton*>())
            if (button->text() == "Mandible") return button->click();
    });
    // The handler above has to be waiting before this click, as the page asks for the jaw when it
    // opens.
    ClickTab(TabWidgetTab::PanoramicCurve);
    kit::Settle(4000);
    ClickAlong(Truth().lowerArch, 9, TImageType::Axial);
    const auto* const curve = qobject_cast<TCPRCurve*>(Form().GetCurrentCPR());
    ASSERT_TRUE(curve);
    EXPECT_EQ(curve->GetPointCount(), 9);
    // The lower jaw is stored as -1, the upper one as 1.
    EXPECT_EQ(curve->GetMaxilla_0_Mandibla(), -1);
    Save("pano");

    ClickTab(TabWidgetTab::Nerve);
    Widget<QToolButton>("btnAddRightNerve").click();
    kit::Settle();
    // There it runs below the curve, and hasn't turned to its opening yet.
    const phantom::Line& canal = Truth().rightCanal.centre;
    // Takes the stretch from 60 to 80 percent of the canal. Of 100 points these are 60 to 79, and
    // the four clicks fall on 60, 66, 72 and 79.
    ClickAlong({canal.begin() + canal.size() * 6 / 10, canal.begin() + canal.size() * 8 / 10}, 4, TImageType::CPR);
    const auto* const nerve = qobject_cast<TNerve*>(Items().GetObject3DSubtype(_NERVE_OBJECT, _RIGHT_NERVE_OBJECT));
    ASSERT_TRUE(nerve);
    Save("nerve");
    ASSERT_EQ(nerve->GetPointCount(), 4);
    // The panorama has no depth, but the points lie in the canal.
    for (int i = 0; i < 4; ++i) {
        // Distance from one clicked point to a point of the canal's centre line; the smallest over
        // the whole line counts.
        const auto away = [&](const phantom::Point& p) {
            return Millimetres(*Form().Volume(), nerve->GetPoint(i) - At(p));
        };
        EXPECT_LT(std::ranges::min(canal | std::views::transform(away)), 0.8) << i;
    }
    Widget<QToolButton>("btnFinishDrawing").click();
    EXPECT_FALSE(nerve->IsDrawing());
    auto& list = Widget<QListWidget>("listWidgetNerve");
    // Choosing the finished nerve in the list takes up its drawing again.
    kit::Click(*list.viewport(), list.visualItemRect(list.item(0)).center());
    kit::Settle();
    EXPECT_TRUE(nerve->IsDrawing());

    ClickTab(TabWidgetTab::ImplantPlanning);
    Widget<QToolButton>("btnPinPlanning").click();
    kit::Settle();
    ClickPlace("pinWizardTeehView", Widget<TPinWizard>("pinWizard").Slots(), "Pin C");
    const auto* const pin = Items().FindItem("Pin C", _PIN_OBJECT);
    ASSERT_TRUE(pin);
    Save("pins");
    Form().Undo();
    // The same pointer is used after undo and redo, so an undone item has to stay in memory and
    // only be marked as deleted.
    EXPECT_TRUE(pin->IsDeleted());
    Form().Redo();
    EXPECT_FALSE(pin->IsDeleted());

    // Whoever only looks at the curve again moves nothing.
    const std::vector<VolumePoint> drawn = curve->Points();
    ClickTab(TabWidgetTab::PanoramicCurve);
    ClickTab(TabWidgetTab::Nerve);
    // Compared with a copy taken before the visit, since the pointer alone would show the changed
    // points too.
    EXPECT_EQ(curve->Points(), drawn);
}

// Checks for both jaws that the tip of a proposed pin ends inside the bone, whichever length is
// chosen.
TEST_F(PlanningPages, KeepPinsWithinTheJaw) {
    const phantom::Anatomy anatomy({});
    for (const bool upper : {false, true}) {
        DrawCurve(upper);
        ClickTab(TabWidgetTab::ImplantPlanning);
        Widget<QToolButton>("btnPinPlanning").click();
        for (const QString name : {"Pin A", "Pin D", "Pin G"}) {
            // Sends the chart's signal directly, which needs no view on screen to click into.
            emit Widget<TPinWizard>("pinWizard").Slots().addObject(name);
            const auto* const pin = qobject_cast<TPin*>(Items().FindItem(name, _PIN_OBJECT));
            ASSERT_TRUE(pin) << upper << name.toStdString();
            // Coming back to the first row shows that changing the type doesn't carry the tip out
            // of the bone.
            for (const int type : {0, 2, 0}) {  // a longer one, and back
                Widget<QListWidget>("pinTypeSelector").setCurrentRow(type);
                const MmPoint tip = Form().Volume()->Convert3D_mm(pin->GetPolyObjectVTK()->Bottom());
                const phantom::Vec at{tip.v[0], tip.v[1], tip.v[2]};
                // The anatomy's bone functions are negative inside the bone, so a value below zero
                // means that the tip is within it.
                EXPECT_LT(upper ? anatomy.UpperBone(at) : anatomy.LowerBone(at), 0) << upper << name.toStdString();
            }
            // Removed before the next slot is filled, so that each pin is checked alone.
            Items().DeleteItem(pin, true);
        }
        // The curve goes too, so that the second round works with the upper jaw's own.
        Items().DeleteItem(Form().GetCurrentCPR(), true);
    }
}

// A sleeve from outside the pin type's own list has to stay selected when the user leaves the pin
// and returns to it.
TEST_F(PlanningPages, ShowWhatAPinWearsAlsoWhenItIsForeignToItsType) {
    DrawCurve();
    ClickTab(TabWidgetTab::ImplantPlanning);
    Widget<QToolButton>("btnPinPlanning").click();
    auto& page = Widget<TPinWizard>("pinWizard");
    emit page.Slots().addObject("Pin A");
    auto* const pin = qobject_cast<TPin*>(Items().FindItem("Pin A", _PIN_OBJECT));
    ASSERT_TRUE(pin);
    auto& sleeves = Widget<QListWidget>("sleeveSelector");
    auto& all = Widget<QAbstractButton>("sleeveShowAll");
    EXPECT_FALSE(all.isChecked());
    QStringList own;
    // Remembers the sleeves offered for this type before the full list is shown.
    for (int row = 0; row < sleeves.count(); ++row) own << sleeves.item(row)->text();
    all.click();
    // Ends at the first sleeve that the short list lacked: with A and B before, and A, B and C
    // now, that is row 2.
    int foreign = 0;
    while (foreign < sleeves.count() && own.contains(sleeves.item(foreign)->text())) ++foreign;
    ASSERT_LT(foreign, sleeves.count());
    const QString chosen = sleeves.item(foreign)->text();
    sleeves.setCurrentRow(foreign);

    emit page.Slots().addObject("Pin D");
    // Going to another pin and back makes the page read its selectors from the first pin again.
    // The full list has to be switched on for that, or the foreign sleeve would have no row to
    // select.
    emit page.Slots().objectLeftClick(pin);
    EXPECT_TRUE(all.isChecked());
    ASSERT_TRUE(sleeves.currentItem());
    EXPECT_EQ(sleeves.currentItem()->text(), chosen);

    auto& eye = Widget<QToolButton>("sleeveVisibilityBtn");
    EXPECT_TRUE(eye.isChecked() && pin->GetSleevePolyObject());
    eye.click();
    EXPECT_FALSE(pin->GetSleevePolyObject());
    // An update has to take the hidden state from the pin and must not switch the sleeve back on.
    page.onUpdate();
    EXPECT_FALSE(eye.isChecked());
}

// Nerves need a finished curve, so their tab warns and returns to the drawing. Leaving for a page
// that needs none drops the unfinished curve instead.
TEST_F(PlanningPages, AskForACurveBeforeNervesAndForgetOneThatIsLeftAtItsFirstPoint) {
    ClickTab(TabWidgetTab::ImplantPlanning);
    // A single point makes no line, yet the curve already exists as an item that has to be cleaned
    // up.
    AddCprCurve(Form(), "Mandible_CPR")->AppendPoint(At(Truth().lowerArch.front()));
    ClickTab(TabWidgetTab::PanoramicCurve);
    ASSERT_TRUE(StartCPRDrawing(Form()));
    bool told = false;
    kit::WhenOpen("showWarningDialog", [&](QDialog& dialog) {
        told = true;
        dialog.accept();
    });
    ClickTab(TabWidgetTab::Nerve);
    EXPECT_TRUE(told);
    EXPECT_EQ(Form().GetLayoutType(), _WIZARD_DRAW_CPR_LAYOUT);
    // Still there after the warning, as the user may go on drawing it.
    EXPECT_TRUE(Form().GetCurrentCPR());
    ClickTab(TabWidgetTab::ImplantPlanning);
    EXPECT_FALSE(Form().GetCurrentCPR());
}

// Proposals have to find the ridge even when the curve runs through roots, crowns or the opposite
// jaw.
TEST_F(PlanningPages, FindGapsAtWhateverHeightTheCurveWasDrawn) {
    // Old marrow is as thin as fat.
    for (short& value : Form().Volume()->GetMainImageArray())
        if (value > -50 && value < 1000) value = -60;
    // From the roots of one jaw to those of the other.
    for (const double raised : {-8., -4., 0., 4., 8., 12.}) {
        for (const bool upper : {false, true}) {
            // Mirrored for the upper jaw, so that negative values lead towards the jaw's own roots
            // in both: -8 lowers the lower curve and lifts the upper one.
            DrawCurve(upper, upper ? -raised : raised);
            const auto* const curve = qobject_cast<TCPRCurve*>(Form().GetCurrentCPR());
            for (const phantom::GapTruth& gap : Truth().gaps) {
                // Numbers below 30 belong to the upper jaw; gaps of the other jaw are left to its
                // own curve.
                if ((gap.fdi < 30) != upper) continue;
                SCOPED_TRACE(testing::Message() << gap.fdi << ", curve raised by " << raised);
                const auto place = ProposeToothPlace(*Form().Volume(), *curve, gap.fdi);
                if (!place) {
                    // Records the failure and goes on, so that one run reports the other gaps and
                    // heights as well.
                    ADD_FAILURE();
                    continue;
                }
                EXPECT_LT(Millimetres(*Form().Volume(), place->Platform - At(gap.crest)), 2.5);
                // The axis has length 1 and points out of the bone, which is down in the upper
                // jaw. Above 0.9 it leans less than about 26 degrees from the vertical.
                EXPECT_GT(place->Axis.v[2] * (upper ? -1 : 1), 0.9);
            }
        }
    }
}

// For a tooth that is still there, the platform belongs at the bone around its neck and not on top
// of its crown.
TEST_F(PlanningPages, BeginAtTheBoneWhereAToothStillStands) {
    for (const double raised : {-6., 0., 4.}) {
        for (const bool upper : {false, true}) {
            DrawCurve(upper, upper ? -raised : raised);
            const auto* const curve = qobject_cast<TCPRCurve*>(Form().GetCurrentCPR());
            for (const phantom::ToothTruth& tooth : Truth().teeth) {
                // Leaves out the other jaw and the wisdom teeth: 37 is checked, 38 is not.
                if ((tooth.fdi < 30) != upper || tooth.fdi % 10 > 7) continue;
                SCOPED_TRACE(testing::Message() << tooth.fdi << ", curve raised by " << raised);
                // False is also the answer when the curve doesn't reach the tooth or no ridge is
                // found, so the proposal below has to exist as well.
                EXPECT_FALSE(IsToothMissing(*Form().Volume(), *curve, tooth.fdi));
                const auto place = ProposeToothPlace(*Form().Volume(), *curve, tooth.fdi);
                if (!place) {
                    ADD_FAILURE();
                    continue;
                }
                const VolumeVector away = place->Platform - At(tooth.cervix);
                // Height above the tooth's neck in millimetres, counted towards the crown in both
                // jaws. The platform may lie up to 1 mm above it and less than 6 mm below.
                const double up = away.v[2] * Form().Volume()->GetDataSpacing() * (upper ? -1 : 1);
                EXPECT_LT(up, 1);
                EXPECT_GT(up, -6);
            }
        }
    }
}

// Goes the whole way from a click on the chart through the library to an implant in the bone, then
// tries a cancelled choice and a collision.
TEST_F(PlanningPages, StandImplantsInTheGapsThatAreClicked) {
    DrawCurve();
    ClickTab(TabWidgetTab::ImplantPlanning);
    Save("implants-empty");
    auto& page = Widget<TImplantWizard>("implantWizard");
    int placed = 0;
    for (const phantom::GapTruth& gap : Truth().gaps) {
        // Only the lower curve is drawn, so the upper gaps have nothing to be placed along.
        if (gap.fdi < 30) continue;
        const QString tooth = QString::number(gap.fdi);
        ClickPlace("implantWizardTeethView", page.Teeth(), tooth);
        auto* const library = Form().findChild<LibraryDialog*>();
        // Stops here if the click opened no library, as the lines below use the dialog.
        ASSERT_TRUE(library && library->isVisible()) << gap.fdi;
        stllib::ChoiceNames names;
        names.manufacturer = names.abutmentManufacturer = "Generic [Imported]";
        names.model = "Conical Tapered", names.size = "4.0x10";
        names.abutmentModel = "Conical Straight", names.abutmentSize = "4.8x2";
        ASSERT_TRUE(library->Library().select(names));
        // One picture of the choice is enough, so the counter lets just the first round save it.
        if (placed++ == 0) Save("implants-choosing");
        library->Library().ui().btnApply->click();
        kit::Settle();
        const auto* const implant = qobject_cast<TImplant*>(Items().FindItem(tooth, _IMPLANT_OBJECT));
        ASSERT_TRUE(implant);
        EXPECT_EQ(implant->GetImplantInfo().entryName, "4.0x10");
        const VolumeVector off = implant->GetTopOfImplantPoint() - At(gap.crest);
        EXPECT_LT(Millimetres(*Form().Volume(), off), 2.5) << gap.fdi;
        const VolumeVector axis = implant->Pose().Axis;
        // For axes of length 1, a product above 0.94 means that they differ by less than about 20
        // degrees.
        EXPECT_GT(axis.v[0] * gap.axis[0] + axis.v[1] * gap.axis[1] + axis.v[2] * gap.axis[2], 0.94) << gap.fdi;
        EXPECT_NE(page.Teeth().getObjectStatus(tooth), ItemStatus::Free);
    }
    // Without this the test would pass even if the loop had found no gap in the lower jaw.
    EXPECT_GT(placed, 0);
    Save("implants");

    // A cancelled choice leaves the plan and the undo list as they were.
    const int count = Items().GetItemCount();
    ClickPlace("implantWizardTeethView", page.Teeth(), "45");
    Form().findChild<LibraryDialog*>()->Library().ui().btnCancel->click();
    kit::Settle();
    EXPECT_EQ(Items().GetItemCount(), count);
    EXPECT_EQ(page.Teeth().getObjectStatus("45"), ItemStatus::Free);

    // Two implants in one place: the chart shows both in red.
    auto* const first = static_cast<TImplant*>(Items().FindItem("36", _IMPLANT_OBJECT));
    // Relies on the loop above having placed both 36 and 46.
    auto* const second = static_cast<TImplant*>(Items().FindItem("46", _IMPLANT_OBJECT));
    const ItemPose pose = second->Pose();
    // The pose is changed between start and end, which makes the move a single step to undo.
    const int step = Form().StartUndoOperation(second, "Move");
    second->SetPose(first->Pose());
    Form().EndUndoOperation(step);
    // The pose was set directly and not by dragging, so the check and the page's update are called
    // by hand.
    Items().CheckForImplantCollisions(second);
    page.onUpdate();
    Save("collision");
    EXPECT_EQ(page.Teeth().getObjectStatus("36"), ItemStatus::Collision);
    EXPECT_EQ(page.Teeth().getObjectStatus("46"), ItemStatus::Collision);
    Form().Undo();
    EXPECT_EQ(second->Pose(), pose);
}

// Marks teeth for a batch, takes one of them off again and chooses an implant once for the rest.
TEST_F(PlanningPages, AddSeveralImplantsAtOnce) {
    DrawCurve();
    ClickTab(TabWidgetTab::ImplantPlanning);
    TTeethView& teeth = Widget<TImplantWizard>("implantWizard").Teeth();
    // Appending only marks a tooth as pending; nothing is placed until addObjects.
    for (const char* const tooth : {"36", "45", "46"}) emit teeth.appendObject(tooth);
    EXPECT_EQ(teeth.getObjectStatus("46"), ItemStatus::Pending);
    // On a pending tooth this signal removes the mark instead of starting an implant, so 36 and 46
    // remain.
    emit teeth.addObject("45");  // not that one after all
    emit teeth.addObjects();
    kit::Settle();
    TSTLLibraryWizard& library = Form().findChild<LibraryDialog*>()->Library();
    stllib::ChoiceNames names;
    names.manufacturer = "Generic [Imported]", names.model = "Conical Tapered", names.size = "4.0x10";
    ASSERT_TRUE(library.select(names));
    Save("several");
    library.ui().btnApply->click();
    for (const char* const tooth : {"36", "46"}) {
        const auto* const implant = qobject_cast<TImplant*>(Items().FindItem(tooth, _IMPLANT_OBJECT));
        ASSERT_TRUE(implant) << tooth;
        EXPECT_EQ(implant->GetImplantInfo().entryName, "4.0x10");
    }
    EXPECT_FALSE(Items().FindItem("45", _IMPLANT_OBJECT));
    // Two steps take back the two implants.
    Form().Undo();
    Form().Undo();
    EXPECT_FALSE(Items().FindItem("36", _IMPLANT_OBJECT) || Items().FindItem("46", _IMPLANT_OBJECT));
}

// Compares the gaps that the program finds with the true ones, then lets it fill them while
// keeping away from both canals.
TEST_F(PlanningPages, ProposeImplantsForTheGaps) {
    DrawCurve();
    ClickTab(TabWidgetTab::ImplantPlanning);
    QStringList gaps;
    for (const phantom::GapTruth& gap : Truth().gaps)
        if (gap.fdi > 30) gaps << QString::number(gap.fdi);
    QStringList found = FindPlannedTeeth(Form()).Gaps;
    // Wisdom teeth are taken out before comparing, so it doesn't matter whether they are reported
    // as gaps.
    found.removeAll("38"), found.removeAll("48");
    // Both lists are sorted, because only their contents are compared and not their order.
    found.sort(), gaps.sort();
    EXPECT_EQ(found, gaps);

    std::vector<TNerve*> nerves;
    for (const phantom::CanalTruth* const canal : {&Truth().leftCanal, &Truth().rightCanal}) {
        TNerve* const nerve = nerves.emplace_back(Items().AddNerve());
        // The phantom gives a radius, the nerve wants a diameter.
        nerve->SetDiameter(2 * canal->radius);
        std::vector<VolumePoint> line;
        // Twelve points from one end of the canal to the other; with 111 points in it, every tenth
        // is taken.
        for (std::size_t i = 0; i < 12; ++i) line.push_back(At(canal->centre[i * (canal->centre.size() - 1) / 11]));
        nerve->SetPoints(line);
        nerve->EndDraw();
    }
    LibraryDialog dialog(Items(), &Form());
    // What the library's panel shows and finds has no say in it.
    dialog.Library().ui().lineedit_search->setText("ball 2.0x15");
    const QStringList notes = PlaceImplantsAutomatically(Form(), dialog.Library(),
                                                         {gaps, "Generic [Imported]", "Conical Tapered", true, true});
    Form().Draw();
    Save("automatic");
    for (const phantom::GapTruth& gap : Truth().gaps) {
        if (gap.fdi < 30) continue;
        auto* const implant = qobject_cast<TImplant*>(Items().FindItem(QString::number(gap.fdi), _IMPLANT_OBJECT));
        // Prints the notes that the placing returned, which may tell why an implant is absent.
        ASSERT_TRUE(implant) << notes.join('\n').toStdString();
        EXPECT_EQ(implant->GetImplantInfo().modelName, "Conical Tapered");
        EXPECT_TRUE(implant->HasSleeve() && !implant->GetAbutmentInfo().IsEmpty());
        // Allows 5 mm where clicked implants have 2.5, as these also have to stay more than 1.9
        // from each canal.
        EXPECT_LT(Millimetres(*Form().Volume(), implant->GetTopOfImplantPoint() - At(gap.crest)), 5) << gap.fdi;
        for (const TNerve* const nerve : nerves) EXPECT_GT(implant->DistanceToCanal(*nerve), 1.9) << gap.fdi;
    }
}

// A note typed into the dialog has to reach the implant and the page's label, and a single undo
// has to clear it.
TEST_F(PlanningPages, KeepNotesBelowTheSleeveOfAnImplant) {
    DrawCurve();
    ClickTab(TabWidgetTab::ImplantPlanning);
    TImplantInfo info;
    info.name = "46", info.diameter = 4, info.length = 10;
    TImplant* const implant = Items().AddImplant(info);
    // Points along +z, which leads out of the bone in the lower jaw.
    implant->CreateImplantAt3DPoint(At(Truth().gaps.back().crest), {{0, 0, 1}});
    TSleeveInfo sleeve;
    sleeve.name = "Guide", sleeve.dExternal = 6, sleeve.lSleeve = 5;
    implant->SetSleeveParameters(sleeve);
    // The notes button works on the selected implant, so it is selected first.
    chartpage::Select(Form(), implant);
    kit::WhenOpen("QInputDialog", [](QDialog& dialog) {
        // Casting to a reference throws if another kind of dialog has opened, so a wrong one can't
        // go unnoticed.
        dynamic_cast<QInputDialog&>(dialog).setTextValue("Two-stage healing");
        dialog.accept();
    });
    Widget<QAbstractButton>("btnImplantNotes").click();
    EXPECT_EQ(implant->GetNote(), "Two-stage healing");
    EXPECT_EQ(Widget<QLabel>("lblImplantNotes").text(), "Two-stage healing");
    Form().Undo();
    EXPECT_EQ(implant->GetNote(), "");
}

// Density is measured only after the toolbar switches it on; the shown mean and the exported file
// are then checked.
TEST_F(PlanningPages, TellTheBoneDensityBesideImplants) {
    DrawCurve();
    ClickTab(TabWidgetTab::ImplantPlanning);
    const phantom::GapTruth& gap = Truth().gaps.back();
    TImplantInfo info;
    info.name = "46", info.diameter = 4, info.length = 10;
    TImplant* const implant = Items().AddImplant(info);
    implant->CreateImplantAt3DPoint(At(gap.crest), {{0, 0, 1}});
    EXPECT_FALSE(implant->IsBoneDensity());
    Form().UpperToolbar->setBoneDensity(true);
    ASSERT_TRUE(implant->IsBoneDensity());
    chartpage::Select(Form(), implant);
    // Measured directly and rounded to a whole number, the form in which the label's text is
    // searched for it.
    const QString mean = QString::number(Items().Bone->Measure(*implant).Mean, 'f', 0);
    const auto isTold = [&] {
        const auto labels = Form().findChildren<QLabel*>("boneDensityAverageLabel");
        // Several views may carry a label of this name; one that is visible and shows the mean is
        // enough.
        return std::any_of(labels.begin(), labels.end(),
                           [&](const QLabel* label) { return label->isVisible() && label->text().contains(mean); });
    };
    // Polls for up to 20 seconds and goes on as soon as a label shows the value.
    EXPECT_TRUE(QTest::qWaitFor(isTold, 20000));  // once the views stand still
    Save("density");

    QTemporaryDir folder;
    ASSERT_TRUE(static_cast<BoneDensity&>(*Items().Bone).Export(folder.filePath("bone.first.csv")));
    // The given name serves as a pattern: of bone.first.csv the part before the first dot stays,
    // and the implant's name follows it.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("bone_46.csv"));
}

// Teeth are picked in a dialog first, then each click in the 3D view sets a marker for the next
// name in line.
TEST_F(PlanningPages, MarkTeethForTheImplantsThatFollow) {
    DrawCurve();
    ClickTab(TabWidgetTab::ImplantPlanning);
    kit::WhenOpen("TMaxillaMandible", [](QDialog& dialog) {
        ASSERT_EQ(dialog.findChildren<QGraphicsView*>().size(), 1);  // the curve tells the jaw
        auto* const view = dialog.findChild<QGraphicsView*>("mandibleWidget");
        // The second click on 36 takes it off again, which leaves 46 and 45 in the order of their
        // clicks.
        for (const char* const tooth : {"36", "46", "45", "36"}) {  // 36 isn't wanted after all
            const auto& chart = *static_cast<const JawChart*>(view->scene());
            kit::Click(*view->viewport(), view->mapFromScene(chart.Centre(tooth)));
        }
        kit::Save(dialog, "pages-identify");
        dialog.findChild<QPushButton*>("okButton")->click();
    });
    Widget<QToolButton>("btnIdentifyTooth").click();
    ASSERT_EQ(Items().NamesLeft(), QStringList({"46", "45"}));

    auto& space =
        *dynamic_cast<xViewWidgetBase*>(Form().FindPresenterWindow(TImageType::View3D, false)->GetMainWidgetVTK());
    // The first click belongs to 46, the second to 45. Both are kept off the centre so that their
    // places can be told apart.
    for (const QPoint beside : {QPoint(-30, 40), QPoint(0, 40)}) {
        QTest::mouseMove(&space, space.rect().center() + beside);
        kit::Settle();
        // Taken before the second click, while one marker is still to be set.
        if (beside.x() == 0) Save("marking");
        kit::Click(space, space.rect().center() + beside);
        kit::Settle();
    }
    // With no names left, the marking mode has to end by itself.
    EXPECT_EQ(Items().GetMode(), TItem3DCollection::NoMode);
    const TToothMarker* const marker = Items().GetToothMarker("46");
    ASSERT_TRUE(marker && Items().GetToothMarker("45"));
    const DisplayPoint at = space.WorldToDisplay(marker->GetOrigin());
    // The marker for 46 has to appear where the first click was, 30 pixels left of the middle,
    // give or take 2.
    EXPECT_NEAR(at.v[0], space.width() / 2 - 30, 2);
    // Marked but still free, since a marker only prepares the place for an implant.
    EXPECT_EQ(Widget<TImplantWizard>("implantWizard").Teeth().getObjectStatus("46"), ItemStatus::FreeMarked);
}

/// Whoever reads across from a back tooth, or down from a front one, finds its own number.
TEST(ToothChart, NumbersStandBesideTheirTeeth) {
    // Pixmaps need a running application, so it is created before the charts.
    const Program program;
    for (const JawboneType jaw : {JawboneType::Maxilla, JawboneType::Mandible}) {
        const TTeethView chart(jaw);
        std::vector<std::pair<QString, QPointF>> numbers;
        // The chart also holds pictures; only text items of two characters are taken as tooth
        // numbers.
        for (const QGraphicsItem* const item : chart.items())
            if (const auto* const text = dynamic_cast<const QGraphicsTextItem*>(item);
                text && text->toPlainText().size() == 2)
                numbers.emplace_back(text->toPlainText(), text->sceneBoundingRect().center());
        ASSERT_EQ(numbers.size(), 16u);
        for (const auto& [name, at] : numbers) {
            // From the third tooth back only the height counts, as the number stands at the side.
            // For the two incisors it is the straight distance.
            const bool back = name.right(1).toInt() > 2;
            const auto away = [&, at = at](const QString& tooth) {
                const QPointF d = chart.Centre(tooth) - at;
                return back ? std::abs(d.y()) : std::hypot(d.x(), d.y());
            };
            for (const auto& [other, place] : numbers) {
                // Compares within one quadrant only: at the same height on the other side stands
                // the matching tooth, which would be just as near.
                if (other == name || other[0] != name[0]) continue;
                // A back number has to be more than twice as near to its own tooth: 5 away from
                // it, the next must be over 10 away. For front ones nearer is enough.
                EXPECT_LT((back ? 2 : 1) * away(name), away(other)) << name.toStdString() << other.toStdString();
            }
            EXPECT_TRUE(chart.sceneRect().contains(at));
        }
    }
}

// Sizes of nearly equal diameter share one sleeve group, which has to suit the widest sleeve and
// the shortest distance among them.
TEST(AutomaticImplants, LeaveRoomForTheSleevesThatTheirDrillsNeed) {
    // Sleeves here are 5 mm long and stand 4 mm above the implant unless their drills demand
    // otherwise.
    const auto size = [](double diameter, double length, float outer, const char* drills) {
        TSleeveInfo sleeve;
        sleeve.dExternal = outer;
        sleeve.lSleeve = 5;
        sleeve.distanceFromImplant = 4;
        sleeve.drillSizes = drills;
        return library::LineSize{{}, diameter, length, sleeve};
    };
    // A drill of 20 mm that stops in the sleeve leaves 20 - 10 - 5 mm above an implant of 10.
    const auto groups = GetSleeveGroups({size(4.5, 10, 6, ""), size(4, 10, 5, "0;20;25"), size(4.03, 12, 5.5f, "20"),
                                         library::LineSize{{}, 3.5, 10, {}}});
    // Of four sizes, 4 and 4.03 fall together, 4.5 stands alone and the one without a sleeve is
    // left out.
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_FLOAT_EQ(groups[0].implantDiameter, 4);
    EXPECT_FLOAT_EQ(groups[0].maxDiameter, 5.5f);
    // A drill of 20 leaves 20 - 12 - 5 = 3 mm above the implant of 12, less than the 5 mm above
    // that of 10, so 3 holds for the group.
    EXPECT_FLOAT_EQ(groups[0].minDistanceFromImplant, 3);
    // No drills are listed for 4.5, so its sleeve keeps the 4 mm that it came with.
    EXPECT_FLOAT_EQ(groups[1].minDistanceFromImplant, 4);
}
