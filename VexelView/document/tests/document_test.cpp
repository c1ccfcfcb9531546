/*
 * Checks the document from outside, through its public calls and the files that it leaves in a
 * temporary folder. Most of the tests start from the same sample, whose values are chosen to be
 * hard to carry. Documents are compared by the bytes of their text form, since that covers the
 * whole tree at once. The tests that save set the process-wide switch between JSON and text
 * themselves and end with JSON, its initial state.
 */
#include <gmock/gmock.h>

#include <QColor>
#include <QDir>
#include <QFile>
#include <QImage>
#include <QTemporaryDir>

#include "VexelView/document/xVarororAzerudiDocument.h"

static QByteArray Bytes(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

// The text form serves as the yardstick for equality. The file is overwritten by each call, so its
// bytes are read back at once.
static QByteArray AsText(const xVarororAzerudiDocument& document, const QTemporaryDir& folder) {
    EXPECT_TRUE(document.SaveCXml(folder.filePath("text")));
    return Bytes(folder.filePath("text"));
}

static xVarororAzerudiDocument Sample() {
    xVarororAzerudiDocument document;
    const double vector[] = {1.0 / 3, -1e-300, 7};
    QByteArray block(5000, '\0');
    // As 7 is odd, the first 256 steps already run through each byte value once, zero included; a
    // block treated as a zero-terminated string would come back short.
    for (int i = 0; i < block.size(); ++i) block[i] = char(i * 7);
    document.SetData("COLLECTION_3D::OBJECTS_COUNT", 2);
    document.SetData("COLLECTION_3D::OBJECT_0::OWNER_0::", "AXIAL");
    document.SetData("COLLECTION_3D::OBJECT_0::NAME", QString::fromUtf8("Größe <ł> 36"));
    document.SetData("COLLECTION_3D::OBJECT_0::EMPTY", "");
    document.SetData("MM_0", 0.1);
    document.SetVector("VECTOR", vector, 3);
    document.SetData("BLOCK", block.constData(), block.size());
    document.SetData("SECRET", "abc", 3, "key");
    // With an empty path the four colour parts become tags in the root, such as CLRED.
    document.SetData("", QColor(1, 2, 3, 4));
    return document;
}

TEST(Document, ComesBackEqualInBothForms) {
    QTemporaryDir folder;
    const auto document = Sample();
    const QByteArray expected = AsText(document, folder);
    const QString path = folder.filePath("plan.pr");
    // The files stay between the rounds, so this order tests both changes, from JSON to text and
    // back, and with them the removal of the other form.
    for (const bool json : {true, false, true}) {
        SCOPED_TRACE(json);
        xVarororAzerudiDocument::SetSaveAsJson(json);
        ASSERT_TRUE(document.SaveProject(path));
        EXPECT_EQ(QFile::exists(path + ".json"), json);
        EXPECT_EQ(QFile::exists(path), !json) << "one project has one document";
        const auto loaded = xVarororAzerudiDocument::LoadAuto(path);
        ASSERT_TRUE(loaded) << loaded.error().text;
        EXPECT_EQ(AsText(*loaded, folder), expected);
        double vector[3];
        EXPECT_EQ(loaded->GetVector("VECTOR", vector, 3), 0);
        // Compared exactly on purpose: the number is stored as text and must keep enough digits to
        // give the same double.
        EXPECT_EQ(vector[0], 1.0 / 3);
        QByteArray secret;
        EXPECT_EQ(loaded->GetData("SECRET", secret, "key"), 0);
        EXPECT_EQ(secret, "abc");
    }
}

TEST(Document, TellsWhatIsMissing) {
    auto document = Sample();
    int number = 5;
    double vector[4] = {9, 9, 9, 9};
    // Old contents tell the two rules apart: a missing text empties its target, a missing number
    // or colour leaves it alone.
    QString text = "old";
    QColor colour = Qt::red;
    EXPECT_EQ(document.GetData("NONE", number), -1);
    EXPECT_EQ(document.GetData("COLLECTION_3D::OBJECT_0::NAME", number), -1);
    EXPECT_EQ(number, 5);
    EXPECT_EQ(document.GetData("NONE", text), -1);
    EXPECT_TRUE(text.isEmpty());
    EXPECT_EQ(document.GetVector("VECTOR", vector, 4), -1);
    EXPECT_EQ(document.GetData("NONE::", colour), -1);
    EXPECT_EQ(colour, QColor(Qt::red));
    EXPECT_EQ(document.GetData("", colour), 0);
    EXPECT_EQ(colour, QColor(1, 2, 3, 4));
    document.SetData("FRACTION", 3.9);
    document.SetData("HUGE", 1e30);
    EXPECT_EQ(document.GetData("FRACTION", number), 0);
    EXPECT_EQ(number, 3);
    EXPECT_EQ(document.GetData("HUGE", number), -1);
    document.SetData("DAMAGED", "1 nan 3 ");
    // Set again, because the failed read of four numbers above may have put the stored ones here.
    // Now a 9 afterwards proves that a vector with a nan in it copies nothing.
    vector[1] = 9;
    EXPECT_EQ(document.GetVector("DAMAGED", vector, 3), -1);
    EXPECT_EQ(vector[1], 9);
    EXPECT_EQ(document.EraseTag("NONE"), -1);
    EXPECT_EQ(document.EraseTag("COLLECTION_3D"), 0);
    EXPECT_FALSE(document.TagExists("COLLECTION_3D::OBJECTS_COUNT"));
}

TEST(Document, SaysWhenAFileIsDamaged) {
    QTemporaryDir folder;
    const QString path = folder.filePath("plan.pr");
    const auto check = [&](const QString& file, int keep, Failure::Kind kind) {
        const QByteArray whole = Bytes(file);
        QFile damaged(file);
        // A negative `keep` cuts that many bytes off the end, so -30 leaves a 1000-byte file with
        // 970; otherwise it is the length that remains.
        ASSERT_TRUE(damaged.resize(keep < 0 ? whole.size() + keep : keep));
        const auto loaded = xVarororAzerudiDocument::LoadAuto(path);
        ASSERT_FALSE(loaded) << file.toStdString() << " " << keep;
        EXPECT_EQ(loaded.error().kind, kind);
        EXPECT_THAT(loaded.error().text, testing::HasSubstr("failed to load file: "));
        EXPECT_FALSE(xVarororAzerudiDocument::LoadOrCreate(path).TagExists("MM_0"));
    };
    // Must come before the first save, while neither form exists.
    EXPECT_EQ(xVarororAzerudiDocument::LoadAuto(path).error().kind, Failure::Kind::NotFound);
    for (const bool json : {false, true}) {
        xVarororAzerudiDocument::SetSaveAsJson(json);
        for (const int keep : {0, 100, -30}) {
            // Saves afresh for each cut, which also removes the other form; LoadAuto would
            // otherwise fall back to an intact text and succeed.
            ASSERT_TRUE(Sample().SaveProject(path));
            check(json ? path + ".json" : path, keep, Failure::Kind::BadFile);
        }
    }
    // Saving doesn't create the missing folder but fails.
    EXPECT_FALSE(Sample().SaveProject(folder.filePath("none/plan.pr")));
}

TEST(Document, CarriesFilesAndPictures) {
    QTemporaryDir folder;
    const QString from = folder.filePath("mesh.stl"), to = folder.filePath("new/mesh.stl");
    QFile file(from);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("solid") == 5);
    // Closing flushes the five bytes, which SetFileData then reads through a QFile of its own.
    file.close();
    xVarororAzerudiDocument document;
    ASSERT_TRUE(document.SetFileData("STLFile", from));
    EXPECT_FALSE(document.SetFileData("Other", to));
    EXPECT_FALSE(document.TagExists("Other"));
    ASSERT_TRUE(document.GetFileData("STLFile", to));
    EXPECT_EQ(Bytes(to), "solid");
    EXPECT_FALSE(document.GetFileData("Other", to));
    // The failed call must leave the file from the earlier one as it was.
    EXPECT_EQ(Bytes(to), "solid");

    QImage picture(3, 2, QImage::Format_RGB32), read;
    picture.fill(qRgb(1, 2, 3));
    ASSERT_EQ(document.SetImage("PICTURE", &picture), 0);
    ASSERT_EQ(document.GetImage("PICTURE", &read), 0);
    // QImage's comparison also looks at the format, and the one read from the stored bytes may
    // differ from RGB32.
    EXPECT_EQ(read.convertToFormat(QImage::Format_RGB32), picture);
    EXPECT_EQ(document.GetImage("STLFile::FileStream", &read), -1);
}
