/*
 * Drives the object tree of a document through simulated mouse and key input and checks the
 * outcome in the document, its undo manager and the tree's model. The fixture puts two models and
 * one guide into a fresh document, so row 0 is the kind of the models and row 1 that of the guide,
 * while measurements, once there are some, come as row 2. Tests name cells by these positions, and
 * after a change to the document they settle the event loop before they click on or count the rows
 * that follow from it. Undo is called as often as a test expects steps, which checks how actions
 * are grouped.
 */
#include <gtest/gtest.h>
#include <vtkActor.h>
#include <vtkProperty.h>

#include <QApplication>
#include <QLineEdit>
#include <QMenu>
#include <QTemporaryDir>
#include <QTest>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/document/xReconstructionBase.h"
#include "VexelCAD/gui/objects/TAdvanceMaterialOptionsWidget.h"
#include "VexelCAD/gui/objects/TTreeListWidget.h"
#include "VexelCAD/library/tests/shapes.h"
#include "VexelCAD/views/menu/DesignMenu.h"
#include "foundation/Context.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Look.h"
#include "foundation/widgets/objecttree/TObjectsTreeListWidget.h"
#include "testing/kit/screen.h"

namespace {

// The three objects are added without an undo step, so the first step in a test's history is its
// own. The settling at the end lets the tree build its rows before the first click is aimed at
// them.
struct Tree : testing::Test {
    Tree() {
        InstallLook(*qApp);
        document.Create({});
        window.resize(500, 400);
        panel = new TObjectsTreeListWidget(&window, new TTreeListWidget);
        kit::Show(window, {500, 400});
        upper = Add("Upper scan", TCADObjectType::Model);
        lower = Add("Lower scan", TCADObjectType::Model);
        Add("Splint", TCADObjectType::Guide);
        kit::Settle();
    }
    // The panel goes first, as its tree observes the document. Deleting it here also takes it out
    // of the window's children, so the window doesn't delete it again.
    ~Tree() override {
        delete panel;
        document.Destroy();
    }
    // The bare pointer that is returned owns nothing. It holds only while the document, or
    // something else that shares the label, keeps it.
    xMeshLabel* Add(const QString& text, TCADObjectType type) {
        auto label = std::make_shared<xMeshLabel>(text, type, document.GetFirstAvailableObjectId(), MakeBall(10).get());
        document.AddVisualObject(label, false);
        return label.get();
    }
    // An object of -1 means the row of the kind itself. The point is in the viewport's
    // coordinates. Qt gives an empty rectangle for a row inside a folded parent, so the kind must
    // be unfolded before one of its objects is aimed at.
    QPoint Cell(int kind, int object, int column) const {
        ObjectTree& tree = *panel->Tree();
        QModelIndex row = tree.model()->index(kind, 0);
        if (object >= 0) row = tree.model()->index(object, 0, row);
        return tree.visualRect(row.siblingAtColumn(column)).center();
    }
    // The cell is looked up anew for each click, as the rows may have been rebuilt since the last
    // one. Settling afterwards lets the next lookup see the outcome.
    void Click(int kind, int object, int column) {
        kit::Click(*panel->Tree()->viewport(), Cell(kind, object, column));
        kit::Settle();
    }

    // Members are destroyed from the last to the first, so the window goes before the document and
    // the context outlives both.
    Context context;
    xDocument document{"", "", ""};
    QWidget window;
    TObjectsTreeListWidget* panel;
    xMeshLabel *upper, *lower;
};

}  // namespace

