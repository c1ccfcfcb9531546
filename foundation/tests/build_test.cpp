/*
 * Version texts are parsed into a kind, a number and one sortable value, and a table pins all
 * three for plain, pre-release and nested suffixes. The build's own version and day are checked by
 * agreement and length rather than by fixed values.
 */
#include <gtest/gtest.h>

#include "foundation/build/BuildInfo.h"

namespace {

// The order value adds 60000000000 for 6.0.0, the kind times 1000 and the number: r4 adds 5000 +
// 40000 = 45000. So r4-n2 (43002) sorts before r4-rc1 (44001), and that before r4.
TEST(Version, Parses) {
    const struct {
        const char* text;
        int kind, number;
        long long order;
    } cases[] = {
        {"6.0.0-r4", 5, 40000, 60000045000},    {"6.0.0", 2, 0, 60000002000},
        {"6.0.0-beta", 2, 0, 60000002000},      {"6.0.0-rc", 1, -1, 60000000999},
        {"6.0.0-n3", 0, 3, 60000000003},        {"6.0.0-r4-rc1", 4, 40001, 60000044001},
        {"6.0.0-r4-n2", 3, 40002, 60000043002},
    };
    for (const auto& expected : cases) {
        const auto version = SemanticVersion::parseSemVer(expected.text);
        ASSERT_TRUE(version) << expected.text;
        EXPECT_EQ(version->preReleaseKind, expected.kind) << expected.text;
        EXPECT_EQ(version->preReleaseNumber, expected.number) << expected.text;
        EXPECT_EQ(version->orderValue, expected.order) << expected.text;
    }
    for (const char* text : {"", "6.0", "6.0.0.1", "6.x.0"}) EXPECT_FALSE(SemanticVersion::parseSemVer(text)) << text;
}

TEST(BuildInfo, KnowsItsVersionAndDay) {
    EXPECT_EQ(BuildInfo::getVersion(), BuildInfo::getTag());
    EXPECT_EQ(BuildInfo::getQVBuildDate().size(), 8);
}

}  // namespace
