/*
 * Stores database changes one behind the other in a log file, each as a record of mark, length,
 * SHA-1 hash and packed edits. Read walks through the records and stops at the first that is
 * incomplete or damaged; Replay uses it to hand over the changes, and Open to find where to go on.
 * m_end is the end of the last whole record, and whatever lies behind it doesn't count. Open has
 * to succeed before Append is called.
 */
#include "VexelOpen/study/database/ChangeLog.h"

#include <unistd.h>

#include <QCryptographicHash>
#include <QDataStream>

#include "platform/flush.h"

namespace {

constexpr quint32 mark = 0x51564331;
// The length of a SHA-1 hash in bytes. With the 8 bytes of mark and length, a body of 100 bytes
// makes a record of 128.
constexpr int hashSize = 20;

QByteArray Hash(const QByteArray& bytes) {
    return QCryptographicHash::hash(bytes, QCryptographicHash::Sha1);
}

QByteArray Pack(const DatabaseChange& change) {
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    // Fixed, so that a log can still be read after a change of the Qt version.
    stream.setVersion(QDataStream::Qt_5_15);
    for (const DatabaseChange::Edit& edit : change.edits())
        stream << static_cast<quint8>(edit.list) << edit.remove << edit.row.pairs();
    return bytes;
}

DatabaseChange Unpack(const QByteArray& bytes) {
    DatabaseChange change;
    QDataStream stream(bytes);
    stream.setVersion(QDataStream::Qt_5_15);
    while (!stream.atEnd() && stream.status() == QDataStream::Ok) {
        quint8 list = 0;
        DatabaseChange::Edit edit{};
        QVector<QPair<QString, QString>> pairs;
        // Has to match Pack in the order and types of the fields, or logs already on the disk
        // can't be read.
        stream >> list >> edit.remove >> pairs;
        edit.list = static_cast<DatabaseListId>(list);
        for (const auto& [key, value] : pairs) edit.row.setKeyValue(key, value);
        change.add(std::move(edit));
    }
    return change;
}

}  // namespace

qint64 ChangeLog::Read(QFile& file, const std::function<void(const DatabaseChange&)>& apply) {
    qint64 end = 0;
    for (;;) {
        const QByteArray head = file.read(8);
        quint32 found = 0, length = 0;
        QDataStream(head) >> found >> length;
        // The length is held against the size of the file before anything is read by it, so a
        // damaged one can't ask for a huge buffer.
        if (head.size() < 8 || found != mark || length > file.size()) return end;
        const QByteArray hash = file.read(hashSize);
        const QByteArray body = file.read(length);
        if (body.size() != static_cast<int>(length) || hash != Hash(body)) return end;
        apply(Unpack(body));
        // Moves on only past a whole record: after two records of 128 bytes and a third that was
        // cut off, 256 is returned.
        end = file.pos();
    }
}

Status ChangeLog::Replay(const QString& folder, const std::function<void(const DatabaseChange&)>& apply) {
    QFile file(folder + "/" + Name());
    // No log means no pending changes, which is no failure.
    if (!file.exists()) return {};
    if (!file.open(QIODevice::ReadOnly))
        return Fail(Failure::Kind::Io, ("The file " + file.fileName() + " can't be opened.").toStdString());
    Read(file, apply);
    return {};
}

Status ChangeLog::Open(const QString& folder) {
    m_file.close();
    m_file.setFileName(folder + "/" + Name());
    // ReadWrite creates the file if need be and keeps its content. Unbuffered hands each write to
    // the system at once, so fsync in Append covers all of it.
    if (!m_file.open(QIODevice::ReadWrite | QIODevice::Unbuffered))
        return Fail(Failure::Kind::Io, ("The file " + m_file.fileName() + " can't be written.").toStdString());
    m_file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    platform::Flush(folder.toStdString());  // the file may be new
    // Applies nothing and only looks for the end; the next Append overwrites a broken rest.
    m_end = Read(m_file, [](const DatabaseChange&) {});
    return {};
}

Status ChangeLog::Append(const DatabaseChange& change) {
    const QByteArray body = Pack(change);
    QByteArray bytes;
    QDataStream(&bytes, QIODevice::WriteOnly) << mark << static_cast<quint32>(body.size());
    bytes += Hash(body) + body;
    // m_end advances only after fsync, so a change counts as stored only once the disk has it.
    if (m_file.seek(m_end) && m_file.write(bytes) == bytes.size() && ::fsync(m_file.handle()) == 0) {
        m_end += bytes.size();
        return {};
    }
    // Read before resize, which could replace the message.
    const QString why = m_file.errorString();
    m_file.resize(m_end);
    return Fail(Failure::Kind::Io, ("The patient lists can't be written: " + why).toStdString());
}

void ChangeLog::Clear() {
    m_file.resize(0);
    // isEmpty is true again, and the next record goes to the start of the file.
    m_end = 0;
}
