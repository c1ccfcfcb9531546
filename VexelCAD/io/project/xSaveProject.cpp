/*
 * Gathers a whole project in memory and writes it out in one go. Each Add method turns its object
 * into bytes in a new block through AddBlock, which hands back the block's position counted from
 * the start of all blocks joined. A block that can't be filled is only remembered, and Close
 * reports it. Close writes the description, enciphered if need be, and then the blocks into the
 * folder that FileSwitch gives it, and commits last. The block file ends in a footer made from the
 * hash of the description file, which ties the two together.
 */
#include "VexelCAD/io/project/xSaveProject.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDir>
#include <QFile>
#include <vtksys/SystemInformation.hxx>

#include "VexelCAD/io/blocks/CompressedBlocks.h"
#include "VexelCAD/io/blocks/StreamData.h"
#include "VexelCAD/io/blocks/cursor.h"
#include "VexelCAD/io/project/BlockFile.h"
#include "foundation/crypto/CryptoUtil.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/files/xFileSystemUtil.h"
#include "foundation/files/xFileUtilsCommon.h"
#include "foundation/settings/xGUI.h"

namespace {

/// Compressing keeps the joined blocks and the result in memory at the same time.
bool HasMemoryFor(long long bytes) {
    // The figures are in MiB and are filled in by RunMemoryCheck, so that has to come first. For 3
    // GiB of blocks, more than 6144 MiB must be free.
    vtksys::SystemInformation system;
    system.RunMemoryCheck();
    return static_cast<long long>(system.GetAvailablePhysicalMemory()) > 2 * bytes / (1 << 20);
}

Status CantWrite(const QFile& file) {
    return Fail(Failure::Kind::Io, "The project can't be saved: " + file.errorString().toStdString());
}

}  // namespace

std::atomic<bool> xSaveProject::s_documentExists{false};

xSaveProject::xSaveProject(const QString& folder, const QString& name, const TMode& mode, bool compress)
    : xLoadSaveProject(folder, name, mode), m_compress(compress) {}

xSaveProject::~xSaveProject() = default;

Status xSaveProject::Open() {
    if (Name().isEmpty()) return Fail(Failure::Kind::BadInput, "The project has no name.");
    // mkpath also succeeds when the folder is already there, so a project can be saved again in
    // place.
    if (QDir().mkpath(Folder())) return {};
    return Fail(Failure::Kind::Io, "The folder " + Folder().toStdString() + " can't be made.");
}

// Lets `fill` write into a fresh block and returns the position before it. With m_next at 100, a
// block of 40 bytes gets 100 and moves m_next to 140. An empty block moves nothing, so the next
// block gets the same position.
template <class Fill>
long long xSaveProject::AddBlock(const Fill& fill) {
    ml::buffer<char> block;
    // The block is kept even so, which gives the caller a position and lets the writing go on
    // until Close refuses the project.
    if (fill(block) < 0) m_tooLarge = true;
    m_blocks.push_back(std::move(block));
    // The size comes from the stored block, since `block` has been moved from.
    return std::exchange(m_next, m_next + static_cast<long long>(m_blocks.back().size()));
}

long long xSaveProject::AddMesh(xPolyData* mesh) {
    return AddBlock([&](auto& block) { return xFileUtils::LoadPolyDataToStreamData(block, mesh, false); });
}
long long xSaveProject::AddLines(xPolyData* lines) {
    return AddBlock([&](auto& block) { return xFileUtils::LoadLinesDataToStreamData(block, lines); });
}
long long xSaveProject::AddPoints(vtkPoints* points) {
    return AddBlock([&](auto& block) { return xFileUtils::LoadPointsToStreamData(block, points); });
}
long long xSaveProject::AddVolume(vtkImageData* volume) {
    return AddBlock([&](auto& block) { return xFileUtils::LoadImageDataToStreamData(block, volume); });
}
long long xSaveProject::AddDataArray(vtkDataArray* array) {
    return AddBlock([&](auto& block) { return xFileUtils::LoadDataArrayToStreamData(block, array); });
}
long long xSaveProject::AddTransform(vtkTransform* transform) {
    return AddBlock([&](auto& block) { return xFileUtils::LoadTransformToStreamData(block, transform); });
}

// Base64 of the UTF-8 bytes, so the block holds plain ASCII: "é" is stored as "w6k=".
long long xSaveProject::AddString(const QString& text) {
    return AddByteArray(text.toUtf8().toBase64());
}
long long xSaveProject::AddByteArray(const QByteArray& bytes) {
    return AddBytes({bytes.data(), static_cast<std::size_t>(bytes.size())});
}

