/*
 * Lists the libraries that lie as folders in the pools on disk, and imports, downloads and deletes
 * them. Read fills m_folders in step with the rows, and the other methods look entries up there by
 * row, so a row number holds good for the latest reading only. Import and download both end in
 * Install, which unpacks, finds out the kind from the content and moves the folder into its pool.
 * The version that Install notes for a download later lets Fetch leave out what is here already
 * and OfferCleaning tell downloaded libraries from imported ones.
 */
#include "VexelView/cad/libraries/AssetCatalogue.h"

#include <QDir>
#include <QFileDialog>
#include <QTemporaryDir>

#include "VexelCAD/catalogues/xCrossSectionsDatabase.h"
#include "VexelCAD/io/RemoveFolder.h"
#include "VexelCAD/io/implants/LibraryDescription.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelView/cad/libraries/TCatalogueWidget.h"
#include "foundation/archive/TZIPUtil.h"
#include "foundation/cloud/LibraryVersion.h"
#include "foundation/cloud/OnlineLibraries.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/paths/folders.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/assetlist/Downloads.h"

namespace {

// The values index `pools`, so both must keep the same order; Count gives the size of that array
// and is no kind itself.
enum Pool { Implant, Analog, CrossSection, Teeth, Count };

// The name is only marked for translation here and goes through QObject::tr where it is shown. The
// folder is asked for by a call at each use, so nothing is looked up during static initialisation.
struct PoolInfo {
    const char* name;
    std::string (*folder)();
};
const PoolInfo pools[Count]{{QT_TRANSLATE_NOOP("QObject", "Implant"), &getCADImplantAssetDir},
                            {QT_TRANSLATE_NOOP("QObject", "Analog"), &getCADAnalogAssetDir},
                            {QT_TRANSLATE_NOOP("QObject", "Cross-Section"), &getCADCrossSectionAssetDir},
                            {QT_TRANSLATE_NOOP("QObject", "Teeth"), &getCADTeethAssetDir}};

/// By its description. None when that can't be read: each later start would meet it again.
std::optional<Pool> PoolOf(const QDir& library) {
    // Finding the file that marks a kind isn't enough: the library must also load, or it counts as
    // none.
    const auto pool = [](Pool kind, bool isSound) { return isSound ? std::optional(kind) : std::nullopt; };
    if (library.exists(xTeethLibrary::Description)) return pool(Teeth, xTeethLibrary::Read(library.path()).has_value());
    if (library.exists("meta_data.cspr"))
        return pool(CrossSection, xCrossSectionsDatabase(library.path()).LoadDatabase().has_value());
    // What has neither of the marking files must have a readable description. A single analog
    // entry in it makes the whole library an Analog; without one it is an Implant.
    const auto description = ReadLibraryDescription(library.path());
    if (!description) return {};
    return description->elementsByTagName("ModelLabAnalogEntry").isEmpty() ? Implant : Analog;
}

class AssetCatalogue : public Catalogue {
public:
    Texts GetTexts() const override {
        return {.title = QObject::tr("Implant/Analog Library"),
                .columns = {QObject::tr("Type"), QObject::tr("Library")},
                .empty = QObject::tr("Library is empty."),
                .add = QObject::tr("Import From File")};
    }
    // Both lists grow in the same loop, which keeps row n and m_folders[n] together. Each row has
    // its texts in the order of the columns, and Install returns its texts in that same order.
    Result<std::vector<QStringList>> Read(Job&) override {
        m_folders.clear();
        std::vector<QStringList> entries;
        for (const PoolInfo& pool : pools)
            for (const QFileInfo& one : QDir(QString::fromStdString(pool.folder()))
                                            .entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name)) {
                m_folders << one.filePath();
                entries.push_back({QObject::tr(pool.name), one.fileName()});
            }
        return entries;
    }
    Result<std::vector<Body>> GetBodies(std::size_t) override { return std::vector<Body>(); }
    QString GetDetails(std::size_t entry) const override { return QDir::toNativeSeparators(m_folders[int(entry)]); }

