/*
 * Checks that guide tools kept in sleeves_custom.imp reach the editor, the asset library and,
 * through a zip archive, another home folder. Both tests write the file and set the home of the
 * Context before they create the editor, which shows the tools of that home.
 */
#include <gtest/gtest.h>

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QDoubleSpinBox>
#include <QFile>
#include <QTemporaryDir>
#include <QTimer>

#include "foundation/Context.h"
#include "foundation/paths/Paths.h"
#include "stllib/chooser/GuideToolArchive.h"
#include "stllib/chooser/GuideToolEditor.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/manager/STLLibraryManager.h"

/// Presses OK on the message that opens, and returns whether one did.
static bool SaveAndAnswer(QWidget& editor) {
    bool asked = false;
    QTimer answer;
    QObject::connect(&answer, &QTimer::timeout, [&] {
        if (auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
            asked = true, dialog->accept();
    });
    // A message would hold click() in its own event loop, where this timer still ticks and can
    // accept it. Without the timer the test would hang there.
    answer.start(10);
    editor.findChild<QAbstractButton*>("saveImplantSleeveBtn")->click();
    return asked;
}

TEST(OwnSleeves, AreOfferedByTheLibraryOnceTheyAreSaved) {
    const QTemporaryDir home;
    Context context;
    context.paths().setHome(home.path() + '/');
    {
        // The inner scope closes the file, so its text is on disk before the editor is created.
        QFile old(home.filePath("sleeves_custom.imp"));
        ASSERT_TRUE(old.open(QIODevice::WriteOnly));
        // The brackets of the section name are written as %5B and %5D, and the tool is found as
        // Mine_[CUSTOM].
        old.write("[Mine_%5BCUSTOM%5D]\ndExtSleeve=5\ndIntSleeve=4\nlSlSleeve=6\ncut_sizeGuide=-1.5\n");
    }
    GuideToolEditor editor(GuideTool::ImplantSleeve);
    const auto field = [&](const char* key) { return editor.findChild<QDoubleSpinBox*>(key); };
    const auto sleeve = [] {
        for (const stllib::STLSleeve& one : assetLibrary().getCachedCollection()->sleeves)
            if (one.originalName == "Mine_[CUSTOM]") return one;
        // An unknown name gives a default sleeve, so the comparisons fail instead of the lookup.
        return stllib::STLSleeve();
    };
    EXPECT_EQ(sleeve().externalDiameter, 5);
    // The minus sign of the stored cut stands for a second cut: -1.5 is shown as 1.5 with the box
    // ticked, and has to be saved as -1.5 again.
    EXPECT_EQ(field("cut_sizeGuide")->value(), 1.5);
    EXPECT_TRUE(editor.findChild<QAbstractButton*>("double_cutGuide")->isChecked());

    field("dExtSleeve")->setValue(5.5);
    EXPECT_FALSE(SaveAndAnswer(editor));
    EXPECT_EQ(sleeve().externalDiameter, 5.5);
    EXPECT_EQ(sleeve().cutSize, -1.5) << "the second cut is lost";

    // Thinner than its bore: there is no such sleeve.
    field("dExtSleeve")->setValue(3);
    EXPECT_TRUE(SaveAndAnswer(editor));
    // The refused value of 3 must not reach the library, which keeps the 5.5 saved before.
    EXPECT_EQ(sleeve().externalDiameter, 5.5);
}

TEST(GuideTools, GoToAnotherComputerInOneFile) {
    const QTemporaryDir one, other;
    Context context;
    const auto file = [](const QTemporaryDir& home) { return home.filePath("sleeves_custom.imp"); };
    const auto write = [](const QString& path, const char* text) {
        QFile made(path);
        ASSERT_TRUE(made.open(QIODevice::WriteOnly));
        made.write(text);
    };
    write(file(one), "[Mine]\ndExtSleeve=5\n");
    write(file(other), "[Old]\ndExtSleeve=4\n");
    write(other.filePath("options.ini"), "kept");
    context.paths().setHome(one.path() + '/');
    const QString archive = one.filePath("tools.zip");
    // Packs the tools of the current home, so the home may be changed only after this.
    ASSERT_TRUE(guidetools::Save(archive));

    context.paths().setHome(other.path() + '/');
    GuideToolEditor editor(GuideTool::ImplantSleeve);
    ASSERT_TRUE(guidetools::Load(archive));
    // The editor was created while this home still had the [Old] tool, so it has to read the file
    // again.
    editor.Reload();
    EXPECT_EQ(editor.findChild<QDoubleSpinBox*>("dExtSleeve")->value(), 5);

    write(other.filePath("broken.zip"), "nothing");
    EXPECT_FALSE(guidetools::Load(other.filePath("broken.zip")));
    QFile left(file(other));
    ASSERT_TRUE(left.open(QIODevice::ReadOnly));
    // A failed load must leave the tools of the earlier, successful one in place.
    EXPECT_TRUE(left.readAll().startsWith("[Mine]"));
}
