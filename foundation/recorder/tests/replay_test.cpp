/*
 * Plays recorded input into real widgets and checks that they react as they would to a user. The
 * Replay fixture shows one window with named widgets; a test connects handlers to them, calls
 * Begin(), sends entries with Play() and compares what the handlers noted once the answer is back.
 * Entries find their target by object name, by visible text or by the text of an item, and give
 * positions as fractions of the widget's size. Some tests let the replay meet dialogs, jobs,
 * pending repaints or widgets that can't be used.
 */
#include <QComboBox>
#include <QDialog>
#include <QFileDialog>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QMouseEvent>
#include <QPushButton>
#include <QScrollArea>
#include <QShortcut>
#include <QThread>
#include <QVBoxLayout>

#include "foundation/jobs/xProgressBar.h"
#include "foundation/recorder/RecordingFile.h"
#include "foundation/recorder/RepaintCounter.h"
#include "foundation/recorder/ReplayTarget.h"
#include "foundation/recorder/tests/RecorderTest.h"
#include "foundation/widgets/TSwitcher.h"

namespace {

/// Writes down the mouse input that it gets.
class Pad : public QWidget {
public:
    using QWidget::QWidget;
    // Holds one line per event in the order of arrival, such as "press 100,0 1" for a press at x
    // 100, y 0 with Shift held.
    QStringList seen;

protected:
    void mousePressEvent(QMouseEvent* event) override { Note("press", *event); }
    void mouseMoveEvent(QMouseEvent* event) override { Note("move", *event); }
    void mouseReleaseEvent(QMouseEvent* event) override { Note("release", *event); }
    void mouseDoubleClickEvent(QMouseEvent* event) override { Note("double", *event); }
    void enterEvent(QEvent*) override { seen << "enter"; }
    void leaveEvent(QEvent*) override { seen << "leave"; }

private:
    void Note(const char* what, const QMouseEvent& event) {
        // Shift is 0x2000000 in Qt, so the division gives 1 for Shift, 2 for Control and 0 for no
        // modifier.
        seen << QString("%1 %2,%3 %4").arg(what).arg(event.x()).arg(event.y()).arg(event.modifiers() / 0x2000000);
    }
};

class Replay : public RecorderTest {
protected:
    Replay() {
        window.setObjectName("TfrmTest");
        auto* const column = new QVBoxLayout(&window);
        for (QWidget* const widget : std::initializer_list<QWidget*>{&button, &edit, &combo, &list, &pad, &onOff})
            column->addWidget(widget);
        button.setObjectName("btnGo");
        edit.setObjectName("edtName");
        combo.setObjectName("cmbKind");
        combo.addItems({"one", "two", "three"});
        list.setObjectName("lstThings");
        list.addItems({"red", "green", "blue"});
        pad.setObjectName("pad");
        pad.setMinimumSize(200, 100);
        onOff.setObjectName("swtOn");
        kit::Show(window, {420, 560});
    }

    // Declared before its widgets and so destroyed after them; otherwise it would delete children
    // that are members here and not on the heap.
    QWidget window;
    // The & marks a shortcut letter; entries name the button by the text Go without it.
    QPushButton button{"&Go"};
    QLineEdit edit;
    QComboBox combo;
    QListWidget list;
    Pad pad;
    TSwitcher onOff;
};

// A press in the middle of the button, at 0.5 of its width and 0.5 of its height. Together with
// the release below it makes one click.
constexpr char kPressGo[] = R"({"e":2,"tl":{"o":"TfrmTest"},"w":{"o":"btnGo"},"ntx":0.5,"nty":0.5,"d":"L","d1":"L"})";
constexpr char kReleaseGo[] = R"({"e":3,"tl":{"o":"TfrmTest"},"w":{"o":"btnGo"},"ntx":0.5,"nty":0.5,"d":"L"})";
constexpr char kPressDelete[] =
    R"({"e":2,"lm":true,"tl":{"o":"dlgAsk"},"w":{"o":"btnDelete"},"ntx":0.5,"nty":0.5,"d":"L","d1":"L"})";
constexpr char kReleaseDelete[] =
    R"({"e":3,"lm":true,"tl":{"o":"dlgAsk"},"w":{"o":"btnDelete"},"ntx":0.5,"nty":0.5,"d":"L"})";

}  // namespace