TEST_F(Tree, EyesShowAndHideOneObjectOrAllOfItsKind) {
    kit::Save(window, "object-tree");
    // Both scans start out visible, so this hides the lower one alone and leaves the kind partly
    // shown for the next click.
    Click(0, 1, TTreeListWidget::Eye);
    EXPECT_TRUE(upper->GetVisibility());
    EXPECT_FALSE(lower->GetVisibility());
    Click(0, -1, TTreeListWidget::Eye);  // a part of them was shown: now all are
    EXPECT_TRUE(lower->GetVisibility());
    Click(0, -1, TTreeListWidget::Eye);
    EXPECT_FALSE(upper->GetVisibility() || lower->GetVisibility());
    // One undo must bring back both scans: a click on the eye of a kind is one step, however many
    // objects it changes.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_TRUE(upper->GetVisibility() && lower->GetVisibility());
}

TEST_F(Tree, TheEyeOfASelectedObjectServesAllThatAreSelected) {
    const xMeshLabel* const third = Add("Third scan", TCADObjectType::Model);
    kit::Settle();
    Click(0, 0, TTreeListWidget::Name);
    // The control key adds the second scan to the selection. The third stays outside it, to show
    // where the effect of the eye ends.
    kit::Click(*panel->Tree()->viewport(), Cell(0, 1, TTreeListWidget::Name), Qt::LeftButton, Qt::ControlModifier);
    Click(0, 1, TTreeListWidget::Eye);
    EXPECT_FALSE(upper->GetVisibility() || lower->GetVisibility());
    EXPECT_TRUE(third->GetVisibility());
    // The third scan isn't selected, so its eye changes it alone. The upper one stays hidden from
    // the click before.
    Click(0, 2, TTreeListWidget::Eye);  // not one of them
    EXPECT_FALSE(upper->GetVisibility() || third->GetVisibility());
    // One step for each click on an eye: the first undo returns the third scan, the second returns
    // both selected ones together.
    ASSERT_TRUE(xDocument::GetUndoManager()->Undo() && xDocument::GetUndoManager()->Undo());
    EXPECT_TRUE(upper->GetVisibility() && lower->GetVisibility());
}

TEST_F(Tree, MeasurementsAreShownHiddenAndRemovedThere) {
    // As files may number them.
    xMeasures::Change({{.id = 0, .points = {{0, 0, 0}, {3, 4, 0}}}, {.id = 1, .points = {{0, 0, 0}, {1, 0, 0}}}},
                      xMeasures::Event::Added, {});
    // The new kind appears as row 2, behind models and guides. It is unfolded because the clicks
    // below aim at rows inside it.
    kit::Settle();
    panel->Tree()->expandAll();
    Click(2, 0, TTreeListWidget::Eye);
    EXPECT_FALSE(xMeasures::GetAll()[0].visible);
    EXPECT_TRUE(xMeasures::GetAll()[1].visible);
    const QAbstractItemModel& rows = *panel->Tree()->model();
    // Measurements and objects are numbered separately, so hiding the measurement with id 0 must
    // leave the eye of the first object checked.
    EXPECT_EQ(rows.index(0, TTreeListWidget::Eye, rows.index(0, 0)).data(Qt::CheckStateRole), Qt::Checked)
        << "objects are still seen";
    panel->Tree()->expandAll();
    Click(2, 1, TTreeListWidget::Name);
    QTest::keyClick(panel->Tree(), Qt::Key_Delete);
    ASSERT_EQ(xMeasures::GetAll().size(), 1u);
    // The first undo brings back the removed measurement, the second makes the hidden one visible
    // again.
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo() && xDocument::GetUndoManager()->Undo());
    EXPECT_TRUE(xMeasures::GetAll()[0].visible && xMeasures::GetAll().size() == 2);
}

