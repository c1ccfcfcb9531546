/*
 * Writes a volume with one value a voxel as MetaImage, NIfTI or NRRD. Each writer first gets the
 * format's name for the voxel type from KindOf, which also turns down what the heads here can't
 * describe, then builds its head and hands it with the voxels to WriteFile. Voxels only lends the
 * volume's own memory, so the volume must stay unchanged until the writer returns. NIfTI packs
 * head and voxels into one gzip stream, NRRD packs the voxels behind a plain head, and MetaImage
 * leaves them unpacked in a file of their own.
 */
#include "VexelCAD/io/volumes/VolumeWriters.h"

#include <vtkImageData.h>
#include <zlib.h>

#include <QFile>
#include <algorithm>
#include <vector>

#include "foundation/files/WriteFile.h"

namespace xFileUtils {
namespace {

/// A type of voxels as the formats call it.
struct Kind {
    int type;
    const char *meta, *nrrd;
    short nifti;
};
// Both char types go out as signed. A type without a row here is refused by all three writers, so
// a new row needs a name for each format.
constexpr Kind kinds[]{{VTK_SIGNED_CHAR, "MET_CHAR", "int8", 256},        {VTK_CHAR, "MET_CHAR", "int8", 256},
                       {VTK_UNSIGNED_CHAR, "MET_UCHAR", "uint8", 2},      {VTK_SHORT, "MET_SHORT", "int16", 4},
                       {VTK_UNSIGNED_SHORT, "MET_USHORT", "uint16", 512}, {VTK_INT, "MET_INT", "int32", 8},
                       {VTK_UNSIGNED_INT, "MET_UINT", "uint32", 768},     {VTK_FLOAT, "MET_FLOAT", "float", 16},
                       {VTK_DOUBLE, "MET_DOUBLE", "double", 64}};

Result<Kind> KindOf(vtkImageData* volume) {
    const auto* const kind = std::ranges::find(kinds, volume->GetScalarType(), &Kind::type);
    if (volume->GetNumberOfPoints() == 0) return Fail(Failure::Kind::BadInput, "The volume is empty.");
    // Voxels multiplies the points by the size of a single scalar, so with more components it
    // would cover only part of the memory.
    if (kind == std::end(kinds) || volume->GetNumberOfScalarComponents() != 1)
        return Fail(Failure::Kind::BadInput, "Volumes of this kind can't be written.");
    return *kind;
}

std::span<const char> Voxels(vtkImageData* volume) {
    return {static_cast<const char*>(volume->GetScalarPointer()),
            static_cast<std::size_t>(volume->GetNumberOfPoints()) * volume->GetScalarSize()};
}

QString Join(const auto& numbers) {
    // 17 significant digits give back the same double when read again: 0.1 is written as
    // 0.10000000000000001.
    return QString("%1 %2 %3").arg(numbers[0], 0, 'g', 17).arg(numbers[1], 0, 'g', 17).arg(numbers[2], 0, 'g', 17);
}

QString JoinSize(const int* size) {
    return QString("%1 %2 %3").arg(size[0]).arg(size[1]).arg(size[2]);
}

/// All pieces one after the other, packed.
Result<std::vector<char>> Gzip(std::initializer_list<std::span<const char>> pieces) {
    z_stream stream{};
    // Adding 16 to the window bits makes zlib write a gzip head and tail instead of its own.
    constexpr int Quick = 3, GzipHead = 15 + 16, Memory = 8;
    if (deflateInit2(&stream, Quick, Z_DEFLATED, GzipHead, Memory, Z_DEFAULT_STRATEGY) != Z_OK)
        return Fail(Failure::Kind::Io, "There isn't enough memory to pack the volume.");
    std::vector<char> packed;
    // Uses up the input set in the stream. Each round adds a megabyte of room and cuts off what
    // deflate left unused. A round that fills its room exactly may have left output behind, so
    // another one follows.
    const auto pack = [&](int flush) {
        constexpr std::size_t Room = 1 << 20;
        do {
            const std::size_t before = packed.size();
            packed.resize(before + Room);
            stream.next_out = reinterpret_cast<Bytef*>(packed.data() + before);
            stream.avail_out = Room;
            deflate(&stream, flush);
            packed.resize(packed.size() - stream.avail_out);
        } while (stream.avail_out == 0);
    };
    for (std::span<const char> piece : pieces)
        while (!piece.empty()) {
            // zlib counts its input in an unsigned int, which a big volume can exceed. A piece of
            // 2.5 GiB goes in as 1, 1 and 0.5 GiB.
            const std::size_t part = std::min<std::size_t>(piece.size(), 1u << 30);
            stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(piece.data()));
            stream.avail_in = static_cast<uInt>(part);
            pack(Z_NO_FLUSH);
            piece = piece.subspan(part);
        }
    // Until now zlib may have held back input. Finishing flushes it and adds the checksum and
    // length that end a gzip file.
    pack(Z_FINISH);
    deflateEnd(&stream);
    return packed;
}

}  // namespace

