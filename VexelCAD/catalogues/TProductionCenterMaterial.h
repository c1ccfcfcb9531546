#pragma once

#include <QDomDocument>
#include <QStringList>
#include <vector>

#include "VexelCAD/library/bottoms/CrownBottom.h"

/// A material that a production centre works with, and what it allows for the insides of crowns made of it. It goes
/// with a design, which keeps it in its project. Lengths in mm.
struct TProductionCenterMaterial {
    struct Limit {
        float least, most, usual;
        float Clamped(float value) const { return std::max(least, std::min(most, value)); }
    };

    int ProductionCenterId = -1, MaterialId = -1;  ///< -1: the user chose none
    QString ProductionCenterName, MaterialName, MaterialType;
    QStringList MaterialColors;
    int SelectedMaterialColor = -1;
    Limit Gap{-0.1f, 2, 0.03f}, NoCementGapOffset{0, 0.1f, 0};
    Limit Horizontal{0.01f, 0.5f, 0.15f}, Angle{0, 90, 60}, Angled{0.01f, 2, 0.3f},
        Vertical{0.01f, 2, 0.01f};  ///< edge
    Limit MinimalThickness{0.1f, 2, 0.4f};
    std::vector<int> AllowedReconstructionDesigns;  ///< known in the catalogue only

    bool IsChosen() const { return MaterialId >= 0; }
    /// Empty when it has none.
    QString GetSelectedMaterialColor() const { return MaterialColors.value(SelectedMaterialColor); }
    /// As the user reads it: "Zirconia A2, Laboratory".
    QString GetDisplayText() const;

    /// Takes the usual values, and leaves those that it has no limits for.
    void SetDefaults(TMilledBottomParams& params) const;
    /// Brings values into the limits. Without a chosen material nothing changes.
    void Hold(TMilledBottomParams& params) const;

    bool operator==(const TProductionCenterMaterial& other) const {
        return ProductionCenterId == other.ProductionCenterId && MaterialId == other.MaterialId &&
               SelectedMaterialColor == other.SelectedMaterialColor;
    }
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);

    /// Calls visit(name in files, limit) for each.
    static void VisitLimits(auto& material, auto&& visit) {
        visit("Gap", material.Gap);
        visit("NoCementGapOffset", material.NoCementGapOffset);
        visit("Horizontal", material.Horizontal);
        visit("Angle", material.Angle);
        visit("Angled", material.Angled);
        visit("Vertical", material.Vertical);
        visit("MinimalThickness", material.MinimalThickness);
    }
};
