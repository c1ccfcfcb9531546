/*
 * Turns the library's records back into catalogue records, each built up in layers. Head copies
 * the id, name and parent, Extended adds what a part with a mesh carries, and Screw adds what
 * implants and pins share; the public overloads then fill in the fields of their own kind. Some
 * values are reshaped on the way, such as signed sizes, sleeve model ids and texts that are
 * written into the JSON data. Nothing is kept between calls, and the input is left unchanged.
 */
#include "stllib/collection/convertBack.h"

#include <cmath>

namespace stllib::impl {

namespace api = ssc::stlapi;

namespace {

QList<api::Id> toApiIdVector(const Ids& ids) {
    QList<api::Id> list;
    list.reserve(static_cast<int>(ids.size()));
    for (const quint64 id : ids) list.append(static_cast<api::Id>(id));
    return list;
}

// A missing id stays missing and does not become 0.
std::optional<api::Id> ToOptional(const std::optional<quint64>& id) {
    return id ? std::optional(static_cast<api::Id>(*id)) : std::nullopt;
}

// Out is named by the caller, since it can't be deduced from the argument. The JSON data is not
// copied here, so converters that need it do so themselves.
template <class Out>
Out Head(const STLBaseData& in) {
    Out out;
    out.id = static_cast<api::Id>(in.id);
    out.name = in.name;
    out.pId = static_cast<api::Id>(in.pId);
    return out;
}

/// Where a mesh lies on the server, and its bounds, are the server's to say.
template <class Out>
Out Extended(const STLExtendedData& in) {
    Out out = Head<Out>(in);
    out.color = in.color;
    out.connector_height = in.connectorHeight;
    out.uuid = in.uuid.toString(QUuid::WithoutBraces);
    out.sellingCode = in.sellingCode;
    out.sha256Hash = in.sha256Hash;
    out.stlDataId = in.stlDataId;
    out.revisionId = in.revisionId;
    return out;
}

// An empty text leaves an entry already under the key as it is; any other text replaces it.
void Set(api::Metadata& data, const char* key, const QString& text) {
    if (!text.isEmpty()) data.insert(QLatin1String(key), text);
}

template <class Out, class In>
Out Screw(const In& in) {
    Out out = Extended<Out>(in);
    // Has to come before the calls of Set, as assigning the whole hash later would wipe out what
    // they wrote.
    out.jsonData = in.jsonData;
    Set(out.jsonData, "sleeveString", in.sleeveString);
    Set(out.jsonData, "guideString", in.guideString);
    Set(out.jsonData, "modelString", in.modelString);
    out.diameter = in.diameter;
    out.length = in.length;
    out.connection_sides = in.connectionSides;
    // The number becomes a flag here, so 1 and 2 both end up as true.
    out.non_symmetric = in.nonSymmetric != 0;
    out.sleeveIds = toApiIdVector(in.sleeveIds);
    out.extrusionIds = toApiIdVector(in.extrusionIds);
    out.defaultSleeveId = ToOptional(in.defaultSleeveId);
    return out;
}

}  // namespace

api::STLManufacturer convertToApi(const STLManufacturer& in) {
    auto out = Head<api::STLManufacturer>(in);
    // A missing key gives an invalid QVariant, whose text is empty, so a missing and a blank alias
    // both fall back to the name.
    out.alias = in.jsonData.value(QStringLiteral("alias")).toString().trimmed();
    if (out.alias.isEmpty()) out.alias = out.name;
    return out;
}
// Scan abutments and both secondary kinds arrive here through their base class. An extrusion would
// fit this overload too and silently lose its dimensions, so it needs convertToApiExtrusion.
api::STLExtendedData convertToApi(const STLExtendedData& in) {
    return Extended<api::STLExtendedData>(in);
}
api::STLImplant convertToApi(const STLImplant& in) {
    auto out = Screw<api::STLImplant>(in);
    out.abutmentIds = toApiIdVector(in.abutmentIds);
    out.scanAbutmentIds = toApiIdVector(in.scanAbutmentIds);
    out.defaultExtrusionId = ToOptional(in.defaultExtrusionId);
    return out;
}
api::STLPin convertToApi(const STLPin& in) {
    auto out = Screw<api::STLPin>(in);
    Set(out.jsonData, "selling_code", in.sellingCode);
    // A pin's default extrusion goes out as its default model, unlike an implant's, which keeps
    // its name.
    out.defaultModelId = ToOptional(in.defaultExtrusionId);
    return out;
}
api::STLAbutment convertToApi(const STLAbutment& in) {
    auto out = Extended<api::STLAbutment>(in);
    out.jsonData = in.jsonData;
    out.angle = in.angle;
    out.rotation_z = in.rotationZ;
    // NaN and infinity go out as 0.
    out.diameter = std::isfinite(in.diameter) ? in.diameter : 0;
    out.collar_height = in.collarHeight;
    out.secondaryAbutmentIds = toApiIdVector(in.secondaryAbutmentIds);
    out.secondaryScanAbutmentIds = toApiIdVector(in.secondaryScanAbutmentIds);
    return out;
}
api::STLImplantModel convertToApiModel(const STLImplantModel& in) {
    return Head<api::STLImplantModel>(in);
}
api::STLBaseData convertToApiModel(const STLAbutmentModel& in) {
    return Head<api::STLBaseData>(in);
}

api::STLExtrusion convertToApiExtrusion(const STLExtrusion& in, int modelType) {
    auto out = Extended<api::STLExtrusion>(in);
    out.jsonData = in.jsonData;
    Set(out.jsonData, "original_name", in.referenceName);
    out.modelType = modelType;
    out.support_lenght = in.supportLength;
    out.d1model = in.d1;
    out.d2model = in.d2;
    out.l1model = in.l1;
    out.l2model = in.l2;
    out.supportrmodel = in.supportRadius;
    // The sign of the cut size is split off into a flag: -1.5 goes out as size 1.5 with the double
    // cut set, 1.5 as the same size without it.
    out.cutsizemodel = std::abs(in.cutSize);
    out.doublecutmodel = in.cutSize < 0;
    out.bottomextrusionrmodel = in.bottomRadius;
    out.base_lenght = in.baseLength;
    out.rotation_cutmodel = in.rotationCut;
    // For a pin's model the bottom radius holds the diameter, so it is sent in this field as well:
    // 0.8 gives 0.8 for model type 0, but 0 for type 1.
    out.dmodelpin = modelType == 0 ? in.bottomRadius : 0;
    return out;
}

api::STLSleeve convertToApi(const STLSleeve& in) {
    auto out = Extended<api::STLSleeve>(in);
    out.jsonData = in.jsonData;
    // A sleeve model's id holds the manufacturer's, shifted by one bit.
    constexpr quint64 kModelMark = quint64(1) << 62;
    // Undoes the id that populate.cpp gives to sleeve models. For manufacturer 21 and kind 1 that
    // is 2^62 + 43; without the mark 43 remains, and the shift drops the kind bit and leaves 21.
    // An id without the mark keeps the value Head has copied.
    if (in.pId & kModelMark) out.pId = static_cast<api::Id>((in.pId & ~kModelMark) >> 1);
    out.type = in.type;
    out.inverseStlDataId = in.inverseStlDataId;
    out.inverses3ObjectRef = in.inverses3ObjectRef;
    out.inverseSha256Hash = in.inverseSha256Hash;
    out.inverseStlBoundingBox = in.inverseStlBoundingBox;
    out.original_name = in.originalName;
    out.manufacturer_name = in.manufacturerName;
    out.model_name = in.modelName;
    out.drill_lenght_sizes = in.drillLengthSizes;
    out.stl_negative_file_guid = in.stlNegativeFileGuid;
    out.lock_sleeve_distance = in.lockSleeveDistance;
    out.custom_sleeve_support = in.customSleeveSupport;
    out.cylinder_hexagonguide = in.cylinderHexagon;
    out.double_cutguide = in.doubleCut;
    out.dextsleeve = in.externalDiameter;
    out.dintsleeve = in.internalDiameter;
    out.lslsleeve = in.sleeveLength;
    out.lip_heightguide = in.lipHeight;
    // Only the size is sent here and in the next line; the cylinder and double cut flags come from
    // their own fields and not from these signs.
    out.hexagon_diameterguide = std::abs(in.lipDiameter);
    out.cut_sizeguide = std::abs(in.cutSize);
    out.hslsleeve = in.height;
    // A sleeve of type 0 sends its height a second time as the pin's length; for other types the
    // field is 0.
    out.lpinsleeve = in.type == 0 ? in.height : 0;
    out.reductionsystemsleeve = in.reductionSystem;
    out.rotation_allguide = in.rotationAll;
    out.rotation_cutguide = in.rotationCut;
    return out;
}

}  // namespace stllib::impl
