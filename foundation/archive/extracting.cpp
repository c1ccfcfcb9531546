/*
 * Unpacks an archive in two stages. Extractor checks each entry and writes it into a temporary
 * folder inside the destination; once the whole archive has been read, CanMove looks for clashes
 * and Move renames the results into place. Before that, extractArchive chooses a limit for the
 * unpacked bytes and tests a gzip file's checksum against the same limit. When it returns false, a
 * destination folder that it had to create is removed again.
 */
#include <archive.h>
#include <archive_entry.h>
#include <zlib.h>

#include <QDebug>
#include <QDir>
#include <QTemporaryDir>
#include <filesystem>

#include "foundation/archive/ArchiveUtil.h"
#include "foundation/archive/Utf8Locale.h"
#include "foundation/text/EncodingUtil.h"

namespace ArchiveUtil {

namespace fs = std::filesystem;

namespace {

using Archive = std::unique_ptr<archive, int (*)(archive*)>;

constexpr std::size_t kBlock = 16384;
/// What medical volumes full of air reach is far below this.
constexpr std::uint64_t kDensest = 250;
// This 1 GiB is the limit for archives up to about 4.3 MB; above that, 250 times the archive's
// size is more.
constexpr std::uint64_t kAlwaysAllowed = std::uint64_t{1} << 30;
// Counted apart from the bytes, because empty files and folders take nothing from that limit.
constexpr int kMostEntries = 1'000'000;

/// Formats that carry their own content, and filters that run no other program.
Archive OpenArchive(ArchiveType type, const QString& path) {
    // The format is recognised from the content; `type` only decides whether the ZIP options are
    // set.
    Archive in(archive_read_new(), &archive_read_free);
    if (!in) return in;
    for (const auto format :
         {archive_read_support_format_tar, archive_read_support_format_zip, archive_read_support_format_7zip,
          archive_read_support_format_rar, archive_read_support_format_rar5, archive_read_support_format_cab,
          archive_read_support_format_cpio, archive_read_support_format_lha, archive_read_support_format_iso9660})
        format(in.get());
    for (const auto filter :
         {archive_read_support_filter_gzip, archive_read_support_filter_bzip2, archive_read_support_filter_xz,
          archive_read_support_filter_lzma, archive_read_support_filter_zstd, archive_read_support_filter_compress})
        filter(in.get());
    if (type == ArchiveType::Zip) {
        // Applies to names that aren't marked as UTF-8 in the archive.
        archive_read_set_options(in.get(), "zip:hdrcharset=CP437");
        archive_read_set_options(in.get(), "zip:compat-2x");
    }
    // A null handle is how the caller learns that the archive can't be opened.
    if (archive_read_open_filename(in.get(), QFile::encodeName(path).constData(), kBlock) != ARCHIVE_OK) in.reset();
    return in;
}

QString EntryName(archive_entry* entry) {
    // Null when libarchive can't turn the name into UTF-8; the raw bytes are then decoded by
    // trying the code pages below.
    if (const char* name = archive_entry_pathname_utf8(entry)) return QString::fromUtf8(name);
    const char* raw = archive_entry_pathname(entry);
    if (!raw) return {};
    using namespace EncodingUtil;
    return decodeAuto(raw, {Cp437, Cp850, Cp852, Cp1251, Cp1252, Cp866, Koi8R, Cp1250});
}

/// Unpacks into a folder that is empty and ours alone.
class Extractor {
public:
    // The archive and the options are borrowed and have to outlive this object.
    Extractor(archive* in, const QString& root, const ExtractOptions& options, std::uint64_t largest)
        : m_in(in),
          m_root(root),
          m_options(options),
          m_left(largest),
          m_out(archive_write_disk_new(), &archive_write_free) {
        int flags = ARCHIVE_EXTRACT_SECURE_NODOTDOT | ARCHIVE_EXTRACT_SECURE_SYMLINKS | ARCHIVE_EXTRACT_TIME;
        // Without the PERM flag the entry's mode is still used, but reduced by the umask.
        if (options.restorePermissions) flags |= ARCHIVE_EXTRACT_FFLAGS | ARCHIVE_EXTRACT_ACL | ARCHIVE_EXTRACT_PERM;
        archive_write_disk_set_options(m_out.get(), flags);
    }

