/*
 * Streams files and folder entries through libarchive into a QSaveFile, which Write serves as the
 * output callback. The constructor sets up format, file and stream, and IsOpen has to be asked
 * before the first Add. After a failed Add the object is to be dropped without Close, which
 * discards the unfinished output.
 */
#include "foundation/archive/ArchiveWriter.h"

#include <archive.h>
#include <archive_entry.h>

namespace ArchiveUtil {
namespace {

constexpr qint64 kPart = 256 * 1024;

// A failed write gives -1, which libarchive takes as an error as well.
la_ssize_t Write(archive*, void* file, const void* bytes, std::size_t size) {
    return static_cast<QSaveFile*>(file)->write(static_cast<const char*>(bytes), static_cast<qint64>(size));
}

bool SetFormat(archive* out, ArchiveType type) {
    switch (type) {
        case ArchiveType::Tar:
            return archive_write_set_format_pax_restricted(out) == ARCHIVE_OK;
        case ArchiveType::TarGz:
            return archive_write_set_format_pax_restricted(out) == ARCHIVE_OK &&
                   archive_write_add_filter_gzip(out) == ARCHIVE_OK;
        case ArchiveType::Zip:
            // Images become smaller by 3 % at the usual level, which takes four times as long.
            return archive_write_set_format_zip(out) == ARCHIVE_OK &&
                   archive_write_set_options(out, "hdrcharset=UTF-8,compression-level=1") == ARCHIVE_OK;
    }
    return false;
}

}  // namespace

// m_archive is declared after m_file and so dies first: freeing an open archive can still write
// through the callback, which needs the file.
ArchiveWriter::ArchiveWriter(ArchiveType type, const std::string& path)
    : m_file(QString::fromStdString(path)), m_archive(archive_write_new(), &archive_write_free) {
    m_open = m_archive && SetFormat(m_archive.get(), type) && m_file.open(QIODevice::WriteOnly) &&
             archive_write_set_bytes_in_last_block(m_archive.get(), 1) == ARCHIVE_OK &&
             archive_write_open(m_archive.get(), &m_file, nullptr, &Write, nullptr) == ARCHIVE_OK;
}

bool ArchiveWriter::Add(const QFileInfo& info, const QString& name, const std::function<void(qint64)>& written) {
    const bool isFolder = info.isDir();
    QFile file(info.filePath());
    if (!isFolder && !file.open(QIODevice::ReadOnly | QIODevice::Unbuffered)) return false;
    // The header promises this size, so a file that grows meanwhile is cut there, and one that
    // shrinks fails below.
    const qint64 size = isFolder ? 0 : file.size();

    const std::unique_ptr<archive_entry, void (*)(archive_entry*)> entry(archive_entry_new(), &archive_entry_free);
    archive_entry_set_pathname_utf8(entry.get(), name.toUtf8().constData());
    archive_entry_set_filetype(entry.get(), isFolder ? AE_IFDIR : AE_IFREG);
    archive_entry_set_perm(entry.get(), isFolder ? 0755 : 0644);
    archive_entry_set_size(entry.get(), size);
    archive_entry_set_mtime(entry.get(), info.lastModified().toSecsSinceEpoch(), 0);
    // libarchive's codes fall as trouble grows, so warnings pass and failures don't.
    if (archive_write_header(m_archive.get(), entry.get()) < ARCHIVE_WARN) return false;

    // A file of 600 KiB goes in parts of 256, 256 and 88 KiB.
    QByteArray part(static_cast<int>(std::min(kPart, size)), Qt::Uninitialized);
    for (qint64 left = size; left > 0;) {
        const qint64 read = file.read(part.data(), std::min<qint64>(part.size(), left));
        if (read <= 0) return false;
        const auto count = static_cast<std::size_t>(read);
        if (archive_write_data(m_archive.get(), part.constData(), count) != read) return false;
        left -= read;
        if (written) written(read);
    }
    return true;
}

bool ArchiveWriter::Close() {
    // Closing the archive writes its last bytes into the file, so it has to come before the
    // commit.
    return archive_write_close(m_archive.get()) == ARCHIVE_OK && m_file.flush() && m_file.commit();
}

}  // namespace ArchiveUtil
