// How BrowserCloud keeps those libraries of the CAD module up to date that came from the server.

#include <QDir>
#include <QTemporaryDir>
#include <filesystem>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "cloud/calls.h"
#include "foundation/archive/ArchiveUtil.h"
#include "foundation/cloud/LibraryVersion.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/paths/folders.h"
#include "foundation/widgets/Succeeded.h"

namespace {

struct Kind {
    std::string (*folder)();
    const char *title, *question, *warning;
};
constexpr char implantWarning[] = QT_TRANSLATE_NOOP(
    "AssetUpdateManager",
    "SOME CAD IMPLANT OR ANALOG LIBRARIES ARE NOT UP TO DATE OR ARE UNAVAILABLE! Please restart the application and "
    "update the library to avoid any undesired effects.");
const Kind kinds[] = {
    {&getCADImplantAssetDir, QT_TRANSLATE_NOOP("AssetUpdateManager", "Downloading CAD Implant Libraries"),
     QT_TRANSLATE_NOOP("AssetUpdateManager",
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
                       "SOME CAD TEETH LIBRARIES ARE NOT UP TO DATE OR ARE UNAVAILABLE! Please restart the application "
                       "and update the library to avoid any undesired effects.")},
    {&getCADCrossSectionAssetDir, QT_TRANSLATE_NOOP("AssetUpdateManager", "Downloading CAD Cross-Section Libraries"),
     QT_TRANSLATE_NOOP(
         "AssetUpdateManager",
         "Updated CAD Cross-Section Libraries are available on the server. Do you want to update them now?"),
     QT_TRANSLATE_NOOP("AssetUpdateManager",
                       "SOME CAD CPR CROSS SECTIONS LIBRARIES ARE NOT UP TO DATE OR ARE UNAVAILABLE! Please restart "
                       "the application and update the library to avoid any undesired effects.")}};

QString Text(const char* text) {
    return QCoreApplication::translate("AssetUpdateManager", text);
}

struct Update {
    QString archive, folder, version;
};

/// The old library stays until the whole new one is there.
Status Install(ssc::Client& client, const Update& update, Job& job) {
    const QTemporaryDir fetched;
    const QString archive = fetched.filePath("library.zip");
    if (Status got = client.Run(ssc::calls::FetchAsset(update.archive, archive), job); !got) return got;
    const QFileInfo target(update.folder);
    const auto name = target.fileName().toStdString();
    auto change = FileSwitch::Begin(target.path().toStdString(), name);
    if (!change) return tl::unexpected(change.error());
    const auto made = change->Folder() / name;
    const Failure damaged{
        Failure::Kind::BadFile,
        Text("Downloaded asset archive %1 is invalid. Please retry the update.").arg(update.archive).toStdString()};
    if (!ArchiveUtil::extractArchive(ArchiveUtil::ArchiveType::Zip, archive.toStdString(), made.string(), {}))
        return tl::unexpected(damaged);
    const QDir library(QString::fromStdString(made.string()));
    for (const QString& description : QDir(update.folder).entryList({"*.xml", "*.cspr"}, QDir::Files))
        if (!library.exists(description)) return tl::unexpected(damaged);
    if (!NoteLibraryVersion(library.path(), update.version))
        return Fail(Failure::Kind::Io, Text("The library can't be written.").toStdString());
    return change->Commit();
}

/// Those that the server has in another version.
QList<Update> FindUpdates(const Kind& kind, const QMap<QString, QString>& offered) {
    QList<Update> updates;
    const QDir libraries(QString::fromStdString(kind.folder()));
    for (const QFileInfo& library : libraries.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        const QString known = LibraryVersion(library.filePath()), archive = library.fileName() + ".zip";
        const QString version = offered.value(archive, known);
        if (!known.isEmpty() && version != known) updates << Update{archive, library.filePath(), version};
    }
    return updates;
}

}  // namespace

void BrowserCloud::CheckLibraries() {
    const auto offer = [this](const Kind& kind, const QList<Update>& updates) {
        if (!m_client.isSessionOpen()) return;
        if (xError::ShowError(Text(kind.question), Text("Update assets?"), true, m_window, true) != 0) {
            xError::ShowError(Text(kind.warning), tr("Warning"), false, m_window);
            return;
        }
        const Status done = RunWithProgress(Text(kind.title), [&](Job& job) {
            Status installed;
            for (const Update& update : updates)
                if (installed) installed = Install(m_client, update, job);
            return installed;
        });
        Succeeded(done, tr("Error"), m_window);
    };
    const auto compare = [=, this](const Result<QMap<QString, QString>>& offered) {
        if (!offered) return;
        for (const Kind& kind : kinds)
            if (const QList<Update> updates = FindUpdates(kind, *offered); !updates.isEmpty())
                WhenIdle([=] { offer(kind, updates); });
    };
    m_client.Start<QMap<QString, QString>>(ssc::calls::Assets(), this, compare);
}