    // None when the file dialog is cancelled or Install fails, otherwise the texts of the new row.
    // The folder of the archive is remembered before installing, so the next import begins there
    // even if this one fails.
    std::optional<QStringList> Add(QWidget* parent) override {
        const char* const group = "ImportLibrary";
        const QString archive =
            QFileDialog::getOpenFileName(parent, GetTexts().add, ReadStringSetting(group, "Path", QDir::homePath()),
                                         QObject::tr("Library") + " (*.zip)");
        if (archive.isEmpty()) return {};
        WriteStringSetting(group, "Path", QFileInfo(archive).absolutePath());
        // Install calls this only when the name is taken. An answer of 0 counts as consent, as it
        // does in the other questions here.
        const auto added = Install(archive, [parent] {
            return xError::ShowError(
                       QObject::tr("The library exists already.") + '\n' + QObject::tr("Do you want to replace it?"),
                       QObject::tr("Warning"), true, parent, true) == 0;
        });
        return Succeeded(added, QObject::tr("Error"), parent) ? std::optional(*added) : std::nullopt;
    }
    std::vector<Action> GetActions() override {
        std::vector<Action> actions;
        if (OnlineLibraries::installed().isOnline())
            actions.push_back({.name = "btnDownload", .text = QObject::tr("Download"), .act = [this](QWidget* parent) {
                                   return Fetch(parent);
                               }});
        actions.push_back({.name = "btnDelete",
                           .text = QObject::tr("Delete"),
                           .act = {},
                           .actOnOne = [this](std::size_t entry, QWidget* parent) -> std::optional<QStringList> {
                               // Copied, because the path is needed after the question has been
                               // answered.
                               const QString folder = m_folders[int(entry)];
                               if (xError::ShowError(QObject::tr("Delete: ") + QFileInfo(folder).fileName() + '?',
                                                     QObject::tr("Delete"), true, parent, true) != 0)
                                   return {};
                               if (!xFileUtils::RemoveFolder(folder))
                                   xError::ShowError(QObject::tr("The object can't be removed from the library."),
                                                     QObject::tr("Error"), false, parent);
                               // An empty list rather than none: the folder may be gone, at least
                               // in part, so the list has to count as changed.
                               return QStringList();
                           }});
        return actions;
    }

private:
    // Lets the user choose among the offered archives that aren't here in the same version. The
    // result is none only if nothing was fetched and nothing cleaned away.
    std::optional<QStringList> Fetch(QWidget* parent) {
        const QString title = QObject::tr("Manage Downloads");
        const auto assets = RunWithProgress(title, [](Job& job) { return OnlineLibraries::installed().assets(job); });
        if (!Succeeded(assets, title, parent)) return {};
        const bool isChanged = OfferCleaning(*assets, parent);
        // Name and version must both match: with "A.zip" offered as version 2, a folder "A" noted
        // as version 1 doesn't count, so the archive is listed again as an update.
        const auto isHere = [&](const QString& archive) {
            return std::any_of(m_folders.begin(), m_folders.end(), [&](const QString& folder) {
                return QFileInfo(folder).fileName() == QFileInfo(archive).completeBaseName() &&
                       LibraryVersion(folder) == assets->value(archive);
            });
        };
        QStringList names = assets->keys();
        names.erase(std::remove_if(names.begin(), names.end(), isHere), names.end());
        const auto fetch = [&](const QString& name, Job& job) -> Status {
            // Lives for one download; its destructor removes the archive once Install has unpacked
            // it or failed.
            const QTemporaryDir folder;
            const QString archive = folder.filePath(QFileInfo(name).fileName());
            if (Status got = OnlineLibraries::installed().fetchAsset(name, archive, job); !got) return got;
            // Replaces without asking, since the user picked this archive from the list. The
            // version goes along for the next comparison in isHere.
            const auto installed = Install(
                archive, [] { return true; }, assets->value(name));
            return installed ? Status() : tl::unexpected(installed.error());
        };
        const QStringList fetched = ShowDownloads({title, names, fetch}, parent);
        // std::in_place makes an empty list, which differs from none: something changed, but no
        // particular row is to be selected.
        return fetched.isEmpty() && !isChanged ? std::nullopt : std::optional<QStringList>(std::in_place);
    }

