#pragma once

#include <QHash>
#include <QList>
#include <QString>
#include <QVariant>
#include <cstdint>
#include <optional>

/// The asset catalogue as it travels and is stored: who makes what, and which mesh shows it. Fields are named after
/// the keys of the JSON document. Lengths are millimetres; an id of 0 means none.
namespace ssc::stlapi {

using Id = std::int64_t;
using IdList = QList<Id>;
using Metadata = QHash<QString, QVariant>;

struct STLManufacturer {
    Id id = 0;
    QString name;
    QString alias;
    Metadata jsonData;
    Id pId = 0;
};

/// The head of every other record, and the whole record of an abutment model.
struct STLBaseData {
    Id id = 0;
    QString name;
    Metadata jsonData;  ///< every attribute that came with the record, also those that nothing here reads
    Id pId = 0;         ///< a model's or part's manufacturer, an implant's or abutment's model
};

struct STLImplantModel : STLBaseData {
    IdList implants;
};

/// What has a mesh. The whole record of scan abutments, secondary abutments and secondary scan abutments.
struct STLExtendedData : STLBaseData {
    std::int32_t color = 0;
    double connector_height = 0;
    QString uuid;
    QString sellingCode;
    QString s3ObjectRef;
    QString sha256Hash;
    QList<float> stlBoundingBox;
    Id stlDataId = 0;
    Id revisionId = 0;
};

struct STLImplant : STLExtendedData {
    double diameter = 0;
    double length = 0;
    std::int32_t connection_sides = 0;
    std::int32_t non_symmetric = 0;
    IdList abutmentIds, scanAbutmentIds, sleeveIds, extrusionIds;
    std::optional<Id> defaultSleeveId, defaultExtrusionId;
};

struct STLAbutment : STLExtendedData {
    double angle = 0;
    double diameter = 0;
    double collar_height = 0;
    double rotation_z = 0;
    IdList secondaryAbutmentIds, secondaryScanAbutmentIds;
};

struct STLPin : STLExtendedData {
    double diameter = 0;
    double length = 0;
    std::int32_t connection_sides = 0;
    std::int32_t non_symmetric = 0;
    std::optional<Id> defaultModelId;  ///< an extrusion
    std::optional<Id> defaultSleeveId;
    IdList extrusionIds, sleeveIds;
};

/// A guide sleeve (`type` 1) or the sleeve of a pin (0). The spelling of some names is that of the format.
struct STLSleeve : STLExtendedData {
    std::int32_t type = 0;
    Id inverseStlDataId = 0;
    QString inverses3ObjectRef;
    QString inverseSha256Hash;
    QList<float> inverseStlBoundingBox;
    QString original_name, manufacturer_name, model_name, drill_lenght_sizes, stl_negative_file_guid;
    double dextsleeve = 0, dintsleeve = 0, lslsleeve = 0, lpinsleeve = 0;
    double lip_heightguide = 0;
    double hexagon_diameterguide = 0;  ///< of a pin's sleeve: the diameter of its lip
    bool cylinder_hexagonguide = false;
    double cut_sizeguide = 0;
    bool double_cutguide = false;
    double rotation_cutguide = 0;
    double hslsleeve = 0;
    bool lock_sleeve_distance = false;
    double rotation_allguide = 0;
    double reductionsystemsleeve = 0;
    bool custom_sleeve_support = false;
};

/// How a printed model holds the analog of an implant (`modelType` 1) or a pin (0).
struct STLExtrusion : STLExtendedData {
    std::int32_t modelType = 0;
    double dmodelpin = 0;
    double l1model = 0, l2model = 0, d1model = 0, d2model = 0;
    double cutsizemodel = 0, rotation_cutmodel = 0;
    bool doublecutmodel = false;
    double base_lenght = 0, support_lenght = 0;
    double bottomextrusionrmodel = 0.8;
    double supportrmodel = 5.0;
};

struct STLCatalogue {
    QList<STLManufacturer> manufacturers;
    QList<STLImplantModel> implantModels;
    QList<STLImplant> implants;
    QList<STLBaseData> abutmentModels;
    QList<STLAbutment> abutments;
    QList<STLExtendedData> scanAbuts, secAbuts, secScanAbuts;
    QList<STLSleeve> sleeves;
    QList<STLExtrusion> extrusions;
    QList<STLPin> pins;
};

/// Calls `each(key, list)` for the eleven lists in their fixed order; `catalogue` may be const.
template <class Catalogue, class F>
void ForEachList(Catalogue& catalogue, F&& each) {
    each("manufacturers", catalogue.manufacturers);
    each("implantModels", catalogue.implantModels);
    each("implants", catalogue.implants);
    each("abutmentModels", catalogue.abutmentModels);
    each("abutments", catalogue.abutments);
    each("scanAbuts", catalogue.scanAbuts);
    each("secAbuts", catalogue.secAbuts);
    each("secScanAbuts", catalogue.secScanAbuts);
    each("sleeves", catalogue.sleeves);
    each("extrusions", catalogue.extrusions);
    each("pins", catalogue.pins);
}

}  // namespace ssc::stlapi
