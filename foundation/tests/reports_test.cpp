/*
 * Exercises the removal of private parts from texts and the crash handler's local records. The
 * handler keeps its state as files under crash-db, which the tests read back directly. The death
 * test crashes a child process and then starts the handler again on the same folder, as a
 * restarted program would, to pick up what the child left.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <thread>

#include "foundation/reports/CrashHandler.h"
#include "foundation/reports/privacy.h"

namespace {

QString Read(const QString& path) {
    QFile file(path);
    // A missing file gives "(none)" and an empty one "", a difference that the project list test
    // relies on.
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : "(none)";
}

struct Reports : testing::Test {
    // Has to stand before db, which is built from it during construction.
    QTemporaryDir dir;
    const QString db = dir.filePath("crash-db/");

    // The caller keeps the returned guard in a variable for as long as it uses the handler.
    auto Start() {
        return CrashHandler::initializeCrashHandler("Quvero", "https://reports.example", "test", "1.0",
                                                    dir.path() + '/', {dir.filePath("log.txt")},
                                                    CrashHandler::HandlerScope::Application);
    }
};

using ReportsDeathTest = Reports;

}  // namespace

TEST(Privacy, HidesWhatTellsWhoSomebodyIs) {
    // Registers a name whose parts are then hidden separately and in any case, so "jane doe"
    // becomes two placeholders further down.
    HideInReports("Doe^Jane");
    // The last two cases must come back unchanged: a slash between words is no path, and a long
    // class name is no key.
    const std::pair<const char*, const char*> cases[] = {
        {"can't open /home/ann/Jane Q Public/a.stl: no permission", "can't open <path>: no permission"},
        {"Authorization: Bearer abc.def", "Authorization: Bearer <hidden>"},
        {"{\"password\": \"hunter2\", \"n\": 1}", "{\"password=<hidden>\", \"n\": 1}"},
        {"GET https://host/a?ticket=1234&x=2", "GET https://host/a?ticket=<hidden>&x=<hidden>"},
        {"study of MILLER^PETER ANTON", "study of <name>"},
        {"signed in as ann@clinic.example", "signed in as <address>"},
        {"patient jane doe opened", "patient <name> <name> opened"},
        {"key 0123456789abcdef0123456789abcdef", "key <hidden>"},
        {"upper/lower jaw, 12 of 32 slices", "upper/lower jaw, 12 of 32 slices"},
        {"vtkOpenGLGPUVolumeRayCastMapper failed", "vtkOpenGLGPUVolumeRayCastMapper failed"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(WithoutPrivateParts(text), expected);
}

TEST_F(Reports, EventsAreWrittenHereOnly) {
    const auto guard = Start();
    CrashHandler::breadcrumb("opened /home/ann/x", "info");
    const auto id = CrashHandler::sendEvent("Issue", "it hurts, token=abc");
    ASSERT_TRUE(id);
    const QString text = Read(CrashHandler::reportPath(*id));
    for (const char* part : {"Message: it hurts, token=<hidden>", "Release: Quvero@1.0", "info: opened <path>"})
        EXPECT_TRUE(text.contains(part)) << part;
    // The report carries the same run id as the file in the database folder, which ties the two
    // together.
    EXPECT_TRUE(text.contains("qv.run_uuid: " + Read(db + "run_uuid")));
}

TEST_F(Reports, ProjectFilesFollowTheState) {
    const auto guard = Start();
    CrashHandler::setCurrentProject("/p/case", PlanOnly);
    EXPECT_EQ(CrashHandler::getProjectFiles().size(), 15);
    CrashHandler::setCurrentProjectState(static_cast<ViewerCADState>(4));
    // The list is stored as one line joined by semicolons, and a change of state alone rewrites
    // it.
    EXPECT_TRUE(Read(db + "__xvexel_files").endsWith(";/p/case.mobile.json.data;/p/case.bspr;/p/case.bspd"));
    CrashHandler::setCurrentProjectState(NoProject);
    // NoProject leaves an empty file behind, whereas clearing the project removes the file.
    EXPECT_EQ(Read(db + "__xvexel_files"), "");
    CrashHandler::clearCurrentProject();
    EXPECT_EQ(Read(db + "__xvexel_files"), "(none)");
}

TEST_F(ReportsDeathTest, ACrashLeavesAReportForTheNextStart) {
    // In this style the child runs the test program anew instead of continuing after a fork, so it
    // doesn't inherit the handler or threads of this process.
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    // The child builds its own fixture with another temporary folder, so both processes need a
    // fixed path to meet at.
    const QString marker = QDir::homePath() + "/crash-test";
    const auto crash = [&] {
        // Files of an earlier, aborted run would otherwise be taken for this crash.
        QDir(marker).removeRecursively();
        QDir().mkpath(marker);
        const auto guard = CrashHandler::initializeCrashHandler("Quvero", "", "test", "1.0", marker + '/', {},
                                                                CrashHandler::HandlerScope::Local);
        CrashHandler::setExportIntermediateHandler([](const QString& path, void*, StructureType) {
            QFile(path + ".stl").open(QIODevice::WriteOnly);
            return path + ".stl";
        });
        // The handler above ignores the pointer, so the address of dir just serves as a key.
        CrashHandler::addIntermediateStructure(&dir, StructureType::Mesh, "crown");
        CrashHandler::setCurrentProject("/p/case", PlanOnly);
        CrashHandler::breadcrumb("last words", "info");
        // The signal is raised on a second thread, so the report has to work outside the thread
        // that set up the handler.
        std::thread([] { raise(SIGSEGV); }).join();
    };
    EXPECT_EXIT(crash(), testing::KilledBySignal(SIGSEGV), "");

    // This is the next start: same folder, but in the process that survived.
    const auto guard = CrashHandler::initializeCrashHandler("Quvero", "", "test", "1.0", marker + '/', {},
                                                            CrashHandler::HandlerScope::Local);
    const auto last = CrashHandler::lastCrash();
    ASSERT_TRUE(last);
    const QString report = Read(last->report);
    for (const char* part : {"Signal: 11", "info: last words", "libquvero_foundation.so"})
        EXPECT_TRUE(report.contains(part)) << part << report.toStdString();
    // The 15 files of a PlanOnly project plus the exported crown, which comes first.
    ASSERT_EQ(last->projectFiles.size(), 16);
    EXPECT_TRUE(last->projectFiles[0].endsWith("/tmp/intermediate/crown_0.stl"));
    EXPECT_TRUE(QFile::exists(last->projectFiles[0]));
    // Deletes the exported file, while the paths already fetched in last stay usable for the check
    // below.
    CrashHandler::forgetEvidence();
    EXPECT_FALSE(QFile::exists(last->projectFiles[0]));
    CrashHandler::forgetLastCrash();
    EXPECT_FALSE(CrashHandler::lastCrash());
    QDir(marker).removeRecursively();
}
