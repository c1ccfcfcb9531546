#pragma once

#include <QStringList>
#include <vector>

#include "foundation/Result.h"

class xImplantLibraryEntry;

/// An analog that can be bought, which stands for implants in printed models.
struct xAnalogLibraryEntry {
    QString folder;
    QString subtypeInfo, analogFile;
    QString retentionFile;  ///< what a model leaves free for it, where that isn't its own form
    /// As "library:keyword:keyword" of implants, each with * for anything.
    QStringList compatibleImplants;

    /// By that, or when its file is called as the implant's.
    bool Find(const xImplantLibraryEntry& implant) const;
    /// Becomes the implant's analog. Nothing changes when its bodies can't be read.
    Status PutInto(xImplantLibraryEntry& implant) const;
};

struct xAnalogLibrary {
    QString supplier, displayInformation;
    std::vector<xAnalogLibraryEntry> entries;
};

/// The analog libraries of this installation, without meshes.
class xAnalogsDatabase {
public:
    /// Each subfolder with a readable description is a library; others are passed over, with a line in the log.
    explicit xAnalogsDatabase(const QStringList& folders);
    /// Those that came with the program, those of the cloud, and the user's own.
    static QStringList Folders();

    const std::vector<xAnalogLibrary>& GetAnalogLibraries() const { return m_libraries; }

private:
    std::vector<xAnalogLibrary> m_libraries;
};

/// The place of the first id that means the implant, or -1.
int FindCompatibleId(const xImplantLibraryEntry& implant, const QStringList& ids);