    /// `read` is called after each part of an entry.
    bool Run(const std::function<void()>& read) {
        for (int count = 0;; ++count) {
            archive_entry* entry = nullptr;
            const int header = archive_read_next_header(m_in, &entry);
            // Closing sets folder times and permissions that had to wait for the content, so its
            // result counts too.
            if (header == ARCHIVE_EOF) return archive_write_close(m_out.get()) >= ARCHIVE_WARN;
            if (header < ARCHIVE_WARN) return Refuse("failed to read the archive", {}, archive_error_string(m_in));
            // `count` starts at 0, so exactly a million entries pass and the next header is
            // refused.
            if (count == kMostEntries) return Refuse("found too many entries", {});
            if (!Extract(entry, read)) return false;
        }
    }

private:
    bool Extract(archive_entry* entry, const std::function<void()>& read) {
        const QString name = EntryName(entry);
        if (name.isEmpty()) return Refuse("encountered entry with empty pathname, aborting extraction", {});
        if (name.startsWith('/')) return Refuse("encountered absolute entry path:", name);
        // Cleaned before it is compared: with the root /d/x, the name a/../../y gives /d/y and is
        // refused. The slash in the comparison keeps /d/xy from passing as a part of /d/x.
        const QString target = QDir::cleanPath(m_root + '/' + name);
        if (target != m_root && !target.startsWith(m_root + '/'))
            return Refuse("entry escapes destination folder:", name);
        const auto type = archive_entry_filetype(entry);
        // A hard link can carry the type of a regular file, so it is asked for separately.
        if ((type != AE_IFREG && type != AE_IFDIR) || archive_entry_hardlink(entry))
            return Refuse("entry is neither a file nor a folder:", name);

        // From here on the entry carries its full path in the staging folder, since libarchive
        // writes to the path it finds there.
        archive_entry_copy_pathname(entry, QFile::encodeName(target).constData());
        // A folder that its owner can't write in could be neither moved into place nor removed.
        if (type == AE_IFDIR || m_options.ensureOwnerAccess)
            archive_entry_set_perm(entry, archive_entry_perm(entry) | (type == AE_IFDIR ? 0700 : 0600));
        if (archive_write_header(m_out.get(), entry) < ARCHIVE_WARN)
            return Refuse("failed to extract entry:", name, archive_error_string(m_out.get()));
        // Folders have no content to copy, but they are finished like files.
        return (type == AE_IFDIR || Copy(name, read)) && archive_write_finish_entry(m_out.get()) >= ARCHIVE_WARN;
    }

    bool Copy(const QString& name, const std::function<void()>& read) {
        for (;;) {
            const void* bytes = nullptr;
            std::size_t size = 0;
            la_int64_t offset = 0;
            const int result = archive_read_data_block(m_in, &bytes, &size, &offset);
            if (result == ARCHIVE_EOF) return true;
            // A wrong checksum is only a warning to libarchive.
            if (result != ARCHIVE_OK) return Refuse("failed to read entry data for:", name, archive_error_string(m_in));
            // Sparse files reach further than their data.
            if (size > m_left || static_cast<std::uint64_t>(offset) > m_left)
                return Refuse("found more data than the archive can honestly hold in:", name);
            // The allowance is shared by the whole archive, so many middling files use it up just
            // as one huge file does.
            m_left -= size;
            if (archive_write_data_block(m_out.get(), bytes, size, offset) < ARCHIVE_WARN)
                return Refuse("failed to write entry data for:", name, archive_error_string(m_out.get()));
            // What this throws leaves through the destructors, which free the handles and remove
            // the staging folder.
            read();
        }
    }

    // Returns false so that a check can log and fail in one statement. `detail` may be null, as it
    // is when libarchive has no message.
    static bool Refuse(const char* reason, const QString& name, const char* detail = nullptr) {
        QDebug line = qWarning();
        line << "ArchiveUtil::extractArchive" << reason;
        if (!name.isEmpty()) line << name;
        if (detail) line << "-" << detail;
        return false;
    }

