/*
 * Tests how implant entries come out of catalogues and survive a project. The first test writes
 * small catalogues into a temporary folder and looks at inheritance, refused libraries and
 * searches. The second loads the generic libraries, then takes an entry with meshes and colors
 * through saving and loading. The last two build project elements by hand, for old abutment
 * numbers and for tooth implants whose stored values are missing or damaged. The generic libraries
 * are found by relative paths, so the tests must run where the Resources folder lies.
 */
#include <gtest/gtest.h>

#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include <QDir>
#include <QDomDocument>
#include <QFile>
#include <QTemporaryDir>

#include "VexelCAD/io/implants/xAbutmentMaterials.h"
#include "VexelCAD/io/implants/xImplantsDatabase.h"
#include "VexelCAD/io/implants/xMarkerRegistration.h"
#include "VexelCAD/io/project/xLoadProject.h"
#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace {

// A failed assertion ends just this helper, not the test that called it. An empty text would fail
// too, as nothing gets written.
void Write(const QString& path, const char* text) {
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(text) > 0);
}

}  // namespace

TEST(ImplantLibraries, VariantsTakeOverWhatStandsBeforeThem) {
    QTemporaryDir folder;
    // Each odd value has its purpose: Producer lies in an unknown wrapper, the outer limit lacks
    // its Max, "abc" is no number, and the Vertical range has one value of four.
    Write(folder.filePath("maker/own/config.xml"), R"(<Any><Wrapped><Producer>Maker</Producer></Wrapped>
        <Keyword>line</Keyword><MarkerFilename>body.stl</MarkerFilename><SupportFilename>a.stl</SupportFilename>
        <HeightAbutmentLimit><Min>2</Min></HeightAbutmentLimit><OEMSpecificPlatformType>abc</OEMSpecificPlatformType>
        <BorderParameters><Angle><Value>60</Value><MinValue>0</MinValue><MaxValue>90</MaxValue><StepValue>1</StepValue>
          </Angle><Vertical><Value>1</Value></Vertical></BorderParameters>
        <ImplantTypeConfig><Keyword>small</Keyword><GeometryType>CONICAL</GeometryType>
          <HeightAbutmentLimit><Min>2</Min><Max>9</Max></HeightAbutmentLimit></ImplantTypeConfig>
        <ImplantTypeConfig><Keyword>large</Keyword><ClosedSupportFilename>B.stl</ClosedSupportFilename>
          <DisplayInformation>Internal Hex 4.1 x 10 mm</DisplayInformation></ImplantTypeConfig></Any>)");
    // This folder and the next two must not yield a library: one is cut off, one names no body,
    // and one has a signature that doesn't belong to it.
    Write(folder.filePath("damaged/config.xml"), "<Any><Producer>");
    Write(folder.filePath("empty/config.xml"), "<Any/>");
    Write(folder.filePath("changed/config.xml"), "<Any><MarkerFilename>body.stl</MarkerFilename></Any>");
    Write(folder.filePath("changed/config.xml.signature"), "of another file");

    // The first folder doesn't exist, which must not keep the second from being read.
    const xImplantsDatabase database({folder.filePath("missing"), folder.path()});
    ASSERT_EQ(database.GetImplantLibraries().size(), 1u);
    const auto leaves = database.GetImplantLibraries().front().Leaves();
    ASSERT_EQ(leaves.size(), 2u);
    const xImplantLibraryEntry &small = *leaves[0], &large = *leaves[1];
    EXPECT_EQ(small.producer, "Maker");
    // "line" comes from the outer entry, and "small" must not leak over from the sibling.
    EXPECT_EQ(large.keywords, (QStringList{"line", "large"}));
    EXPECT_EQ(small.geometryType, xImplantLibraryEntry::TGeometryType::Conical);
    EXPECT_EQ(small.heightAbutmentLimit->at(1), 9);
    // The outer limit had just a Min and the whole one belongs to the sibling, so nothing is left
    // to inherit.
    EXPECT_FALSE(large.heightAbutmentLimit);
    EXPECT_FALSE(large.platformType);
    // Angle is inherited, while the incomplete Vertical was dropped.
    ASSERT_EQ(large.border.size(), 1u);
    EXPECT_EQ(large.border.at("Angle").most, 90);
    // "4.1 x 10 mm" is cut at the x, which leaves the diameter.
    EXPECT_EQ(large.GetPlatformSize(true), "4.1mm");
    // Hex is found first, and without "external" in the texts it counts as Internal.
    EXPECT_EQ(GetAbutmentConnectionTypeTag(large.GetAbutmentConnectionType()), "Internal");
    // Neither the folder nor the case of the file name matters, as the catalogue says "B.stl".
    EXPECT_EQ(database.FindBySupportFilename("elsewhere/b.STL"), &large);
    // "OWN" occurs just as the name of the catalogue's folder, and there in lower case.
    EXPECT_EQ(database.FindByDisplayInformations({"OWN", "small"}), &small);
    // Loads into a copy, because the entries of the database are const.
    EXPECT_FALSE(xImplantLibraryEntry(small).LoadMeshes());  // its files are missing
}

