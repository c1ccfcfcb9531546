#pragma once

#include "foundation/recorder/ReplayParticipant.h"

/// Replays take their teeth from the library that was recorded with them.
class TeethReplay : public ReplayParticipant {
public:
    /// A replay may have begun long before there is a planning window.
    TeethReplay();
    Status Load(const QString& recordingFile, const QJsonObject& recording) override;
    Status Begin() override;
    void End() override;

private:
    QString m_folder;  ///< empty when the recording has none
};
