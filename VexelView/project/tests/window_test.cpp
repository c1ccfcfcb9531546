/*
 * Drives whole planner windows through saving, loading, autosaving and switching of jaws, and
 * judges the outcome by the files written into a temporary folder. Plan fills a window from a
 * seed, Files turns a saved project into a comparable map, and ProjectWindow opens a window that
 * already has its project. Saving and loading may stop in a modal dialog that blocks the test, so
 * a NextDialog has to be created before the call that raises the dialog; it answers from a timer.
 * Windows that stand for separate sessions are kept in separate scopes, so that the earlier one is
 * gone before the next reads the same folder.
 */
#include <QAbstractButton>
#include <QDir>
#include <QDirIterator>
#include <QLabel>
#include <QLineEdit>
#include <QTimer>
#include <random>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/measure/TItem2D.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/project/CustomViewFile.h"
#include "VexelView/project/TPlannerProject.h"
#include "VexelView/project/TProjectAutoSave.h"
#include "VexelView/views/CustomViews.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/tests/openwindow.h"

namespace {

/// Draws a random plan into a window.
void Plan(TMainForm& form, unsigned seed) {
    // Everything random comes from this one generator in a fixed order, since braced lists
    // evaluate from left to right. The same seed therefore repeats the same plan, and inserting a
    // draw changes all that follows it.
    std::mt19937 random(seed);
    const auto within = [&](double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random);
    };
    const auto place = [&] { return VolumePoint{{within(40, 150), within(40, 150), within(20, 120)}}; };
    auto& items = dynamic_cast<TItem3DCollection&>(*form.Item3DCollection);
    TCPRCurve* const curve = AddCprCurve(form, "Mandible_CPR");
    // Seven points make an arch in the slice at height 50: x runs from 30 to 150, while y is 60 to
    // 65 at the middle point (i = 3) and 87 to 92 at both ends, where 3 * 3 * 3 = 27 is added.
    for (int i = 0; i < 7; ++i) curve->AppendPoint({{30.0 + 20 * i, 60 + 3.0 * (i - 3) * (i - 3) + within(0, 5), 50}});
    curve->EndDraw();
    // The remainder is 0 to 3 and the loop includes zero, so a plan has one to four implants. A
    // remainder of 2 gives "Implant 2", "Implant 1" and "Implant 0", which keeps names and guids
    // distinct.
    for (int i = int(random() % 4); i >= 0; --i) {
        TImplantInfo info;
        info.name = info.guid = "Implant " + std::to_string(i);
        info.diameter = within(3, 6), info.length = within(6, 16);
        TImplant* const implant = items.AddImplant(info);
        // The third component is fixed at 1, so the vector can't have zero length when it is
        // normalized, and the implant leans at most 45 degrees along either of the other axes.
        VolumeVector axis{{within(-1, 1), within(-1, 1), 1}};
        planner::Normalize(axis);
        implant->CreateImplantAt3DPoint(place(), axis);
    }
    TPinInfo pin;
    pin.name = "Pin C", pin.diameter = 2, pin.length = 12;
    items.AddPin(pin)->InitVtkHandle(place(), {{0, 1, 0}}, {});
    TNerve* const nerve = items.AddNerve();
    nerve->SetPoints({place(), place(), place(), place()});
    nerve->EndDraw();
    const IxPlannerView* const axial = form.FindPresenterWindow(TImageType::Axial, true)->GetMainWidgetVTK();
    // A distance takes two points, an angle and a region three. The height is drawn once per
    // measurement so that all its points lie in one axial slice, matching the axial widget that
    // owns it.
    for (const TObjectType type : {_DISTANCE_OBJECT, _ANGLE_OBJECT, _ROI_OBJECT}) {
        auto& measure = dynamic_cast<TItem2D&>(*form.Item2DCollection->AddObject(type));
        measure.SetOwnerWidget(axial);
        const double height = within(20, 120);
        for (int i = type == _DISTANCE_OBJECT ? 2 : 3; i > 0; --i)
            measure.Points().push_back({{within(40, 150), within(40, 150), height}});
        measure.EndDraw();
    }
}

