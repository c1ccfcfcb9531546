/*
 * Runs the browser's models together on real files in a temporary folder, not on mocks. The
 * fixture writes three patients to the lists, loads them into the database object, and the tests
 * then look at the rows that the proxy shows. Changes on the disk or in the lists become visible
 * only after a reload or an update, so each test calls one before it checks. What is read in the
 * background is awaited with qWaitFor. Series are tested apart, with a phantom written as DICOM
 * and imported.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <QTest>

#include "VexelOpen/browser/models/DoctorStudySelectionStore.h"
#include "VexelOpen/browser/models/FileItemModel.h"
#include "VexelOpen/browser/models/GroupedStudyModel.h"
#include "VexelOpen/browser/models/ObjectListModel.h"
#include "VexelOpen/browser/models/PLManager.h"
#include "VexelOpen/browser/models/PatientProxyModel.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/SeriesLoader.h"
#include "VexelOpen/browser/models/SortFilterModel.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/browser/models/cloudStudies.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/importDir.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "foundation/Context.h"
#include "foundation/paths/Paths.h"
#include "testing/phantom/dicom.h"

namespace {

using testing::ElementsAre;

/// Three patients, all models over them.
class Browser : public testing::Test {
protected:
    // Import days are a 1 January, b 1 March and c 1 February, so the order by time differs from
    // the order of adding. The patient c has no date of birth and a name in two scripts.
    void SetUp() override {
        ASSERT_TRUE(lists.initDom(home.path()));
        Add("a", "Novak^Ana", "19800101", "20260101");
        Add("b", "Berg^Karl", "19500101", "20260301");
        Add("c", "Costa^Eva=エヴァ^^=", "", "20260201");
        database.reloadLocalStudies();
        // Attached after the load; the proxy then starts with all three rows.
        shown.setSourceModel(&patients);
    }
    // Writes one patient straight to the lists; the models don't know of it until
    // reloadLocalStudies.
    void Add(const QString& id, const QString& name, const QString& born, const QString& imported) {
        DatabaseRow row;
        row.setKeyValue("study_instance_UID", id);
        row.setKeyValue("patient_name", name);
        row.setKeyValue("patient_dob", born);
        row.setKeyValue("import_date", imported);
        row.setKeyValue("study_description", "Implant planning " + id);
        DatabaseChange change;
        change.addNodeToStdDom(row);
        ASSERT_TRUE(lists.writeDom(change));
    }
    // Leaves a project as two files: the ".mobile" summary with the step that becomes the study's
    // state, and the ".pr" file whose time of change stands for the project's.
    void SaveProject(const QString& study, const QString& name, const QString& step, const QDateTime& time) {
        const QString folder = database.studyFolder(study) + "/Projects/";
        QDir().mkpath(folder);
        xVarororAzerudiDocument summary;
        summary.SetData("PLANNER_PROJECT_STEP", step);
        ASSERT_TRUE(summary.SaveCXml(folder + name + ".mobile"));
        ASSERT_TRUE(xVarororAzerudiDocument().SaveCXml(folder + name + ".pr"));
        // Opened again only to set its time, which has to come after saving, since writing would
        // change it.
        QFile file(folder + name + ".pr");
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        ASSERT_TRUE(file.setFileTime(time, QFileDevice::FileModificationTime));
    }
    // The identifiers as the user sees them, after search, filter and sorting.
    QStringList Rows() const {
        QStringList ids;
        for (int row = 0; row < shown.rowCount(); ++row) ids << shown.getStudyIdAtIndex(row);
        return ids;
    }

    // The order matters: each object is built from those above it, and destruction runs the other
    // way, so the manager goes first and the folder last.
    const QTemporaryDir home;
    TDatabase lists;
    PatientListModel patients;
    PatientProxyModel shown;
    ProjectListModel projects;
    FileListModel files;
    QVPatientsProjectDatabase database{lists};
    GroupedStudyModel doctors{database, shown};
    PLManager manager{database, {&patients, &shown, &projects, &files, &doctors}, false};
};

TEST_F(Browser, SortsAndSearches) {
    SortFilterModel& sorting = *manager.sortFilterModel();
    using Order = SortFilterModel::SortOrder;
    EXPECT_THAT(Rows(), ElementsAre("b", "c", "a"));  // the latest first
    EXPECT_EQ(database.getStudyById("c")->patientName(), "Costa Eva / エヴァ");

    // Still descending: Novak, Costa, Berg.
    sorting.setSortRole(PatientListModel::NameRole);
    EXPECT_THAT(Rows(), ElementsAre("a", "c", "b"));
    sorting.setSortOrder(Order::ASCENDING);
    sorting.setSortRole(PatientListModel::DateOfBirthRole);
    EXPECT_THAT(Rows(), ElementsAre("c", "b", "a"));  // an unknown date comes first
    sorting.setSortOrder(Order::NONE);
    // Without an order the rows stand as SetUp added them.
    EXPECT_THAT(Rows(), ElementsAre("a", "b", "c"));

    // Spaces at the ends and capitals don't matter to the search.
    sorting.setFilterString("  novak ana ");
    EXPECT_THAT(Rows(), ElementsAre("a"));
    // Matches the description "Implant planning c", so the search covers more than names.
    sorting.setFilterString("PLANNING C");
    EXPECT_THAT(Rows(), ElementsAre("c"));
    // A pinned study stays visible although the search doesn't match it.
    shown.setPinnedStudyId("b");
    EXPECT_THAT(Rows(), ElementsAre("b", "c"));
    shown.setPinnedStudyId({});
    sorting.setFilterString({});
    // The days of c and b are the two ends of the range and both count; a, imported on 1 January,
    // drops out.
    sorting.setFilterDateRange({2026, 2, 1}, {2026, 3, 1});
    EXPECT_THAT(Rows(), ElementsAre("b", "c"));
    EXPECT_EQ(shown.getItemIndex("a"), -1);
}

TEST_F(Browser, GroupsPatientsByDoctor) {
    // The third identifier is never added as a doctor, so it plays one who was deleted while a
    // patient still refers to him.
    const QUuid lind = QUuid::createUuid(), abel = QUuid::createUuid(), deleted = QUuid::createUuid();
    DatabaseChange change;
    const auto add = [&](const char* name, const QUuid& id) {
        DatabaseRow doctor;
        doctor.setKeyValue("doctor_uuid", id.toString());
        doctor.setKeyValue("doctor_name", name);
        change.addNodeToDocDom(doctor);
    };
    const auto assign = [&](const char* study, const QUuid& id) {
        DatabaseRow row;
        row.setKeyValue("study_instance_UID", study);
        row.setKeyValue("doctor_uuid", id.toString());
        change.addNodeToStdDom(row);
    };
    add("Dr. Lind", lind);
    add("dr. Abel", abel);
    assign("a", lind);
    assign("b", lind);
    assign("c", deleted);
    ASSERT_TRUE(lists.writeDom(change));
    database.reloadLocalStudies();
    doctors.rebuildGroups();
    const auto groups = [&] {
        QStringList texts;
        for (int row = 0; row < doctors.rowCount(); ++row)
            texts << doctors.index(row).data(GroupedStudyModel::DoctorName).toString() + ' ' +
                         doctors.index(row).data(GroupedStudyModel::FilteredPatientCount).toString();
        return texts;
    };
    // Capitals are ignored in sorting, so "dr. Abel" comes before "Dr. Lind". The patient of the
    // deleted doctor falls into the last group.
    EXPECT_THAT(groups(), ElementsAre("dr. Abel 0", "Dr. Lind 2", "Uncategorized patients 1"));
    doctors.setSortDoctors(false);
    // Unsorted, the doctors stand in the order in which they were added, and the group without a
    // doctor stays last.
    EXPECT_THAT(groups(), ElementsAre("Dr. Lind 2", "dr. Abel 0", "Uncategorized patients 1"));
    // Only the patient a matches, so the count drops from 2 to 1 and groups without a match
    // vanish.
    doctors.setFilterString("novak");
    EXPECT_THAT(groups(), ElementsAre("Dr. Lind 1"));
    // A doctor whose own name matches is shown even with no patients.
    doctors.setFilterString("ABEL");
    EXPECT_THAT(groups(), ElementsAre("dr. Abel 0"));

    manager.setSelectedDoctorId(lind.toString());
    EXPECT_THAT(Rows(), ElementsAre("b", "a"));
    // The pin, which beats a search, doesn't bring in a patient of another doctor.
    shown.setPinnedStudyId("c");
    EXPECT_THAT(Rows(), ElementsAre("b", "a"));
    // The null identifier chooses the patients without a known doctor; the empty text below
    // chooses everybody.
    manager.setSelectedDoctorId(QUuid().toString());
    EXPECT_THAT(Rows(), ElementsAre("c"));
    manager.setSelectedDoctorId({});
    EXPECT_EQ(shown.rowCount(), 3);

    DoctorStudySelectionStore last;
    // Stored in capitals with braces and asked for without braces: identifiers are compared by
    // value, not as text. A name that is no identifier isn't remembered.
    last.rememberStudyForDoctor(lind.toString().toUpper(), "a");
    last.rememberStudyForDoctor("Dr. Lind", "b");
    EXPECT_EQ(last.studyForDoctor(lind.toString(QUuid::WithoutBraces)), "a");
    EXPECT_EQ(last.studyForDoctor("Dr. Lind"), "");
}

TEST_F(Browser, FollowsProjectsOnTheDisk) {
    manager.setSelectedStudyId("a");
    const QDateTime old(QDate(2026, 5, 1), {}), later(QDate(2026, 6, 1), {});
    SaveProject("a", "first", "Implants", old);
    // The dot inside the name must not be taken for the start of the suffix, or the state "Guide"
    // from this project's summary wouldn't be found.
    SaveProject("a", "sec.ond", "Guide", later);
    database.reloadLocalStudies();
    StudyModel* const study = database.getStudyById("a");
    EXPECT_EQ(study->lastModified(), later);
    // The newer project of June moves a above b, imported in March.
    EXPECT_THAT(Rows(), ElementsAre("a", "b", "c"));
    EXPECT_EQ(projects.rowCount(), 2);
    // The time is there at once, but the summary is read in the background, so the state has to be
    // awaited.
    ASSERT_TRUE(QTest::qWaitFor([&] { return study->studyStatus() == "Guide"; }));

    // Saved again, the first is the newest, and what was read of it is read anew.
    SaveProject("a", "first", "Crowns", later.addDays(1));
    manager.fullUpdateForStudy("a");
    ASSERT_TRUE(QTest::qWaitFor([&] { return study->studyStatus() == "Crowns"; }));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !study->projects().front()->isLoading(); }));
    EXPECT_EQ(study->projects().front()->name(), "first");

    // With the projects gone the time falls back to the import day, 1 January.
    ASSERT_TRUE(QDir(database.studyFolder("a")).removeRecursively());
    manager.fullUpdateForStudy("a");
    EXPECT_EQ(projects.rowCount(), 0);
    EXPECT_EQ(study->lastModified().date(), QDate(2026, 1, 1));
}

TEST_F(Browser, ListsOrdersUnderTheirPatient) {
    // An order "o" made from the local study a. The record goes through PatientOf here and comes
    // back through StudyOf below.
    TStudy record;
    record.study_instance_UID = "o";
    record.patient_name = "Novak^Ana";
    record.study_accession_no = "E 7";
    record.doctor_uuid = QUuid::createUuid();
    ssc::Project order;
    order.name = "o";
    order.type = "prescription";
    order.patientData = PatientOf(record);
    const auto add = [&](const char* name, const char* type) {
        order.files << ssc::ProjectFile();
        order.files.back().name = name;
        order.files.back().type = type;
    };
    // Two projects come of these four files: "Plan", and "bar" with its summary. The attachment
    // counts neither as a project nor as a file.
    add("Plan.zip", "project");
    add("bar.webzip", "project_reconstruction");
    add("bar.mobile.json", "mobile");
    add("alone.zip", "project_attachment");  // nothing shows what it is
    // Has no type, so only the ending of its name can make it an "stl" file.
    order.icFiles << ssc::CaseFile{"https://scans.test/1", "upper.stl", "", 5};
    ssc::PrescriptionOrder sent;
    sent.id = 3;
    sent.projectName = "o";
    // This reference ties the order to a, so it gets no row of its own.
    sent.originProjectReference = "a";
    order.orders << sent;
    order.unread["CHAT"] = 2;
    manager.setSelectedStudyId("a");
    database.mergeCloud({order}, std::make_shared<KnownVersions>("a@clinic.test"));
    manager.fullUpdateForStudy("o");

    EXPECT_THAT(Rows(), testing::UnorderedElementsAre("a", "b", "c"));
    // Though a is selected, the lists show what belongs to the order: its two projects and
    // "upper.stl".
    EXPECT_EQ(projects.rowCount(), 2);
    EXPECT_EQ(files.rowCount(), 1);
    const ProjectDataModel* const plan = database.getProjectByName("o", "Plan");
    EXPECT_TRUE(plan->isOrdered() && plan->uiState().downloadButtonVisible);
    // The unread number set on the order travels from its study to the project.
    EXPECT_EQ(plan->studyMessages(), 2);
    EXPECT_FALSE(database.getProjectByName("o", "bar")->uiState().downloadButtonVisible);
    const TStudy read = database.getStudyById("o")->study();
    EXPECT_EQ(read.study_accession_no, "E 7");
    EXPECT_EQ(read.doctor_uuid, record.doctor_uuid);

    // Without the cloud the order is gone with its projects, and the three local patients remain.
    database.clearCloud();
    EXPECT_EQ(projects.rowCount(), 0);
    EXPECT_THAT(Rows(), testing::UnorderedElementsAre("a", "b", "c"));
}

TEST_F(Browser, MergesTheCloudsStudiesWithItsOwn) {
    SaveProject("a", "Plan", "Implants", QDateTime::currentDateTime());
    database.reloadLocalStudies();
    const auto study = [](const QString& id, const QString& name, const QStringList& plans) {
        ssc::Project record;
        record.name = id;
        record.patientData.extra["patientName"] = name;
        for (const QString& plan : plans) {
            record.files.append(ssc::ProjectFile());
            record.files.back().name = plan + ".zip";
            record.files.back().type = "project";
            record.files.back().file.changeDate = "2026-05-01T10:00:00Z";
        }
        return record;
    };
    const auto versions = std::make_shared<KnownVersions>("a@clinic.test");
    // Three cases: a lies here as well, with another name in the cloud; d lies only there; and a
    // name that would lead out of the studies' folder gets no row.
    database.mergeCloud({study("a", "Somebody^Else", {"Plan", "Other"}), study("d", "Dahl^Ida", {"Plan"}),
                         study("../b", "Evil", {"Plan"})},
                        versions);
    EXPECT_THAT(Rows(), testing::UnorderedElementsAre("a", "b", "c", "d"));
    // The local record keeps its name; for d the cloud is the only source.
    EXPECT_EQ(database.getStudyById("a")->patientName(), "Novak Ana");
    EXPECT_EQ(database.getStudyById("d")->patientName(), "Dahl Ida");
    // "Plan" exists on both sides and is merged into one project, while "Other" is added.
    ASSERT_EQ(database.getStudyById("a")->projects().size(), 2u);
    const ProjectDataModel* const plan = database.getProjectByName("a", "Plan");
    database.updateStudyWithProjects("a");
    // Nobody knows which of the two is newer.
    ASSERT_TRUE(QTest::qWaitFor([&] { return plan->project().change.has_value(); }));
    EXPECT_EQ(plan->project().change, KnownVersions::Change::Both);
    EXPECT_FALSE(plan->uiState().updateButtonVisible || plan->uiState().uploadButtonVisible);
    EXPECT_TRUE(plan->uiState().downloadButtonVisible && plan->uiState().openButtonVisible);

    // Deleted here, both stay in the cloud.
    DatabaseChange change;
    // The entry in the lists and the folder both have to go before the reload, or the study would
    // still have something here.
    change.removeStudyWithAll("a");
    ASSERT_TRUE(lists.writeDom(change));
    ASSERT_TRUE(QDir(database.studyFolder("a")).removeRecursively());
    database.reloadLocalStudies();
    // The same study and project objects live on, now only as things of the cloud, so the pointer
    // `plan` is still used below.
    EXPECT_FALSE(database.getStudyById("a")->isHere());
    EXPECT_FALSE(plan->uiState().openButtonVisible);
    EXPECT_TRUE(plan->uiState().downloadButtonVisible);
    // Now nothing holds a or d any more.
    database.clearCloud();
    EXPECT_THAT(Rows(), testing::UnorderedElementsAre("b", "c"));
}

TEST_F(Browser, NamesAndColoursOrdersByTheirProductionCentres) {
    Context context;
    // The paths lead into the temporary folder before the centres are stored, so the test leaves
    // the user's own files alone.
    context.paths().setHome(home.path() + '/');
    SaveProject("a", "Plan", "Implants", QDateTime::currentDateTime());
    database.reloadLocalStudies();
    ssc::PrescriptionOrder order;
    order.id = 1, order.productionCenterId = 4, order.statusId = 7;
    order.originProjectReference = "a", order.originProjectFileReference = "Plan";
    database.mergeOrders({order});
    const ProjectDataModel* const plan = database.getProjectByName("a", "Plan");
    // No centres are known yet, so the project shows a replacement text for number 4.
    EXPECT_EQ(plan->productionCenterName(), "Production center missing");

    // The value of jsonData is itself JSON inside a string, hence the escaped quotes.
    const char* const status = R"("workflows": [{"statuses": [{"id": 7, "jsonData": "{\"color\": \"%1\"}"}]}])";
    const QString centers = QString(R"([{"id": 3, "displayString": "A", %1}, {"id": 4, "displayString": "B", %2}])")
                                .arg(QString(status).arg("#ff0000"), QString(status).arg("#00ff00"));
    ASSERT_TRUE(ProductionCenters::Store(centers.toUtf8()));
    ASSERT_TRUE(ProductionCenters::Store("[]")) << "an empty answer changes nothing";
    // Storing alone doesn't touch projects that are already loaded; this call gives them the new
    // names.
    database.updateProductionCenters();
    EXPECT_EQ(plan->productionCenterName(), "B");
    EXPECT_EQ(plan->statusColor(), "#ff0000");
}

TEST_F(Browser, KeepsObjectsAndDropsThoseThatAreGone) {
    StudyModel* const kept = database.getStudyById("b");
    DatabaseChange change;
    change.removeStudyDom("a");
    ASSERT_TRUE(lists.writeDom(change));
    Add("d", "Lind^Clara", "19900101", "20260401");
    database.reloadLocalStudies();
    EXPECT_THAT(Rows(), ElementsAre("d", "b", "c"));
    // The very same object, not an equal one: views and other models keep pointers to studies
    // across a reload.
    EXPECT_EQ(database.getStudyById("b"), kept);
    EXPECT_FALSE(database.getStudyById("a"));
}

TEST_F(Browser, ListsFilesByType) {
    const QString folder = database.studyFolder("a");
    // One file for each folder plus a thumbnail; they may be empty, as only names and places are
    // checked.
    for (const char* file :
         {"Projects/jaw.stl", "Projects/jaw.thumb.png", "Documents/REPORT.PDF", "SavedImages/x.jpg"}) {
        QDir().mkpath(QFileInfo(folder + '/' + file).path());
        QFile made(folder + '/' + file);
        ASSERT_TRUE(made.open(QIODevice::WriteOnly));
    }
    manager.setSelectedStudyId("a");
    // Three, not four: the thumbnail serves as the preview of "jaw.stl" and gets no row.
    EXPECT_EQ(files.rowCount(), 3);
    FileProxyModel meshes(&files, "stl");
    ASSERT_EQ(meshes.rowCount(), 1);
    EXPECT_EQ(database.getFileByName("a", "jaw.stl")->previewUrl().fileName(), "jaw.thumb.png");
    manager.setSelectedStudyId("b");
    EXPECT_EQ(files.rowCount(), 0);
}

TEST_F(Browser, MarksAtMostTenStudies) {
    SortFilterModel& sorting = *manager.sortFilterModel();
    int warnings = 0;
    QObject::connect(&sorting, &SortFilterModel::selectionWarningRequested, [&](int, int) { ++warnings; });
    sorting.setMultiSelectActive(true);
    // Eleven different studies, 0 to 10: the first ten are marked, the last only raises the
    // warning.
    for (int i = 0; i < 11; ++i) sorting.toggleStudySelection(QString::number(i));
    EXPECT_EQ(sorting.multiSelectCount(), 10);
    EXPECT_EQ(warnings, 1);
    // A second toggle takes the mark away; leaving the mode then clears the other nine.
    sorting.toggleStudySelection("3");
    EXPECT_FALSE(sorting.isStudySelected("3"));
    sorting.setMultiSelectActive(false);
    EXPECT_EQ(sorting.multiSelectCount(), 0);
}

TEST(Series, ShowsSlicesAndWhatTheyTell) {
    const QTemporaryDir home, source;
    phantom::Volume volume;
    // Three different sizes, so swapped axes would show up in the checks below.
    volume.grid.size = {12, 10, 5};
    volume.grid.spacing = {0.5, 0.4, 0.3};
    // One voxel for each point of the grid, 600 in all.
    volume.voxels.assign(12 * 10 * 5, 0);
    ASSERT_TRUE(phantom::WriteDicom(source.path().toStdString(), volume));
    TDatabase lists;
    ASSERT_TRUE(lists.initDom(home.path()));
    ImportRequest request;
    request.sources << source.path();
    const auto report = importDir(lists, request);
    ASSERT_TRUE(report);

    SeriesLoader loader(lists);
    const std::vector<SeriesInfo> series = loader.getSeriesList(report->studyId);
    ASSERT_EQ(series.size(), 1u);
    // One image for each of the five layers, so slices run from 0 to 4.
    EXPECT_EQ(series[0].imageCount, 5);
    EXPECT_EQ(loader.getSeriesImage(report->studyId, report->seriesId, 4).size(), QSize(12, 10));
    // One past the last slice gives a null picture, not an error.
    EXPECT_TRUE(loader.getSeriesImage(report->studyId, report->seriesId, 5).isNull());
    // The spacing is shown with three decimals, so 0.5 and 0.4 read "0.500x0.400".
    EXPECT_THAT(loader.getSeriesText(report->studyId, report->seriesId, 0).toStdString(),
                testing::HasSubstr("Dimensions: 12x10\nPixel Dimension: 0.500x0.400\n"));
}

}  // namespace

int main(int argc, char** argv) {
    // Comes first so that GoogleTest takes its own options out of the arguments. The application
    // object must exist before the tests, whose waiting runs the event loop.
    testing::InitGoogleTest(&argc, argv);
    QCoreApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
