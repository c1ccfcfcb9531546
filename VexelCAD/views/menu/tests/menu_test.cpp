/*
 * Drives the object menu, its commands, the shortcuts, the export and the turning of the view
 * through real widgets and a real document. The fixture fills a sandbox document with two equal
 * spheres, and Choose walks the menu by the texts of its entries. Modal dialogs block the call
 * that opens them, so timers set up beforehand fill them in and close them from within their own
 * event loop. Results are read from the document, from the undo history or from files in temporary
 * folders.
 */
#include <gtest/gtest.h>

#include <vtkFloatArray.h>
#include <vtkImageData.h>

#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QVBoxLayout>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xReconstructionBase.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/views/menu/ExportObjects.h"
#include "VexelCAD/views/menu/ObjectCommands.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelCAD/views/menu/ObjectShortcuts.h"
#include "VexelCAD/views/menu/RotateTo.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelCAD/views/xViewWidget.h"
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
            // The document holds the labels; these plain pointers are good only while it does.
            objects.push_back(label.get());
        }
        kit::Show(window, {400, 300});
    }
    ~Menu() override { document.Destroy(); }
    /// Names the way through the menus.
    void Choose(const QStringList& path) {
        ShowObjectMenu(objects, ObjectMenuPlace::Tree, window.mapToGlobal({10, 10}), &window);
        // The menu is a child of the window and still exists after the call that shows it, so it
        // can be found by its name.
        const QMenu* menu = window.findChild<QMenu*>("objectMenu");
        ASSERT_TRUE(menu);
        for (const QString& text : path) {
            const auto actions = menu->actions();
            const auto found = std::find_if(actions.begin(), actions.end(), [&](auto* a) { return a->text() == text; });
            ASSERT_NE(found, actions.end()) << text.toStdString();
            // An entry with a submenu leads one level down; one without is carried out.
            if ((*found)->menu())
                menu = (*found)->menu();
            else
                (*found)->trigger();
        }
        // Otherwise the next search by name could find this old menu.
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
    // One choice sets both the rendering and the colour, which the undo below has to bring back
    // together.
    Choose({"Material", "Tooth", "A2"});
    EXPECT_EQ(scan->GetCurvatureRendering(), TCurvatureRendering::ToothA2);
    EXPECT_NE(scan->GetColor(), color);
    Choose({"Transparency", "80%"});
    // 80% transparency leaves an opacity of 1 - 0.8 = 0.2. The second object is checked, to show
    // that the choice reaches beyond the first.
    EXPECT_NEAR(objects[1]->GetOpacity(), 0.2, 1e-9);
    ASSERT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(objects[0]->GetOpacity(), 1);
    ASSERT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(scan->GetCurvatureRendering(), TCurvatureRendering::None);
    EXPECT_EQ(scan->GetColor(), color);
    // Two choices, two undos and nothing left: neither choice made a step per object or per
    // property.
    EXPECT_FALSE(xDocument::GetUndoManager()->CanUndo());
}

TEST_F(Menu, MovesNothingThatADesignIsMadeOf) {
    // The least a design needs to exist: it claims one object by its id and leaves reading and
    // writing without effect.
    struct Design : xReconstructionBase {
        explicit Design(int held) : xReconstructionBase("Design", 54), object(held) { m_name = "Crowns"; }
        bool ContainsObject(int id) const override { return id == object; }
        std::vector<xObjectsSubGroup> GetReconstructionObjects(bool) const override { return {}; }
        bool ReadOnElement(QDomElement&, xLoadProject*) override { return true; }
        QDomElement WriteData(QDomDocument&, QDomElement& parent, xSaveProject*) override { return parent; }
        int object;
    };
    document.AddReconstruction(std::make_unique<Design>(objects[0]->GetId()), false);
    const auto any = [](const xVisualObject&) { return true; };
    // This tool changes the object, as is the default; the next one is said to change nothing and
    // so has to stay available.
    OfferObjectTool({TTool{990}, "Turn", any});
    OfferObjectTool({TTool{991}, "Look", any, false});
    for (xVisualObject* const object : objects) {
        ShowObjectMenu({object}, ObjectMenuPlace::Tree, window.mapToGlobal({10, 10}), &window);
        std::map<QString, bool> offered;
        // The search goes through submenus too, so it doesn't matter at which level an entry sits.
        for (const QAction* const action : window.findChild<QMenu*>("objectMenu")->findChildren<QAction*>())
            offered[action->text()] = action->isEnabled();
        // Only the first object belongs to the design.
        const bool isFree = object != objects[0];
        EXPECT_EQ(offered.at("Turn"), isFree);
        EXPECT_TRUE(offered.at("Look"));
        // The count is 1 for the held object, which gets the explanation, and 0 for the free one.
        EXPECT_EQ(offered.count("Only the steps of Crowns move or change it."), !isFree);
        delete window.findChild<QMenu*>("objectMenu");
    }
}

