/*
 * Turns a mesh into STL, OBJ, OFF, PLY, the enciphered kinds or the program's own form, builds the
 * bytes in memory and gives them to WriteFile. The functions named with Write at the end first ask
 * Refuse, so their later steps can count on points and triangles. Text is made by AddLines as a
 * list of pieces that are written one after the other, while PLY records have a fixed size and are
 * filled in place. A texture's picture is written before the mesh file, so a failure there leaves
 * the mesh file untouched. FilesWritten repeats the naming of OBJWrite and PLYWrite and has to
 * change with them.
 */
#include "VexelCAD/io/meshes/MeshWriters.h"

#include <vtkUnsignedCharArray.h>

#include <QBuffer>
#include <QFileInfo>
#include <QImage>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/io/meshes/enciphered.h"
#include "VexelCAD/library/ml/parallel.h"
#include "foundation/archive/xCompressionLibrary.h"
#include "foundation/crypto/CryptoUtil.h"
#include "foundation/files/WriteFile.h"

namespace xFileUtils {
namespace {

// An empty Status means success here; callers hand a failure back as it is.
Status Refuse(xPolyData* mesh) {
    if (mesh->HasPointsPolys()) return {};
    return Fail(Failure::Kind::BadInput, "The mesh is empty.");
}

/// Appends a line for each of `count` elements to the text, in pieces made at the same time.
template <class Format>
void AddLines(std::vector<std::string>& text, long count, Format&& format) {
    // Each piece is a string of its own, so threads never append to the same one, and their order
    // in the list keeps the lines in order.
    constexpr long kPiece = 1 << 14;
    const std::size_t before = text.size();
    // Rounded up: 20000 lines make 2 pieces, of 16384 and 3616 lines, and a count of 0 adds none.
    // The list gets its full size before the loop, because growing it there would move the strings
    // that other threads fill.
    text.resize(before + static_cast<std::size_t>((count + kPiece - 1) / kPiece));
    ml::alg::parallel_for(
        static_cast<long>(text.size() - before),
        [&](long piece) {
            // The length that `format` returns is appended unchecked, so a line with its closing
            // zero has to fit in here.
            char line[200];
            std::string& out = text[before + piece];
            for (long i = piece * kPiece; i < std::min(count, (piece + 1) * kPiece); ++i)
                out.append(line, static_cast<std::size_t>(format(i, line, sizeof line)));
        },
        1);
}

// The properties must stand in the order in which MakePly lays out a record: position, then place
// in the texture or colour bytes. `colors` is the number of colour bytes a point has, at most the
// four that have names here.
std::string PlyHeader(xPolyData* mesh, const QString& texture, int colors) {
    std::string header = "ply\nformat binary_little_endian 1.0\n";
    if (!texture.isEmpty()) header += "comment TextureFile " + texture.toStdString() + "\n";
    header += "element vertex " + std::to_string(mesh->GetNumberOfPoints()) + "\n";
    for (const char* axis : {"x", "y", "z"}) header += std::string("property float ") + axis + "\n";
    if (!texture.isEmpty()) header += "property float u\nproperty float v\n";
    constexpr const char* channels[]{"red", "green", "blue", "alpha"};
    for (int i = 0; i < colors; ++i) header += std::string("property uchar ") + channels[i] + "\n";
    // A face is one byte for the number of corners and three ints, which gives the 13 bytes that
    // MakePly reckons with.
    return header + "element face " + std::to_string(mesh->GetNumberOfPolys()) +
           "\nproperty list uchar int vertex_indices\nend_header\n";
}

// Gives a null picture for pixels other than RGB or RGBA bytes; saving that fails, which is how
// WriteTexture notices.
QImage ToPicture(vtkImageData* image) {
    const int* const size = image->GetDimensions();
    const int components = image->GetNumberOfScalarComponents();
    if (image->GetScalarType() != VTK_UNSIGNED_CHAR || (components != 3 && components != 4)) return {};
    // The length of a row is passed because QImage otherwise expects rows padded to 4 bytes: 5 RGB
    // pixels take 15 bytes here, not 16. VTK begins with the bottom row and QImage with the top
    // one, hence the flip.
    return QImage(static_cast<const uchar*>(image->GetScalarPointer()), size[0], size[1], components * size[0],
                  components == 4 ? QImage::Format_RGBA8888 : QImage::Format_RGB888)
        .mirrored();
}

}  // namespace

Status STLWrite(const QString& path, xPolyData* mesh) {
    if (Status refused = Refuse(mesh); !refused) return refused;
    const QByteArray bytes = LoadSTLToStreamData(mesh);
    // Refuse has already turned away an empty mesh, so no bytes means that the conversion gave up.
    if (bytes.isEmpty()) return Fail(Failure::Kind::BadInput, "The mesh is too large for an STL file.");
    return WriteFile(path, bytes);
}

Status ESTLWrite(const QString& path, xPolyData* mesh) {
    if (Status refused = Refuse(mesh); !refused) return refused;
    const QByteArray bytes = LoadSTLToStreamData(mesh);
    // The bytes are checked only afterwards, so a failed conversion and a failed encryption end in
    // the same failure.
    const auto secret = CryptoUtil::encryptBytesAes256(
        reinterpret_cast<const unsigned char*>(bytes.data()), static_cast<unsigned long>(bytes.size()),
        CryptoUtil::GetCADESTLEncryptionPassword(), CryptoUtil::GetCADEncryptionAlgorithm());
    if (bytes.isEmpty() || !secret) return Fail(Failure::Kind::Internal, "The mesh can't be enciphered.");
    return WriteFile(path, std::span(reinterpret_cast<const char*>(secret->data()), secret->size()));
}

namespace {

// Null unless there are at least three bytes a point, since callers read c[0] to c[2]. They step
// by the array's real number of components, so RGBA works too and its alpha is passed over.
vtkUnsignedCharArray* ColorsOf(xPolyData* mesh) {
    auto* const colors = vtkArrayDownCast<vtkUnsignedCharArray>(mesh->GetPointData()->GetArray(xArrayNames::Colors));
    return colors && colors->GetNumberOfComponents() >= 3 ? colors : nullptr;
}

/// Rounded up, so that readers which cut off find the byte again.
double Fraction(unsigned char byte) {
    // Byte 1 is 0.0039215..., written as 0.003922; times 255 that is 1.0001, which cuts off to 1.
    // Rounded down to 0.003921 it would come back as 0.
    return std::ceil(byte / 255. * 1e6) / 1e6;
}

// The head comes first and must end its own lines. Normals and texture coordinates are read by
// point number, so their arrays need an entry for each point.
std::vector<std::string> ObjText(xPolyData* mesh, const std::string& head, bool withColors) {
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    vtkUnsignedCharArray* const colors = withColors ? ColorsOf(mesh) : nullptr;
    std::vector<std::string> text{head};
    AddLines(text, static_cast<long>(points.size()), [&](long i, char* line, std::size_t size) {
        const ml::vec3d p(points[i]);
        if (!colors) return std::snprintf(line, size, "v %f %f %f\n", p.x, p.y, p.z);
        const unsigned char* const c = colors->GetPointer(colors->GetNumberOfComponents() * i);
        return std::snprintf(line, size, "v %f %f %f %f %f %f\n", p.x, p.y, p.z, Fraction(c[0]), Fraction(c[1]),
                             Fraction(c[2]));
    });
    // A missing array adds no lines. Components that the array lacks are written as 0, and the
    // format for `vt` ignores the third value.
    const auto add = [&](const char* format, vtkDataArray* array) {
        if (!array) return;
        AddLines(text, static_cast<long>(points.size()), [&](long i, char* line, std::size_t size) {
            double values[3]{};
            for (int k = 0; k < std::min(3, array->GetNumberOfComponents()); ++k) values[k] = array->GetComponent(i, k);
            return std::snprintf(line, size, format, values[0], values[1], values[2]);
        });
    };
    add("vn %f %f %f\n", mesh->GetPointData()->GetNormals());
    add("vt %f %f\n", mesh->GetPointData()->GetTCoords());
    AddLines(text, static_cast<long>(triangles.size()), [&](long i, char* line, std::size_t size) {
        // OBJ counts from 1. Points, texture coordinates and normals are written in the same
        // order, so one number serves for all three: triangle 0 1 2 becomes "f 1/1/1 2/2/2 3/3/3".
        const long long a = triangles[i][0] + 1, b = triangles[i][1] + 1, c = triangles[i][2] + 1;
        return std::snprintf(line, size, "f %lld/%lld/%lld %lld/%lld/%lld %lld/%lld/%lld\n", a, a, a, b, b, b, c, c, c);
    });
    return text;
}

// Passes views of the pieces instead of joining them; the strings must live until WriteFile
// returns.
Status WriteText(const QString& path, const std::vector<std::string>& text) {
    return WriteFile(path, std::vector<std::span<const char>>(text.begin(), text.end()));
}

// The JPEG is made in memory first, so a picture that can't be encoded never touches the file.
Status WriteTexture(const QString& path, vtkImageData* texture) {
    constexpr int kQuality = 95;
    QBuffer picture;
    if (!picture.open(QBuffer::WriteOnly) || !ToPicture(texture).save(&picture, "JPG", kQuality))
        return Fail(Failure::Kind::BadInput, "The texture can't be saved.");
    const QByteArray& bytes = picture.data();
    return WriteFile(path, bytes);
}

}  // namespace

Status OBJWrite(const QString& path, xPolyData* mesh, vtkImageData* texture) {
    if (Status refused = Refuse(mesh); !refused) return refused;
    // A texture is of use only with texture coordinates; without either, one file with the points'
    // colours is written.
    if (!texture || !mesh->GetPointData()->GetTCoords()) return WriteText(path, ObjText(mesh, {}, true));
    const QFileInfo info(path);
    // Only the last suffix goes: "part.v2.obj" gives "part.v2.jpg" and "part.v2.mtl".
    const QString stem = info.path() + "/" + info.completeBaseName();
    const std::string name = info.completeBaseName().toStdString();
    // Picture, material, mesh: each file is written after the one it names, so a new OBJ never
    // refers to a material that failed to be written.
    if (Status written = WriteTexture(stem + ".jpg", texture); !written) return written;
    const std::string material = "newmtl material0\nKa 1 1 1\nKd 1 1 1\nmap_Kd " + name + ".jpg\n";
    if (Status written = WriteFile(stem + ".mtl", std::span(material)); !written) return written;
    return WriteText(path, ObjText(mesh, "mtllib " + name + ".mtl\nusemtl material0\n", false));
}

Status OFFWrite(const QString& path, xPolyData* mesh) {
    if (Status refused = Refuse(mesh); !refused) return refused;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    vtkUnsignedCharArray* const colors = ColorsOf(mesh);
    // The three numbers are points, faces and edges; the edges are put down as 0. The first word
    // tells readers whether colours follow the coordinates.
    std::vector<std::string> text{(colors ? "COFF\n" : "OFF\n") + std::to_string(points.size()) + " " +
                                  std::to_string(triangles.size()) + " 0\n"};
    AddLines(text, static_cast<long>(points.size()), [&](long i, char* line, std::size_t size) {
        const ml::vec3d p(points[i]);
        if (!colors) return std::snprintf(line, size, "%f %f %f\n", p.x, p.y, p.z);
        const unsigned char* const c = colors->GetPointer(colors->GetNumberOfComponents() * i);
        return std::snprintf(line, size, "%f %f %f %d %d %d 255\n", p.x, p.y, p.z, c[0], c[1], c[2]);
    });
    AddLines(text, static_cast<long>(triangles.size()), [&](long i, char* line, std::size_t size) {
        // Unlike OBJ, OFF counts from 0, and each face starts with its number of corners: "3 0 1
        // 2".
        return std::snprintf(line, size, "3 %lld %lld %lld\n", triangles[i][0], triangles[i][1], triangles[i][2]);
    });
    return WriteText(path, text);
}

Status X3DWrite(const QString& path, xPolyData* mesh) {
    if (Status refused = Refuse(mesh); !refused) return refused;
    std::string text;
    // The container is enciphered from one continuous text, so the pieces are joined here.
    for (const std::string& piece : ObjText(mesh, {}, true)) text += piece;
    const std::vector<char> container = MakeX3dContainer(text);
    if (container.empty()) return Fail(Failure::Kind::Internal, "The mesh can't be enciphered.");
    return WriteFile(path, container);
}

namespace {

// Parts gives views into this object, so it has to outlive their use.
struct PlyFile {
    std::string header;
    ml::buffer<char> vertices, faces;
    std::array<std::span<const char>, 3> Parts() const { return {header, vertices, faces}; }
};

/// With the points' places in a texture, or else with their colours.
PlyFile MakePly(xPolyData* mesh, vtkDataArray* places, const QString& texture) {
    // A point has either texture places or colours, never both, which is why both can start at
    // byte 12 of the record.
    auto* const colors =
        places ? nullptr : vtkArrayDownCast<vtkUnsignedCharArray>(mesh->GetPointData()->GetArray(xArrayNames::Colors));
    const std::size_t colorBytes = colors ? static_cast<std::size_t>(colors->GetNumberOfComponents()) : 0;
    // 12 bytes for a bare point, 20 with a place in the texture, 15 with RGB and 16 with RGBA
    // colours.
    const std::size_t record = 12 + (places ? 8 : 0) + colorBytes;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    PlyFile file{PlyHeader(mesh, texture, static_cast<int>(colorBytes)), ml::buffer<char>(record * points.size()),
                 ml::buffer<char>(13 * triangles.size())};
    // Each point's offset follows from its number alone, so threads write to separate bytes and
    // need no lock. Coordinates are copied as they lie in memory, which fits the header on a
    // little-endian machine.
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        char* const at = file.vertices.data() + record * static_cast<std::size_t>(i);
        std::memcpy(at, &points[i], 12);
        if (places) {
            const std::array place{static_cast<float>(places->GetComponent(i, 0)),
                                   static_cast<float>(places->GetComponent(i, 1))};
            std::memcpy(at + 12, &place, sizeof place);
        }
        // GetPointer counts single values, not points, hence the factor.
        if (colors) std::memcpy(at + 12, colors->GetPointer(i * static_cast<long>(colorBytes)), colorBytes);
    });
    ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
        char* const at = file.faces.data() + 13 * i;
        *at = 3;
        // The header declares 32-bit indices. They are copied with memcpy because records of 13
        // bytes leave them unaligned.
        const std::array ids{static_cast<int>(triangles[i][0]), static_cast<int>(triangles[i][1]),
                             static_cast<int>(triangles[i][2])};
        std::memcpy(at + 1, &ids, sizeof ids);
    });
    return file;
}

}  // namespace

