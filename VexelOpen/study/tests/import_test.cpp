/*
 * Runs whole imports from a source folder into a fresh database and checks three things against
 * each other: the report, the lists in the database and the files below Storage. Most tests write
 * a synthetic series, spoil or rearrange the source, import it and often import it again, since a
 * repeated import must recognise what it has. Others call the parts beside importDir directly: the
 * copying of files into storage, the adding of study files and the importers for scanner folders.
 */
#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dctk.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <QDir>
#include <QDirIterator>
#include <filesystem>
#include <fstream>

#include "VexelOpen/study/SeriesReader.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/import/ScannerFolders.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "VexelOpen/study/import/StudyFiles.h"
#include "VexelOpen/study/importDir.h"
#include "VexelOpen/study/tests/fixture.h"
#include "foundation/study/TStudy.h"

namespace {

ImportRequest From(const QString& source) {
    ImportRequest request;
    request.sources << source;
    return request;
}

class Import : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(database.initDom(home.path())); }

    // For imports that should succeed: a failure is recorded and an empty report returned, so the
    // test goes on. Tests that expect a failure call importDir themselves.
    ImportReport Run(const ImportRequest& request) {
        const Result<ImportReport> report = importDir(database, request);
        EXPECT_TRUE(report) << (report ? "" : report.error().text);
        return report.value_or(ImportReport());
    }
    ImportReport Run(const QString& folder) { return Run(From(folder)); }

    static void Put(const QString& path, const QByteArray& content) {
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }
    // Hidden files are included, so temporary leftovers show up as well. Sorting is needed because
    // QDirIterator promises no order.
    QStringList Stored(const QString& below = "Storage") const {
        QStringList files;
        QDirIterator entries(home.filePath(below), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (entries.hasNext()) files << entries.next();
        files.sort();
        return files;
    }

    // Members are destroyed in reverse order, so the database closes before its folder is removed.
    const QTemporaryDir home, source;
    TDatabase database;
};

TEST_F(Import, FilesTwoSeriesOnceAndLoadsThem) {
    phantom::DicomOptions options;
    options.patientName = "Пётр^Иван";
    options.characterSet = "ISO_IR 144";
    const phantom::Volume volume = fixture::RampVolume();
    fixture::Write(source.filePath("a"), volume, options);
    options.series = 2;
    // One of the 16 slices is left out, so the second series has 15 images and both together 31.
    options.missingSlices = {15};
    fixture::Write(source.filePath("a"), volume, options);
    Put(source.filePath("a/readme.txt"), "Hello");

    const ImportReport report = Run(source.path());
    EXPECT_EQ(report.images, 31);
    ASSERT_EQ(report.refused.size(), 1u);
    EXPECT_EQ(report.refused[0].file, source.filePath("a/readme.txt"));
    EXPECT_EQ(report.patientName, QString("Пётр^Иван"));
    const QList<TStudy> studies = database.loadStudyData("*");
    ASSERT_EQ(studies.size(), 1);
    EXPECT_EQ(studies[0].images_count, "31");
    EXPECT_EQ(database.loadSeriesData("*", "*").size(), 2);
    // In Qt's permission flags 0x0077 covers group and others: stored patient files are for their
    // owner alone.
    for (const QString& file : Stored()) EXPECT_EQ(QFile::permissions(file) & 0x0077, 0) << file.toStdString();

    const QString folder = home.filePath("Storage/" + report.studyId + "/" + report.seriesId + "/");
    const auto loaded = ReadSeries(database.loadImageData(report.studyId, report.seriesId, folder));
    ASSERT_TRUE(loaded) << loaded.error().text;
    EXPECT_EQ(loaded->dims[0], 24);

    // The same images from another folder are the same images; what the user has corrected stays.
    DatabaseChange edit;
    DatabaseRow row;
    row.setKeyValue("study_instance_UID", report.studyId);
    row.setKeyValue("patient_name", "Corrected");
    edit.addNodeToStdDom(row);
    ASSERT_TRUE(database.writeDom(edit));
    // With the folder renamed no source path matches any more, so the images have to be recognised
    // by something other than where they came from.
    ASSERT_TRUE(QDir(source.path()).rename("a", "b"));
    const ImportReport again = Run(source.path());
    EXPECT_EQ(again.images, 0);
    EXPECT_EQ(again.known, 31);
    EXPECT_EQ(Stored().size(), 31);
    EXPECT_EQ(database.loadStudyData("*")[0].patient_name, "Corrected");
    EXPECT_EQ(database.loadStudyData("*")[0].images_count, "31");
}

