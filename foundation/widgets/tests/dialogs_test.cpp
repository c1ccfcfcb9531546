/*
 * Runs the message, question, text and progress dialogs as a user would and checks their answers.
 * These calls block until the dialog closes, so a test first queues with OnDialog what shall
 * happen to it; the queued action then runs inside the dialog's own event loop. The progress tests
 * install the window first and cover jobs that are short, throw, or are cancelled.
 */
#include <QLabel>
#include <QPushButton>

#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/tests/WidgetsTest.h"
#include "foundation/widgets/xError.h"
#include "foundation/widgets/xProgressBarImpl.h"

using DialogsTest = WidgetsTest;

namespace {

/// Clicks the named button, or closes the dialog when there is no name.
std::function<void(QWidget&)> Press(const char* name) {
    // The lambda keeps the pointer and not the text, so the name has to live until the dialog
    // opens, as string literals do.
    return [name](QWidget& dialog) {
        if (auto* const button = dialog.findChild<QPushButton*>(name))
            button->click();
        else
            QTest::keyClick(&dialog, Qt::Key_Escape);
    };
}

}  // namespace

TEST_F(DialogsTest, AnswersOfTheMessageDialog) {
    const std::pair<const char*, int> cases[] = {{"okButton", 0}, {"cancelButton", 1}, {"cancelXButton", 2}, {"", 2}};
    for (const auto& [button, answer] : cases) {
        OnDialog(Press(button));
        EXPECT_EQ(xError::ShowError("Replace the plan?", "Question", true, true), answer) << button;
    }
    // The key goes to whatever has the focus, so the answer tells which button that is: 1, the
    // answer of cancelButton above, when cautious, and 0 otherwise.
    for (const bool cautious : {false, true}) {
        OnDialog([](QWidget& dialog) {
            kit::Settle();
            QTest::keyClick(dialog.focusWidget(), Qt::Key_Return);
        });
        xError::QtShowErrorConfig config("Question", true, nullptr, true, false);
        config.cautious = cautious;
        EXPECT_EQ(xError::ShowError("Export what is outdated?", config), cautious ? 1 : 0);
    }
    // With no choices the answer has to come without a dialog. Nothing is queued to close one, so
    // an open dialog would hold up the test.
    EXPECT_EQ(xError::AskQuestion("Where?", {}, QStringList(), nullptr), -1);
    // Closing gives -1 here and not 2 as in ShowError, since 2 stands for the third button. The
    // fourth text is one more than the buttons tried here.
    const std::pair<const char*, int> choices[] = {{"okButton", 0}, {"cancelButton", 1}, {"thirdButton", 2}, {"", -1}};
    for (const auto& [button, answer] : choices) {
        OnDialog(Press(button));
        EXPECT_EQ(xError::AskQuestion("Where?", {}, {"Local", "Cloud", "Both", "Never shown"}, nullptr), answer)
            << button;
    }
}

TEST_F(DialogsTest, LongTextsGetTheirRoom) {
    const QString text = QString("The study lies on a drive that isn't connected. ").repeated(12);
    OnDialog([](QWidget& dialog) {
        kit::Settle();
        auto* const label = dialog.findChild<QLabel*>("errorLbl");
        // heightForWidth is the height that the wrapped text needs at the label's present width;
        // with less, lines would be cut off.
        EXPECT_GE(label->height(), label->heightForWidth(label->width()));
        kit::Save(dialog, "long message");
        Press("okButton")(dialog);
    });
    EXPECT_EQ(xError::ShowError(text), 0);
}

TEST_F(DialogsTest, WorkersReportTheirExceptions) {
    QString shown;
    // The join holds the main thread, so CatchException has to return without waiting for the
    // dialog, which can open only once events run again. Otherwise both threads would wait for
    // each other.
    std::thread([] {
        const std::runtime_error error("disk full");
        xError::CatchException("Saving failed.", &error);
    }).join();
    OnDialog([&](QWidget& dialog) {
        shown = dialog.findChild<QLabel*>("errorLbl")->text();
        Press("okButton")(dialog);
    });
    kit::Settle();
    EXPECT_EQ(shown, "Saving failed.\ndisk full");
}

