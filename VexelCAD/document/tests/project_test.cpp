/*
 * Saves projects to a temporary folder, loads them and compares the results, including the cases
 * in which saving or loading goes wrong. A project consists of an XML description and a binary
 * file with the arrays that the description refers to, and the tests look at both. Helpers fill a
 * document with objects and read a saved project back in a form that can be compared. The later
 * tests damage a file, limit file sizes or kill the writing process, and then check that a usable
 * project or an unchanged document remains. Measured texts are tested here too.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <vtkFloatArray.h>
#include <vtkTransform.h>
#include <vtkUnsignedCharArray.h>

#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>
#include <csignal>
#include <numeric>
#include <random>

#include "VexelCAD/document/drawing/tests/SliceView.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

namespace {

// Adds without undo, so these objects leave no record of their own in the history. A higher
// resolution gives more points and thereby a larger project.
std::shared_ptr<xMeshLabel> Scan(xDocument& document, const QString& name, int resolution = 20) {
    auto label = std::make_shared<xMeshLabel>(name, TCADObjectType::Model, document.GetFirstAvailableObjectId(),
                                              Sphere(5, resolution).get());
    document.AddVisualObject(label, false);
    return label;
}

/// An object with something in every drawer.
void Fill(xDocument& document) {
    // Keeps its defaults, so a project also holds an object for which none of the settings below
    // were made.
    Scan(document, "Plain");
    const auto label = Scan(document, "Full");
    vtkNew<vtkTransform> place;
    place->Translate(1, 2, 3);
    place->RotateX(30);
    label->StoreTransform(true);
    label->SetTransform(place);
    label->SetExportTransform(place);
    label->SetColor(xColor(0.25, 0.5, 0.75), false);
    label->SetOutlineColor(xColor(1, 0, 0), false);
    label->SetOpacity(0.5, false);
    label->SetRepresentation(TRepresentation::OutlineWithSurface, false);
    label->SetParentMeshHashes({1, 2, 1});
    label->SetUndercutOrigin(place->GetPosition());
    label->StoreUndercutDirection();
    label->SetCustomActorProperties(TActorProperties::Shiny);
    // One entry for each point of the mesh, as with the colours below.
    label->GetProtectionMask().assign(static_cast<size_t>(label->GetMesh()->GetNumberOfPoints()), 3);
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetName(xArrayNames::Colors);
    colors->SetNumberOfComponents(3);
    colors->SetNumberOfTuples(label->GetMesh()->GetNumberOfPoints());
    colors->FillValue(99);
    label->GetMesh()->GetPointData()->AddArray(colors);
    const auto face = Scan(document, "Textured");
    vtkNew<vtkFloatArray> places;
    places->SetNumberOfComponents(2);
    places->SetNumberOfTuples(face->GetMesh()->GetNumberOfPoints());
    // Two coordinates for each point, each value different from the others, so that swapped or
    // shifted entries would show in a comparison of the files.
    for (vtkIdType i = 0; i < 2 * places->GetNumberOfTuples(); ++i) places->SetValue(i, static_cast<float>(i));
    vtkNew<vtkImageData> picture;
    picture->SetDimensions(3, 2, 1);
    picture->AllocateScalars(VTK_UNSIGNED_CHAR, 4);
    auto* const pixels = static_cast<unsigned char*>(picture->GetScalarPointer());
    // 3 x 2 pixels of 4 bytes make 24 bytes, numbered 1 to 24.
    std::iota(pixels, pixels + 24, 1);
    face->InitializeTexture(places, picture);
    xSelection selection;
    selection.Add(label.get());
    document.SetSelection(selection, nullptr, false);
}

/// All that a project says, without the time at which it was saved.
QByteArray Read(const QString& folder, const QString& name, const xDocument& document) {
    // The document serves only to tell the mode. The checks in here are EXPECT because the ASSERT
    // macros of gtest need a function that returns void.
    xLoadProject project(folder, name, document.GetMode());
    EXPECT_TRUE(project.Open(false));
    QDomDocument description;
    EXPECT_TRUE(description.setContent(project.GetProjectBuffer()));
    // Two saves of the same content differ in this attribute, so it has to go before they can be
    // compared.
    description.documentElement().removeAttribute("Timestamp");
    QFile blocks(project.GetBinaryFileName());
    EXPECT_TRUE(blocks.open(QIODevice::ReadOnly));
    // It ends with the checksum of the description, which holds the time, and a mark.
    return description.toByteArray(1) + blocks.readAll().chopped(80);
}

struct Project : testing::Test {
    // Must be declared before the path, which is initialised from it. The folder and its files are
    // deleted at the end of each test.
    QTemporaryDir folder;
    QString path = folder.path();
};

TEST(Measure, TellsWhatWasPlaced) {
    using Places = std::vector<ml::vec3f>;
    Places star;  // as many corners turn inwards as outwards
    // Radii alternate between 10 and 2, 45° apart, in the plane y = 0. The area is 8 triangles of
    // 10 · 2 · sin 45° / 2 = 7.07, together 56.6. Each side is √(100 + 4 − 40 · cos 45°) = 8.70
    // long, so the perimeter is 69.6.
    for (int i = 0; i < 8; ++i) {
        const double angle = i * M_PI / 4, far = i % 2 ? 2 : 10;
        star.emplace_back(float(far * std::cos(angle)), 0.f, float(far * std::sin(angle)));
    }
    // The first click of an angle is its corner: from (0, 0, 5) the others lie in opposite
    // directions, hence 180°, whereas a corner at the second click would give 0°. If two clicks
    // coincide, one arm has no length and the text stays empty. The tilted rectangle has sides of
    // 5 and 2. A polygon of two points is closed as well, so its 7 mm count there and back.
    const struct {
        TCADObjectType type;
        Places clicks;
        const char* text;
    } cases[]{{xMeasure::Distance, {{1, 1, 1}, {4, 5, 1}}, "5.0 mm"},
              {xMeasure::Distance, {{1, 1, 1}}, ""},
              {xMeasure::Angle, {{0, 0, 5}, {1, 0, 5}, {-3, 0, 5}}, "180.0°"},
              {xMeasure::Angle, {{0, 0, 5}, {0, 0, 5}, {-3, 0, 5}}, ""},  // no angle
              {xMeasure::Polygon, {{0, 0, 0}, {0, 3, 4}, {2, 3, 4}, {2, 0, 0}}, "Area: 10.0 mm²\nPerimeter: 14.0 mm"},
              {xMeasure::Polygon, star, "Area: 56.6 mm²\nPerimeter: 69.6 mm"},
              {xMeasure::Polygon, {{0, 0, 0}, {0, 0, 7}}, "Area: 0.0 mm²\nPerimeter: 14.0 mm"},
              {xMeasure::Landmark, {{1, 2, 3}}, "Apex"}};
    for (const auto& [type, clicks, text] : cases) {
        // Each case gets the name, but only the landmark shows it as its text.
        xMeasure measure{.type = type, .name = "Apex", .finalized = true};
        measure.SetClicks(clicks);
        EXPECT_EQ(measure.GetText().toStdString(), text);
    }
}

TEST_F(Project, SavedLoadedAndSavedAgainIsTheSame) {
    xDocument first("", "", "");
    first.SetMode(TMode::CAD_MODEL);
    first.Create({});
    Fill(first);
    xMeasures::Add({.points = {{0, 0, 0}, {3, 4, 0}}});
    // With the corner at the first point the arms are (1, 0) and (1, 1), which makes the 45°
    // expected after loading.
    xMeasures::Add({.type = xMeasure::Angle, .points = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}});
    xMeasures::Add({.points = {{0, 0, 0}, {9, 0, 0}}});
    // Takes back the latest step, which is the third measure, so only two may reach the file.
    xDocument::GetUndoManager()->Undo();
    const Status saved = first.SaveProject(path, "one", false);
    ASSERT_TRUE(saved) << saved.error().text;
    EXPECT_EQ(first.GetProjectState(), TProjectState::Clean);
    // Measures are reached through static calls and not through a document, so the first document
    // is cleared before the second one starts.
    first.Destroy();

    xDocument second("", "", "");
    second.SetMode(TMode::CAD_MODEL);
    second.Create({});
    const Status loaded = second.LoadProject(path, "one", false);
    ASSERT_TRUE(loaded) << loaded.error().text;
    EXPECT_EQ(second.GetLoadWarning(), "");
    ASSERT_EQ(second.GetVisualObjects().size(), 3u);
    // The objects were added as Plain, Full and Textured and so have the numbers 1, 2 and 3.
    // Loading keeps these numbers, and the next free one is 4.
    EXPECT_TRUE(second.GetMeshLabelById(3)->GetTextureImage());
    const xMeshLabel* label = second.GetMeshLabelById(2);
    ASSERT_TRUE(label);
    EXPECT_EQ(label->GetName(), "Full");
    EXPECT_EQ(label->GetActorProperties(), TActorProperties::Shiny);
    EXPECT_TRUE(second.GetSelection().Contains(label));
    EXPECT_EQ(second.GetFirstAvailableObjectId(), 4);
    ASSERT_EQ(xMeasures::GetAll().size(), 2u) << "the third was undone";
    EXPECT_EQ(xMeasures::GetAll()[0].GetText(), "5.0 mm");
    EXPECT_EQ(xMeasures::GetAll()[1].GetText(), "45.0°");
    ASSERT_TRUE(second.SaveProject(path, "two", false));
    // Whatever loading drops or changes would make the second save differ from the first.
    // Something that was never written would be absent from both, which is what the direct checks
    // above are for.
    EXPECT_EQ(Read(path, "one", second), Read(path, "two", second));
    xMeasures::Add({});
    EXPECT_EQ(xMeasures::GetAll().back().name, "Distance 3") << "numbers are never given twice";
}

TEST_F(Project, ObjectsFromAnotherProjectGetFreeNumbers) {
    xDocument document("", "", "");
    Scan(document, "First");
    Scan(document, "Second");
    QDomDocument description;
    QDomElement root = description.createElement("Workflow");
    description.appendChild(root);
    xSaveProject writer(path, "own", TMode::CAD_SANDBOX, true);
    ASSERT_TRUE(writer.Open());
    // There is no object 7. It is passed over without an error and without an entry in the map
    // below.
    document.WriteVisualObjects({2, 7}, description, root, &writer);
    writer.AddProject(description.toByteArray());
    // The arrays must be completely written before the reader opens them. The description is taken
    // from memory afterwards, and only the blocks come from the file.
    ASSERT_TRUE(writer.Close());

    xLoadProject reader(path, "own", TMode::CAD_SANDBOX);
    ASSERT_TRUE(reader.Open(false));
    QHash<int, int> numbers;
    ASSERT_TRUE(document.ReadVisualObjects(root.firstChildElement(), &reader, numbers));
    // The map leads from the number in the project to the one in the document. Number 2 is taken
    // by the object that was written, so its copy becomes 3. References to objects have to be
    // translated with this map.
    EXPECT_EQ(numbers, (QHash<int, int>{{2, 3}}));
    EXPECT_EQ(document.GetVisualObjectById(3)->GetName(), "Second");
}

TEST_F(Project, ThumbnailShowsWhatIsVisible) {
    xDocument document("", "", "");
    // A null image stands for nothing to show, both in an empty document and, further down, when
    // the only object is hidden.
    EXPECT_TRUE(document.GetProjectThumbnail(64, 64).isNull());
    const auto scan = Scan(document, "Scan");
    const QImage with = document.GetProjectThumbnail(64, 64);
    // The object covers the middle of the picture, while the corner shows the background.
    EXPECT_NE(with.pixel(32, 32), with.pixel(1, 1));
    scan->SetVisibility(false, false);
    EXPECT_TRUE(document.GetProjectThumbnail(64, 64).isNull());
}

TEST_F(Project, WhatNobodyKnowsComesBackWithItsBlocks) {
    const std::vector<int> voxels{1, 2, 3, 4, 5};
    {
        xSaveProject project(path, "newer", TMode::CAD_MODEL, false);
        ASSERT_TRUE(project.Open());
        QDomDocument description;
        QDomElement root = description.createElement("Quvero");
        description.appendChild(root);
        xSerializeLibrary::SetVersion(root);
        QDomElement objects = xSerializeLibrary::AppendParentNode(description, root, "VisualObjects", 1);
        QDomElement volume = xSerializeLibrary::AppendParentNode(description, objects, "VolumeLabel", 1);
        const int id = 41;
        xSerializeLibrary::WriteArray(description, volume, "Id", &id, 1);
        // Puts another block in front, so that the one of interest isn't the first. A reader that
        // simply took the first block would return 2 values and not 5.
        project.AddArray(voxels.data(), 2);
        const long long block = project.AddArray(voxels.data(), 5);
        xSerializeLibrary::WriteArray(description, volume, "Voxels", &block, 1);
        QDomElement workflows = xSerializeLibrary::AppendParentNode(description, root, "Reconstructions", 1);
        xSerializeLibrary::AppendParentNode(description, workflows, "HoverboardReconstruction", 0);
        project.AddProject(description.toByteArray());
        ASSERT_TRUE(project.Close());
    }
    xDocument document("", "", "");
    document.SetMode(TMode::CAD_MODEL);
    ASSERT_TRUE(document.LoadProject(path, "newer", false));
    // Number 41 counts as taken although it belongs to an element that was written by hand, so a
    // new object can't collide with it when both are saved together.
    EXPECT_EQ(document.GetFirstAvailableObjectId(), 42);
    Scan(document, "Added");
    ASSERT_TRUE(document.SaveProject(path, "newer", false));

    xLoadProject project(path, "newer", TMode::CAD_MODEL);
    ASSERT_TRUE(project.Open(false));
    QDomDocument description;
    ASSERT_TRUE(description.setContent(project.GetProjectBuffer()));
    const QDomElement root = description.documentElement();
    EXPECT_FALSE(root.firstChildElement("Reconstructions").firstChildElement("HoverboardReconstruction").isNull());
    // The block is looked up again through the new description, because its number may change when
    // the project is rewritten.
    long long block = -1;
    xSerializeLibrary::ReadArray(
        root.firstChildElement("VisualObjects").firstChildElement("VolumeLabel").firstChildElement("Voxels"), &block);
    const auto bytes = project.LoadArray(block);
    ASSERT_TRUE(bytes);
    EXPECT_EQ(std::memcmp(bytes->data(), voxels.data(), bytes->size()), 0);
    // Five ints of 4 bytes.
    EXPECT_EQ(bytes->size(), 20u);
}

TEST_F(Project, AnUnreadableOneChangesNothingAndIsNotOverwritten) {
    xDocument document("", "", "");
    document.SetMode(TMode::CAD_MODEL);
    Scan(document, "Here");
    ASSERT_TRUE(document.SaveProject(path, "good", false));
    ASSERT_TRUE(document.SaveProject(path, "bad", false));
    // Built only to learn the file name that belongs to this project and mode.
    QFile description(xLoadSaveProject(path, "bad", TMode::CAD_MODEL).GetProjectFileName());
    ASSERT_TRUE(description.open(QIODevice::ReadWrite));
    // Half of the XML is no longer well formed, since the root element is never closed.
    description.resize(description.size() / 2);
    description.close();

    Scan(document, "New");
    EXPECT_FALSE(document.LoadProject(path, "bad", false));
    EXPECT_FALSE(document.LoadProject(path, "missing", false));
    // Here and New, the second of which was never saved: a failed load must not cost the user what
    // is open.
    EXPECT_EQ(document.GetVisualObjects().size(), 2u);
    const auto size = QFileInfo(description).size();
    EXPECT_FALSE(document.SaveProject(path, "bad", false));
    // Compared through a new QFileInfo, since an existing one may return a size it has cached.
    EXPECT_EQ(QFileInfo(description).size(), size);
    EXPECT_TRUE(document.SaveProject(path, "missing", false)) << "there is nothing to lose";
}

TEST_F(Project, AFullDiskKeepsTheOldOne) {
    xDocument document("", "", "");
    document.SetMode(TMode::CAD_MODEL);
    Scan(document, "Old");
    ASSERT_TRUE(document.SaveProject(path, "plan", false));
    const QByteArray old = Read(path, "plan", document);
    // At this resolution the project outgrows the limit set below.
    Scan(document, "New", 200);

    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    // Only the soft limit is lowered. The hard one stays, so the process may raise the soft limit
    // again without special rights.
    const rlimit small{200'000, limit.rlim_max};
    // A write beyond the limit raises this signal, which ends the process by default. When it is
    // ignored, the write fails with an error that the save can report.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    const Status saved = document.SaveProject(path, "plan", false);
    // Limit and handler apply to the whole process, so both are restored before anything else is
    // checked or written.
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, handler);

    EXPECT_FALSE(saved);
    // The document still counts as changed after the failure, and the same save succeeds once
    // there is room.
    EXPECT_EQ(document.GetProjectState(), TProjectState::Changed);
    EXPECT_EQ(Read(path, "plan", document), old);
    EXPECT_TRUE(document.SaveProject(path, "plan", false));
}

/// Run by the next test in a process of its own.
TEST_F(Project, DISABLED_SavesAgainAndAgain) {
    const QString target = qEnvironmentVariable("QUVERO_TEST_PROJECT");
    xDocument document("", "", "");
    document.SetMode(TMode::CAD_MODEL);
    // Each round adds an object, so the files grow and each save replaces a smaller project. The
    // parent process ends the loop by killing it.
    for (int i = 0; i < 1000; ++i) {
        Scan(document, "Scan", 60);
        ASSERT_TRUE(document.SaveProject(target, "plan", false));
        std::puts("saved");
        // Output to a pipe is buffered in blocks; without the flush the parent would wait for a
        // word that is still in memory.
        std::fflush(stdout);
    }
}

TEST_F(Project, AKilledSaveLeavesAWholeOne) {
    // The fixed seed gives the same delays in every run.
    std::mt19937 random(3);
    for (int i = 0; i < 4; ++i) {
        QProcess writer;
        auto environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QUVERO_TEST_PROJECT", path);
        writer.setProcessEnvironment(environment);
        // Starts this same program with the one disabled test. The rounds share a folder, so from
        // the second on the writer begins with what the last kill left there.
        writer.start(QCoreApplication::applicationFilePath(),
                     {"--gtest_also_run_disabled_tests", "--gtest_filter=*SavesAgainAndAgain"});
        ASSERT_TRUE(writer.waitForStarted());
        while (!writer.readAllStandardOutput().contains("saved")) ASSERT_TRUE(writer.waitForReadyRead(20000));
        // Serves as a pause of 20 to 79 ms, since the writer is still busy, so that the kill falls
        // at different moments of a save. One save has been reported as finished before, so there
        // is a whole project to preserve.
        writer.waitForFinished(static_cast<int>(20 + random() % 60));
        writer.kill();
        // Waits until the process is really gone, so that nothing changes the files during the
        // load.
        writer.waitForFinished();

        xDocument document("", "", "");
        document.SetMode(TMode::CAD_MODEL);
        const Status loaded = document.LoadProject(path, "plan", false);
        ASSERT_TRUE(loaded) << loaded.error().text;
        EXPECT_EQ(document.GetLoadWarning(), "");
        EXPECT_FALSE(document.GetVisualObjects().empty());
    }
}

}  // namespace