TEST_F(Replay, DoesWhatTheUserDid) {
    int clicks = 0;
    QObject::connect(&button, &QPushButton::clicked, [&] { ++clicks; });
    QShortcut shortcut(QKeySequence("Ctrl+K"), &window);
    QObject::connect(&shortcut, &QShortcut::activated, [&] { onOff.setText("shortcut"); });
    // An ASSERT inside a helper leaves just that helper, so the test has to be stopped here when
    // Begin() fails.
    ASSERT_NO_FATAL_FAILURE(Begin());
    EXPECT_EQ(Play({kPressGo, kReleaseGo,
                    // The window alone, and the text alone, are enough.
                    R"({"e":2,"w":{"tx":"Go"},"ntx":0.5,"nty":0.5,"d":"L","d1":"L"})",
                    R"({"e":3,"w":{"tx":"Go"},"ntx":0.5,"nty":0.5,"d":"L"})",
                    R"({"e":5,"tl":{"o":"TfrmTest"},"w":{"o":"edtName"},"a":65,"d1":"a","f":true})",
                    R"({"e":5,"tl":{"o":"TfrmTest"},"w":{"o":"edtName"},"a":66,"d1":"B","f":true})",
                    R"({"e":5,"tl":{"o":"TfrmTest"},"w":{"o":"edtName"},"a":75,"d":"ctrl","f":true})",
                    R"({"e":2,"tl":{"o":"TfrmTest"},"w":{"o":"lstThings"},"pt":{"mt":"green"},"d":"L","d1":"L"})",
                    R"({"e":3,"tl":{"o":"TfrmTest"},"w":{"o":"lstThings"},"pt":{"mt":"green"},"d":"L"})",
                    R"({"e":2,"tl":{"o":"TfrmTest"},"w":{"o":"swtOn"},"ntx":0.5,"nty":0.5,"d":"L","d1":"L"})",
                    R"({"e":3,"tl":{"o":"TfrmTest"},"w":{"o":"swtOn"},"ntx":0.5,"nty":0.5,"d":"L"})"}),
              "OK");
    // One click was found by object names and one by the button's text alone.
    EXPECT_EQ(clicks, 2);
    // Key 75 with ctrl is the shortcut and must add no letter to the a and B typed before it.
    EXPECT_EQ(edit.text(), "aB");
    ASSERT_TRUE(list.currentItem());
    EXPECT_EQ(list.currentItem()->text(), "green");
    EXPECT_TRUE(onOff.isChecked());
    EXPECT_EQ(onOff.text(), "shortcut");
}

TEST_F(Replay, ADragStaysWithTheWidgetThatWasPressed) {
    // An nty of -1 lies one pad height above the top edge: for a pad of 400 by 100 the drag goes
    // from 200,0 to 200,-100.
    const QString outside = QString::number(pad.width() / 2) + ",-" + QString::number(pad.height());
    ASSERT_NO_FATAL_FAILURE(Begin());
    EXPECT_EQ(Play({R"({"e":2,"tl":{"o":"TfrmTest"},"w":{"o":"pad"},"ntx":0.5,"nty":0,"d":"Lshift","d1":"L"})",
                    R"({"e":1,"tl":{"o":"TfrmTest"},"w":{"o":"pad"},"ntx":0.5,"nty":-1,"d1":"L"})",
                    R"({"e":3,"tl":{"o":"TfrmTest"},"w":{"o":"pad"},"ntx":0.5,"nty":-1,"d":"L"})",
                    R"({"e":2,"tl":{"o":"TfrmTest"},"w":{"o":"pad"},"d":"Ldouble","d1":"L","ntx":0,"nty":0})",
                    R"({"e":3,"tl":{"o":"TfrmTest"},"w":{"o":"pad"},"d":"L","ntx":0,"nty":0})"}),
              "OK");
    // Other widgets lie above the pad, yet the move and the release reach it, with no leave in
    // between. The last press arrives as a double click, without a plain press before it.
    EXPECT_EQ(pad.seen, QStringList({"enter", QString("press %1,0 1").arg(pad.width() / 2), "move " + outside + " 0",
                                     "release " + outside + " 0", "double 0,0 0", "release 0,0 0"}));
}

