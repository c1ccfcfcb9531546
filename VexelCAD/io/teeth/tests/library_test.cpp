/*
 * Write libraries to disk with the generic teeth, read them back and compare poses, shapes and
 * choices. Make derives the GUID from the name, so that both ways to look a library up can be
 * tried. The later tests also use the static state of xTeethDatabase, namely the borrowed name,
 * the replay folder and the teeth in memory, and take back what they set there.
 */
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <cmath>

#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "foundation/Context.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Three upper teeth on each side of the midline, whose frames are turned by an angle.
xTeethLibrary Make(const QString& name, double angle) {
    xTeethLibrary library;
    library.name = name;
    library.guid = name + "-id";
    const double c = std::cos(angle), s = std::sin(angle);
    // The order is 11, 21, 12, 22, 13, 23; tests pick teeth by index from it. They stand 4, 12 and
    // 20 from the midline, with negative x in quadrant 1.
    for (const int place : {1, 2, 3})
        for (const int quadrant : {1, 2}) {
            const double x = (quadrant == 1 ? -1 : 1) * (place * 8 - 4);
            // Above, the y axis leads to the patient's left, and the tongue lies behind.
            library.teeth.push_back({quadrant * 10 + place, {{s, c, 0}, {c, -s, 0}, {0, 0, -1}, {x, 0, 5}}});
        }
    return library;
}

}  // namespace

TEST(TeethLibraries, ComeBackFromDiskWithBothSides) {
    QTemporaryDir folder;
    xTeethLibrary library = Make("Own Set", 0);
    ASSERT_TRUE(library.Write(folder.filePath("own"), &teeth::FindGenericTooth));
    QDir(folder.path()).mkpath("no library");
    QDir(folder.path()).mkpath("damaged");
    QFile damaged(folder.filePath("damaged/meta_data.xml"));
    // A tag that is opened 30000 times and never closed: the description exists but can't be read,
    // so the folder must be passed over.
    ASSERT_TRUE(damaged.open(QFile::WriteOnly) && damaged.write(QByteArray("<Teeth_library>").repeated(30000)) > 0);
    damaged.close();

    const xTeethDatabase database({folder.filePath("missing"), folder.path()});
    ASSERT_EQ(database.GetTeethLibraries().size(), 1u);
    const xTeethLibrary* const read = database.GetTeethLibrary("own set", true);
    ASSERT_TRUE(read);
    EXPECT_EQ(read, database.GetTeethLibrary("Own Set-id", false));
    ASSERT_EQ(read->teeth.size(), 6u);
    // Exact, as the angle 0 gives whole numbers, which six decimals keep.
    EXPECT_EQ(read->teeth[3].pose, library.teeth[3].pose);
    // 12 comes straight from its files, 22 is the mirror image of the same files.
    for (const int number : {12, 22}) {
        const auto tooth = read->LoadTooth(number);
        ASSERT_TRUE(tooth) << tooth.error().text;
        const auto before = *teeth::FindGenericTooth(number);
        EXPECT_EQ((*tooth)->number, number);
        EXPECT_LT(ml::distance((*tooth)->landmarks.mesial, before->landmarks.mesial), 1e-4);
        EXPECT_NEAR((*tooth)->pontic->ComputeVolume(), before->pontic->ComputeVolume(), .01);
        ASSERT_TRUE((*tooth)->neck);
        for (const vec3f& p : (*tooth)->neck->Points())
            EXPECT_LT((*tooth)->crown->polygon_tree()->closest(p).distance2, 1e-6) << number;
    }
    // The library has places 1 to 3 and no more.
    EXPECT_FALSE(read->LoadTooth(14));
    // LoadTooth needs the pontic as well as the crown, and reads the disk anew for each call.
    ASSERT_TRUE(QFile::remove(folder.filePath("own/pontics/upperjaw/1.expd")));
    EXPECT_FALSE(read->LoadTooth(11));
}

TEST(TeethLibraries, WithOtherAxesAreTurnedAlongTheArch) {
    QTemporaryDir folder;
    // In radians, and beyond the 22.5 degrees that TurnToArch takes for the bend of the arch.
    const double angle = 1.2;
    xTeethLibrary library = Make("Turned", angle);
    ASSERT_TRUE(library.Write(folder.path(), &teeth::FindGenericTooth));
    const auto read = xTeethLibrary::Read(folder.path());
    ASSERT_TRUE(read);
    const auto before = *teeth::FindGenericTooth(12), after = *read->LoadTooth(12);
    // Where a point lies in the patient must not depend on the frame.
    const teeth::ToothPose along{{0, 1, 0}, {1, 0, 0}, {0, 0, -1}, {-12, 0, 5}};
    for (const int i : {0, 100, 5000}) {
        // The old crown in its turned frame and the loaded one, turned by 1.2 to the arch, in the
        // straight frame have to meet.
        const vec3d was = library.teeth[2].pose(vec3d(before->crown->Points()[i]));
        EXPECT_LT(ml::distance(was, along(vec3d(after->crown->Points()[i]))), 1e-3);
    }
}

