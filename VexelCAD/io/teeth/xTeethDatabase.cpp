/*
 * Lists the libraries in the folders, decides which one counts and hands out its teeth. A database
 * reads its folders once, when it is made; the Shelf keeps one database and the loaded teeth for
 * the whole program, so whatever changes libraries or the replay folder clears it. The usual
 * library is sought in the replay folder, then by the borrowed name or the settings, then by the
 * generic name, and at last the first one is taken.
 */
#include "VexelCAD/io/teeth/xTeethDatabase.h"

#include <QDebug>
#include <QDir>
#include <map>
#include <mutex>

#include "VexelCAD/io/FileNames.h"
#include "VexelCAD/io/LibraryFolders.h"
#include "VexelCAD/io/RemoveFolder.h"
#include "foundation/log/xLog.h"
#include "foundation/paths/folders.h"
#include "foundation/settings/xGUI.h"

namespace {

QString InSettings() {
    return xGUI::ReadGlobalStringSetting("Options", "TeethLibrary", {});
}

/// Of the design that is open. Workers ask for it, too.
struct {
    std::mutex mutex;
    QString name;
} borrowed;

/// The library that the open design has, or else the settings name; it may be missing.
QString Wanted() {
    // Shelf::Find calls this with its own mutex held, so nothing under this lock may ask the Shelf
    // for anything.
    const std::lock_guard lock(borrowed.mutex);
    return borrowed.name.isEmpty() ? InSettings() : borrowed.name;
}

/// The teeth that were asked for, by their numbers.
class Shelf {
public:
    static Shelf& Get() {
        static Shelf shelf;
        return shelf;
    }
    /// The libraries have changed.
    void Clear() {
        const std::lock_guard lock(m_mutex);
        // Teeth given out before live on through their shared pointers.
        m_database.reset();
        m_teeth.clear();
    }
    Result<std::shared_ptr<const teeth::LibraryTooth>> Find(const QString& guid, int number) {
        // Held while a tooth loads, too, so that Clear can't take the database away from under the
        // library pointer.
        const std::lock_guard lock(m_mutex);
        if (!m_database) m_database = std::make_unique<xTeethDatabase>(xTeethDatabase::Folders());
        // Decided anew on each call without a GUID, so Choose and Borrow needn't clear the Shelf.
        const xTeethLibrary* const library =
            guid.isEmpty() ? m_database->GetUsualLibrary() : m_database->GetTeethLibrary(guid, false);
        // With no library at all the generic tooth stands in; a GUID that isn't there is an error
        // instead.
        if (!library && guid.isEmpty()) return teeth::FindGenericTooth(number);
        if (!library)
            return Fail(Failure::Kind::NotFound,
                        QObject::tr("The teeth library %1 isn't installed.").arg(guid).toStdString());
        // Tells the log once until another missing name comes: A, A, B, A gives three lines.
        const QString wanted = guid.isEmpty() ? Wanted() : QString();
        if (!wanted.isEmpty() && !m_database->GetTeethLibrary(wanted, true) &&
            std::exchange(m_missing, wanted) != wanted)
            logging::xGlobalLogger::GetLogger()->WriteString(
                QString("Missing %1 Teeth Library Replaced With %2").arg(wanted, library->name), true);
        // A failed load leaves an empty entry, so the next call tries again.
        auto& tooth = m_teeth[{library->guid, number}];
        if (!tooth) {
            auto loaded = library->LoadTooth(number);
            if (!loaded) return loaded;
            tooth = *loaded;
        }
        return tooth;
    }

private:
    std::mutex m_mutex;
    QString m_missing;
    std::unique_ptr<xTeethDatabase> m_database;
    std::map<std::pair<QString, int>, std::shared_ptr<const teeth::LibraryTooth>> m_teeth;
};

QString& ReplayFolder() {
    static QString folder;
    return folder;
}

/// The settings go on naming the same library.
void FollowInSettings(const QString& before, const QString& now) {
    if (InSettings() == before) xGUI::WriteGlobalStringSetting("Options", "TeethLibrary", now);
}

}  // namespace

xTeethDatabase::xTeethDatabase(const QStringList& folders) {
    for (const QString& folder : folders)
        for (const QFileInfo& entry : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name)) {
            if (!QFile::exists(entry.filePath() + '/' + xTeethLibrary::Description)) continue;
            auto library = xTeethLibrary::Read(entry.filePath());
            if (!library)
                qWarning("%s", library.error().text.c_str());
            else if (!GetTeethLibrary(library->guid, false))
                m_libraries.push_back(std::move(*library));
        }
}

QStringList xTeethDatabase::Folders() {
    QStringList folders = LibraryFolders("teeth_libraries");
    // The user's own folder has to stay the last: AddTeethLibrary and IsOwn take it from there.
    folders << QString::fromStdString(getCADTeethAssetDir())
            << QDir::cleanPath(QString::fromStdString(getCADAssetDir()) + "/../local_teeth_libraries");
    // In front, so that its copy wins over an installed one with the same GUID.
    if (!ReplayFolder().isEmpty()) folders.prepend(ReplayFolder());
    return folders;
}

void xTeethDatabase::SetReplayFolder(const QString& folder) {
    if (std::exchange(ReplayFolder(), folder) != folder) Shelf::Get().Clear();
}

QString xTeethDatabase::GetWanted() {
    return Wanted();
}

