/*
 * Checks which links UrlOpenContextParser takes, one per row, and then reads two fields back from
 * the first of them.
 */
#include <gtest/gtest.h>

#include "cloud/UrlOpenContext.h"

TEST(Link, OpensOnlyWhatItUnderstands) {
    const QByteArray payload =
        QByteArray(R"({"serverURL":"https://clinic.test","serverLoginToken":"t","studyUID":"1.2","projectId":"Plan"})")
            .toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals);
    // QUrl itself puts scheme and host in lower case, so "QV-" and "V1" arrive as "qv-" and "v1".
    // The second row also has an empty path segment and more text behind the payload. The payloads
    // "[1]" and the one with a study alone are valid JSON, yet must be refused.
    const struct {
        QByteArray link;
        bool isValid;
    } links[] = {{"qv-quvero://v1/CLOUD/" + payload, true},
                 {"QV-other://V1//zazadaz/" + payload + "/more?x=1", true},
                 {"qv-quvero://v2/CLOUD/" + payload, false},
                 {"qv-quvero://v1/OTHER/" + payload, false},
                 {"qv-quvero://v1/CLOUD/", false},
                 {"qv-quvero://v1/CLOUD/" + QByteArray("[1]").toBase64(), false},
                 {"qv-quvero://v1/CLOUD/" + QByteArray("{\"studyUID\":\"1\"}").toBase64(), false},
                 {"https://v1/CLOUD/" + payload, false}};
    for (const auto& [link, isValid] : links)
        EXPECT_EQ(UrlOpenContextParser::parse(QUrl(link)).has_value(), isValid) << link.toStdString();
    const auto context = UrlOpenContextParser::parse(QUrl(links[0].link));
    EXPECT_EQ(context->serverLoginToken, "t");
    EXPECT_EQ(context->projectId, "Plan");
}