TEST(ImplantLibraries, TheGenericOnesAreWholeAndComeBackFromProjects) {
    const QDir resources("Resources/cad_implant_libraries");
    const xImplantsDatabase database({resources.path()});
    const xAbutmentMaterials materials({"Resources"});
    ASSERT_EQ(database.GetImplantLibraries().size(), 2u);
    for (const xImplantLibraryEntry& library : database.GetImplantLibraries())
        for (const xImplantLibraryEntry* const leaf : library.Leaves()) {
            xImplantLibraryEntry entry = *leaf;
            const Status loaded = entry.LoadMeshes();
            ASSERT_TRUE(loaded) << loaded.error().text;
            EXPECT_TRUE(entry.IsValid() && entry.ShouldExportVerification());
            EXPECT_FALSE(entry.screwAccess.empty());
            // Two materials are offered just for titanium that can be coated, so this also checks
            // that the materials table knows these entries.
            EXPECT_EQ(materials.GetOffered(entry).size(), 2u);
            for (const auto part : {ImplantPart::Marker, ImplantPart::Support, ImplantPart::Implant, ImplantPart::Screw,
                                    ImplantPart::Analog}) {
                ASSERT_TRUE(entry.Mesh(part));
                // A mesh that exists may still hold no body, hence the volume.
                EXPECT_GT(entry.Mesh(part)->ComputeVolume(), 1);
            }
        }

    xImplantLibraryEntry entry = *database.GetImplantLibraries().front().Leaves().front();
    ASSERT_TRUE(entry.LoadMeshes());
    entry.material = 2;
    entry.border["Angle"] = {60, 0, 90, 1};
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetName("Colors");
    colors->SetNumberOfComponents(3);
    colors->SetNumberOfTuples(entry.Mesh(ImplantPart::Marker)->GetNumberOfPoints());
    // The channels get 50, 51 and 52, so that a mix-up of components would show.
    for (int i = 0; i < 3; ++i) colors->FillComponent(i, 50 + i);
    entry.Mesh(ImplantPart::Marker)->GetPointData()->AddArray(colors);
    QTemporaryDir folder;
    xSaveProject save(folder.path(), "project", TMode(), false);
    ASSERT_TRUE(save.Open());
    QDomDocument document;
    QDomElement root = document.createElement("Root");
    document.appendChild(root);
    entry.isPolygonShapeChosen = true;
    entry.WriteData(document, root, &save);
    QDomElement own = root.firstChildElement();
    // Puts the marker's mesh under the coded marker's name into the element just written, so that
    // reading has to fill this part too.
    xSerializeLibrary::WriteMesh(document, own, "TessalyMarkerMesh", entry.Mesh(ImplantPart::Marker).get(), &save);
    save.AddProject(document.toByteArray());
    // The project must be closed before it is loaded again below.
    ASSERT_TRUE(save.Close());

    xLoadProject load(folder.path(), "project", TMode());
    ASSERT_TRUE(load.Open(false));
    QDomDocument stored;
    ASSERT_TRUE(stored.setContent(load.GetProjectBuffer()));
    xImplantLibraryEntry back;
    ASSERT_TRUE(back.ReadData(stored.documentElement().firstChildElement(), &load));
    EXPECT_TRUE(back == entry);
    EXPECT_TRUE(back.Mesh(ImplantPart::CodedMarker));
    // Looks at values one by one besides the comparison of whole entries, so that a failure tells
    // which of them got lost.
    EXPECT_EQ(back.material, 2);
    EXPECT_TRUE(back.isPolygonShapeChosen);
    EXPECT_EQ(back.border, entry.border);
    vtkDataArray* const kept = back.Mesh(ImplantPart::Marker)->GetPointData()->GetArray("Colors");
    ASSERT_TRUE(kept);
    // The third channel of some point in the middle: 50 + 2.
    EXPECT_EQ(kept->GetComponent(7, 2), 52);
    EXPECT_EQ(back.angulationAbutmentLimit, entry.angulationAbutmentLimit);
    EXPECT_EQ(back.axisAsymmetric, entry.axisAsymmetric);
    EXPECT_EQ(back.Mesh(ImplantPart::Support)->GetNumberOfPolys(),
              entry.Mesh(ImplantPart::Support)->GetNumberOfPolys());
}

TEST(ImplantLibraries, KnowTheAbutmentsOfOldProjects) {
    // Each row has the version, the stored number and what must come out. In 1.24.0 a 0 becomes 1,
    // a 2 becomes 0 and a 7 has no meaning, while 1.24.1 keeps its 2.
    for (const auto& [version, stored, type] :
         {std::tuple("1.24.0", 0, std::optional(1)), {"1.24.0", 2, 0}, {"1.24.0", 7, std::nullopt}, {"1.24.1", 2, 2}}) {
        QDomDocument document;
        QDomElement root = document.createElement("ImplantLibraryEntry");
        xSerializeLibrary::WriteArray(document, root, "AbutmentType", &stored, 1);
        // Needs no folder, because the entry has no meshes and just the version is asked for.
        xLoadProject project({}, {}, TMode());
        project.ParseVersion(version);
        xImplantLibraryEntry entry;
        ASSERT_TRUE(entry.ReadData(root, &project));
        EXPECT_EQ(entry.abutmentType, type) << version << ' ' << stored;
    }
}

TEST(ToothImplants, HaveNoValuesThatTheProjectLacks) {
    ToothImplants implants;
    implants[36].point = {1, 2, 3};
    implants[46].point = {4, 5, 6};
    implants[36].turnError = 0.3f;
    QDomDocument document;
    QDomElement root = document.createElement("Root");
    document.appendChild(root);
    implants.Write(document, root, "Implants", nullptr);
    const QDomElement list = root.firstChildElement();
    // Damages the point of the last tooth in the list, which is 46. Four Base64 characters hold
    // three bytes, too few for three floats.
    list.lastChildElement().firstChildElement("RegistrationPoint").firstChild().setNodeValue("AAAA");
    ToothImplants back;
    back.Read(list, nullptr);
    EXPECT_EQ(back[36].point, implants[36].point);
    // A point that can't be read must stay empty instead of becoming some default position.
    EXPECT_FALSE(back[46].point);
    EXPECT_EQ(back[36].turnError, 0.3f);
    // Was not set before writing, so it must not come back as zero.
    EXPECT_FALSE(back[46].turnError);
}
