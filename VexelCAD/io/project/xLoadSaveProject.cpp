/*
 * Deletes, finds and copies the file pairs of a project across its modes. Rename, Copy and
 * CopyModeOnly differ only in which modes they let through and in the form they ask for;
 * ForEachMode runs CopyPair for each and stops at the first failure. CopyPair prepares both files
 * in the folder of a FileSwitch and commits them together, so description and blocks are replaced
 * as one. Pairs that were committed before a failure stay.
 */
#include "VexelCAD/io/project/xLoadSaveProject.h"

#include <QDataStream>
#include <QFile>
#include <QFileInfo>

#include "VexelCAD/io/blocks/CompressedBlocks.h"
#include "VexelCAD/io/project/BlockFile.h"
#include "foundation/archive/xCompressionLibrary.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/files/xFileSystemUtil.h"
#include "foundation/files/xFileUtilsCommon.h"

namespace {

/// The modes whose projects follow when a case is copied or renamed. Those that share files count once.
constexpr int kModes[] = {3, 23, 26, 32, 4, 5, 10, 7, 12, 16, 17, 18, 19, 24, 25, 1, 29, 30, 2, 6, 9, 22};

std::filesystem::path Native(const QString& path) {
    return xFileSystemUtil::NativePath(path.toStdString());
}

// The first 8 bytes are enough to tell the form. A file that can't be opened counts as
// uncompressed.
bool IsCompressedFile(const QString& path) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) return false;
    const QByteArray start = file.read(8);
    return BlockFile::IsCompressed({start.data(), static_cast<std::size_t>(start.size())});
}

Status CopyFile(const QString& source, const QString& target) {
    std::error_code error;
    // Without options copy_file fails if the target exists, so the target has to be a new name.
    std::filesystem::copy_file(Native(source), Native(target), error);
    if (error) return Fail(Failure::Kind::Io, source.toStdString() + " can't be copied: " + error.message());
    return {};
}

/// Brings the blocks into the other form; the footer stays as it is.
Status CopyAndHandleCompression(const QString& source, const QString& target, std::optional<bool> compress) {
    // A plain copy will do when no form is asked for or the file already has it; otherwise the
    // whole file goes through memory.
    if (!compress || IsCompressedFile(source) == *compress) return CopyFile(source, target);
    ml::buffer<char> bytes;
    if (!xFileUtilsCommon::ReadFile(source, bytes))
        return Fail(Failure::Kind::Io, source.toStdString() + " can't be read.");
    const auto parts = BlockFile::Split(bytes);
    QFile file(target);
    if (!file.open(QFile::WriteOnly)) return Fail(Failure::Kind::Io, target.toStdString() + " can't be written.");
    QDataStream stream(&file);
    try {
        std::vector<ml::buffer<char>> body(1);
        if (*compress)
            body[0].assign(parts.body.begin(), parts.body.end());
        else if (!xFileUtils::ReadCompressed(parts.body, body[0]))
            return Fail(Failure::Kind::BadFile, source.toStdString() + " is damaged.");
        const bool written = *compress ? xFileUtils::WriteCompressed(stream, body, true)
                                       : xFileUtilsCommon::WriteRawData(stream, std::span<const char>(body[0]));
        // The footer names the description and not the blocks, so it stays valid in the new form.
        // The flush comes before success is reported, as buffered bytes may fail to be written
        // only then.
        if (written && xFileUtilsCommon::WriteRawData(stream, parts.footer) && file.flush()) return {};
    } catch (const xCompressionLibrary::CompressionException& e) {
        return Fail(Failure::Kind::BadFile, source.toStdString() + ": " + e.what());
    }
    return Fail(Failure::Kind::Io, target.toStdString() + " can't be written: " + file.errorString().toStdString());
}

template <class Visit>
Status ForEachMode(const Visit& visit) {
    // A mode that isn't in the list, such as 20, isn't visited. Files that modes share go by the
    // listed number, so 26 and not 31 is what the lists of Copy and CopyModeOnly are compared
    // with.
    for (const int mode : kModes) {
        if (Status done = visit(static_cast<TMode>(mode)); !done) return done;
    }
    return {};
}

bool Contains(const std::vector<TMode>& modes, TMode mode) {
    return std::find(modes.begin(), modes.end(), mode) != modes.end();
}