TEST_F(Tree, DeleteRemovesWhatIsSelectedInOneStep) {
    Click(0, 0, TTreeListWidget::Name);
    kit::Click(*panel->Tree()->viewport(), Cell(1, 0, TTreeListWidget::Name), Qt::LeftButton, Qt::ControlModifier);
    upper->SetObjectEditingFlags(0);  // may not be removed
    // Another object arrives between selecting and deleting, so the rows change while the
    // selection has to last.
    Add("Another", TCADObjectType::Model);
    kit::Settle();
    kit::Save(window, "object-tree-selected");
    QTest::keyClick(panel->Tree(), Qt::Key_Delete);
    const auto names = [&] {
        QStringList found;
        for (const auto& object : document.GetVisualObjects()) found << object->GetName();
        return found.join(", ");
    };
    // Of the two selected objects only the splint is gone. The upper scan was selected too, but
    // its flags keep it, and it doesn't stop the other from being removed.
    EXPECT_EQ(names(), "Upper scan, Lower scan, Another");
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(document.GetVisualObjects().size(), 4u);
}

TEST_F(Tree, SearchingLeadsFromMatchToMatch) {
    auto* const field = panel->findChild<QLineEdit*>("objectsTreeSearch");
    // Gives the text of the first selected row, or an empty string when nothing is selected.
    const auto selected = [&] {
        const QModelIndexList rows = panel->Tree()->selectionModel()->selectedRows();
        return rows.isEmpty() ? QString() : rows.front().data().toString();
    };
    // Capitals find "Upper scan" as well, so case doesn't matter. Typing alone selects the first
    // match, and Return moves on to the next.
    QTest::keyClicks(field, "SCAN");
    EXPECT_EQ(selected(), "Upper scan");
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_EQ(selected(), "Lower scan");
    kit::Save(window, "object-tree-search");
    // There are two matches, so the search starts over from the first one here.
    QTest::keyClick(field, Qt::Key_Return);
    EXPECT_EQ(selected(), "Upper scan");
    // Kinds start unfolded, as other tests click on the splint without unfolding anything. The
    // search must therefore have folded this one, which holds no match.
    EXPECT_FALSE(panel->Tree()->isExpanded(panel->Tree()->model()->index(1, 0))) << "the splint's kind";
}

TEST_F(Tree, SortsObjectsWithinTheirKinds) {
    const QAbstractItemModel& rows = *panel->Tree()->model();
    // Sorting may move the kinds too, so the scans are found by their count: their kind has two
    // rows, that of the splint one. It is asked anew after each sort.
    const auto scans = [&] { return rows.rowCount(rows.index(0, 0)) == 2 ? 0 : 1; };
    const auto first = [&] { return rows.index(0, 0, rows.index(scans(), 0)).data().toString(); };
    panel->Tree()->SortModel(false);
    EXPECT_EQ(first(), "Upper scan");
    panel->Tree()->SortModel(true);
    EXPECT_EQ(first(), "Lower scan");
    // Row 0 is now the lower scan, though it was added second. Hiding it shows that the click goes
    // by the object behind the row and not by the order in the document.
    Click(scans(), 0, TTreeListWidget::Eye);
    EXPECT_TRUE(upper->GetVisibility() && !lower->GetVisibility()) << "rows still stand for their own objects";
}

TEST_F(Tree, ADragSetsTheOpacityInOneStep) {
    const QPoint middle = Cell(0, 0, TTreeListWidget::Opacity);
    // The opacity follows the place of the mouse across the cell, so letting go in the middle
    // gives about 0.5. Starting 10 pixels to the right makes it a real movement.
    kit::Drag(*panel->Tree()->viewport(), middle + QPoint(10, 0), middle);
    EXPECT_NEAR(upper->GetOpacity(), 0.5, 0.06);
    EXPECT_EQ(lower->GetOpacity(), 1);
    kit::Save(window, "object-tree-opacity");
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(upper->GetOpacity(), 1);
    // However many moves the drag consists of, they make one step, and nothing is left to undo
    // after it.
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
}

TEST_F(Tree, TheRightButtonOpensTheMenuOfAnObject) {
    kit::Click(*panel->Tree()->viewport(), Cell(0, 1, TTreeListWidget::Name), Qt::RightButton);
    // The menu is looked for once the click has returned, so it has to exist then as a child of
    // the tree.
    EXPECT_TRUE(panel->Tree()->findChild<QMenu*>("objectMenu"));
}