    archive* m_in;
    const QString m_root;
    const ExtractOptions& m_options;
    std::uint64_t m_left;
    Archive m_out;
};

/// libarchive doesn't look at the checksum that ends a gzip file. Other files pass, and so does what
/// the extractor will find too large.
bool HasGoodChecksum(const QString& path, std::uint64_t largest) {
    const std::unique_ptr<gzFile_s, int (*)(gzFile)> file(gzopen(QFile::encodeName(path).constData(), "rb"), &gzclose);
    // gzdirect is true when the file has no gzip header and would be read as it is.
    if (!file || gzdirect(file.get())) return true;
    std::vector<char> part(std::size_t{1} << 18);
    for (std::uint64_t total = 0; total <= largest;) {
        const int read = gzread(file.get(), part.data(), static_cast<unsigned>(part.size()));
        int error = Z_OK;
        gzerror(file.get(), &error);
        // A file that was cut short also ends with a read of 0, but leaves an error behind; a
        // wrong checksum gives -1.
        if (read <= 0) return read == 0 && error == Z_OK;
        total += static_cast<std::uint64_t>(read);
    }
    return true;
}

/// Whether everything in `from` can take its place in `to` without following a link.
bool CanMove(const fs::path& from, const fs::path& to) {
    for (const fs::directory_entry& entry : fs::directory_iterator(from)) {
        const fs::path target = to / entry.path().filename();
        // symlink_status looks at the link itself, so a link to a folder doesn't count as a
        // folder, and a folder can't be merged through it.
        const fs::file_status status = fs::symlink_status(target);
        if (!fs::exists(status)) continue;
        // A file may replace a file or a link, and a folder may join a folder; a mixture is
        // refused.
        if (entry.is_directory() != fs::is_directory(status)) return false;
        if (entry.is_directory() && !CanMove(entry.path(), target)) return false;
    }
    return true;
}

// CanMove has to approve the whole tree first, because renames already done aren't taken back.
void Move(const fs::path& from, const fs::path& to) {
    for (const fs::directory_entry& entry : fs::directory_iterator(from)) {
        const fs::path target = to / entry.path().filename();
        // An existing folder is merged, since a rename can't replace one that has content; a
        // missing one moves whole with a single rename.
        if (entry.is_directory() && fs::exists(target))
            Move(entry.path(), target);
        else
            fs::rename(entry.path(), target);
    }
}

/// The first folder of `path` that is missing, or nothing.
QString FirstMissing(const QString& path) {
    // With only /a present, /a/b/c gives /a/b. The walk upwards ends at the latest at the root,
    // which exists.
    QString missing;
    for (QString folder = QDir(path).absolutePath(); !QFileInfo::exists(folder); folder = QFileInfo(folder).path())
        missing = folder;
    return missing;
}

}  // namespace

bool extractArchive(ArchiveType type, const std::string& archivePath, const std::string& folder,
                    const ExtractOptions& options, const Progress& progress) {
    // Declared first so that it outlives the archive handles, which convert names through it.
    const Utf8Locale locale;
    const QString source = QString::fromStdString(archivePath);
    const qint64 size = QFileInfo(source).size();
    // libarchive would take an empty name for standard input, so it is caught here.
    const Archive in = source.isEmpty() ? Archive(nullptr, &archive_read_free) : OpenArchive(type, source);
    if (!in) return false;

    // An archive of 10 MB may unpack to 2.5 GB unless the caller sets a limit.
    const std::uint64_t largest =
        options.largest ? options.largest : std::max(kAlwaysAllowed, static_cast<std::uint64_t>(size) * kDensest);
    if (!HasGoodChecksum(source, largest)) {
        qWarning() << "ArchiveUtil::extractArchive finds the archive damaged:" << source;
        return false;
    }

    const QString destination = QDir::cleanPath(QDir(QString::fromStdString(folder)).absolutePath());
    // Has to be asked before mkpath; removing this folder later takes along those made below it.
    const QString created = FirstMissing(destination);
    bool good = false;
    if (QDir().mkpath(destination)) {
        // Links are resolved because the SYMLINKS flag makes libarchive refuse a link in the
        // leading part of the path as well.
        const QString root = QFileInfo(destination).canonicalFilePath();
        // Inside the destination, so that the renames stay on one file system.
        const QTemporaryDir staging(root + "/.unpacking-XXXXXX");
        const qint64 unit = size / std::numeric_limits<int>::max() + 1;
        const auto report = [&](qint64 done) {
            if (progress && size > 0)
                progress(static_cast<int>(std::min(done, size) / unit), static_cast<int>(size / unit));
        };
        // Filter -1 counts the bytes read from the archive file itself, so progress runs against
        // its size and not against the unknown unpacked size.
        good = staging.isValid() && Extractor(in.get(), staging.path(), options, largest).Run([&] {
            report(archive_filter_bytes(in.get(), -1));
        });
        // Listing and renaming report errors by throwing, which becomes a plain failure here.
        try {
            const fs::path from = staging.path().toStdString();
            if (good && !CanMove(from, root.toStdString())) {
                qWarning() << "ArchiveUtil::extractArchive finds something else in the place of a folder in" << root;
                good = false;
            }
            if (good) Move(from, root.toStdString());
        } catch (const fs::filesystem_error& error) {
            qWarning() << "ArchiveUtil::extractArchive can't put the files in place -" << error.what();
            good = false;
        }
        report(size);
    }
    // `created` is empty when the destination was there before, and that folder is left standing.
    if (!good && !created.isEmpty()) QDir(created).removeRecursively();
    return good;
}

bool extractArchive(ArchiveType type, const std::string& archivePath, const std::string& folder,
                    const Progress& progress) {
    return extractArchive(type, archivePath, folder, ExtractOptions{}, progress);
}

}  // namespace ArchiveUtil
