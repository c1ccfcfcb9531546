/*
 * Checks that the table's rows match the enum, that unknown names and types give Other, and that
 * the jaw decides between paired kinds.
 */
#include <gtest/gtest.h>

#include "plan/Kinds.h"

using plan::Kind;

TEST(Kinds, AreFoundByNameAndByTheTypesOfTheCadModule) {
    for (int i = 0; i <= int(Kind::CutPart); ++i) EXPECT_EQ(plan::InfoOf(Kind(i)).kind, Kind(i));
    EXPECT_EQ(plan::InfoOf("Anatomy").kind, Kind::OwnJaw);
    EXPECT_EQ(plan::InfoOf("Anatomy 2").kind, Kind::Other);
    // The type, then the kind for the own and for the other jaw. 167 and 169 are listed under the
    // other jaw's kinds, yet isOwnJaw wins.
    const std::tuple<int, Kind, Kind> types[]{{157, Kind::OwnJaw, Kind::OtherJaw},
                                              {167, Kind::OwnJaw, Kind::OtherJaw},
                                              {169, Kind::Waxup, Kind::OtherWaxup},
                                              {93, Kind::Face, Kind::Face},
                                              {-1, Kind::Other, Kind::Other}};
    for (const auto& [type, own, other] : types) {
        EXPECT_EQ(plan::KindOfCad(type, true), own) << type;
        EXPECT_EQ(plan::KindOfCad(type, false), other) << type;
    }
}