TEST_F(Import, AsksBeforeMixingPatients) {
    fixture::Write(source.filePath("a"), fixture::RampVolume());
    const QString study = Run(source.filePath("a")).studyId;
    phantom::DicomOptions other;
    other.patientName = "Other^Person";
    other.patientId = "X";
    fixture::Write(source.filePath("b"), fixture::RampVolume(), other);

    ImportRequest request = From(source.filePath("b"));
    request.targetStudy = study;
    // The import itself succeeds but adds nothing: it names the other patient and waits for a
    // second call with acceptOtherPatient. Even then the study keeps its own patient name.
    EXPECT_EQ(Run(request).otherPatients, QStringList("Other^Person"));
    EXPECT_EQ(database.loadStudyData(study)[0].images_count, "16");
    request.acceptOtherPatient = true;
    EXPECT_EQ(Run(request).images, 16);
    ASSERT_EQ(database.loadStudyData("*").size(), 1);
    EXPECT_EQ(database.loadStudyData(study)[0].patient_name, "Sample^Patient");
}

TEST_F(Import, AddsNothingWhenItIsCancelledOrTheStorageFails) {
    fixture::Write(source.path(), fixture::RampVolume());
    Job* running = nullptr;
    // The callback needs the job that is built from it, so it goes through a pointer that is set
    // before the import starts. Cancelling after a tenth of the work lets the import get under way
    // first.
    Job job([&](double done) {
        if (done > 0.1) running->Cancel();
    });
    running = &job;
    const ImportRequest request = From(source.path());
    const auto cancelled = importDir(database, request, job);
    ASSERT_FALSE(cancelled);
    EXPECT_EQ(cancelled.error().kind, Failure::Kind::Cancelled);
    EXPECT_TRUE(Stored().isEmpty());

    // rmdir removes empty folders only, so this also relies on the cancelled import having left no
    // folders behind. A plain file then takes the place of Storage, and nothing can be stored
    // below it.
    QDir(home.path()).rmdir("Storage");
    Put(home.filePath("Storage"), "in the way");
    const auto failed = importDir(database, request);
    ASSERT_FALSE(failed);
    EXPECT_EQ(failed.error().kind, Failure::Kind::Io);
    EXPECT_TRUE(database.loadStudyData("*").isEmpty());
    EXPECT_TRUE(database.loadImageData("*", "*").isEmpty());
}

