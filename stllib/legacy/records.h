#pragma once

#include <string>

/// Sleeves and analog models of older installations, as their INI files hold them. Texts are UTF-8, lengths
/// millimetres.
namespace stllib {

struct TSleeveInfo {
    std::string originalName;  ///< "manufacturer__model"
    std::string manufacturer;
    std::string model;
    std::string sellingCode;
    bool isImplant = false;  ///< else for a pin
    bool referencedSleeve = true;
    float dExternal = 0, dInternal = 0;
    float dHexagon = 0;  ///< negative: a cylinder; of a pin's sleeve the diameter of its lip
    float lSleeve = 0, lLip = 0;
    float lCut = 0;                 ///< negative: cut on both sides
    float distanceFromImplant = 0;  ///< of a pin's sleeve: the pin's length
    float originalDistanceFromImplant = -1;
    float reductionSystemSize = 0;
    bool cylinderShape = false;
    bool doubleCut = false;
    float rotationAll = 0, rotationCut = 0;
    std::string drillSizes;
    std::string stlFileGuid, stlNegativeFileGuid;
    bool lockDistance = false;
    int connectionIndex = 0;
    bool customSleeveSupport = false;
};

struct TModelInfo {
    std::string name;
    double supportLength = 0;
    double d1 = 0, d2 = 0, l1 = 0, l2 = 0;
    double supportR = 0;
    double cutSize = 0;           ///< negative: cut on both sides
    double bottomExtrusionR = 0;  ///< of a pin's model: its diameter
    double baseLength = 0;
    double rotationCut = 0;
    std::string stlFileGuid;
};

}  // namespace stllib
