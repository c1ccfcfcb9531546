/*
 * Checks how recordings are read and written and how file dialogs are answered from them. Events
 * go from JSON to GUIEvent and back and must come out equal; damaged input must either lose an
 * entry or be refused with an exact reason. The dialog test loads a list of answers, begins the
 * replay and then calls the dialog functions one after another against that list, so the order of
 * its lines matters.
 */
#include "foundation/recorder/QEventLoggerFileDialog.h"
#include "foundation/recorder/RecordingFile.h"
#include "foundation/recorder/tests/RecorderTest.h"

using namespace recording;

namespace {

class RecordingFile : public RecorderTest {};

}  // namespace

TEST_F(RecordingFile, KeepsEveryEvent) {
    const char* const events[] = {
        R"({"t":5,"e":7})", R"({"t":0,"e":5,"x":1,"a":65,"d":"ctrl","d1":"a","f":true})",
        R"({"t":3,"e":2,"d":"L","d1":"L","ntx":0,"nty":1,"nlx":0.5,"nly":0.25,"lm":true,"lwt":3,"gx":-4,
            "tl":{"c":"TMainForm","wt":"Plan"},
            "w":{"o":"btn","tx":"Go","ap":{"ac":"ar","arr":"w","art":"7","other":"w"},"p":[{"c":"QFrame","si":0},{"o":"x"}]}})",
        R"({"t":3,"e":3,"lp":true,"pt":{"mao":"act","mat":"Open","mai":0,"mr":1,"mc":2,"mt":"cell"}})",
        R"({"t":3,"e":1,"vx":0,"vy":1,"vw":2,"vh":3,"vrw":4,"vrh":5,"vd":1.5,"cat":true,
            "ca":{"vu":[0,1,0],"fp":[1,2,3],"pos":[4,5,6],"ps":7,"cr":[1,9]}})"};
    for (const char* const text : events) {
        GUIEvent event;
        ASSERT_TRUE(EventFromJson(Parse(text), event));
        EXPECT_EQ(EventToJson(event), Parse(text)) << text;
    }
    // The round trip would also pass if short forms were kept as they are, so the inner value is
    // checked too: arr with w becomes addReconstructionRole with workflow, while the w under the
    // key other stays w.
    GUIEvent event;
    ASSERT_TRUE(EventFromJson(Parse(events[2]), event));
    EXPECT_EQ(event.target.automationProperties["addReconstructionRole"], "workflow");
    EXPECT_EQ(event.target.automationProperties["other"], "w");
}

TEST_F(RecordingFile, LeavesOutDamagedEntriesAndRefusesOtherFiles) {
    const auto parse = [](const char* json) { return ParseRecording(QJsonDocument::fromJson(json)); };
    // Of five entries one remains; a number, a string, an object without e and a camera whose pos
    // has two numbers instead of three drop out.
    const auto kept =
        parse(R"({"v":5,"r":true,"tl":[3,"x",{"t":1},{"e":1,"ca":{"vu":[0,0,1],"fp":[0,0,0],"pos":[1,2]}},{"e":2}]})");
    ASSERT_TRUE(kept);
    EXPECT_EQ(kept->timeline.size(), 1);
    EXPECT_TRUE(kept->loop);
    // A list is valid JSON but has no version, which reads as -1 and is reported before the
    // missing timeline.
    const std::pair<const char*, const char*> refused[] = {
        {"{\"v\":6,", "Failed to parse JSON data"},
        {R"({"v":7,"tl":[]})", "Unsupported event logger format version: 7 supported: 5-6"},
        {R"([])", "Unsupported event logger format version: -1 supported: 5-6"},
        {R"({"v":6})", "Missing 'tl' timeline array in JSON file"}};
    for (const auto& [json, reason] : refused) {
        const auto result = parse(json);
        ASSERT_FALSE(result);
        EXPECT_EQ(result.error().text, reason);
    }
}

TEST_F(RecordingFile, AnswersFileDialogsInTheirOrder) {
    using Dialog = QEventLoggerFileDialog;
    const QString input = Save({}, "x.stl");
    const QString recording = folder.filePath("rec.json");
    const QJsonArray answers = Parse(R"({"fd":[{"mode":"openFile","caption":"Open","canceled":true},
                        {"mode":"openFile","caption":"Open","selectedFilter":"STL","files":[{"relativePath":"x.stl"}]},
                        {"mode":"saveFile","output":true,"outputName":"../plan.pdf"}, 5,
                        {"mode":"openFiles","files":[{"relativePath":"gone.stl"}]}]})")["fd"]
                                   .toArray();
    Dialog::LoadReplayDialogs(recording, answers);
    Dialog::BeginReplay();
    QString filter;
    EXPECT_EQ(Dialog::getOpenFileName(nullptr, "Open"), "");
    // The entry at 1 is for opening, so saving gets nothing and does not use it up; the next
    // opening call receives it.
    EXPECT_EQ(Dialog::getSaveFileName(nullptr, "Save"), "");
    EXPECT_TRUE(Dialog::TakeReplayError().contains("dialog mode mismatch at 1 expected=saveFile actual=openFile"));
    EXPECT_EQ(Dialog::getOpenFileName(nullptr, "Open", {}, {}, &filter), input);
    EXPECT_EQ(filter, "STL");
    // The ../ of the output name is dropped, and 002 is the place of the entry in the list,
    // counted from 0.
    EXPECT_EQ(Dialog::getSaveFileName(nullptr, "Save"), folder.filePath("rec_replay_outputs/dialog_002/plan.pdf"));
    EXPECT_FALSE(Dialog::HasReplayError());
    // The bare 5 takes no turn, so this call meets the entry whose file does not exist.
    EXPECT_EQ(Dialog::getOpenFileNames(nullptr), QStringList());
    EXPECT_TRUE(Dialog::TakeReplayError().contains("asset missing: " + folder.filePath("gone.stl")));
    EXPECT_EQ(Dialog::getExistingDirectory(nullptr, "More"), "");
    EXPECT_TRUE(Dialog::TakeReplayError().contains("missing dialog entry for existingDirectory caption=More"));
    Dialog::EndReplay();
}
