#include "platform/FolderLock.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>
#include <QSysInfo>
#include <QUuid>
#include <cerrno>

#include "platform/deviceId.h"

// The system's own lock goes with the process, but some shared drives keep it from other computers. So the file also
// says who has it. A text of this computer without the system's lock was left by a crash, whatever the computer is
// called by now.

namespace platform {
namespace {

/// Behind the text: on some drives nobody else could read what is locked.
bool Lock(int file, bool& isSupported) {
    struct flock range = {};
    range.l_type = F_WRLCK;
    range.l_start = 1 << 30;
    range.l_len = 1;
    const bool locked = ::fcntl(file, F_OFD_SETLK, &range) == 0;
    isSupported = locked || errno == EAGAIN || errno == EACCES;
    return locked;
}

struct Owner {
    QByteArray machine, boot, process, computer;

    static Owner Self() {
        return {QSysInfo::machineUniqueId().isEmpty() ? QByteArray() : DeviceId().toLatin1(), QSysInfo::bootUniqueId(),
                QByteArray::number(::getpid()), QSysInfo::machineHostName().toUtf8()};
    }
    static Owner Of(const QByteArray& text) {
        const QList<QByteArray> lines = text.split('\n');
        return lines.size() < 6 ? Owner() : Owner{lines[1], lines[2], lines[3], lines[4]};
    }
    QByteArray Text() const {
        return QUuid::createUuid().toByteArray() + '\n' + machine + '\n' + boot + '\n' + process + '\n' + computer +
               '\n';
    }
    bool IsEmpty() const { return process.isEmpty(); }
    bool IsHere() const {
        const Owner self = Self();
        return (!machine.isEmpty() && machine == self.machine) || (!boot.isEmpty() && boot == self.boot);
    }
    bool IsRunning() const {
        return boot == QSysInfo::bootUniqueId() &&
               QFile::symLinkTarget("/proc/" + process + "/exe") == QFile::symLinkTarget("/proc/self/exe");
    }
};

QByteArray TextOf(int file) {
    char text[4096];
    const ssize_t size = ::pread(file, text, sizeof text, 0);
    return {text, static_cast<int>(std::max<ssize_t>(0, size))};
}

/// Whether the path still leads to the open file: its last owner may have removed it meanwhile.
bool IsThere(int file, const QByteArray& path) {
    struct stat opened = {}, named = {};
    return ::fstat(file, &opened) == 0 && ::stat(path.constData(), &named) == 0 && opened.st_ino == named.st_ino &&
           opened.st_dev == named.st_dev;
}

}  // namespace

FolderLock::FolderLock(const QString& path) : m_path(path) {
    Take(false);
}

void FolderLock::Take(bool seizes) {
    const QByteArray path = QFile::encodeName(m_path);
    for (int attempt = 0; attempt < 100; ++attempt) {
        m_file = ::open(path.constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0644);
        if (m_file < 0) {
            m_state = State::Unwritable;
            return;
        }
        bool isSupported = false;
        const bool isLocked = Lock(m_file, isSupported);
        const Owner owner = Owner::Of(TextOf(m_file));
        const bool isElsewhere = !owner.IsEmpty() && !owner.IsHere();
        const bool isRunning = isSupported ? !isLocked : !owner.IsEmpty() && owner.IsHere() && owner.IsRunning();
        if (isRunning || (isElsewhere && !seizes)) {
            m_state = isRunning ? State::Taken : State::Left;
            m_holder = isElsewhere ? QString::fromUtf8(owner.computer) : QString();
            break;
        }
        if (IsThere(m_file, path)) {
            m_text = Owner::Self().Text();
            const bool written =
                ::ftruncate(m_file, 0) == 0 && ::pwrite(m_file, m_text.constData(), m_text.size(), 0) == m_text.size();
            // On a full disk the text is missing, and the system's lock has to do.
            if (!written && ::ftruncate(m_file, 0) == 0) m_text.clear();
            m_state = State::Held;
            m_holder.clear();
            return;
        }
        ::close(m_file);
        m_file = -1;
    }
    if (m_file >= 0) ::close(m_file);
    m_file = -1;
}

bool FolderLock::Seize() {
    if (m_state == State::Left) Take(true);
    return m_state == State::Held;
}

bool FolderLock::IsStillHeld() const {
    if (m_state != State::Held) return false;
    QFile file(m_path);
    return file.open(QFile::ReadOnly) && file.readAll() == m_text;
}

void FolderLock::Release() {
    if (m_file < 0) return;
    const QByteArray path = QFile::encodeName(m_path);
    if (IsThere(m_file, path) && IsStillHeld()) ::unlink(path.constData());
    ::close(m_file);
    m_file = -1;
    m_state = State::Taken;
}

}  // namespace platform
