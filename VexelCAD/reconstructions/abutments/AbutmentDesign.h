#pragma once

#include "VexelCAD/catalogues/TProductionCenterMaterial.h"
#include "VexelCAD/library/abutments/Notch.h"
#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

/// By the numbers of their teeth.
struct AbutmentPlans : std::map<int, abutments::Plan> {
    void Write(QDomDocument& document, QDomElement& parent, const char* name) const;
    void Read(const QDomElement& element);
};

/// Abutments on the implants of one jaw.
struct AbutmentDesign : Design {
    AbutmentPlans plans;
    AbutmentPlans former;                ///< what was there before the user went back to a scan body
    TProductionCenterMaterial material;  ///< of the crowns on them
    PerTooth<int> bridges;               ///< of finished crowns: the tooth under which the body is kept

    /// An abutment has any number of notches: under this its n-th one is kept among the meshes.
    static int NotchKey(int tooth, std::size_t n) { return tooth + 100 * static_cast<int>(n); }
    QString PlaceOf(const Part& part) const;
    /// That a finished crown or bridge replaces.
    std::vector<int> TeethOf(int body) const;

    static void Fields(auto&& field) {
        Design::Fields(field);
        field("ProductionCenterMaterial", &AbutmentDesign::material);
        field("Abutments", &AbutmentDesign::plans);
        field("FormerAbutments", &AbutmentDesign::former);
        field("UnitBridges", &AbutmentDesign::bridges);
    }
};