    /// Its maker may have had a reason to withdraw a library. Imported ones are the user's own. Once a run is enough.
    bool OfferCleaning(const QMap<QString, QString>& offered, QWidget* parent) const {
        static bool isDone = false;
        QStringList withdrawn, names;
        for (const QString& folder : m_folders) {
            const QString name = QFileInfo(folder).fileName();
            // Without a noted version it wasn't downloaded, so it is left alone.
            if (LibraryVersion(folder).isEmpty() || offered.contains(name + ".zip")) continue;
            withdrawn << folder;
            names << name;
        }
        // The flag comes last in the condition so that it is set only when the question is really
        // asked. An empty offer never leads to deleting, or every downloaded library would look
        // withdrawn.
        if (offered.isEmpty() || withdrawn.isEmpty() || std::exchange(isDone, true)) return false;
        const QString question = QObject::tr(
                                     "These libraries came from the server, which doesn't offer them any more. "
                                     "Do you want to delete them?") +
                                 "\n\n" + names.join('\n');
        if (xError::ShowError(question, QObject::tr("Manage Downloads"), true, parent, true) != 0) return false;
        for (const QString& folder : withdrawn) xFileUtils::RemoveFolder(folder);
        return true;
    }

    /// Complete before it is seen; an older one of that name goes only then.
    static Result<QStringList> Install(const QString& archive, const std::function<bool()>& mayReplace,
                                       const QString& version = {}) {
        const QString assets = QString::fromStdString(getCADAssetDir());
        const auto fail = [](const QString& why) { return Fail(Failure::Kind::BadFile, why.toStdString()); };
        // QTemporaryDir creates just the last folder of its path, so the one around it must exist
        // first.
        QDir().mkpath(assets);
        // They lie in the asset folder and not in the system's temporary one because renaming a
        // folder generally fails between file systems. Both are removed on return, and with
        // `replaced` goes the older library that was moved there.
        const QTemporaryDir unpacked(assets + "/.new"), replaced(assets + "/.old");
        if (!unpacked.isValid() || TZIPUtil::decompress(archive, unpacked.path(), true) != 0)
            return fail(QObject::tr("The archive can't be unpacked."));
        QDir library(unpacked.path());
        QString name = QFileInfo(archive).completeBaseName();
        const QStringList folders = library.entryList(QDir::Dirs | QDir::NoDotAndDotDot);
        // An archive may hold the library itself or one folder around it. "A.zip" with the
        // description at its top is installed as "A"; if it holds nothing but the folder "B", that
        // is entered and gives the name "B".
        if (!PoolOf(library) && folders.size() == 1) library.cd(name = folders.first());
        const auto pool = PoolOf(library);
        if (!pool) return fail(QObject::tr("The archive holds no library that can be read."));
        // Noted before the move, so a downloaded library never appears in its pool without its
        // version.
        if (!version.isEmpty() && !NoteLibraryVersion(library.path(), version))
            return fail(QObject::tr("The library can't be written."));
        const QString target = QString::fromStdString(pools[*pool].folder()) + '/' + name;
        if (QFile::exists(target)) {
            if (!mayReplace()) return Cancelled();
            // Moved aside rather than deleted, so that it can come back if the next step fails.
            QDir().rename(target, replaced.filePath(name));
        }
        // The pool's folder may not exist before its first library. If the move fails, the older
        // library returns to its place; if there was none, that second rename finds nothing to
        // move.
        if (!QDir().mkpath(QFileInfo(target).path()) || !QDir().rename(library.path(), target)) {
            QDir().rename(replaced.filePath(name), target);
            return fail(QObject::tr("The library can't be written."));
        }
        return QStringList{QObject::tr(pools[*pool].name), name};
    }

    // Full paths, by the row of the entry.
    QStringList m_folders;
};

}  // namespace

// Reports a change whenever the window closes, without finding out whether there was one, so the
// calling window can't miss a new library.
Catalogue::Action ManageDownloads() {
    return {.name = "btnManageDownloads",
            .text = QObject::tr("Manage Downloads"),
            .act = [](QWidget* parent) -> std::optional<QStringList> {
                ShowAssetLibraries(parent);
                return QStringList();
            }};
}

// The catalogue lives on the stack for as long as the dialog runs. What was chosen in it is of no
// interest, only what was installed or removed.
void ShowAssetLibraries(QWidget* parent) {
    AssetCatalogue assets;
    TCatalogueWidget(assets, parent).Choose();
}
