/*
 * Writes settings through the global functions and reads them back, then compares plainIni with
 * QSettings on the same files. The fixture points the engine at options.ini in a temporary folder.
 * Reopening the engine between writing and reading makes the values come from disk and not from
 * memory. Content shows what the file holds, which matters where the engine must leave it alone.
 */
#include <gtest/gtest.h>

#include <QColor>
#include <QFile>
#include <QRect>
#include <QSettings>
#include <QTemporaryDir>

#include "foundation/settings/Settings.h"
#include "foundation/settings/plainIni.h"
#include "foundation/settings/xIni.h"

namespace {

class SettingsTest : public testing::Test {
protected:
    void Open(const QByteArray& content) {
        QFile file(folder.filePath("options.ini"));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        // Flushes the content before the engine opens the same file.
        file.close();
        OpenEngine();
    }
    void OpenEngine() {
        // Closing first turns a second call into a restart. The path has to be set before the
        // engine starts, as that is when the file is looked for.
        CloseSettingsEngine();
        SetLocalSettingsPath(folder.path() + '/');
        InitSettingsEngine();
    }
    QByteArray Content() const {
        QFile file(folder.filePath("options.ini"));
        // Tells a file that was never created from an empty one.
        return file.open(QFile::ReadOnly) ? file.readAll() : "absent";
    }

    Context context;
    QTemporaryDir folder;
};

TEST_F(SettingsTest, KeepsEveryKindOfValue) {
    // The file has to exist beforehand, even if empty, or the writes below would fail.
    Open("");
    EXPECT_TRUE(WriteIntegerSetting("MainSettings", "Logging", 3));
    EXPECT_TRUE(WriteStringSetting("", "Top", "Zahnärztin; \"A, B\""));
    EXPECT_TRUE(WriteFloatSetting("A/B", "Length", 0.1));
    EXPECT_TRUE(WriteByteArraySetting("A", "Bytes", QByteArray("\0\xff", 2)));
    WriteColorSetting("A", "Back", QColor(1, 2, 3, 4));
    OpenEngine();
    EXPECT_EQ(ReadIntegerSetting("MainSettings", "Logging", 1), 3);
    EXPECT_EQ(ReadStringSetting("", "Top", ""), "Zahnärztin; \"A, B\"");
    EXPECT_EQ(ReadFloatSetting("A/B", "Length", 7), 0.1);
    EXPECT_EQ(ReadByteArraySetting("A", "Bytes", ""), QByteArray("\0\xff", 2));
    // Alpha isn't kept: 4 was written, and the colour comes back opaque.
    EXPECT_EQ(ReadColorSetting("A", "Back", Qt::white), QColor(1, 2, 3));
    EXPECT_TRUE(ExistsSection("A"));
    // Section names are case-sensitive, and A/B doesn't count as a section although a value was
    // written under it.
    EXPECT_FALSE(ExistsSection("a"));
    EXPECT_FALSE(ExistsSection("A/B"));
}

TEST_F(SettingsTest, ReadsForgivingly) {
    Open("[A]\nComma=\"1,5\"\nWord=much\nBack_red=300\n");
    // A decimal comma is accepted as well as a point.
    EXPECT_EQ(ReadFloatSetting("A", "Comma", 0), 1.5);
    // A value that is no number gives 0; the default of 7 is just for absent keys.
    EXPECT_EQ(ReadFloatSetting("A", "Word", 7), 0);
    // Even the default is rounded to six significant digits.
    EXPECT_EQ(ReadFloatSetting("A", "Absent", 0.1234567), 0.123457);
    // A colour is stored by component, and 300 exceeds the limit of 255. The result is an invalid
    // colour, not the default.
    EXPECT_FALSE(ReadColorSetting("A", "Back", Qt::white).isValid());
}

TEST_F(SettingsTest, NeverCreatesTheFile) {
    // Tried without opening the engine here and then with it open on a folder that has no
    // options.ini; both must fail.
    EXPECT_FALSE(WriteIntegerSetting("A", "Key", 1));
    OpenEngine();
    EXPECT_FALSE(WriteIntegerSetting("A", "Key", 1));
    CloseSettingsEngine();
    EXPECT_EQ(Content(), "absent");
    EXPECT_FALSE(settings_ini);
    // Reading still works with the engine closed and yields the default.
    EXPECT_EQ(ReadIntegerSetting("A", "Key", 5), 5);
}

TEST_F(SettingsTest, LeavesADamagedFileAlone) {
    // The last line breaks off before any equals sign, which marks the file as damaged.
    const QByteArray damaged = "[A]\nKey=4\nhalf a li";
    Open(damaged);
    EXPECT_EQ(context.settings().state(), Settings::State::Damaged);
    EXPECT_FALSE(context.settings().Open());
    // What stands before the damage can still be read, but writing is refused so that the file
    // stays as it is, byte for byte.
    EXPECT_EQ(ReadIntegerSetting("A", "Key", 0), 4);
    EXPECT_FALSE(settings_ini);
    EXPECT_FALSE(WriteIntegerSetting("A", "Key", 5));
    CloseSettingsEngine();
    EXPECT_EQ(Content(), damaged);
}

TEST(PlainIni, ReadsAndWritesWhatQSettingsDoesAndBuildsNoObjects) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("a.ini");
    // Holds characters that an INI file must quote or escape. The b and the 9 follow characters
    // written as hex escapes and are hex digits themselves, so a careless writer would make them
    // part of the escape.
    const QString odd = QString::fromUtf8("Müller, \"Ana\"\n\\ \u5C71b;=#%") + QChar(0x2028) + "9";
    const QMap<QString, QString> texts = {{"a", odd}, {"b", ""}, {"c", "@Variant(x)"}, {"d", "19800102"}};
    {
        // The inner block ends the life of this object, which writes the file before plainIni
        // reads it.
        QSettings theirs(path, QSettings::IniFormat);
        for (auto text = texts.begin(); text != texts.end(); ++text) theirs.setValue(text.key(), *text);
        // Neither the object nor the value in a group may turn up in the result, which has to
        // equal texts.
        theirs.setValue("object", QRect(1, 2, 3, 4));
        theirs.setValue("Other/a", "other");
    }
    EXPECT_EQ(plainIni::Read(path), texts);
    QFile::remove(path);
    ASSERT_TRUE(plainIni::Write(path, texts));
    EXPECT_EQ(plainIni::Read(path), texts);
    const QSettings theirs(path, QSettings::IniFormat);
    for (auto text = texts.begin(); text != texts.end(); ++text)
        EXPECT_EQ(theirs.value(text.key()).toString(), *text) << text.key().toStdString();

    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // A hand-made file: a Latin-1 byte, an unquoted comma, spaces around the equals sign and a
    // comment line. The entry that claims to be an object must be dropped, and so must the other
    // section.
    file.write("name = M\xFCller, Ana\r\n;dob=1\nhuge=@Variant(\\0\\0\\0\\x7f\\xff\\xff\\xff)\n[Other]\nname=x");
    file.close();
    EXPECT_EQ(plainIni::Read(path), (QMap<QString, QString>{{"name", QString::fromUtf8("Müller, Ana")}}));
}

}  // namespace