TEST_F(Import, FilesProjectsBesideTheirImages) {
    fixture::Write(source.filePath("scan"), fixture::RampVolume());
    Put(source.filePath("scan/plan.pr"), "new plan");
    Put(source.filePath("scan/plan.prinfo"), "voxels");
    // Files that a model names are filed with it, here a material file and through that a picture
    // with a space in its name. The second path leads out of the folder and must not be followed.
    Put(source.filePath("scan/jaw.obj"), "mtllib jaw.mtl\nmtllib ../../secret.txt\n");
    Put(source.filePath("scan/jaw.mtl"), "map_Kd 'my skin.tga'\n");
    Put(source.filePath("scan/my skin.tga"), "skin");
    Put(source.filePath("scan/SavedImages/view.jpg"), "view");
    Put(source.filePath("secret.txt"), "secret");

    ImportRequest request = From(source.filePath("scan"));
    const ImportReport report = Run(request);
    EXPECT_EQ(report.projects, 1);
    const QString folder = "Storage/" + report.studyId + "/Projects";
    const auto names = [&] {
        QStringList all;
        for (const QString& file : Stored(folder)) all << QFileInfo(file).fileName();
        return all;
    };
    EXPECT_EQ(names(), QStringList({"jaw.mtl", "jaw.obj", "my skin.tga", "plan.pr", "plan.prinfo"}));

    int asked = 0;
    request.onClash = [&](const QString& project) {
        // Counts the questions about plan alone. plan.pr and plan.prinfo belong to one project, so
        // there is one question, and the answer renames both.
        asked += project == "plan";
        return ImportRequest::ClashAnswer{ImportRequest::Clash::Rename, project + "2"};
    };
    Run(request);
    EXPECT_EQ(asked, 1);
    EXPECT_TRUE(names().contains("plan2.pr") && names().contains("plan2.prinfo"));

    const int count = names().size();
    Put(source.filePath("scan/plan.pr"), "newest plan");
    request.onClash = [&](const QString&) { return ImportRequest::ClashAnswer{ImportRequest::Clash::Overwrite, {}}; };
    Run(request);
    // Overwriting adds no file and leaves no old version beside the new one.
    EXPECT_EQ(names().size(), count);
    QFile plan(home.filePath(folder + "/plan.pr"));
    ASSERT_TRUE(plan.open(QIODevice::ReadOnly));
    EXPECT_EQ(plan.readAll(), "newest plan");
}

TEST_F(Import, KeepsWhatIsListedWhenAProjectCantBeReplaced) {
    const QString plan = home.filePath("Storage/1/plan.pr"), image = home.filePath("Storage/1/image.dcm");
    Put(plan, "old");
    Put(source.filePath("file"), "new");
    ASSERT_TRUE(QDir(home.path()).mkdir("renames.pending"));  // where the replacement would be written down
    {
        StorageFiles files(home.path());
        ASSERT_TRUE(files.Copy(source.filePath("file"), plan));
        ASSERT_TRUE(files.Copy(source.filePath("file"), image));
        // Both copies succeed, but Keep can't record the replacement of plan.pr. The new image.dcm
        // must stay even so, and plan.pr must keep its old content. The check on Storage also
        // shows that no temporary file is left.
        EXPECT_FALSE(files.Keep());
    }
    EXPECT_EQ(Stored(), QStringList({image, plan}));
    QFile kept(plan);
    ASSERT_TRUE(kept.open(QIODevice::ReadOnly));
    EXPECT_EQ(kept.readAll(), "old");
}

/// What doesn't say whose it is goes to the patient beside it, and to nobody where two are as near.
TEST_F(Import, FilesAScanOnlyWhereItsPatientIsClear) {
    phantom::DicomOptions other;
    other.patientName = "Other^Person";
    other.patientId = "X";
    fixture::Write(source.filePath("1/ct"), fixture::RampVolume());
    fixture::Write(source.filePath("10/ct"), fixture::RampVolume(), other);
    // a.stl lies right beside a patient's ct folder and is filed at once. b.stl is one folder
    // further down, so it is reported as unsure. c.stl is as near to both patients. 1x merely
    // begins like 1, which must not count as being near it.
    for (const char* scan : {"1/a.stl", "10/scans/b.stl", "c.stl", "1x/d.stl"}) Put(source.filePath(scan), scan);

    ImportRequest request = From(source.path());
    request.leavesUnsure = true;
    const ImportReport report = Run(request);
    QStringList refused;
    for (const ImportReport::Refused& file : report.refused) refused << QFileInfo(file.file).fileName();
    EXPECT_THAT(refused, testing::UnorderedElementsAre("c.stl", "d.stl"));
    ASSERT_EQ(report.unsure.size(), 1u);
    EXPECT_EQ(report.unsure[0].patientName, "Other^Person");
    EXPECT_EQ(report.unsure[0].files, QStringList("b.stl"));
    // The folders and the study of an unsure entry can be used as they are for a second request,
    // which then files the scan.
    request.sources = report.unsure[0].folders;
    request.targetStudy = report.unsure[0].study;
    EXPECT_EQ(Run(request).filesCopied, 1);
    for (const TStudy& study : database.loadStudyData("*")) {
        const QString projects = "Storage/" + study.study_instance_UID + "/Projects/";
        const bool isOther = study.patient_name == "Other^Person";
        EXPECT_EQ(QFile::exists(home.filePath(projects + "a.stl")), !isOther);
        EXPECT_EQ(QFile::exists(home.filePath(projects + "b.stl")), isOther);
    }
}

