#pragma once

#include <optional>

#include "VexelCAD/io/implants/CatalogueTable.h"

class xImplantLibraryEntry;

/// The screw channels that some implants ask for. Lengths in mm.
class xParametricScrewChannelDatabase {
public:
    struct Channel {
        float D = -1;   ///< diameter
        float H = -1;   ///< where it begins to lean
        float V = -1;   ///< height of the screw
        float L = -1;   ///< length
        int Type = -1;  ///< 1: as wide all along, 2: narrowing
    };

    explicit xParametricScrewChannelDatabase(const QStringList& folders = CatalogueTableFolders());

    /// Nothing when there is none, or it isn't whole.
    std::optional<Channel> Find(const xImplantLibraryEntry& implant) const;

private:
    QStringList m_ids;
    std::vector<Channel> m_channels;
};
