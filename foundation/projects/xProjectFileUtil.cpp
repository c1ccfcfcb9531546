/*
 * Builds, tests and takes apart the names of a project's files, which exist in a legacy form such
 * as "x.pr" and in a JSON form such as "x.pr.json". The builders return legacy names and do not
 * touch the disk, while the tests accept either form. The QString versions of the tests convert
 * their arguments and call the Path versions, so both give the same answer.
 */
#include "foundation/projects/xProjectFileUtil.h"

#include <QDir>
#include <QFileInfo>

#include "foundation/files/xFileSystemUtil.h"

namespace {

// The suffixes of one kind of file, with their leading dot. hasData marks kinds whose JSON form
// has a second file, named with ".data" at the end. Two kinds use the same suffix in both forms.
struct Suffixes {
    const char* legacy;
    const char* json;
    bool hasData;
};

const Suffixes* Find(ProjectFileSuffix kind) {
    // The kind's number is the index, so the rows must stay in the order of the ProjectFileSuffix
    // values.
    static constexpr Suffixes table[] = {{".mobile", ".mobile.json", false},
                                         {".stlinfo", ".stlinfo.json", true},
                                         {".prinfo", ".prinfo", false},
                                         {".erp", ".erp", false},
                                         {".pr", ".pr.json", true}};
    const auto index = static_cast<std::size_t>(kind);
    // A value beyond the table gives null, which the callers turn into an empty result.
    return index < std::size(table) ? &table[index] : nullptr;
}

bool EitherExists(const xProjectFileUtil::Path& folder, const xProjectFileUtil::Path& name, const char* suffix) {
    const auto path = folder / xFileSystemUtil::ConcatPaths(name, suffix);
    return FileExists(path) || FileExists(xFileSystemUtil::ConcatPaths(path, ".json"));
}

bool SelfOrJsonExists(xProjectFileUtil::Path path, const char* json) {
    // The first test has to run before replace_extension changes the path, which || guarantees.
    // The path is a copy, so the caller's stays as it was. Just the last extension is replaced:
    // "case.1.pr" becomes "case.1.pr.json".
    return FileExists(path) || FileExists(path.replace_extension(json));
}

}  // namespace

QStringList xProjectFileUtil::getSuffix(ProjectFileSuffix kind, bool json) {
    const Suffixes* suffixes = Find(kind);
    if (!suffixes) return {};
    if (!json) return {suffixes->legacy};
    // The main file comes first: the last kind gives ".pr.json" and ".pr.json.data", the first one
    // just ".mobile.json".
    return suffixes->hasData ? QStringList{suffixes->json, QString(suffixes->json) + ".data"}
                             : QStringList{suffixes->json};
}

QString xProjectFileUtil::getSuffixWithoutData(ProjectFileSuffix kind, bool json) {
    const Suffixes* suffixes = Find(kind);
    if (!suffixes) return {};
    return json ? suffixes->json : suffixes->legacy;
}

bool xProjectFileUtil::PrExists(const Path& folder, const Path& name) {
    return EitherExists(folder, name, ".pr");
}
bool xProjectFileUtil::PrInfoExists(const Path& folder, const Path& name) {
    return EitherExists(folder, name, ".prinfo");
}
bool xProjectFileUtil::StlInfoExists(const Path& folder, const Path& name) {
    return EitherExists(folder, name, ".stlinfo");
}
bool xProjectFileUtil::MobileExists(const Path& folder, const Path& name) {
    return EitherExists(folder, name, ".mobile");
}

bool xProjectFileUtil::PrExists(const QString& folder, const QString& name) {
    return PrExists(QStringToPath(folder), QStringToPath(name));
}
bool xProjectFileUtil::PrInfoExists(const QString& folder, const QString& name) {
    return PrInfoExists(QStringToPath(folder), QStringToPath(name));
}
bool xProjectFileUtil::StlInfoExists(const QString& folder, const QString& name) {
    return StlInfoExists(QStringToPath(folder), QStringToPath(name));
}
bool xProjectFileUtil::MobileExists(const QString& folder, const QString& name) {
    return MobileExists(QStringToPath(folder), QStringToPath(name));
}

bool xProjectFileUtil::PrPathExists(const Path& path) {
    return SelfOrJsonExists(path, ".pr.json");
}
bool xProjectFileUtil::PrPathExists(const QString& path) {
    return PrPathExists(QStringToPath(path));
}
bool xProjectFileUtil::MobilePathExists(const Path& path) {
    return SelfOrJsonExists(path, ".mobile.json");
}
bool xProjectFileUtil::MobilePathExists(const QString& path) {
    return MobilePathExists(QStringToPath(path));
}

