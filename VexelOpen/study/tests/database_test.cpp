/*
 * Checks TDatabase on real folders: changes are written, files are then damaged, moved or left
 * half done, and the next opening must cope. Small helpers build the changes and read back study
 * names or raw bytes, so that both the answers and the files left on disk can be compared. Several
 * tests keep the first TDatabase in a block of its own, so that it is destroyed before the folder
 * is opened for writing again. Each test has its own temporary folder and shares no state with the
 * others.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QFile>
#include <QTemporaryDir>

#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TSeries.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/study/TStudy.h"

namespace {

DatabaseRow Row(std::initializer_list<std::pair<const char*, QString>> pairs) {
    DatabaseRow row;
    for (const auto& [key, value] : pairs) row.setKeyValue(key, value);
    return row;
}

// File names run upwards while instance numbers run downwards: of 12 images, a.dcm has number 12
// and l.dcm number 1. An order by name can thus be told from one by number. With no images the
// change holds the study row alone.
DatabaseChange Study(const QString& id, const QString& name, int images = 0) {
    DatabaseChange change;
    change.addNodeToStdDom(Row({{"study_instance_UID", id}, {"patient_name", name}}));
    for (int i = 0; i < images; ++i)
        change.addNodeToDom(Row({{"study_instance_UID", id},
                                 {"series_instance_UID", "s"},
                                 {"image_filename", QString(QChar('a' + i)) + ".dcm"},
                                 {"image_instance_number", QString::number(images - i)}}));
    return change;
}

QStringList Names(const TDatabase& database) {
    QStringList names;
    for (const TStudy& study : database.loadStudyData("*")) names << study.patient_name;
    return names;
}

QByteArray Content(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

TEST(Database, KeepsWhatWasWrittenAndFindsIt) {
    const QTemporaryDir folder;
    // Markup characters, an escape character and half of a surrogate pair. XML 1.0 can quote the
    // first but has no way to hold the other two, so the name expected below lacks just those; the
    // [1m stays as plain text.
    const QString odd = QString("Mü\u5C71 <\"&'> \x1B[1m") + QChar(0xD800) + QString(40, 'x');
    {
        TDatabase database;
        ASSERT_TRUE(database.initDom(folder.path()));
        ASSERT_TRUE(database.writeDom(Study("1", odd, 12)));
        ASSERT_TRUE(database.writeDom(Study("2", "Second", 1)));
        DatabaseChange edit;
        // The row carries no patient_name, yet Second must still be listed afterwards: a row
        // changes the keys it has and leaves the rest.
        edit.addNodeToStdDom(Row({{"study_instance_UID", "2"}, {"study_comment", "line\nline"}}));
        edit.removeImagesDom("2", "*");
        ASSERT_TRUE(database.writeDom(edit));
    }
    TDatabase database;
    ASSERT_TRUE(database.initDom(folder.path()));
    EXPECT_EQ(Names(database), QStringList({QString("Mü\u5C71 <\"&'> [1m") + QString(40, 'x'), "Second"}));
    EXPECT_EQ(database.returnStudyDom("2").value("study_comment"), "line\nline");
    EXPECT_EQ(database.loadImageData("1", "s", "/x/").first(), "/x/l.dcm");
    EXPECT_EQ(database.loadImageData("1", "*").size(), 12);
    EXPECT_TRUE(database.loadImageData("2", "*").isEmpty());
    EXPECT_TRUE(database.loadDataDom("1", "s", "c.dcm"));
    EXPECT_TRUE(database.returnSeriesDom("1", "s").isEmpty());
}

TEST(Database, LosesNothingWhenTheProgramIsKilled) {
    const QTemporaryDir folder;
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    // The child writes studies without end and reports each index after writeDom has succeeded.
    // Whatever was reported before the kill must be found afterwards.
    const pid_t child = fork();
    if (child == 0) {
        TDatabase database;
        if (!database.initDom(folder.path())) _exit(1);
        for (int i = 0;; ++i) {
            if (!database.writeDom(Study(QString::number(i), "Patient", 3))) _exit(1);
            if (write(ready[1], &i, sizeof i) < 0) _exit(1);
        }
    }
    int last = 0;
    while (last < 20) ASSERT_EQ(read(ready[0], &last, sizeof last), static_cast<ssize_t>(sizeof last));
    // SIGKILL can't be caught, so no destructor tidies up. The wait ensures that the child is gone
    // before its folder is opened here.
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    // The pipe may hold more that was acknowledged.
    close(ready[1]);
    // The read returns 0 once no write end is open: the child's went with it, the parent's was
    // closed just above. Without that close the loop would block for ever. It leaves the highest
    // reported index in last.
    while (read(ready[0], &last, sizeof last) > 0) {
    }

    // A change that was cut off in the middle is no change.
    QFile log(folder.filePath("changes.log"));
    ASSERT_TRUE(log.open(QIODevice::Append));
    log.write(Content(log.fileName()).left(70));
    log.close();
    for (int run = 0; run < 2; ++run) {
        TDatabase database;
        ASSERT_TRUE(database.initDom(folder.path()));
        const int count = Names(database).size();
        // Indices start at 0, so a last report of 25 means 26 studies, or 27 if the kill fell
        // between a write and its report. Three images per study show that a change arrives whole
        // or not at all.
        EXPECT_TRUE(count == last + 1 || count == last + 2) << count << " " << last;
        EXPECT_EQ(database.loadImageData("*", "*").size(), 3 * count);
        EXPECT_EQ(database.returnStudyDom(QString::number(last)).value("patient_name"), "Patient");
    }
}

TEST(Database, LeavesADamagedListAlone) {
    for (const QByteArray& damage : {QByteArray(), QByteArray("<?xml version=\"1.0\"?><DATAPACKET><ROWDATA><ROW a=")}) {
        const QTemporaryDir folder;
        const QString list = folder.filePath("xmlStudiesList.xml");
        {
            TDatabase database;
            ASSERT_TRUE(database.initDom(folder.path()));
            ASSERT_TRUE(database.writeDom(Study("1", "First", 2)));
            ASSERT_TRUE(database.backupDBFiles(BackupPreImport));
            ASSERT_TRUE(database.writeDom(Study("2", "Second")));
        }
        QFile file(list);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(damage);
        file.close();
        TDatabase database;
        // Opening fails, but the object can still read images. Writing is refused, and the damaged
        // bytes stay exactly as they were.
        const Status opened = database.initDom(folder.path());
        ASSERT_FALSE(opened);
        EXPECT_THAT(opened.error().text, testing::HasSubstr("xmlStudiesList.xml is damaged"));
        EXPECT_EQ(database.loadImageData("1", "*").size(), 2);
        EXPECT_FALSE(database.writeDom(Study("3", "Third")));
        EXPECT_EQ(Content(list), damage);

        // The restore also ends the refusal: the same object takes a change right after, without
        // another initDom.
        ASSERT_TRUE(database.restoreDBFiles(folder.path()));
        EXPECT_EQ(Names(database), QStringList("First"));
        EXPECT_TRUE(database.writeDom(Study("3", "Third")));
    }
}

// Each study has its own image list under Storage, so opening succeeds and study 2 takes changes
// while study 1 refuses them. The count of 3 is study 2 alone; the two images of study 1 are left
// out.
TEST(Database, KeepsADamagedListOfImagesFromItsOwnStudyOnly) {
    const QTemporaryDir folder;
    const QString list = folder.filePath("Storage/1/xmlImagesList.xml");
    {
        TDatabase database;
        ASSERT_TRUE(database.initDom(folder.path()));
        ASSERT_TRUE(database.writeDom(Study("1", "First", 2)));
    }
    QFile file(list);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("<ROW");
    file.close();
    TDatabase database;
    ASSERT_TRUE(database.initDom(folder.path()));
    EXPECT_FALSE(database.checkImages("1"));
    EXPECT_FALSE(database.writeDom(Study("1", "First", 3)));
    EXPECT_TRUE(database.writeDom(Study("2", "Second", 3)));
    EXPECT_EQ(database.loadImageData("*", "*").size(), 3);
    EXPECT_EQ(Content(list), "<ROW");
}

TEST(Database, TakesOverTheOneListOfOlderDatabases) {
    const QTemporaryDir folder;
    const QString old = folder.filePath("xmlImagesList.xml");
    const QByteArray head = "<DATAPACKET><ROWDATA>", end = "</ROWDATA></DATAPACKET>";
    const QByteArray rows =
        "<ROW study_instance_UID='1' series_instance_UID='s' image_filename='a.dcm' image_comment='x'/>"
        "<ROW study_instance_UID='2' series_instance_UID='s' image_filename='b.dcm'/>";
    // The list without its closing tags comes first and must be refused and left in place. The
    // whole one then replaces it and is split up among the studies.
    for (const QByteArray& content : {head + rows, head + rows + end}) {
        QFile file(old);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        file.close();
        const bool isWhole = content.endsWith(end);
        for (int run = 0; run < 2; ++run) {
            TDatabase database;
            EXPECT_EQ(database.initDom(folder.path()).has_value(), isWhole);
            EXPECT_EQ(database.loadImageData("*", "*").size(), isWhole ? 2 : 0);
            EXPECT_EQ(QFile::exists(old), !isWhole);
        }
    }
    EXPECT_EQ(Content(folder.filePath("backup/xmlImagesList.xml.bak")), head + rows + end);
    EXPECT_TRUE(Content(folder.filePath("Storage/1/xmlImagesList.xml")).contains("image_comment=\"x\""));
}

TEST(Database, RestoresTheImagesOfBeforeAnImport) {
    const QTemporaryDir folder;
    {
        TDatabase database;
        ASSERT_TRUE(database.initDom(folder.path()));
        ASSERT_TRUE(database.writeDom(Study("1", "First", 2)));
        ASSERT_TRUE(database.backupDBFiles(BackupPreImport));
        // a.dcm and b.dcm are listed already, so these five rows make five images, not seven; with
        // the one of Second that gives 6. Going back to 2 needs a backup that covers the image
        // lists too.
        ASSERT_TRUE(database.writeDom(Study("1", "First", 5)));
        ASSERT_TRUE(database.writeDom(Study("2", "Second", 1)));
    }
    TDatabase database;
    ASSERT_TRUE(database.initDom(folder.path()));
    EXPECT_EQ(database.loadImageData("*", "*").size(), 6);
    ASSERT_TRUE(database.restoreDBFiles(folder.path()));
    EXPECT_EQ(database.loadImageData("*", "*").size(), 2);
    EXPECT_EQ(Names(database), QStringList("First"));
}

TEST(Database, AnotherProgramCanOnlyLook) {
    const QTemporaryDir folder;
    TDatabase first;
    ASSERT_TRUE(first.initDom(folder.path()));
    ASSERT_TRUE(first.writeDom(Study("1", "First")));
    TDatabase second;
    EXPECT_FALSE(second.initDom(folder.path()));
    EXPECT_EQ(Names(second), QStringList("First"));
    EXPECT_FALSE(second.writeDom(Study("2", "Second")));
    EXPECT_FALSE(second.restoreDBFiles(folder.path()));
    EXPECT_TRUE(first.writeDom(Study("3", "Third")));
    // The planner may not save either, nor meddle with what the other is saving.
    EXPECT_EQ(second.modeWord() & 1, 1);
    const std::string projects = folder.filePath("Storage").toStdString();
    EXPECT_FALSE(FileSwitch::Begin(projects, "plan"));
    // The refusal hangs on second: once it is closed Begin succeeds, although first has been open
    // all along.
    second.close();
    EXPECT_TRUE(FileSwitch::Begin(projects, "plan"));
}

TEST(Database, MakesNoNewOneWhereAnotherIsExpected) {
    const QTemporaryDir disk;
    const QString folder = disk.filePath("patients");
    TDatabase database;
    // Access::Existing fails on a missing folder without creating it. The plain call creates it
    // with an id, which later openings keep.
    EXPECT_FALSE(database.initDom(folder, TDatabase::Access::Existing));
    EXPECT_FALSE(QFile::exists(folder));
    ASSERT_TRUE(database.initDom(folder));
    const QString id = TDatabase::idOf(folder);
    EXPECT_FALSE(id.isEmpty());
    ASSERT_TRUE(database.initDom(folder, TDatabase::Access::Existing));
    EXPECT_EQ(TDatabase::idOf(folder), id);
}

TEST(Database, FinishesAnInterruptedDeletion) {
    const QTemporaryDir folder;
    for (int run = 0; run < 2; ++run) {
        TDatabase database;
        ASSERT_TRUE(database.initDom(folder.path()));
        EXPECT_EQ(Names(database), QStringList(run ? QStringList("Second") : QStringList()));
        if (run) break;
        ASSERT_TRUE(database.writeDom(Study("1", "First", 2)));
        ASSERT_TRUE(database.writeDom(Study("2", "Second", 2)));
        database.close();
        // A deletion that stopped here has moved the images aside but still lists the study. The
        // next opening must drop study 1 from the list and remove the folder.
        ASSERT_TRUE(QFile::rename(folder.filePath("Storage/1"), folder.filePath("Storage/.deleted-1")));
    }
    EXPECT_FALSE(QFile::exists(folder.filePath("Storage/.deleted-1")));
}

/// Wherever a restore was stopped, the next start ends it.
TEST(Database, FinishesAnInterruptedRestore) {
    for (int done = 0; done <= 3; ++done) {
        const QTemporaryDir folder;
        {
            TDatabase database;
            ASSERT_TRUE(database.initDom(folder.path()));
            ASSERT_TRUE(database.writeDom(Study("1", "First")));
        }
        const QString list = folder.filePath("xmlStudiesList.xml"), log = folder.filePath("changes.log");
        ASSERT_TRUE(QFile::copy(list, list + ".restored"));
        {
            TDatabase database;
            ASSERT_TRUE(database.initDom(folder.path()));
            ASSERT_TRUE(database.writeDom(Study("2", "Second")));
        }
        QFile plan(folder.filePath("renames.pending"));
        ASSERT_TRUE(plan.open(QIODevice::WriteOnly));
        // Pairs of old and new name, relative to the database folder. The last source leads out of
        // that folder and must be passed over, while the others are still carried out.
        plan.write(R"([["xmlStudiesList.xml", "xmlStudiesList.xml.replaced"],
                       ["xmlStudiesList.xml.restored", "xmlStudiesList.xml"], ["changes.log", "changes.log.replaced"],
                       ["../../etc/hostname", "stolen"]])");
        plan.close();
        // done counts the renames made before the stop. With 2, the restored list is already in
        // place and the next opening has just the log to move.
        EXPECT_TRUE(done < 0 + 1 || QFile::rename(list, list + ".replaced"));
        EXPECT_TRUE(done < 1 + 1 || QFile::rename(list + ".restored", list));
        EXPECT_TRUE(done < 2 + 1 || QFile::rename(log, log + ".replaced"));
        // The second opening must not repeat the plan: that would move the list with First over
        // the replaced one, where Second is looked for below.
        for (int run = 0; run < 2; ++run) {
            TDatabase database;
            ASSERT_TRUE(database.initDom(folder.path()));
            EXPECT_EQ(Names(database), QStringList("First")) << done;
        }
        EXPECT_TRUE(Content(list + ".replaced").contains("Second"));
        EXPECT_FALSE(QFile::exists(folder.filePath("stolen")));
    }
}

}  // namespace
