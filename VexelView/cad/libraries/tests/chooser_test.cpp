/*
 * Tests the catalogue chooser, the dialog that assigns bodies to teeth, and the reading of tooth
 * numbers from names. The chooser runs on Screws, a made-up catalogue of any length that can be
 * empty or damaged. Since Choose blocks until the dialog closes, each test hands over its clicks
 * beforehand, and they run inside the open dialog. Results are indices into the entries of the
 * catalogue, which the tests compare with the texts.
 */
#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QFile>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QTemporaryDir>
#include <QToolButton>

#include "VexelCAD/library/tests/shapes.h"
#include "VexelView/cad/libraries/TAddTeethLibraryWidget.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "VexelView/cad/libraries/TeethCatalogue.h"
#include "foundation/Context.h"
#include "foundation/settings/xIni.h"
#include "testing/kit/screen.h"

namespace {

class Screws : public Catalogue {
public:
    explicit Screws(int count) {
        for (int i = 0; i < count; ++i)
            entries.push_back(
                {QString("Maker %1").arg(i % 20), QString("Line %1").arg(i % 10), QString("%1 mm").arg(i)});
    }
    Texts GetTexts() const override { return {"Screws", {"Maker", "Line", "Size"}, "No screws.", {}}; }
    Result<std::vector<QStringList>> Read(Job&) override {
        if (damaged) return Fail(Failure::Kind::BadFile, "The list is damaged.");
        return entries;
    }
    Result<std::vector<Body>> GetBodies(std::size_t entry) override {
        // Entry 40 can be listed and chosen, but its bodies fail to load.
        if (entry == 40) return Fail(Failure::Kind::BadFile, "The screw is damaged.");
        return std::vector<Body>{{MakeBall(12), xColor(1, 1, 1)}};
    }

    std::vector<QStringList> entries;
    bool damaged = false;
};

/// What Choose returns after `act` has used the open dialog.
std::optional<std::size_t> Choose(Screws& screws, const QStringList& first,
                                  const std::function<void(TCatalogueWidget&)>& act) {
    TCatalogueWidget dialog(screws, nullptr);
    // Queued before Choose, whose event loop then runs it. The function has to close the dialog,
    // or Choose doesn't return.
    QTimer::singleShot(0, &dialog, [&] {
        kit::Settle();
        act(dialog);
    });
    return dialog.Choose(first);
}

}  // namespace

TEST(Choosers, FindOneOfVeryMany) {
    Screws screws(20000);
    const auto chosen = Choose(screws, {"Maker 7", "Line 7", "19987 mm"}, [](TCatalogueWidget& dialog) {
        auto* const sizes = dialog.findChild<QListWidget*>("lstColumn2");
        EXPECT_EQ(sizes->currentItem()->text(), "19987 mm");
        // 20000 entries shared among 20 makers leave 1000 sizes for "Maker 7".
        EXPECT_EQ(sizes->count(), 1000);
        kit::Save(dialog, "chooser-20000");
        QElapsedTimer clock;
        clock.start();
        dialog.findChild<QLineEdit*>("edtSearch")->setText("line 12345");
        // The time is only recorded; slowness doesn't fail the test.
        RecordProperty("search", static_cast<int>(clock.elapsed()));
        EXPECT_EQ(sizes->count(), 1);
        // A single match still has to be picked by the user, which the next step does.
        EXPECT_FALSE(dialog.findChild<QPushButton*>("okButton")->isEnabled()) << "the search has chosen one";
        sizes->setCurrentRow(0);
        dialog.accept();
    });
    EXPECT_EQ(chosen, 12345u);
}

TEST(Choosers, ChooseNothingByThemselves) {
    Screws screws(60);
    EXPECT_FALSE(Choose(screws, {"Maker 0"}, [](TCatalogueWidget& dialog) {
        auto* const ok = dialog.findChild<QPushButton*>("okButton");
        EXPECT_FALSE(ok->isEnabled());
        // Without a choice accept must leave the dialog open.
        dialog.accept();
        EXPECT_TRUE(dialog.isVisible());
        // The row alone completes the choice, as the maker was given and has one line. It is "0
        // mm", the first of 0, 20 and 40.
        dialog.findChild<QListWidget*>("lstColumn2")->setCurrentRow(0);
        EXPECT_TRUE(ok->isEnabled());
        dialog.reject();
    }));
}

TEST(Choosers, ReplaceNothingThatTheLibraryLacks) {
    Screws screws(1);
    for (const auto& [first, chosen] : {std::pair(QStringList{"Maker 7", "Line 7", "0 mm"}, false),
                                        {{"Maker 7", "Line 0"}, false},
                                        {{"Maker 0"}, false},
                                        {{}, false},
                                        {{"Maker 0", "Line 0", "0 mm"}, true}})
        Choose(screws, first, [chosen = chosen](TCatalogueWidget& dialog) {
            EXPECT_EQ(dialog.findChild<QPushButton*>("okButton")->isEnabled(), chosen);
            dialog.reject();
        });
}

