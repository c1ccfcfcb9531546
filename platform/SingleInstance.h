#pragma once

#include <QString>
#include <memory>

class QLockFile;

namespace platform {

/// Lets one program at a time work in a folder, also when the folder is shared by computers. The lock
/// of a program that crashed doesn't count.
class SingleInstance {
public:
    /// Tries to take the lock, a file in `folder`.
    explicit SingleInstance(const QString& folder);
    ~SingleInstance();

    /// False while another program holds the lock.
    bool IsOnly() const;
    /// Gives the lock up early, for a restart.
    void Release();

private:
    std::unique_ptr<QLockFile> m_lock;
};

}  // namespace platform
