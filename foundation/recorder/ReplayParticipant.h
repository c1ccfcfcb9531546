#pragma once

#include <QString>
#include <optional>

#include "foundation/Result.h"
#include "foundation/recorder/RecordedEvent.h"

class QJsonObject;
class QWidget;

/// What a layer above adds to replays: its own state, restored before and put back after, and what it
/// can save as a result. Each one registers itself by existing. For the GUI thread.
class ReplayParticipant {
public:
    ReplayParticipant();
    virtual ~ReplayParticipant();
    ReplayParticipant(const ReplayParticipant&) = delete;
    ReplayParticipant& operator=(const ReplayParticipant&) = delete;

    /// A recording was read. A failure refuses it.
    virtual Status Load(const QString& /*recordingFile*/, const QJsonObject& /*recording*/) { return {}; }
    /// A failure keeps the replay from starting.
    virtual Status Begin() { return {}; }
    virtual void End() {}
    /// A recording that repeats itself begins again.
    virtual void Rewind() {}
    /// The window that belongs on the replay's screen, if this layer has it and it is open.
    virtual QWidget* MainWindow() { return nullptr; }
    /// Writes the scene's objects as STL files into an existing folder: how many, or nothing when this
    /// layer has no scene now. The participant that came last is asked first.
    virtual std::optional<int> SaveObjects(const QString& /*folder*/) { return std::nullopt; }
};

/// A widget that shows a 3-D scene also derives from this, so that replay can give its camera the pose
/// that it had after each recorded event.
class IxReplayView {
public:
    virtual ~IxReplayView() = default;
    /// Its render window, which tells views apart.
    virtual const void* ReplayRenderWindow() const = 0;
    virtual void SetReplayCamera(const recording::RecorderCameraSetting& camera) = 0;
};
