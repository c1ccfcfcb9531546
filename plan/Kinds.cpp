/*
 * Tells what a surface is and what goes with it, all from one constant table. The lookups go by
 * kind, by name, by mark or by the type of a CAD object. Names and types that the table doesn't
 * know end as Other.
 */
#include "plan/Kinds.h"

#include <algorithm>

using namespace plan;

// The rows must stand in the order of the enum, because InfoOf takes the kind as an index. NamesOf
// lists them in this order, too.
static const KindInfo kinds[]{
    {Kind::Markers, "Marker Scan", Offered | Single, 162, 163, {53, 66, 162, 163, 173, 174}},
    {Kind::OwnJaw, "Anatomy", Offered | Single | Pair, 156, 157, {0, 47, 157, 168}},
    {Kind::OtherJaw, "Antagonist", Offered | Single | Pair, 156, 157, {1, 48, 156, 167}},
    {Kind::Waxup,
     "Waxup-Prosthesis",
     Offered | Single | Pair,
     158,
     159,
     {12, 49, 59, 60, 67, 74, 75, 76, 105, 119, 120, 159, 170}},
    {Kind::OtherWaxup, "Antagonist Waxup", Offered | Single | Pair, 158, 159, {50, 158, 169}},
    {Kind::Bone, "Bone Surface", Offered},
    {Kind::Graft, "Bone Graft", Offered, 87, 87, {87}},
    {Kind::Grid, "Bone Grid", Offered, 242, 242, {242}},
    {Kind::Guide, "Surgical Guide", Offered | Made | WithGuides, 27, 27, {27}},
    {Kind::ReductionGuide, "Bone Reduction Guide", Offered},
    {Kind::Flange, "Acrylic Flange", Offered},
    {Kind::Bar, "Bar", Offered, 56, 56, {56, 83}},
    {Kind::Generic, "Generic", Offered},
    {Kind::Motion, "Movement Scan Marker", Offered, 141, 141, {141, 142, 188}},
    {Kind::Face, "Face Scan", Offered, 93, 93, {93, 189}},
    {Kind::Other, "Other", Offered},
    {Kind::UpperDenture, "Upper jaw", Single | Denture},
    {Kind::LowerDenture, "Lower jaw", Single | Denture},
    {Kind::DentureGuide, "Prosthesis Surgical Guide", Made | WithGuides, 27, 27},
    {Kind::Model, "Model", WithGuides},
    {Kind::Crown, "Crown", 0, 95, 95},
    {Kind::SlotGuide, "RidoDid Guide", 0, 215, 215},
    {Kind::CutPart, "Subtracted Part", 0, 181, 181},
};

const KindInfo& plan::InfoOf(Kind kind) {
    return kinds[static_cast<int>(kind)];
}

// Compares the whole name, so Anatomy 2 is Other and not OwnJaw.
const KindInfo& plan::InfoOf(const QString& name) {
    const auto* const found = std::ranges::find(kinds, name, &KindInfo::name);
    return found == std::end(kinds) ? InfoOf(Kind::Other) : *found;
}

QStringList plan::NamesOf(Mark mark) {
    QStringList names;
    for (const KindInfo& kind : kinds)
        if (kind.marks & mark) names << kind.name;
    return names;
}

Kind plan::KindOfCad(int type, bool isOwnJaw) {
    using enum Kind;
    // The first row that lists the type wins. Rows without a list are not found here: 27 gives
    // Guide, though DentureGuide has 27 as its type as well.
    const auto* const found =
        std::ranges::find_if(kinds, [type](const KindInfo& one) { return std::ranges::count(one.fromCad, type) > 0; });
    const Kind kind = found == std::end(kinds) ? Other : found->kind;
    // The list alone doesn't decide the jaw: 157 stands with OwnJaw but gives OtherJaw if isOwnJaw
    // is false.
    if (kind == OwnJaw || kind == OtherJaw) return isOwnJaw ? OwnJaw : OtherJaw;
    if (kind == Waxup || kind == OtherWaxup) return isOwnJaw ? Waxup : OtherWaxup;
    return kind;
}