Status MHDWrite(const QString& folder, const QString& name, vtkImageData* volume) {
    const auto kind = KindOf(volume);
    if (!kind) return tl::unexpected(kind.error());
    const QByteArray head =
        QString(
            "ObjectType = Image\nNDims = 3\nBinaryData = True\nBinaryDataByteOrderMSB = False\n"
            "CompressedData = False\nTransformMatrix = 1 0 0 0 1 0 0 0 1\nOffset = %1\n"
            "ElementSpacing = %2\nDimSize = %3\nElementType = %4\nElementDataFile = ")
            .arg(Join(volume->GetOrigin()), Join(volume->GetSpacing()), JoinSize(volume->GetDimensions()), kind->meta)
            .toUtf8() +
        name.toUtf8() + ".raw\n";
    const QString path = folder + '/' + name;
    // The voxels go first, so that a new head is written only once the voxels it names are there.
    if (const Status written = WriteFile(path + ".raw", Voxels(volume)); !written) return written;
    const Status written = WriteFile(path + ".mhd", std::span<const char>(head.data(), head.size()));
    if (!written) QFile::remove(path + ".raw");  // an older head would describe it wrongly
    return written;
}

Status NIFTIWrite(const QString& folder, const QString& name, vtkImageData* volume) {
    const auto kind = KindOf(volume);
    if (!kind) return tl::unexpected(kind.error());
    // The four bytes between head and voxels stay zero, which tells readers that no extensions
    // follow.
    constexpr int HeadSize = 348, Start = 352;
    std::array<char, Start> head{};
    // The type of the value decides how many bytes are written, so each call has to pass exactly
    // the type that the format has at that place, as in short(3).
    const auto put = [&](int at, auto value) {
        std::copy_n(reinterpret_cast<const char*>(&value), sizeof value, head.begin() + at);
    };
    const auto number = [&](int at, double value) { put(at, static_cast<float>(value)); };
    put(0, HeadSize);
    put(40, short(3));
    put(70, kind->nifti);
    put(72, static_cast<short>(8 * volume->GetScalarSize()));
    number(76, 1);
    number(108, Start);
    number(112, 1);
    constexpr char Millimetres = 2;
    put(123, Millimetres);
    constexpr short Scanner = 1;
    // One code is for the quaternion and offsets from 256 on, the other for the matrix from 280
    // on. Both describe the same placement and have to be changed together.
    put(252, Scanner);
    put(254, Scanner);
    number(264, 1);  // half a turn about the third axis: the format looks to the right and to the front
    // The first two axes change sign, the third doesn't. With a spacing of 0.5 and an origin of 10
    // along the first axis, voxel 4 lies at 12 in the volume, and the matrix puts it at -0.5 * 4 -
    // 10 = -12. Steps of 20 bytes walk down the diagonal of the matrix, steps of 16 down its last
    // column.
    for (int axis = 0; axis < 3; ++axis) {
        const double side = axis < 2 ? -1 : 1;
        put(42 + 2 * axis, static_cast<short>(volume->GetDimensions()[axis]));
        number(80 + 4 * axis, volume->GetSpacing()[axis]);
        number(268 + 4 * axis, side * volume->GetOrigin()[axis]);
        number(280 + 20 * axis, side * volume->GetSpacing()[axis]);
        number(292 + 16 * axis, side * volume->GetOrigin()[axis]);
    }
    // The dimensions beyond the third count as one, so they don't change the number of voxels.
    for (int i = 3; i < 7; ++i) put(42 + 2 * i, short(1));
    std::ranges::copy(std::string_view("n+1"), head.begin() + 344);
    const auto packed = Gzip({head, Voxels(volume)});
    if (!packed) return tl::unexpected(packed.error());
    return WriteFile(folder + '/' + name + ".nii.gz", *packed);
}

Status NRRDWrite(const QString& folder, const QString& name, vtkImageData* volume) {
    const auto kind = KindOf(volume);
    if (!kind) return tl::unexpected(kind.error());
    const double* const spacing = volume->GetSpacing();
    // The way from one voxel to the next along an axis: a spacing of 0.5 along the second gives
    // (0,0.5,0). No signs change as in NIFTIWrite, since the head names the space the volume
    // already uses.
    const auto step = [&](int axis) {
        std::array<double, 3> along{};
        along[axis] = spacing[axis];
        return '(' + Join(along).replace(' ', ',') + ')';
    };
    // The empty line at the end closes the head; the packed voxels have to start right behind it.
    const QByteArray head =
        QString(
            "NRRD0004\ntype: %1\ndimension: 3\nspace: left-posterior-superior\nsizes: %2\n"
            "space directions: %3\nkinds: domain domain domain\nendian: little\n"
            "encoding: gzip\nspace origin: (%4)\n\n")
            .arg(kind->nrrd, JoinSize(volume->GetDimensions()), step(0) + ' ' + step(1) + ' ' + step(2),
                 Join(volume->GetOrigin()).replace(' ', ','))
            .toUtf8();
    const auto packed = Gzip({Voxels(volume)});
    if (!packed) return tl::unexpected(packed.error());
    // These are only views of head and packed, which both have to live until WriteFile is done.
    const std::span<const char> pieces[]{{head.data(), static_cast<std::size_t>(head.size())}, *packed};
    return WriteFile(folder + '/' + name + ".nrrd", pieces);
}

}  // namespace xFileUtils