/// All files of a project by suffix, without what tells the time.
std::map<QString, QByteArray> Files(const QString& folder, const QString& name) {
    std::map<QString, QByteArray> files;
    QDirIterator each(folder, {"*"}, QDir::Files, QDirIterator::Subdirectories);
    while (each.hasNext()) {
        const QString path = QDir(folder).relativeFilePath(each.next());
        // The dot keeps longer names out: for "plan" the file "plan.pr" counts, but
        // "plan_autosave.pr" doesn't. The path is relative to the folder, so files below a
        // directory count only if that directory's name begins this way.
        if (!path.startsWith(name + '.')) continue;
        QFile file(each.filePath());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        // The key is what follows the name, ".pr" for "first.pr", so that two projects of
        // different names can be compared entry by entry. The entry exists even if every line of
        // the file is left out below.
        QByteArray& content = files[path.mid(name.size())];
        while (!file.atEnd()) {
            const QByteArray line = file.readLine();
            if (!line.contains("PROJECT_MODIFIED_") && !line.contains("CHECKSUM_PR\""))
                content += QByteArray(line).replace(name.toUtf8(), {});  // the order tells it
        }
    }
    return files;
}

/// A window on a study whose project lies in `folder`.
struct ProjectWindow : OpenWindow {
    // The base is built first, so the window exists when the project is given a reference to it.
    // SetProject comes last because it needs the project in place.
    explicit ProjectWindow(const QString& folder, const QString& name = {})
        : OpenWindow({1366, 768}, {60, 60, 40}, 2), Keeper(new TPlannerProject(**this)) {
        (*this)->Project.reset(Keeper);
        (*this)->SetProject(folder, name);
    }
    // Not owned: the window's Project deletes it. It stays usable until the window goes or its
    // Project is replaced, and offers the planner's own type to code such as TProjectAutoSave.
    TPlannerProject* Keeper;
};

/// Presses a button of the next dialog and keeps what it said.
class NextDialog {
public:
    // Polls every 100 ms for a modal dialog, which works because such a dialog runs an event loop
    // of its own while the tested call waits. Button texts must match exactly. A non-empty `typed`
    // goes into the first line edit found, so the dialog must then have one.
    explicit NextDialog(const QString& button, const QString& picture = {}, const QString& typed = {}) {
        QObject::connect(&m_timer, &QTimer::timeout, [=, this] {
            QWidget* const dialog = QApplication::activeModalWidget();
            if (!dialog) return;
            // Stopped before anything is pressed: a click may open a further dialog, whose event
            // loop would otherwise fire this timer again. One object answers one dialog.
            m_timer.stop();
            if (!picture.isEmpty()) kit::Save(*dialog, picture);
            // The labels are read before the click, which may close the dialog and end their life.
            for (const QLabel* const label : dialog->findChildren<QLabel*>()) Text += label->text() + '\n';
            if (!typed.isEmpty()) dialog->findChild<QLineEdit*>()->setText(typed);
            for (QAbstractButton* const each : dialog->findChildren<QAbstractButton*>()) {
                if (each->text() == button) return each->click();
            }
            // Without the wanted button the dialog is still closed, so that the test fails with
            // the dialog's text instead of hanging in it.
            ADD_FAILURE() << "no button " << button.toStdString() << " in " << Text.toStdString();
            dialog->close();
        });
        m_timer.start(100);
    }
    // Empty until a dialog has been met, which also lets a test see whether the first dialog has
    // had its answer.
    QString Text;

private:
    // Ends with the object, and the connection with it, so an unused NextDialog can't press a
    // button in a dialog that comes after its scope.
    QTimer m_timer;
};

}  // namespace