TEST_F(Menu, CopiesGetTheFirstFreeNumber) {
    // The first copy carries no number; counting starts with 2.
    EXPECT_EQ(objectcommands::Duplicate(*objects[0])->GetName(), "Scan Copy");
    xVisualObject* const second = objectcommands::Duplicate(*objects[0]);
    EXPECT_EQ(second->GetName(), "Scan Copy 2");
    EXPECT_EQ(objectcommands::Duplicate(*objects[0])->GetName(), "Scan Copy 3");
    // Frees number 2 while 3 is still taken, so the next copy must fill the gap instead of
    // becoming number 4.
    document.DeleteVisualObject(second, true);
    EXPECT_EQ(objectcommands::Duplicate(*objects[0])->GetName(), "Scan Copy 2");
}

TEST_F(Menu, SavesSeveralObjectsAsOne) {
    const int triangles = objects[0]->GetMesh()->GetNumberOfPolys();
    // Far enough apart that the spheres share no surface, so joining has nothing to take away and
    // the triangles simply add up.
    objects[1]->GetTransform()->Translate(20, 0, 0);
    const auto answer = [](const QString& name) {
        // Choosing the entry blocks until the dialog closes. A timer of 0 fires as soon as the
        // dialog's event loop runs, when it is the active modal widget.
        QTimer::singleShot(0, [name] {
            QWidget* const dialog = QApplication::activeModalWidget();
            dialog->findChild<QLineEdit*>("leName")->setText(name);
            dialog->findChild<QPushButton*>("okButton")->click();
        });
    };
    answer("Both");
    Choose({"Save As"});
    ASSERT_EQ(document.GetVisualObjects().size(), 3u);
    // A new object goes to the end of the list.
    const xVisualObject& made = *document.GetVisualObjects().back();
    EXPECT_EQ(made.GetName(), "Both");
    EXPECT_EQ(made.GetMesh()->GetNumberOfPolys(), 2 * triangles);
    double center[3];
    made.GetCenter(center, false);
    // Centres at 0 and 20 give a joint centre of 10. Had the shift been lost, both would lie at 0.
    EXPECT_NEAR(center[0], 10, 0.1) << "both stay where they are";
    ASSERT_TRUE(xDocument::GetUndoManager()->Undo());
    EXPECT_EQ(document.GetVisualObjects().size(), 2u);
}

TEST_F(Menu, MiddleClicksHideAndShowWhileAKeyIsHeld) {
    objectshortcuts::WatchKeys();
    const auto click = [&](int key, xVisualObject* object) {
        QTest::keyPress(&window, Qt::Key(key));
        // No modifiers are passed, so only what the event filter has seen can match.
        const bool used = objectshortcuts::Run(object, {});
        QTest::keyRelease(&window, Qt::Key(key));
        return used;
    };
    const auto shown = [&] { return std::pair(objects[0]->GetVisibility(), objects[1]->GetVisibility()); };
    EXPECT_FALSE(objectshortcuts::Run(objects[0], {})) << "no key is held: the view moves";
    // F4 hides all but the clicked object, and F1 then hides that one too, which makes two
    // batches.
    EXPECT_TRUE(click(Qt::Key_F4, objects[0]));
    EXPECT_EQ(shown(), std::pair(true, false));
    EXPECT_TRUE(click(Qt::Key_F1, objects[0]));
    EXPECT_EQ(shown(), std::pair(false, false));
    // Restoring works without an object under the mouse, and goes back one batch at a time: first
    // the object hidden by F1, then the one hidden by F4.
    EXPECT_TRUE(click(Qt::Key_F3, nullptr));
    EXPECT_EQ(shown(), std::pair(true, false));
    EXPECT_TRUE(click(Qt::Key_F3, nullptr));
    EXPECT_EQ(shown(), std::pair(true, true));
    // Both batches are used up, so the click reports that it did nothing.
    EXPECT_FALSE(click(Qt::Key_F3, nullptr));
    EXPECT_TRUE(click(Qt::Key_F2, objects[1]));
    EXPECT_EQ(objects[1]->GetOpacity(), 0.5);
}

