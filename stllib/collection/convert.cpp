/*
 * Turns the records of ssc::stlapi into the library's own. Head() copies what all of them have,
 * Extended() adds the mesh, colour and hash fields, and Screw() adds what implants and pins share;
 * each converter then fills in the rest. Some values of pins and sleeves may also stand in the
 * JSON data, and there they win over the typed field. The functions keep no state and report no
 * errors: what is missing takes a fallback.
 */
#include "stllib/collection/convert.h"

#include <cmath>

namespace stllib::impl {

namespace api = ssc::stlapi;

Ids toInterfaceIdVector(const QList<std::int64_t>& ids) {
    return Ids(ids.begin(), ids.end());
}

namespace {

using Map = QHash<QString, QVariant>;

// Null for a missing key and for an invalid value alike, so the getters below use their fallback
// in both cases. The pointer leads into the map and is good only while the map stays unchanged.
const QVariant* Find(const Map& map, const char* key) {
    const auto found = map.constFind(QLatin1String(key));
    return found == map.constEnd() || !found->isValid() ? nullptr : &*found;
}

QString getJsonString(const Map& map, const char* key, const QString& fallback = {}) {
    const QVariant* value = Find(map, key);
    return value ? value->toString() : fallback;
}
double getJsonDouble(const Map& map, const char* key, double fallback) {
    const QVariant* value = Find(map, key);
    return value ? value->toDouble() : fallback;
}
int getJsonInt(const Map& map, const char* key, int fallback) {
    const QVariant* value = Find(map, key);
    return value ? value->toInt() : fallback;
}
// A missing value and a stored 0 look the same to the caller, so this suits ids for which 0 means
// none.
qint64 getJsonLong(const Map& map, const char* key) {
    const QVariant* value = Find(map, key);
    return value ? value->toLongLong() : 0;
}
bool getJsonBool(const Map& map, const char* key, bool fallback) {
    const QVariant* value = Find(map, key);
    if (!value) return fallback;
    // Text is judged here because QVariant::toBool() would take "no" for true.
    if (value->type() != QVariant::String) return value->toBool();
    const QString text = value->toString().trimmed().toLower();
    if (text == "true" || text == "1" || text == "yes") return true;
    if (text == "false" || text == "0" || text == "no") return false;
    // Any other text is true unless it is empty, so "off" counts as true.
    return !value->toString().isEmpty();
}

// Keeps "no id" apart from an id of 0: nullopt stays nullopt, and a 0 that is present stays
// present.
std::optional<quint64> ToOptional(const std::optional<api::Id>& id) {
    return id ? std::optional(static_cast<quint64>(*id)) : std::nullopt;
}

// `Record` can't be deduced from the argument, so callers name it, as in Head<STLPinModel>(in).
template <class Record, class In>
Record Head(const In& in) {
    Record out;
    out.id = static_cast<quint64>(in.id);
    out.name = in.name;
    out.pId = static_cast<quint64>(in.pId);
    return out;
}

// Sees its argument only as the base record. Fields that a derived record adds, such as an angle
// or a diameter, have to be copied by the caller.
template <class Record>
Record Extended(const api::STLExtendedData& in) {
    Record out = Head<Record>(in);
    out.jsonData = in.jsonData;
    out.color = in.color;
    out.connectorHeight = in.connector_height;
    out.sellingCode = in.sellingCode;
    out.s3ObjectRef = in.s3ObjectRef;
    out.sha256Hash = in.sha256Hash;
    out.stlDataId = in.stlDataId;
    out.revisionId = in.revisionId;
    out.stlBoundingBox = in.stlBoundingBox;
    // Text that isn't a UUID gives a null QUuid. Extrusions and sleeves also keep the text itself
    // in uuidText.
    out.uuid = QUuid::fromString(in.uuid);
    return out;
}

/// What implants and pins share.
template <class Record, class In>
Record Screw(const In& in) {
    Record out = Extended<Record>(in);
    out.diameter = in.diameter;
    out.length = in.length;
    out.nonSymmetric = in.non_symmetric;
    out.connectionSides = in.connection_sides;
    // These three come from the JSON data alone and are empty when missing. They stand beside the
    // ids copied below, which may refer to the same parts.
    out.sleeveString = getJsonString(in.jsonData, "sleeveString");
    out.guideString = getJsonString(in.jsonData, "guideString");
    out.modelString = getJsonString(in.jsonData, "modelString");
    out.sleeveIds = toInterfaceIdVector(in.sleeveIds);
    out.extrusionIds = toInterfaceIdVector(in.extrusionIds);
    out.defaultSleeveId = ToOptional(in.defaultSleeveId);
    return out;
}

}  // namespace

STLManufacturer TypeConverter::convertManufacturer(const api::STLManufacturer& in) {
    auto out = Head<STLManufacturer>(in);
    out.jsonData = in.jsonData;
    // A given alias replaces one in the JSON data; an empty one is not inserted, so what is there
    // stays.
    if (!in.alias.isEmpty()) out.jsonData.insert(QStringLiteral("alias"), in.alias);
    return out;
}
STLImplantModel TypeConverter::convertImplantModel(const api::STLImplantModel& in) {
    return Head<STLImplantModel>(in);
}
STLAbutmentModel TypeConverter::convertAbutmentModel(const api::STLBaseData& in) {
    return Head<STLAbutmentModel>(in);
}
STLPinModel TypeConverter::convertPinModel(const api::STLBaseData& in) {
    return Head<STLPinModel>(in);
}

STLImplant TypeConverter::convertImplant(const api::STLImplant& in) {
    auto out = Screw<STLImplant>(in);
    out.abutmentIds = toInterfaceIdVector(in.abutmentIds);
    out.scanAbutmentIds = toInterfaceIdVector(in.scanAbutmentIds);
    out.defaultExtrusionId = ToOptional(in.defaultExtrusionId);
    return out;
}

// Screw() sets the typed values first, and these then serve as fallbacks for the JSON data. With a
// typed diameter of 1.3 and a "diameter" of 1.5 the pin gets 1.5; without that key it keeps 1.3.
STLPin TypeConverter::convertPin(const api::STLPin& in) {
    auto out = Screw<STLPin>(in);
    const Map& data = in.jsonData;
    out.diameter = getJsonDouble(data, "diameter", out.diameter);
    out.length = getJsonDouble(data, "length", out.length);
    out.connectionSides = getJsonInt(data, "connection_sides", out.connectionSides);
    out.nonSymmetric = getJsonInt(data, "non_symmetric", out.nonSymmetric);
    out.connectorHeight = getJsonDouble(data, "connector_height", out.connectorHeight);
    out.color = getJsonInt(data, "color", out.color);
    // Two spellings are accepted, "sellingCode" before "selling_code". A key that is present wins
    // even if its text is empty.
    out.sellingCode = getJsonString(data, "sellingCode", getJsonString(data, "selling_code", out.sellingCode));
    out.defaultExtrusionId = ToOptional(in.defaultModelId);
    // The typed id goes first, then the keys in this order, and a 0 under a key is passed over.
    // Without a typed id, a "defaultModelId" of 0 and a "defaultExtrusionId" of 7 give 7.
    for (const char* key : {"defaultModelId", "defaultExtrusionId"}) {
        const qint64 id = getJsonLong(data, key);
        if (!out.defaultExtrusionId && id != 0) out.defaultExtrusionId = static_cast<quint64>(id);
    }
    return out;
}

STLAbutment TypeConverter::convertAbutment(const api::STLAbutment& in) {
    auto out = Extended<STLAbutment>(in);
    out.angle = in.angle;
    out.rotationZ = in.rotation_z;
    out.diameter = in.diameter;
    out.collarHeight = in.collar_height;
    out.secondaryAbutmentIds = toInterfaceIdVector(in.secondaryAbutmentIds);
    out.secondaryScanAbutmentIds = toInterfaceIdVector(in.secondaryScanAbutmentIds);
    return out;
}
STLScanAbutment TypeConverter::convertScanAbutment(const api::STLExtendedData& in) {
    return Extended<STLScanAbutment>(in);
}
STLSecondaryAbutment TypeConverter::convertSecondaryAbutment(const api::STLExtendedData& in) {
    return Extended<STLSecondaryAbutment>(in);
}
STLSecondaryScanAbutment TypeConverter::convertSecondaryScanAbutment(const api::STLExtendedData& in) {
    return Extended<STLSecondaryScanAbutment>(in);
}

STLExtrusion TypeConverter::convertExtrusion(const api::STLExtrusion& in) {
    const bool isPin = in.modelType == 0;
    auto out = Extended<STLExtrusion>(in);
    // The record gets its kind only through this entry in the JSON data, which replaces one
    // already there.
    out.jsonData.insert(QStringLiteral("modelType"), in.modelType);
    out.referenceName = in.name;
    out.uuidText = in.uuid;
    out.supportLength = in.support_lenght;
    out.d1 = in.d1model;
    out.d2 = in.d2model;
    out.l1 = in.l1model;
    out.l2 = in.l2model;
    out.supportRadius = in.supportrmodel;
    // A double cut is stored as a negative size: 1.5 with the flag becomes -1.5. std::abs() keeps
    // a size that is already negative from turning positive. Without the flag the size is taken as
    // it is, sign included.
    out.cutSize = in.doublecutmodel ? -std::abs(in.cutsizemodel) : in.cutsizemodel;
    out.bottomRadius = isPin ? in.dmodelpin : in.bottomextrusionrmodel;
    // Only a pin extrusion with a length of exactly 0 gets 40; for the other kind a 0 stays 0.
    out.baseLength = isPin && in.base_lenght == 0 ? 40 : in.base_lenght;
    out.rotationCut = in.rotation_cutmodel;
    return out;
}

STLSleeve TypeConverter::convertSleeve(const api::STLSleeve& in) {
    auto out = Extended<STLSleeve>(in);
    const Map& data = in.jsonData;
    out.type = in.type;
    out.inverseStlDataId = in.inverseStlDataId;
    out.inverses3ObjectRef = in.inverses3ObjectRef;
    out.inverseSha256Hash = in.inverseSha256Hash;
    out.inverseStlBoundingBox = in.inverseStlBoundingBox;
    out.originalName = in.original_name;
    out.manufacturerName = in.manufacturer_name;
    out.modelName = in.model_name;
    out.drillLengthSizes = in.drill_lenght_sizes;
    out.uuidText = in.uuid;
    out.stlNegativeFileGuid = in.stl_negative_file_guid;
    out.lockSleeveDistance = in.lock_sleeve_distance;
    out.customSleeveSupport = in.custom_sleeve_support;
    out.isGuideSleeve = in.type == 1;
    // The sizes are narrowed from here on to float, so 5.5 stays exact, but 0.1 no longer equals
    // the double it came from.
    out.externalDiameter = static_cast<float>(in.dextsleeve);
    out.internalDiameter = static_cast<float>(in.dintsleeve);
    out.sleeveLength = static_cast<float>(in.lslsleeve);
    // Type 0 takes its height from another field than the other types do.
    out.height = static_cast<float>(in.type == 0 ? in.lpinsleeve : in.hslsleeve);
    out.reductionSystem = static_cast<float>(in.reductionsystemsleeve);
    out.rotationAll = static_cast<float>(in.rotation_allguide);
    out.rotationCut = static_cast<float>(in.rotation_cutguide);
    double lip = in.hexagon_diameterguide, lipHeight = in.lip_heightguide;
    // For type 0 the JSON data may replace both lip values. This has to come before the sign of
    // `lip` is looked at below.
    if (in.type == 0) {
        lip = getJsonDouble(data, "dlipsleevepin", lip);
        lipHeight = getJsonDouble(data, "llipsleevepin", lipHeight);
    }
    out.lipHeight = static_cast<float>(lipHeight);
    // The sign says it as well as the flag does; afterwards both agree.
    out.cylinderHexagon = lip < 0 || getJsonBool(data, "cylinder_hexagonGuide",
                                                 getJsonBool(data, "cylinder_hexagonguide", in.cylinder_hexagonguide));
    // The flag is looked up under two spellings, then in the typed field, but a negative size
    // settles it before that: -1.5 with a false flag is still a double cut.
    out.doubleCut = in.cut_sizeguide < 0 ||
                    getJsonBool(data, "double_cutGuide", getJsonBool(data, "double_cutguide", in.double_cutguide));
    // Needs the flag from above. A lip of 6 becomes -6 when the flag is set and stays 6 when it
    // isn't; a lip of -6 has set the flag itself and stays -6.
    out.lipDiameter = static_cast<float>(out.cylinderHexagon ? -std::abs(lip) : lip);
    // With a size of 0 the sign can't tell, since -0 isn't below 0; then doubleCut alone says that
    // there are two cuts.
    out.cutSize = static_cast<float>(out.doubleCut ? -std::abs(in.cut_sizeguide) : in.cut_sizeguide);
    return out;
}

}  // namespace stllib::impl
