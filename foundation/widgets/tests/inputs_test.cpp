/*
 * Tests how trees, labels and input filters treat what a user does: items kept in a file or
 * dragged, a picture larger than its label, a click while the program is busy, and the mouse wheel
 * over fields. Drag and wheel events are built by hand and sent straight to the widget or its
 * viewport, so the handlers and filters are tested without a real pointer.
 */
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QDropEvent>
#include <QMimeData>
#include <QPushButton>
#include <QScrollBar>
#include <QSignalSpy>
#include <QWheelEvent>

#include "foundation/widgets/EventFilters.h"
#include "foundation/widgets/Labels.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "foundation/widgets/TTreeWidget.h"
#include "foundation/widgets/tests/WidgetsTest.h"

class InputsTest : public WidgetsTest {
protected:
    // Joins the first column of the top-level rows, so that an order reads as one word such as
    // "bca".
    static QString Names(const QTreeWidget& tree) {
        QString names;
        for (int i = 0; i < tree.topLevelItemCount(); ++i) names += tree.topLevelItem(i)->text(0);
        return names;
    }
};

TEST_F(InputsTest, KeptItemsComeBack) {
    TTreeWidget tree;
    tree.addTopLevelItem(new QTreeWidgetItem({"Soft", "1"}));
    tree.addTopLevelItem(new QTreeWidgetItem({"Kno\u010den\ntkanina", "2"}));
    const QString path = home.filePath("presets.txt");
    ASSERT_TRUE(tree.saveToFile(path));
    ASSERT_TRUE(tree.loadFromFile(path));
    // Loading adds to what the tree holds: two items present and two read make four, and row 3 is
    // the copy of the second.
    ASSERT_EQ(tree.topLevelItemCount(), 4);
    // The line break comes back as a space, while the letter outside ASCII survives.
    EXPECT_EQ(tree.topLevelItem(3)->text(0), "Kno\u010den tkanina");
    EXPECT_EQ(tree.topLevelItem(3)->text(1), "2");
    EXPECT_FALSE(tree.saveToFile(home.filePath("missing/presets.txt")));
    EXPECT_FALSE(tree.loadFromFile(home.filePath("missing.txt")));
}

TEST_F(InputsTest, DroppedItemsMove) {
    struct Case {
        const char* text;
        // Row under the pointer; a negative one means the empty space below the last item.
        int target;
        const char* names;
    };
    // A moved item takes the row it is dropped on: "0,a" on row 2 turns abc into bca, "2,c" on row
    // 0 gives cab. A row that does not exist or text of another form must leave the order alone.
    const Case cases[] = {
        {"0,a", 2, "bca"}, {"2,c", 0, "cab"}, {"0,a", -1, "bca"}, {"7,x", 0, "abc"}, {"Dear colleague", 2, "abc"}};
    for (const Case& c : cases) {
        TTreeWidget tree;
        for (const char* name : {"a", "b", "c"}) tree.addTopLevelItem(new QTreeWidgetItem({name}));
        kit::Show(tree, {200, 200});
        QMimeData data;
        data.setText(c.text);
        const QPoint at = c.target < 0 ? QPoint(50, 190) : tree.visualItemRect(tree.topLevelItem(c.target)).center();
        QDragEnterEvent enter(at, Qt::MoveAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(tree.viewport(), &enter);
        QDropEvent drop(at, Qt::MoveAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(tree.viewport(), &drop);
        EXPECT_EQ(Names(tree), c.names) << c.text;
    }
}

TEST_F(InputsTest, LargePicturesShrink) {
    TClickLabel label;
    label.setPixmap(QPixmap(200, 100));
    // A width of zero on the way must not spoil the picture: at 100 by 100 it still has to come
    // out as 100 by 50, its proportions kept.
    label.resize(0, 100);
    kit::Show(label, {100, 100});
    EXPECT_EQ(label.pixmap(Qt::ReturnByValue).size(), QSize(100, 50));
}

TEST_F(InputsTest, FiltersKeepInputAway) {
    QWidget window;
    auto* const button = new QPushButton("Save", &window);
    auto* const combo = new QComboBox(&window);
    combo->move(0, 50);
    combo->addItems({"a", "b"});
    kit::Show(window, {200, 100});
    QSignalSpy clicks(button, &QPushButton::clicked);
    xBusyAppFilter busy;
    // Installed on the application, the filter sees the events of each widget before the widget
    // does, so the button never gets the click.
    qApp->installEventFilter(&busy);
    kit::Click(*button, {5, 5});
    qApp->removeEventFilter(&busy);
    EXPECT_EQ(clicks.size(), 0);
}

TEST_F(InputsTest, WheelIsForThePageAndNoField) {
    QWidget page;
    auto* const combo = new QComboBox(&page);
    combo->addItems({"a", "b"});
    auto* const number = new QDoubleSpinBox(&page);
    auto* const slider = new TDoubleSpinboxSlider(&page);
    slider->setValue(5);
    auto* const bar = new QScrollBar(&page);
    kit::Show(page, {220, 200});
    const std::pair<QWidget*, std::function<double()>> fields[] = {
        {combo, [&] { return combo->currentIndex(); }},
        {number, [&] { return number->value(); }},
        {slider->findChild<QSlider*>(), [&] { return slider->getValue(); }},
        {bar, [&] { return bar->value(); }}};
    for (const auto& [field, value] : fields) {
        const double before = value();
        // One notch down. The combo box stands at its first entry and the slider at 5, so both
        // have room to move if they took the wheel.
        QWheelEvent down({5, 5}, field->mapToGlobal({5, 5}), {}, {0, -120}, {}, {}, {}, false);
        QApplication::sendEvent(field, &down);
        // Only the scroll bar may move and accept the event. One that a field ignores is offered
        // to its parents, and the plain page ignores it too.
        EXPECT_EQ(value() == before, field != bar) << field->metaObject()->className();
        EXPECT_EQ(down.isAccepted(), field == bar) << field->metaObject()->className();
    }
}