/// A power cut can leave files that the list names without their content.
TEST_F(Import, MendsStoredImagesThatAreDamaged) {
    fixture::Write(source.path(), fixture::RampVolume());
    const ImportReport report = Run(source.path());
    const QStringList files = database.loadImageData(
        report.studyId, report.seriesId, home.filePath("Storage/" + report.studyId + '/' + report.seriesId + '/'));
    // An empty file, one cut in half and a missing one. The second import counts all 16 images as
    // known, yet it must put these three right: the series is read again from the same paths.
    ASSERT_TRUE(QFile::resize(files[2], 0));
    ASSERT_TRUE(QFile::resize(files[3], QFileInfo(files[3]).size() / 2));
    ASSERT_TRUE(QFile::remove(files[4]));
    EXPECT_EQ(Run(source.path()).known, 16);
    const auto loaded = ReadSeries(files);
    EXPECT_TRUE(loaded) << loaded.error().text;
    EXPECT_EQ(database.loadStudyData("*")[0].images_count, "16");
}

TEST_F(Import, TakesOverCorrectionsThatTravelWithAStudy) {
    fixture::Write(source.path(), fixture::RampVolume());
    // The quotes matter: QSettings reads an unquoted value with a comma as a list, not as one
    // text.
    Put(source.filePath("changesStudy.ini"), "[General]\npatient_name=\"Ngaio, Ana\"\npatient_dob=19800102\n");
    Put(source.filePath("changesSeries.ini"), "[General]\nseries_description=Lower jaw\n");
    const QString study = Run(source.path()).studyId;
    const TStudy listed = database.loadStudyData(study)[0];
    EXPECT_EQ(listed.patient_name, "Ngaio, Ana");
    EXPECT_EQ(listed.patient_dob, "19800102");
    EXPECT_FALSE(listed.patient_id_num.isEmpty());  // the file doesn't name it
    EXPECT_EQ(database.loadSeriesData(study, "*")[0].description, "Lower jaw");
    EXPECT_TRUE(QFile::exists(home.filePath("Storage/" + study + "/changesStudy.ini")));
}

TEST_F(Import, LeavesOutWhatIsntAxialWhenAsked) {
    fixture::Write(source.filePath("a"), fixture::RampVolume());
    phantom::DicomOptions options;
    options.series = 2;
    fixture::Edit(fixture::Write(source.filePath("b"), fixture::RampVolume(), options), [](DcmDataset& image) {
        // Rows run along x and columns along -z, which makes the slices coronal. They are left out
        // without being reported as refused.
        image.putAndInsertString(DCM_ImageOrientationPatient, "1\\0\\0\\0\\0\\-1");
    });
    ImportRequest request = From(source.path());
    request.onlyAxial = true;
    const ImportReport report = Run(request);
    EXPECT_EQ(report.images, 16);
    EXPECT_TRUE(report.refused.empty());
}

TEST_F(Import, ReadsFoldersWhoseNamesAreNoText) {
    const std::string odd = source.path().toStdString() + "/M\xFCller";
    fixture::Write(source.filePath("ct"), fixture::RampVolume());
    // The byte FC alone is not valid UTF-8. std::filesystem passes the bytes of the name through
    // unchanged.
    std::filesystem::rename(source.filePath("ct").toStdString(), odd);
    // As a dialog or the command line names it.
    const QString chosen = QFile::decodeName(odd.c_str());
    EXPECT_EQ(Run(chosen).images, 16);
    EXPECT_EQ(Run(source.path()).known, 16);
    std::filesystem::create_directory(odd + "/Bj\xF6rn");
    std::ofstream(odd + "/Bj\xF6rn/scan.stl") << "scan";
    std::ofstream(odd + "/Bj\xF6rn/readme") << "text";
    const ImportReport report = Run(chosen);
    ASSERT_EQ(report.refused.size(), 1u);
    EXPECT_EQ(report.refused[0].file, QFile::decodeName((odd + "/Bj\xF6rn/readme").c_str()));
    // The reported name must lead back to the file: given as a source it is found and refused once
    // more.
    EXPECT_EQ(Run(report.refused[0].file).refused.size(), 1u);
}