// Saves a random plan as "first", loads it in a new window, saves that as "second" and compares
// the two. Whatever is lost or altered on the way in or out shows up as a difference. Both seeds
// use one folder, so the second round writes over the first.
TEST(Project, OpensAsItWas) {
    const Program program;
    RegisterPlannerPart("pages", 10, [](TMainForm& form) {
        form.MainTabWidget->addPage({.layout = _IMPLANT_LAYOUT, .reopened = PlannerPage::Reopened::WithCurve});
    });
    const QTemporaryDir folder;
    const QString path = folder.path() + '/';
    for (const unsigned seed : {1u, 2u}) {
        {
            OpenWindow window;
            window->Project = std::make_unique<TPlannerProject>(*window);
            window->SetProject(path, {});
            Plan(*window, seed);
            window->LayoutManager->SetLayoutType(_IMPLANT_LAYOUT);
            window->LayoutManager->SetDesktopView(_3D_CROSS_AXIAL);
            // The cast is unchecked and relies on the desktop view chosen just before having a 2D
            // window in first place. The width 3210 is looked for again after loading.
            static_cast<TPresenterWindow2D*>(window->LayoutManager->Windows()[0])->SetWindowWL({3210, 987});
            EXPECT_TRUE(window->Project->ShouldProjectBeSaved());
            ASSERT_TRUE(window->SaveProjectFile("first"));
            EXPECT_FALSE(window->Project->ShouldProjectBeSaved());
            kit::Save(*window, "project-saved");
        }
        OpenWindow window;
        window->Project = std::make_unique<TPlannerProject>(*window);
        window->SetProject(path, {});
        ASSERT_TRUE(window->Project->LoadProjectFile(path + "first.pr", {}));
        kit::Settle();
        kit::Save(*window, "project-opened");
        EXPECT_EQ(window->GetDesktopView(), _3D_CROSS_AXIAL);
        EXPECT_EQ(window->LayoutManager->Windows()[0]->GetWindowWL().Width, 3210);
        // Loading must not itself count as a change, or every opened project would ask to be
        // saved.
        EXPECT_FALSE(window->Project->ShouldProjectBeSaved());
        ASSERT_TRUE(window->SaveProjectFile("second"));
        const auto first = Files(path, "first"), second = Files(path, "second");
        // A lower bound on the number of files, since two empty maps would compare as equal.
        EXPECT_GE(first.size(), 4u);
        ASSERT_EQ(first.size(), second.size());
        // The sizes are equal here, so checking one direction is enough: a suffix that "second"
        // lacks makes at() throw, which fails the test as well.
        for (const auto& [name, content] : first) EXPECT_TRUE(second.at(name) == content) << name.toStdString();
    }
}

TEST(Project, SharesNamedViewsAndTellsMissingMeshes) {
    const Program program;
    const QTemporaryDir folder;
    const QString path = folder.path() + '/';
    const auto views = [](TMainForm& form) -> CustomViews& {
        return form.LayoutManager->Get3DWindow()->Widget3D()->GetCustomViews();
    };
    {
        ProjectWindow window(path);
        views(*window).Insert("Żuchwa", {{{0, 0, 1}}, {{0, 1, 0}}});
        TImplantInfo info;
        info.name = "46", info.manufacturerName = "Vanished", info.fileName = "lost.stl";
        dynamic_cast<TItem3DCollection&>(*window->Item3DCollection)
            .AddImplant(info)
            ->CreateImplantAt3DPoint({{20, 20, 20}}, {{0, 0, 1}});
        ASSERT_TRUE(window->SaveProjectFile("first"));
    }
    {
        // Saves its own view without having loaded "first". The two views expected further down
        // show that saving adds to the folder's shared views rather than replacing them.
        ProjectWindow window(path);  // which has never seen the others
        views(*window).Insert("Front", {{{0, 0, 1}}, {{0, 1, 0}}});
        ASSERT_TRUE(window->SaveProjectFile("second"));
    }
    ProjectWindow window(path);
    const NextDialog message("OK");
    EXPECT_TRUE(window->Project->LoadProjectFile(path + "first.pr", {}));
    // The implant names a manufacturer and mesh that the library lacks. Loading still succeeds,
    // and the message names both the implant and the manufacturer.
    EXPECT_TRUE(message.Text.contains("46: the library has no Vanished")) << message.Text.toStdString();
    EXPECT_EQ(views(*window).All().size(), 2u);
    // Cut to 20 bytes, the file exists but can't be read in full, which must be reported as
    // failure. A place with no such file counts as success with nothing to load.
    QFile(path + "CustomViews.cobd").resize(20);
    CustomViews fresh;
    EXPECT_FALSE(LoadCustomViews(path, fresh));
    EXPECT_TRUE(LoadCustomViews(folder.filePath("elsewhere"), fresh));
}

TEST(Project, AsksForANameAndBeforeReplacing) {
    const Program program;
    const QTemporaryDir folder;
    ProjectWindow window(folder.path() + '/');
    {
        // Nothing is typed, so the name that the dialog proposes is accepted.
        const NextDialog name("Save", "project-name");
        EXPECT_TRUE(window->SaveProjectFile());
    }
    EXPECT_EQ(window->ProjectName(), "Sample Patient_project1");
    /// Whether it was saved, and what was asked besides the name. Questions are declined.
    const auto save = [&](const QString& typed) {
        const NextDialog name("Save", {}, typed);
        std::unique_ptr<NextDialog> question;
        QTimer answered;
        // The second helper is created only after the first has read its dialog. Started together,
        // both would find the name dialog, and "Cancel" could be pressed there.
        QObject::connect(&answered, &QTimer::timeout, [&] {
            if (name.Text.isEmpty()) return;
            answered.stop();
            question = std::make_unique<NextDialog>("Cancel");
        });
        answered.start(20);
        const bool saved = window->SaveProjectFile();
        // Without a question the text is empty in both cases: the second helper was never created,
        // or it was created and met no dialog.
        return std::pair(saved, question ? question->Text : QString());
    };
    EXPECT_EQ(save({}), std::pair(true, QString())) << "the project's own name";
    ASSERT_TRUE(save("other").first);
    const auto before = Files(folder.path(), "Sample Patient_project1");
    EXPECT_FALSE(before.empty());
    // After saving as "other", the first name belongs to a different project on disk, so the same
    // name that passed without a question before must now raise one.
    const auto [saved, question] = save("Sample Patient_project1");
    EXPECT_FALSE(saved);
    EXPECT_TRUE(question.contains("overwrite")) << question.toStdString();
    EXPECT_EQ(Files(folder.path(), "Sample Patient_project1"), before);
}

