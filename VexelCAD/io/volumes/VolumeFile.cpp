/*
 * Opens a volume file by the ending of its name and hands out its slices as floats. Read lets the
 * reader of that format make a checked VolumeHead, then finds the voxels behind the head, in a
 * file beside it or in a compressed stream, and makes sure that enough bytes are there. The bytes
 * stay as stored; GetSlice swaps, converts and scales them on each call. A .vti goes another way:
 * ReadVti supplies both its head and its voxels.
 */
#include "VexelCAD/io/volumes/VolumeFile.h"

#include <zlib.h>

#include <QFileInfo>

#include "VexelCAD/io/volumes/VolumeHeads.h"

namespace xFileUtils {
namespace {

tl::unexpected<Failure> Damaged(const char* why) {
    return Fail(Failure::Kind::BadFile, why);
}

// Bytes per voxel; the default covers the two 32-bit integers and Float. A new type needs its
// width here and a case in GetSlice.
std::size_t WidthOf(VolumeHead::Type type) {
    using Type = VolumeHead::Type;
    switch (type) {
        case Type::Int8:
        case Type::UInt8:
            return 1;
        case Type::Int16:
        case Type::UInt16:
            return 2;
        case Type::Double:
            return 8;
        default:
            return 4;
    }
}

/// The first `size` bytes of what was compressed, with zlib's head or that of gzip; fewer when there are no more.
std::vector<char> Inflate(std::string_view from, std::size_t size) {
    std::vector<char> plain;
    z_stream stream{};
    // 15 is zlib's largest window; adding 32 makes it detect by itself whether the head is zlib's
    // or gzip's.
    if (inflateInit2(&stream, 15 + 32) != Z_OK) return {};
    std::size_t read = 0, written = 0;
    int state = Z_OK;
    while (state == Z_OK && written < size) {
        constexpr std::size_t kFirst = 1 << 20, kMost = 1u << 30;
        // Memory is taken for what has come, whatever the head promises.
        if (written == plain.size()) plain.resize(std::min(size, std::max(kFirst, 2 * written)));
        // Set anew each round, because resize may have moved the output. zlib counts in 32 bits,
        // so neither side gets more than 1 GiB at once.
        stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(from.data() + read));
        stream.avail_in = static_cast<uInt>(std::min(from.size() - read, kMost));
        stream.next_out = reinterpret_cast<Bytef*>(plain.data() + written);
        stream.avail_out = static_cast<uInt>(std::min(plain.size() - written, kMost));
        const uInt in = stream.avail_in, out = stream.avail_out;
        state = inflate(&stream, Z_NO_FLUSH);
        read += in - stream.avail_in;
        written += out - stream.avail_out;
        if (in == stream.avail_in && out == stream.avail_out) break;
    }
    inflateEnd(&stream);
    // Cuts off the unfilled rest, so that callers can tell from the size that the stream ended
    // early.
    plain.resize(written);
    return plain;
}

// Read compares with these very strings, and Filter offers them all. No ending is the tail of
// another, so their order doesn't matter.
constexpr const char* kinds[]{".mhd", ".mha", ".nii", ".nii.gz", ".nrrd", ".nhdr", ".gipl", ".vti", ".vtk"};

QString Kind(const QString& path) {
    const QString name = QFileInfo(path).fileName().toLower();
    for (const char* kind : kinds)
        if (name.endsWith(kind)) return kind;
    return {};
}

// Copies the bytes first, since `at` needn't be aligned for T. A float holds whole numbers exactly
// up to 16,777,216; larger ones may be rounded.
template <class T>
float ValueAt(const char* at, bool isSwapped) {
    std::array<char, sizeof(T)> bytes{};
    std::copy_n(at, sizeof(T), bytes.begin());
    if (isSwapped) std::reverse(bytes.begin(), bytes.end());
    return static_cast<float>(std::bit_cast<T>(bytes));
}

}  // namespace

// Multiply only sizes whose sides are checked: Check allows 65536 a side, so the product stays
// within 2^51, while sides near 1e9 would overflow.
long long VolumeHead::Bytes() const {
    return size[0] * size[1] * size[2] * static_cast<long long>(WidthOf(type));
}

// Goes by the name alone; the file isn't opened.
bool VolumeFile::IsOne(const QString& path) {
    return !Kind(path).isEmpty();
}

QString VolumeFile::Filter(const QString& title) {
    QStringList patterns;
    for (const char* kind : kinds) patterns << QString("*") + kind;
    return title + " (" + patterns.join(' ') + ')';
}

