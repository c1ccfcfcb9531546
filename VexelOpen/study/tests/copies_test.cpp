/*
 * Tests moving, backing up, restoring and handing on a whole patient database with real files in a
 * temporary folder. The fixture imports a series and adds a doctor, a project and a file that
 * doesn't belong to the database; each test then makes a copy and has `IsWhole` open it as a
 * database of its own. Between these steps come requests that must fail, followed by checks that
 * they left nothing behind or changed nothing.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QProcess>
#include <QStandardPaths>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TDoctorInfo.h"
#include "VexelOpen/study/copies/Backup.h"
#include "VexelOpen/study/copies/DatabaseFolder.h"
#include "VexelOpen/study/copies/PatientDisc.h"
#include "VexelOpen/study/importDir.h"
#include "VexelOpen/study/tests/fixture.h"
#include "foundation/study/TStudy.h"

namespace {

// Creates missing parent folders, so tests can name any path below `home`.
void Write(const QString& path, const QByteArray& text) {
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(text);
}

/// A patient with images, a project and a doctor, in a folder that holds a file of the user too.
class Copies : public testing::Test {
protected:
    // The import has to come first, since it yields the ids of study and series that the later
    // steps use.
    void SetUp() override {
        fixture::Write(home.filePath("source"), fixture::RampVolume());
        ASSERT_TRUE(database.initDom(home.filePath("db")));
        const Result<ImportReport> report = importDir(database, From("source"));
        ASSERT_TRUE(report);
        study = report->studyId;
        series = report->seriesId;
        DatabaseRow doctor, row;
        const QString id = QUuid::createUuid().toString();
        doctor.setKeyValue("doctor_uuid", id);
        doctor.setKeyValue("doctor_name", "Dr. Lind");
        // The row names the imported study and the doctor's id. It has to extend that study, not
        // add a second one, as `IsWhole` expects exactly one.
        row.setKeyValue("study_instance_UID", study);
        row.setKeyValue("doctor_uuid", id);
        DatabaseChange change;
        change.addNodeToDocDom(doctor);
        change.addNodeToStdDom(row);
        ASSERT_TRUE(database.writeDom(change));
        // The project is written straight into the study's folder, without any entry in the lists.
        Write(home.filePath("db/Storage/" + study + "/Projects/Plan.pr"), "plan");
        Write(home.filePath("db/letter.txt"), "mine");
    }
    ImportRequest From(const QString& folder) const {
        ImportRequest request;
        request.sources << home.filePath(folder);
        return request;
    }
    /// Whether the folder holds the patient with everything.
    bool IsWhole(const QString& folder) const {
        // A separate database reads the folder from disk, so what `database` holds in memory can't
        // hide a gap. Read-only access suits a folder that is only being checked.
        TDatabase copy;
        if (!copy.initDom(folder, TDatabase::Access::ReadOnly)) return false;
        const QString storage = folder + "/Storage/" + study;
        const QStringList images = copy.loadImageData(study, series, storage + '/' + series + '/');
        return images.size() == 16 && copy.loadStudyData("*").size() == 1 && copy.loadDoctorData().size() == 1 &&
               std::all_of(images.begin(), images.end(), [](const QString& file) { return QFile::exists(file); }) &&
               QFile::exists(storage + "/Projects/Plan.pr");
    }
    // Hidden entries are listed too, so leftovers under a name with a dot in front would show.
    QStringList Names(const QString& folder) const {
        return QDir(home.filePath(folder)).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
    }

    // Declared before `database` and so destroyed after it: the folder is deleted only once the
    // database is gone.
    const QTemporaryDir home;
    TDatabase database;
    QString study, series;
};

}  // namespace

TEST_F(Copies, MovesTheWholeDatabaseOrNothing) {
    const QString target = home.filePath("new");
    // The target already has a Storage folder with a foreign file, so the move must refuse it and
    // add nothing.
    Write(target + "/Storage/other", "somebody's");
    EXPECT_FALSE(DatabaseFolder::moveExistingDB(database, target, Job::Silent()));
    // This target lies inside the very folder that would be copied.
    EXPECT_FALSE(DatabaseFolder::moveExistingDB(database, home.filePath("db/Storage/new"), Job::Silent()));
    EXPECT_EQ(Names("new"), QStringList("Storage"));
    // Cancelled before it starts, the job must leave the folder empty or missing; `Names` gives an
    // empty list for both.
    Job stopped;
    stopped.Cancel();
    EXPECT_FALSE(DatabaseFolder::moveExistingDB(database, home.filePath("free"), stopped));
    EXPECT_TRUE(Names("free").isEmpty());

    ASSERT_TRUE(DatabaseFolder::moveExistingDB(database, home.filePath("free"), Job::Silent()));
    EXPECT_TRUE(IsWhole(home.filePath("free")));
    // The database is opened in its new place before the old one is cleared. `Remove` takes only
    // what belongs to the database, so the letter stays.
    ASSERT_TRUE(database.initDom(home.filePath("free")));
    ASSERT_TRUE(DatabaseFolder::Remove(home.filePath("db")));
    EXPECT_EQ(Names("db"), QStringList("letter.txt"));
}

TEST_F(Copies, RestoresABackupBesideWhatWasThere) {
    const QString archive = home.filePath("database_backup.zip"), folder = home.filePath("db");
    ASSERT_TRUE(Backup::SaveDatabase(database, archive, Job::Silent()));
    EXPECT_FALSE(Backup::SaveDatabase(database, home.filePath("nowhere/backup.zip"), Job::Silent()));
    // Takes the study out of the lists, so that a restore has something to bring back. That they
    // are still empty after the failed attempts shows that none of these had an effect.
    DatabaseChange lost;
    lost.removeStudyDom(study);
    ASSERT_TRUE(database.writeDom(lost));

    // What holds no database changes nothing.
    Write(home.filePath("settings/options.ini"), "[A]\n");
    // A proper archive, but of settings; the other two cases are a file that is no archive and one
    // that doesn't exist.
    const QString other = home.filePath("other.zip");
    ASSERT_TRUE(Backup::SaveSettings(home.filePath("settings"), other, Job::Silent()));
    for (const QString& bad : {other, home.filePath("db/letter.txt"), home.filePath("missing.zip")})
        EXPECT_FALSE(Backup::RestoreDatabase(bad, database, Job::Silent())) << bad.toStdString();
    EXPECT_TRUE(database.isWritable());
    EXPECT_TRUE(database.loadStudyData("*").isEmpty());

    // Each restore moves the present folder aside and returns its new name. In the second round
    // "-original" is taken, so the number 2 is added. By then the list of studies has been
    // spoiled, so the restore also has to work on a database that can't be opened.
    for (const char* kept : {"-original", "-original-2"}) {
        const Result<QString> old = Backup::RestoreDatabase(archive, database, Job::Silent());
        ASSERT_TRUE(old) << old.error().text;
        EXPECT_EQ(*old, folder + kept);
        EXPECT_TRUE(database.isWritable());
        EXPECT_TRUE(IsWhole(folder));
        // Also when the lists are beyond reading.
        Write(folder + "/xmlStudiesList.xml", "<DATAPACKET");
        EXPECT_FALSE(database.initDom(folder));
    }
    // The folder set aside second is the one that the first restore had filled, so the project
    // must be in it.
    EXPECT_TRUE(QFile::exists(folder + "-original-2/Storage/" + study + "/Projects/Plan.pr"));
    EXPECT_TRUE(Names("db").contains("letter.txt"));

    QFile::remove(home.filePath("settings/options.ini"));
    ASSERT_TRUE(Backup::RestoreSettings(other, home.filePath("settings"), Job::Silent()));
    EXPECT_EQ(Names("settings"), QStringList("options.ini"));
}

TEST_F(Copies, WritesAPatientsDisc) {
    const QString disc = home.filePath("Ana Novak");
    ASSERT_TRUE(PatientDisc::Write(database, {study}, disc, Job::Silent()));
    EXPECT_TRUE(IsWhole(disc));
    EXPECT_FALSE(PatientDisc::Write(database, {study}, disc, Job::Silent()));  // it is there already
    EXPECT_FALSE(PatientDisc::Write(database, {""}, home.filePath("all"), Job::Silent()));
    // Neither the refused requests nor the successful one may leave another folder here, such as
    // "all" or a temporary one.
    EXPECT_EQ(Names("."), QStringList({"Ana Novak", "db", "source"}));

    // Another clinic imports it.
    TDatabase other;
    // An empty database imports the disc like any folder: 16 images and one project must arrive,
    // and no file may be refused.
    ASSERT_TRUE(other.initDom(home.filePath("other")));
    const Result<ImportReport> report = importDir(other, From("Ana Novak"));
    ASSERT_TRUE(report) << report.error().text;
    EXPECT_EQ(report->images, 16);
    EXPECT_EQ(report->projects, 1);
    EXPECT_TRUE(report->refused.empty()) << report->refused[0].file.toStdString();

    // Stands after the checks that need no burning program, so these run on every machine.
    if (QStandardPaths::findExecutable("xorriso").isEmpty()) GTEST_SKIP() << "xorriso isn't installed";
    const QString image = home.filePath("disc.iso");
    // The prefix "stdio:" lets xorriso treat a plain file as a drive, so no burner is needed.
    const Status burnt = PatientDisc::Burn(disc, "stdio:" + image, "Ana Novak", Job::Silent());
    ASSERT_TRUE(burnt) << burnt.error().text;
    // The product is 15360 bytes, more than an image with nothing but file names would need to
    // hold.
    EXPECT_GT(QFileInfo(image).size(), 16 * 24 * 20 * 2);
    EXPECT_FALSE(PatientDisc::Burn(disc, "/dev/nothing", "Ana Novak", Job::Silent()));
}
