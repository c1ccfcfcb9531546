/*
 * Checks that a project, a description in XML and a binary file of blocks, is saved and loaded as
 * a matching pair. The Add calls of a saver append blocks and return ids, by which a loader finds
 * them again; AddProject sets the description, and Close finishes the pair. The tests then damage
 * the binary file, let a save fail, copy projects between plain and compressed form, and carry
 * unknown elements through several saves. The last test needs no files and checks the XML helpers
 * alone.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <vtkDoubleArray.h>
#include <vtkTransform.h>

#include <QDomDocument>
#include <QFile>
#include <QTemporaryDir>
#include <csignal>

#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/io/tests/shapes.h"

using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

constexpr TMode kMode = TMode::CAD_RECONSTRUCTION;

QByteArray Content(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

struct Projects : testing::Test {
    // The switch is static and outlives the test, so TearDown has to reset it. While it is off,
    // descriptions are written enciphered, and tests that look for plain text would fail.
    void SetUp() override { xSaveProject::SetDocumentExists(true); }
    void TearDown() override { xSaveProject::SetDocumentExists(false); }

    // Saves a project with a single block, which therefore has the id 0. A failure to open is
    // returned at once; later ones come from Close.
    Status Save(const QByteArray& xml, const QByteArray& bytes, bool compress = false, TMode mode = kMode) {
        xSaveProject project(folder.path(), "case", mode, compress);
        if (Status open = project.Open(); !open) return open;
        project.AddByteArray(bytes);
        project.AddProject(QByteArray(xml));
        return project.Close();
    }
    QTemporaryDir folder;
};

TEST_F(Projects, BlocksHaveTheirStatedSizesAndComeBack) {
    const xPolyDataPtr mesh = Tetrahedron(), empty = MakePolyData(), line = MakePolyData();
    vtkNew<vtkCellArray> cells;
    cells->InsertNextCell({0, 1, 2, 3});
    line->SetPoints(mesh->GetPoints());
    line->SetLines(cells);
    vtkNew<vtkPoints> fine;
    // Double on purpose: the block below has just 12 bytes for this point, so it is stored as
    // three floats.
    fine->SetDataTypeToDouble();
    fine->InsertNextPoint(1, 2, 3);
    vtkNew<vtkTransform> transform;
    transform->Scale(2, 3, 4);
    transform->RotateX(20);
    vtkNew<vtkDoubleArray> array;
    array->SetNumberOfComponents(2);
    array->InsertNextTuple2(5, 6);
    vtkNew<vtkImageData> volume;
    volume->SetDimensions(2, 3, 4);
    volume->SetSpacing(.1, .2, .3);
    volume->AllocateScalars(VTK_UNSIGNED_SHORT, 1);
    std::fill_n(static_cast<unsigned short*>(volume->GetScalarPointer()), 24, static_cast<unsigned short>(7));

    for (const bool compress : {false, true}) {
        xSaveProject out(folder.filePath("new/folder"), "case", kMode, compress);
        ASSERT_TRUE(out.Open());
        const std::array numbers{1., 2., 3., 4., 5.};
        // The braces matter: they make the calls run from left to right, so the blocks lie in the
        // file in this order.
        const std::vector<long long> ids{out.AddMesh(empty.get()),    out.AddMesh(mesh.get()),
                                         out.AddLines(line.get()),    out.AddPoints(fine),
                                         out.AddTransform(transform), out.AddDataArray(array),
                                         out.AddVolume(volume),       out.AddVolume(nullptr),
                                         out.AddString("Żuchwa"),     out.AddArray(numbers.data(), 5),
                                         out.AddByteArray("ab")};
        std::vector<long long> sizes;
        // An id is the offset of its block, so the difference of two neighbours is the size of the
        // first. The sizes are the same in both rounds, so ids count bytes before compression.
        for (std::size_t i = 1; i < ids.size(); ++i) sizes.push_back(ids[i] - ids[i - 1]);
        // Heads and contents. The mesh has 4 points of 12 bytes and 4 triangles of 32; the
        // transform is 16 doubles; the volume has 24 voxels of 2 bytes; the text has 6 characters
        // of 2 bytes. An empty mesh still has its head, but a null volume takes nothing, so it
        // shares its id with the next block.
        EXPECT_THAT(sizes,
                    ElementsAre(16, 16 + 48 + 128, 16 + 48 + 8 + 32, 8 + 12, 128, 16 + 16, 76 + 48, 0, 8 + 12, 48));
        out.AddProject("<a/>");
        ASSERT_TRUE(out.Close());

        xLoadProject in(folder.filePath("new/folder"), "case", kMode);
        ASSERT_TRUE(in.Open(false));
        EXPECT_TRUE(in.IsPairMatching());
        const xPolyDataPtr mesh2 = MakePolyData(), line2 = MakePolyData();
        vtkNew<vtkPoints> fine2;
        vtkNew<vtkTransform> transform2;
        vtkNew<vtkDoubleArray> array2;
        vtkNew<vtkImageData> volume2;
        QString text;
        QByteArray bytes;
        ASSERT_TRUE(in.LoadMesh(ids[1], mesh2.get()) && in.LoadLines(ids[2], line2.get()) &&
                    in.LoadPoints(ids[3], fine2) && in.LoadTransform(ids[4], transform2) &&
                    in.LoadDataArray(ids[5], array2) && in.LoadVolume(ids[6], volume2) && in.LoadString(ids[8], text) &&
                    in.LoadByteArray(ids[10], bytes));
        EXPECT_THAT(mesh2->Triangles(), ElementsAreArray(mesh->Triangles()));
        EXPECT_THAT(mesh2->Points(), ElementsAreArray(mesh->Points()));
        EXPECT_THAT(line2->Lines()[0], ElementsAre(0, 1, 2, 3));
        EXPECT_EQ(fine2->GetPoint(0)[2], 3);
        EXPECT_THAT(std::span(transform2->GetMatrix()->GetData(), 16),
                    ElementsAreArray(std::span(transform->GetMatrix()->GetData(), 16)));
        EXPECT_EQ(array2->GetComponent(0, 1), 6);
        EXPECT_EQ(volume2->GetSpacing()[2], .3);
        EXPECT_EQ(volume2->GetScalarComponentAsDouble(1, 2, 3, 0), 7);
        EXPECT_EQ(text, "Żuchwa");
        EXPECT_EQ(bytes, "ab");
        EXPECT_EQ(in.LoadArray(ids[9])->size(), 40u);
        // A negative id and one behind the start of the last block, where no mesh begins, must
        // fail rather than read something.
        EXPECT_FALSE(in.LoadMesh(-1, mesh2.get()) || in.LoadMesh(ids[10] + 10, mesh2.get()));
    }
}

TEST_F(Projects, EverythingDamagedIsRefusedOrHarmless) {
    const xPolyDataPtr mesh = Tetrahedron();
    for (const bool compress : {false, true}) {
        xSaveProject out(folder.path(), "case", kMode, compress);
        out.AddMesh(mesh.get());
        out.AddLines(mesh.get());
        out.AddProject("<a/>");
        ASSERT_TRUE(out.Close());
        const QByteArray good = Content(out.GetBinaryFileName());
        for (int i = 0; i < good.size(); i += 3) {
            QByteArray bad = good;
            // Turns all bits of one byte. Just the binary file is damaged, so the description
            // stays good and the loader has to notice it from the blocks.
            bad[i] = static_cast<char>(~bad[i]);
            QFile file(out.GetBinaryFileName());
            // The flush is needed because the file is still open here when the loader reads it.
            ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(bad) == bad.size() && file.flush());
            xLoadProject in(folder.path(), "case", kMode);
            if (!in.Open(false)) continue;
            const xPolyDataPtr read = MakePolyData();
            if (in.LoadMesh(0, read.get())) {
                for (const auto& triangle : read->Triangles())
                    for (const long long id : triangle) ASSERT_TRUE(id >= 0 && id < read->GetNumberOfPoints());
            }
            // 192 = 16 + 48 + 128 is the size of the mesh block, so the lines start there. Whether
            // they load doesn't matter, as long as damaged sizes do no harm.
            in.LoadLines(192, read.get());
        }
    }
}

TEST_F(Projects, AFailedSaveKeepsTheOldPairAndSaysSo) {
    ASSERT_TRUE(Save("<old/>", "old"));
    // As on a full disk: no file may grow beyond a few bytes.
    rlimit before{};
    getrlimit(RLIMIT_FSIZE, &before);
    // Going over the limit raises this signal, which ends the process by default. Ignored, it lets
    // the write fail with an error that the saver can report.
    const auto ignored = std::signal(SIGXFSZ, SIG_IGN);
    // Just the soft limit is lowered. A lowered hard limit couldn't be raised again without
    // special rights.
    const rlimit small{1000, before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    const Status saved = Save("<new/>", QByteArray(100000, 'x'));
    // Restored before the first check, since the limit holds for whatever the process writes, the
    // test's own output included.
    setrlimit(RLIMIT_FSIZE, &before);
    std::signal(SIGXFSZ, ignored);
    EXPECT_FALSE(saved);

    xLoadProject in(folder.path(), "case", kMode);
    ASSERT_TRUE(in.Open(false));
    QByteArray bytes;
    EXPECT_TRUE(in.IsPairMatching() && in.LoadByteArray(0, bytes));
    EXPECT_EQ(in.GetProjectBuffer() + bytes, "<old/>old");
    // Hidden files are listed too, so a temporary file left by the failed save would show up.
    EXPECT_THAT(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
                ElementsAre("case.qvbd", "case.qvpr"));
}

TEST_F(Projects, DescriptionsAreEncipheredWithoutADocument) {
    // Takes back what SetUp did. The loader below needs no hint: it returns the plain description
    // from the enciphered file.
    xSaveProject::SetDocumentExists(false);
    ASSERT_TRUE(Save("<secret/>", "b"));
    xLoadProject in(folder.path(), "case", kMode);
    EXPECT_FALSE(Content(in.GetProjectFileName()).contains("secret"));
    ASSERT_TRUE(in.Open(false));
    EXPECT_EQ(in.GetProjectBuffer(), "<secret/>");
    EXPECT_TRUE(in.IsPairMatching());
}

TEST_F(Projects, CopiesChangeTheFormOfTheBlocksOnly) {
    for (const TMode mode : {kMode, TMode::CAD_EDIT_STL}) ASSERT_TRUE(Save("<a/>", QByteArray(9999, 'x'), false, mode));
    const xLoadSaveProject plain(folder.path(), "case", kMode);
    const xLoadSaveProject packed(folder.path(), "packed", kMode);
    // The empty list stands for all modes: the copy below also has the one for CAD_EDIT_STL.
    // Compressed, the 9999 equal bytes take less than 2000.
    ASSERT_TRUE(plain.Copy(folder.path(), "packed", {}, true, false));
    EXPECT_LT(Content(packed.GetBinaryFileName()).size(), 2000);
    EXPECT_TRUE(xLoadSaveProject(folder.path(), "packed", TMode::CAD_EDIT_STL).Exists());
    // Back to the plain form, and for one mode. The result must equal the first file byte for
    // byte, so compression loses nothing.
    ASSERT_TRUE(packed.CopyModeOnly(folder.path(), "back", {kMode}, false, false));
    EXPECT_EQ(Content(folder.filePath("back.qvbd")), Content(plain.GetBinaryFileName()));
    ASSERT_TRUE(packed.Rename("back"));
    EXPECT_EQ(Content(folder.filePath("back.qvbd")), Content(packed.GetBinaryFileName()));
    EXPECT_TRUE(packed.Delete());
    EXPECT_FALSE(packed.Exists());
}

TEST_F(Projects, ElementsOfNewerProgramsSurviveSaves) {
    const xPolyDataPtr mesh = Tetrahedron();
    qint64 size = 0;
    for (int round = 0; round < 4; ++round) {
        QDomDocument document;
        QDomElement root = document.createElement("Quvero");
        document.appendChild(root);
        xSaveProject out(folder.path(), "case", kMode, false);
        if (round == 0) {
            xSerializeLibrary::WriteMesh(document, root, "Known", mesh.get(), &out);
            QDomElement unknown = document.createElement("Unknown");
            root.appendChild(unknown);
            xSerializeLibrary::WriteMesh(document, unknown, "Data", mesh.get(), &out);
        } else {
            xLoadProject in(folder.path(), "case", kMode);
            ASSERT_TRUE(in.Open(false) && document.setContent(in.GetProjectBuffer()));
            root = document.documentElement();
            const xPolyDataPtr read = MakePolyData();
            ASSERT_TRUE(xSerializeLibrary::ReadMesh(root.firstChildElement("Known"), read.get(), &in));
            // Nothing here rewrites the reference inside Unknown, so its block must still be found
            // under the old id after the next save. That is why the blocks are handed over before
            // new ones are written.
            out.KeepBlocks(in.BlocksOf({root.firstChildElement("Unknown")}));
            // Without this there would be two elements of this name, and the next round would read
            // the old one.
            root.removeChild(root.firstChildElement("Known"));
            xSerializeLibrary::WriteMesh(document, root, "Known", read.get(), &out);
            const xPolyDataPtr kept = MakePolyData();
            ASSERT_TRUE(
                xSerializeLibrary::ReadMesh(root.firstChildElement("Unknown").firstChildElement(), kept.get(), &in));
            EXPECT_THAT(kept->Points(), ElementsAreArray(mesh->Points()));
        }
        out.AddProject(document.toByteArray(1));
        ASSERT_TRUE(out.Close());
        // Yields the size after the round before and stores the new one. The file may still change
        // its size in round 1, but from round 2 on it must stay equal, or kept blocks would pile
        // up.
        const qint64 before = std::exchange(size, QFileInfo(out.GetBinaryFileName()).size());
        EXPECT_TRUE(round < 2 || size == before) << "it grows with each save";
    }
}

TEST(ProjectXml, ValuesAndGeometryComeBack) {
    QDomDocument document;
    QDomElement root = document.createElement("Root");
    const std::array numbers{1, 2, 3};
    // Three ints are 12 bytes, which make 16 characters of Base64. The fixed text pins the form
    // that saved projects have.
    EXPECT_EQ(xSerializeLibrary::WriteArray(document, root, "N", numbers.data(), 3).text(), "AQAAAAIAAAADAAAA");
    int two[2]{};
    xSerializeLibrary::ReadArray(root.firstChildElement("N"), two, 2);
    EXPECT_THAT(two, ElementsAre(1, 2)) << "no more than there is room for";

    const QMap<int, int> ids{{7, 3}, {2, 9}};
    // The given name is that of a single entry; the list around it gets an s, as the lookup below
    // shows.
    xSerializeLibrary::WriteIds(document, root, "Id", ids);
    QMap<int, int> ids2;
    xSerializeLibrary::ReadIds(root.firstChildElement("Ids"), ids2);
    EXPECT_EQ(ids2, ids);

    QString text;
    xSerializeLibrary::ReadValue(xSerializeLibrary::WriteValue(document, root, "V", "ząb 11"), text);
    EXPECT_EQ(text, "ząb 11");

    const xPolyDataPtr mesh = Tetrahedron(), read = MakePolyData();
    // Without a project to take blocks, the geometry goes into the element itself, so a child such
    // as Points can be removed below.
    QDomElement element = xSerializeLibrary::WriteMesh(document, root, "Mesh", mesh.get());
    ASSERT_TRUE(xSerializeLibrary::ReadMesh(element, read.get()));
    EXPECT_THAT(read->Triangles(), ElementsAreArray(mesh->Triangles()));
    element.removeChild(element.firstChildElement("Points"));
    EXPECT_FALSE(xSerializeLibrary::ReadMesh(element, MakePolyData().get())) << "triangles without points";
}

}  // namespace