Result<VolumeFile> VolumeFile::Read(const QString& path) {
    const QString kind = Kind(path);
    if (kind.isEmpty()) return Damaged("it is no volume file");
    if (kind == ".vti") {
        VolumeFile volume;
        const Result<VolumeHead> head = volumes::ReadVti(path, volume.m_image);
        if (!head) return tl::unexpected(head.error());
        volume.m_head = *head;
        volume.m_voxels = {volume.m_image.get(), static_cast<std::size_t>(head->Bytes())};
        return volume;
    }
    Result<FileBytes> file = FileBytes::Read(path);
    if (!file) return tl::unexpected(file.error());
    // Here the whole file is compressed, head included; with isCompressed only the voxels are. The
    // two need different offsets below.
    const bool isPacked = kind == ".nii.gz";
    constexpr std::size_t kNiftiHead = 352;
    const std::vector<char> start = isPacked ? Inflate(file->View(), kNiftiHead) : std::vector<char>();
    Result<VolumeHead> head = isPacked                ? volumes::ReadNifti({start.data(), start.size()})
                              : kind == ".nii"        ? volumes::ReadNifti(file->View())
                              : kind.startsWith(".m") ? volumes::ReadMetaImage(file->View())
                              : kind == ".gipl"       ? volumes::ReadGipl(file->View())
                              : kind == ".vtk"        ? volumes::ReadVtk(file->View())
                                                      : volumes::ReadNrrd(file->View());
    if (!head) return tl::unexpected(head.error());

    VolumeFile volume;
    volume.m_head = *head;
    volume.m_file = std::move(*file);
    if (!head->voxelFile.isEmpty()) {
        // What lies elsewhere doesn't belong to the volume.
        const QString name = QFileInfo(head->voxelFile).fileName();
        Result<FileBytes> voxels = FileBytes::Read(QFileInfo(path).absolutePath() + "/" + name);
        if (!voxels) return Fail(Failure::Kind::BadFile, "its voxels in " + name.toStdString() + " can't be read");
        volume.m_file = std::move(*voxels);
    }
    // Taken only now, because m_file may just have been replaced by the voxel file.
    std::string_view bytes = volume.m_file.View();
    const auto size = static_cast<std::size_t>(head->Bytes());
    auto from = static_cast<std::size_t>(std::max(0LL, head->start));
    // Comes before Inflate, so that a tiny file with a huge size is refused without unpacking it.
    if ((isPacked || head->isCompressed) && !volumes::CanHold(bytes.size(), double(size)))
        return Damaged("it holds too little for its size");
    if (isPacked) {
        // The start counts in the unpacked file, so the head is unpacked along: 352 + 8 bytes for
        // a start of 352 and 8 bytes of voxels.
        volume.m_inflated = Inflate(bytes, from + size);
        bytes = {volume.m_inflated.data(), volume.m_inflated.size()};
    } else if (head->isCompressed) {
        if (from > bytes.size()) return Damaged("it ends too early");
        volume.m_inflated = Inflate(bytes.substr(from), size);
        bytes = {volume.m_inflated.data(), volume.m_inflated.size()};
        // The unpacked bytes begin with the first voxel.
        from = 0;
    } else if (head->start < 0 && bytes.size() >= size) {
        // A start of -1 counts from the end: with 100 bytes and 8 of voxels it is 92. A file that
        // is too short keeps 0 and fails the next check.
        from = bytes.size() - size;
    }
    // The first comparison keeps the unsigned subtraction from wrapping round.
    if (from > bytes.size() || bytes.size() - from < size) return Damaged("it ends too early");
    // Borrows from m_file or m_inflated, so neither may change after this.
    volume.m_voxels = {bytes.data() + from, size};
    return volume;
}

// The length of `values` is taken as the number of voxels in a slice, so it has to be size[0] *
// size[1], and `slice` has to be below size[2]; neither is checked here. For slice 1 of two shorts
// a slice, reading starts at byte 1 * 2 * 2 = 4.
void VolumeFile::GetSlice(int slice, std::span<float> values) const {
    using Type = VolumeHead::Type;
    const std::size_t width = WidthOf(m_head.type);
    const char* const start = m_voxels.data() + static_cast<std::size_t>(slice) * values.size() * width;
    // The argument only carries the type, so the switch runs once a slice and not once a voxel.
    const auto fill = [&]<class T>(T) {
        // Scaling is done in double and rounded to float at the end: a stored 3 with slope 2 and
        // intercept -1 gives 5.
        for (std::size_t i = 0; i < values.size(); ++i)
            values[i] =
                static_cast<float>(ValueAt<T>(start + i * width, m_head.isBigEndian) * m_head.slope + m_head.intercept);
    };
    switch (m_head.type) {
        case Type::Int8:
            return fill(std::int8_t());
        case Type::UInt8:
            return fill(std::uint8_t());
        case Type::Int16:
            return fill(std::int16_t());
        case Type::UInt16:
            return fill(std::uint16_t());
        case Type::Int32:
            return fill(std::int32_t());
        case Type::UInt32:
            return fill(std::uint32_t());
        case Type::Float:
            return fill(float());
        case Type::Double:
            return fill(double());
    }
}

}  // namespace xFileUtils
