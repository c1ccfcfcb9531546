/*
 * Reads a project's description and blocks into memory, then decodes single blocks on request.
 * Open hashes the description as stored, strips the footer from the block file and unpacks the
 * rest if it is compressed. After that a block's position is its byte offset in m_blocks, and the
 * Load methods all go through LoadBlock, which notes the range that each one used. BlocksOf relies
 * on these notes to find what nobody asked for. m_blocks isn't changed after Open, so loads read
 * it without a lock; the mutex guards only the notes.
 */
#include "VexelCAD/io/project/xLoadProject.h"

#include <QCryptographicHash>
#include <QStringList>

#include "VexelCAD/io/blocks/CompressedBlocks.h"
#include "VexelCAD/io/blocks/StreamData.h"
#include "VexelCAD/io/blocks/cursor.h"
#include "VexelCAD/io/project/BlockFile.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "foundation/archive/xCompressionLibrary.h"
#include "foundation/crypto/CryptoUtil.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/files/xFileSystemUtil.h"
#include "foundation/files/xFileUtilsCommon.h"
#include "foundation/log/xLog.h"

namespace {

void Log(const QString& text, bool flag) {
    logging::xGlobalLogger::GetLogger()->WriteString(text, flag);
}

/// Every position that the element and those below it may hold.
void CollectIds(const QDomElement& element, std::vector<long long>& ids) {
    bool isLeaf = true;
    for (QDomElement child = element.firstChildElement(); !child.isNull(); child = child.nextSiblingElement()) {
        CollectIds(child, ids);
        isLeaf = false;
    }
    long long id = 0;
    // Only leaves hold positions, and a longer text is skipped without being decoded.
    if (!isLeaf || element.text().size() > 16) return;
    const QByteArray bytes = xSerializeLibrary::detail::ReadBytes(element);
    // Other values of 8 bytes pass too. That keeps a block too many rather than losing one.
    if (bytes.size() != sizeof id) return;
    std::memcpy(&id, bytes.data(), sizeof id);
    ids.push_back(id);
}

}  // namespace

xLoadProject::xLoadProject(const QString& folder, const QString& name, const TMode& mode)
    : xLoadSaveProject(folder, name, mode) {}

xLoadProject::~xLoadProject() {
    if (!IsTaskAdded() || IsAwaitCalled()) return;
    Log("Warning: xLoadProject destructor called without awaiting the async tasks", false);
    // Has to happen here: the base class waits as well, but only after m_blocks and the mutex are
    // gone, which running tasks may still use.
    AwaitAsyncTasks();
}

Status xLoadProject::Open(bool projectOnly) {
    if (Name().isEmpty()) return Fail(Failure::Kind::BadInput, "The project has no name.");
    const Status whole = FileSwitch::Recover(xFileSystemUtil::NativePath(Folder().toStdString()), SwitchName());
    if (!whole) return whole;
    if (!xFileUtilsCommon::ReadFile(GetProjectFileName(), m_project))
        return Fail(Failure::Kind::Io, GetProjectFileName().toStdString() + " can't be read.");
    if (projectOnly) return {};
    // Taken before GetProjectBuffer deciphers m_project in place, since the footer's hash is
    // compared with that of the stored bytes. With projectOnly it stays empty.
    m_descriptionHash = QCryptographicHash::hash(m_project, QCryptographicHash::Sha256).toHex().toStdString();
    ml::buffer<char> file;
    // A negative size passes as a project without blocks, and the buffer stays empty.
    if (xFileUtilsCommon::FileSize(GetBinaryFileName()) >= 0 && !xFileUtilsCommon::ReadFile(GetBinaryFileName(), file))
        return Fail(Failure::Kind::Io, GetBinaryFileName().toStdString() + " can't be read.");
    return TakeBlocks(std::move(file));
}

Status xLoadProject::TakeBlocks(ml::buffer<char>&& file) {
    const auto parts = BlockFile::Split(file);
    m_fileHash = parts.hash;
    if (!BlockFile::IsCompressed(parts.body)) {
        // The body starts at offset 0, so shrinking the buffer cuts off just the footer and
        // positions stay valid. The views in parts aren't used after this; the hash was copied.
        file.resize(parts.body.size());
        m_blocks = std::move(file);
        return {};
    }
    Log("Open Compressed Project - Start", true);
    try {
        if (xFileUtils::ReadCompressed(parts.body, m_blocks)) {
            Log("Open Compressed Project - Finish", true);
            return {};
        }
    } catch (const xCompressionLibrary::CompressionException& e) {
        Log(QString("Open Compressed Project - Exception Happened - %1").arg(e.what()), true);
    }
    // Nothing that was unpacked before the failure stays within reach of the Load methods.
    m_blocks.clear();
    return Fail(Failure::Kind::BadFile, GetBinaryFileName().toStdString() + " is damaged.");
}

QByteArray& xLoadProject::GetProjectBuffer() {
    // A plain description lacks the marker and is returned as it is, so calling this again after
    // deciphering does no further work.
    if (!m_project.startsWith(CryptoUtil::GetMagicHeader().c_str())) return m_project;
    const auto plain = CryptoUtil::decryptBytesAes256(
        reinterpret_cast<const unsigned char*>(m_project.constData()), static_cast<unsigned long>(m_project.size()),
        CryptoUtil::GetCADEncryptionPassword(), CryptoUtil::GetCADEncryptionAlgorithm());
    if (plain) m_project = QByteArray(reinterpret_cast<const char*>(plain->data()), static_cast<int>(plain->size()));
    return m_project;
}

