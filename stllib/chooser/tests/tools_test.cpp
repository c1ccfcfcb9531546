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
    answer.start(10);
    editor.findChild<QAbstractButton*>("saveImplantSleeveBtn")->click();
    return asked;
}

TEST(OwnSleeves, AreOfferedByTheLibraryOnceTheyAreSaved) {
    const QTemporaryDir home;
    Context context;
    context.paths().setHome(home.path() + '/');
    {
        QFile old(home.filePath("sleeves_custom.imp"));
        ASSERT_TRUE(old.open(QIODevice::WriteOnly));
        old.write("[Mine_%5BCUSTOM%5D]\ndExtSleeve=5\ndIntSleeve=4\nlSlSleeve=6\ncut_sizeGuide=-1.5\n");
    }
    GuideToolEditor editor(GuideTool::ImplantSleeve);
    const auto field = [&](const char* key) { return editor.findChild<QDoubleSpinBox*>(key); };
    const auto sleeve = [] {
        for (const stllib::STLSleeve& one : assetLibrary().getCachedCollection()->sleeves)
            if (one.originalName == "Mine_[CUSTOM]") return one;
        return stllib::STLSleeve();
    };
    EXPECT_EQ(sleeve().externalDiameter, 5);
    EXPECT_EQ(field("cut_sizeGuide")->value(), 1.5);
    EXPECT_TRUE(editor.findChild<QAbstractButton*>("double_cutGuide")->isChecked());

    field("dExtSleeve")->setValue(5.5);
    EXPECT_FALSE(SaveAndAnswer(editor));
    EXPECT_EQ(sleeve().externalDiameter, 5.5);
    EXPECT_EQ(sleeve().cutSize, -1.5) << "the second cut is lost";

    // Thinner than its bore: there is no such sleeve.
    field("dExtSleeve")->setValue(3);
    EXPECT_TRUE(SaveAndAnswer(editor));
    EXPECT_EQ(sleeve().externalDiameter, 5.5);
}
