#pragma once

#include <string>

#include "VexelView/items/ItemMesh.h"

// What the plan keeps of the catalogue entries that its items were made from. Lengths are millimetres, angles degrees,
// colours 0xRRGGBB, texts UTF-8. An entry without a mesh gets a parametric body of its dimensions.

struct TImplantInfo {
    std::string name;  ///< display name; the item's name
    std::string manufacturerName;
    std::string fileName;
    std::string entryName;  ///< the entry's own name in the catalogue
    std::string modelName;  ///< the line
    std::string sameManufacturerImplants;
    std::string guid;
    std::string sellingCode;
    int orientation = 0;
    double connectorHeight = 0;
    double diameter = 0;
    double length = 0;
    int color = 0;
    int nonSymmetric = 0;
    std::string fileSha;
    int connectionSides = 0;
    ItemMeshPtr mesh;

    bool operator==(const TImplantInfo&) const = default;
};

/// Abutments, scan abutments and model analogs. Without a file name and a mesh the slot is empty.
struct TAbutmentInfo {
    std::string manufacturerName, modelName, fileName, name, guid, sellingCode;
    int color = 0;
    double angle = 0;             ///< between the part's axis and the implant's
    double connectionHeight = 0;  ///< how deep it reaches into the implant
    double rotationZ = 0;
    ItemMeshPtr mesh;

    bool IsEmpty() const { return fileName.empty() && !mesh; }
    bool operator==(const TAbutmentInfo&) const = default;
};

struct TSleeveInfo {
    std::string name, manufacturer, model, sellingCode;
    bool implantSleeve = true;
    bool referencedSleeve = true;
    float dExternal = 0, dInternal = 0, dHexagon = 0;
    float lSleeve = 0, lLip = 0, lCut = 0;
    float distanceFromImplant = 0;
    float originalDistanceFromImplant = -1;  ///< of the catalogue; -1: none
    float reductionSystemSize = 0;
    bool cylinderShape = false;
    bool customSupport = false;  ///< the guide's support follows the shape of what is cut out for the sleeve
    bool shape = false;
    float rotationAll = 0, rotationCut = 0;
    std::string drillSizes;  ///< drill lengths separated by ";"
    std::string stlFileGuid, stlNegativeFileGuid;
    bool lockDistance = false;
    int connectionIndex = 0;
    ItemMeshPtr mesh;
    ItemMeshPtr negativeMesh;  ///< of stlNegativeFileGuid: what the sleeve needs cut out of a guide

    /// Without these there is neither a sleeve nor a guide for it. Nothing stands in for them.
    bool HasSizes() const { return dExternal > 0 && lSleeve > 0; }
    /// Takes the outer sizes that the record leaves out from the sleeve's own mesh.
    void Measure();

    bool operator==(const TSleeveInfo&) const = default;
};
/// Whether two records mean the same sleeve. The distance doesn't count when it follows from drill lengths.
bool IsEqualSleeve(const TSleeveInfo& a, const TSleeveInfo& b);

struct TPinInfo {
    std::string name, stlFile, manufacturer, model, fileName;
    int color = 0x9fb4c8;
    double diameter = 0, length = 0;  ///< 0: as the name tells, or a usual pin
    ItemMeshPtr mesh;

    bool operator==(const TPinInfo&) const = default;
};

/// The analog that a printed model needs at an implant or pin.
struct TModelInfo {
    std::string name;
    double supportLength = 0, d1 = 0, d2 = 0, l1 = 0, l2 = 0, supportR = 0, cutSize = 0, bottomExtrusionR = 0,
           baseLength = 0, rotationCut = 0;
    std::string stlFileGuid;
    ItemMeshPtr mesh;  ///< z = 0 at the top, as the library has it

    bool operator==(const TModelInfo&) const = default;
};

/// The letters before the first digit of a catalogue name: "BL 4.1" gives "BL".
std::string extractPrefix(const std::string& name);
/// Reads sizes as people write them: "4,1x10mm", "3.5X8.5". False, and zeros, when there aren't two numbers.
bool getDiameterAndLength(const std::string& text, double& diameter, double& length);
