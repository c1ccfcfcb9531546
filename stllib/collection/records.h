#pragma once

#include <QHash>
#include <QList>
#include <QMetaType>
#include <QString>
#include <QUuid>
#include <QVariant>
#include <cstdint>
#include <optional>
#include <vector>

/// The library as the program browses it. Lengths are millimetres; an id of 0 means none.
namespace stllib {

using Ids = std::vector<quint64>;

struct STLBaseData {
    virtual ~STLBaseData() = default;
    STLBaseData() = default;
    STLBaseData(const STLBaseData&) = default;
    STLBaseData(STLBaseData&&) = default;
    STLBaseData& operator=(const STLBaseData&) = default;
    STLBaseData& operator=(STLBaseData&&) = default;

    quint64 id = 0;
    QString name;
    QHash<QString, QVariant> jsonData;
    quint64 pId = 0;  ///< the manufacturer of a model or loose part, else the model
};

struct STLManufacturer : STLBaseData {};
struct STLPinModel : STLBaseData {};
struct STLImplantModel : STLBaseData {
    std::vector<std::int64_t> implantIds;
};
struct STLAbutmentModel : STLBaseData {
    std::vector<std::int64_t> abutmentIds;
    QString prefix, type, custom;
};

/// What has a mesh.
struct STLExtendedData : STLBaseData {
    int color = 0;
    double connectorHeight = 0;
    QString sellingCode;
    QString s3ObjectRef;
    QString sha256Hash;
    std::int64_t stlDataId = 0;
    std::int64_t revisionId = 0;
    QList<float> stlBoundingBox;
    QUuid uuid;  ///< stays the same over new catalogues; plans refer to it
};

struct STLScanAbutment : STLExtendedData {};
struct STLSecondaryAbutment : STLExtendedData {};
struct STLSecondaryScanAbutment : STLExtendedData {};

/// The dimensions of a guide sleeve, or of a pin's sleeve.
struct STLSleeve : STLExtendedData {
    int type = 0;
    std::int64_t inverseStlDataId = 0;
    QString inverses3ObjectRef;
    QString inverseSha256Hash;
    QList<float> inverseStlBoundingBox;
    QString originalName;  ///< "manufacturer__model"; implants and pins refer to it
    QString manufacturerName;
    QString modelName;
    bool isGuideSleeve = true;
    float externalDiameter = 0;
    float internalDiameter = 0;
    float lipDiameter = 0;  ///< negative: the lip is a cylinder, no hexagon
    float sleeveLength = 0;
    float lipHeight = 0;
    float cutSize = 0;  ///< negative: cut on both sides
    float height = 0;   ///< above the implant; a pin's length
    float reductionSystem = 0;
    bool cylinderHexagon = false;
    bool doubleCut = false;
    float rotationAll = 0;
    float rotationCut = 0;
    QString drillLengthSizes;  ///< separated by ";"
    QString uuidText;
    QString stlNegativeFileGuid;
    bool lockSleeveDistance = false;
    bool customSleeveSupport = false;
};

/// What holds an analog in a printed model.
struct STLExtrusion : STLExtendedData {
    QString referenceName;
    double supportLength = 0;
    double d1 = 2, d2 = 2, l1 = 10, l2 = 2;
    double supportRadius = 5;
    double cutSize = 0;         ///< negative: cut on both sides
    double bottomRadius = 0.8;  ///< of a pin's model: its diameter
    double baseLength = 0;
    double rotationCut = 0;
    QString uuidText;
};

struct STLImplant : STLExtendedData {
    double diameter = 0;
    double length = 0;
    int nonSymmetric = 0;
    int connectionSides = 0;
    QString sleeveString, guideString, modelString;  ///< the default sleeve, guide and extrusion by name
    Ids abutmentIds, scanAbutmentIds, sleeveIds, extrusionIds, iaRefIds;
    std::optional<quint64> defaultSleeveId, defaultExtrusionId;
    // Empty until STLLibraryCollection::fillImplantReferences.
    std::vector<STLBaseData> resolvedAbutments, resolvedScanAbutments;
    std::vector<STLSleeve> resolvedSleeves;
    std::vector<STLExtrusion> resolvedExtrusions;
};

struct STLPin : STLExtendedData {
    double diameter = 0;
    double length = 0;
    int nonSymmetric = 0;
    int connectionSides = 0;
    QString sleeveString, guideString, modelString;
    Ids sleeveIds, extrusionIds;
    std::optional<quint64> defaultExtrusionId, defaultSleeveId;
    // Empty until STLLibraryCollection::fillPinReferences.
    std::vector<STLSleeve> resolvedSleeves;
    std::vector<STLExtrusion> resolvedExtrusions;
};

struct STLAbutment : STLExtendedData {
    double angle = 0;
    double rotationZ = 0;
    double diameter = 0;
    double collarHeight = 0;
    Ids secondaryAbutmentIds, secondaryScanAbutmentIds;
    std::vector<STLBaseData> resolvedSecondaryAbutments, resolvedSecondaryScanAbutments;
};

}  // namespace stllib

Q_DECLARE_METATYPE(stllib::STLManufacturer)
Q_DECLARE_METATYPE(stllib::STLImplantModel)
Q_DECLARE_METATYPE(stllib::STLImplant)
Q_DECLARE_METATYPE(stllib::STLAbutment)
Q_DECLARE_METATYPE(stllib::STLScanAbutment)
Q_DECLARE_METATYPE(stllib::STLSecondaryAbutment)
Q_DECLARE_METATYPE(stllib::STLSecondaryScanAbutment)
Q_DECLARE_METATYPE(stllib::STLSleeve)
Q_DECLARE_METATYPE(stllib::STLExtrusion)
