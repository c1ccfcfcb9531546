/*
 * Drives the library viewer and the modal implant dialog against a library in the fixture's home
 * folder. The first two tests open the manager with kGeneric as its second folder. The third
 * writes a generated catalogue and its file records through the store first, and then opens a
 * manager on the same folder. Choices are made by names or by search text, and are checked on what
 * choice() or chooseImplant() gives back.
 */
#include <QAbstractButton>
#include <QLineEdit>
#include <QTimer>

#include "foundation/widgets/TSwitcher.h"
#include "stllib/chooser/ImplantDialog.h"
#include "stllib/chooser/LibraryForm.h"
#include "stllib/chooser/LibraryList.h"
#include "stllib/chooser/TSTLLibraryBaseViewer.h"
#include "stllib/chooser/tests/ChooserTest.h"
#include "stllib/store/STLLibraryStore.h"
#include "stllib/tests/BigCatalogue.h"
#include "testing/kit/screen.h"

using namespace stllib;

TEST_F(ChooserTest, PicksAnImplantWithItsParts) {
    STLLibraryManager manager(home.filePath("library"), kGeneric);
    TSTLLibraryBaseViewer viewer(&manager);
    viewer.selectFirst();
    kit::Show(viewer, {1366, 720});
    ChoiceNames names;
    names.manufacturer = names.abutmentManufacturer = "Generic [Imported]";
    names.model = "Conical Tapered";
    names.size = "4.0x10";
    names.sleeve = "Generic__S6";
    names.abutmentModel = "Conical Angled 15°";
    names.abutmentSize = "4.8x2";
    ASSERT_TRUE(viewer.select(names));
    kit::Settle();
    kit::Save(viewer, "stllib-chooser");
    const auto choice = viewer.choice();
    ASSERT_TRUE(choice && choice->abutment && choice->sleeve && choice->analog);
    EXPECT_EQ(choice->abutment->abutment.angle, 15);
    EXPECT_EQ(choice->sleeve->originalName, "Generic__S6");

    viewer.ui().libraryStateSwitch->setChecked(true);
    kit::Settle();
    kit::Save(viewer, "stllib-chooser-cadcam");
}

TEST_F(ChooserTest, DialogBeginsWithTheLastChoice) {
    STLLibraryManager manager(home.filePath("library"), kGeneric);
    const auto run = [&](const QString& type, const char* button) {
        // chooseImplant() blocks in the dialog's own event loop, so the answer has to be queued
        // before the call. The timer fires inside that loop, when the dialog is the active modal
        // widget.
        QTimer::singleShot(0, qApp, [=] {
            QWidget* const dialog = QApplication::activeModalWidget();
            dialog->findChild<QLineEdit*>("lineedit_search")->setText(type);
            dialog->findChild<QAbstractButton*>(button)->click();
        });
        return chooseImplant(manager, nullptr);
    };
    EXPECT_FALSE(run("5 8", "btnCancel"));
    const auto picked = run("hex 4.2x11", "btnApply");
    ASSERT_TRUE(picked);
    EXPECT_EQ(picked->implant.implant.name, "4.2x11.5");
    // The same manager opens a third dialog, which has to come back with the implant applied in
    // the second.
    EXPECT_EQ(run("", "btnApply")->implant.implant.uuid, picked->implant.implant.uuid);
}

TEST_F(ChooserTest, FindsSizesAmongThousands) {
    impl::store::STLLibraryStore store({home.filePath("library"), {}, home.filePath("library/meshes"), {}});
    const auto catalogue = BigCatalogue(40, 20000);
    ASSERT_TRUE(store.saveRemoteCatalogue(catalogue));
    store.beginManifestBatch();
    // All implants are recorded with the same file name, so a single mesh file serves the whole
    // catalogue.
    for (const auto& implant : catalogue.implants)
        store.recordStlFile(quint64(implant.stlDataId), 1, "-", "one.res", 1);
    store.endManifestBatchAndFlush();
    // Opening for writing creates the file, and the temporary closes it again at once, still
    // empty.
    QFile(home.filePath("library/meshes/one.res")).open(QIODevice::WriteOnly);

    STLLibraryManager manager(home.filePath("library"), {});
    TSTLLibraryBaseViewer viewer(&manager);
    viewer.selectFirst();
    kit::Show(viewer, {1366, 720});
    auto& ui = viewer.ui();
    EXPECT_EQ(ui.listwidget_manufacturer->count(), 40);
    // The texts follow each other without a return to the event loop, as in fast typing; the
    // result has to fit the last one.
    for (const char* text : {"4", "4.2", "4.2x1", "4.2x11"}) ui.lineedit_search->setText(text);
    kit::Settle();
    kit::Save(viewer, "stllib-chooser-many");
    EXPECT_EQ(viewer.choice()->implant.implant.name, "4.2x11.5");
}
