/*
 * Draws a sample of the generic library's parts on one sheet for a person to look at, and checks
 * on the way that each has a mesh that can be read and drawn. The generic library is found by a
 * relative path, so the test must run from the folder that holds Resources.
 */
#include <gtest/gtest.h>

#include <QDir>
#include <QGridLayout>
#include <QTemporaryDir>

#include "stllib/chooser/MeshPicture.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/manager/STLLibraryManager.h"
#include "testing/kit/screen.h"

TEST(GenericParts, LookLikeTheRealThings) {
    QTemporaryDir folder;
    STLLibraryManager manager(folder.path(), QDir("Resources/stllib/generic").absolutePath());
    const auto library = manager.getCachedCollection();

    QWidget sheet;
    sheet.setStyleSheet("background-color: #20262e; color: white;");
    auto* grid = new QGridLayout(&sheet);
    int shown = 0;
    const auto show = [&](const stllib::STLExtendedData& item, const QString& line) {
        const auto mesh = manager.takeMesh(item.uuid);
        // A failed ASSERT leaves just this lambda, so the remaining parts are still drawn.
        ASSERT_TRUE(mesh) << item.name.toStdString();
        const auto triangles = stllib::readStl(mesh->stl);
        ASSERT_TRUE(triangles);
        auto* picture = new QLabel;
        const QImage image = stllib::drawPart(*triangles, {180, 360}, QColor(QRgb(item.color)));
        // The middle of the 180 by 360 picture must not be fully transparent.
        EXPECT_GT(qAlpha(image.pixel(90, 180)), 0);
        picture->setPixmap(QPixmap::fromImage(image));
        // Nine parts make a row, and each takes two grid rows, picture above caption: for shown =
        // 9 these are rows 2 and 3, column 0.
        grid->addWidget(picture, 2 * (shown / 9), shown % 9);
        grid->addWidget(new QLabel(line + "\n" + item.name), 2 * (shown / 9) + 1, shown % 9);
        ++shown;
    };
    for (const auto& model : library->getImplantModelsSorted()) {
        const auto sizes = library->getImplantsForModel(model.id);
        // Takes the middle size, index 2 of 5; a model needs at least one.
        show(sizes[sizes.size() / 2], model.name);
    }
    for (const auto& model : library->getAbutmentModelsSorted())
        if (model.name.startsWith("Internal Hex")) show(library->getAbutmentsForModel(model.id)[1], model.name);
    show(library->scanAbutments[1], "Scan abutment");
    show(library->secondaryAbutments[0], "Secondary");
    show(library->secondaryScanAbutments[0], "Secondary");
    show(library->implantExtrusions[1], "Analog");
    show(library->sleeves[1], "Sleeve");
    show(library->sleeves[4], "Pin sleeve");
    show(library->pins[1], "Pin");
    kit::Show(sheet, sheet.sizeHint());
    kit::Save(sheet, "stllib-parts");
}