TEST_F(Menu, ExportedObjectsNeverShareAFile) {
    // This name looks like a numbered "A". It would clash if the second "A" simply got the number
    // 1 appended.
    auto third = std::make_shared<xMeshLabel>("A_1", TCADObjectType::Generic, document.GetFirstAvailableObjectId(),
                                              Sphere(5, 20).get());
    for (xVisualObject* const object : objects) object->SetName("A");
    // The name that looks numbered comes last once and first once, since a clash may show in one
    // order only.
    for (const auto& order : {std::vector<xVisualObject*>{objects[0], objects[1], third.get()},
                              std::vector<xVisualObject*>{third.get(), objects[0], objects[1]}}) {
        QStringList files = ExportObjects::FilesOfMany("case.stl", ".stl", order);
        // The call returns how many entries it removed, so 0 means that all names differ.
        EXPECT_EQ(files.removeDuplicates(), 0) << files.join(' ').toStdString();
    }
}

TEST_F(Menu, ExportAsksOnceBeforeItReplacesFiles) {
    vtkNew<vtkImageData> texture;
    texture->SetDimensions(2, 2, 1);
    // 2 x 2 pixels of 3 bytes each make the 12 bytes filled below.
    texture->AllocateScalars(VTK_UNSIGNED_CHAR, 3);
    std::fill_n(static_cast<unsigned char*>(texture->GetScalarPointer()), 12, 200);
    vtkNew<vtkFloatArray> places;
    places->SetNumberOfComponents(2);
    // Each point of the mesh needs its own place in the picture; here all share the middle.
    for (int i = 0; i < objects[0]->GetMesh()->GetNumberOfPoints(); ++i) places->InsertNextTuple2(0.5, 0.5);
    static_cast<xMeshLabel*>(objects[0])->InitializeTexture(places, texture);

    const QTemporaryDir folder;
    QDir dir(folder.path());
    // Chooses the file, and answers the question, if there is one.
    const auto run = [&](const std::vector<xVisualObject*>& chosen, const char* answer) {
        QStringList questions;
        QTimer timer;
        // Looks every 20 ms at what is open, because it isn't known beforehand whether a question
        // follows the file dialog. The number of questions is part of what is tested.
        QObject::connect(&timer, &QTimer::timeout, [&] {
            QWidget* const dialog = QApplication::activeModalWidget();
            if (auto* const files = qobject_cast<QFileDialog*>(dialog)) {
                files->findChild<QLineEdit*>("fileNameEdit")->setText(dir.filePath("case.obj"));
                // Called through the base class, since QFileDialog makes its own accept protected.
                static_cast<QDialog*>(files)->accept();
            } else if (auto* const text = dialog ? dialog->findChild<QLabel*>("errorLbl") : nullptr) {
                questions << text->text();
                dialog->findChild<QPushButton*>(answer)->click();
            }
        });
        timer.start(20);
        ExportObjects::Run(chosen, ExportObjects::Format::Obj, &window);
        return questions;
    };
    const auto sizes = [&] {
        std::map<QString, qint64> all;
        for (const QFileInfo& file : dir.entryInfoList(QDir::Files)) all[file.fileName()] = file.size();
        return all;
    };

    // Once with the textured object alone, once with both.
    for (const auto& chosen : {std::vector{objects[0]}, objects}) {
        SCOPED_TRACE(chosen.size());
        // The folder is empty, so there is nothing to ask, and the cancel button is never pressed.
        EXPECT_EQ(run(chosen, "cancelButton"), QStringList());
        const auto written = sizes();
        // One file per object and two beside them: 3 for the single object, 4 for both.
        ASSERT_EQ(written.size(), chosen.size() + 2) << "with the picture and its material";
        QString picture;
        // Only the picture stays. The question must then come from a file whose name the user
        // never chose.
        for (const auto& [name, size] : written) name.endsWith(".jpg") ? void(picture = name) : void(dir.remove(name));
        const auto before = sizes();
        const QStringList asked = run(chosen, "cancelButton");
        ASSERT_EQ(asked.size(), 1);
        EXPECT_TRUE(asked[0].contains(picture)) << asked[0].toStdString();
        // Cancelling leaves the picture as it was and writes none of the other files.
        EXPECT_EQ(sizes(), before);
        // After consent everything is written again, with the same names and sizes as the first
        // time.
        EXPECT_EQ(run(chosen, "okButton").size(), 1);
        EXPECT_EQ(sizes(), written);
        // The second round has to start with an empty folder too.
        for (const auto& [name, size] : written) dir.remove(name);
    }
}

