#pragma once

#include <QString>

namespace platform {

/// Keeps something for one program at a time, also between computers that share the disk. Whatever ends the program
/// ends the lock.
class FolderLock {
public:
    enum class State {
        Held,
        Taken,       ///< by another program
        Left,        ///< another computer took it and didn't give it back: it crashed, or it can't be told
        Unwritable,  ///< nothing can be written there, as on a disc, so nobody can hold it
    };

    /// Tries to take the lock, a file with this path.
    explicit FolderLock(const QString& path);
    ~FolderLock() { Release(); }
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;

    State state() const { return m_state; }
    /// The computer that has it, when it isn't this one.
    QString Holder() const { return m_holder; }

    /// Takes what was left. Only the user can know whether the program has ended there.
    bool Seize();
    /// False when another computer has seized it, or the disk has gone.
    bool IsStillHeld() const;
    void Release();

private:
    void Take(bool seizes);

    const QString m_path;
    State m_state = State::Taken;
    QString m_holder;
    QByteArray m_text;  ///< what the file says while the lock is held
    int m_file = -1;
};

}  // namespace platform