Status NoName() {
    return Fail(Failure::Kind::BadInput, "The project has no name.");
}

}  // namespace

xLoadSaveProject::xLoadSaveProject(const QString& folder, const QString& name, const TMode& mode)
    : m_folder(folder), m_name(name), m_mode(mode) {}

std::string xLoadSaveProject::SwitchName(const QString& name, TMode mode) const {
    // The description's file name without its folder, such as case.sgpr, stands for the pair.
    return (name + GetProjectExtension(mode)).toStdString();
}

bool xLoadSaveProject::Delete() const {
    if (m_name.isEmpty() || !FileSwitch::Recover(Native(m_folder), SwitchName())) return false;
    // Removed in a statement of its own, so that the description is deleted even when there were
    // no blocks; the result is false then.
    const bool blocks = QFile::remove(GetBinaryFileName());
    return QFile::remove(GetProjectFileName()) && blocks;
}

bool xLoadSaveProject::Exists() const {
    if (m_name.isEmpty()) return false;
    (void)FileSwitch::Recover(Native(m_folder), SwitchName());  // whoever opens it hears of a failure
    return QFileInfo::exists(GetBinaryFileName()) && QFileInfo::exists(GetProjectFileName());
}

Status xLoadSaveProject::Rename(const QString& newName) const {
    if (m_name.isEmpty() || newName.isEmpty()) return NoName();
    if (newName == m_name) return {};
    // No form is given, so compressed blocks stay compressed and plain ones plain.
    return ForEachMode([&](TMode mode) { return CopyPair(m_folder, newName, mode, std::nullopt); });
}

Status xLoadSaveProject::Copy(const QString& folder, const QString& name, const std::vector<TMode>& excluded,
                              bool compress, bool force) const {
    if (m_name.isEmpty() || name.isEmpty()) return NoName();
    // The same name without force does nothing and still succeeds, even for another folder.
    if (name == m_name && !force) return {};
    return ForEachMode(
        [&](TMode mode) { return Contains(excluded, mode) ? Status() : CopyPair(folder, name, mode, compress); });
}

Status xLoadSaveProject::CopyModeOnly(const QString& folder, const QString& name, const std::vector<TMode>& only,
                                      bool compress, bool force) const {
    if (m_name.isEmpty() || name.isEmpty()) return NoName();
    if (name == m_name && !force) return {};
    return ForEachMode(
        [&](TMode mode) { return Contains(only, mode) ? CopyPair(folder, name, mode, compress) : Status(); });
}

Status xLoadSaveProject::CopyPair(const QString& folder, const QString& name, TMode mode,
                                  std::optional<bool> compress) const {
    // The source is recovered first, because the checks below look at its files.
    if (Status whole = FileSwitch::Recover(Native(m_folder), SwitchName(m_name, mode)); !whole) return whole;
    const QString project = GetProjectFileName(m_name, mode), blocks = GetBinaryFileName(m_name, mode);
    // The description decides whether a mode has a project. Without it there is nothing to do, and
    // blocks that lie there alone aren't copied.
    if (!QFileInfo::exists(project)) return {};
    const bool inPlace = QFileInfo(project) == QFileInfo(GetProjectFileName(folder, name, mode));
    // Copying a pair onto itself only makes sense to change the form of its blocks.
    if (inPlace && (!compress || IsCompressedFile(blocks) == *compress)) return {};

    auto files = FileSwitch::Begin(Native(folder), SwitchName(name, mode));
    if (!files) return tl::unexpected(files.error());
    // Both files are written here under their final names. Returning before Commit leaves the
    // switch uncommitted.
    const QString prepared = QString::fromStdString(xFileSystemUtil::Utf8String(files->Folder()));
    if (QFileInfo::exists(blocks)) {
        const Status copied = CopyAndHandleCompression(blocks, GetBinaryFileName(prepared, name, mode), compress);
        if (!copied) return copied;
    } else {
        // The source has no blocks, so those of an older project at the target have to go too;
        // otherwise they would end up beside a description they don't belong to.
        files->Remove((name + GetBinaryExtension(mode)).toStdString());
    }
    if (Status copied = CopyFile(project, GetProjectFileName(prepared, name, mode)); !copied) return copied;
    return files->Commit();
}