/// Opening a pipe would wait for ever.
TEST_F(Import, PassesPipesOver) {
    fixture::Write(source.path(), fixture::RampVolume());
    const QByteArray pipe = home.filePath("pipe").toUtf8();
    ASSERT_EQ(mkfifo(pipe.constData(), 0600), 0);
    // The links pose as a file without extension, a model and a picture, so each way of handling a
    // file meets the pipe. The first is also named as a source of its own below.
    for (const char* link : {"a", "b.stl", "SavedImages/c.png"}) {
        QDir().mkpath(QFileInfo(source.filePath(link)).path());
        ASSERT_TRUE(QFile::link(pipe, source.filePath(link)));
    }
    ImportRequest request = From(source.path());
    request.sources << source.filePath("a");
    EXPECT_EQ(Run(request).images, 16);
}

/// Whatever a file holds, the import ends with an answer.
TEST_F(Import, SurvivesDamagedFiles) {
    for (const auto syntax : {phantom::Syntax::Uncompressed, phantom::Syntax::JpegLossless, phantom::Syntax::Rle}) {
        phantom::DicomOptions options;
        options.syntax = syntax;
        const QString folder = source.filePath(QString::number(static_cast<int>(syntax)));
        const QStringList files = fixture::Write(folder, fixture::RampVolume(), options);
        std::uint32_t state = 7;
        // A fixed seed makes the damage the same in every run. The unsigned product wraps round,
        // and the shift leaves 24 bits, so the result is never negative. below must be greater
        // than 0.
        const auto random = [&](int below) {
            return static_cast<int>((state = state * 1664525u + 1013904223u) >> 8) % below;
        };
        for (const QString& path : files) {
            QFile file(path);
            ASSERT_TRUE(file.open(QIODevice::ReadOnly));
            const QByteArray whole = file.readAll();
            for (int copy = 0; copy < 4; ++copy) {
                // Copy 0 is cut off at a random length; copies 1 to 3 keep their length and get
                // 10, 20 and 30 random bytes. Those start at offset 132, behind the preamble and
                // the DICM mark, so the files still pass for DICOM at first glance.
                QByteArray bytes = copy ? whole : whole.left(random(whole.size()));
                for (int i = 0; i < 10 * copy; ++i)
                    bytes[132 + random(bytes.size() - 132)] = static_cast<char>(random(256));
                Put(path + QString::number(copy), bytes);
            }
        }
    }
    // Sequences in sequences without end.
    QByteArray nested(128, '\0');
    nested += "DICM";
    // The length is given because the bytes contain zeros, at which a QByteArray made from a bare
    // literal would end. 100,000 levels make about 2 MB, deep enough to exhaust the stack of a
    // reader that calls itself for each level.
    const QByteArray level("\x40\x00\x30\xA7SQ\0\0\xFF\xFF\xFF\xFF\xFE\xFF\x00\xE0\xFF\xFF\xFF\xFF", 20);
    for (int i = 0; i < 100'000; ++i) nested += level;
    Put(source.filePath("nested"), nested);

    const ImportReport report = Run(source.path());
    // The undamaged files are 3 x 16 = 48. These are lower bounds, since a damaged copy may still
    // be readable and count as an image or as known.
    EXPECT_GE(report.images + report.known, 48);
    EXPECT_GE(report.refused.size(), 10u);
}

TEST_F(Import, LosesNoPictureOfTheSameName) {
    Put(source.filePath("a/face.jpg"), "smile");
    Put(source.filePath("b/face.jpg"), "rest");
    Put(source.filePath("b/side.jpg"), "side");
    const QStringList files{source.filePath("a/face.jpg"), source.filePath("b/face.jpg"),
                            source.filePath("b/side.jpg")};
    // The second round must add nothing. The two face.jpg differ in content, so one becomes face
    // 2.jpg, which sorts first because a space comes before a dot.
    for (int times = 0; times < 2; ++times) ASSERT_TRUE(AddStudyFiles(database, "1.2", "SavedImages", files));
    const QString folder = home.filePath("Storage/1.2/SavedImages/");
    EXPECT_THAT(Stored(), testing::ElementsAre(folder + "face 2.jpg", folder + "face.jpg", folder + "side.jpg"));
    EXPECT_FALSE(AddStudyFiles(database, "1.2", "SavedImages", {source.filePath("c.jpg")}));
    // A study id that leads out of its place in Storage is refused, although the files themselves
    // exist.
    EXPECT_FALSE(AddStudyFiles(database, "../1.2", "SavedImages", files));
}

TEST_F(Import, FilesWhatScannersHandOver) {
    const QString patient = source.filePath("jaw");
    Put(patient + "/motion.json",
        R"({"dental_measurement": {"patient": {"first_name": "Ana", "last_name": "Novak", "born": "1980-02-15"}}})");
    Put(patient + "/scans/lower.stl", "first");
    const Result<QString> study = ScannerFolders::norvikdImport(database, patient, Job::Silent());
    ASSERT_TRUE(study) << study.error().text;
    EXPECT_EQ(database.loadStudyData("*")[0].patient_name, "Ana Novak");
    EXPECT_EQ(database.loadStudyData("*")[0].patient_dob, "19800215");

    // The same patient, now as XML: what is there stays.
    QFile::remove(patient + "/motion.json");
    Put(patient + "/motion.xml",
        "<a><b/><patient><first_name>Ana</first_name><last_name>Novak</last_name>"
        "<born>1980-02-15</born></patient></a>");
    Put(patient + "/scans/lower.stl", "second");
    // The same study comes back although its details are now read from XML, further down in the
    // tree. The scan already stored under that name is not replaced by the second one.
    EXPECT_EQ(ScannerFolders::norvikdImport(database, patient, Job::Silent()).value_or(""), *study);
    QFile kept(home.filePath("Storage/" + *study + "/Projects/scans/lower.stl"));
    ASSERT_TRUE(kept.open(QIODevice::ReadOnly));
    EXPECT_EQ(kept.readAll(), "first");
    // The scans folder holds no description of the patient, and this importer fails without one.
    EXPECT_FALSE(ScannerFolders::norvikdImport(database, patient + "/scans", Job::Silent()));

    const QString face = source.filePath("face");
    fixture::Write(face + "/ct", fixture::RampVolume());
    Put(face + "/ct/UpperJaw.stl", "solid");
    Put(face + "/front.jpg", "picture");
    QString series;
    const Result<QString> scanned = ScannerFolders::velmoraImport(database, face, series, Job::Silent());
    ASSERT_TRUE(scanned) << scanned.error().text;
    EXPECT_EQ(database.loadImageData(*scanned, series).size(), 16);
    // The model from the ct folder gets a prefix to its name; the picture keeps its own.
    for (const char* file : {"[Anatomy]UpperJaw.stl", "front.jpg"})
        EXPECT_TRUE(QFile::exists(home.filePath("Storage/" + *scanned + "/Projects/" + file))) << file;

    // This importer accepts the folder that was refused above. Since scans is now the source
    // itself, lower.stl lands directly in Projects and not in a subfolder.
    const Result<QString> mouth = ScannerFolders::meditImport(database, patient + "/scans", Job::Silent());
    ASSERT_TRUE(mouth) << mouth.error().text;
    EXPECT_TRUE(QFile::exists(home.filePath("Storage/" + *mouth + "/Projects/lower.stl")));
    const int patients = database.loadStudyData("*").size();
    // A missing folder must fail without leaving an empty patient in the list.
    EXPECT_FALSE(ScannerFolders::meditImport(database, source.filePath("nowhere"), Job::Silent()));
    EXPECT_EQ(database.loadStudyData("*").size(), patients);
}

}  // namespace