TEST_F(DialogsTest, TextPromptWaitsForAValidText) {
    OnDialog([](QWidget& dialog) {
        auto* const line = dialog.findChild<QLineEdit*>("projectNameLbl");
        // The text is still "x", one character where the check wants more than three, so Return
        // must leave the dialog open. "Plan 2" has six and passes.
        QTest::keyClick(line, Qt::Key_Return);
        EXPECT_TRUE(dialog.isVisible());
        line->setText("Plan 2");
        QTest::keyClick(line, Qt::Key_Return);
    });
    bool accepted = false;
    const auto isLong = [](const QString& text) { return text.size() > 3; };
    EXPECT_EQ(GetInputText(nullptr, "Save", "Name:", QLineEdit::Normal, "x", &accepted, isLong), "Plan 2");
    EXPECT_TRUE(accepted);
}

namespace {

/// Counts the windows that open.
class WindowCounter : public QObject {
public:
    // A filter on the application object sees the events of the other objects before they do, so
    // no window has to be known beforehand.
    WindowCounter() { qApp->installEventFilter(this); }
    int count = 0;

protected:
    bool eventFilter(QObject* object, QEvent* event) override {
        // The sum grows by 1 when all conditions hold. isWidgetType has to come before the cast,
        // as objects that are no widgets pass through here too.
        count += event->type() == QEvent::Show && object->isWidgetType() && static_cast<QWidget*>(object)->isWindow();
        return false;
    }
};

void Sleep(int milliseconds) {
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

}  // namespace

TEST_F(DialogsTest, ShortJobsDontFlash) {
    xProgressBar::InstallWindow();
    WindowCounter windows;
    for (const bool delayed : {false, true}) xProgressBar::ExecuteProgress([] { Sleep(1); }, "Short", delayed);
    EXPECT_EQ(windows.count, 0);
    // The counter runs on from the short jobs, so 1 means that this job alone opened a window.
    xProgressBar::ExecuteProgress([] { Sleep(300); }, "Long", true);
    EXPECT_EQ(windows.count, 1);
}

TEST_F(DialogsTest, AJobThatThrowsEndsTheWindow) {
    xProgressBar::InstallWindow();
    const auto fail = [] {
        Sleep(200);
        throw std::runtime_error("no room");
    };
    EXPECT_THROW(xProgressBar::ExecuteProgress(fail, "Failing", false), std::runtime_error);
    // The exception must reach the caller and still take the modal window down on its way.
    EXPECT_EQ(QApplication::activeModalWidget(), nullptr);
}

TEST_F(DialogsTest, CancelAnswersWithinASecond) {
    xProgressBar::InstallWindow();
    std::chrono::steady_clock::time_point asked;
    OnDialog([&](QWidget& dialog) {
        kit::Settle(200);
        kit::Save(dialog, "progress");
        // Escape must not close the progress window; the job ends through the cancel button, and
        // the time is taken just before that press.
        QTest::keyClick(&dialog, Qt::Key_Escape);
        EXPECT_TRUE(dialog.isVisible());
        asked = std::chrono::steady_clock::now();
        Press("pbCancel")(dialog);
    });
    const Status ran = RunWithProgress(QString("Segmenting the mandible"), [](Job& job) -> Status {
        int nested = 0;
        // A job may start another one: the inner work has to be done when the call returns, or
        // nested would still be 0.
        xProgressBar::ExecuteProgress([&] { nested = 1; }, "Nested", false);
        EXPECT_EQ(nested, 1);
        // Left alone, the loop takes at least 600 times 10 ms, or 6 s, so an end within a second
        // of the press can't be the normal one.
        for (int i = 0; i < 600 && !job.IsCancelled(); ++i) {
            job.Report(i / 600.0);
            Sleep(10);
        }
        return job.IsCancelled() ? Status(Cancelled()) : Status();
    });
    EXPECT_LT(std::chrono::steady_clock::now() - asked, std::chrono::seconds(1));
    ASSERT_FALSE(ran);
    EXPECT_EQ(ran.error().kind, Failure::Kind::Cancelled);
}
