/*
 * Tests the number inputs and the toolbar's patient name: a slider and number box that share one
 * value, typed numbers that are limited only when finished, the step a slider last made, and names
 * of very different length. Signals are collected in lists or counters, so that a value told twice
 * fails just as one not told at all.
 */
#include "foundation/widgets/AnimSliders.h"
#include "foundation/widgets/DoubleSliders.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "foundation/widgets/TMainToolbar.h"
#include "foundation/widgets/tests/WidgetsTest.h"

#include <QLabel>

using NumbersTest = WidgetsTest;

TEST_F(NumbersTest, SliderAndNumberStayInStep) {
    TDoubleSpinboxSlider widget;
    widget.setRange(-1, 2);
    widget.setDecimals(1);
    std::vector<double> heard;
    QObject::connect(&widget, &TDoubleSpinboxSlider::valueChanged, [&](double value) { heard.push_back(value); });
    widget.setValue(1.5);
    EXPECT_EQ(widget.findChild<xDoubleSlider*>()->value(), 1.5);
    // Moves the slider half alone; the shared value follows, rounded to the one decimal set above.
    widget.findChild<xDoubleSlider*>()->setSliderPosition(3333);
    EXPECT_EQ(widget.getValue(), 0.3);
    // One entry for each change, though every change has to reach both halves of the widget.
    EXPECT_EQ(heard, (std::vector<double>{1.5, 0.3}));
    widget.setMaximum(0.2);
    // The lower maximum pulls 0.3 down to 0.2 and leaves the minimum at -1.
    EXPECT_EQ(widget.getValue(), 0.2);
    EXPECT_EQ(widget.getRange(), (std::pair<double, double>{-1, 0.2}));
}

TEST_F(NumbersTest, TypedNumberCountsOnceItIsFinished) {
    TDoubleSpinboxSlider widget;
    widget.setRange(0, 3);
    widget.setDecimals(1);
    std::vector<double> heard;
    QObject::connect(&widget, &TDoubleSpinboxSlider::valueChanged, [&](double value) {
        // Setting the same value from within the signal must neither loop nor be told again.
        heard.push_back(value);
        widget.setValue(value);  // as panels answer
    });
    auto* const number = widget.findChild<QDoubleSpinBox*>();
    number->selectAll();
    // On the way to 1.4 the text is briefly "1", which must not be heard; Return finishes the
    // entry.
    QTest::keyClicks(number, "1.4");
    QTest::keyClick(number, Qt::Key_Return);
    EXPECT_EQ(heard, std::vector<double>{1.4});
}

TEST_F(NumbersTest, NumberBeyondALimitBecomesTheLimit) {
    struct Case {
        const char *typed, *shown;
        double value;
    };
    // Text may leave the range of 0.5 to 10 while it is typed, and Return brings the value back:
    // "16" ends as 10 and "-3" as 0.5. Characters that do not fit are dropped at once, so "9.25"
    // stops at 9.2 for its one decimal and "1x6" reads as 16.
    const Case cases[] = {{"16", "16 mm", 10},    {"2.5", "2.5 mm", 2.5},  {"-3", "-3 mm", 0.5},
                          {"0.1", "0.1 mm", 0.5}, {"9.25", "9.2 mm", 9.2}, {"1x6", "16 mm", 10}};
    // Keyboard tracking reports values during typing; it must change neither the text nor the
    // result.
    for (const bool live : {false, true})
        for (const Case& c : cases) {
            NumberBox box;
            box.setRange(0.5, 10);
            box.setDecimals(1);
            box.setSuffix(" mm");
            box.setKeyboardTracking(live);
            kit::Show(box, {90, 24});
            box.selectAll();
            QTest::keyClicks(&box, c.typed);
            EXPECT_EQ(box.text(), c.shown) << c.typed;
            QTest::keyClick(&box, Qt::Key_Return);
            EXPECT_EQ(box.value(), c.value) << c.typed;
        }
}

TEST_F(NumbersTest, FadingSliderKnowsItsLastStep) {
    TAnimSlider slider;
    int moved = 0;
    QObject::connect(&slider, &QSlider::sliderMoved, [&] { ++moved; });
    slider.setValue(5);
    // The first value set is a start and not a step, so the difference is 0; going from 5 to 8
    // then makes 3.
    EXPECT_EQ(slider.getDelta(), 0);
    slider.setValue(8);
    EXPECT_EQ(slider.getDelta(), 3);
    EXPECT_EQ(moved, 0);
    QTest::keyClick(&slider, Qt::Key_Up);
    // A key counts as a move by the user and is signalled, unlike the two calls of setValue.
    EXPECT_EQ(slider.getDelta(), 1);
    EXPECT_EQ(moved, 1);
}

TEST_F(NumbersTest, LongPatientNamesStayReadable) {
    TMainToolbar toolbar;
    kit::Show(toolbar, {1366, 70});
    const std::pair<int, bool> cases[] = {{1, false}, {12, true}, {60, true}};
    for (const auto& [words, isLong] : cases) {
        const QString name = QString("Maximilian ").repeated(words).trimmed();
        toolbar.setPatientName(name);
        kit::Settle();
        EXPECT_EQ(toolbar.getPatientName(), name);
        const auto* line = toolbar.findChild<QLabel*>("patientNameLbl");
        // The usual label holds short names only and is emptied for long ones, while
        // getPatientName still gives the whole name.
        EXPECT_EQ(line->text().isEmpty(), isLong) << words;
        for (const QLabel* label : toolbar.findChildren<QLabel*>())
            if (label->isVisible() && label->text() == name) {
                EXPECT_GE(label->height(), label->fontMetrics().height());
                // The label may sit inside another widget, so its corner is mapped to the toolbar
                // before the two areas are compared.
                EXPECT_TRUE(toolbar.rect().contains(QRect(label->mapTo(&toolbar, QPoint()), label->size())));
            }
    }
}