using Path = xProjectFileUtil::Path;

Path xProjectFileUtil::GetPrPath(const Path& folder, const std::string& name) {
    // Appended as text, because replace_extension would cut a name with a dot: "case.1" has to
    // give "case.1.pr" and not "case.pr".
    return folder / (name + ".pr");
}
Path xProjectFileUtil::GetPrInfoPath(const Path& folder, const std::string& name) {
    return folder / (name + ".prinfo");
}
Path xProjectFileUtil::GetStlInfoPath(const Path& folder, const std::string& name) {
    return folder / (name + ".stlinfo");
}
Path xProjectFileUtil::GetMobilePath(const Path& folder, const std::string& name) {
    return folder / (name + ".mobile");
}
Path xProjectFileUtil::GetErpPath(const Path& folder, const std::string& name) {
    return folder / (name + ".erp");
}

QString xProjectFileUtil::GetPrPath(const QString& folder, const QString& name) {
    // QDir adds a separator only where one is missing, so the folders "a" and "a/" give the same
    // path.
    return QDir(folder).filePath(name + ".pr");
}
QString xProjectFileUtil::GetPrInfoPath(const QString& folder, const QString& name) {
    return QDir(folder).filePath(name + ".prinfo");
}
QString xProjectFileUtil::GetStlInfoPath(const QString& folder, const QString& name) {
    return QDir(folder).filePath(name + ".stlinfo");
}
QString xProjectFileUtil::GetMobilePath(const QString& folder, const QString& name) {
    return QDir(folder).filePath(name + ".mobile");
}
QString xProjectFileUtil::GetErpPath(const QString& folder, const QString& name) {
    return QDir(folder).filePath(name + ".erp");
}

Path xProjectFileUtil::QStringToPath(const QString& text) {
    // toStdString gives UTF-8, which std::filesystem::path would read in the local code page on
    // Windows, so the text goes through NativePath.
    return xFileSystemUtil::NativePath(text.toStdString());
}

std::optional<QString> xProjectFileUtil::GetRealPathBasedOnSuffix(const QString& path) {
    const QFileInfo info(path);
    if (info.exists()) return path;
    // Switches to the other form by its last suffix: "a.pr.json" loses the 5 characters of ".json"
    // and "a.pr" gains them. The path as given has been tried before, so it wins when both files
    // exist.
    const QString other = info.suffix().toLower() == "json" ? path.chopped(5) : path + ".json";
    if (QFileInfo::exists(other)) return other;
    return {};
}

QString xProjectFileUtil::GetProjectName(const QString& path) {
    QString name = QFileInfo(path).fileName();
    // A path with a slash at its end has no file name, so the whole text is used.
    if (name.isEmpty()) name = path;
    // This has to go first, because "case.pr.json" shows its ".pr" only afterwards.
    if (name.endsWith(".json", Qt::CaseInsensitive)) name.chop(5);
    for (const char* suffix : {".pr", ".prinfo", ".stlinfo", ".mobile", ".erp"})
        if (name.endsWith(suffix, Qt::CaseInsensitive)) return name.chopped(static_cast<int>(qstrlen(suffix)));
    return name;
}

std::optional<QString> xProjectFileUtil::ResolveProjectNameForOpen(const QString& folder, const QString& name) {
    // A name that exists in either form is taken as it is, however many other projects the folder
    // holds.
    if (!name.isEmpty() && PrExists(folder, name)) return name;
    const QFileInfoList found = QDir(folder).entryInfoList({"*.pr", "*.pr.json"}, QDir::Files);
    // Without a usable name, a single matching file decides. With none or several there is no
    // telling which project is meant, so the result is empty.
    if (found.size() != 1) return {};
    return GetProjectName(found.front().absoluteFilePath());
}

bool xProjectFileUtil::isJsonFromDirProject(const QString& folder, const QString& name) {
    // The ".mobile.json" file alone decides; other JSON files of the project do not count.
    return FileExists(QStringToPath(folder + '/' + name + ".mobile.json"));
}

bool xProjectFileUtil::isJsonProject(const QString& folder, const QString&, const QString& name) {
    return isJsonFromDirProject(folder, name);
}