TEST(Project, SaysWhenItCannotBeSaved) {
    const Program program;
    const QTemporaryDir folder;
    // Opening creates an empty plain file. The project's folder is then a path below that file,
    // where nothing can be created, so saving has to fail.
    QFile(folder.filePath("file")).open(QIODevice::WriteOnly);
    ProjectWindow window(folder.path() + "/file/");
    window->Item3DCollection->SetModified(true);
    const NextDialog message("OK");
    EXPECT_FALSE(window->SaveProjectFile("plan"));
    EXPECT_TRUE(message.Text.contains("Project was not saved!"));
    EXPECT_TRUE(window->Project->ShouldProjectBeSaved());
}

// One file of a saved project is renamed away. Loading still succeeds and keeps the curve, but
// names the missing file, and saving under the same name then asks first. Declining leaves what
// remains on disk as it was.
TEST(Project, OpensDamagedAndAsksBeforeReplacingIt) {
    const Program program;
    const QTemporaryDir folder;
    const QString path = folder.path() + '/';
    {
        ProjectWindow window(path);
        AddCprCurve(*window, "Mandible_CPR")->SetPoints({{{10, 10, 5}}, {{30, 20, 5}}, {{50, 10, 5}}});
        ASSERT_TRUE(window->SaveProjectFile("plan"));
    }
    ASSERT_TRUE(QFile::rename(path + "plan.pr.json", path + "away"));
    ProjectWindow window(path);
    {
        const NextDialog message("OK");
        EXPECT_TRUE(window->Project->LoadProjectFile(path + "plan.pr", {}));
        EXPECT_TRUE(message.Text.contains("plan.pr is missing")) << message.Text.toStdString();
    }
    EXPECT_TRUE(window->GetCurrentCPR());
    const auto before = Files(path, "plan");
    const NextDialog question("Cancel");
    EXPECT_FALSE(window->SaveProjectFile("plan"));
    EXPECT_EQ(Files(path, "plan"), before);
}

// Follows the autosave's name in the settings: set once a copy is written, cleared by the user's
// own save and again when the session ends. The copies of this session vanish then, while the file
// found at the start stays.
TEST(Project, IsSavedBesideItselfUntilTheSessionEndsWell) {
    const Program program;
    const QTemporaryDir folder;
    const QString path = folder.path() + '/';
    QFile(path + "plan_autosave.pr").open(QIODevice::WriteOnly);  // from a crash
    {
        ProjectWindow window(path);
        ASSERT_TRUE(window->SaveProjectFile("plan"));
        window->Volume()->StudyName = "study";
        // Declared after the window and therefore destroyed before it, while the project it was
        // given still exists.
        TProjectAutoSave autosave(*window.Keeper);
        autosave.triggerAutoSave();  // not due
        EXPECT_EQ(ReadStringSetting("Autosave", "ProjectName", {}), "");
        autosave.preformSave();
        // Waits for the writing to finish; Settle then lets pending events run, and only after
        // both is the setting checked.
        window.Keeper->FinishWriting();
        kit::Settle();
        EXPECT_EQ(window->ProjectName(), "plan");
        // "plan_autosave.pr" is already taken, so the copy gets the next number instead of
        // overwriting it.
        EXPECT_EQ(ReadStringSetting("Autosave", "ProjectName", {}), "plan_autosave_2");
        EXPECT_EQ(ReadStringSetting("Autosave", "StudyID", {}), "study");
        EXPECT_EQ(Files(path, "plan_autosave_2").size(), Files(path, "plan").size());
        EXPECT_TRUE(ReadPlan(path, "plan_autosave_2").Problems.isEmpty());
        // The user's own save is newer, also than one whose end nobody has heard of yet.
        autosave.preformSave();
        ASSERT_TRUE(window->SaveProjectFile("plan"));
        kit::Settle();
        EXPECT_EQ(ReadStringSetting("Autosave", "ProjectName", {}), "");
        // Work may go on from what a crash left, and under another name.
        for (const auto& [project, saved] : {std::pair("plan_autosave", "plan_autosave_2"), {"new", "new_autosave"}}) {
            window->SetProject(path, project);
            autosave.preformSave();
            window.Keeper->FinishWriting();
            kit::Settle();
            EXPECT_EQ(ReadStringSetting("Autosave", "ProjectName", {}), saved);
        }
    }
    EXPECT_EQ(ReadStringSetting("Autosave", "ProjectName", {}), "");
    EXPECT_TRUE(Files(path, "plan_autosave_2").empty());
    EXPECT_TRUE(Files(path, "new_autosave").empty());
    EXPECT_TRUE(QFile::exists(path + "plan_autosave.pr"));
    EXPECT_FALSE(Files(path, "plan").empty());
}