TEST_F(Replay, ChoosesFromListsAndMenus) {
    QMenu menu;
    QString chosen;
    for (const char* text : {"&Open", "&Close"}) menu.addAction(text, [&, text] { chosen = text; });
    button.setMenu(&menu);
    ASSERT_NO_FATAL_FAILURE(Begin());
    // The first click opens the combo box and the press on btnGo its menu. The entries with lp
    // name no widget and pick from the open popup by text, where Close stands for &Close.
    EXPECT_EQ(
        Play({R"({"e":2,"tl":{"o":"TfrmTest"},"w":{"o":"cmbKind"},"ntx":0.5,"nty":0.5,"d":"L","d1":"L"})",
              R"({"e":3,"tl":{"o":"TfrmTest"},"w":{"o":"cmbKind"},"ntx":0.5,"nty":0.5,"d":"L"})",
              R"({"e":1,"lp":true,"pt":{"mt":"three"}})", R"({"e":2,"lp":true,"pt":{"mt":"three"},"d":"L","d1":"L"})",
              R"({"e":3,"lp":true,"pt":{"mt":"three"},"d":"L"})", kPressGo, kReleaseGo,
              R"({"e":1,"lp":true,"pt":{"mat":"Close"}})", R"({"e":2,"lp":true,"pt":{"mat":"Close"},"d":"L","d1":"L"})",
              R"({"e":3,"lp":true,"pt":{"mat":"Close"},"d":"L"})"}),
        "OK");
    EXPECT_EQ(combo.currentText(), "three");
    EXPECT_EQ(chosen, "&Close");
}

TEST_F(Replay, GoesOnInsideADialogAndAfterAJob) {
    QStringList events;
    QObject::connect(&button, &QPushButton::clicked, [&] {
        xProgressBar::ExecuteProgress([] { QThread::msleep(200); }, "Working", false);
        events << "worked";
        QDialog dialog(&window);
        dialog.setObjectName("dlgAsk");
        auto* const accept = new QPushButton("Delete all", &dialog);
        accept->setObjectName("btnDelete");
        QObject::connect(accept, &QPushButton::clicked, &dialog, &QDialog::accept);
        events << (dialog.exec() == QDialog::Accepted ? "accepted" : "rejected");
    });
    ASSERT_NO_FATAL_FAILURE(Begin());
    // The click returns only after the dialog, so the script's next step comes from inside it.
    const auto connection = std::make_shared<QMetaObject::Connection>();
    *connection = QObject::connect(&socket, &QTcpSocket::readyRead, [&, connection] {
        // The handler must run once: a second run would read the answer that Play() below is
        // waiting for.
        QObject::disconnect(*connection);
        EXPECT_EQ(socket.readAll(), "OK");
        EXPECT_EQ(events, QStringList("worked"));
        socket.write(Steps({kPressDelete, kReleaseDelete}));
    });
    // This OK answers the steps for the dialog; the one for the click was read by the handler
    // above.
    EXPECT_EQ(Play({kPressGo, kReleaseGo}), "OK");
    kit::Settle();
    EXPECT_EQ(events, QStringList({"worked", "accepted"}));
}

TEST_F(Replay, DismissesADialogThatTheRecordingDoesNotKnow) {
    QDialog surprise(&window);
    surprise.setModal(true);
    auto* const column = new QVBoxLayout(&surprise);
    QStringList pressed;
    for (const char* text : {"&Save", "&Yes"}) {
        auto* const answer = new QPushButton(text);
        column->addWidget(answer);
        QObject::connect(answer, &QPushButton::clicked, [&, text] {
            pressed << text;
            surprise.close();
        });
    }
    QObject::connect(&button, &QPushButton::clicked, [&] { pressed << "Go"; });
    surprise.show();
    ASSERT_NO_FATAL_FAILURE(Begin());
    EXPECT_EQ(Play({kPressGo, kReleaseGo}), "OK");
    // Yes is chosen although Save comes first, and the click that the script asked for still
    // follows.
    EXPECT_EQ(pressed, QStringList({"&Yes", "Go"}));
}

