#pragma once

#include "VexelCAD/catalogues/TProductionCenterMaterial.h"
#include "VexelCAD/io/implants/CatalogueTable.h"
#include "foundation/Result.h"

/// The production centres of this installation with their materials. Whoever designs something asks the material in
/// its design (CrownDesign::material, which the user chose when he began) for limits and usual values; this catalogue
/// is for choosing one.
class xProductionCenterDatabase {
public:
    struct Center {
        int Id = -1;
        QString DisplayString;
        std::vector<TProductionCenterMaterial> Materials;  ///< by name
    };
    /// By what the catalogue says that is made of a material: crowns of any kind, or those from a library, from a waxup
    /// and within cavities.
    static constexpr bool IsCrown(int use) { return use == 0 || (use >= 20 && use <= 22); }

    /// From the first of these folders that has a catalogue; none is no failure.
    Status LoadDatabase(const QStringList& folders = CatalogueTableFolders());

    /// By name.
    const std::vector<Center>& GetProductionCenters() const { return m_centers; }
    /// Null when there is none.
    const TProductionCenterMaterial* GetProductionCenterMaterial(int center, int material) const;

private:
    std::vector<Center> m_centers;
};
