/*
 * Swaps the program's options file for the one saved with a recording, and back. Activate first
 * copies the snapshot into the options folder, so a failed copy leaves the live file untouched,
 * and then swaps by renaming. The settings engine is closed around the renames and started again
 * after them. The set-aside file itself tells Restore that there is something to undo.
 */
#include "foundation/recorder/ReplayOptions.h"

#include <QFile>
#include <QFileInfo>

#include "foundation/recorder/ReplayLog.h"
#include "foundation/settings/xIni.h"

namespace {

constexpr char kLive[] = "options.ini";
constexpr char kStaged[] = "optionsReplayTmp.ini";
constexpr char kOwn[] = "optionsBeforeReplay.ini";  ///< exists while a recording's options are in use

Status Failed(const QString& text) {
    replay::Log("QEventLogger " + text);
    return Fail(Failure::Kind::Io, text.toStdString());
}

}  // namespace

Status ReplayOptions::Activate(const QString& recordingFile) {
    const QFileInfo recording(recordingFile);
    // For demo.v2.json this is demo.v2_options.ini in the same folder.
    const QString snapshot = recording.absolutePath() + '/' + recording.completeBaseName() + "_options.ini";
    if (!QFileInfo(snapshot).isFile()) {
        replay::Log("QEventLogger replay options.ini not found: " + snapshot);
        return {};
    }
    const QString staged = File(kStaged), live = File(kLive);
    if (QFile::exists(staged) && !QFile::remove(staged))
        return Failed("failed to remove temporary replay options file: " + staged);
    if (!QFile::copy(snapshot, staged)) return Failed("failed to copy replay options.ini: " + snapshot + ' ' + staged);

    SyncSettings();
    CloseSettingsEngine();
    // QFile::rename doesn't overwrite, so this fails while an earlier kOwn exists; Restore has to
    // come before another Activate.
    const bool kept = !QFile::exists(live) || QFile::rename(live, File(kOwn));
    const bool activated = kept && QFile::rename(staged, live);
    if (!activated) {
        QFile::remove(staged);
        Restore();
    }
    InitSettingsEngine();
    if (!kept) return Failed("failed to replace options.ini: " + live);
    if (!activated) return Failed("failed to activate replay options.ini: " + staged + ' ' + live);
    return {};
}

void ReplayOptions::Restore() {
    const QString own = File(kOwn), live = File(kLive);
    if (!QFile::exists(own)) return;
    CloseSettingsEngine();
    if (QFile::exists(live)) QFile::remove(live);
    // After a failure the set-aside file is still there, and the next call tries again.
    if (!QFile::rename(own, live)) Failed("failed to restore options.ini from " + own);
    InitSettingsEngine();
}
