/*
 * Describes a stored preset for milling the insides of crowns and the database that holds such
 * presets. Fields pairs stored names with members, so that generic code can visit them without
 * knowing the type.
 */
#pragma once

#include "VexelCAD/io/presets/PreSetDatabase.h"
#include "VexelCAD/library/bottoms/CrownBottom.h"

/// How the insides of crowns are made for a material, as the user keeps it.
struct MillingPreSet : TMilledBottomParams {
    QString MaterialName, AdditionalName;          ///< of the material's variation and of the laboratory
    int ProductionCenterId = -1, MaterialId = -1;  ///< in a production centre's catalogue; -1: in none

    // Joined without a separator, unlike the description: "Zirconia" and "Lab" give "ZirconiaLab"
    // here and "Zirconia-Lab" there.
    QString GetName() const { return MaterialName + AdditionalName; }
    QString GetDescription() const { return MaterialName + '-' + AdditionalName; }
    // Needs no object, as it hands out pointers to members. Those inherited from
    // TMilledBottomParams have the base's pointer type, so the visitor must accept both kinds. A
    // new member is visited only once it is listed here, and a changed name no longer matches the
    // old one.
    static void Fields(auto&& field) {
        field("MaterialName", &MillingPreSet::MaterialName);
        field("AdditionalName", &MillingPreSet::AdditionalName);
        field("TightHeight", &MillingPreSet::TightHeight);
        field("Offset", &MillingPreSet::Offset);
        field("CustomOffset", &MillingPreSet::CustomOffset);
        field("TightOffset", &MillingPreSet::TightOffset);
        field("ApplyTool", &MillingPreSet::ApplyTool);
        field("FlatTool", &MillingPreSet::FlatTool);
        field("ToolDiameter", &MillingPreSet::ToolDiameter);
        field("ToolRoundness", &MillingPreSet::ToolRoundness);
        field("AllowUndercuts", &MillingPreSet::AllowUndercuts);
        field("ExtendUndercuts", &MillingPreSet::ExtendUndercuts);
        field("UndercutUpTo", &MillingPreSet::UndercutUpTo);
        field("HorizontalOffset", &MillingPreSet::HorizontalOffset);
        field("Angle", &MillingPreSet::Angle);
        field("AngledLength", &MillingPreSet::AngledLength);
        field("VerticalOffset", &MillingPreSet::VerticalOffset);
        field("MinimalThickness", &MillingPreSet::MinimalThickness);
        field("FillIters", &MillingPreSet::FillIters);
        field("ProductionCenterId", &MillingPreSet::ProductionCenterId);
        field("MaterialId", &MillingPreSet::MaterialId);
    }
};

class xMillingParametersDatabase : public PreSetDatabase<MillingPreSet> {
public:
    explicit xMillingParametersDatabase(const QString& folder)
        : PreSetDatabase(folder, "millingparametersdatabase", "MillingParametersDatabase") {}
};