// Switches from a lower jaw project to the upper one and back. The first switch starts an unsaved
// project without the implant; the second returns to the saved one, now with American tooth
// numbers.
TEST(Project, GoesOnWithTheOtherJaw) {
    const Program program;
    const QTemporaryDir folder;
    ProjectWindow window(folder.path() + '/');
    // Used across both switches, so it relies on the window keeping the same collection object and
    // changing only its contents.
    auto& items = dynamic_cast<TItem3DCollection&>(*window->Item3DCollection);
    const auto curve = [&](const char* name, int jaw) {
        TCPRCurve* const added = AddCprCurve(*window, name);
        added->SetPoints({{{10, 10, 5}}, {{30, 20, 5}}, {{50, 10, 5}}});
        added->SetMaxilla_0_Mandibla(jaw);
    };
    curve("Mandible_CPR", -1);
    TImplantInfo info;
    info.name = info.guid = "46", info.diameter = 4, info.length = 10;
    items.AddImplant(info)->CreateImplantAt3DPoint({{20, 20, 20}}, {{0, 0, 1}});
    items.CurrentItem()->EndDraw();
    ASSERT_TRUE(window->SaveProjectFile("Smith"));

    ASSERT_TRUE(window->Project->SwitchProjectFile());
    EXPECT_EQ(window->ProjectName(), "Smith(Maxilla)");
    EXPECT_FALSE(items.FindItem("46"));
    EXPECT_TRUE(window->Project->ShouldProjectBeSaved());
    curve("Maxilla_CPR", 1);
    ASSERT_TRUE(window->SaveProjectFile("Smith(Maxilla)"));

    // Set before switching back, so that the implant saved as "46" must come back as "30", the
    // number of the same tooth in the American scheme.
    WriteIntegerSetting("MainSettings", "UseUSToothMap", 1);
    ASSERT_TRUE(window->Project->SwitchProjectFile());
    EXPECT_EQ(window->ProjectName(), "Smith");
    const auto* const tooth = dynamic_cast<const TPin*>(items.FindItem("30"));
    ASSERT_TRUE(tooth) << "the same tooth by its American number";
    EXPECT_FALSE(tooth->IsNerveChecked()) << "nobody traced it";
    EXPECT_FALSE(items.FindItem("Maxilla_CPR"));
    // A jaw in brackets is dropped whatever the flag says. A bare name gets the jaw opposite to
    // the flag: "A" with true, for the maxilla, becomes "A(Mandible)".
    for (const auto& [name, maxilla, other] : {std::tuple("A(Maxilla)", true, "A"),
                                               {"A(Mandible)", false, "A"},
                                               {"A", true, "A(Mandible)"},
                                               {"A", false, "A(Maxilla)"}})
        EXPECT_EQ(TPlannerProject::OppositeName(name, maxilla), other);
}

// A number after the last underscore is counted up, so "Smith_John_2" gives "Smith_John_3". Zero
// doesn't count as a copy number: "Smith_0" becomes "Smith_0_1", just as a name without a number
// gets "_1".
TEST(Project, NumbersItsCopies) {
    const std::pair<const char*, const char*> cases[] = {{"Smith_John", "Smith_John_1"},
                                                         {"Smith_John_2", "Smith_John_3"},
                                                         {"Smith_0", "Smith_0_1"},
                                                         {"Smith", "Smith_1"}};
    for (const auto& [name, copy] : cases) EXPECT_EQ(TPlannerProject::CloneName(name), copy);
}
