/*
 * Checks the fuzzy matcher by itself and then the list widget that filters with it. The matcher is
 * called at its recursive core, so that rating and letter positions can be compared together. The
 * list tests add rows, drive them through their buttons, keys or clicks, and read the result from
 * the row order, the labels and the signals.
 */
#include <QLabel>
#include <QProgressBar>
#include <QSignalSpy>
#include <QToolButton>

#include "foundation/widgets/assetlist/STLListWidget.h"
#include "foundation/widgets/assetlist/fuzzy_match.h"
#include "foundation/widgets/tests/WidgetsTest.h"

namespace {

struct Found {
    bool matches;
    int score;
    std::vector<int> positions;
    bool operator==(const Found&) const = default;
};
void PrintTo(const Found& found, std::ostream* out) {
    *out << found.matches << ' ' << found.score << ' ' << testing::PrintToString(found.positions);
}

// The buffer holds 8 positions, so capacity must not be greater. A match fills one position for
// each letter of the pattern, which is how many are copied out.
Found Match(const char* pattern, const char* text, int capacity = 8) {
    unsigned char positions[8] = {};
    int calls = 0;
    Found found{false, -1, {}};
    found.matches = fts::fuzzy_internal::fuzzy_match_recursive(pattern, text, found.score, text, nullptr, positions,
                                                               capacity, 0, calls);
    if (found.matches) found.positions.assign(positions, positions + std::strlen(pattern));
    return found;
}

}  // namespace

TEST(FuzzyMatch, RatesAndPlaces) {
    EXPECT_EQ(Match("", "ab"), (Found{false, -1, {}}));
    EXPECT_EQ(Match("xyz", "abc"), (Found{false, -1, {}}));
    // Three letters need three positions; with room for two the match fails although the texts are
    // equal.
    EXPECT_EQ(Match("abc", "abc", 2).matches, false);
    EXPECT_EQ(Match("ab", "ab"), (Found{true, 155, {0, 1}}));
    EXPECT_EQ(Match("ab", "AB"), (Found{true, 175, {0, 1}}));
    EXPECT_EQ(Match("abc", "aXbXc"), (Found{true, 128, {0, 2, 4}}));
    EXPECT_EQ(Match("set", "Implant_Set.zip"), (Found{true, 128, {8, 9, 10}}));
    // The c at 4, right after the dash, is taken over the nearer one at 2.
    EXPECT_EQ(Match("ac", "abc-cat"), (Found{true, 145, {0, 4}}));
}

// The list is a member of the derived class, so it is built after the base constructor has put
// settings and look in place.
class AssetListTest : public WidgetsTest {
protected:
    AssetListTest() { list.resize(260, 200); }

    QStringList Shown() const {
        QStringList names;
        for (int i = 0; i < list.count(); ++i)
            if (!list.isRowHidden(i)) names << list.item(i)->data(Qt::UserRole).toString();
        return names;
    }
    QString LabelOf(QListWidgetItem* item) { return list.itemWidget(item)->findChild<QLabel*>("label")->text(); }

    STLListWidget list;
};

TEST_F(AssetListTest, FilterPutsTheBestFirstAndMarksIt) {
    for (const char* name : {"zebra", "gro\u00dfe <Set>.zip", "basement", "set.zip"}) list.addDeleteItem(name);
    kit::Show(list, list.size());
    list.ApplyFilter("set");
    EXPECT_EQ(Shown(), (QStringList{"set", "basement", "gro\u00dfe <Set>"}));
    // The label holds rich text, so the angle bracket of the name has to be escaped while the
    // marking tags around the S stay real.
    EXPECT_TRUE(LabelOf(list.item(2)).contains("&lt;</span><b>S</b>")) << LabelOf(list.item(2)).toStdString();
    // The names are kept without .zip, and none of them holds z, i and p, so row 0 is expected to
    // show its plain name without marks.
    list.ApplyFilter("zip");
    EXPECT_EQ(LabelOf(list.item(0)), list.item(0)->data(Qt::UserRole).toString());
    list.RemoveFilter();
    EXPECT_EQ(Shown(), (QStringList{"basement", "gro\u00dfe <Set>", "set", "zebra"}));
}

TEST_F(AssetListTest, ButtonsAndProgress) {
    QSignalSpy downloads(&list, &STLListWidget::downloadClicked);
    QSignalSpy deletions(&list, &STLListWidget::deleteClicked);
    auto* const remote = list.itemWidget(list.addRemoteItem("caps.zip"));
    list.itemWidget(list.addDeleteItem("abc.zip"))->pressButton();
    remote->pressButton();
    // The second press of the same remote row must not ask again: two presses, one signal.
    remote->pressButton();
    ASSERT_EQ(downloads.size(), 1);
    EXPECT_EQ(downloads[0][0], "caps.zip");
    ASSERT_EQ(deletions.size(), 1);
    EXPECT_EQ(deletions[0][0], "abc.zip");

    // Fractions become whole percents, rounded down and held between 0 and 100: 0.999 gives 99,
    // 1.5 gives 100 and -1 gives 0.
    const std::pair<float, int> cases[] = {{0.005f, 0}, {0.999f, 99}, {1.5f, 100}, {-1, 0}};
    for (const auto& [progress, shown] : cases) {
        list.updateRemoteItemProgress("caps", progress, true);
        EXPECT_EQ(remote->findChild<QProgressBar*>()->value(), shown);
    }

    // The slot clears the list from within the signal of one of its rows, so that row goes while
    // its own press is still being handled.
    QObject::connect(&list, &STLListWidget::deleteClicked, &list, &STLListWidget::clear);
    list.itemWidget(list.item(1))->findChild<QToolButton*>()->setEnabled(true);
    list.itemWidget(list.item(1))->pressButton();
    EXPECT_EQ(list.count(), 0);
}

TEST_F(AssetListTest, KeysPassRemoteRowsAndDownloadThem) {
    auto* const first = list.addDeleteItem("a");
    list.addRemoteItem("b");
    auto* const last = list.addDeleteItem("c");
    kit::Show(list, list.size());
    list.setCurrentItem(first);
    // The spy is made after the first row was chosen, so that choice isn't part of the 2 counted
    // at the end.
    QSignalSpy chosen(&list, &STLListWidget::objectSelected);
    QSignalSpy downloads(&list, &STLListWidget::downloadClicked);
    QTest::keyClick(&list, Qt::Key_Down);
    // The keys can stand on a remote row, but it doesn't become the current item; Return there
    // asks for its download instead.
    EXPECT_EQ(list.currentItem(), nullptr);
    QTest::keyClick(&list, Qt::Key_Return);
    EXPECT_EQ(downloads.size(), 1);
    QTest::keyClick(&list, Qt::Key_Down);
    EXPECT_EQ(list.currentItem(), last);
    QTest::keyClick(&list, Qt::Key_Down);
    EXPECT_EQ(chosen.size(), 2);
}

TEST_F(AssetListTest, SecondClickDeselects) {
    auto* const row = list.addDeleteItem("a");
    row->setText("a");
    list.canDeselect(true);
    kit::Show(list, list.size());
    // visualItemRect gives viewport coordinates, which is why the clicks go to the viewport and
    // not to the list.
    const QPoint at = list.visualItemRect(row).center();
    kit::Click(*list.viewport(), at);
    EXPECT_EQ(list.currentItem(), row);
    kit::Click(*list.viewport(), at);
    EXPECT_EQ(list.currentItem(), nullptr);
}