TEST_F(Tree, DesignsHaveAMenuOfTheirOwn) {
    // A minimal design that holds one object and reads and writes nothing. It keeps a bare
    // pointer, so the label must outlive it.
    struct Design : xReconstructionBase {
        Design(const QString& name, xVisualObject* own) : xReconstructionBase("Design"), object(own) { SetName(name); }
        bool ContainsObject(int id) const override { return id == object->GetId(); }
        bool ReadOnElement(QDomElement&, xLoadProject*) override { return true; }
        QDomElement WriteData(QDomDocument&, QDomElement& parent, xSaveProject*) override { return parent; }
        std::vector<xObjectsSubGroup> GetReconstructionObjects(bool) const override { return {{"Parts", {object}}}; }
        xVisualObject* object;
    };
    // Being static, it can be used by the lambda without a capture, and it stays valid if the
    // entry is called after this test.
    static QString offered;
    OfferDesignEntries([](QMenu&, xReconstructionBase& design) { offered = design.GetName(); });
    for (const auto& [name, object] : {std::pair("Crowns", upper), {"Bar", lower}}) {
        auto design = std::make_unique<Design>(name, object);
        // The number of designs so far serves as the id, which gives 0 for "Crowns" and 1 for
        // "Bar".
        design->SetId(int(document.GetReconstructions().size()));
        document.AddReconstruction(std::move(design), false);
    }
    // Builds the rows at once, so the designs can be looked up without settling first.
    static_cast<TTreeListWidget*>(panel->Tree())->LoadObjects();
    ObjectTree& tree = *panel->Tree();
    // By default, match stays among the rows of one level and stops at the first hit. One result
    // means that the design has a row at the top level.
    const QModelIndexList rows = tree.model()->match(tree.model()->index(0, 0), Qt::DisplayRole, "Bar");
    ASSERT_EQ(rows.size(), 1);
    kit::Click(*tree.viewport(), tree.visualRect(rows.front()).center(), Qt::RightButton);
    EXPECT_TRUE(tree.findChild<QMenu*>("designMenu") && !tree.findChild<QMenu*>("objectMenu"));
    EXPECT_EQ(offered, "Bar");
    // The designs point to the fixture's labels, so they are removed while those still exist.
    document.ClearReconstructions();
}

TEST_F(Tree, IsDraggedByItsTitleAndKeepsItsHeight) {
    const QTemporaryDir folder;
    // Opening the file for writing creates it. The settings of this test live in a folder that is
    // deleted at its end.
    ASSERT_TRUE(QFile(folder.filePath("options.ini")).open(QIODevice::WriteOnly));
    SetLocalSettingsPath(folder.path() + '/');
    InitSettingsEngine();
    auto* const title = panel->findChild<QWidget*>("objectsTreeTitle");
    // The tree is visible after this click, and that is the state which the drag below must not
    // change.
    kit::Click(*title, title->rect().center());
    ASSERT_TRUE(panel->Tree()->isVisible());
    const QPoint before = panel->pos(), grip = title->rect().center();
    kit::Drag(*title, grip, grip + QPoint(-60, 50));
    EXPECT_TRUE(panel->x() < before.x() && panel->y() > before.y());
    EXPECT_TRUE(panel->Tree()->isVisible()) << "a drag isn't a click";
    // The window is only 500 by 400, so a drag this far would carry the panel out if it weren't
    // held inside.
    kit::Drag(*title, grip, grip + QPoint(900, 900));
    EXPECT_TRUE(window.rect().contains(panel->geometry()));

    // Fills the tree with enough rows that its height can be reduced by 60 pixels.
    for (int i = 0; i < 20; ++i) Add("Further", TCADObjectType::Guide);
    kit::Settle();
    const int height = panel->Tree()->height();
    auto* const edge = panel->findChild<QWidget*>("objectsTreeEdge");
    kit::Drag(*edge, edge->rect().center(), edge->rect().center() - QPoint(0, 60), Qt::LeftButton, {}, 1);
    EXPECT_NEAR(panel->Tree()->height(), height - 60, 3);
    // A second panel that nobody has dragged must come up with the height that was set on the
    // first.
    TObjectsTreeListWidget other(&window, new TTreeListWidget);
    EXPECT_EQ(other.Tree()->height(), panel->Tree()->height());
    CloseSettingsEngine();
}

