#include <gtest/gtest.h>

#include <QDir>
#include <QTemporaryDir>

#include "VexelView/items/tests/PlanWindow.h"
#include "VexelView/library/PlanRecords.h"
#include "VexelView/library/TSTLLibraryWizard.h"
#include "foundation/widgets/TPButton.h"
#include "stllib/chooser/LibraryForm.h"
#include "stllib/chooser/LibraryList.h"
#include "stllib/manager/STLLibraryManager.h"
#include "testing/kit/screen.h"

TEST(LibraryWizard, PutsWhatIsPickedIntoThePlan) {
    QTemporaryDir home;
    STLLibraryManager manager(home.path(), QDir("Resources/stllib/generic").absolutePath());
    PlanWindow window;
    TSTLLibraryWizard wizard(&manager, window.Items);
    const phantom::GapTruth& gap = PlanWindow::Truth().gaps.front();
    const VolumeVector axis = VolumeVector::From(gap.axis.data());
    TImplant* const implant = wizard.addNewImplant("Implant 36", window.At(gap.crest), axis);
    ASSERT_TRUE(implant);
    EXPECT_TRUE(implant->GetImplantInfo().mesh);

    stllib::ChoiceNames names;
    names.manufacturer = names.abutmentManufacturer = "Generic [Imported]";
    names.model = "Tapered Conical";
    names.size = "4.0x10";
    names.abutmentModel = "Conical Straight";
    names.abutmentSize = "4.8x2";
    ASSERT_TRUE(wizard.select(names));
    EXPECT_EQ(implant->GetImplantInfo().entryName, "4.0x10");
    EXPECT_EQ(implant->GetAbutmentInfo().modelName, "Conical Straight");
    EXPECT_EQ(implant->getSleeveName(), "Generic__S5");
    // The platform stays on the crest, whatever stood above it.
    const VolumeVector off = implant->GetTopOfImplantPoint() - window.At(gap.crest);
    for (const double value : off.v) EXPECT_NEAR(value, 0, 1e-3);
    wizard.ui().btnApply->click();
    window.Cross->SetCenter(window.At(gap.crest), nullptr);
    kit::Show(window.Window, {1366, 768});
    window.Fit();
    kit::Settle();
    kit::Save(window.Window, "library-in-plan");

    ASSERT_TRUE(wizard.resizeImplant(*implant, true));
    EXPECT_EQ(implant->Length(), 11.5);
    const TImplantInfo kept = implant->GetImplantInfo();
    EXPECT_EQ(library::plannedMesh(manager, kept)->ToStl(), kept.mesh->ToStl());

    wizard.showSelectionForExistingImplant(implant);
    EXPECT_EQ(implant->GetImplantInfo(), kept);
    names.size = "5.0x8";
    ASSERT_TRUE(wizard.select(names));
    EXPECT_EQ(implant->Diameter(), 5);
    wizard.ui().btnCancel->click();
    EXPECT_EQ(implant->GetImplantInfo(), kept);

    // One step for the other size, one for the implant.
    ASSERT_TRUE(window.Undo.Undo());
    EXPECT_EQ(implant->GetImplantInfo().entryName, "4.0x10");
    ASSERT_TRUE(window.Undo.Undo());
    EXPECT_TRUE(implant->IsDeleted());
    EXPECT_FALSE(window.Undo.CanUndo());
}
