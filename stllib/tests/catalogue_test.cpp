/*
 * Tests the way of a catalogue from JSON to STLCatalogue and back. They settle what the parser
 * forgives, such as one bad record or a list of the wrong type, what it refuses, where it looks
 * for fields that may stand in several places, and that written catalogues read back with the same
 * values.
 */
#include <gtest/gtest.h>

#include <limits>

#include "stllib/catalogue/parseCatalogue.h"
#include "stllib/catalogue/serializeCatalogue.h"
#include "stllib/tests/BigCatalogue.h"

using namespace ssc::stlapi;
using rapidjson_serializer::serializeCatalogue;

namespace {

std::optional<STLCatalogue> Parse(const QByteArray& json, QStringList* skipped = nullptr) {
    return simdjson_parser::parseCatalogue(json.constData(), std::size_t(json.size()), skipped);
}

}  // namespace

TEST(Catalogue, LosesOnlyTheBadRecordAndNamesIt) {
    QStringList skipped;
    // Four of the six entries must go: the one with a fraction as data id, the one with a text as
    // id, the bare number and the one whose jsonData holds a list. An unknown field does no harm.
    // The data id of the first is the largest signed 64-bit number, which a detour through double
    // would round.
    const auto catalogue = Parse(R"({"implants": [
        {"id": 1, "name": "good", "stlDataId": 9223372036854775807},
        {"id": 2, "name": "half", "stlDataId": 12.5},
        {"id": "3", "name": "text"},
        7,
        {"id": 4, "name": "list", "jsonData": "[1]"},
        {"id": 5, "name": "last", "unknown": {"a": 1}}]})",
                                 &skipped);
    ASSERT_TRUE(catalogue);
    ASSERT_EQ(catalogue->implants.size(), 2);
    EXPECT_EQ(catalogue->implants[0].stlDataId, std::numeric_limits<Id>::max());
    EXPECT_EQ(catalogue->implants[1].name, "last");
    EXPECT_EQ(skipped.size(), 4);
    EXPECT_TRUE(skipped.join('\n').contains("\"half\""));
}

TEST(Catalogue, ReadsOnlyJsonObjects) {
    for (const char* json : {"", "{", "not json", "{\"implants\": [}"}) EXPECT_FALSE(Parse(json)) << json;
    // Whole JSON of the wrong shape gives an empty catalogue, while the broken texts above give
    // none at all.
    for (const char* json : {"{}", "[]", "{\"implants\": {}}"}) {
        const auto catalogue = Parse(json);
        ASSERT_TRUE(catalogue) << json;
        EXPECT_TRUE(catalogue->implants.isEmpty());
    }
}

TEST(Catalogue, TakesFieldsFromEachPlaceTheyMayStandIn) {
    // The empty extrusionIds of the implant gives way to the list in jsonData, where 4 stays, "5"
    // is read as 5, and 0 and "x" are dropped. A defaultSleeveId of 0 stays 0 and doesn't turn
    // into a missing one. For pins, jsonData may be an object or a text that holds one.
    const auto catalogue = Parse(R"({
        "implants": [{"extrusionIds": [], "defaultSleeveId": 0,
                      "jsonData": {"diameter": 4.1, "extrusionIds": [4, 0, "5", "x"], "nested": {"a": 1}}}],
        "pins": [{"jsonData": "{\"defaultExtrusionId\": 12, \"color\": 3}"}, {"defaultExtrusionId": 7}],
        "sleeves": [{"type": 0, "jsonData": {"type": 1, "dextsleeve": 5}},
                    {"jsonData": {"dlipsleevepin": 3, "hexagon_diameterguide": 4}}],
        "extrusions": [{}]})");
    ASSERT_TRUE(catalogue);
    const STLImplant& implant = catalogue->implants[0];
    EXPECT_EQ(implant.diameter, 4.1);
    EXPECT_EQ(implant.extrusionIds, (IdList{4, 5}));
    EXPECT_EQ(implant.defaultSleeveId, std::optional<Id>(0));
    EXPECT_EQ(implant.defaultExtrusionId, std::nullopt);
    EXPECT_FALSE(implant.jsonData.contains("nested"));
    EXPECT_EQ(catalogue->pins[0].defaultModelId, std::optional<Id>(12));
    EXPECT_EQ(catalogue->pins[0].color, 3);
    EXPECT_EQ(catalogue->pins[1].defaultModelId, std::optional<Id>(7));
    EXPECT_EQ(catalogue->sleeves[0].dextsleeve, 5);
    EXPECT_EQ(catalogue->sleeves[1].hexagon_diameterguide, 4);
    EXPECT_EQ(catalogue->extrusions[0].supportrmodel, 5);
}

TEST(Catalogue, ReadsBackWhatItWrote) {
    STLCatalogue catalogue = BigCatalogue(3, 600);
    STLSleeve sleeve;
    sleeve.id = 9;
    sleeve.type = 1;
    // Quotes and letters outside ASCII test the escaping; 0.1 is compared exactly and must not
    // lose digits.
    sleeve.original_name = QStringLiteral("Møller__S5 \"α\"");
    sleeve.dextsleeve = 0.1;
    sleeve.double_cutguide = true;
    sleeve.inverseStlDataId = 8;
    catalogue.sleeves.append(sleeve);
    const auto json = serializeCatalogue(catalogue);
    ASSERT_TRUE(json);
    const auto back = Parse(*json);
    ASSERT_TRUE(back);
    ASSERT_EQ(back->implants.size(), 600);
    // Each maker has 200 implants, so 321 is number 121 of the second maker, in its second line.
    const STLImplant &before = catalogue.implants[321], &after = back->implants[321];
    EXPECT_EQ(after.name, before.name);
    EXPECT_EQ(after.diameter, before.diameter);
    EXPECT_EQ(after.stlBoundingBox, before.stlBoundingBox);
    EXPECT_EQ(after.jsonData["note"], before.jsonData["note"]);
    EXPECT_EQ(back->sleeves[0].original_name, sleeve.original_name);
    EXPECT_EQ(back->sleeves[0].dextsleeve, 0.1);
    EXPECT_TRUE(back->sleeves[0].double_cutguide);
    EXPECT_EQ(back->sleeves[0].inverseStlDataId, 8);

    // JSON has no way to write NaN, so the serializer must give nothing.
    catalogue.implants[5].length = std::numeric_limits<double>::quiet_NaN();
    EXPECT_FALSE(serializeCatalogue(catalogue));
}
