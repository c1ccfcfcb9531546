/*
 * Tests how scans come over from a scanner's own program: RunScannerProgram starts it on a folder,
 * then NameHandedScans gives the files it left there names that tell their kind. A shell script
 * plays the program, writing down its arguments and leaving the files a test asks for. The script
 * needs a POSIX shell.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "VexelOpen/browser/import/ScannerProgram.h"

namespace {

/// A scanner's program that leaves these files, and what it was called with.
QString Program(const QTemporaryDir& home, const QStringList& files, const QByteArray& project = {}) {
    const QString path = home.filePath("scanner");
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    // The second argument is the folder for the scans, after "-quvero", so the script goes there
    // before it writes files.
    file.write("#!/bin/sh\necho \"$@\" > " + home.filePath("called").toUtf8() + "\ncd \"$2\"\n");
    for (const QString& scan : files) file.write("echo scan > '" + scan.toUtf8() + "'\n");
    if (!project.isEmpty()) file.write("echo '" + project + "' > case.sop\n");
    // The script has to be executable to be started. The file is closed on return, which also
    // writes out what is still buffered.
    file.setPermissions(file.permissions() | QFileDevice::ExeOwner);
    return path;
}

QStringList Names(const HandedScans& scans) {
    QStringList names;
    for (const QString& file : scans.files) names << QFileInfo(file).fileName();
    return names;
}

}  // namespace

// The kind is read from the end of the name whatever its case, and the new suffix is in small
// letters: "Case7-Lower-ModelScan.STL" becomes "[ModelScan]-Lower.stl". "Case7-Upper.stl" names no
// kind and is refused.
TEST(Scanner, HandsOverScansByTheirKind) {
    const QTemporaryDir home, folder;
    const QString program =
        Program(home, {"Case7-Upper-antagonist.stl", "Case7-Lower-ModelScan.STL", "Case7-Upper.stl"});
    ASSERT_TRUE(RunScannerProgram(program, ScannerProtocol::Named, folder.path(), "1.2", Job::Silent()));
    QFile called(home.filePath("called"));
    ASSERT_TRUE(called.open(QIODevice::ReadOnly));
    EXPECT_EQ(called.readAll(), "-quvero " + folder.path().toUtf8() + " -uid 1.2\n");
    const auto scans = NameHandedScans(folder.path(), ScannerProtocol::Named);
    ASSERT_TRUE(scans);
    EXPECT_THAT(Names(*scans), testing::UnorderedElementsAre("[Antagonist]-Upper.stl", "[ModelScan]-Lower.stl"));
    EXPECT_THAT(scans->refused, testing::ElementsAre("Case7-Upper.stl"));
}

TEST(Scanner, AsksTheProjectWhichJawIsTheAntagonist) {
    const QTemporaryDir home, folder;
    // The names tell the jaw but not its role. The project's entry for tooth 21 makes the upper
    // jaw the antagonist; the lower one is the anatomy, and its "-situ" scan the waxup.
    const QString program =
        Program(home, {"a-b-c-d-UpperJaw.stl", "a-b-c-d-LowerJaw.stl", "a-b-c-d-LowerJaw-situ.stl"},
                "<Scan><DentalProject><Tooth Number=\"21\" Preparation=\"7\"/></DentalProject></Scan>");
    ASSERT_TRUE(RunScannerProgram(program, ScannerProtocol::Project, folder.path(), "1.2", Job::Silent()));
    const auto scans = NameHandedScans(folder.path(), ScannerProtocol::Project);
    ASSERT_TRUE(scans);
    EXPECT_THAT(Names(*scans), testing::UnorderedElementsAre("[Antagonist]-UpperJaw.stl", "[Anatomy]-LowerJaw.stl",
                                                             "[Waxup-Prosthesis]-LowerJaw.stl"));
    EXPECT_TRUE(scans->areProjectsRead);

    // A project that breaks off doesn't hold back the scans: the jaw is handed over as anatomy,
    // and areProjectsRead tells that the roles weren't looked up. The new folder keeps the first
    // run's files out.
    const QTemporaryDir other;
    ASSERT_TRUE(RunScannerProgram(Program(home, {"a-b-c-d-UpperJaw.stl"}, "<Scan><Dental"), ScannerProtocol::Project,
                                  other.path(), "1.2", Job::Silent()));
    const auto rest = NameHandedScans(other.path(), ScannerProtocol::Project);
    ASSERT_TRUE(rest);
    EXPECT_FALSE(rest->areProjectsRead);
    EXPECT_THAT(Names(*rest), testing::ElementsAre("[Anatomy]-UpperJaw.stl"));
}

// A program that can't be started is reported as an error with a text, and not as a run without
// scans.
TEST(Scanner, TellsWhenItsProgramFails) {
    const QTemporaryDir folder;
    const Status run = RunScannerProgram("/no/such/program", ScannerProtocol::Named, folder.path(), "1", Job::Silent());
    ASSERT_FALSE(run);
    EXPECT_EQ(run.error().text, "Error starting scanner software");
}
