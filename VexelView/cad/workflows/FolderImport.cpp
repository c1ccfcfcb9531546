/*
 * Keeps one reader for each workflow name in a map made on first use, so that registering works
 * even during static initialisation.
 */
#include "VexelView/cad/workflows/FolderImport.h"

#include <map>

static std::map<QString, FolderImport::Read>& Registered() {
    static std::map<QString, FolderImport::Read> all;
    return all;
}

// Registering a name again replaces its reader.
void FolderImport::Register(const QString& element, Read read) {
    Registered()[element] = std::move(read);
}

FolderImport::Read FolderImport::Find(const QString& element) {
    const auto found = Registered().find(element);
    return found == Registered().end() ? Read() : found->second;
}