TEST_F(Menu, MillingProgramGetsUpperJawsTurnedOver) {
    const QTemporaryDir folder;
    const QDir dir(folder.path());
    QFile program(dir.filePath("Millbox.exe"));
    ASSERT_TRUE(program.open(QIODevice::WriteOnly));
    // A shell script under the name of the program: each start adds its first argument as a line
    // to the file "jobs" beside it. The test reads there how it was called.
    program.write("#!/bin/sh\necho \"$1\" >> \"$(dirname \"$0\")/jobs\"\n");
    program.close();
    program.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    xPolyData& upper = *objects[0]->GetMesh();
    // Stretches the upper half to twice its height. A plain sphere would look the same turned
    // over, and the test couldn't tell.
    for (ml::vec3f& p : upper.Points()) p.z *= p.z > 0 ? 2 : 1;
    upper.PointsModified();
    objects[0]->SetMaxilla(true);

    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        auto* const files = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        if (!files) return;
        // Two file dialogs come up: one that opens, for the place of the program, and one that
        // saves, for the meshes.
        const bool asksForProgram = files->acceptMode() == QFileDialog::AcceptOpen;
        files->findChild<QLineEdit*>("fileNameEdit")
            ->setText(asksForProgram ? folder.path() : dir.filePath("case.stl"));
        static_cast<QDialog*>(files)->accept();
    });
    timer.start(20);
    Choose({"Export and Open MillBOX", "New Blank"});
    QFile jobs(dir.filePath("jobs"));
    // The program runs on its own after the menu returns, so its file may not exist yet.
    ASSERT_TRUE(QTest::qWaitFor([&] { return jobs.exists() && QFileInfo(jobs).size() > 0; }));
    // Two objects mean two starts and so two lines. The file is opened afresh on each try to read
    // what has come in since.
    ASSERT_TRUE(QTest::qWaitFor([&] {
        jobs.close();
        return jobs.open(QIODevice::ReadOnly) && jobs.readAll().count('\n') == 2;
    }));
    // The last try has read to the end; without going back the text would be empty.
    jobs.seek(0);
    const QString started = jobs.readAll();
    // The first object opens the new job and the second joins it, each from a file of its own.
    EXPECT_TRUE(started.contains("NEWJOB=" + dir.filePath("case_G_Scan.stl"))) << started.toStdString();
    EXPECT_TRUE(started.contains("ADDTOEXISTINGJOB=" + dir.filePath("case_G_Splint.stl")));
    const auto written = xFileUtils::ReadMeshFile(dir.filePath("case_G_Scan.stl"));
    ASSERT_TRUE(written);
    // The mesh is turned within its own box, so the bounds don't change, and another check has to
    // show that it was turned at all.
    const double *const before = upper.GetBounds(), *const after = written->mesh->GetBounds();
    for (int i = 0; i < 6; ++i) EXPECT_NEAR(after[i], before[i], 1e-4);
    // The stretched half spreads its points over more height, so before turning their mean lies
    // below the middle of the box. Turned over, it lies above.
    const ml::vec3d mean(written->mesh->GetPointsCenter());
    EXPECT_GT(mean.z, (after[4] + after[5]) / 2) << "the long side shows down";
}

TEST(RotateTo, LooksStraightOntoAPlaneFromBothSides) {
    QWidget window;
    xDocument document("", "", "");
    xViewLayout* layout = nullptr;
    document.Create([&] {
        auto made = std::make_unique<xViewLayout>(&window, nullptr);
        // The document takes over the layout; this pointer stays for the test to reach the view.
        layout = made.get();
        return made;
    });
    (new QVBoxLayout(&window))->addWidget(layout->GetWidget());
    kit::Show(window, {400, 300});
    const xPolyDataPtr mesh = MakePolyData();
    vtkNew<vtkPoints> points;
    // The rectangle is tilted around the x axis: its slope runs along (0, 0.8, -0.6), which is at
    // right angles to (0, 0.6, 0.8), the normal used below. The 7 moves it away from the origin,
    // which must not matter.
    for (const auto& [x, y] : {std::pair(-9., -5.), {9., -5.}, {9., 5.}, {-9., 5.}})
        points->InsertNextPoint(x, 0.8 * y, -0.6 * y + 7);
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(std::vector<ml::triangle_ids>{{0, 1, 2}, {0, 2, 3}}));
    const xMeshLabel plane("Plane", objectcommands::ReferencePlane, 1, mesh.get());
    xViewWidget& view = *layout->GetViewWidget(TViewMode::View3D);
    double side[2];
    for (const bool flipped : {false, true}) {
        RotateTo(plane, flipped);
        // The camera moves over some time; its direction is read only once it has arrived.
        view.FinishGlide();
        // Both vectors have length 1, so the product is 1 or -1 when the view looks straight along
        // the normal.
        side[flipped] = ml::dot(ml::vec3d(view.GetCameraParams().direction), ml::vec3d(0, 0.6, 0.8));
        EXPECT_NEAR(std::abs(side[flipped]), 1, 1e-5);
    }
    // Opposite signs prove that flipping shows the other side. Which side comes first is left
    // open.
    EXPECT_LT(side[0] * side[1], 0);
    document.Destroy();
}
