/*
 * Checks that the mesh readers agree with one another and with the writers, mostly on one
 * tetrahedron of known volume. The first tests hand byte arrays to a loader through Read, take
 * good files from Formats and then spoil them. The later ones use MeshFolder, which puts real
 * files into a temporary folder, since textures, positions and job descriptions are found beside
 * the mesh. Shapes are mostly compared by volume, area and corner coordinates, as the files list
 * their corners in different orders.
 */
#include <gmock/gmock.h>
#include <vtkTransform.h>
#include <vtkUnsignedCharArray.h>

#include <QFile>
#include <QImage>
#include <QTemporaryDir>
#include <random>

#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/io/meshes/MeshLoaders.h"
#include "VexelCAD/io/meshes/MeshWriters.h"
#include "VexelCAD/io/meshes/pictures.h"
#include "VexelCAD/io/tests/shapes.h"

using testing::ElementsAre;
using testing::HasSubstr;
using namespace xFileUtils;

namespace {

Bytes AsBytes(const QByteArray& text) {
    return {text.data(), static_cast<std::size_t>(text.size())};
}

/// The tetrahedron in every text format, with a quad, comments, blank lines and Windows line ends here and there.
const QByteArray kStl =
    "solid 1 2 3\r\n facet normal 0 0 1\r\nouter loop\r\nvertex 0 0 0\r\n vertex 0 10 0\r\nvertex +1e1 0 "
    "0\r\nendloop\r\n"
    "endfacet\nfacet\nvertex 0 0 0\nvertex 10 0 0\nvertex 0 0 10.25\nendfacet\nfacet\nvertex 0 0 0\nvertex 0 0 10.25\n"
    "VERTEX 0 10 0\nendfacet\nfacet\nvertex 10 0 0\nvertex 0 10 0\nvertex 0 0 10.25\nendfacet\nendsolid";
// The fifth vertex belongs to no face and has to be dropped, since the tests expect four points.
// The faces mix plain, slashed and negative indices and a line continued with a backslash: counted
// back from five vertices, -5, -2 and -3 are 1, 4 and 3.
const QByteArray kObj =
    "# a\nv 0 0 0\nv 10 0 0\r\nv 0 10 0\nv 0 0 10.25 1\nv 9 9 9\nf 1 3 2\nf 1// 2//1 \\\n 4//7\nf -5/1 -2/2/3 -3\nf 2 "
    "3 4\n";
// The 7 that ends each face row is its red value and has to be skipped. The blank line before the
// faces is no row, and the last row has no line break.
const QByteArray kPly =
    "ply\nformat ascii 1.0\ncomment x\nelement vertex 4\nproperty float x\nproperty double y\nproperty float z\n"
    "element face 4\nproperty list uchar int vertex_index\nproperty uchar red\nend_header\n"
    "0 0 0\n10 0 0\n0 10 0\n0 0 10.25\n\n3 0 2 1 7\n3 0 1 3 7\n3 0 3 2 7\n3 1 2 3 7";
const QByteArray kOff =
    "OFF 4 4 0\n0 0 0\n10 0 0\n# c\n0 10 0\n0 0 10.25\n3 0 2 1\n3 0 1 3\n3 0 3 2 255 0 0\n3 1 2 3\n";

// Each value goes out with the size of its C++ type, so the types given to `put` must match the
// header: 12 bytes for a vertex, 13 for a face.
QByteArray BinaryPly(bool bigEndian) {
    QByteArray file = "ply\nformat binary_" + QByteArray(bigEndian ? "big" : "little") +
                      "_endian 1.0\nelement vertex 4\nproperty float x\nproperty float y\nproperty float z\n"
                      "element face 4\nproperty list uchar int vertex_indices\nend_header\n";
    const auto put = [&](auto value) {
        char bytes[sizeof value];
        std::memcpy(bytes, &value, sizeof value);
        // The machine's own order is taken as little endian. Each value is turned round by itself,
        // not the record as a whole.
        if (bigEndian) std::reverse(bytes, bytes + sizeof value);
        file.append(bytes, sizeof value);
    };
    const xPolyDataPtr mesh = Tetrahedron();
    for (const ml::vec3f& p : mesh->Points()) put(p.x), put(p.y), put(p.z);
    for (const auto& triangle : mesh->Triangles()) {
        // A char, so that the count takes one byte as the header's uchar says; a plain 3 would
        // take four.
        put('\3');
        for (const long long id : triangle) put(static_cast<int>(id));
    }
    return file;
}

Result<MeshFile> Read(const std::string& format, const QByteArray& file) {
    if (format == "stl") return LoadSTLFromStreamData(AsBytes(file));
    if (format == "obj") return LoadOBJFromStreamData(AsBytes(file), ".", true);
    if (format == "ply") return LoadPLYFromStreamData(AsBytes(file), ".", true);
    return LoadOFFFromStreamData(AsBytes(file));
}

// Good files, built at the first call and shared by two tests. The binary PLY files are built by
// hand, so that their reader isn't merely tested against the program's own writer.
const std::vector<std::pair<std::string, QByteArray>>& Formats() {
    static const std::vector<std::pair<std::string, QByteArray>> formats{
        {"stl", kStl},           {"stl", LoadSTLToStreamData(Tetrahedron().get())},
        {"obj", kObj},           {"ply", kPly},
        {"off", kOff},           {"ply", BinaryPly(false)},
        {"ply", BinaryPly(true)}};
    return formats;
}

TEST(MeshFiles, AllFormatsGiveTheSameMesh) {
    for (const auto& [format, file] : Formats()) {
        SCOPED_TRACE(format + ": " + file.left(60).toStdString());
        const auto read = Read(format, file);
        ASSERT_TRUE(read) << read.error().text;
        EXPECT_EQ(read->mesh->GetNumberOfPoints(), 4);
        EXPECT_EQ(read->mesh->GetNumberOfPolys(), 4);
        // Three edges meet at right angles in the origin, so the volume is 10 * 10 * 10.25 / 6,
        // about 170.83.
        EXPECT_NEAR(read->mesh->ComputeVolume(), 1025. / 6, 1e-3);
        // The last face ends in the top corner in each file. The lookup goes through the triangle,
        // since that point's id may differ.
        EXPECT_EQ(read->mesh->Points()[read->mesh->Triangles()[3][2]], ml::vec3f(0, 0, 10.25f));
    }
}

// Takes each byte of each file, changes it in three ways, and also cuts the file off before it. A
// loader may refuse the result, but what it accepts must have a triangle, and no corner id outside
// the point list.
TEST(MeshFiles, DamagedFilesAreRefusedOrGiveSoundMeshes) {
    for (const auto& [format, good] : Formats())
        for (int i = 0; i < good.size(); ++i)
            for (const char change : {'\x80', '\x04', '\x1f'}) {
                QByteArray bad = good;
                // 0x04 turns the digit 0 into 4 and 0x1f turns 1 into a decimal point, so some
                // damaged texts still hold valid numbers.
                bad[i] = static_cast<char>(bad[i] ^ change);
                for (const QByteArray& file : {bad, good.left(i)}) {
                    const auto read = Read(format, file);
                    if (!read) continue;
                    ASSERT_GT(read->mesh->GetNumberOfPolys(), 0);
                    for (const auto& triangle : read->mesh->Triangles())
                        for (const long long id : triangle)
                            ASSERT_TRUE(id >= 0 && id < read->mesh->GetNumberOfPoints()) << format << " " << i;
                }
            }
}

/// Large enough for several threads to check it.
TEST(MeshFiles, ALargeScanWithOneWrongNumberIsRefusedOrMended) {
    constexpr int kSide = 72, kTriangles = 2 * (kSide - 1) * (kSide - 1);
    QByteArray scan = "ply\nformat binary_little_endian 1.0\nelement vertex " + QByteArray::number(kSide * kSide) +
                      "\nproperty float x\nproperty float y\nproperty float z\nelement face " +
                      QByteArray::number(kTriangles) + "\nproperty list uchar int vertex_indices\nend_header\n";
    const auto put = [&](auto value) { scan.append(reinterpret_cast<const char*>(&value), sizeof value); };
    // Must be taken while the scan holds just its header. The coordinates start there, and the
    // triangles follow after 12 * 5184 = 62208 bytes.
    const int points = scan.size(), triangles = points + 12 * kSide * kSide;
    for (int i = 0; i < kSide * kSide; ++i) put(i % kSide * .1f), put(i / kSide * .1f), put(0.f);
    for (int i = 0; i < kTriangles; ++i) {
        // i / 2 is the square; a row has 71 squares but 72 points. For i = 142 it is square 71,
        // the first of the second row, with corner 1 * 72 + 0 = 72.
        const int corner = i / 2 / (kSide - 1) * kSide + i / 2 % (kSide - 1);
        // From a corner c, the even triangle is c, c + 1, c + 72 and the odd one c + 1, c + 73, c
        // + 72, so both turn the same way.
        put('\3'), put(corner + i % 2), put(corner + 1 + i % 2 * kSide), put(corner + kSide);
    }
    std::mt19937 random(1);
    for (int i = 0; i < 1000; ++i) {
        QByteArray damaged = scan;
        const int id = std::array{-1, kSide * kSide, 1 << 30}[i / 2 % 3];
        // Even rounds put this NaN into one coordinate. Odd rounds put the wrong id into a face: a
        // record has 13 bytes and starts with the one-byte count, so corner c of face t is at 13 *
        // t + 1 + 4 * c.
        const float place = std::nanf("");
        if (i % 2)
            std::memcpy(damaged.data() + triangles + random() % kTriangles * 13 + 1 + random() % 3 * 4, &id, 4);
        else
            std::memcpy(damaged.data() + points + random() % (3 * kSide * kSide) * 4, &place, 4);
        const auto read = Read("ply", damaged);
        // A wrong id refuses the file. A broken coordinate costs just its point and the triangles
        // around it.
        ASSERT_EQ(read.has_value(), i % 2 == 0) << i;
        if (!read) continue;
        EXPECT_EQ(read->mesh->GetNumberOfPoints(), kSide * kSide - 1) << i;
        EXPECT_TRUE(std::isfinite(read->mesh->ComputeArea())) << i;
    }
}

TEST(MeshFiles, LongTextsAreReadInPiecesThatFit) {
    // Triangle i lies in the plane x = i, so no two triangles share a point, and its x tells which
    // one it is.
    constexpr int count = 40000;
    QByteArray stl = "solid a\n", obj;
    for (int i = 0; i < count; ++i) {
        const QByteArray x = QByteArray::number(i);
        stl += "facet\nvertex " + x + " 0 0\nvertex " + x + " 1 0\nvertex " + x + " 0 1\nendfacet\n";
        // Negative indices count back from the vertices read so far in the whole file, and the
        // face runs over a line break. A piece that starts in between must not lose count.
        obj += "v " + x + " 0 0\nv " + x + " 1 0\nv " + x + " 0 1\nf -3 \\\n-2 -1\n";
    }
    for (const auto& [format, file] : {std::pair("stl", stl), {"obj", obj}}) {
        const auto read = Read(format, file);
        ASSERT_TRUE(read) << read.error().text;
        ASSERT_EQ(read->mesh->GetNumberOfPolys(), count);
        EXPECT_EQ(read->mesh->GetNumberOfPoints(), 3 * count);
        EXPECT_NEAR(read->mesh->ComputeArea(), count / 2., 1) << format;
        EXPECT_EQ(read->mesh->Points()[read->mesh->Triangles()[count - 7][1]], ml::vec3f(count - 7, 1, 0));
    }
    stl.replace("vertex 777 1 0\n", "");
    EXPECT_THAT(Read("stl", stl).error().text, HasSubstr("isn't a triangle"));
}

TEST(MeshFiles, PointsWithoutValidCoordinatesGo) {
    // Just the last facet has these two lines in a row, so one of four triangles is lost. 1e38
    // still fits a float, yet it counts as invalid like nan.
    for (const char* const broken : {"nan", "1e38"}) {
        const auto read =
            Read("stl", QByteArray(kStl).replace("vertex 10 0 0\nvertex 0 10 0",
                                                 QByteArray("vertex 10 0 0\nvertex ") + broken + " 10 0"));
        ASSERT_TRUE(read);
        EXPECT_TRUE(read->invalidPointsRemoved);
        EXPECT_EQ(read->mesh->GetNumberOfPolys(), 3);
    }
    // Without its third point the sole triangle goes, and a mesh with nothing left is refused.
    EXPECT_FALSE(Read("off", "OFF\n3 1 0\n0 0 0\n1 0 0\n0 inf 0\n3 0 1 2\n"));
}

TEST(MeshFiles, QuadsBecomeTwoTriangles) {
    const auto read = Read("obj", "v 0 0 0\nv 2 0 0\nv 2 2 0\nv 0 2 0\nf 1 2 3\nf 1 2 3 4\n");
    ASSERT_TRUE(read);
    EXPECT_EQ(read->mesh->GetNumberOfPolys(), 3);
    EXPECT_NEAR(read->mesh->ComputeArea(), 6, 1e-5);
}

std::vector<int> ColorOf(const MeshFile& file, int point) {
    vtkDataArray* const colors = file.mesh->GetPointData()->GetArray(xArrayNames::Colors);
    std::vector<int> values;
    for (int i = 0; colors && i < colors->GetNumberOfComponents(); ++i)
        values.push_back(static_cast<int>(colors->GetComponent(point, i)));
    return values;
}

TEST(MeshFiles, ColorsComeAsBytes) {
    const QByteArray faces = "f 1 2 3\n";
    // No value is above 1, so they are fractions: .5 * 255 = 127.5 is cut to 127.
    EXPECT_THAT(ColorOf(*Read("obj", "v 0 0 0 1 .5 0\nv 1 0 0 0 0 0\nv 0 1 0 0 0 0\n" + faces), 0),
                ElementsAre(255, 127, 0));
    // Values above 1 are bytes already: 300 and -4 are clamped to the range, and 12.9 is cut to
    // 12.
    EXPECT_THAT(ColorOf(*Read("obj", "v 0 0 0 300 12.9 -4\nv 1 0 0\nv 0 1 0\n" + faces), 0), ElementsAre(255, 12, 0));
    EXPECT_THAT(ColorOf(*Read("obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nusemtl 255, 128,0\n" + faces), 0),
                ElementsAre(255, 128, 0));
    // An OBJ file with the same colour at each point gets no colours at all; the PLY file below
    // keeps its uniform one.
    EXPECT_THAT(ColorOf(*Read("obj", "v 0 0 0 9 9 9\nv 1 0 0 9 9 9\nv 0 1 0 9 9 9\n" + faces), 0), ElementsAre());
    const QByteArray ply =
        "ply\nformat ascii 1.0\nelement vertex 3\nproperty float x\nproperty float y\nproperty float z\nproperty uchar "
        "red\n"
        "property uchar green\nproperty uchar blue\nproperty uchar alpha\nelement face 1\n"
        "property list uchar int vertex_indices\nend_header\n0 0 0 1 2 3 4\n1 0 0 1 2 3 4\n0 1 0 1 2 3 4\n3 0 1 2\n";
    EXPECT_THAT(ColorOf(*Read("ply", ply), 2), ElementsAre(1, 2, 3, 255));
}

TEST(MeshFiles, OnlyMetresAreScaled) {
    const QByteArray triangle = "v 0 0 0\nv 2 0 0\nv 0 2 0\nf 1 2 3\n";
    // Metres become millimetres, so the area grows by 1000 * 1000. The word alone, without a unit
    // before it, changes nothing.
    for (const auto& [comment, scale] : {std::pair("# Units: meters\n", 1e6),
                                         {"# unit=Meter\n", 1e6},
                                         {"# units: millimeters\n", 1.},
                                         {"# meter\n", 1.}}) {
        const auto read = Read("obj", comment + triangle);
        EXPECT_NEAR(read->mesh->ComputeArea(), 2 * scale, scale * 1e-3) << comment;
        // The scaling leaves the centre in place; done about the origin, it would move x = 1 to
        // 1000.
        EXPECT_NEAR(read->mesh->GetCenter()[0], 1, 1e-3);
    }
}

struct MeshFolder : testing::Test {
    // Replaces a file of the same name. The file is closed when the function returns, so whoever
    // reads the path finds the content on disk.
    QString Write(const QString& name, const QByteArray& content) {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
        return file.fileName();
    }
    QTemporaryDir folder;
};

TEST_F(MeshFolder, TexturesAreFoundAndPutSideBySide) {
    QImage(100, 50, QImage::Format_RGB32).save(folder.filePath("tex_01.png"));
    QImage(80, 60, QImage::Format_RGB32).save(folder.filePath("b.png"));
    // The picture was saved as tex_01.png, so the search must put up with the other spelling.
    Write("m.mtl", "newmtl A\nmap_Kd tex-01.png\nnewmtl B b\nmap_Kd b.png\n");
    const QString path = Write("M.OBJ",
                               "mtllib m.mtl\nv 0 0 0\nv 1 0 0\nv 0 1 0\nv 1 1 0\nvt 0 0\nvt 1 1\nvt 0 1\nusemtl A\n"
                               "f 1/1 2/2 3/3\nusemtl B b\nf 2/1 4/2 3/3\n");
    const auto read = ReadMeshFile(path, false);
    ASSERT_TRUE(read) << read.error().text;
    ASSERT_TRUE(read->texture);
    // Each picture gets a field as wide as the widest: 2 * 100 by the greater height, 60.
    EXPECT_THAT(std::span(read->texture->GetDimensions(), 3), ElementsAre(200, 60, 1));
    // Both triangles use points 2 and 3, but with different places in the joined texture, so these
    // two are doubled: 4 + 2 = 6.
    EXPECT_EQ(read->mesh->GetNumberOfPoints(), 6) << "the seam stays open";
    vtkDataArray* const places = read->mesh->GetPointData()->GetTCoords();
    const auto triangles = read->mesh->Triangles();
    // The right edge of the first picture lies at 99 / 199, about .4975, just short of the .5
    // where the second one starts.
    EXPECT_NEAR(places->GetComponent(triangles[0][1], 0), 99. / 199, 1e-6);
    EXPECT_NEAR(places->GetComponent(triangles[1][0], 0), .5, 1e-6);
    EXPECT_EQ(ReadMeshFile(path, true)->mesh->GetNumberOfPoints(), 4);

    ASSERT_TRUE(PLYWrite(folder.filePath("copy.ply"), read->mesh.get(), read->texture));
    const auto copy = ReadMeshFile(folder.filePath("copy.ply"));
    ASSERT_TRUE(copy && copy->texture);
    EXPECT_EQ(copy->texture->GetDimensions()[0], 200);
    EXPECT_EQ(copy->mesh->GetPointData()->GetTCoords()->GetComponent(1, 0), places->GetComponent(1, 0));
}

TEST_F(MeshFolder, FilesAreJoinedWhereTheirSideFilesPutThem) {
    const QString scan = Write("scan.STL", kStl),
                  other = Write("other.obj", "v 0 0 0 255 0 0\nv 1 0 0\nv 0 1 0\nf 1 2 3\n");
    // Found by the base name of the scan. Elements that are left out can't count as 0: this matrix
    // is accepted without r22, while r22 = 0 is refused below.
    Write("scan.pos", "<a><b><tras><r00>0</r00><r01>1</r01><r10>-1</r10><r11>0</r11><t0>5</t0></tras></b></a>");
    const auto imported = ImportMeshFiles({scan, other, Write("bad.ply", "ply\n"), folder.filePath("none.stl")});
    ASSERT_TRUE(imported && imported->content.mesh && imported->transform);
    EXPECT_EQ(imported->name, "scan");
    ASSERT_EQ(imported->failures.size(), 2u);
    EXPECT_THAT(imported->failures[0].text, HasSubstr("bad.ply can't be read: "));
    // The broken point takes one of the two triangles with it. The other is imported all the same,
    // and the loss is reported among the failures.
    const QString holed = Write("holed.obj", "v 0 0 0\nv 1 0 0\nv 0 1 0\nv nan 0 0\nf 1 2 3\nf 1 2 4\n");
    const auto partly = ImportMeshFiles({other, holed});
    ASSERT_TRUE(partly && partly->content.mesh && partly->failures.size() == 1);
    EXPECT_THAT(partly->failures[0].text, HasSubstr("holed.obj contained invalid points"));
    // The second file stays where its own coordinates are: its corner (1, 0, 0) too.
    const xPolyDataPtr& mesh = imported->content.mesh;
    // Triangles 0 to 3 are the scan's, so number 4 is the second file's. The scan's transform
    // holds for the joined mesh, so the second file's points must be stored in such a way that it
    // brings them back to their own place.
    const ml::vec3f corner = mesh->Points()[mesh->Triangles()[4][1]];
    double place[3]{corner.x, corner.y, corner.z};
    imported->transform->TransformPoint(place, place);
    EXPECT_NEAR(place[0], 1, 1e-5);
    EXPECT_NEAR(place[1], 0, 1e-5);
    EXPECT_THAT(ColorOf(imported->content, 0), ElementsAre(255, 255, 255)) << "the part without colours";
    // The first matrix flattens z and has no inverse; the second has no valid shift. The scan then
    // comes without a transform.
    for (const char* const flat : {"<tras><r22>0</r22></tras>", "<tras><t0>nan</t0></tras>"}) {
        Write("scan.pos", flat);
        EXPECT_FALSE(ImportMeshFiles({scan})->transform) << flat;
    }
}

TEST_F(MeshFolder, WhatIsWrittenIsReadBack) {
    xPolyDataPtr mesh = Tetrahedron();
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetName(xArrayNames::Colors);
    colors->SetNumberOfComponents(3);
    // Red is the number of the point, so the colours also show whether the order of the points is
    // kept.
    for (int i = 0; i < 4; ++i) colors->InsertNextTuple3(i, 100, 200);
    mesh->GetPointData()->AddArray(colors);
    const auto write = [&](const QString& path) {
        const QString suffix = QFileInfo(path).suffix();
        if (suffix == "stl") return STLWrite(path, mesh.get());
        if (suffix == "estl") return ESTLWrite(path, mesh.get());
        if (suffix == "obj") return OBJWrite(path, mesh.get());
        if (suffix == "off") return OFFWrite(path, mesh.get());
        if (suffix == "x3d") return X3DWrite(path, mesh.get());
        if (suffix == "ply") return PLYWrite(path, mesh.get(), nullptr);
        // Of these formats, the ones ending in c carry the colours.
        return PolyDataWrite(path, mesh.get(), suffix.endsWith('c'));
    };
    for (const char* suffix : {"stl", "estl", "obj", "off", "x3d", "ply", "xpd", "expd", "xpdc", "expdc"}) {
        const QString path = folder.filePath("a.") + suffix;
        ASSERT_TRUE(write(path)) << suffix;
        const auto read = ReadMeshFile(path);
        ASSERT_TRUE(read) << read.error().text;
        EXPECT_NEAR(read->mesh->ComputeVolume(), 1025. / 6, 1e-3) << suffix;
        const QString name(suffix);
        std::vector<int> color{2, 100, 200};
        if (name.endsWith("stl") || name.endsWith("pd")) color.clear();
        EXPECT_EQ(ColorOf(*read, 2), color) << suffix;
    }
    EXPECT_FALSE(STLWrite(folder.filePath("no/folder.stl"), mesh.get()));
}

TEST_F(MeshFolder, PicturesStandWhereTheyWereTakenFrom) {
    const QString path = folder.filePath("face.png");
    QImage picture(300, 150, QImage::Format_RGB32);
    picture.fill(Qt::red);
    picture.setPixelColor(299, 0, Qt::blue);
    picture.save(path);
    constexpr double width = 300 * 25.4 / 72, height = 150 * 25.4 / 72;
    // Where the last point, the upper right corner of the picture, has to lie. At 25.4 / 72 for a
    // pixel the picture is about 105.83 by 52.92. Left and right run along y in opposite
    // directions.
    const std::pair<PictureSide, std::array<double, 3>> sides[]{{PictureSide::Front, {width, 0, height}},
                                                                {PictureSide::Top, {width, height, 0}},
                                                                {PictureSide::Left, {0, width, height}},
                                                                {PictureSide::Right, {0, -width, height}}};
    for (const auto& [side, corner] : sides) {
        const auto file = ReadPictureFile(path, side);
        ASSERT_TRUE(file);
        ASSERT_EQ(file->mesh->GetNumberOfPoints(), 101 * 51);
        for (int axis = 0; axis < 3; ++axis) EXPECT_NEAR(file->mesh->GetPoint(101 * 51 - 1)[axis], corner[axis], 1e-3);
        EXPECT_EQ(file->mesh->GetPointData()->GetTCoords()->GetComponent(101 * 51 - 1, 1), 1);
        // QImage counts rows from the top and VTK from the bottom, so row 0 becomes row 149.
        EXPECT_EQ(file->texture->GetScalarComponentAsDouble(299, 149, 0, 2), 255) << "the upper right pixel is blue";
    }
    EXPECT_FALSE(ReadPictureFile(Write("bad.heic", "heic"), PictureSide::Front));
}

TEST_F(MeshFolder, PointListsTakeWhatTablesHold) {
    vtkNew<vtkPoints> points;
    ASSERT_TRUE(TXTPointsLoad(Write("a.TXT", "x,y,z\r\n\"1\", 2 ,3,4\n1;2;3\n5,6\n0,0,0\n"), points));
    ASSERT_EQ(points->GetNumberOfPoints(), 2) << "the curve is closed";
    EXPECT_THAT(std::span(points->GetPoint(1), 3), ElementsAre(1, 2, 3));
    EXPECT_FALSE(TXTPointsLoad(Write("a.csv", "1,2,3"), points));
}

TEST_F(MeshFolder, JobDescriptionsBelongToTheFilesThatTheyName) {
    const QString upper = Write("upper.stl", kStl);
    Write("a.cam5", "<Attachments>\nother.stl\n</Attachments>");
    // The entry has a folder and a capital letter that upper.stl lacks, so just the file name
    // counts, in either case.
    Write("b.CAM5", "job <Attachments>\r\n C/Upper.stl\r\n</Attachments>");
    EXPECT_TRUE(LoadCAM5File({upper}).startsWith("job"));
    EXPECT_EQ(LoadCAM5File({folder.filePath("x.stl")}), "");
}

}  // namespace
