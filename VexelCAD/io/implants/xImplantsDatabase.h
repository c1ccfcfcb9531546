#pragma once

#include "VexelCAD/io/implants/xImplantLibraryEntry.h"

/// The implant libraries of this installation, without meshes.
class xImplantsDatabase {
public:
    /// Each subfolder with a readable description is a library; others are passed over, with a line in the log.
    /// `type`: of all of them; otherwise their folder tells whether they came from the cloud.
    explicit xImplantsDatabase(const QStringList& folders,
                               std::optional<xImplantLibraryEntry::TImplantLibraryEntryType> type = {});
    /// Those that came with the program, those of the cloud, and the user's own.
    static QStringList Folders();

    const std::vector<xImplantLibraryEntry>& GetImplantLibraries() const { return m_libraries; }
    const xImplantLibraryEntry* FindBySupportFilename(const QString& name) const;
    const xImplantLibraryEntry* FindByDisplayInformations(const QStringList& path) const;

private:
    std::vector<xImplantLibraryEntry> m_libraries;
};
