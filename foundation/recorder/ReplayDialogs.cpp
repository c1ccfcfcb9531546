/*
 * Answers the program's file dialogs from a recording, strictly in the recorded order. Load names
 * the recording and clears the old answers, Add appends them one by one, and Begin starts at the
 * first. Each Answer then takes the next entry if it fits the dialog and returns input files, a
 * fresh output path or nothing. Problems aren't returned but kept in `error`, which the caller has
 * to look at, because a cancel gives an empty list too.
 */
#include "foundation/recorder/ReplayDialogs.h"

#include <QDir>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonObject>

namespace replay {
namespace {

// Indexed by DialogMode, so the order must follow its values.
constexpr const char* kModes[] = {"openFile", "openFiles", "saveFile", "existingDirectory"};
constexpr char kErrorPrefix[] = "QEventLogger fileDialog replay ";

DialogMode ModeFromString(const QString& text) {
    // The search can skip OpenFile because that is the result for any text not found, including
    // "any".
    for (int mode = OpenFiles; mode <= ExistingDirectory; ++mode)
        if (text == kModes[mode]) return static_cast<DialogMode>(mode);
    return OpenFile;
}

}  // namespace

QString ToString(DialogMode mode) {
    return kModes[mode];
}

QString UniqueChildPath(const QString& folder, const QString& name) {
    // Only the last part of the name is used: "a/b.txt" becomes "b.txt", which keeps the result
    // directly in the folder.
    const QFileInfo wanted(name.isEmpty() ? "selection" : name);
    const QDir dir(folder);
    QString path = dir.filePath(wanted.fileName());
    const QString base = wanted.completeBaseName().isEmpty() ? wanted.fileName() : wanted.completeBaseName();
    const QString suffix = wanted.completeSuffix().isEmpty() ? QString() : '.' + wanted.completeSuffix();
    // With "a.txt" and "a_1.txt" present, "a.txt" becomes "a_2.txt". Nothing is created here, so a
    // second call before the file is written gives the same path.
    for (int i = 1; QFileInfo::exists(path); ++i) path = dir.filePath(base + '_' + QString::number(i) + suffix);
    return path;
}

void ReplayDialogs::Load(const QString& recordingFile) {
    // Must be set before Add, which resolves relative paths against the folder of this file.
    m_recordingFile = recordingFile;
    m_answers.clear();
    m_next = 0;
    error.clear();
}

void ReplayDialogs::Add(const QJsonObject& json) {
    ReplayDialog answer;
    answer.mode = ModeFromString(json["mode"].toString());
    // Such an answer also has the mode OpenFile, so `anyMode` has to be checked along with `mode`.
    answer.anyMode = json["mode"].toString() == "any";
    answer.caption = json["caption"].toString();
    answer.filter = json["filter"].toString();
    answer.selectedFilter = json["selectedFilter"].toString();
    answer.outputName = json["outputName"].toString();
    answer.canceled = json["canceled"].toBool();
    answer.output = json["output"].toBool();
    const QDir folder = QFileInfo(m_recordingFile).absoluteDir();
    for (const QJsonValue file : json["files"].toArray()) {
        const QString path = file.toObject()["relativePath"].toString();
        // Cleaning removes steps such as "..": "/data/rec/../in.txt" becomes "/data/in.txt".
        // Whether the file exists is checked only when the answer is used.
        if (!path.isEmpty()) answer.paths << QDir::cleanPath(folder.absoluteFilePath(path));
    }
    m_answers.append(answer);
}

void ReplayDialogs::Begin() {
    m_replaying = true;
    // The answers stay loaded, so the same recording can be replayed again from its first dialog.
    m_next = 0;
    error.clear();
}

void ReplayDialogs::End() {
    // `error` is left alone, so it can still be read after the end.
    m_replaying = false;
    m_next = 0;
}

bool ReplayDialogs::Names(const QString& windowTitle) const {
    return std::any_of(m_answers.begin(), m_answers.end(), [&](const ReplayDialog& answer) {
        // Answers without a caption are skipped; otherwise each window without a title would match
        // them.
        return !answer.caption.isEmpty() && answer.caption == windowTitle;
    });
}

QStringList ReplayDialogs::Answer(DialogMode mode, const QString& caption, QString* selectedFilter) {
    // Kept before Consume moves on, so that the output folder carries the number of this answer
    // and not of the next.
    const int index = m_next;
    const ReplayDialog* const answer = Consume(mode, caption);
    if (!answer) return {};
    // Set before the cancel is looked at, so a canceled dialog reports its filter too.
    if (selectedFilter) *selectedFilter = answer->selectedFilter;
    if (answer->canceled) return {};
    if (answer->output) return {Output(*answer, index, mode == ExistingDirectory)};
    // A file to be saved needn't exist yet, so these paths bypass the check in Inputs.
    if (answer->anyMode && mode == SaveFile) return answer->paths;
    return Inputs(*answer);
}

// Moves on only when the answer fits; after a mismatch the same entry is still the next one. The
// pointer leads into `m_answers` and holds until that list is changed by Load or Add.
const ReplayDialog* ReplayDialogs::Consume(DialogMode mode, const QString& caption) {
    if (m_next >= m_answers.size()) {
        Fail(QString("missing dialog entry for %1 caption=%2").arg(ToString(mode), caption));
        return nullptr;
    }
    const ReplayDialog& answer = m_answers[m_next];
    if (answer.mode != mode && !answer.anyMode) {
        Fail(QString("dialog mode mismatch at %1 expected=%2 actual=%3 caption=%4 recordedCaption=%5")
                 .arg(QString::number(m_next), ToString(mode), ToString(answer.mode), caption, answer.caption));
        return nullptr;
    }
    // Captions are compared only when both sides have one.
    if (!answer.caption.isEmpty() && !caption.isEmpty() && answer.caption != caption) {
        Fail(QString("dialog caption mismatch at %1 mode=%2 expected=%3 actual=%4")
                 .arg(QString::number(m_next), ToString(mode), answer.caption, caption));
        return nullptr;
    }
    ++m_next;
    return &answer;
}

QStringList ReplayDialogs::Inputs(const ReplayDialog& answer) {
    if (answer.paths.isEmpty()) Fail("entry has no bundled assets");
    for (const QString& path : answer.paths) {
        if (QFileInfo::exists(path)) continue;
        Fail("asset missing: " + path);
        // One missing file empties the whole answer, so the program never gets just a part of the
        // selection.
        return {};
    }
    return answer.paths;
}

QString ReplayDialogs::Output(const ReplayDialog& answer, int index, bool isDirectory) const {
    const QFileInfo recording(m_recordingFile);
    // For "/data/run.json" and index 2 this is "/data/run_replay_outputs/dialog_002". A later
    // replay uses the same folder, and UniqueChildPath keeps it from reusing an existing name.
    const QString folder = QString("%1/%2_replay_outputs/dialog_%3")
                               .arg(recording.absolutePath(), recording.completeBaseName())
                               .arg(index, 3, 10, QChar('0'));
    QDir().mkpath(folder);
    const QString name = answer.outputName.isEmpty() ? (isDirectory ? "directory" : "output") : answer.outputName;
    const QString path = UniqueChildPath(folder, name);
    // A chosen directory has to exist when the dialog returns, while a file is left for the
    // program to write.
    if (isDirectory) QDir().mkpath(path);
    return path;
}

void ReplayDialogs::Fail(const QString& text) {
    // Keeps the first error, as later ones may just follow from it.
    if (error.isEmpty()) error = kErrorPrefix + text;
}

}  // namespace replay
