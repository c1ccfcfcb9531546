/*
 * Drives the library panel against a phantom plan and checks what lands on the implants and on the
 * undo stack. Both tests build their own manager, window and wizard, pick through select or click
 * the panel's buttons, and compare the implant's info before and after. The steps within a test
 * build on each other, since each apply, cancel or undo starts from the state the last one left.
 */
#include <QLineEdit>
#include <QToolButton>

#include "VexelView/items/tests/PlanWindow.h"
#include "VexelView/library/PlanRecords.h"
#include "VexelView/library/TSTLLibraryWizard.h"
#include "foundation/files/WriteFile.h"
#include "foundation/paths/Paths.h"
#include "foundation/widgets/TPButton.h"
#include "stllib/chooser/LibraryForm.h"
#include "stllib/chooser/tests/ChooserTest.h"
#include "stllib/manager/STLLibraryManager.h"
#include "testing/kit/screen.h"

class LibraryWizard : public ChooserTest {};

TEST_F(LibraryWizard, PutsWhatIsPickedIntoThePlan) {
    STLLibraryManager manager(home.filePath("library"), kGeneric);
    PlanWindow window;
    TSTLLibraryWizard wizard(&manager, window.Items);
    const phantom::GapTruth& gap = PlanWindow::Truth().gaps.front();
    const VolumeVector axis = VolumeVector::From(gap.axis.data());
    TImplant* const implant = wizard.addNewImplant("Implant 36", window.At(gap.crest), axis);
    ASSERT_TRUE(implant);
    EXPECT_TRUE(implant->GetImplantInfo().mesh);

    stllib::ChoiceNames names;
    names.manufacturer = names.abutmentManufacturer = "Generic [Imported]";
    names.model = "Conical Tapered";
    names.size = "4.0x10";
    names.abutmentModel = "Conical Straight";
    names.abutmentSize = "4.8x2";
    ASSERT_TRUE(wizard.select(names));
    EXPECT_EQ(implant->GetImplantInfo().entryName, "4.0x10");
    EXPECT_EQ(implant->GetAbutmentInfo().modelName, "Conical Straight");
    // No sleeve was set in names; this one comes with the size.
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

    // From 4.0x10 the next longer size is 4.0x11.5. This makes the second step of undo, after the
    // creation that Apply recorded.
    ASSERT_TRUE(wizard.resizeImplant(*implant, true));
    EXPECT_EQ(implant->Length(), 11.5);
    const TImplantInfo kept = implant->GetImplantInfo();
    EXPECT_EQ(library::plannedMesh(manager, kept)->ToStl(), kept.mesh->ToStl());

    wizard.showSelectionForExistingImplant(implant);
    EXPECT_EQ(implant->GetImplantInfo(), kept);
    names.size = "5.0x8";
    // Written before the pick, which has to find the colour for 5.0-8 in it: 1,2,3, and not 4,5,6
    // or 7,8,9 from the other lines.
    ASSERT_TRUE(WriteFile(HOMEDIR + "/implantcolor.txt", ";;;5.0-8;1,2,3;\n;;;;4,5,6;\n;Other;;5;7,8,9;\n"));
    ASSERT_TRUE(wizard.select(names));
    EXPECT_EQ(implant->Diameter(), 5);
    EXPECT_EQ(implant->GetOriginalColor(), QColor(1, 2, 3));
    wizard.ui().btnCancel->click();
    EXPECT_EQ(implant->GetImplantInfo(), kept);

    // On to a second implant and back; each keeps its own.
    TImplant* const second = wizard.addNewImplant("Implant 2", window.At(PlanWindow::Truth().gaps.back().crest), axis);
    ASSERT_TRUE(second);
    kit::Show(wizard, {1366, 720});
    kit::Save(wizard, "library-wizard");
    // Stepping back keeps the second implant and records its creation, so the cancel below only
    // closes the round of the untouched first one.
    wizard.ui().previousImplantBtn->click();
    EXPECT_EQ(wizard.choice()->implant.implant.name, "4.0x11.5");
    EXPECT_FALSE(wizard.ui().previousImplantBtn->isEnabled());
    wizard.ui().btnCancel->click();
    EXPECT_EQ(implant->GetImplantInfo(), kept);
    ASSERT_TRUE(window.Undo.Undo());
    EXPECT_TRUE(second->IsDeleted());

    // One step for the other size, one for the implant.
    ASSERT_TRUE(window.Undo.Undo());
    EXPECT_EQ(implant->GetImplantInfo().entryName, "4.0x10");
    ASSERT_TRUE(window.Undo.Undo());
    EXPECT_TRUE(implant->IsDeleted());
    // Three undos empty the stack: the second implant, the longer size, the first implant. The
    // cancels left no step.
    EXPECT_FALSE(window.Undo.CanUndo());
}

TEST_F(LibraryWizard, LeavesThePlannedImplantWhateverTheListsShow) {
    STLLibraryManager manager(home.filePath("library"), kGeneric);
    PlanWindow window;
    TSTLLibraryWizard wizard(&manager, window.Items);
    const auto& gaps = PlanWindow::Truth().gaps;
    const VolumeVector axis = VolumeVector::From(gaps.front().axis.data());
    TImplant* const planned = wizard.addNewImplant("Implant 36", window.At(gaps.front().crest), axis);
    ASSERT_TRUE(planned);
    const TImplantInfo kept = planned->GetImplantInfo();
    wizard.ui().btnApply->click();
    ASSERT_TRUE(wizard.addNewImplant("Implant 46", window.At(gaps.back().crest), axis));
    stllib::ChoiceNames other = stllib::namesOf(*wizard.choice());
    // A size other than the current one, so that the lists differ from the planned implant when it
    // is shown again.
    other.size = other.size == "5.0x8" ? "4.0x10" : "5.0x8";
    ASSERT_TRUE(wizard.select(other));
    // The search text stays in the panel over the apply. Showing the planned implant has to clear
    // it, or the list could hide its size.
    wizard.ui().lineedit_search->setText(other.size);
    wizard.ui().btnApply->click();

    wizard.showSelectionForExistingImplant(planned);
    ASSERT_TRUE(wizard.choice());
    EXPECT_EQ(wizard.choice()->implant.implant.name.toStdString(), kept.entryName);
    wizard.ui().lineedit_search->clear();
    EXPECT_EQ(planned->GetImplantInfo(), kept);

    TImplantInfo lost = kept;  // the library has it no more
    // Both the model name and the guid change, so that neither leads back to the entry.
    lost.modelName = lost.guid = "Withdrawn";
    // Ends the round on the planned implant, so the lost info is set outside of it and the next
    // round starts from that info.
    wizard.ui().btnApply->click();
    planned->SetImplantInfo(lost);
    wizard.showSelectionForExistingImplant(planned);
    EXPECT_FALSE(wizard.choice());
    EXPECT_EQ(planned->GetImplantInfo(), lost);
}
