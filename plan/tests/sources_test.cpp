/*
 * Records designs from a small model plan, edits the plan and checks which designs Changes calls
 * outdated. Take makes the record, and ChangesOf sends it through its text form before comparing,
 * so storing is covered as well. The last test starts from a stored text instead.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "plan/Sources.h"

using namespace plan;

namespace {

// One number x stands for the whole position. See tells just what uses asks for, so a design is
// blind to the rest.
struct Thing {
    QString id, name;
    bool isSurface;
    double x = 0;
    QString mesh = {};
    double sleeve = 5, lean = 0;
    bool isElsewhere = false;

    Seen See(unsigned uses) const {
        Seen seen;
        if (uses & Place) seen.lengths.push_back(x);
        if (isSurface) return seen.mesh = uses & Shape ? mesh : QString(), seen;
        if (uses & Sleeve) seen.lengths.push_back(sleeve);
        if (uses & Lean) seen.directions.push_back(lean);
        return seen;
    }
};
using Things = std::vector<Thing>;

// With ofImplants 0 implants aren't recorded at all, unlike those left out with uses 0.
Sources Take(const Things& plan, unsigned ofImplants, bool all) {
    Sources made;
    made.all = all;
    for (const Thing& one : plan)
        if (const unsigned uses = one.isSurface ? Place | Shape : ofImplants)
            made.of.push_back({one.id, one.name, one.isSurface, uses, one.See(uses)});
    return made;
}

// The lambdas hold references into plan, which outlives the call to Changes.
QString ChangesOf(const Sources& made, const Things& plan) {
    std::vector<Item> items;
    for (const Thing& one : plan)
        items.push_back(
            {one.id, one.name, one.isSurface, one.isElsewhere, [&one](unsigned uses) { return one.See(uses); }});
    return Changes(Sources::FromText(made.ToText()), items).join(' ');
}

}  // namespace

TEST(Sources, TellWhichChangesTouchWhichDesigns) {
    const Things before{{"a", "Anatomy", true, 1, "teeth"}, {"b", "36", false, 2}};
    // The guide also looks at the sleeve and counts new implants, the provisional looks at the
    // lean, the crown at the scan alone.
    const Sources guide = Take(before, ForGuide, true), provisional = Take(before, Place | Lean | Needed, false),
                  crown = Take(before, 0, false);
    // The three marks stand for guide, provisional and crown; x means outdated. With the other
    // sleeve, the lengths 2 and 5 become 2 and 4, and only the guide recorded the second, hence an
    // x for it alone.
    const std::tuple<const char*, const char*, std::function<void(Things&)>> changes[]{
        {"nothing", "...", [](Things&) {}},
        {"scan moved", "xxx", [](Things& p) { p[0].x += 0.1; }},
        {"scan edited in place", "xxx", [](Things& p) { p[0].mesh = "smooth"; }},
        {"scan renamed", "...", [](Things& p) { p[0].name = "Old"; }},
        {"scan renamed and moved", "xxx", [](Things& p) { p[0].name = "Old", p[0].x += 3; }},
        {"scan moved, a copy stays", "xxx", [](Things& p) { p.push_back(p[0]), p[2].id = "c", p[0].x += 3; }},
        {"scan deleted", "...", [](Things& p) { p.erase(p.begin()); }},
        {"another scan", "xxx", [](Things& p) { p[0].id = "c", p[0].mesh = "other"; }},
        {"implant moved", "xx.", [](Things& p) { p[1].x += 0.1; }},
        {"implant renumbered", "...", [](Things& p) { p[1].name = "37"; }},
        {"other sleeve", "x..", [](Things& p) { p[1].sleeve = 4; }},
        {"other abutment", ".x.", [](Things& p) { p[1].lean = 0.2; }},
        {"implant deleted", "xx.", [](Things& p) { p.pop_back(); }},
        {"made again at its place", "...", [](Things& p) { p[1].id = "c"; }},
        {"implant added", "x..",
         [](Things& p) {
             p.push_back({"c", "46", false, 9});
         }},
        {"in the other jaw", "...", [](Things& p) {
             p.push_back({"c", "16", false, 9}), p[2].isElsewhere = true;
         }}};
    for (const auto& [name, expected, change] : changes) {
        Things now = before;
        change(now);
        std::string outdated;
        for (const Sources* const made : {&guide, &provisional, &crown})
            outdated += ChangesOf(*made, now).isEmpty() ? '.' : 'x';
        EXPECT_EQ(outdated, expected) << name;
    }
}

/// Of a program that knew neither items nor meshes.
TEST(Sources, OfOlderProjectsFindTheirItems) {
    // A bare array means a design for all implants. Without uses, kind 1 counts as ForGuide and 0
    // as left out.
    const QString old = R"([{"name":"Anatomy","kind":2,"directions":[],"lengths":[1]},
                            {"name":"36","kind":1,"directions":[],"lengths":[2,5]},
                            {"name":"37","kind":0,"directions":[],"lengths":[4,5]}])";
    Things plan{{"a", "Anatomy", true, 1, "teeth"}, {"b", "35", false, 2}, {"c", "37", false, 4}};
    const Sources guide = Sources::FromText(old);
    // Implant 35 is found as the old 36 by its lengths 2 and 5.
    EXPECT_EQ(ChangesOf(guide, plan), "");
    // The left-out 37 is no longer alike but still found by name, so it isn't new.
    plan[2].x = 7;
    EXPECT_EQ(ChangesOf(guide, plan), "") << "it was left out";
    plan[0].x = 2;
    EXPECT_EQ(ChangesOf(guide, plan), "Anatomy");
    // Now neither lengths nor name lead to the old 36: it is reported as lost and 35 as new.
    plan[1].x = 3;
    EXPECT_EQ(ChangesOf(guide, plan), "Anatomy 36 35");
}
