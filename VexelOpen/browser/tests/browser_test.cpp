/*
 * Tests the browser's main window and two of its dialogs, checking what they show against what the
 * database holds. Each test gets a temporary home with its own settings and database folder, and a
 * small phantom scan as DICOM files. A stub takes the planner's place: its callbacks put what they
 * are given into static members that the tests read. SetUp prepares folders and settings; a test
 * calls Open once the database is as it wants it, and clicks reach the list through Item and
 * Click.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QApplication>
#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QQuickItem>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>

#include "VexelOpen/browser/edit/TEditStudyDialog.h"
#include "VexelOpen/browser/import/ImportReportDialog.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/PLManager.h"
#include "VexelOpen/browser/models/SortFilterModel.h"
#include "VexelOpen/browser/window/StudiesUtil.h"
#include "VexelOpen/browser/window/VexelOpen.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/importDir.h"
#include "foundation/Context.h"
#include "foundation/paths/Paths.h"
#include "foundation/paths/edition.h"
#include "foundation/settings/Settings.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/TStudy.h"
#include "foundation/widgets/Look.h"
#include "foundation/widgets/xProgressBarImpl.h"
#include "testing/kit/screen.h"
#include "testing/phantom/dicom.h"

namespace {

/// Days that pass through the patient list's scripts must stay the same days west of Greenwich too.
const bool isWest = qputenv("TZ", "America/New_York");

/// A planner whose user closes it at once.
struct Planner {
    // The callbacks capture nothing, so what they share with the tests has to be static. The
    // pointer turns null when the window is deleted, which is how a test sees that the planner was
    // closed.
    static inline QPointer<QWidget> window;
    static inline std::array<int, 3> dims{};
    static inline bool browserHidden = false;
    static inline QByteArray picture;  ///< saved while it is open: study, folder, file
    PlannerEntry entry;

    Planner() {
        entry.xCreate = [](short*, int* size, double*, double*, double*, int, int, char*, PlannerEntry::DataCallback,
                           int, QWidget* browser, auto...) {
            std::copy_n(size, 3, dims.begin());
            window = new QWidget;
            // Makes close() delete the window and thereby clear the pointer to it.
            window->setAttribute(Qt::WA_DeleteOnClose);
            window->show();
            // The delay gives the browser time to hide after this callback has returned. Its state
            // is read before the planner closes, because the browser comes back after that.
            QTimer::singleShot(50, window, [browser] {
                browserHidden = !browser->isVisible();
                window->close();
            });
            return 1;
        };
        entry.xSetImageData = [](auto...) { return 1; };
        // Saves at once, when the callback is handed over, so a test has to fill in the picture
        // before it opens a series.
        entry.xSetAddImageToDBCallback = [](PlannerEntry::TextCallback save) { return save(picture.data()); };
        entry.xDestroy = [] { return 1; };
        entry.xGetMainWindow = [] { return window.data(); };
    }
};

class Browser : public testing::Test {
protected:
    void SetUp() override {
        // The settings are opened from a copy in the temporary home, so what a test writes doesn't
        // reach the installed file.
        QFile::copy(getInstalledSettingsFile(), home.filePath("options.ini"));
        context.settings().SetFolder(home.path() + '/');
        ASSERT_TRUE(context.settings().Open());
        context.paths().setHome(home.path());
        context.paths().setDatabase(home.filePath("db"));
        InstallLook(*qApp);
        xProgressBar::InstallWindow();
        phantom::Volume volume;
        volume.grid.size = {32, 32, 8};
        // One value for each voxel of the grid: 32 * 32 * 8 = 8192.
        volume.voxels.assign(32 * 32 * 8, 100);
        ASSERT_TRUE(phantom::WriteDicom(source.path().toStdString(), volume));
    }
    // Apart from SetUp so that a test can fill the database first. It can be called again after
    // window.reset() to see what outlasts a window.
    void Open() {
        ASSERT_TRUE(database.initDom(home.filePath("db")));
        window = std::make_unique<VexelOpen>(database, [this] { return &planner.entry; });
        kit::Show(*window, {1366, 768});
    }
    /// The first visible item whose property is this.
    QQuickItem* Item(const QVariant& value, const char* property = "objectName") const {
        // Goes breadth first: items are taken from the front and their children put at the end, so
        // the item nearest to the root wins. Null means that no visible item matches, which tests
        // also use to show that something is hidden.
        QList<QQuickItem*> items{window->findChild<PatientList*>()->rootObject()};
        while (!items.isEmpty()) {
            QQuickItem* const item = items.takeFirst();
            if (item->isVisible() && item->property(property) == value) return item;
            items << item->childItems();
        }
        return nullptr;
    }
    void Click(const char* name) {
        const QQuickItem* const item = Item(name);
        ASSERT_TRUE(item) << name;
        // The item's middle in the coordinates of the whole scene, since the click goes to the
        // widget that shows the scene and not to the item.
        const QPointF middle = item->mapToScene({item->width() / 2, item->height() / 2});
        kit::Click(*window->findChild<PatientList*>(), middle.toPoint());
    }
    /// Presses a button of the dialog that comes next.
    void Answer(const char* button) {
        // Call this before the click that opens the dialog: a modal dialog runs its own event
        // loop, and the click returns after it is closed. The timer looks every 20 ms until a
        // modal dialog has the button, and then goes away, so it answers one dialog.
        auto* const timer = new QTimer(qApp);
        QObject::connect(timer, &QTimer::timeout, [timer, button] {
            QWidget* const dialog = QApplication::activeModalWidget();
            auto* const found = dialog ? dialog->findChild<QAbstractButton*>(button) : nullptr;
            if (!found) return;
            timer->deleteLater();
            found->click();
        });
        timer->start(20);
    }

    // Members are destroyed from the last to the first: the window goes before the database,
    // planner and context that it uses, and the temporary folders go at the end.
    const QTemporaryDir home, source;
    Context context;
    Planner planner;
    TDatabase database;
    std::unique_ptr<VexelOpen> window;
};

// Takes one study the whole way: import, opening in the planner, a picture saved from there, a
// deletion that is cancelled and one that is confirmed.
TEST_F(Browser, ImportsOpensAndDeletes) {
    Open();
    kit::Save(*window, "browser-empty");
    EXPECT_TRUE(Item("importFolderButton"));
    window->findChild<PatientList*>()->manager().sortFilterModel()->setFilterString("somebody else");
    ASSERT_TRUE(window->importSources({source.path()}));  // shown in spite of the search
    ASSERT_TRUE(Item("openSeriesButton"));
    kit::Save(*window, "browser-imported");
    // Midnight in UTC is still the evening before in New York, so a date that went through UTC
    // would show one day less.
    EXPECT_TRUE(isWest && Item("04/06/1972", "text"));

    const QString study = database.loadStudyData("*")[0].study_instance_UID, picture = home.filePath("shot.png");
    ASSERT_TRUE(QImage(8, 8, QImage::Format_RGB32).save(picture));
    // The middle field, the folder, is left empty.
    Planner::picture = (study + ",," + picture).toLocal8Bit();
    Click("openSeriesButton");
    // The window's pointer is null before the planner starts as well, so dims is asked first: it
    // is filled when xCreate has run. Then the planner must be gone and the browser back.
    ASSERT_TRUE(QTest::qWaitFor([&] { return Planner::dims[0] && !Planner::window && window->isVisible(); }, 20000));
    EXPECT_EQ(Planner::dims, (std::array<int, 3>{32, 32, 8}));
    EXPECT_TRUE(Planner::browserHidden);
    const auto* const list = window->findChild<PatientList*>();
    // The picture is stored in a series of its own, SavedImages, yet the list counts it as an
    // image and still shows one series.
    EXPECT_EQ(list->imageCount(), 1);
    EXPECT_EQ(list->seriesCount(), 1);
    EXPECT_TRUE(database.loadDataDom(study, "SavedImages", "shot.png"));

    // Cancelling comes first, while there is still a study that could be lost.
    Answer("cancelButton");
    Click("deleteStudyButton");
    kit::Settle();
    EXPECT_EQ(database.loadStudyData("*").size(), 1);
    Answer("okButton");
    Click("deleteStudyButton");
    ASSERT_TRUE(QTest::qWaitFor([&] { return database.loadStudyData("*").isEmpty(); }));
    kit::Settle();
    EXPECT_TRUE(Item("importFolderButton"));
    // Hidden entries count too, so a folder that was moved aside for deletion and then left there
    // would be found.
    EXPECT_TRUE(QDir(home.filePath("db/Storage")).isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot));
}

// Saves three files, each a second newer than the one before. "plan" alone brings no offer.
// "plan_autosave" is then the newest and is offered once. "other" is newer again, so the count
// stays at 1.
TEST_F(Browser, OffersABackgroundSaveWhileNothingIsNewer) {
    Open();
    ASSERT_TRUE(window->importSources({source.path()}));
    const QString study = database.loadStudyData("*")[0].study_instance_UID;
    const QDir projects(home.filePath("db/Storage/" + study + "/Projects"));
    ASSERT_TRUE(projects.mkpath("."));
    int offers = 0;
    QTimer later;
    QObject::connect(&later, &QTimer::timeout, [&] {
        // close() returns true when the question closes, which adds 1. The count runs on over the
        // passes, so the expected numbers are totals.
        if (QWidget* const question = QApplication::activeModalWidget()) offers += question->close();
    });
    later.start(20);
    // The times are set by hand because files written one right after the other could get the same
    // one.
    QDateTime time = QDateTime::currentDateTime().addDays(-1);
    for (const auto& [saved, expected] : {std::pair("plan", 0), {"plan_autosave", 1}, {"other", 1}}) {
        QFile summary(projects.filePath(saved + QString(".mobile.json")));
        time = time.addSecs(1);
        ASSERT_TRUE(summary.open(QFile::WriteOnly) && summary.setFileTime(time, QFile::FileModificationTime));
        // Written anew in each pass, since the check empties the project's name whether it made an
        // offer or not.
        WriteStringSetting("Autosave", "StudyID", study);
        WriteStringSetting("Autosave", "ProjectName", "plan_autosave");
        window->checkProjectAutoSave();
        EXPECT_EQ(offers, expected) << saved;
        EXPECT_EQ(ReadStringSetting("Autosave", "ProjectName", {}), "");
    }
}

TEST_F(Browser, DeletesNothingWhileTheListsCantBeWritten) {
    Open();
    ASSERT_TRUE(window->importSources({source.path()}));
    const QString study = database.loadStudyData("*")[0].study_instance_UID;
    // Opens the same folder again without the right to write. The deletion has to fail before it
    // touches the study's files.
    ASSERT_TRUE(database.initDom(home.filePath("db"), TDatabase::Access::ReadOnly));
    EXPECT_FALSE(StudiesUtil::deleteStudy(database, study));
    EXPECT_TRUE(QFile::exists(home.filePath("db/Storage/" + study)));
    // Joined to db/Storage/, these would name Storage itself or something outside of it, so none
    // of them can be a study.
    for (const char* id : {"", ".", "..", "../db"}) EXPECT_FALSE(StudiesUtil::deleteStudy(database, id)) << id;
}

TEST_F(Browser, OffersNothingThatADiscRefuses) {
    Open();
    ASSERT_TRUE(window->importSources({source.path()}));
    kit::Settle();
    // The buttons are there while the database can be written, which gives their absence further
    // down a meaning.
    EXPECT_TRUE(Item("deleteStudyButton") && Item("addPatientButton"));
    // The window works on this database object, so it goes before the object is opened in another
    // way.
    window.reset();
    ASSERT_TRUE(database.initDom(home.filePath("db"), TDatabase::Access::ReadOnly));
    window = std::make_unique<VexelOpen>(database, [this] { return &planner.entry; });
    kit::Show(*window, {1366, 768});
    kit::Save(*window, "browser-disc");
    EXPECT_TRUE(Item("openSeriesButton"));
    for (const char* name : {"deleteStudyButton", "addPatientButton", "searchInput", "multipleSelectionButton"})
        EXPECT_FALSE(Item(name)) << name;
}

TEST_F(Browser, EditsOnlyWhatTheUserChanges) {
    TStudy study;
    study.patient_name = "Novak^Ana";
    study.patient_dob = "19800215";
    study.study_ref_phy_name = "Berg^Karl";
    const QList<TDoctorInfo> doctors = {{QUuid::createUuid(), "Dr. Lind"}};
    // Fills in the dialog, presses OK and returns the dialog's study. Null leaves a field
    // untouched, while an empty birth date clears it.
    const auto edit = [&](const char* doctor, const char* birth) {
        TEditStudyDialog dialog(study, doctors);
        kit::Show(dialog, dialog.sizeHint());
        if (doctor) dialog.findChild<QComboBox*>("doctor")->setCurrentText(doctor);
        if (birth) dialog.findChild<QLineEdit*>("birthDate")->setText(birth);
        // A date that starts with 3 is the case of 31021980, the 31st of February. OK then brings
        // up a message, which has to be answered, and the dialog isn't accepted.
        if (birth && *birth == '3') Answer("okButton");
        dialog.findChild<QPushButton*>("okButton")->click();
        EXPECT_EQ(dialog.result() == QDialog::Accepted, !birth || *birth != '3');
        return dialog.study();
    };
    EXPECT_EQ(edit(nullptr, nullptr).patient_name, "Novak^Ana");
    EXPECT_EQ(edit(nullptr, nullptr).patient_dob, "19800215");
    // This physician isn't among the doctors offered, and the name must survive an OK that changed
    // nothing.
    EXPECT_EQ(edit(nullptr, nullptr).study_ref_phy_name, "Berg^Karl");
    EXPECT_EQ(edit("Dr. Lind", "").doctor_uuid, doctors[0].id);
    EXPECT_EQ(edit("Dr. Lind", "").patient_dob, "");
    // A typed name that no doctor has still gives an id, that of a new doctor.
    EXPECT_FALSE(edit("Dr. New", "16021980").doctor_uuid.isNull());
    EXPECT_TRUE(edit("Unassigned doctor", nullptr).study_ref_phy_name.isEmpty());
    EXPECT_EQ(edit(nullptr, "31021980").patient_dob, "19800215");
}

// Studies 1 and 2 belong to Lind, 3 to Abel and 4 to nobody. A higher number means a later import,
// as "2026010" + "4" is 20260104, so the expected choices follow from the dates: 4 of all the
// studies, 2 of Lind's.
TEST_F(Browser, KeepsToTheDoctorOfTheStudy) {
    const QString lind = QUuid::createUuid().toString(), abel = QUuid::createUuid().toString();
    ASSERT_TRUE(database.initDom(home.filePath("db")));
    DatabaseChange change;
    for (const QString& id : {lind, abel}) {
        DatabaseRow doctor;
        doctor.setKeyValue("doctor_uuid", id);
        doctor.setKeyValue("doctor_name", id == lind ? "Dr. Lind" : "Dr. Abel");
        change.addNodeToDocDom(doctor);
    }
    for (const auto& [study, doctor] : {std::pair("1", lind), {"2", lind}, {"3", abel}, {"4", QString()}}) {
        DatabaseRow row;
        row.setKeyValue("study_instance_UID", study);
        row.setKeyValue("import_date", QString("2026010") + study);
        row.setKeyValue("doctor_uuid", doctor);
        change.addNodeToStdDom(row);
    }
    ASSERT_TRUE(database.writeDom(change));
    WriteIntegerSetting("MainSettings", "MultipleDoctors", 1);
    Open();
    // Looked up at each use, because the window and its list are replaced halfway through.
    const auto list = [&] { return window->findChild<PatientList*>(); };
    const auto chosen = [&] { return list()->manager().selectedStudyId(); };
    EXPECT_EQ(chosen(), "4");
    list()->selectFirstFromDoctor(lind);
    EXPECT_EQ(chosen(), "2");
    // The user's own choice. It is what Lind's list comes back to in the next window, 1 in place
    // of the newer 2.
    list()->studyIdChangedByUser("1");
    list()->selectFirstFromDoctor({});
    EXPECT_EQ(chosen(), "");
    kit::Save(*window, "browser-doctors");
    // Selecting a study of another doctor moves the list to that doctor.
    list()->reloadAndSelectStudy("3");
    EXPECT_EQ(list()->manager().selectedDoctorId(), abel);

    window.reset();
    Open();
    list()->selectFirstFromDoctor(lind);
    EXPECT_EQ(chosen(), "1");
    change = {};
    change.removeDoctorDom(lind);
    ASSERT_TRUE(database.writeDom(change));
    // Lind is gone from the database, so after a reload no doctor is selected.
    list()->selectFirstFromDoctor(lind);
    list()->reloadAndSelectStudy({});
    EXPECT_EQ(list()->manager().selectedDoctorId(), "");
    // Without the split by doctors the choice is made from all studies again, and 4 is the newest.
    WriteIntegerSetting("MainSettings", "MultipleDoctors", 0);
    list()->updateStudiesGui();
    EXPECT_EQ(chosen(), "4");
}

TEST_F(Browser, TellsWhatAnImportRefused) {
    ImportReport report;
    report.images = 8;
    // Twelve files share one reason and the next has another, which makes 13 files but two entries
    // at the top level of the tree.
    for (int i = 0; i < 12; ++i)
        report.refused.push_back({QString("/media/disc/IMG%1").arg(i), "The file is damaged: its header ends early."});
    report.refused.push_back({"/media/disc/readme.txt", "This isn't an image that can be used."});
    ImportReportDialog dialog(report, nullptr);
    kit::Show(dialog, dialog.sizeHint());
    kit::Save(dialog, "import-report");
    EXPECT_EQ(dialog.findChild<QTreeWidget*>("refused")->topLevelItemCount(), 2);
    EXPECT_THAT(dialog.findChild<QLabel*>("summary")->text().toStdString(),
                testing::AllOf(testing::HasSubstr("8 images imported"), testing::HasSubstr("13 files not imported")));
}

}  // namespace