TEST_F(Replay, TellsWhatStandsInTheWay) {
    QScrollArea area;
    area.setObjectName("TfrmLong");
    auto* const content = new QWidget;
    content->setFixedSize(200, 2000);
    auto* const low = new QPushButton("low", content);
    low->setObjectName("btnLow");
    low->move(0, 1900);
    area.setWidget(content);
    area.move(600, 0);
    kit::Show(area, {240, 200});
    bool pressed = false;
    QObject::connect(low, &QPushButton::pressed, [&] { pressed = true; });
    QWidget cover(&window);
    // Created last and laid over the line edit, so it is the widget that a click there would hit.
    cover.setGeometry(edit.geometry());
    cover.show();
    combo.setEnabled(false);

    const std::pair<const char*, const char*> cases[] = {
        {"btnGone", "target widget not found; wanted=btnGone nearMisses=[btnGo "},
        {"cmbKind", "target widget is disabled: QComboBox/cmbKind"},
        {"edtName", "target widget is covered: QLineEdit/edtName"}};
    for (const auto& [name, reason] : cases) {
        recording::GUIEvent press;
        // The replacement aims the press at another object name; no widget is called btnGone, and
        // btnGo is reported as close to it.
        ASSERT_TRUE(recording::EventFromJson(Parse(QByteArray(kPressGo).replace("btnGo", name)), press));
        ReplayTarget target;
        QString error;
        EXPECT_FALSE(replay::ResolveReplayTarget(press, nullptr, target, error));
        EXPECT_TRUE(error.contains(reason)) << error.toStdString();
    }
    // What lies outside a scrolled view is brought into it.
    ASSERT_NO_FATAL_FAILURE(Begin());
    // The button starts at y 1900 in a view about 200 high, so the replay has to scroll before it
    // can press.
    EXPECT_EQ(Play({R"({"e":2,"tl":{"o":"TfrmLong"},"w":{"o":"btnLow"},"ntx":0.5,"nty":0.5,"d":"L","d1":"L"})"}), "OK");
    EXPECT_TRUE(pressed);

    // A hidden window does not count as found, and the failure must stay readable through
    // finished.
    window.hide();
    const QByteArray answer = Play({kPressGo});
    EXPECT_EQ(answer, "FAIL 2 event 2: top-level window not found");
    EXPECT_EQ(Ask("finished"), answer);
}

TEST_F(Replay, WaitsUntilTheViewsAreUpToDate) {
    RepaintCounter slow, other;
    bool shown = false, shownBefore = false;
    QObject::connect(&button, &QPushButton::clicked, [&] {
        // One counter is up to date at once and the other 150 ms later, so the replay has to wait
        // for the slower one before it types.
        slow.Asked();
        other.Asked();
        other.Rendered();
        other.Shown();
        QTimer::singleShot(150, [&] {
            slow.Rendered();
            slow.Shown();
            shown = true;
        });
    });
    QObject::connect(&edit, &QLineEdit::textEdited, [&] { shownBefore = shown; });
    ASSERT_NO_FATAL_FAILURE(Begin());
    EXPECT_EQ(Play({kPressGo, kReleaseGo, R"({"e":5,"tl":{"o":"TfrmTest"},"w":{"o":"edtName"},"a":65,"d1":"a"})"}),
              "OK");
    EXPECT_TRUE(shownBefore);
}

TEST_F(Replay, AnswersFileDialogs) {
    const QString input = Save({}, "input.stl"), other = Save({}, "other.stl"), output = folder.filePath("plan.pdf");
    QStringList got;
    QObject::connect(&button, &QPushButton::clicked, [&] {
        // In C++17 the operands of a chain of << are evaluated from left to right, so the dialogs
        // open in the order of the answers below.
        got << QFileDialog::getOpenFileNames(&window, "Open", {}, {}, nullptr, QFileDialog::DontUseNativeDialog)
            << QFileDialog::getSaveFileName(&window, "Save", {}, {}, nullptr, QFileDialog::DontUseNativeDialog)
            << QFileDialog::getExistingDirectory(&window, "Folder", {}, QFileDialog::DontUseNativeDialog);
    });
    const auto answer = [](const QStringList& paths) {
        QJsonArray files;
        for (const QString& path : paths) files.append(QJsonObject{{"relativePath", path}});
        // The mode any fits the three kinds of dialog, which take one answer each in turn.
        return QJsonObject{{"mode", "any"}, {"files", files}};
    };
    ASSERT_NO_FATAL_FAILURE(Begin());
    // The relative input.stl is looked up in the folder of the recording that Begin() loaded; the
    // other paths are absolute.
    EXPECT_EQ(Play({kPressGo, kReleaseGo}, {answer({"input.stl", other}), answer({output}), answer({folder.path()})}),
              "OK");
    kit::Settle();
    EXPECT_EQ(got, QStringList({input, other, output, folder.path()}));
}
