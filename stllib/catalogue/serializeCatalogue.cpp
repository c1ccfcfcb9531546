/*
 * Writes an STLCatalogue as JSON through a rapidjson Writer on a memory buffer. For a record, the
 * Members overload for its type puts out the members, and Put turns values into JSON by their C++
 * type. Records built on STLExtendedData pass through PutExtended, which merges typed fields into
 * a copy of the `jsonData` map before PutMap writes it. A number that isn't finite throws
 * NotFinite from deep inside, and the catch in serializeCatalogue turns that into none, so one
 * such number costs the whole document.
 */
#include "stllib/catalogue/serializeCatalogue.h"

#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <QDebug>

#include "stllib/catalogue/extraFields.h"

namespace ssc::stlapi::rapidjson_serializer {

namespace {

using Writer = rapidjson::Writer<rapidjson::StringBuffer>;

// Thrown so that the nested Put and Members calls needn't hand an error upwards one by one.
struct NotFinite : std::runtime_error {
    NotFinite() : std::runtime_error("a number isn't finite") {}
};

void Put(Writer& out, Id value) {
    out.Int64(value);
}
void Put(Writer& out, std::int32_t value) {
    out.Int(value);
}
void Put(Writer& out, double value) {
    // With its default flags rapidjson refuses NaN and infinity and returns false, since JSON has
    // no form for them.
    if (!out.Double(value)) throw NotFinite();
}
void Put(Writer& out, float value) {
    // The widened value is what gets written, so 0.1f comes out as 0.10000000149011612.
    Put(out, static_cast<double>(value));
}
void Put(Writer& out, const QByteArray& utf8) {
    // The size is passed along, so a zero character in the text doesn't cut it short.
    out.String(utf8.constData(), static_cast<unsigned>(utf8.size()));
}
void Put(Writer& out, const QString& text) {
    Put(out, text.toUtf8());
}

// Has to be declared before the list template: for the elements of a QVariantList a later overload
// wouldn't be found, as neither argument type belongs to this namespace.
void Put(Writer& out, const QVariant& value);

template <class T>
void Put(Writer& out, const QList<T>& values) {
    out.StartArray();
    for (const T& value : values) Put(out, value);
    out.EndArray();
}

// Tells the kinds that Put can write. A nested map or a date isn't among them: as an entry of
// `jsonData` it's left out with its key, while inside a list it becomes null, so that the other
// elements keep their places.
bool HasJsonForm(const QVariant& value) {
    switch (static_cast<QMetaType::Type>(value.type())) {
        // An invalid variant passes, so its key is kept, with null as the value.
        case QMetaType::UnknownType:
        case QMetaType::Bool:
        case QMetaType::Int:
        case QMetaType::UInt:
        case QMetaType::LongLong:
        case QMetaType::ULongLong:
        case QMetaType::Double:
        case QMetaType::QString:
        case QMetaType::QStringList:
        case QMetaType::QVariantList:
            return true;
        default:
            break;
    }
    // QVariant's own Type has no names for these, so they are asked for by their QMetaType number.
    const int type = value.userType();
    return type == QMetaType::Long || type == QMetaType::ULong || type == QMetaType::Short ||
           type == QMetaType::UShort || type == QMetaType::Float || type == QMetaType::Nullptr;
}

void Put(Writer& out, const QVariant& value) {
    if (value.isNull() || !HasJsonForm(value)) {
        out.Null();
        return;
    }
    switch (value.userType()) {
        case QMetaType::Bool:
            out.Bool(value.toBool());
            break;
        case QMetaType::Double:
        case QMetaType::Float:
            Put(out, value.toDouble());
            break;
        case QMetaType::QString:
            Put(out, value.toString());
            break;
        case QMetaType::QStringList:
        case QMetaType::QVariantList:
            // Comes back to this overload for the elements, so lists may be nested. A QStringList
            // is made a list of variants first.
            Put(out, value.toList());
            break;
        default:
            out.Int64(value.toLongLong());
    }
}

// Writes the map as a string that holds JSON, not as a nested object: a map with a = 1 goes out as
// "jsonData":"{\"a\":1}". The inner writer has to finish its text first, which the outer one then
// escapes.
void PutMap(Writer& out, const Metadata& map) {
    rapidjson::StringBuffer buffer;
    Writer inner(buffer);
    inner.StartObject();
    for (auto entry = map.begin(); entry != map.end(); ++entry) {
        // Skipped before the key is written, since a key without a value would spoil the JSON.
        if (!HasJsonForm(*entry)) continue;
        const QByteArray key = entry.key().toUtf8();
        inner.Key(key.constData(), static_cast<unsigned>(key.size()));
        Put(inner, *entry);
    }
    inner.EndObject();
    out.Key("jsonData");
    out.String(buffer.GetString(), static_cast<unsigned>(buffer.GetSize()));
}

template <class T>
void Member(Writer& out, const char* key, const T& value) {
    out.Key(key);
    Put(out, value);
}
// `value` is evaluated even when it isn't wanted, so an empty optional can't be dereferenced in
// the call; such members use a plain `if` with Member instead.
template <class T>
void MemberIf(bool wanted, Writer& out, const char* key, const T& value) {
    if (wanted) Member(out, key, value);
}

/// Sets typed fields over the entries that came with the record.
struct IntoMap {
    Metadata& map;
    template <class T>
    void operator()(const QString& key, const T& field) const {
        // insert replaces an entry with the same key, so the typed field wins over what `jsonData`
        // held.
        map.insert(key, field);
    }
};

// A template, so that it serves STLManufacturer as well as the records built on STLBaseData. These
// three are written even when they're 0 or empty.
template <class R>
void PutHead(Writer& out, const R& r) {
    Member(out, "id", r.id);
    Member(out, "name", r.name);
    Member(out, "pId", r.pId);
}

void Members(Writer& out, const STLManufacturer& r) {
    PutHead(out, r);
    MemberIf(!r.alias.isEmpty(), out, "alias", r.alias);
    if (!r.jsonData.isEmpty()) PutMap(out, r.jsonData);
}

void Members(Writer& out, const STLBaseData& r) {
    PutHead(out, r);
    if (!r.jsonData.isEmpty()) PutMap(out, r.jsonData);
}

void Members(Writer& out, const STLImplantModel& r) {
    Members(out, static_cast<const STLBaseData&>(r));
    MemberIf(!r.implants.isEmpty(), out, "implants", r.implants);
}

/// `visitMore` adds the fields of the record's own kind to the map.
template <class F>
void PutExtended(Writer& out, const STLExtendedData& r, F&& visitMore) {
    PutHead(out, r);
    // Works on a copy, as the record is const. With 3 under a key in `jsonData` and 4 in the typed
    // field for that key, 4 is written.
    Metadata map = r.jsonData;
    VisitHead(r, IntoMap{map});
    visitMore(IntoMap{map});
    PutMap(out, map);
    MemberIf(!r.uuid.isEmpty(), out, "uuid", r.uuid);
    MemberIf(!r.sellingCode.isEmpty(), out, "sellingCode", r.sellingCode);
    MemberIf(!r.s3ObjectRef.isEmpty(), out, "s3ObjectRef", r.s3ObjectRef);
    MemberIf(!r.sha256Hash.isEmpty(), out, "sha256Hash", r.sha256Hash);
    // 0 and below count as no id, and the member is left out.
    MemberIf(r.stlDataId > 0, out, "stlDataId", r.stlDataId);
    MemberIf(r.revisionId > 0, out, "revisionId", r.revisionId);
    MemberIf(!r.stlBoundingBox.isEmpty(), out, "stlBoundingBox", r.stlBoundingBox);
}

void Members(Writer& out, const STLExtendedData& r) {
    PutExtended(out, r, [](const IntoMap&) {});
}

void Members(Writer& out, const STLImplant& r) {
    PutExtended(out, r, [&](const IntoMap& map) { VisitScrew(r, map); });
    // Unlike the optional members in PutExtended, these lists are written even when empty.
    Member(out, "abutmentIds", r.abutmentIds);
    Member(out, "scanAbutmentIds", r.scanAbutmentIds);
    Member(out, "sleeveIds", r.sleeveIds);
    Member(out, "extrusionIds", r.extrusionIds);
    if (r.defaultSleeveId) Member(out, "defaultSleeveId", *r.defaultSleeveId);
    if (r.defaultExtrusionId) Member(out, "defaultExtrusionId", *r.defaultExtrusionId);
}

void Members(Writer& out, const STLAbutment& r) {
    PutExtended(out, r, [&](const IntoMap& map) { VisitAbutment(r, map); });
    Member(out, "secondaryAbutmentIds", r.secondaryAbutmentIds);
    Member(out, "secondaryScanAbutmentIds", r.secondaryScanAbutmentIds);
}

void Members(Writer& out, const STLSleeve& r) {
    PutExtended(out, r, [&](const IntoMap& map) {
        VisitSleeve(r, map);
        // The parser falls back to this key when it reads 0 for `inverseStlDataId`. The cast gives
        // QVariant a type that it has a constructor for.
        map(QStringLiteral("inverse_stl_data_id"), static_cast<qlonglong>(r.inverseStlDataId));
    });
    Member(out, "type", r.type);
    MemberIf(r.inverseStlDataId > 0, out, "inverseStlDataId", r.inverseStlDataId);
    MemberIf(!r.inverses3ObjectRef.isEmpty(), out, "inverses3ObjectRef", r.inverses3ObjectRef);
    MemberIf(!r.inverseSha256Hash.isEmpty(), out, "inverseSha256Hash", r.inverseSha256Hash);
    MemberIf(!r.inverseStlBoundingBox.isEmpty(), out, "inverseStlBoundingBox", r.inverseStlBoundingBox);
}

void Members(Writer& out, const STLExtrusion& r) {
    PutExtended(out, r, [&](const IntoMap& map) { VisitExtrusion(r, map); });
    Member(out, "modelType", r.modelType);
}

void Members(Writer& out, const STLPin& r) {
    PutExtended(out, r, [&](const IntoMap& map) { VisitScrew(r, map); });
    Member(out, "extrusionIds", r.extrusionIds);
    Member(out, "sleeveIds", r.sleeveIds);
    if (r.defaultModelId) {
        // The same id goes out under both keys that the parser tries for a pin.
        Member(out, "defaultModelId", *r.defaultModelId);
        Member(out, "defaultExtrusionId", *r.defaultModelId);
    }
    if (r.defaultSleeveId) Member(out, "defaultSleeveId", *r.defaultSleeveId);
}

}  // namespace

std::optional<QByteArray> serializeCatalogue(const STLCatalogue& catalogue) {
    try {
        rapidjson::StringBuffer buffer;
        Writer out(buffer);
        out.StartObject();
        ForEachList(catalogue, [&](const char* name, const auto& list) {
            // An empty list still gets its key, with [] as the value.
            out.Key(name);
            out.StartArray();
            for (const auto& record : list) {
                out.StartObject();
                Members(out, record);
                out.EndObject();
            }
            out.EndArray();
        });
        out.EndObject();
        // Copies the text, as `buffer` ends with this block.
        return QByteArray(buffer.GetString(), static_cast<int>(buffer.GetSize()));
    } catch (const std::exception& error) {
        qDebug() << "rapidjson serialize exception:" << error.what();
        return std::nullopt;
    }
}

}  // namespace ssc::stlapi::rapidjson_serializer
