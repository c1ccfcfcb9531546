/*
 * Checks the way from a decoded scan to files for other programs and back. Decoded builds a design
 * whose scan is the marker mesh of a library implant, coloured and placed at a tooth. The test
 * converts that design, writes it in the ThreeShape layout to a temporary folder and reads the
 * mesh again. It looks at the tooth number in the info text and at the colours of the first and
 * last points.
 */
#include <gtest/gtest.h>
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include <QFile>
#include <QTemporaryDir>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/io/implants/xTessalyDatabase.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/library/scanbodies/tests/ScannedMarker.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/steps/Roles.h"
#include "VexelView/cad/scanbodies/ConvertDecoding.h"
#include "foundation/Context.h"
#include "foundation/settings/xIni.h"

namespace {

/// A coloured scan of a coded healing abutment that was found at a tooth.
std::shared_ptr<Design> Decoded(int tooth) {
    const xImplantsDatabase libraries(xTessalyDatabase::LibraryFolders(),
                                      xImplantLibraryEntry::TImplantLibraryEntryType::TessalyDecoding);
    // Copies the entry, so the meshes are loaded into an object that the design can share and not
    // into the list of libraries.
    const auto implant = std::make_shared<xImplantLibraryEntry>(*libraries.GetImplantLibraries().front().Leaves()[4]);
    if (!implant->LoadMeshes()) return nullptr;
    ScannedMarker scan(*implant->Mesh(ImplantPart::Marker), {});
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetName(xArrayNames::Colors);
    colors->SetNumberOfComponents(3);
    // One tuple for each point. The test recognises the scan later by its green value, 90.
    for (vtkIdType i = 0; i < scan.mesh->GetNumberOfPoints(); ++i) colors->InsertNextTuple3(200, 90, 80);
    scan.mesh->GetPointData()->AddArray(colors);
    auto design = std::make_shared<Design>();
    design->jaw = xDocument::Maxilla;
    design->Set(Roles::Model, 0, std::move(scan.mesh));
    design->implants[tooth].implant = implant;
    design->implants[tooth].transform = scan.pose;
    return design;
}

}  // namespace

TEST(ConvertedDecodings, NameTeethAsOtherProgramsDoAndKeepTheScansColors) {
    const Context context;
    const QTemporaryDir folder;
    SetLocalSettingsPath(folder.path() + '/');
    ASSERT_TRUE(QFile(folder.filePath("options.ini")).open(QFile::WriteOnly));
    InitSettingsEngine();
    WriteIntegerSetting("MainSettings", "UseUSToothMap", 1);
    // Makes sure that the US numbers are on: the program now shows 26 as 14, so "Tooth 26" in the
    // info below proves that the export doesn't follow this setting.
    ASSERT_EQ(ToothText(26), "14");

    const auto design = Decoded(26);
    ASSERT_TRUE(design);
    const auto jaws = ConvertDecoding({design}, 0.3, Job::Silent());
    ASSERT_TRUE(jaws) << jaws.error().text;
    const ConvertedJaw& jaw = jaws->front();
    EXPECT_TRUE(jaw.info.contains("\nTooth 26:\n")) << jaw.info.toStdString();

    const ScanSource source{"jaw", "ply", {}};
    const QStringList files = FilesOf(jaw, source, TTessalyDecodingExportType::ThreeShape, folder.path());
    const Status written = WriteConverted(jaw, source, files);
    ASSERT_TRUE(written) << written.error().text;
    const auto read = xFileUtils::ReadMeshFile(files[1], false);
    ASSERT_TRUE(read) << read.error().text;
    auto* const colors = read->mesh->GetPointData()->GetArray(xArrayNames::Colors);
    ASSERT_TRUE(colors);
    // The file holds the scan's points first and those of the bodies after them, so index 0
    // belongs to the scan and index all - 1 to a body. The scan keeps its 90, while the body's
    // point has 255.
    const vtkIdType gum = jaw.model->GetNumberOfPoints(), all = gum + jaw.bodies->GetNumberOfPoints();
    ASSERT_EQ(colors->GetNumberOfTuples(), all);
    EXPECT_EQ(colors->GetComponent(0, 1), 90);
    EXPECT_EQ(colors->GetComponent(all - 1, 1), 255);
}
