/*
 * Holds the GUIDs of teeth libraries in one map for the whole program, by workflow hash. Setting
 * one again replaces it, and entries aren't removed.
 */
#include "VexelCAD/reconstructions/engine/TeethLibraryOf.h"

#include "VexelCAD/reconstructions/engine/xReconstruction.h"

/// By the numbers of workflows that no other one ever gets.
static std::map<unsigned long long, QString>& Libraries() {
    static std::map<unsigned long long, QString> all;
    return all;
}

QString GetTeethLibraryGUID(const xReconstruction& workflow) {
    // Unlike operator[], find leaves no empty entry behind.
    const auto known = Libraries().find(workflow.GetHash());
    return known == Libraries().end() ? QString() : known->second;
}

void SetTeethLibraryGUID(const xReconstruction& workflow, const QString& guid) {
    Libraries()[workflow.GetHash()] = guid;
}
