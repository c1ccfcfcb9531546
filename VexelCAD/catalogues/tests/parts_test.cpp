/*
 * Checks that parts under Resources load as closed bodies, and that parts::Find sorts files into
 * choices by their names. The second test lays out a temporary folder with empty files, so finding
 * has to work without their content and loading has to fail.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include "VexelCAD/catalogues/PartLibrary.h"
#include "VexelCAD/library/mesh/MeshQueries.h"

TEST(Parts, ThatComeWithTheProgramAreWhole) {
    // Each sort goes with the number of bodies that its first part must have.
    const std::pair<const parts::Sort*, std::size_t> cases[]{
        {&parts::Occlusors, 3}, {&parts::Connectors, 2}, {&parts::Attachments, 3}, {&parts::Locators, 3}};
    for (const auto& [sort, bodies] : cases) {
        SCOPED_TRACE(sort->title);
        const auto found = parts::Find(*sort, {QString("Resources/") + sort->folder}, {});
        ASSERT_TRUE(found && !found->empty());
        const auto loaded = parts::Load(found->front());
        ASSERT_TRUE(loaded);
        EXPECT_EQ(loaded->size(), bodies);
        for (const parts::Body& body : *loaded) EXPECT_TRUE(xMeshLibrary::IsMeshClosed(body.mesh.get()));
    }
}

TEST(Parts, AreKnownByTheNamesOfTheirFiles) {
    QTemporaryDir folder;
    const QDir own(folder.filePath("Maker/Line/Size"));
    // The folder without files must not yield a part.
    ASSERT_TRUE(own.mkpath("more") && QDir(folder.path()).mkpath("Maker/Line/Empty"));
    for (const char* name : {"LOCATOR.STL", "x_cap.stl", "Cap A.stl", "more/cap b.stl", "Cap support.stl", "notes.txt"})
        ASSERT_TRUE(QFile(own.filePath(name)).open(QFile::WriteOnly));
    const auto found = parts::Find(parts::Locators, {folder.path()}, {});
    ASSERT_TRUE(found);
    QStringList choices;
    for (const parts::Part& part : *found) choices << part.names.last();
    // The support and the text file give no choice of their own, and None is offered besides the
    // two caps.
    EXPECT_EQ(choices, QStringList({"Cap A", "cap b", "None"}));
    EXPECT_EQ(found->front().files.size(), 3u);
    EXPECT_FALSE(parts::Load(found->front()));
}
