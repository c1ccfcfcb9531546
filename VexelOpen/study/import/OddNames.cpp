/*
 * Gives files whose names Qt can't represent a usable path through symbolic links in a temporary
 * folder. Find repairs one path part by part, In lists the odd entries of a folder, and both make
 * their links through LinkTo. LinkTo records each link with its decoded target, which Meant uses
 * to turn a path below a link back into the one it stands for.
 */
#include "VexelOpen/study/import/OddNames.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <filesystem>

namespace fs = std::filesystem;

static QString Decoded(const std::string& name) {
    return QFile::decodeName(name.c_str());
}

static std::vector<fs::path> OddOnes(const QString& folder) {
    std::vector<fs::path> odd;
    std::error_code error;
    for (fs::directory_iterator entry(folder.toStdString(), error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename().string();
        // A name is odd when decoding and encoding it again doesn't give back the same bytes.
        if (QFile::encodeName(Decoded(name)).toStdString() != name) odd.push_back(entry->path());
    }
    return odd;
}

QString OddNames::LinkTo(const std::string& target) {
    // Made with the first link and shared by copies of this object; the links vanish with the last
    // of them.
    if (!m_folder) m_folder = std::make_shared<QTemporaryDir>();
    // A numbered folder for each link keeps targets with the same name apart, as in "0/a_.stl" and
    // "1/a_.stl".
    const QString folder = m_folder->filePath(QString::number(m_links.size()));
    const QString link = folder + '/' + Decoded(fs::path(target).filename().string()).replace(QChar(0xFFFD), '_');
    std::error_code error;
    QDir().mkpath(folder);
    fs::create_symlink(target, link.toStdString(), error);
    if (error) return {};
    m_links.emplace_back(link, Decoded(target));
    return link;
}

QString OddNames::Meant(QString path) const {
    // Newest first, because a later link may lead to something below an earlier one. Undoing the
    // later one yields a path that the earlier one can then replace.
    for (auto link = m_links.rbegin(); link != m_links.rend(); ++link)
        if (path == link->first || path.startsWith(link->first + '/'))
            path.replace(0, link->first.size(), link->second);
    return path;
}

QString OddNames::Find(const QString& path) {
    if (QFileInfo::exists(path) || !path.contains(QChar(0xFFFD))) return path;
    QString found = "/";
    for (const QString& name : QFileInfo(path).absoluteFilePath().split('/', Qt::SkipEmptyParts)) {
        const QString next = QDir(found).filePath(name);
        if (QFileInfo::exists(next)) {
            found = next;
            continue;
        }
        std::vector<fs::path> meant = OddOnes(found);
        meant.erase(std::remove_if(meant.begin(), meant.end(),
                                   [&](const fs::path& one) { return Decoded(one.filename().string()) != name; }),
                    meant.end());
        // No match or several leave the meaning open, so the path goes back unchanged.
        if (meant.size() != 1) return path;
        // The remaining parts are looked up through the link.
        found = LinkTo(meant[0].string());
    }
    return found;
}

QStringList OddNames::In(const QString& folder) {
    QStringList links;
    for (const fs::path& odd : OddOnes(folder)) links << LinkTo(odd.string());
    // LinkTo returns an empty string when a link can't be made.
    links.removeAll({});
    links.sort();
    return links;
}
