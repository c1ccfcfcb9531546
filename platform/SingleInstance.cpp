#include "platform/SingleInstance.h"

#include <QDir>
#include <QLockFile>

namespace platform {

SingleInstance::SingleInstance(const QString& folder)
    : m_lock(std::make_unique<QLockFile>(QDir(folder).filePath("quvero.lock"))) {
    m_lock->setStaleLockTime(0);  // a session may last for days
    m_lock->tryLock(0);
}

SingleInstance::~SingleInstance() = default;

bool SingleInstance::IsOnly() const {
    // A folder that can't be written to, as on a disc, can't be locked and needs no lock.
    return m_lock->isLocked() || m_lock->error() == QLockFile::PermissionError;
}

void SingleInstance::Release() {
    m_lock->unlock();
}

}  // namespace platform
