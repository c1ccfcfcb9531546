/*
 * Follows surfaces from the plan into the CAD module and back. Most tests open the editor from the
 * scans page, change something and leave by a button: "nextButton" writes the changes to the plan,
 * "prevButton" asks and discards them. They then compare the plan's meshes, names and undo history
 * with what was there before. The last two tests look at the document shared by CAD pages and at
 * the type proposed when an object is exported to the plan.
 */
#include <vtkTransform.h>

#include <QApplication>
#include <QComboBox>
#include <QTimer>
#include <QToolButton>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/edit/TModelEditPanel.h"
#include "VexelCAD/library/volume/tests/arch.h"
#include "VexelCAD/tools/base/NewParts.h"
#include "VexelCAD/tools/repair/xMeshLabelUtils.h"
#include "VexelCAD/tools/repair/xRemoveSmallComponentsWidget.h"
#include "VexelView/cad/TExportToPlannerWidget.h"
#include "VexelView/cad/tests/use.h"
#include "VexelView/cad/xVexelCADPlanner.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/TNerve.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/project/TPlannerProject.h"
#include "VexelView/scans/Scans.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"

namespace {

void Register() {
    RegisterProject();
    RegisterScans();
    RegisterCadModule();
}

constexpr std::array<int, 3> voxels{100, 100, 80};

/// Opens the surface editor from the page of the scans and takes the loose pieces away.
void RemovePieces(TMainForm& form) {
    // A failed assertion in here leaves only this helper; the calling test goes on.
    Open(form, TabWidgetTab::DataImport);
    Press(form, "btnFilter");
    ASSERT_EQ(form.GetLayoutType(), _WIZARD_EDIT_STL_DATA_IMPORT);
    auto* const panel = form.findChild<TModelEditPanel*>();
    ASSERT_TRUE(panel);
    // The tool is chosen by its kind, as the panel does it, and its widget is fetched after the
    // events have settled.
    panel->GetParams().SetTool(xRemoveSmallComponentsWidget::Kind);
    kit::Settle();
    kit::Save(form, "surface-pieces");
    auto* const tool = dynamic_cast<xWidget*>(xDocument::GetInputMode()->GetToolWidget());
    ASSERT_TRUE(tool);
    // The method is called by name through Qt's meta-object, on the tool's last group of
    // parameters. A renamed method would still compile, so the result is checked.
    EXPECT_TRUE(QMetaObject::invokeMethod(tool->GetParams().back().mParams, "InvokeApply"));
    kit::Settle(20000);
}

}  // namespace

