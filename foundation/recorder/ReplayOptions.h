#pragma once

#include <QString>

#include "foundation/Result.h"

/// The options that a recording was made with, in place of the user's own. Those come back when this
/// ends, or at the next start if the program crashed meanwhile.
class ReplayOptions {
public:
    explicit ReplayOptions(const QString& folder) : m_folder(folder) {}
    ~ReplayOptions() { Restore(); }

    /// Uses the snapshot beside the recording. Without one the user's options stay.
    Status Activate(const QString& recordingFile);
    void Restore();

private:
    QString File(const char* name) const { return m_folder + name; }

    QString m_folder;  ///< with a separator at its end
};