// Puts the length in front as 8 bytes, because a position alone doesn't tell where a block ends.
// Five bytes make a block of 13, and no bytes still make one of 8.
long long xSaveProject::AddBytes(std::span<const char> bytes) {
    return AddBlock([&](auto& block) {
        block.resize(sizeof(std::uint64_t) + bytes.size());
        xFileUtils::WriteCursor out(block.data());
        out.Put<std::uint64_t>(bytes.size());
        out.Put(bytes.data(), bytes.size());
        return 0;
    });
}

// The old blocks go in as one, with no length in front, so what was at position 500 is at 500
// again. A block added earlier would shift them all by its size.
void xSaveProject::KeepBlocks(std::span<const char> blocks) {
    AddBlock([&](auto& block) {
        block.assign(blocks.begin(), blocks.end());
        return 0;
    });
}

Result<QByteArray> xSaveProject::DescriptionFile() const {
    // A description that was never added is an error; one that was added but is empty passes and
    // is left unenciphered below.
    if (!m_description) return Fail(Failure::Kind::Internal, "The project has no description.");
    const bool enciphered =
        !s_documentExists || xGUI::ReadGlobalIntegerSetting("Custom", "CAD_PROJECT_ENCRYPTION_ON", 0) == 1;
    if (!enciphered || m_description->isEmpty()) return *m_description;
    const auto bytes =
        CryptoUtil::encryptBytesAes256(reinterpret_cast<const unsigned char*>(m_description->data()),
                                       static_cast<unsigned long>(m_description->size()),
                                       CryptoUtil::GetCADEncryptionPassword(), CryptoUtil::GetCADEncryptionAlgorithm());
    if (!bytes) return Fail(Failure::Kind::Internal, "The project can't be enciphered.");
    return QByteArray(reinterpret_cast<const char*>(bytes->data()), static_cast<int>(bytes->size()));
}

// Blocks go out in the order they were added with nothing between them, which is what makes the
// positions hold.
bool xSaveProject::WriteRaw(QDataStream& stream) const {
    return std::all_of(m_blocks.begin(), m_blocks.end(), [&](const auto& block) {
        return xFileUtilsCommon::WriteRawData(stream, std::span<const char>(block));
    });
}

bool xSaveProject::WriteCompressed(QDataStream& stream, bool clearSources) {
    return xFileUtils::WriteCompressed(stream, m_blocks, clearSources);
}

Status xSaveProject::WriteBlocks(const QString& path, const std::string& hash) {
    QFile file(path);
    if (!file.open(QFile::WriteOnly)) return CantWrite(file);
    QDataStream stream(&file);
    // Too little memory doesn't fail the save: the blocks are then written raw. m_next is by now
    // the size of all blocks together.
    const bool written = m_compress && HasMemoryFor(m_next) ? WriteCompressed(stream, true) : WriteRaw(stream);
    const std::string footer = BlockFile::MakeFooter(hash);
    // QFile buffers its output, so a full disk may show up only at the flush.
    if (!written || !xFileUtilsCommon::WriteRawData(stream, std::span<const char>(footer)) || !file.flush())
        return CantWrite(file);
    return {};
}

// The try spans the whole function, so an exception from any step, such as std::bad_alloc, comes
// back as a failed Status.
Status xSaveProject::Close() try {
    if (m_closed) return {};
    if (m_tooLarge) return Fail(Failure::Kind::BadInput, "The project can't be saved: a volume is too large.");
    // Comes before the switch begins, so a missing description or a failed cipher ends the save
    // before any file is written.
    const Result<QByteArray> description = DescriptionFile();
    if (!description) return tl::unexpected(description.error());

    auto files = FileSwitch::Begin(xFileSystemUtil::NativePath(Folder().toStdString()), SwitchName());
    if (!files) return tl::unexpected(files.error());
    const QString prepared = QString::fromStdString(xFileSystemUtil::Utf8String(files->Folder()));
    // Only the file name is taken from the final path, so the new file has its proper name inside
    // the prepared folder.
    QFile file(prepared + "/" + QFileInfo(GetProjectFileName()).fileName());
    if (!file.open(QFile::WriteOnly) || file.write(*description) != description->size() || !file.flush())
        return CantWrite(file);
    file.close();
    // Taken over the bytes as they are in the file, after enciphering, so it can be compared
    // without the password. It is 64 hex digits long.
    const QByteArray hash = QCryptographicHash::hash(*description, QCryptographicHash::Sha256).toHex();
    const Status blocks = WriteBlocks(prepared + "/" + QFileInfo(GetBinaryFileName()).fileName(), hash.toStdString());
    if (!blocks) return blocks;
    Status done = files->Commit();
    // Set only by a commit that worked, so after a failure another call goes through the steps
    // again.
    m_closed = done.has_value();
    return done;
} catch (const std::exception& e) {
    return Fail(Failure::Kind::Internal, std::string("The project can't be saved: ") + e.what());
}
