/*
 * Points the teeth database at the library folder that lies near a recording while it is replayed,
 * and gives it an empty folder again at the end.
 */
#include "VexelView/cad/workflows/TeethReplay.h"

#include <QCoreApplication>
#include <QDir>
#include <QJsonObject>

#include "VexelCAD/io/teeth/xTeethDatabase.h"

TeethReplay::TeethReplay() {
    if (!qApp || !qApp->property("eventLoggerIsReplaying").toBool()) return;
    TeethReplay::Load(qApp->property("eventLoggerRecording").toString(), {});
    TeethReplay::Begin();
}

Status TeethReplay::Load(const QString& recordingFile, const QJsonObject&) {
    // For `a/b/run.rec` this is `a/assets/local_replay_teeth_libraries`.
    const QDir libraries(QFileInfo(recordingFile).dir().filePath("../assets/local_replay_teeth_libraries"));
    m_folder = libraries.exists() ? QDir::cleanPath(libraries.absolutePath()) : QString();
    return {};
}

Status TeethReplay::Begin() {
    xTeethDatabase::SetReplayFolder(m_folder);
    return {};
}

void TeethReplay::End() {
    xTeethDatabase::SetReplayFolder({});
}
