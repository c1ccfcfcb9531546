#pragma once

#include <map>
#include <optional>

#include "VexelCAD/io/implants/CatalogueTable.h"

class xImplantLibraryEntry;

enum class TAbutmentMaterial : int { None = -1, Titanium = 0, CoatedTitanium = 1, Zirconia = 2 };

/// What the abutments of each line of implants can be milled from, by the names that libraries give these lines.
class xAbutmentMaterials {
public:
    explicit xAbutmentMaterials(const QStringList& folders = CatalogueTableFolders());

    TAbutmentMaterial GetMaterial(const QString& name) const;
    std::optional<bool> IsCoatingAvailable(const QString& name) const;

    /// For an implant: from what it is called.
    TAbutmentMaterial GetPredefinedMaterial(const xImplantLibraryEntry& implant) const;
    /// What the user can choose from; nothing when it isn't known.
    std::vector<TAbutmentMaterial> GetOffered(const xImplantLibraryEntry& implant) const;

private:
    struct Row {
        TAbutmentMaterial material;
        bool coating;
    };
    const Row* Find(const QString& name) const;

    std::map<QString, Row> m_rows;
};

/// As the user reads it.
QString GetAbutmentMaterialText(TAbutmentMaterial material);
