/*
 * Finds the tree group for a role: a function registered for the workflow's element is asked
 * first, and the role's own name serves if there is none or it returns null.
 */
#include "VexelCAD/reconstructions/engine/TreeGroups.h"

#include <QObject>

static std::map<QString, TreeGroups::Name>& Known() {
    static std::map<QString, TreeGroups::Name> known;
    return known;
}

void TreeGroups::Register(const QString& element, Name name) {
    Known()[element] = std::move(name);
}

QString TreeGroups::Find(const QString& element, const Role& role, const Design& design) {
    const auto own = Known().find(element);
    const char* const name = own == Known().end() ? nullptr : own->second(role, design);
    return QObject::tr(name ? name : role.name);
}
