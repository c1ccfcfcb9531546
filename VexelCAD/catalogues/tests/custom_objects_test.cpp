/*
 * Runs the database of custom objects against temporary folders: adding, renaming, reloading and
 * removing, with a damaged file and with a folder that can't be used. A second database on the
 * same folder shows that the state comes from disk, and the lengths of two balls of different size
 * tell which mesh belongs to which name.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "VexelCAD/catalogues/xCustomObjectsDatabase.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/tests/shapes.h"

TEST(CustomObjects, KeepApartWhatWouldShareAFileAndSurviveDamage) {
    QTemporaryDir folder;
    const xMeshLabel small("ball", TCADObjectType::Generic, 7, MakeBall(12, 2).get());
    const xMeshLabel large("ball", TCADObjectType::Generic, 8, MakeBall(12, 5).get());
    xCustomObjectsDatabase objects(folder.path());
    ASSERT_TRUE(objects.AddObject("pin 1.5", small));
    ASSERT_TRUE(objects.AddObject("pin 1_5", large));
    // An empty name and one already in use are both refused as bad input.
    for (const char* taken : {"", "pin 1.5"})
        EXPECT_EQ(objects.AddObject(taken, large).error().kind, Failure::Kind::BadInput);
    ASSERT_TRUE(objects.RenameObject(objects.GetEntries()[0], "Anchor"));
    QFile damaged(folder.filePath("damaged.copr"));
    ASSERT_TRUE(damaged.open(QFile::WriteOnly) && damaged.write("<Quvero>") > 0);
    // Closed so that the bytes are on disk before the folder is read again.
    damaged.close();

    xCustomObjectsDatabase again(folder.path());
    ASSERT_TRUE(again.LoadDatabase());
    const auto& found = again.GetEntries();
    ASSERT_EQ(found.size(), 2u);
    EXPECT_EQ(found[0].name, "Anchor");
    EXPECT_NEAR((*again.GetMeshLabel(found[0]))->GetMesh()->GetLength(), small.GetMesh()->GetLength(), 1e-4);
    EXPECT_NEAR((*again.GetMeshLabel(found[1]))->GetMesh()->GetLength(), large.GetMesh()->GetLength(), 1e-4);
    // The list is held by reference, so after the first removal its place 0 holds the other
    // object.
    ASSERT_TRUE(again.Remove(found[0]) && again.Remove(found[0]));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("damaged.copr"));
}

TEST(CustomObjects, AreNotThereWhenTheyCannotBeWritten) {
    QTemporaryDir folder;
    // A file in place of the folder keeps the database from writing there.
    QFile inTheWay(folder.filePath("library"));
    ASSERT_TRUE(inTheWay.open(QFile::WriteOnly));
    xCustomObjectsDatabase objects(inTheWay.fileName());
    EXPECT_FALSE(objects.AddObject("pin", xMeshLabel("ball", TCADObjectType::Generic, 7, MakeBall(12, 2).get())));
    EXPECT_FALSE(objects.Exists("pin"));
}
