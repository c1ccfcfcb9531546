#pragma once

#include <QString>
#include <QStringList>
#include <initializer_list>

namespace plan {

/// What a surface of the plan is. Projects tell it by its name.
enum class Kind {
    Markers,
    OwnJaw,
    OtherJaw,
    Waxup,
    OtherWaxup,
    Bone,
    Graft,
    Grid,
    Guide,
    ReductionGuide,
    Flange,
    Bar,
    Generic,
    Motion,
    Face,
    Other,  ///< and every surface with a name of its own
    UpperDenture,
    LowerDenture,
    DentureGuide,
    Model,
    Crown,
    SlotGuide,
    CutPart
};

enum Mark : unsigned {
    Offered = 1,     ///< to the user, who says what a surface is
    Single = 2,      ///< a plan has only one
    Pair = 4,        ///< both jaws may come together
    Denture = 8,     ///< scanned twice, with markers
    Made = 16,       ///< by a workflow: it is neither matched nor made something else
    WithGuides = 32  ///< written with them
};

struct KindInfo {
    Kind kind;
    const char* name;
    unsigned marks;
    int upper = 13, lower = 13;               ///< its type in the CAD module, by the jaw that it is of
    std::initializer_list<int> fromCad = {};  ///< such objects become it
};

const KindInfo& InfoOf(Kind kind);
const KindInfo& InfoOf(const QString& name);
inline bool Is(const QString& name, Kind kind) {
    return name == InfoOf(kind).name;
}
inline bool Has(const QString& name, Mark mark) {
    return (InfoOf(name).marks & mark) != 0;
}
/// Names of all that have the mark, in the order of menus.
QStringList NamesOf(Mark mark);
/// What an object of the CAD module becomes, by the jaw that it is of: the planned one or the other. Nothing tells it
/// for many: those are `Other`.
Kind KindOfCad(int type, bool isOwnJaw);

}  // namespace plan
