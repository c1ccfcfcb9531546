/*
 * Checks that a save leaves either the old project or the new one, and that reading notices what
 * is missing or changed. NumberedPlan puts one number into every part of a plan, and NumberIn
 * reads the files back and returns it only if all parts agree. Between the two, the tests kill the
 * saving process, limit the size of files, close the folder, move files away or flip bits. The
 * choice between JSON and tagged text is shared by the process, so tests that change it set JSON
 * again at their end.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDir>
#include <QDirIterator>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <csignal>
#include <random>
#include <thread>

#include "VexelView/project/PlanFiles.h"
#include "VexelView/project/PlanSums.h"
#include "foundation/files/Checksum.h"

namespace {

// Even numbers use the first and odd ones the second, so going from plan 1 to plan 2 has to remove
// a design file as well as add one.
constexpr const char* Designs[] = {".sgpr", ".qvpr"};

/// A plan whose every part tells its number.
struct NumberedPlan {
    // Record.Voxels only points into this vector, so the plan has to live until its record is
    // written.
    std::vector<short> Voxels;
    PlanRecord Record;

    explicit NumberedPlan(int number, int voxels = 500, int mesh = 3000) : Voxels(std::size_t(voxels), short(number)) {
        const QByteArray bytes(mesh, char(number));
        Record.Main.SetData("NUMBER", number);
        Record.Main.SetData("FUTURE::VALUE", "kept");
        Record.Objects.SetData("COLLECTION_3D::NUMBER", number);
        Record.Objects.SetData("COLLECTION_3D::MESH", bytes.constData(), bytes.size(), nullptr,
                               DataInliningMode::SideFile);
        Record.Summary.SetData("NUMBER", number);
        Record.Voxels = Voxels;
        Record.VoxelSum = SumOfVoxels(Voxels);
        // Designed in another step of the work each time.
        const auto cad = std::make_shared<QTemporaryDir>();
        QFile design(cad->filePath(QString(cadfiles::Name) + Designs[number & 1]));
        // EXPECT because ASSERT returns from the function, which a constructor doesn't allow.
        EXPECT_TRUE(design.open(QIODevice::WriteOnly));
        design.write(QByteArray::number(number));
        // The record shares the temporary folder, which is deleted with the last copy.
        Record.Cad = cad;
    }
    Status Write(const QString& folder) const {
        // Nothing is known of earlier voxel files, so each save starts without one.
        VoxelFile unknown;
        return WritePlan(folder, "plan", Record, unknown);
    }
};

QByteArray Bytes(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// The number that all parts agree on, or -1.
int NumberIn(const QString& folder) {
    // Like the program, which reads the grid first: that completes an interrupted save, voxels included.
    (void)xVarororAzerudiDocument::LoadAuto(folder + "/plan.pr");
    const QByteArray voxels = Bytes(folder + "/plan.prinfo");
    const std::span shown(reinterpret_cast<const short*>(voxels.constData()), std::size_t(voxels.size() / 2));
    const PlanDocuments plan = ReadPlan(folder, "plan");
    // Different defaults, so that two missing numbers don't pass as equal.
    int main = -1, objects = -2;
    plan.Main.GetData("NUMBER", main);
    plan.Objects.GetData("COLLECTION_3D::NUMBER", objects);
    // The design must be there in the form that belongs to the number, and the other form must be
    // gone.
    const bool design = Bytes(folder + "/plan" + Designs[main & 1]) == QByteArray::number(main) &&
                        !QFile::exists(folder + "/plan" + Designs[~main & 1]);
    const bool whole = plan.Problems.isEmpty() && main == objects && design && plan.VoxelSum == SumOfVoxels(shown);
    return whole ? main : -1;
}

// Hidden files are included so that remains of an interrupted save show up; sorting makes two
// lists comparable.
QStringList FilesIn(const QString& folder) {
    QStringList files;
    QDirIterator each(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (each.hasNext()) files << each.next();
    files.sort();
    return files;
}

// The environment can ask for longer runs than the usual ones.
int Rounds(const char* name, int usual) {
    return qEnvironmentVariableIsSet(name) ? qEnvironmentVariableIntValue(name) : usual;
}

}  // namespace

/// Runs in a process of its own, which the next test kills.
TEST(SaverToKill, DISABLED_SavesForEver) {
    const QString folder = qEnvironmentVariable("PLAN_FOLDER");
    for (int number = qEnvironmentVariableIntValue("PLAN_NUMBER");; ++number) {
        // Every fifth save is tagged text, so a kill may also fall into a change of form.
        xVarororAzerudiDocument::SetSaveAsJson(number % 5 != 0);
        // The remainder stays below 100, so the number fits into the char that fills the mesh.
        ASSERT_TRUE(NumberedPlan(number % 100, 200000).Write(folder));
        fputs("saved\n", stdout);
        // Output into a pipe is buffered, so without flushing the test that waits for this word
        // wouldn't hear it in time.
        fflush(stdout);
    }
}

TEST(PlanFiles, AreOldOrNewWhenTheProgramIsKilled) {
    const QTemporaryDir folder;
    ASSERT_TRUE(NumberedPlan(1).Write(folder.path()));
    // A fixed seed repeats the same numbers and delays; the moment of the kill still varies with
    // the machine.
    std::mt19937 random(7);
    for (int round = Rounds("PLAN_KILLS", 6); round > 0; --round) {
        QProcess saver;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("PLAN_FOLDER", folder.path());
        environment.insert("PLAN_NUMBER", QString::number(random() % 90));
        saver.setProcessEnvironment(environment);
        saver.start(QCoreApplication::applicationFilePath(),
                    {"--gtest_also_run_disabled_tests", "--gtest_filter=SaverToKill.*"});
        QByteArray heard;
        while (!heard.contains("saved") && saver.waitForReadyRead(30000)) heard += saver.readAllStandardOutput();
        ASSERT_TRUE(heard.contains("saved")) << heard.constData();
        // The first save is complete by now, so a kill within the next quarter of a second hits a
        // later one at some random step.
        std::this_thread::sleep_for(std::chrono::microseconds(random() % 250000));
        saver.kill();
        saver.waitForFinished();
        // Which number is found doesn't matter, only that all parts agree on it.
        ASSERT_GE(NumberIn(folder.path()), 0) << ReadPlan(folder.path(), "plan").Problems.join('\n').toStdString();
    }
    xVarororAzerudiDocument::SetSaveAsJson(true);
    ASSERT_TRUE(NumberedPlan(5).Write(folder.path()));
    // One completed save must also clear away hidden files that the killed ones left.
    for (const QString& file : FilesIn(folder.path())) EXPECT_FALSE(file.contains("/.")) << file.toStdString();
}

TEST(PlanFiles, StayWhenTheDiskIsFull) {
    const QTemporaryDir folder;
    ASSERT_TRUE(NumberedPlan(1).Write(folder.path()));
    const QStringList before = FilesIn(folder.path());
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    // Going over the limit raises SIGXFSZ, which would end the process. Ignored, it lets the write
    // fail with an error, much as on a full disk.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    // Bytes allowed for each file. The 500 voxels alone take 1000, so no limit here lets a save
    // through, but each stops it at another point.
    for (const rlim_t room : {0, 100, 300, 900}) {
        const rlimit small{room, old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        const Status saved = NumberedPlan(2).Write(folder.path());
        // Lifted before the checks, so that they and the test's own output aren't limited.
        setrlimit(RLIMIT_FSIZE, &old);
        EXPECT_FALSE(saved) << room;
        EXPECT_EQ(NumberIn(folder.path()), 1) << room;
        // The same list as before means that the failed save left nothing behind.
        EXPECT_EQ(FilesIn(folder.path()), before) << room;
    }
    std::signal(SIGXFSZ, handler);
    EXPECT_TRUE(NumberedPlan(2).Write(folder.path()));
}

TEST(PlanFiles, StayInAFolderThatCannotBeWritten) {
    const QTemporaryDir folder;
    ASSERT_TRUE(NumberedPlan(1).Write(folder.path()));
    // Reading and entering stay allowed for everyone, writing for no one.
    QFile::setPermissions(folder.path(), QFile::Permissions(0x5555));
    const uid_t user = geteuid(), nobody = 65534;
    ASSERT_EQ(seteuid(user == 0 ? nobody : user), 0);  // no folder is closed to root
    const Status saved = NumberedPlan(2).Write(folder.path());
    ASSERT_EQ(seteuid(user), 0);
    // Without the right to write, the temporary folder couldn't be removed at the end.
    QFile::setPermissions(folder.path(), QFile::Permissions(0x7700));
    EXPECT_FALSE(saved);
    EXPECT_EQ(NumberIn(folder.path()), 1);
}

TEST(PlanFiles, TellWhatIsMissingAndKeepTheRest) {
    const QTemporaryDir folder;
    ASSERT_TRUE(NumberedPlan(3).Write(folder.path()));
    for (const char* file : {"plan.pr.json", "plan.stlinfo.json", "plan.stlinfo.json.data/0.bin"}) {
        const QString path = folder.filePath(file);
        ASSERT_TRUE(QFile::rename(path, path + ".away")) << file;
        const PlanDocuments plan = ReadPlan(folder.path(), "plan");
        // One missing file gives one problem, even if the file refers to others.
        EXPECT_EQ(plan.Problems.size(), 1) << file;
        int number = 0;
        // If the main file is away, the number must still come from the objects, otherwise from
        // the main file.
        const bool main = QString(file).startsWith("plan.pr");
        (main ? plan.Objects : plan.Main).GetData(main ? "COLLECTION_3D::NUMBER" : "NUMBER", number);
        EXPECT_EQ(number, 3) << file;
        QFile::rename(path + ".away", path);
    }
    EXPECT_EQ(NumberIn(folder.path()), 3);
}

TEST(PlanFiles, TellEveryDamagedByte) {
    const int step = Rounds("PLAN_STEP", 7);
    for (const bool json : {true, false}) {
        const QTemporaryDir folder;
        xVarororAzerudiDocument::SetSaveAsJson(json);
        ASSERT_TRUE(NumberedPlan(4, 50, 40).Write(folder.path()));
        for (const QString& path : FilesIn(folder.path())) {
            const bool summary = path.contains(".mobile");  // nothing of the plan comes from it
            QFile file(path);
            ASSERT_TRUE(file.open(QIODevice::ReadWrite));
            for (qint64 at = 0; at < file.size(); at += step) {
                char byte = 0;
                file.seek(at);
                file.getChar(&byte);
                file.seek(at);
                // Flips one bit, and with a step of 7 its position moves too: bit 0 at byte 0, bit
                // 7 at byte 7, bit 6 at byte 14.
                file.putChar(char(byte ^ (1 << at % 8)));
                // NumberIn opens the file by itself and sees only what has left this buffer.
                file.flush();
                const int number = NumberIn(folder.path());
                EXPECT_TRUE(number == -1 || (summary && number == 4)) << path.toStdString() << ' ' << at;
                file.seek(at);
                file.putChar(byte);
                file.flush();
            }
        }
        // All bytes were put back, so the plan must read as whole again.
        EXPECT_EQ(NumberIn(folder.path()), 4);
    }
    xVarororAzerudiDocument::SetSaveAsJson(true);
}

TEST(PlanFiles, TellOtherVoxels) {
    std::vector<short> voxels(1300000);
    for (std::size_t i = 0; i < voxels.size(); ++i) voxels[i] = short(i * 2654435761u >> 16);
    // Sums of this older kind must still be accepted for the same voxels.
    Checksum older;
    older.Add(voxels.data(), 2 * voxels.size());
    for (const std::string& sum : {SumOfVoxels(voxels), older.Text()}) {
        // Sums the voxels anew at each call, while `sum` stays that of the unchanged ones.
        const auto same = [&] { return IsSumOfVoxels(sum, voxels, SumOfVoxels(voxels)); };
        EXPECT_TRUE(same());
        for (const std::size_t at : {std::size_t(0), voxels.size() / 2, voxels.size() - 1}) {
            voxels[at] ^= 1;
            EXPECT_FALSE(same()) << at;
            voxels[at] ^= 1;
        }
        // Exchanges the first 524288 voxels, 1 MiB, with the next. The values stay the same, so
        // only a sum that depends on their order notices.
        std::swap_ranges(voxels.begin(), voxels.begin() + (1 << 19), voxels.begin() + (1 << 19));
        EXPECT_FALSE(same()) << "in another order";
        std::swap_ranges(voxels.begin(), voxels.begin() + (1 << 19), voxels.begin() + (1 << 19));
    }
}
