/*
 * Loads the generic catalogue into an empty library, as on a first start, and checks that its
 * lists are filled and its meshes agree with the sizes in the records. Implants and the sleeves of
 * pins must also be closed surfaces, which OpenEdges tells. The catalogue's path is relative, so
 * the tests have to run from the folder that holds Resources.
 */
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>

#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/manager/STLLibraryManager.h"
#include "stllib/store/stl.h"

namespace {

const QString kGeneric = QDir("Resources/stllib/generic").absolutePath();

/// How many edges don't have exactly one neighbour that runs the other way.
int OpenEdges(const std::vector<stllib::StlTriangle>& triangles) {
    std::map<std::pair<stllib::StlPoint, stllib::StlPoint>, int> edges;
    for (const auto& t : triangles)
        for (std::size_t i = 0; i < 3; ++i) {
            // Counts an edge up and its reverse down, so two triangles that run along it in
            // opposite directions cancel to 0. A lone triangle gives 6, since each of its edges
            // leaves two entries that aren't 0. Corners are compared exactly, so a tiny gap counts
            // as open.
            ++edges[{t[i], t[(i + 1) % 3]}];
            --edges[{t[(i + 1) % 3], t[i]}];
        }
    return static_cast<int>(
        std::count_if(edges.begin(), edges.end(), [](const auto& edge) { return edge.second != 0; }));
}

}  // namespace

TEST(GenericCatalogue, FillsEveryListOnTheFirstStart) {
    QTemporaryDir folder;
    STLLibraryManager manager(folder.path(), kGeneric);
    const auto library = manager.getCachedCollection();
    ASSERT_EQ(library->getManufacturers({}).size(), 1u);
    EXPECT_EQ(library->getManufacturers({}).front().name, "Generic [Imported]");
    EXPECT_GT(library->implants.size(), 70u);
    EXPECT_GT(library->abutments.size(), 60u);
    EXPECT_FALSE(library->scanAbutments.empty() || library->secondaryAbutments.empty() || library->pins.empty());
    EXPECT_EQ(library->sleeves.size(), 14u);

    for (const auto& implant : library->getImplantsWithReferences()) {
        const auto mesh = manager.takeMesh(implant.uuid);
        ASSERT_TRUE(mesh) << implant.name.toStdString();
        const auto triangles = stllib::readStl(mesh->stl);
        ASSERT_TRUE(triangles);
        EXPECT_EQ(OpenEdges(*triangles), 0) << implant.name.toStdString();
        const auto box = stllib::stlBoundingBox(*triangles);
        EXPECT_NEAR(box[1] - box[0], implant.diameter, 0.45);
        // Entries 4 and 5 are the lowest and highest z: the body reaches down from 0 by its
        // length, and the connector stands above 0.
        EXPECT_NEAR(box[4], -implant.length, 1e-3);
        EXPECT_NEAR(box[5], implant.connectorHeight, 1e-3);
        EXPECT_TRUE(implant.sleeveString.startsWith("Generic__S")) << implant.sleeveString.toStdString();
    }
    // A pin's head stops at its sleeve, or the tip would go deeper than planned.
    for (stllib::STLPin pin : library->pins) {
        // Fills the loop's own copy; the pin in the library stays as it is.
        library->fillPinReferences(pin);
        ASSERT_EQ(pin.resolvedSleeves.size(), 1u);
        const stllib::STLSleeve& sleeve = pin.resolvedSleeves.front();
        // For example, a sleeve 4 long at height 16 needs a pin of length 20.
        EXPECT_NEAR(sleeve.height + sleeve.sleeveLength, pin.length, 1e-3) << pin.name.toStdString();
        const auto triangles = stllib::readStl(manager.takeMesh(sleeve.uuid)->stl);
        EXPECT_EQ(OpenEdges(*triangles), 0) << sleeve.name.toStdString();
    }
}
