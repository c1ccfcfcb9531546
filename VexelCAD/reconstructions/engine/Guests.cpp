/*
 * Keeps one list of workflow tables for the whole program, by address, so a table must outlive it.
 * Lookup goes by element name and ends the program when none matches.
 */
#include "VexelCAD/reconstructions/engine/Guests.h"

namespace {

std::vector<const WorkflowTable*>& Known() {
    static std::vector<const WorkflowTable*> tables;
    return tables;
}

}  // namespace

void Guests::Remember(const WorkflowTable& table) {
    // Compares addresses, so registering the same table again adds nothing.
    if (!std::ranges::count(Known(), &table)) Known().push_back(&table);
}

const std::vector<const WorkflowTable*>& Guests::GetAll() {
    return Known();
}

const WorkflowTable& Guests::Get(const QString& element) {
    const auto found = std::ranges::find_if(Known(), [&](const auto* table) { return table->element == element; });
    if (found == Known().end()) qFatal("%s isn't registered", qPrintable(element));
    return **found;
}
