/*
 * Tests the exports by reading back what they wrote and comparing places, colours and names with
 * the plan. Most tests open a planning window on a made-up volume, add implants or simple blocks,
 * move them or change the grid, and then expect the files to hold the coordinates known from
 * before. Files go into temporary folders that vanish with each test.
 */
#include <dcmtk/config/osconfig.h>

#include <dcmtk/dcmdata/dctk.h>
#include <gtest/gtest.h>
#include <vtkUnsignedCharArray.h>

#include <QDir>
#include <QDomDocument>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTemporaryDir>

#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelView/core/StudyPlace.h"
#include "VexelView/export/DicomSeries.h"
#include "VexelView/export/ImplantCoordinates.h"
#include "VexelView/export/NavidentFile.h"
#include "VexelView/export/PlanMeshes.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/panorama/tests/PanoramaDesk.h"
#include "VexelView/volume/GridChanges.h"
#include "VexelView/window/tests/openwindow.h"

/// What a written slice shows, and where.
struct SlicePlace {
    // The corner is the place of the first pixel. The first three axis numbers point along a row,
    // the other three down a column.
    double corner[3], axes[6], pixel;
    // Points into the dataset, which owns the pixels, so the DcmFileFormat must live as long as
    // this is read.
    const Uint16* values = nullptr;
    Uint16 columns = 0;
    unsigned long count = 0;

    explicit SlicePlace(DcmDataset& data) {
        for (int a = 0; a < 3; ++a) data.findAndGetFloat64(DCM_ImagePositionPatient, corner[a], a);
        for (int a = 0; a < 6; ++a) data.findAndGetFloat64(DCM_ImageOrientationPatient, axes[a], a);
        // Only the first of the two spacings is read, so At holds for square pixels.
        data.findAndGetFloat64(DCM_PixelSpacing, pixel);
        data.findAndGetUint16(DCM_Columns, columns);
        data.findAndGetUint16Array(DCM_PixelData, values, &count);
    }
    // The place of pixel `i` in the patient, counted row by row. With 60 columns, pixel 425 lies
    // in column 5 of row 7; at 1.2 mm per pixel that is 6 mm along the row and 8.4 mm down the
    // column from the corner.
    ml::vec3d At(std::size_t i) const {
        ml::vec3d at(corner);
        for (int a = 0; a < 3; ++a) at[a] += pixel * (i % columns * axes[a] + i / columns * axes[a + 3]);
        return at;
    }
};

