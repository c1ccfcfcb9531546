#pragma once

#include <memory>

#include "VexelCAD/catalogues/ProjectStore.h"

class xMeshLabel;

/// Objects of CAD projects that the user keeps.
class xCustomObjectsDatabase : public ProjectStore {
public:
    explicit xCustomObjectsDatabase(QString folder)
        : ProjectStore(std::move(folder), TMode::CAD_CUSTOM_OBJECTS_LIBRARY, "CustomObjectsLibrary") {}

    /// With its colours, and its place in the patient that it comes from.
    Result<std::shared_ptr<xMeshLabel>> GetMeshLabel(const Entry& entry) const;
    Status AddObject(const QString& name, const xMeshLabel& object);
    Status RenameObject(const Entry& entry, const QString& name);

private:
    static Write Writer(const xMeshLabel& object);
};