void xLoadProject::ParseVersion(const QString& text) {
    std::vector<int> numbers;
    for (const QString& part : text.split('.')) {
        bool isNumber = false;
        const int number = part.toInt(&isNumber);
        // Parts that aren't numbers are dropped before the count: "4.1" leaves two numbers and
        // changes nothing.
        if (isNumber) numbers.push_back(number);
    }
    if (numbers.size() == 3) std::tie(m_major, m_minor, m_build) = std::tie(numbers[0], numbers[1], numbers[2]);
}

bool xLoadProject::ValidateVersion(int major, int minor, int build) const {
    // Tuples compare from the left: 4.1.9 is at most 4.2.0, because 1 < 2 decides before the
    // builds are looked at. An unread version of -1, -1, -1 lies below all real ones.
    return std::tie(m_major, m_minor, m_build) <= std::tie(major, minor, build);
}

template <class Load>
bool xLoadProject::LoadBlock(long long id, const Load& load) {
    if (id < 0 || static_cast<std::size_t>(id) >= m_blocks.size()) return false;
    const auto start = static_cast<std::size_t>(id);
    std::size_t used = 0;
    // The block's length isn't known up front, so the loader gets all bytes from its start on and
    // reports how many it used. A block at 100 that used 40 is noted as 100 to 140; a failed load
    // isn't noted.
    if (!load(std::span<const char>(m_blocks).subspan(start), &used)) return false;
    const std::lock_guard lock(m_mutex);
    m_loaded[start] = start + used;
    return true;
}

bool xLoadProject::LoadMesh(long long id, xPolyData* mesh) {
    return LoadBlock(
        id, [&](auto block, auto* used) { return xFileUtils::LoadPolyDataFromStreamData(block, mesh, false, used); });
}
bool xLoadProject::LoadLines(long long id, xPolyData* lines) {
    return LoadBlock(
        id, [&](auto block, auto* used) { return xFileUtils::LoadLinesDataFromStreamData(block, lines, used); });
}
bool xLoadProject::LoadPoints(long long id, vtkPoints* points) {
    return LoadBlock(id,
                     [&](auto block, auto* used) { return xFileUtils::LoadPointsFromStreamData(block, points, used); });
}
bool xLoadProject::LoadVolume(long long id, vtkImageData* volume) {
    return LoadBlock(
        id, [&](auto block, auto* used) { return xFileUtils::LoadImageDataFromStreamData(block, volume, used); });
}
bool xLoadProject::LoadDataArray(long long id, vtkDataArray* array) {
    return LoadBlock(
        id, [&](auto block, auto* used) { return xFileUtils::LoadDataArrayFromStreamData(block, array, used); });
}
bool xLoadProject::LoadTransform(long long id, vtkTransform* transform) {
    return LoadBlock(
        id, [&](auto block, auto* used) { return xFileUtils::LoadTransformFromStreamData(block, transform, used); });
}

std::optional<std::span<const char>> xLoadProject::LoadArray(long long id) {
    std::span<const char> bytes;
    const bool found = LoadBlock(id, [&](auto block, auto* used) {
        xFileUtils::ReadCursor in(block);
        // The block is a count followed by that many bytes. The view points into m_blocks and
        // counts only if Finish succeeds.
        bytes = in.Take(in.Count<long long>(1), 1);
        return in.Finish(used);
    });
    if (!found) return {};
    return bytes;
}

bool xLoadProject::LoadByteArray(long long id, QByteArray& bytes) {
    const auto block = LoadArray(id);
    if (!block || block->size() > static_cast<std::size_t>(std::numeric_limits<int>::max())) return false;
    // An empty block succeeds but leaves the target as it was, and LoadString does the same.
    if (!block->empty()) bytes = QByteArray(block->data(), static_cast<int>(block->size()));
    return true;
}

bool xLoadProject::LoadString(long long id, QString& text) {
    QByteArray bytes;
    if (!LoadByteArray(id, bytes)) return false;
    // The block holds Base64 of UTF-8 text. Passing a plain pointer ends the text at the first
    // zero byte.
    if (!bytes.isEmpty()) text = QString::fromUtf8(QByteArray::fromBase64(bytes).constData());
    return true;
}

ml::buffer<char> xLoadProject::BlocksOf(const std::vector<QDomElement>& unknown) const {
    std::vector<long long> ids;
    for (const QDomElement& element : unknown) CollectIds(element, ids);
    ml::buffer<char> kept;
    const std::lock_guard lock(m_mutex);
    for (const long long id : ids) {
        if (id < 0 || static_cast<std::size_t>(id) >= m_blocks.size()) continue;
        const auto start = static_cast<std::size_t>(id);
        const auto next = m_loaded.upper_bound(start);
        // Looks at the last loaded block that starts at or before this one. With 0 to 40 and 100
        // to 140 loaded, position 20 is skipped as it lies inside the first, while 40 goes on.
        if (next != m_loaded.begin() && std::prev(next)->second > start) continue;  // somebody knows that one
        // The length of an unknown block can't be told, so it is taken to reach to the next loaded
        // block or the end: from 40 to 100 in that example.
        const std::size_t end = next == m_loaded.end() ? m_blocks.size() : next->first;
        // The result only grows, and new bytes are zeroed, so blocks copied earlier survive
        // whatever the order of the ids.
        if (const std::size_t size = kept.size(); size < end) {
            kept.resize(end);
            std::fill(kept.begin() + static_cast<long>(size), kept.end(), '\0');
        }
        std::copy(m_blocks.begin() + id, m_blocks.begin() + static_cast<long>(end), kept.begin() + id);
    }
    return kept;
}