// Follows pixels of the written files back into the volume and expects the same values there, then
// checks that a cancelled job leaves nothing behind.
TEST(Series, ShowsTheVolumeWhereItLies) {
    const auto volume = Load(phantom::Head().Volume({60, 50, 40}, 1.2));
    const QTemporaryDir home;
    SeriesRequest request;
    request.Plane = ViewPlane::Standard(TImageType::Coronal, In(*volume, {0, 0, 0}));
    request.Spacing = 2.4;
    const QString folder = home.filePath("series");
    ASSERT_TRUE(WriteSeries(*volume, request, folder, Job::Silent()));
    const QStringList files = QDir(folder).entryList(QDir::Files);
    ASSERT_EQ(files.size(), SliceCount(*volume, request));
    // The coronal slices step through 50 voxels of 1.2 mm. That makes 60 mm, and 60 / 2.4 gives
    // 25.
    EXPECT_EQ(files.size(), 25);

    // The first, middle and last file, so that a drift in the slice positions would show at one of
    // the ends.
    for (const int slice : {0, 12, 24}) {
        DcmFileFormat file;
        ASSERT_TRUE(file.loadFile((folder + '/' + files[slice]).toLocal8Bit().constData()).good());
        const SlicePlace image(*file.getDataset());
        ASSERT_TRUE(image.values);
        for (const auto& [x, y] : {std::pair{5, 7}, {30, 20}, {44, 33}}) {
            const int i = y * image.columns + x;
            // Goes from the pixel through patient millimetres and volume coordinates to a voxel.
            // Adding 0.5 before the cut to int picks the nearest voxel.
            const VoxelPoint voxel = volume->Convert3D_Raw(volume->Convertmm_3D(MmPoint::From(image.At(i).data())));
            // The file is read as unsigned numbers, while the volume holds signed ones; the cast
            // brings negative values back.
            EXPECT_EQ(short(image.values[i]),
                      volume->GetPixelValue(int(voxel.v[0] + 0.5), int(voxel.v[1] + 0.5), int(voxel.v[2] + 0.5)));
        }
    }

    // Cancelled before it starts. Afterwards the home folder must hold the first series alone,
    // with no hidden leftovers and no empty folder.
    Job job;
    job.Cancel();
    EXPECT_FALSE(WriteSeries(*volume, request, home.filePath("cancelled"), job));
    EXPECT_EQ(QDir(home.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList("series"));
}

// Writes a plan with one implant twice: into an empty folder, where nothing may be asked, and
// again over its own files, which must all stay.
TEST(Meshes, StandInThePatientAndSpareWhatTheUserKeeps) {
    const Program program;
    const OpenWindow window;
    AddCurve(*window);
    auto& items = static_cast<TItem3DCollection&>(*window->Item3DCollection);
    const auto& arch = phantom::Head().Truth().lowerArch;
    const TImplant* const implant = items.AddImplantAtPoint(In(*window->Volume(), arch[arch.size() / 4]));
    ASSERT_TRUE(implant);
    const QTemporaryDir home;
    const QString stem = home.filePath("plan");
    const auto files = PlanFiles(items, *window->Volume(), MeshSet::All);
    ASSERT_FALSE(files.empty());
    EXPECT_EQ(files[0].Suffix, "_Implants.stl");
    bool asked = false;
    // Notes that it was asked and answers no: the assignment yields true, and its negation is
    // returned.
    const auto keep = [&asked] { return !(asked = true); };
    EXPECT_EQ(WriteFiles(stem, files, keep).value_or(0), int(files.size()));
    EXPECT_FALSE(asked);

    QFile file(stem + "_Implants.stl");
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const auto mesh = ItemMesh::FromStl(file.readAll());
    ASSERT_TRUE(mesh);
    const ml::box3f& box = (*mesh)->Bounds();
    const MmPoint top = window->Volume()->Convert3D_mm(implant->GetTopOfImplantPoint());
    // The mesh must stand at the implant in patient millimetres, with its highest point at the top
    // of the implant. Coordinates of the volume or of the body alone would miss these bounds.
    EXPECT_NEAR((box.min.x + box.max.x) / 2, top.v[0], 3);
    EXPECT_NEAR(box.max.z, top.v[2], 0.5);

    QFile navigation(stem + "_Navigation_Export.json");
    ASSERT_TRUE(navigation.open(QIODevice::ReadOnly));
    const QJsonObject plan = QJsonDocument::fromJson(navigation.readAll()).object();
    const QJsonObject at = plan["implants"][0]["position"].toObject();
    // The navigation file gives positions as text. The height must be the middle of the implant's
    // mesh, so this ties the two files to each other.
    EXPECT_NEAR(at["z"].toString().toDouble(), (box.min.z + box.max.z) / 2, 0.01);
    EXPECT_TRUE(plan["markers"].isNull());

    // Every file exists now, so the one question is answered no and none is written. The fallback
    // of -1 tells a failure from that zero.
    EXPECT_EQ(WriteFiles(stem, files, keep).value_or(-1), 0);
    EXPECT_TRUE(asked);
}

// The colours of a scan must survive being added to the plan, placed in the patient and written as
// PLY.
TEST(Meshes, KeepTheirColors) {
    const Program program;
    const OpenWindow window({1000, 700}, {60, 60, 48}, 2);
    auto& items = static_cast<TItem3DCollection&>(*window->Item3DCollection);
    const xPolyDataPtr scan =
        MakeBlock({{{-3, 0, 0}, {3, 0, 0}, {3, 4, 0}, {-3, 4, 0}, {-3, 0, 5}, {3, 0, 5}, {3, 4, 5}, {-3, 4, 5}}});
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetName("Colors");
    colors->SetNumberOfComponents(3);
    // The red part depends on the side of the block a point lies on: 250 at x = -3 and 10 at x =
    // 3. The expected colour can thus be worked out from a point's place alone, even if a step
    // puts the points in another order.
    for (const ml::vec3f& p : scan->Points()) colors->InsertNextTuple3(p.x < 0 ? 250 : 10, 20, 30);
    scan->GetPointData()->AddArray(colors);
    // There must be one colour for each point, with red as the first of its three numbers. An
    // ASSERT leaves only this lambda, so the test itself goes on after a failure.
    const auto expectColors = [](xPolyData& mesh) {
        auto* const found = vtkArrayDownCast<vtkUnsignedCharArray>(mesh.GetPointData()->GetArray("Colors"));
        ASSERT_TRUE(found);
        ASSERT_EQ(found->GetNumberOfTuples(), mesh.GetNumberOfPoints());
        for (vtkIdType i = 0; i < mesh.GetNumberOfPoints(); ++i)
            EXPECT_EQ(found->GetValue(3 * i), mesh.Points()[i].x < 0 ? 250 : 10);
    };

    TSurface* const added = planmesh::Add(*window, *scan, "Anatomy", Qt::white);
    ASSERT_TRUE(added);
    expectColors(*planmesh::InPatient(*added, *window->Volume()));
    const auto files = PlanFiles(items, *window->Volume(), MeshSet::All);
    ASSERT_FALSE(files.empty());
    EXPECT_EQ(files[0].Suffix, "_Anatomy.ply");
    const QByteArray file = files[0].Content();
    const auto read = xFileUtils::LoadPLYFromStreamData({file.constData(), std::size_t(file.size())}, {}, true);
    ASSERT_TRUE(read);
    expectColors(*read->mesh);
    // The same coloured scan goes out as plain STL in the set for CAD/CAM.
    EXPECT_EQ(PlanFiles(items, *window->Volume(), MeshSet::CadCam)[0].Suffix, "_Anatomy.stl");
}

// A scan and a guide start in the same place and are moved alike. Written in the frame of the
// scan's file, the guide must come back to the coordinates the block was made with.
TEST(Meshes, FitTheFileThatAScanCameFromWhereverItWasMatched) {
    const Program program;
    const OpenWindow window({1000, 700}, {60, 60, 48}, 2);
    const TRawData& volume = *window->Volume();
    const xPolyDataPtr block =
        MakeBlock({{{-3, 0, 0}, {3, 0, 0}, {3, 4, 0}, {-3, 4, 0}, {-3, 0, 5}, {3, 0, 5}, {3, 4, 5}, {-3, 4, 5}}});
    // A copy of the points as they were made, taken before the block goes into the plan, to
    // compare with later.
    const std::vector<ml::vec3f> own(block->Points().begin(), block->Points().end());
    TSurface* const scan = planmesh::Add(*window, *block, "Anatomy", Qt::white);
    TSurface* const guide = planmesh::Add(*window, *block, "Surgical Guide", Qt::white);
    for (TSurface* const one : {scan, guide}) {
        // Both get the same turn and shift, so the guide keeps its place relative to the scan
        // while both leave the coordinates of the file.
        ItemPose pose = one->Pose();
        pose.Turn(0.7, {{1, 2, 0.5}}, {});
        pose.Position = pose.Position + VolumeVector{{7, -4, 2}};
        one->SetPose(pose);
    }
    const auto exported = [&](const ExportFrame& frame) {
        const auto files = PlanFiles(*window->Item3DCollection, volume, MeshSet::Guide, frame);
        // One file only: the scan is in the plan too, but does not belong to the set of guides.
        EXPECT_EQ(files.size(), 1u);
        const auto mesh = ItemMesh::FromStl(files.at(0).Content());
        return (*mesh)->Bounds();
    };
    ml::box3f box;
    for (const ml::vec3f& p : own) box.add(p);
    const ExportFrame frame = ExportFrame::OfFile(*scan, volume).value();
    EXPECT_LT(distance(exported(frame).min, box.min), 1e-3);
    EXPECT_LT(distance(exported(frame).max, box.max), 1e-3);

    // Turned over about its own second axis, and in the file's coordinates still its own height.
    const ExportFrame over = ExportFrame::TurnedOver(*guide->GetPolyObjectVTK(), volume);
    // Takes the first corner to the patient, turns it over, and then brings it into the
    // coordinates of the file. The points of the surface lie about the centre of its box, hence
    // the subtraction before At.
    const ml::vec3d corner = frame.After(over).Point(
        ml::vec3d(volume.Convert3D_mm(guide->GetPolyObjectVTK()->At(ml::vec3d(own[0]) - ml::vec3d(box.center()))).v));
    // The box has its centre at (0, 2, 2.5). A corner at (-3, 0, 0) is (-3, -2, -2.5) away from
    // it; turned about the second axis that becomes (3, -2, 2.5), so the corner is expected at (3,
    // 0, 5).
    const ml::vec3d middle(box.center()), away = ml::vec3d(own[0]) - middle;
    EXPECT_LT(distance(corner, middle + ml::vec3d(-away.x, away.y, -away.z)), 1e-3);
}

// Notes places in the patient, then turns, tilts and trims the grid of the volume. Meshes,
// navigation file and series written in the frame of the study must still show the places noted at
// the start.
TEST(Exports, FitTheCtOnTheDiskHoweverItsImagesWereTurned) {
    const Program program;
    const OpenWindow window({1000, 700}, {60, 50, 40}, 2);
    TRawData& volume = *window->Volume();
    auto& items = static_cast<TItem3DCollection&>(*window->Item3DCollection);
    const MmPoint bright = volume.Convert3D_mm(volume.ConvertRaw_3D({{44, 13, 22}}));
    // A small cube with its peak in the middle. The tilted grid samples between the old voxels,
    // and a single bright voxel could fade there; the cube keeps the brightest spot near its
    // centre.
    for (int x = -1; x <= 1; ++x)
        for (int y = -1; y <= 1; ++y)
            for (int z = -1; z <= 1; ++z) volume.SetPixelValue(44 + x, 13 + y, 22 + z, x || y || z ? 25000 : 30000);
    const TImplant* const implant = items.AddImplantAtPoint(In(volume, {20, 0, 0}));
    // Noted before the grid changes, because the implant's own coordinates may differ afterwards.
    const MmPoint planned = volume.Convert3D_mm(implant->GetOrigin());
    const xPolyDataPtr block =
        MakeBlock({{{-3, 0, 0}, {3, 0, 0}, {3, 4, 0}, {-3, 4, 0}, {-3, 0, 5}, {3, 0, 5}, {3, 4, 5}, {-3, 4, 5}}});
    planmesh::Add(*window, *block, "Surgical Guide", Qt::white);

    // Sine and cosine of one angle make the tilted axes below unit vectors at right angles, since
    // their squares add up to 1.
    const double c = std::cos(0.3), s = std::sin(0.3);
    ASSERT_TRUE(gridchanges::Turn(*window, 0, true));
    ASSERT_TRUE(gridchanges::ReOrient(*window, {{{0, -s, c}}, {{0, c, s}}, {{1, 0, 0}}}, {{30, 20, 25}}, true));
    ASSERT_TRUE(gridchanges::Trim(*window, {{3, 2, 1}}, {{60, 60, 60}}));

    const ExportFrame study = ExportFrame::OfStudy(volume);
    const auto guide = ItemMesh::FromStl(PlanFiles(items, volume, MeshSet::Guide, study).at(0).Content());
    // Looks for each corner of the block anywhere in the file, since STL stores triangles and does
    // not keep the order of the points.
    for (std::size_t i = 0; i < block->Points().size(); ++i) {
        const auto near = [&](const ml::vec3f& p) { return distance(p, block->Points()[i]) < 0.01; };
        EXPECT_TRUE(std::ranges::any_of((*guide)->Points(), near)) << i;
    }
    // Relies on the navigation file being the last in the list for the whole plan.
    const QJsonObject navigation =
        QJsonDocument::fromJson(PlanFiles(items, volume, MeshSet::All, study).back().Content()).object();
    const QJsonObject at = navigation["implants"][0]["position"].toObject();
    for (int a = 0; a < 3; ++a) EXPECT_NEAR(at[QChar("xyz"[a])].toString().toDouble(), planned.v[a], 0.01);

    const QTemporaryDir home;
    SeriesRequest request;
    request.Plane = ViewPlane::Standard(TImageType::Sagittal, {});
    request.Spacing = 2;
    ASSERT_TRUE(WriteSeries(volume, request, home.filePath("series"), Job::Silent()));
    // Searches all slices for the brightest pixel and keeps its place in the patient. That must
    // lie within 2 mm of the spot marked before the changes; exact agreement is not expected after
    // resampling.
    short most = 0;
    ml::vec3d place;
    for (const QFileInfo& slice : QDir(home.filePath("series")).entryInfoList(QDir::Files)) {
        DcmFileFormat file;
        ASSERT_TRUE(file.loadFile(slice.filePath().toLocal8Bit().constData()).good());
        const SlicePlace image(*file.getDataset());
        for (std::size_t i = 0; i < image.count; ++i)
            if (short(image.values[i]) > most) most = short(image.values[i]), place = image.At(i);
    }
    EXPECT_LT(distance(place, ml::vec3d(bright.v)), 2);

    // One mirroring makes the place in the study unknown. A second one along the same axis undoes
    // it, and the implant must then lead back to its first place in the files.
    gridchanges::Mirror(*window, 0);
    EXPECT_FALSE(StudyPlace::Of(volume).IsKnown());
    gridchanges::Mirror(*window, 0);
    EXPECT_LT(distance(ml::vec3d(StudyPlace::Of(volume).ToFiles(volume.Convert3D_mm(implant->GetOrigin())).v),
                       ml::vec3d(planned.v)),
              0.01);
}

// The type in the file follows the teeth of the implants while they agree, and the panoramic curve
// where there is one. Where neither decides, the type stays empty.
TEST(Coordinates, NameTheJawOnlyWhenThePlanTellsIt) {
    const Program program;
    const OpenWindow window({1000, 700}, {60, 60, 48}, 2);
    auto& items = static_cast<TItem3DCollection&>(*window->Item3DCollection);
    TImplant* const implants[]{items.AddImplantAtPoint(In(*window->Volume(), {20, 0, 0})),
                               items.AddImplantAtPoint(In(*window->Volume(), {-20, 0, 0}))};
    const QTemporaryDir home;
    // Gives the two implants their teeth, writes the file anew, and returns what stands after
    // "Type=" up to the end of the line. Both implants must be listed whatever the jaw.
    const auto type = [&](const char* tooth, const char* other) {
        implants[0]->SetToothPosition(tooth);
        implants[1]->SetToothPosition(other);
        QFile file(home.filePath("plan.txt"));
        EXPECT_TRUE(ExportImplantCoordsToTXT(items, *window->Volume(), {}, FindPlannedJaw(items), file.fileName()));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        const QString text = file.readAll();
        EXPECT_EQ(text.count("[Implant100"), 2);
        return text.section("Type=", 1).section('\n', 0, 0).toStdString();
    };
    // In two-digit tooth numbers a first digit of 3 or 4 means the lower jaw, and 1 or 2 the
    // upper.
    EXPECT_EQ(type("36", "41"), "Mandible");
    EXPECT_EQ(type("", "24"), "Maxilla");
    EXPECT_EQ(type("", ""), "");
    // Teeth of both jaws contradict each other, so no jaw is named. With the curve added below,
    // the same teeth give the lower jaw: the curve outweighs them.
    EXPECT_EQ(type("36", "24"), "");
    AddCurve(*window);
    EXPECT_EQ(type("36", "24"), "Mandible");
}

// Moves a scan and an implant together through the volume. The numbers written in the coordinates
// of the scan must not change.
TEST(Coordinates, BelongToTheScanWhereverItLiesInTheCt) {
    const Program program;
    const OpenWindow window({1000, 700}, {60, 60, 48}, 2);
    auto& items = static_cast<TItem3DCollection&>(*window->Item3DCollection);
    TImplant* const implant = items.AddImplantAtPoint(In(*window->Volume(), {20, 0, 0}));
    const xPolyDataPtr block =
        MakeBlock({{{-3, 0, 0}, {3, 0, 0}, {3, 4, 0}, {-3, 4, 0}, {-3, 0, 5}, {3, 0, 5}, {3, 4, 5}, {-3, 4, 5}}});
    TSurface* const scan = planmesh::Add(*window, *block, "Anatomy", Qt::white);
    const QTemporaryDir home;
    // Writes the file and collects its numbers from the apical diameter on, which is itself the
    // first. What follows each equals sign is read, with a decimal comma turned into a point.
    const auto numbers = [&] {
        QFile file(home.filePath("plan.txt"));
        const ExportFrame frame = ExportFrame::OfFile(*scan, *window->Volume()).value();
        EXPECT_TRUE(ExportImplantCoordsToTXT(items, *window->Volume(), frame, 0, file.fileName()));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        std::vector<double> values;
        for (const QString& line : QString(file.readAll()).section("ApicalDiameter", 1).split('\n', Qt::SkipEmptyParts))
            values.push_back(line.section('=', 1).replace(',', '.').toDouble());
        return values;
    };
    const std::vector<double> before = numbers();
    ASSERT_EQ(before.size(), 8u);
    // Pins one number to a fixed value. The loop at the end only compares the file with an earlier
    // one and would not notice an error that both share.
    EXPECT_EQ(before[3], 29.5);
    // The same turn about the same point and the same shift make the two move as one body.
    for (TItem3D* const one : {static_cast<TItem3D*>(scan), static_cast<TItem3D*>(implant)}) {
        ItemPose pose = one->Pose();
        pose.Turn(0.4, {{1, 2, 0.5}}, {{5, 5, 5}});
        pose.Position = pose.Position + VolumeVector{{3, -2, 1}};
        one->SetPose(pose);
    }
    const std::vector<double> after = numbers();
    for (std::size_t i = 0; i < before.size(); ++i) EXPECT_NEAR(after[i], before[i], 1e-3) << i;
}

// Rebuilds the place of a turned implant from the numbers in planning.xml and the mesh written
// beside it, and compares it with the mesh in the plan.
TEST(Navident, PutsEachImplantWhereThePlanHasIt) {
    const Program program;
    const OpenWindow window({1000, 700}, {60, 50, 40}, 2);
    const TRawData& volume = *window->Volume();
    auto& items = static_cast<TItem3DCollection&>(*window->Item3DCollection);
    TImplant* const implant = items.AddImplantAtPoint(In(volume, {20, 0, 0}));
    ItemPose pose = implant->Pose();
    pose.Turn(0.7, {{1, 2, 0.5}}, {});
    implant->SetPose(pose);
    const QTemporaryDir home;
    ASSERT_TRUE((NavidentCase{items, volume}.WriteTo(home.path())));

    QDomDocument planning, contents;
    QFile file(home.filePath("planning.xml")), list(home.filePath("content.xml"));
    ASSERT_TRUE(planning.setContent(&file) && contents.setContent(&list));
    const QDomElement found = planning.elementsByTagName("implant").at(0).toElement();
    const auto vector = [&](const char* name) {
        const QStringList numbers = found.elementsByTagName(name).at(0).toElement().text().split(' ');
        return ml::vec3d(numbers.at(0).toDouble(), numbers.at(1).toDouble(), numbers.at(2).toDouble());
    };
    EXPECT_NEAR(length(vector("zaxis")), volume.GetDataSpacing(), 1e-5);
    // The axis named zaxis carries the x of the written mesh, and yaxis its y; the third direction
    // follows from their cross product. They are normalized because their length in the file is
    // the voxel size and not 1.
    const ml::vec3d x = normalized(vector("zaxis")), y = normalized(vector("yaxis")), origin = vector("origin");
    QFile body(home.filePath(found.elementsByTagName("filename").at(0).toElement().text()));
    ASSERT_TRUE(body.open(QIODevice::ReadOnly));
    const auto mesh = ItemMesh::FromStl(body.readAll());
    const ItemMesh planned = implant->GetPolyObjectVTK()->InPatient(volume);
    const auto& step = volume.GetRawSpacing();
    // The origin in the file counts from the centre of the first voxel, which lies half a voxel
    // step from the origin of the volume.
    const ml::vec3d begin = ml::vec3d(volume.Origin().v) + ml::vec3d(step[0], step[1], step[2]) / 2;
    for (const ml::vec3f& p : (*mesh)->Points()) {
        // Each point of the written mesh, set along the three axes, must fall on some point of the
        // planned implant. The order of the points does not matter.
        const ml::vec3d placed = begin + origin + x * p.x + y * p.y + cross(x, y) * p.z;
        EXPECT_TRUE(std::ranges::any_of(planned.Points(),
                                        [&](const ml::vec3f& q) { return distance(ml::vec3d(q), placed) < 0.01; }));
    }
    EXPECT_EQ(contents.elementsByTagName("checksum").count(), 3);
    // The volume takes two bytes for each voxel, and the file must hold more than these alone.
    EXPECT_GT(QFileInfo(home.filePath("dvt.bin")).size(), qint64(2 * volume.VoxelCount()));
}
