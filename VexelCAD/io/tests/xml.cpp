/*
 * Feeds ReadXml sound, broken, empty and very deeply nested texts, and expects either a result and
 * no problem, or no result and a problem that is told.
 */
#include <gtest/gtest.h>

#include "VexelCAD/io/ReadXml.h"

TEST(Xml, FromOutsideIsReadOrRefused) {
    const auto nested = [](const char* open, const char* close, int depth) {
        return QByteArray(open).repeated(depth) + QByteArray(close).repeated(depth);
    };
    // Nests brackets in the grammar instead of elements in the text. The innermost pair needs a
    // name: depth 2 gives (()), which becomes ((b)).
    const auto grammar = [&](int depth) {
        return "<!DOCTYPE a [<!ELEMENT a " + nested("(", ")", depth).replace("()", "(b)") + ">]><a/>";
    };
    for (const auto& [text, isSound] : {std::pair(nested("<a>", "</a>", 100), true),
                                        {nested("<a>", "</a>", 300000), false},
                                        {grammar(10), true},
                                        {grammar(300000), false},
                                        {"<!DOCTYPE a [<!ENTITY e \"<b>text</b>\">]><a>&e;</a>", true},
                                        {"<a><b></a>", false},
                                        {"", false}}) {
        QString problem;
        EXPECT_EQ(ReadXml(text, &problem).has_value(), isSound) << text.left(60).toStdString();
        EXPECT_EQ(problem.isEmpty(), isSound) << text.left(60).toStdString();
    }
}