void xTeethDatabase::Borrow(const QString& name) {
    const std::lock_guard lock(borrowed.mutex);
    borrowed.name = name;
}

void xTeethDatabase::Choose(const QString& name) {
    // A borrowed name would go before the new choice.
    Borrow({});
    xGUI::WriteGlobalStringSetting("Options", "TeethLibrary", name);
}

const xTeethLibrary* xTeethDatabase::GetTeethLibrary(const QString& key, bool byName) const {
    // The pointer leads into this database and ends with it.
    for (const xTeethLibrary& library : m_libraries)
        if (byName ? library.name.compare(key, Qt::CaseInsensitive) == 0 : library.guid == key) return &library;
    return nullptr;
}

const xTeethLibrary* xTeethDatabase::GetUsualLibrary(bool orBorrowed) const {
    // Compares text, so the replay folder has to be an absolute path without a slash at its end.
    for (const xTeethLibrary& library : m_libraries)
        if (!ReplayFolder().isEmpty() && QFileInfo(library.m_folder).absolutePath() == ReplayFolder()) return &library;
    for (const QString& name : {orBorrowed ? Wanted() : InSettings(), QString("QV Generic JP-1")})
        if (const xTeethLibrary* const known = GetTeethLibrary(name, true)) return known;
    return m_libraries.empty() ? nullptr : &m_libraries.front();
}

void xTeethDatabase::ServeWorkflows() {
    teeth::SetToothSource([](int number) { return Shelf::Get().Find({}, number); });
}

Result<std::shared_ptr<const teeth::LibraryTooth>> xTeethDatabase::FindTooth(const QString& guid, int number) {
    return Shelf::Get().Find(guid, number);
}

Status xTeethDatabase::AddTeethLibrary(xTeethLibrary& library, const teeth::ToothSource& find) {
    const QDir own(Folders().last());
    // Own Set becomes own_set, or own_set_1 if that folder exists, as the one to be replaced may
    // still be there.
    QString name = library.name.toLower().replace(' ', '_');
    xFileUtils::ValidateFileName(name);
    if (name.isEmpty()) name = library.guid;
    const QString fresh = own.filePath(".new");  // hidden folders are no libraries
    // Clears what an unfinished attempt may have left behind.
    QDir(fresh).removeRecursively();
    Status written = own.mkpath(fresh) ? library.Write(fresh, find) : Status(Fail(Failure::Kind::Io, ""));
    QString folder = own.filePath(name);
    for (int n = 1; QFileInfo::exists(folder); ++n) folder = own.filePath(QString("%1_%2").arg(name).arg(n));
    // Listed before the new folder gets its name, or else the loop below would delete that one,
    // too.
    const std::vector<xTeethLibrary> before = xTeethDatabase({own.path()}).m_libraries;
    if (written && !QDir().rename(fresh, folder)) written = Fail(Failure::Kind::Io, "");
    if (!written) {
        QDir(fresh).removeRecursively();
        // An empty text marks failures that have no message of their own yet.
        if (written.error().text.empty())
            written.error().text = QObject::tr("The folder can't be written: %1").arg(own.path()).toStdString();
        return written;
    }
    library.m_folder = folder;
    bool hasReplaced = false;
    Status replaced;
    for (const xTeethLibrary& old : before) {
        if (old.guid != library.guid && old.name.compare(library.name, Qt::CaseInsensitive) != 0) continue;
        if (xFileUtils::RemoveFolder(old.m_folder))
            hasReplaced = true;
        else
            replaced = Fail(Failure::Kind::Io, QObject::tr("The teeth library can't be deleted.").toStdString());
    }
    // If no old one could be deleted, the new one is taken back; once one has gone, the new one
    // must stay.
    if (!replaced && !hasReplaced) xFileUtils::RemoveFolder(folder);
    Shelf::Get().Clear();
    return replaced;
}

Status xTeethDatabase::RenameTeethLibrary(xTeethLibrary library, const QString& name) {
    const xTeethDatabase known(Folders());
    const xTeethLibrary* const same = known.GetTeethLibrary(name, true);
    // A library may take its own name in other letter case, since the GUID tells that it is the
    // same.
    if (!IsOwn(library) || name.isEmpty() || (same && same->guid != library.guid))
        return Fail(Failure::Kind::BadInput, QObject::tr("Choose another name.").toStdString());
    const QString before = std::exchange(library.name, name);
    // Rewrites the description alone; the folder keeps its name.
    const Status written = library.WriteDescription();
    if (written) FollowInSettings(before, name);
    Shelf::Get().Clear();
    return written;
}

Status xTeethDatabase::RemoveTeethLibrary(const xTeethLibrary& library) {
    // IsOwn comes first, so that a folder outside the user's own isn't touched.
    if (!IsOwn(library) || !xFileUtils::RemoveFolder(library.m_folder))
        return Fail(Failure::Kind::Io, QObject::tr("The teeth library can't be deleted.").toStdString());
    // If the settings named it, they name none now, and GetUsualLibrary falls back to the generic
    // one.
    FollowInSettings(library.name, {});
    Shelf::Get().Clear();
    return {};
}

bool xTeethDatabase::IsOwn(const xTeethLibrary& library) {
    return QFileInfo(library.m_folder).absolutePath() == QDir(Folders().last()).absolutePath();
}
