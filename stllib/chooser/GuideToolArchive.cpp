/*
 * Packs the guide tool files of HOMEDIR into a zip and puts them back from one. Save and Load do
 * the work and report by Status; Export and Import wrap them with file dialogs, messages and a
 * remembered folder. Load unpacks into a temporary folder first, writes the files it knows over
 * those in HOMEDIR, then has the library read them again.
 */
#include "stllib/chooser/GuideToolArchive.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileDialog>
#include <QTemporaryDir>

#include "foundation/archive/ArchiveUtil.h"
#include "foundation/files/WriteFile.h"
#include "foundation/files/xFileUtilsCommon.h"
#include "foundation/paths/Paths.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"
#include "stllib/manager/STLLibraryManager.h"

using ArchiveUtil::ArchiveType;

// Both directions go by this list: Save looks for these names, and Load picks them out of the
// archive and ignores other files in it. The four `_custom` ones are where GuideToolEditor keeps
// its records.
static const QStringList files{"sleeves.pin",        "guides.pin",       "models.pin",         "sleeves.imp",
                               "guides.imp",         "models.imp",       "sleeves_custom.pin", "models_custom.pin",
                               "sleeves_custom.imp", "models_custom.imp"};

static QString Text(const char* text) {
    return QCoreApplication::translate("GuideToolEditor", text);
}

Status guidetools::Save(const QString& archive) {
    std::vector<std::string> paths;
    // A file that doesn't exist is passed over. The name is joined on without a separator, so
    // HOMEDIR has to end in one.
    for (const QString& file : files)
        if (QFile::exists(HOMEDIR + file)) paths.push_back((HOMEDIR + file).toStdString());
    if (paths.empty()) return Fail(Failure::Kind::NotFound, Text("There are no guide tools yet.").toStdString());
    if (!ArchiveUtil::archivePaths(ArchiveType::Zip, paths, archive.toStdString(), {}))
        return Fail(Failure::Kind::Io, Text("%1 can't be written.").arg(archive).toStdString());
    return {};
}

Status guidetools::Load(const QString& archive) {
    // Removed with its contents on whichever return is taken.
    const QTemporaryDir unpacked;
    if (!ArchiveUtil::extractArchive(ArchiveType::Zip, archive.toStdString(), unpacked.path().toStdString(), {}))
        return Fail(Failure::Kind::BadFile, Text("%1 can't be read.").arg(archive).toStdString());
    // Looks at the top level of the archive, not into subfolders.
    const QStringList found = QDir(unpacked.path()).entryList(files, QDir::Files);
    if (found.isEmpty()) return Fail(Failure::Kind::BadFile, Text("There are no guide tools in it.").toStdString());
    for (const QString& file : found) {
        QByteArray bytes;
        if (!xFileUtilsCommon::ReadFile(unpacked.filePath(file), bytes))
            return Fail(Failure::Kind::Io, Text("%1 can't be read.").arg(file).toStdString());
        if (const Status written = WriteFile(HOMEDIR + file, bytes); !written) return written;
    }
    // Comes after the last file, so that the library doesn't read a mix of old and new.
    assetLibrary().readOwnTools();
    return {};
}

static QString LastFolder() {
    return ReadStringSetting({}, "ExportModelToolsDir", QDir::homePath() + "/Desktop/");
}

static void KeepFolder(const QString& file) {
    // The slash at the end is needed, as Export joins its file name straight on: /a/b.zip is kept
    // as /a/, and the next suggestion is /a/GuideTools.zip.
    WriteStringSetting({}, "ExportModelToolsDir", QFileInfo(file).path() + '/');
}

void guidetools::Export(QWidget* parent) {
    const QString file =
        QFileDialog::getSaveFileName(parent, Text("Please select filename"), LastFolder() + "GuideTools.zip", "*.zip");
    if (file.isEmpty()) return;
    KeepFolder(file);
    Succeeded(Save(file), Text("Export"), parent);
}

bool guidetools::Import(QWidget* parent) {
    // An answer other than 0 ends the import before a file is asked for.
    if (xError::ShowError(Text("This will overwrite the current Guide Tools!"), Text("Warning!"), true, parent, true))
        return false;
    const QString file = QFileDialog::getOpenFileName(parent, Text("Please select filename"), LastFolder(), "*.zip");
    if (file.isEmpty()) return false;
    KeepFolder(file);
    if (!Succeeded(Load(file), Text("Import"), parent)) return false;
    xError::ShowError(Text("Import Finished!"), Text("Information"), false, parent);
    return true;
}
