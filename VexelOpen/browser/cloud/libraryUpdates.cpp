// How BrowserCloud keeps those libraries of the CAD module up to date that came from the server.

#include <QDir>
#include <QTemporaryDir>
#include <filesystem>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/browser/cloud/ProgramAssets.h"
#include "cloud/calls.h"
#include "foundation/archive/ArchiveUtil.h"
#include "foundation/cloud/LibraryVersion.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/paths/Paths.h"
#include "foundation/paths/folders.h"
#include "foundation/widgets/Succeeded.h"

namespace {

// A group of archives that share a parent folder and are offered to the user with one question.
struct Kind {
    // A function rather than a path, so the folder is asked for at each check and not fixed when
    // the table is built.
    std::string (*folder)();
    // All three are marked for translation here and translated by Text when shown. A kind with a
    // question needs a warning too, since a refusal shows it; without a question the warning isn't
    // read.
    const char *title, *question, *warning;  ///< without a question they are installed at once
    QStringList archives = {};               ///< empty: those that the user has fetched
};
constexpr char translations[] = "qv6_translations.zip";
constexpr char implantWarning[] = QT_TRANSLATE_NOOP(
    "AssetUpdateManager",
    "SOME CAD IMPLANT OR ANALOG LIBRARIES ARE NOT UP TO DATE OR ARE UNAVAILABLE! Please restart the application and "
    "update the library to avoid any undesired effects.");

// The table that drives the check, in the order in which the kinds are compared and offered. It is
// built once and lives until the program ends, so references to its entries may be kept, as
// CheckLibraries does. A %1 in a question or warning is replaced there by the trademark sign;
// titles are shown without that step, so they can't have one.
const std::vector<Kind>& Kinds() {
    static const std::vector<Kind> kinds{
        {[] { return HOMEDIR.toStdString(); },
         QT_TRANSLATE_NOOP("AssetUpdateManager", "Updating Translations Files"),
         nullptr,
         nullptr,
         {translations}},
        {&getCADAssetDir,
         QT_TRANSLATE_NOOP("AssetUpdateManager", "Downloading CAD Assets"),
         QT_TRANSLATE_NOOP("AssetUpdateManager",
                           "Updated CAD Assets are available on the server. Do you want to update them now?"),
         QT_TRANSLATE_NOOP("AssetUpdateManager",
                           "SOME CAD ASSETS ARE NOT UP TO DATE OR ARE UNAVAILABLE! Please restart the application and "
                           "update the assets to avoid any undesired effects."),
         {"abutment_materials.zip", "articulator_libraries.zip", "attachment_libraries.zip", "connector_libraries.zip",
          "implant_lists.zip", "implant_params.zip", "locator_libraries.zip", "model_builder_fixations.zip",
          "models.zip", "movement_markers.zip", "occlusor_libraries.zip", "ridodid_plugin_slots_library.zip",
          "screw_seat_libraries.zip", "teeth_libraries.zip", "tessaly_cad_libraries.zip",
          "try_in_qv_guide_template.zip", "vadora_connector_libraries.zip"}},
        {&getCADAssetDir,
         QT_TRANSLATE_NOOP("AssetUpdateManager", "Downloading CAD Assets"),
         QT_TRANSLATE_NOOP("AssetUpdateManager",
                           "Updated CAD Tessaly%1 Decoding Assets are available on the server. Do "
                           "you want to update them now?"),
         QT_TRANSLATE_NOOP("AssetUpdateManager",
                           "SOME CAD TESSALY DECODING%1 ASSETS ARE NOT UP TO DATE OR ARE UNAVAILABLE! Please restart "
                           "the application and update the assets to avoid any undesired effects."),
         {"tessaly_decoding_cad_libraries_v3.zip", "tessaly_decoding_export_scan_body.zip",
          "tessaly_decoding_params.zip"}},
        {&getCADImplantAssetDir, QT_TRANSLATE_NOOP("AssetUpdateManager", "Downloading CAD Implant Libraries"),
         QT_TRANSLATE_NOOP(
             "AssetUpdateManager",
             "Updated CAD Implant Libraries are available on the server. Do you want to update them now?"),
         implantWarning},
        {&getCADAnalogAssetDir, QT_TRANSLATE_NOOP("AssetUpdateManager", "Downloading CAD Analog Libraries"),
         QT_TRANSLATE_NOOP("AssetUpdateManager",
                           "Updated CAD Analog Libraries are available on the server. Do you want to update them now?"),
         implantWarning},
        {&getCADTeethAssetDir, QT_TRANSLATE_NOOP("AssetUpdateManager", "Downloading CAD Teeth Libraries"),
         QT_TRANSLATE_NOOP("AssetUpdateManager",
                           "Updated CAD Teeth Libraries are available on the server. Do you want to update them now?"),
         QT_TRANSLATE_NOOP("AssetUpdateManager",
                           "SOME CAD TEETH LIBRARIES ARE NOT UP TO DATE OR ARE UNAVAILABLE! Please restart the "
                           "application and update the library to avoid any undesired effects.")},
        {&getCADCrossSectionAssetDir,
         QT_TRANSLATE_NOOP("AssetUpdateManager", "Downloading CAD Cross-Section Libraries"),
         QT_TRANSLATE_NOOP(
             "AssetUpdateManager",
             "Updated CAD Cross-Section Libraries are available on the server. Do you want to update them now?"),
         QT_TRANSLATE_NOOP("AssetUpdateManager",
                           "SOME CAD CPR CROSS SECTIONS LIBRARIES ARE NOT UP TO DATE OR ARE UNAVAILABLE! Please "
                           "restart the application and update the library to avoid any undesired effects.")}};
    return kinds;
}

// The context must be the one given to QT_TRANSLATE_NOOP in the table, or the translations aren't
// found.
QString Text(const char* text) {
    return QCoreApplication::translate("AssetUpdateManager", text);
}

struct Update {
    // The archive's name at the server, the full path of the installed library, and the server's
    // version, which Install notes beside the new files.
    QString archive, folder, version;
    bool isChosen = false;  ///< by the user, who may have designed with it
};

/// Some archives hold their folder, others what is in it.
Result<std::filesystem::path> Unpack(const QString& archive, const QString& folder, const std::string& name) {
    // An archive that unpacks without an error but leaves nothing counts as bad, too; otherwise an
    // empty library would take the place of the old one.
    if (!ArchiveUtil::extractArchive(ArchiveUtil::ArchiveType::Zip, archive.toStdString(), folder.toStdString(), {}) ||
        QDir(folder).isEmpty())
        return Fail(Failure::Kind::BadFile, {});
    const std::filesystem::path all = folder.toStdString(), inner = all / name;
    // The inner folder is taken only if it is the sole entry and bears the library's name.
    // "models.zip" with just "models" in it gives that folder; with a second entry beside it, or a
    // folder of another name, everything unpacked is the content.
    const bool isWhole = QDir(folder).entryList(QDir::AllEntries | QDir::NoDotAndDotDot).size() == 1;
    return isWhole && std::filesystem::is_directory(inner) ? inner : all;
}

/// The old library stays until the whole new one is there.
Status Install(ssc::Client& client, const Update& update, Job& job) {
    // Both folders are deleted on every way out, so a failed update leaves no downloads behind.
    const QTemporaryDir fetched, unpacked;
    const QString archive = fetched.filePath("library.zip");
    if (Status got = client.Run(ssc::calls::FetchAsset(update.archive, archive), job); !got) return got;
    const QFileInfo target(update.folder);
    const std::string name = target.fileName().toStdString();
    const auto content = Unpack(archive, unpacked.path(), name);
    QStringList needed;  // by which the program knows the library
    // Each such file in the old library must be in the new one as well. If the old has a.xml and
    // b.xml and the new only a.xml, the update is refused and the old stays, since designs may
    // refer to b.xml. For the program's own archives the list stays empty, and nothing is
    // required.
    if (update.isChosen) needed = QDir(update.folder).entryList({"*.xml", "*.cspr"}, QDir::Files);
    const auto isThere = [&](const QString& file) { return std::filesystem::exists(*content / file.toStdString()); };
    // The test of content must come first, because isThere dereferences it.
    if (!content || !std::all_of(needed.begin(), needed.end(), isThere))
        return Fail(
            Failure::Kind::BadFile,
            Text("Failed to extract asset archive %1. Please retry the update.").arg(update.archive).toStdString());
    if (!QDir().mkpath(target.path()))
        return Fail(Failure::Kind::Io, Text("Failed to create target directory %1").arg(target.path()).toStdString());
    // The new library is put together apart from the old one and takes its place at Commit. The
    // returns before that leave the installed one in use.
    auto change = FileSwitch::Begin(target.path().toStdString(), name);
    if (!change) return tl::unexpected(change.error());
    const auto made = change->Folder() / name;
    constexpr auto over = std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing;
    std::error_code error;
    // The user's own translations lie there, too.
    if (update.archive == translations && target.exists())
        std::filesystem::copy(update.folder.toStdString(), made, over, error);
    // Copied after the user's files, so where both have a file of the same name the server's wins,
    // and those that only he has remain.
    if (!error) std::filesystem::copy(*content, made, over, error);
    // The version is noted inside the new folder before Commit, so files and version change
    // together. Noted afterwards, a failure in between would leave new files under the old
    // version, and FindUpdates would offer them again.
    if (error || !NoteLibraryVersion(QString::fromStdString(made.string()), update.version))
        return Fail(Failure::Kind::Io, Text("The library can't be written.").toStdString());
    return change->Commit();
}

/// Those that the server has in another version.
QList<Update> FindUpdates(const Kind& kind, const QMap<QString, QString>& offered) {
    QList<Update> updates;
    const QDir folder(QString::fromStdString(kind.folder()));
    const auto compare = [&](const QString& archive, const QString& installed, bool isChosen) {
        // An archive that the server doesn't list gets the known version as its default, and so
        // counts as unchanged.
        const QString known = LibraryVersion(installed), version = offered.value(archive, known);
        // Any difference counts, not just a higher version: with "3" installed, both "5" and "2"
        // are updates. A missing version means "not installed yet" for the program's archives,
        // which are then fetched. For a library in the user's folders it means that it didn't come
        // from the server, so it is left alone.
        if (version != known && !(isChosen && known.isEmpty()))
            updates << Update{archive, installed, version, isChosen};
    };
    // The folder is named after the archive without ".zip": "models.zip" belongs in "models".
    // Translations are the exception, in "language".
    for (const QString& archive : kind.archives)
        compare(archive, folder.filePath(archive == translations ? "language" : archive.chopped(4)), false);
    // Without a fixed list the installed folders decide: a folder "abc" is compared with
    // "abc.zip". Libraries that the user doesn't have are therefore not offered.
    if (kind.archives.isEmpty())
        for (const QFileInfo& library : folder.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
            compare(library.fileName() + ".zip", library.filePath(), true);
    return updates;
}

}  // namespace

const QStringList& ProgramAssets() {
    // Gathered from the table, so an archive added to a kind is counted here by itself. The kinds
    // without a fixed list add nothing.
    static const QStringList all = [] {
        QStringList archives;
        for (const Kind& kind : Kinds()) archives << kind.archives;
        return archives;
    }();
    return all;
}

// Asks the server for the versions of its archives, compares them kind by kind with what is
// installed, and offers each kind that has updates through WhenIdle. Returns before the answer is
// there.
void BrowserCloud::CheckLibraries() {
    const auto offer = [this](const Kind& kind, const QList<Update>& updates) {
        // Asked again here because the session can end between the comparison and this call, for
        // instance while the question for an earlier kind is open.
        if (!m_client.isSessionOpen()) return;
        const QChar sign(0xAE);  // of the trademark
        // An answer other than 0 is a refusal. It isn't remembered, so the next check asks again.
        if (kind.question && xError::ShowError(Text(kind.question).replace("%1", sign), Text("Update assets?"), true,
                                               m_window, true) != 0) {
            xError::ShowError(Text(kind.warning).replace("%1", sign), tr("Warning"), false, m_window);
            return;
        }
        const Status done = RunWithProgress(Text(kind.title), [&](Job& job) {
            Status installed;
            // After the first failure the rest are skipped. Libraries installed by then stay, each
            // with its own version noted, so a later check finds just the remaining ones.
            for (const Update& update : updates)
                if (installed) installed = Install(m_client, update, job);
            return installed;
        });
        Succeeded(done, tr("Error"), m_window);
    };
    const auto compare = [=, this](const Result<QMap<QString, QString>>& offered) {
        // No warning when the user has signed out or cancelled, as the missing answer is then no
        // surprise.
        if (!offered && m_client.isSessionOpen() && offered.error().kind != Failure::Kind::Cancelled)
            WhenIdle([this] {
                xError::ShowError(Text("Could not refresh %1.").arg(Text("the libraries")), tr("Warning"), false,
                                  m_window);
            });
        if (!offered) return;
        for (const Kind& kind : Kinds())
            if (const QList<Update> updates = FindUpdates(kind, *offered); !updates.isEmpty())
                WhenIdle([=, &kind] { offer(kind, updates); });
    };
    m_client.Start<QMap<QString, QString>>(ssc::calls::Assets(), this, compare);
}