TEST(Choosers, SayWhyThereIsNothing) {
    for (const bool damaged : {false, true}) {
        // Both rounds have no entries. They differ in Read, which gives an empty list in one and a
        // failure in the other.
        Screws screws(0);
        screws.damaged = damaged;
        EXPECT_FALSE(Choose(screws, {}, [&](TCatalogueWidget& dialog) {
            EXPECT_FALSE(dialog.findChild<QPushButton*>("okButton")->isEnabled());
            kit::Save(dialog, damaged ? "chooser-damaged" : "chooser-empty");
            dialog.reject();
        }));
    }
}

TEST(Choosers, KeepWhatEachPlaceHas) {
    struct Growing : Screws {
        using Screws::Screws;
        Texts GetTexts() const override {
            Texts texts = Screws::GetTexts();
            texts.add = "Add";
            return texts;
        }
        std::optional<QStringList> Add(QWidget*) override {
            // Moves every index up by one, so a choice kept as an index would now mean its
            // neighbour.
            entries.insert(entries.begin(), {"Maker 0", "Line 0", "60 mm"});
            // Names entry 18, which is there already, rather than the inserted one, so the second
            // place keeps its screw.
            return QStringList{"Maker 18", "Line 8", "18 mm"};
        }
    };
    Growing screws(60);
    // Copies of the texts, because Add shifts the entries before they are compared.
    const QStringList first = screws.entries[27], second = screws.entries[18];
    TCatalogueWidget dialog(screws, nullptr);
    QTimer::singleShot(0, &dialog, [&] {
        kit::Settle();
        // The search fits "35" but not the "18 mm" of "36". Going on to the next place must still
        // show what that place has.
        dialog.findChild<QLineEdit*>("edtSearch")->setText("27 mm");
        dialog.findChild<QToolButton*>("btnNext")->click();
        kit::Settle();
        const QListWidgetItem* const shown = dialog.findChild<QListWidget*>("lstColumn2")->currentItem();
        EXPECT_EQ(shown ? shown->text() : QString(), "18 mm") << "the search has chosen another one";
        dialog.findChild<QPushButton*>("btnAdd")->click();
        kit::Settle();
        dialog.accept();
    });
    const auto chosen = dialog.Choose({{"35", first}, {"36", second}}, 0, {});
    ASSERT_TRUE(chosen[0] && chosen[1]);
    // After the insertion these are found at 28 and 19 instead of 27 and 18.
    EXPECT_EQ(screws.entries[*chosen[0]], first);
    EXPECT_EQ(screws.entries[*chosen[1]], second);
}

TEST(TeethLibraries, TakeBodiesByTheNumbersInTheirNames) {
    std::vector<TAddTeethLibraryWidget::Body> bodies;
    for (const char* const name : {"Tooth 36 copy 2", "molar", "lower_037", "Tooth 36"})
        bodies.push_back({name, std::shared_ptr<xPolyData>(MakeBall(12))});
    // Two names begin with the number 36, and the later body is expected to win. "molar" has no
    // number and stays out, and the 2 in "copy 2" is ignored because 36 comes first.
    const auto second = bodies[2].mesh, third = bodies[3].mesh;
    int asked = 0;
    TAddTeethLibraryWidget dialog(
        bodies,
        [&](const QString& name, bool, const TAddTeethLibraryWidget::Teeth& teeth) -> Status {
            EXPECT_EQ(name, "Generic");
            EXPECT_EQ(teeth, (TAddTeethLibraryWidget::Teeth{{36, third}, {37, second}}));
            // The first attempt is refused and the second succeeds, so the dialog has to survive
            // one accept and close on the other.
            return asked++ ? Status() : Cancelled();
        },
        nullptr);
    dialog.show();
    kit::Settle();
    kit::Save(dialog, "chooser-teeth");
    dialog.accept();
    EXPECT_TRUE(dialog.isVisible()) << "what failed can be mended";
    dialog.accept();
    EXPECT_FALSE(dialog.isVisible());
}

TEST(TeethLibraries, ReadNumbersAsTheUserWritesThem) {
    const Context context;
    const QTemporaryDir settings;
    // The path has to lead to the temporary folder, with its file in place, before the engine
    // starts, so that the test writes its settings there.
    SetLocalSettingsPath(settings.path() + '/');
    ASSERT_TRUE(QFile(settings.filePath("options.ini")).open(QFile::WriteOnly));
    InitSettingsEngine();
    // In FDI numbers 18 is a tooth but 19 isn't, since a quadrant ends at 8. American numbers run
    // from 1 to 32, so 18 is FDI 37, 19 is 36, and 36 is no tooth.
    for (const auto& [american, name, tooth] : {std::tuple(false, "Crown 18", 18),
                                                {false, "lower_036", 36},
                                                {false, "Crown 19", 0},
                                                {true, "Crown 18", 37},
                                                {true, "Crown 19", 36},
                                                {true, "Crown 36", 0},
                                                {true, "Crown", 0}}) {
        // Written between calls, so FindToothIn has to follow the setting as it is at each call.
        WriteIntegerSetting("MainSettings", "UseUSToothMap", american);
        EXPECT_EQ(FindToothIn(name), tooth) << name;
    }
}