TEST_F(Tree, FollowsTheDocument) {
    ObjectTree& tree = *panel->Tree();
    ASSERT_EQ(tree.model()->rowCount(), 2);
    tree.collapse(tree.model()->index(0, 0));
    document.DeleteVisualObject(lower, true);
    kit::Settle();
    EXPECT_EQ(tree.model()->rowCount(tree.model()->index(0, 0)), 1);
    EXPECT_FALSE(tree.isExpanded(tree.model()->index(0, 0))) << "what was folded stays folded";
    // With the lower scan gone, these two are the last objects. An empty tree hides its whole
    // panel, and one undo is enough to show it again.
    document.DeleteVisualObjects({document.GetVisualObjects()[0].get(), document.GetVisualObjects()[1].get()}, true);
    kit::Settle();
    EXPECT_FALSE(panel->isVisible());
    EXPECT_TRUE(xDocument::GetUndoManager()->Undo());
    kit::Settle();
    EXPECT_TRUE(panel->isVisible());
}

TEST_F(Tree, MaterialsAreChangedForAllSurfacesUntilCancelled) {
    const auto material = TCurvatureRendering::Denture;
    const xColor own(0, 0, 1), base = GetMaterial(material).base;
    xMeshLabel* const third = Add("Painted", TCADObjectType::Model);
    for (xMeshLabel* const label : {lower, third}) label->SetCurvatureRendering(material, false);
    third->SetColor(own, false);
    const xColor before = upper->GetColor();
    // The dialog is given the upper scan only. The lower one and the painted one use the same
    // material already, to show what reaches surfaces outside the dialog.
    TAdvanceMaterialOptionsWidget dialog({upper}, &window);
    auto& params = *dialog.findChild<TAdvanceMaterialOptionsParams*>();
    params.SetMaterialSelectedItemEmit(material, true);
    EXPECT_EQ(upper->GetColor(), base);
    // The values belong to the material and not to a surface, so the lower scan changes at once.
    // The painted one keeps its own colour.
    params.SetRealisticRenderingDiffuse(0.25f);
    EXPECT_FLOAT_EQ(lower->GetActor()->GetProperty()->GetDiffuse(), 0.25);
    EXPECT_EQ(third->GetColor(), own);
    const bool light = GetMaterial(material).physical;
    // Each way of rendering has its own values. Diffuse was changed in the one that was active at
    // first, ambient is changed in the other, so cancelling has to restore both.
    params.SetPhysicallyBasedRendering(!light);
    params.SetRealisticRenderingAmbient(0.75f);
    dialog.reject();
    EXPECT_EQ(GetMaterial(material).physical, light);
    EXPECT_EQ(ReadMaterial(material, !light).ambient, GetDefaultMaterial(material, !light).ambient);
    EXPECT_EQ(GetMaterial(material).diffuse, GetDefaultMaterial(material).diffuse);
    EXPECT_EQ(upper->GetColor(), before);
    EXPECT_EQ(upper->GetCurvatureRendering(), TCurvatureRendering::None);

    // Rejecting has only closed the dialog, so the same object serves for the accepted case, which
    // must keep the colour and leave one step to undo.
    params.SetMaterialSelectedItemEmit(material, true, true);
    dialog.accept();
    EXPECT_EQ(upper->GetColor(), base);
    ASSERT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(upper->GetColor(), before);
}
