/*
 * Checks that anonymous copies of a project, an image series, a picture and a mesh lose what tells
 * the patient and keep what is needed to work with them. Each test plants the patient's data in a
 * temporary folder, makes the copy in a second one and looks at the result. For series, picture
 * and mesh `Traces` searches names and raw bytes, first in the source to show that it finds
 * something, then in the copy. The project's values can't be found that way, so its test loads the
 * copies and compares single tags.
 */
#include <dcmtk/config/osconfig.h>
#include <dcmtk/dcmdata/dctk.h>
#include <gtest/gtest.h>

#include <QDir>
#include <QDirIterator>
#include <QImage>

#include "VexelOpen/study/SavedProject.h"
#include "VexelOpen/study/SeriesReader.h"
#include "VexelOpen/study/anonymous/AnonymousCopy.h"
#include "VexelOpen/study/tests/fixture.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "foundation/study/TStudy.h"

namespace {

// `Traces` looks for these values in lower case, so a change here needs the same change in its
// list of words.
TStudy Patient() {
    TStudy study;
    study.patient_name = "Meierling^Jo";
    study.patient_id_num = "PID77123";
    study.patient_dob = "19720604";
    return study;
}

/// Whatever in the folder tells the patient, by a file's name or its bytes.
QStringList Traces(const QString& folder) {
    QStringList found;
    for (QDirIterator files(folder, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
        QFile file(files.next());
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        // The path counts only from the folder on, so the name of the temporary folder can't give
        // a match. Name and content are put in lower case, so the words in the list must be lower
        // case as well.
        const QByteArray bytes = file.fileName().mid(folder.size()).toUtf8().toLower() + file.readAll().toLower();
        for (const char* word : {"meierling", "pid77123", "19720604", "04.06.1972", "secret-uid", "1.2.3.4.5"})
            if (bytes.contains(word)) found << file.fileName() + ": " + word;
    }
    return found;
}

}  // namespace

TEST(AnonymousCopyTest, KeepsThePlanAndForgetsThePatient) {
    const QTemporaryDir from, to;
    xVarororAzerudiDocument plan;
    // The surname in PATIENT_DATA differs from the one in `Patient()`, and A::OBJECT_NAME holds
    // both: the copy has to collect names from the plan as well as from the identity it is given.
    // The last two entries contain the first name and the digits of the birth date, but must come
    // through unchanged.
    const std::pair<const char*, const char*> texts[] = {{"PATIENT_DATA", "Altmann^Jo\nPID77123\n19720604"},
                                                         {"DICOM_DATA", "PATIENT_NAME=Meierling^Jo"},
                                                         {"CUSTOM_REPORT::PAGE", "Meierling"},
                                                         {"A::OBJECT_NAME", "MEIERLING_Altmann_lower 04.06.1972"},
                                                         {"A::OBJECT_NOTE", "jo's joint"},
                                                         {"A::MANUFACTURER_NAME", "Jo Implants"},
                                                         {"A::ORIGIN", "19720604 3.5"}};
    for (const auto& [tag, text] : texts) plan.SetData(tag, text);
    // The name stands in a header of 84 bytes, followed by bytes of 0xFE, which never occur in
    // UTF-8. Handling the stream as text would damage them.
    QByteArray mesh = QByteArray("solid Meierling").leftJustified(84, '\0') + QByteArray(100, '\xFE');
    plan.SetData("A::STLFile::FileStream", mesh.constData(), mesh.size());
    plan.SetData("CHECKSUM_PR", "old");
    for (const char* suffix : {".pr", ".stlinfo", ".mobile"})
        ASSERT_TRUE(plan.SaveProject(from.filePath(QString("Plan") + suffix)));
    // Lies beside the plan under the same base name and has to arrive under the new one.
    QFile voxels(from.filePath("Plan.prinfo"));
    ASSERT_TRUE(voxels.open(QIODevice::WriteOnly) && voxels.write("voxels") == 6);
    voxels.close();

    // The tree's values are enciphered or packed, so they are looked at one by one.
    ASSERT_TRUE(AnonymousCopy::Project(from.path(), "Plan", Identity(Patient()), to.path(), "X"));
    for (const char* suffix : {".pr", ".stlinfo", ".mobile"}) {
        const auto copy = xVarororAzerudiDocument::LoadAuto(to.filePath(QString("X") + suffix));
        ASSERT_TRUE(copy);
        QString text;
        // These tags must be gone altogether, not just emptied or rewritten.
        for (const char* tag : {"PATIENT_DATA", "DICOM_DATA", "CUSTOM_REPORT::PAGE", "CHECKSUM_PR"})
            EXPECT_FALSE(copy->TagExists(tag)) << tag;
        copy->GetData("A::OBJECT_NAME", text);
        // Both surnames are replaced whatever their case, and so is the birth date written with
        // dots; the rest of the text stays.
        EXPECT_EQ(text, "X_X_lower X");
        copy->GetData("A::OBJECT_NOTE", text);
        EXPECT_EQ(text, "X's joint");
        copy->GetData("A::MANUFACTURER_NAME", text);
        EXPECT_EQ(text, "Jo Implants");
        copy->GetData("A::ORIGIN", text);
        EXPECT_EQ(text, "19720604 3.5");
        QByteArray stream;
        copy->GetData("A::STLFile::FileStream", stream);
        // Nine letters give way to nine X, so the stream keeps its length and every later byte its
        // place.
        EXPECT_EQ(stream, QByteArray(mesh).replace("Meierling", "XXXXXXXXX"));
    }
    EXPECT_TRUE(QFile::exists(to.filePath("X.prinfo")));
}

TEST(AnonymousCopyTest, KeepsTheVolumeAndForgetsThePatient) {
    const QTemporaryDir from, to;
    const QStringList files = fixture::Write(from.path(), fixture::RampVolume());
    // Puts the patient in places that are easy to miss: a free description, a private element and
    // an item nested in a sequence.
    fixture::Edit(files, [](DcmDataset& image) {
        image.putAndInsertString(DCM_PatientName, "Meierling^Jo");
        image.putAndInsertString(DCM_PatientID, "PID77123");
        image.putAndInsertString(DCM_PatientBirthDate, "19720604");
        image.putAndInsertString(DCM_SeriesDescription, "Meierling, Jo");
        image.putAndInsertString(DCM_StudyInstanceUID, "1.2.3.4.5");
        // Element 0010 of an odd group names the owner of the private elements 1000 to 10FF, so
        // the next line needs it.
        image.putAndInsertString(DcmTag(0x0009, 0x0010, EVR_LO), "MAKER");
        image.putAndInsertString(DcmTag(0x0009, 0x1001, EVR_LO), "Meierling");
        DcmItem* request = nullptr;
        ASSERT_TRUE(image.findOrCreateSequenceItem(DCM_ReferencedStudySequence, request).good());
        request->putAndInsertString(DCM_PatientName, "Meierling");
        // Begins with the study's uid, so the search for that uid finds this longer one too.
        request->putAndInsertString(DCM_ReferencedSOPInstanceUID, "1.2.3.4.5.6");
    });
    // Without a hit here, an empty result for the copy would prove nothing.
    ASSERT_FALSE(Traces(from.path()).isEmpty());

    ASSERT_TRUE(AnonymousCopy::Series(from.path(), to.path(), "study"));
    // Comparing with an empty list, unlike asking `isEmpty`, prints the traces when the test
    // fails.
    EXPECT_EQ(Traces(to.path()), QStringList());
    QStringList copies;
    for (const QFileInfo& file : QDir(to.path()).entryInfoList(QDir::Files)) copies << file.filePath();
    // Both series are read by the same reader, and the copy must give the same size, spacing and
    // origin.
    const auto before = ReadSeries(files), after = ReadSeries(copies);
    ASSERT_TRUE(before && after);
    EXPECT_EQ(after->dims, before->dims);
    EXPECT_EQ(after->spacing, before->spacing);
    EXPECT_EQ(after->origin, before->origin);
}

TEST(AnonymousCopyTest, KeepsThePictureAndForgetsItsTexts) {
    const QTemporaryDir from, to;
    QImage picture(20, 10, QImage::Format_RGB32);
    picture.fill(Qt::red);
    // Stored in the PNG beside the pixels; the check on the source below shows that the search can
    // see it there.
    picture.setText("Title", "Meierling");
    ASSERT_TRUE(picture.save(from.filePath("a.png")));
    ASSERT_FALSE(Traces(from.path()).isEmpty());
    ASSERT_TRUE(AnonymousCopy::Picture(from.filePath("a.png"), to.filePath("a.png")));
    EXPECT_EQ(Traces(to.path()), QStringList());
    // PNG loses nothing, so the colour can be compared exactly.
    EXPECT_EQ(QImage(to.filePath("a.png")).pixelColor(3, 3), QColor(Qt::red));
}

TEST(AnonymousCopyTest, KeepsTheMeshAndForgetsItsHeader) {
    const QTemporaryDir from, to;
    // A closed tetrahedron, its corners listed so that all four faces look outwards.
    const float corners[4][3] = {{0, 0, 0}, {9, 0, 0}, {0, 9, 0}, {0, 0, 9}};
    const int triangles[4][3] = {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}};
    // Binary STL: 80 bytes of header with the name, then the number of triangles as four bytes,
    // lowest first.
    QByteArray stl = QByteArray("Meierling").leftJustified(80) + QByteArray("\4\0\0\0", 4);
    for (const auto& triangle : triangles) {
        // Each triangle takes 50 bytes: 12 for a normal left at zero, 36 for three corners and 2
        // for attributes.
        stl += QByteArray(12, '\0');
        for (const int corner : triangle) stl += QByteArray(reinterpret_cast<const char*>(corners[corner]), 12);
        stl += QByteArray(2, '\0');
    }
    QFile file(from.filePath("a.stl"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(stl) == stl.size());
    file.close();
    ASSERT_FALSE(Traces(from.path()).isEmpty());
    for (const char* name : {"a.stl", "a.ply"}) {
        const Status copied = AnonymousCopy::Mesh(file.fileName(), to.filePath(name));
        ASSERT_TRUE(copied) << copied.error().text;
        EXPECT_TRUE(QFile::exists(to.filePath(name)));
    }
    // 84 + 4 * 50 = 284 bytes, so the copy still holds four triangles and a header of full length.
    EXPECT_EQ(QFileInfo(to.filePath("a.stl")).size(), stl.size());
    EXPECT_EQ(Traces(to.path()), QStringList());
}