TEST(TeethLibraries, GetTheWisdomTeethThatTheyLack) {
    QTemporaryDir folder;
    xTeethLibrary library;
    for (const int place : {6, 7})
        library.teeth.push_back({30 + place, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {30, place * 10., 0}}});
    // Written with 36 at y = 60 and 37 at 70; reading adds 38 one step further, with the shape of
    // 37.
    ASSERT_TRUE(library.Write(folder.path(), &teeth::FindGenericTooth));
    const auto read = xTeethLibrary::Read(folder.path());
    ASSERT_EQ(read->teeth.size(), 3u);
    EXPECT_EQ(read->teeth[2].number, 38);
    EXPECT_NEAR(read->teeth[2].pose.origin.y, 80, 1e-3);
    const auto wisdom = read->LoadTooth(38), second = read->LoadTooth(37);
    ASSERT_TRUE(wisdom && second);
    EXPECT_EQ((*wisdom)->number, 38);
    EXPECT_NEAR((*wisdom)->pontic->ComputeVolume(), (*second)->pontic->ComputeVolume(), 1e-3);
}

TEST(TeethLibraries, TellTheUsualOne) {
    const Context context;
    const QTemporaryDir folder, settings;
    // The path is set and the file made before the engine starts, so that the choices below go to
    // the temporary folder.
    SetLocalSettingsPath(settings.path() + '/');
    ASSERT_TRUE(QFile(settings.filePath("options.ini")).open(QFile::WriteOnly));
    InitSettingsEngine();
    for (const char* const name : {"A", "QV Generic JP-1"})
        ASSERT_TRUE(Make(name, 0).Write(folder.filePath(name), &teeth::FindGenericTooth));
    const xTeethDatabase database({folder.path()});
    for (const auto& [wanted, usual] : {std::pair("a", "A"), {"missing", "QV Generic JP-1"}, {"", "QV Generic JP-1"}}) {
        WriteStringSetting("Options", "TeethLibrary", wanted);
        EXPECT_EQ(database.GetUsualLibrary()->name, usual) << wanted;
    }

    // An older design doesn't change what the user takes for others.
    xTeethDatabase::Borrow("A");
    EXPECT_EQ(database.GetUsualLibrary()->name, "A");
    EXPECT_EQ(database.GetUsualLibrary(false)->name, "QV Generic JP-1");
    // Choosing takes the borrowed name back, too, so none is left for other tests.
    xTeethDatabase::Choose("QV Generic JP-1");
    EXPECT_EQ(database.GetUsualLibrary()->name, "QV Generic JP-1");
}

TEST(TeethLibraries, OfAReplayComeFirst) {
    // QCoreApplication keeps a reference to the count, so the variable has to outlive it.
    int none = 0;
    const QCoreApplication application(none, nullptr);
    const QTemporaryDir folder;
    ASSERT_TRUE(Make("Recorded", 0).Write(folder.filePath("one"), &teeth::FindGenericTooth));
    const auto usual = [] {
        // Made anew for each question, as a database reads its folders once, when it is made.
        const xTeethDatabase all(xTeethDatabase::Folders());
        return all.GetUsualLibrary() ? all.GetUsualLibrary()->name : QString();
    };
    xTeethDatabase::SetReplayFolder(folder.path());
    EXPECT_EQ(usual(), "Recorded");
    EXPECT_TRUE(xTeethDatabase::FindTooth("Recorded-id", 11));
    // This clears the teeth in memory; otherwise tooth 11 would still be found below.
    xTeethDatabase::SetReplayFolder({});
    EXPECT_NE(usual(), "Recorded");
    EXPECT_FALSE(xTeethDatabase::FindTooth("Recorded-id", 11));
}

TEST(TeethLibraries, OfTheUserAreRenamedAndRemoved) {
    int none = 0;
    const QCoreApplication application(none, nullptr);
    std::vector<xTeethLibrary> own{Make("First", 0), Make("Second", 0)};
    for (xTeethLibrary& library : own) {
        // Sets the folder in the library, which renaming and removing go by.
        const Status added = xTeethDatabase::AddTeethLibrary(library, &teeth::FindGenericTooth);
        ASSERT_TRUE(added) << added.error().text;
    }
    const auto find = [](const char* name) {
        const xTeethDatabase all(xTeethDatabase::Folders());
        const xTeethLibrary* const found = all.GetTeethLibrary(name, true);
        return found ? found->guid : QString();
    };
    EXPECT_FALSE(xTeethDatabase::RenameTeethLibrary(own[1], "first"));
    // The library goes in by value: own[1] keeps the name Second, but its GUID and folder still
    // fit for the steps below.
    EXPECT_TRUE(xTeethDatabase::RenameTeethLibrary(own[1], "Third"));
    EXPECT_EQ(find("Third"), own[1].guid);
    EXPECT_TRUE(xTeethDatabase::FindTooth(own[1].guid, 11));
    EXPECT_TRUE(xTeethDatabase::RemoveTeethLibrary(own[1]));
    EXPECT_FALSE(xTeethDatabase::FindTooth(own[1].guid, 11));
    EXPECT_EQ(find("First"), own[0].guid);
    EXPECT_TRUE(xTeethDatabase::RemoveTeethLibrary(own[0]));
}
