/*
 * Decodes short byte strings of known meaning and checks which encoding wins, then tests how a
 * study stores its fields by text key. The expected texts are UTF-8 literals in the source.
 */
#include <gtest/gtest.h>

#include "foundation/study/TStudy.h"
#include "foundation/text/EncodingUtil.h"

using namespace EncodingUtil;

namespace {

TEST(Encoding, IsDetected) {
    // A byte order mark is dropped. Where several candidates decode without loss, the first one
    // wins: byte E9 is valid in both Cp1252 and Cp1251, so their order decides.
    const struct {
        QByteArray bytes;
        std::initializer_list<Encoding> candidates;
        const char* text;
    } cases[] = {
        {"caf\xc3\xa9", {Cp437}, "café"},
        {"\xef\xbb\xbf"
         "caf\xc3\xa9",
         {Cp437},
         "café"},
        {"caf\xe9", {Cp1252, Cp1251}, "café"},
        {"caf\x82", {Cp437, Cp1252}, "café"},
        {"\xcf\xf0\xe8", {Cp1251}, "При"},
    };
    for (const auto& expected : cases)
        EXPECT_EQ(decodeAuto(expected.bytes, expected.candidates).toStdString(), expected.text);
}

TEST(Encoding, FallsBackToLatin1) {
    EXPECT_EQ(DecodeUtf8OrLatin1("\xe9"), QString("é"));
    // The three bytes are valid UTF-8, but the text ends at the zero byte.
    EXPECT_EQ(DecodeUtf8OrLatin1(std::string("a\0b", 3)), "a");
    // 12 lies beyond the last encoding, so there is no codec and the text is null.
    EXPECT_TRUE(decode("a", static_cast<Encoding>(12)).isNull());
    EXPECT_EQ(decode(encode("Ж", Koi8R), Koi8R), "Ж");
}

TEST(Study, KeepsTextsByKey) {
    TStudy study;
    EXPECT_EQ(study.returnValue("images_count"), "0");
    study.setValue("patient_name", "Doe^Jane");
    // Keys are case-sensitive, so this must not overwrite the name set before.
    study.setValue("Patient_Name", "nobody");
    // Text that isn't a UUID is stored as the null UUID.
    study.setValue("doctor_uuid", "no uuid");
    EXPECT_EQ(study.patient_name, "Doe^Jane");
    EXPECT_EQ(study.returnValue("doctor_uuid"), QUuid().toString());
    EXPECT_FALSE(study.isCloudStudy());
    study.studyType = 3;
    EXPECT_TRUE(study.isCloudStudy());
}

}  // namespace
