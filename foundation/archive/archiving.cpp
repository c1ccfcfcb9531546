/*
 * Gathers files and folders into a flat list, then writes that list through one ArchiveWriter. The
 * list is complete before the archive is opened, because progress needs a total: archivePaths
 * counts bytes, the other two count entries. The first entry that fails ends the work before
 * Close, so an older archive stays in place.
 */
#include <QDebug>
#include <QDir>

#include "foundation/archive/ArchiveWriter.h"

namespace ArchiveUtil {
namespace {

// `name` is the path inside the archive, with slashes between folders.
struct Item {
    QFileInfo info;
    QString name;
};

/// Adds what lies in a folder. `open` are the folders around it, so that a link back to one of them
/// doesn't go round for ever.
void Collect(const QString& folder, const QString& prefix, QStringList open, std::vector<Item>& items) {
    // Links are resolved, so a folder is recognised by whatever way it was reached. `open` is a
    // copy for each call: two links to one folder are both packed, while a link to a surrounding
    // folder ends as an empty entry.
    const QString canonical = QFileInfo(folder).canonicalFilePath();
    if (open.contains(canonical)) return;
    open.append(canonical);
    constexpr auto kAll = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (const QFileInfo& info : QDir(folder).entryInfoList(kAll, QDir::Name | QDir::IgnoreCase)) {
        // Both questions follow links, so a linked file is packed as a file; broken links, sockets
        // and devices are left out.
        if (!info.isDir() && !info.isFile()) continue;
        const QString name = prefix + info.fileName();
        items.push_back({info, name});
        if (info.isDir()) Collect(info.filePath(), name + '/', open, items);
    }
}

bool WriteItems(ArchiveType type, const std::vector<Item>& items, const std::string& archivePath,
                const std::function<void(int)>& entryDone, const std::function<void(qint64)>& written) {
    ArchiveWriter writer(type, archivePath);
    if (!writer.IsOpen()) return false;
    int done = 0;
    for (const auto& [info, name] : items) {
        if (!writer.Add(info, name, written)) {
            qWarning() << "ArchiveUtil: can't add" << info.filePath();
            return false;
        }
        // Hands over the number of the finished entry, counted from 0.
        if (entryDone) entryDone(done++);
    }
    return writer.Close();
}

}  // namespace

bool archiveFilesInFolder(ArchiveType type, const std::string& folder, const std::string& archivePath,
                          const Progress& progress) {
    std::vector<Item> items;
    const QDir dir(QString::fromStdString(folder));
    for (const QFileInfo& info : dir.entryInfoList(QDir::Files | QDir::Readable, QDir::Name | QDir::IgnoreCase))
        items.push_back({info, info.fileName()});
    const int count = static_cast<int>(items.size());
    return WriteItems(type, items, archivePath,
                      [&](int done) {
                          if (progress) progress(done, count);
                      },
                      {});
}

bool archiveFolder(ArchiveType type, const std::string& folder, const std::string& archivePath,
                   const Progress& progress) {
    std::vector<Item> items;
    Collect(QString::fromStdString(folder), {}, {}, items);
    const int count = static_cast<int>(items.size());
    return WriteItems(type, items, archivePath,
                      [&](int done) {
                          // Turns the number into a count: the last of three entries reports 3 of
                          // 3.
                          if (progress) progress(done + 1, count);
                      },
                      {});
}

bool archivePaths(ArchiveType type, const std::vector<std::string>& paths, const std::string& archivePath,
                  const Progress& progress) {
    std::vector<Item> items;
    for (const std::string& path : paths) {
        // Cleaning drops a trailing slash, with which fileName would be empty: /data/case/ has to
        // give case.
        const QFileInfo info(QDir::cleanPath(QString::fromStdString(path)));
        if (info.isFile() ? !info.isReadable() : !info.isDir()) continue;
        items.push_back({info, info.fileName()});
        if (info.isDir()) Collect(info.filePath(), info.fileName() + '/', {}, items);
    }
    qint64 total = 0;
    for (const Item& item : items) total += item.info.isDir() ? 0 : item.info.size();
    qint64 done = 0;
    // For 5 GiB the unit is 2 + 1 = 3 bytes, and the total is told as 1789569706.
    const auto report = [&] {
        // The figures have to fit an int: beyond 2 GiB they count larger units.
        const qint64 unit = total / std::numeric_limits<int>::max() + 1;
        if (progress && total > 0)
            progress(static_cast<int>(std::min(done, total) / unit), static_cast<int>(total / unit));
    };
    report();
    const bool good = WriteItems(type, items, archivePath, {}, [&](qint64 bytes) {
        done += bytes;
        report();
    });
    // Files that shrank since they were listed leave `done` short of the total; success still ends
    // at the full figure.
    if (good && done != total) done = total, report();
    return good;
}

}  // namespace ArchiveUtil