TEST(Surface, IsEditedAndComesBackWhereItWas) {
    Register();
    const Program program;
    const OpenWindow window({1366, 768}, voxels, 1.2);
    const auto scan = MakeArch({.triangles = 20'000, .loosePieces = 3});
    TSurface* const object = planmesh::Add(*window, *scan, "Anatomy", QColor(230, 220, 200));
    // The shift makes a lost or doubled transform visible when the edited mesh comes back.
    object->Move({{1, 2, 3}});
    // Reads the mesh from the plan on each call, in the patient's coordinates, so it can be
    // compared before and after.
    const auto mesh = [&] { return planmesh::InPatient(*object, *window->Volume()); };
    const auto before = mesh();

    RemovePieces(*window);
    kit::Save(*window, "surface-edited");
    int asked = 0;
    QTimer answer;
    // The question is modal and runs its own event loop inside `Press`, which doesn't return until
    // it is answered. A timer started beforehand therefore has to do it.
    answer.callOnTimeout([&] {
        QWidget* const question = QApplication::activeModalWidget();
        if (!question) return;
        ++asked;
        // It returns right after the click, since the dialog and its buttons may be gone by then.
        // A question without "Yes" is closed, so the test can't hang on it.
        for (QAbstractButton* const button : question->findChildren<QAbstractButton*>())
            if (button->text() == "Yes") return button->click();
        question->close();
    });
    answer.start(50);
    Press(*window, "prevButton");
    answer.stop();
    EXPECT_EQ(asked, 1);
    EXPECT_EQ(window->GetLayoutType(), _WIZARD_IMPORT_DATA);
    EXPECT_EQ(mesh()->GetHash(0), before->GetHash(0)) << "changes were discarded";

    RemovePieces(*window);
    Press(*window, "nextButton");
    EXPECT_EQ(window->GetLayoutType(), _WIZARD_IMPORT_DATA);
    kit::Save(*window, "surface-applied");
    const auto after = mesh();
    // Something must be gone, but less than a tenth: of 20'000 triangles, between 18'001 and
    // 19'999 may remain. Losing the arch instead of its loose pieces would fail here.
    EXPECT_LT(after->Triangles().size(), before->Triangles().size());
    EXPECT_GT(after->Triangles().size(), before->Triangles().size() * 9 / 10);
    const auto tree = before->polygon_tree();
    // Each remaining point has to lie within 0.001 of the old surface, which proves both the shape
    // and the place.
    for (const vec3f& p : after->Points()) ASSERT_LT(distance(tree->closest(p).point, p), 1e-3f);
    // A single step back restores the plan, so the whole edit is one entry of its history.
    window->Undo();
    EXPECT_EQ(mesh()->GetHash(0), before->GetHash(0));
}

TEST(Surface, ClosingAsksWhatBecomesOfChanges) {
    Register();
    const Program program;
    const OpenWindow window({1366, 768}, voxels, 1.2);
    const auto scan = MakeArch({.triangles = 5'000, .loosePieces = 3});
    TSurface* const object = planmesh::Add(*window, *scan, "Anatomy", Qt::white);
    const auto triangles = [&] { return planmesh::InPatient(*object, *window->Volume())->Triangles().size(); };
    const auto before = triangles();
    // Closes the window while a timer gives the answers in turn, and returns whether it really
    // closed. A question without the expected button is left open for the next tick; answers left
    // over mean that a question wasn't asked.
    const auto closeWith = [&](std::vector<QString> answers) {
        QTimer answer;
        answer.callOnTimeout([&] {
            QWidget* const question = QApplication::activeModalWidget();
            if (!question || answers.empty()) return;
            for (QAbstractButton* const button : question->findChildren<QAbstractButton*>())
                if (button->text() == answers.front()) {
                    // The answer is removed before the click, because the click can bring up the
                    // next question while it is still running, and the timer must then find the
                    // next answer.
                    answers.erase(answers.begin());
                    return button->click();
                }
        });
        answer.start(50);
        const bool closed = window->close();
        EXPECT_TRUE(answers.empty()) << "not asked";
        return closed;
    };
    RemovePieces(*window);
    // Cancelling leaves the editor open and the plan as it was.
    EXPECT_FALSE(closeWith({"Cancel"}));
    EXPECT_EQ(window->GetLayoutType(), _WIZARD_EDIT_STL_DATA_IMPORT);
    EXPECT_EQ(triangles(), before);
    // The plan, changed now, isn't saved yet.
    EXPECT_FALSE(closeWith({"Yes", "Cancel"}));
    // "Yes" to the first question has already brought the edit into the plan, although "Cancel" to
    // the second one kept the window open.
    EXPECT_LT(triangles(), before);
}

TEST(Surface, ItsPiecesBecomeObjectsOfThePlan) {
    Register();
    const Program program;
    const OpenWindow window({1366, 768}, voxels, 1.2);
    const auto scan = MakeArch({.triangles = 5'000, .loosePieces = 3});
    planmesh::Add(*window, *scan, "Anatomy", QColor(230, 220, 200));
    Open(*window, TabWidgetTab::DataImport);
    Press(*window, "btnFilter");
    window->findChild<TModelEditPanel*>()->GetParams().InvokeSplitIsolatedComponents();
    kit::Settle();
    kit::Save(*window, "surface-split");
    Press(*window, "nextButton");
    // The arch and its three loose pieces make four objects, beside the one surface that was
    // there: five in all.
    EXPECT_EQ(planmesh::All(*window).size(), 1u + 4u);
}

/// What "Mesh Boolean" and the like leave behind: a new object beside the edited ones, or none where one was.
TEST(Surface, NewAndDeletedObjectsReachThePlan) {
    Register();
    const Program program;
    const OpenWindow window({1366, 768}, voxels, 1.2);
    const auto scan = MakeArch({.triangles = 2'000});
    const auto add = [&](const QString& name) { return planmesh::Add(*window, *scan, name, Qt::white); };
    TSurface* const anatomy = add("Anatomy");
    TSurface* const other = add("Antagonist");
    // The nerve is no surface. It is here to show that it comes along into the CAD document
    // without being offered for editing.
    TNerve* const nerve = static_cast<TItem3DCollection&>(*window->Item3DCollection).AddNerve();
    nerve->SetSubType(_LEFT_NERVE_OBJECT);
    nerve->SetPoints({{{20, 20, 20}}, {{30, 22, 20}}, {{40, 25, 20}}});
    nerve->EndDraw();
    Open(*window, TabWidgetTab::DataImport);
    Press(*window, "btnFilter");

    xDocument& document = xVexelCADPlanner::Of(*window)->GetDocument();
    EXPECT_TRUE(std::ranges::any_of(document.GetVisualObjects(), [&](const auto& one) {
        return one->GetAuxiliary() && one->GetDisplayText() == nerve->GetDisplayText();
    })) << "a tool may take it from a jaw";
    // Objects of the plan and of the CAD document are matched by their display text and type, so
    // the names in this test must differ.
    const auto find = [&](const TSurface* object) {
        return document.GetVisualObjectByNameObjectType(object->GetDisplayText(), TCADObjectType::Model, false);
    };
    auto* const label = dynamic_cast<xMeshLabel*>(find(anatomy));
    ASSERT_TRUE(label && find(other));
    {
        // Everything until the end of this block belongs to one undo step of the CAD document, as
        // with a real tool.
        const xUndoStep step(xDocument::GetUndoManager().get(), "Boolean");
        vtkNew<vtkTransform> place;
        place->Translate(0, 0, 5);
        // The new part copies the label but needs an id of its own. It is moved by its transform
        // and not by its points, so the plan gets it right only if the transform is applied on the
        // way back.
        auto part = std::make_shared<xMeshLabel>(label, document.GetFirstAvailableObjectId());
        part->SetName("Union");
        part->SetTransform(place);
        document.AddVisualObject(part, true);
        document.DeleteVisualObject(find(other), true);
    }
    kit::Settle();
    auto* const chooser = window->findChild<QComboBox*>("chooser");
    // "Anatomy" and "Union" are left. The nerve isn't counted.
    EXPECT_EQ(chooser->count(), 2);
    EXPECT_GE(chooser->findText("Union"), 0);
    EXPECT_LT(chooser->findText("Antagonist"), 0);
    Press(*window, "nextButton");
    ASSERT_EQ(window->GetLayoutType(), _WIZARD_IMPORT_DATA);
    auto* const made = dynamic_cast<TSurface*>(window->Item3DCollection->FindItem("Union"));
    ASSERT_TRUE(made);
    double before[6], after[6];
    planmesh::InPatient(*anatomy, *window->Volume())->GetBounds(before);
    planmesh::InPatient(*made, *window->Volume())->GetBounds(after);
    // VTK orders bounds as xmin, xmax, ymin, ymax, zmin, zmax, so index 5 is the top, which the
    // transform raised by 5.
    EXPECT_NEAR(after[5] - before[5], 5, 1e-3);
    EXPECT_TRUE(other->IsDeleted());
    // After two steps back in the plan, both the new surface and the deletion are undone; what
    // holds after the first one isn't checked.
    window->Undo();
    window->Undo();
    EXPECT_TRUE(made->IsDeleted());
    EXPECT_FALSE(other->IsDeleted());
}

/// A part cut from a guide is as outdated as the guide, and turning a surface inside out is a change too.
TEST(Surface, PartsOfGuidesGrowOldWithThem) {
    Register();
    const Program program;
    const OpenWindow window({1366, 768}, voxels, 1.2);
    const auto scan = MakeArch({.triangles = 2'000});
    TSurface* const guide = planmesh::Add(*window, *scan, "Surgical Guide", Qt::white);
    guide->Record.Sources = "[{\"name\": \"46\", \"kind\": 1}]";  // an implant that is gone
    Open(*window, TabWidgetTab::DataImport);
    Press(*window, "btnFilter");
    auto* const label = dynamic_cast<xMeshLabel*>(xDocument::GetInstance()->GetVisualObjectByNameObjectType(
        guide->GetDisplayText(), TCADObjectType::Model, false));
    ASSERT_TRUE(label);
    // The guide names an implant that the plan doesn't have, and its export is already disabled
    // when it arrives in the editor.
    EXPECT_TRUE(label->GetDisableExport());
    // The part takes the guide's whole mesh, since only its origin matters here.
    AddPart(label, label->GetMesh(), "Cut");
    xMeshLabelUtils::FlipNormals(label);
    // Turning a surface inside out changes the order of corners and moves no point, so a triangle
    // is compared. It is read from the plan, which doesn't know of the flip until "nextButton".
    const ml::triangle_ids before = guide->GetPolyObjectVTK()->Mesh().Triangles().front();
    Press(*window, "nextButton");
    EXPECT_NE(guide->GetPolyObjectVTK()->Mesh().Triangles().front(), before);
    const auto all = planmesh::All(*window);
    ASSERT_EQ(all.size(), 2u);
    // The part must have inherited the guide's sources, or it would report no change.
    for (const TSurface* const part : all) EXPECT_EQ(sources::Changes(*part), QStringList("46"));
}

TEST(Pages, OfOneModeShareTheDocumentAndItsHistory) {
    Register();
    const Program program;
    const OpenWindow window({1366, 768}, voxels, 1.2);
    xVexelCADPlanner& cad = *xVexelCADPlanner::Of(*window);
    int loaded = 0;
    // Both pages get the same CAD mode, which is what makes them share a document.
    constexpr TLayoutType pages[] = {_WIZARD_CAD_CROWN_BRIDGE, _WIZARD_CAD_MODEL_BUILDER};
    for (const TLayoutType page : pages) {
        window->MainTabWidget->addPage({.layout = page, .cadMode = TMode::CAD_MODEL});
        cad.AddStep(page, {.loaded = [&] { ++loaded; }});
    }
    window->LayoutManager->SetLayoutType(pages[0]);
    xDocument& document = cad.GetDocument();
    auto label = std::make_shared<xMeshLabel>("Scan", TCADObjectType::Model, document.GetFirstAvailableObjectId(),
                                              MakeArch({.triangles = 2'000}).get());
    // Making an object doesn't count as a change; adding it to the document does.
    EXPECT_FALSE(cad.IsModified());
    document.AddVisualObject(label, true);
    EXPECT_TRUE(cad.IsModified());
    // Ten changes of page, beginning with the second one and ending on the first. Loading at each
    // visit would raise the count to 11 instead of 2.
    for (int i = 1; i <= 10; ++i) window->LayoutManager->SetLayoutType(pages[i % 2]);
    EXPECT_EQ(document.GetVisualObjects().front(), label);
    EXPECT_EQ(loaded, 2);
    EXPECT_TRUE(cad.IsModified());
    // The step was made before all these changes of page and can still be undone from the window.
    window->Undo();
    EXPECT_TRUE(document.GetVisualObjects().empty());
}

TEST(ExportToPlanner, ProposesTheScanOfThePlannedJawOrOfTheOther) {
    const Program program;
    const OpenWindow window({1366, 768}, {60, 60, 48}, 2);
    // The planned jaw is stored in the panoramic curve, so there has to be one.
    AddCurve(*window);
    constexpr TCADObjectType model{0}, upperJaw{156}, lowerJaw{157}, upperWaxup{158};
    struct Case {
        TCADObjectType type;
        bool upper;
        const char *forLower, *forUpper, *name = "Scan";
    };
    // A scan of the planned jaw is the anatomy, one of the other jaw the antagonist. With the
    // lower jaw planned, an upper scan gives "Antagonist"; with the upper one, "Anatomy". A plain
    // model goes by its jaw flag, a guide stays a guide, and in the fifth row the object's name
    // outweighs its jaw.
    const Case cases[] = {{upperJaw, true, "Antagonist", "Anatomy"},
                          {lowerJaw, false, "Anatomy", "Antagonist"},
                          {model, true, "Antagonist", "Anatomy"},
                          {upperWaxup, true, "Antagonist Waxup", "Waxup-Prosthesis"},
                          {lowerJaw, false, "Anatomy", "Anatomy", "Anatomy"},  // it came from there
                          {TCADObjectType::Guide, false, "Surgical Guide", "Surgical Guide"}};
    // Here -1 stands for the lower jaw and 1 for the upper one.
    for (const int planned : {-1, 1}) {
        FindCurrentCPR(*window->Item3DCollection)->SetMaxilla_0_Mandibla(planned);
        for (const Case& c : cases) {
            xMeshLabel object(c.name, c.type, 1, MakeBall(1, 2).get());
            object.SetMaxilla(c.upper);
            // The dialog is never shown, since it makes its proposal while it is constructed.
            const TExportToPlannerWidget dialog(*window, object);
            EXPECT_EQ(dialog.findChild<QComboBox*>("cmbObjectType")->currentText(),
                      planned > 0 ? c.forUpper : c.forLower)
                << int(c.type) << ' ' << c.upper;
        }
    }
}
