/*
 * Turns the catalogue's JSON text into an STLCatalogue by way of a simdjson DOM tree. For a list
 * of the catalogue, ReadList appends a record and fills it through the Read overload for its type;
 * an overload for a derived type first calls the one for its base. That order matters, since the
 * base step loads `jsonData`, from which FromMap and the fallbacks then take values. A simdjson
 * error inside a record costs that record, while another exception ends the whole parse with none.
 */
#include "stllib/catalogue/parseCatalogue.h"

#include <QDebug>

#include "stllib/catalogue/JsonFields.h"
#include "stllib/catalogue/extraFields.h"

namespace ssc::stlapi::simdjson_parser {

namespace {

void Convert(const QVariant& value, double& field) {
    field = value.toDouble();
}
void Convert(const QVariant& value, std::int32_t& field) {
    field = value.toInt();
}
void Convert(const QVariant& value, bool& field) {
    field = value.toBool();
}
void Convert(const QVariant& value, QString& field) {
    field = value.toString();
}

/// Fills a field when the map has its key.
struct FromMap {
    const Metadata& map;
    template <class T>
    void operator()(const QString& key, T& field) const {
        // A missing key leaves the field as it is, while a number field whose value can't be
        // converted is still overwritten, with 0.
        const auto found = map.constFind(key);
        if (found != map.constEnd()) Convert(*found, field);
    }
};

std::optional<Id> ToId(const QVariant& value) {
    bool converted = false;
    const Id id = value.toLongLong(&converted);
    // 0 counts as no id, so "12" gives 12, while 0 and "abc" give none.
    return converted && id != 0 ? std::optional(id) : std::nullopt;
}

// The record's own list wins; the map is asked when that list comes back empty. Entries that
// aren't ids are dropped, so [5, 0, "7"] in the map gives 5 and 7.
IdList IdsOrMap(const JsonFields& json, const Metadata& map, const char* key) {
    IdList ids = json.Ids(key);
    if (ids.isEmpty())
        for (const QVariant& value : map.value(QLatin1String(key)).toList())
            if (const auto id = ToId(value)) ids.append(*id);
    return ids;
}

void Read(const JsonFields& json, STLBaseData& r) {
    r.name = json.Text("name");  // first, to name the record when the rest is wrong
    r.id = json.Integer("id");
    r.jsonData = json.Map("jsonData");
    r.pId = json.Integer("pId");
}

void Read(const JsonFields& json, STLManufacturer& r) {
    STLBaseData head;
    Read(json, head);
    // Filled by position: id, name, alias, jsonData, pId. A change in that order has to be made
    // here too.
    r = {head.id, head.name, json.Text("alias"), head.jsonData, head.pId};
}

void Read(const JsonFields& json, STLImplantModel& r) {
    // The cast picks the overload for the base; without it this one would call itself without end.
    Read(json, static_cast<STLBaseData&>(r));
    r.implants = json.Ids("implants");
}

void Read(const JsonFields& json, STLExtendedData& r) {
    Read(json, static_cast<STLBaseData&>(r));
    // Needs the `jsonData` that the base step has just read; with an empty map the visited fields
    // would keep their defaults.
    VisitHead(r, FromMap{r.jsonData});
    r.uuid = json.Text("uuid");
    r.sellingCode = json.Text("sellingCode");
    r.s3ObjectRef = json.Text("s3ObjectRef");
    r.sha256Hash = json.Text("sha256Hash");
    r.stlBoundingBox = json.Numbers("stlBoundingBox");
    r.stlDataId = json.Integer("stlDataId");
    r.revisionId = json.Integer("revisionId");
}

void Read(const JsonFields& json, STLImplant& r) {
    Read(json, static_cast<STLExtendedData&>(r));
    VisitScrew(r, FromMap{r.jsonData});
    r.abutmentIds = json.Ids("abutmentIds");
    r.scanAbutmentIds = json.Ids("scanAbutmentIds");
    r.sleeveIds = json.Ids("sleeveIds");
    r.extrusionIds = IdsOrMap(json, r.jsonData, "extrusionIds");
    r.defaultSleeveId = json.OptionalInteger("defaultSleeveId");
    r.defaultExtrusionId = json.OptionalInteger("defaultExtrusionId");
    if (!r.defaultExtrusionId) r.defaultExtrusionId = ToId(r.jsonData.value(QStringLiteral("defaultExtrusionId")));
}

void Read(const JsonFields& json, STLAbutment& r) {
    Read(json, static_cast<STLExtendedData&>(r));
    VisitAbutment(r, FromMap{r.jsonData});
    r.secondaryAbutmentIds = json.Ids("secondaryAbutmentIds");
    r.secondaryScanAbutmentIds = json.Ids("secondaryScanAbutmentIds");
}

void Read(const JsonFields& json, STLPin& r) {
    Read(json, static_cast<STLExtendedData&>(r));
    VisitScrew(r, FromMap{r.jsonData});
    r.defaultModelId = json.OptionalInteger("defaultModelId");
    // Four places are tried in turn and the first id found stays: both keys in the record, then
    // both in the map. With 8 under the record's `defaultExtrusionId` and 9 under the map's
    // `defaultModelId`, the pin gets 8.
    if (!r.defaultModelId) r.defaultModelId = json.OptionalInteger("defaultExtrusionId");
    if (!r.defaultModelId) r.defaultModelId = ToId(r.jsonData.value(QStringLiteral("defaultModelId")));
    if (!r.defaultModelId) r.defaultModelId = ToId(r.jsonData.value(QStringLiteral("defaultExtrusionId")));
    r.defaultSleeveId = json.OptionalInteger("defaultSleeveId");
    r.extrusionIds = IdsOrMap(json, r.jsonData, "extrusionIds");
    r.sleeveIds = json.Ids("sleeveIds");
}

void Read(const JsonFields& json, STLSleeve& r) {
    Read(json, static_cast<STLExtendedData&>(r));
    r.type = static_cast<std::int32_t>(json.Integer("type"));
    r.inverseStlDataId = json.Integer("inverseStlDataId");
    r.inverses3ObjectRef = json.Text("inverses3ObjectRef");
    r.inverseSha256Hash = json.Text("inverseSha256Hash");
    r.inverseStlBoundingBox = json.Numbers("inverseStlBoundingBox");
    // 0 stands for no id here, and a map without the key gives 0 again.
    if (r.inverseStlDataId == 0)
        r.inverseStlDataId = r.jsonData.value(QStringLiteral("inverse_stl_data_id")).toLongLong();
    VisitSleeve(r, FromMap{r.jsonData});
}

void Read(const JsonFields& json, STLExtrusion& r) {
    Read(json, static_cast<STLExtendedData&>(r));
    r.modelType = static_cast<std::int32_t>(json.Integer("modelType"));
    VisitExtrusion(r, FromMap{r.jsonData});
}

/// One thread is enough: most of the time goes into the parser and into memory.
template <class Record>
void ReadList(const char* name, simdjson::dom::array items, Scratch& scratch, QList<Record>& list,
              QStringList& skipped) {
    list.reserve(static_cast<int>(items.size()));
    int position = 0;
    for (const simdjson::dom::element item : items) {
        // Counts from 1 and includes skipped entries, so a message gives the place in the JSON
        // array, not in `list`.
        ++position;
        // The record is filled in place, so after an error its name, if read by then, is still
        // there for the message. That is why removeLast comes last.
        list.append(Record());
        try {
            // An entry that isn't an object throws here as well, and is skipped like one with a
            // wrong value.
            Read(JsonFields(item.get_object().value(), scratch), list.last());
        } catch (const simdjson::simdjson_error& error) {
            // The name and the error go in with one call, so a name that holds "%4" isn't taken
            // for a place to fill.
            skipped.append(
                QStringLiteral("%1, entry %2 \"%3\": %4").arg(name).arg(position).arg(list.last().name, error.what()));
            qDebug().noquote() << "Left out of the catalogue:" << skipped.last();
            list.removeLast();
        }
    }
}

}  // namespace

std::optional<STLCatalogue> parseCatalogue(const char* data, std::size_t length, QStringList* skipped) {
    try {
        // Has to outlive `root` and the elements taken from it, as they point into the parser's
        // memory.
        simdjson::dom::parser parser;
        simdjson::dom::element root;
        if (const auto error = parser.parse(data, length).get(root)) {
            qDebug() << "simdjson parse error:" << simdjson::error_message(error);
            return std::nullopt;
        }
        STLCatalogue catalogue;
        // Valid JSON of another kind, such as [], gives an empty catalogue rather than none, and
        // `skipped` stays untouched.
        if (!root.is_object()) return catalogue;
        Scratch scratch;
        QStringList bad;
        ForEachList(catalogue, [&](const char* name, auto& list) {
            simdjson::dom::array array;
            // A list that is missing or isn't an array stays empty and isn't reported in
            // `skipped`.
            if (!root[name].get_array().get(array)) ReadList(name, array, scratch, list, bad);
        });
        // Replaces what the caller had in it. After an exception in the loop above, the caller's
        // list is unchanged.
        if (skipped) *skipped = bad;
        return catalogue;
    } catch (const std::exception& error) {
        qDebug() << "simdjson parse exception:" << error.what();
        return std::nullopt;
    }
}

}  // namespace ssc::stlapi::simdjson_parser