// Doesn't ask Refuse, and a texture is never named; the points' colours go in when there are any.
QByteArray LoadPLYToStreamData(xPolyData* mesh) {
    const PlyFile file = MakePly(mesh, nullptr, {});
    QByteArray bytes;
    for (const std::span<const char> part : file.Parts()) bytes.append(part.data(), static_cast<int>(part.size()));
    return bytes;
}

Status PLYWrite(const QString& path, xPolyData* mesh, vtkImageData* texture) {
    if (Status refused = Refuse(mesh); !refused) return refused;
    const QFileInfo info(path);
    const QString stem = info.path() + "/" + info.completeBaseName();
    // Without texture coordinates the texture is ignored and the colours are written. The
    // picture's name is passed on only together with the places, so that the header and the
    // records agree.
    vtkDataArray* const places = texture ? mesh->GetPointData()->GetTCoords() : nullptr;
    const PlyFile file = MakePly(mesh, places, places ? info.completeBaseName() + ".jpg" : QString());
    if (places) {
        if (Status written = WriteTexture(stem + ".jpg", texture); !written) return written;
    }
    return WriteFile(stem + ".ply", file.Parts());
}

// `textured` should follow the writers' own condition, a texture and texture coordinates.
// "out/part.obj" then gives part.obj, part.jpg and part.mtl in "out", while "out/part.PLY" gives
// part.ply and part.jpg.
QStringList FilesWritten(const QString& path, bool textured) {
    const QFileInfo info(path);
    const QString stem = info.path() + "/" + info.completeBaseName(), suffix = info.suffix().toLower();
    QStringList files{suffix == "ply" ? stem + ".ply" : path};
    if (textured && (suffix == "obj" || suffix == "ply")) files << stem + ".jpg";
    if (textured && suffix == "obj") files << stem + ".mtl";
    return files;
}

Status PolyDataWrite(const QString& path, xPolyData* mesh, bool withColors) {
    if (Status refused = Refuse(mesh); !refused) return refused;
    ml::buffer<char> block;
    LoadPolyDataToStreamData(block, mesh, withColors);
    // The suffix decides on compression alone, not on colours. ReadMeshFile expects colours in
    // .xpdc and .expdc and none in .xpd and .expd, so `withColors` has to match the name.
    if (!QFileInfo(path).suffix().startsWith("expd", Qt::CaseInsensitive)) return WriteFile(path, block);
    const auto& settings = xCompressionLibrary::DefaultConfiguration;
    const auto frame = xCompressionLibrary::Compress(std::as_bytes(std::span(block)), settings.level, settings.threads);
    return WriteFile(path, std::span(reinterpret_cast<const char*>(frame.data()), frame.size()));
}

}  // namespace xFileUtils
