#include "stllib/catalogue/parseCatalogue.h"

#include <QDebug>
#include <mutex>

#include "stllib/catalogue/JsonFields.h"
#include "stllib/catalogue/extraFields.h"
#include "stllib/collection/ParallelFor.h"

#pragma push_macro("emit")
#undef emit
#include <tbb/enumerable_thread_specific.h>
#pragma pop_macro("emit")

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
        const auto found = map.constFind(key);
        if (found != map.constEnd()) Convert(*found, field);
    }
};

std::optional<Id> ToId(const QVariant& value) {
    bool converted = false;
    const Id id = value.toLongLong(&converted);
    return converted && id != 0 ? std::optional(id) : std::nullopt;
}

IdList IdsOrMap(const JsonFields& json, const Metadata& map, const char* key) {
    IdList ids = json.Ids(key);
    if (ids.isEmpty())
        for (const QVariant& value : map.value(QLatin1String(key)).toList())
            if (const auto id = ToId(value)) ids.append(*id);
    return ids;
}

void Read(const JsonFields& json, Scratch& scratch, STLBaseData& r) {
    r.id = json.Integer("id");
    r.name = json.Text("name");
    r.jsonData = json.Map("jsonData", scratch);
    r.pId = json.Integer("pId");
}

void Read(const JsonFields& json, Scratch& scratch, STLManufacturer& r) {
    STLBaseData head;
    Read(json, scratch, head);
    r = {head.id, head.name, json.Text("alias"), head.jsonData, head.pId};
}

void Read(const JsonFields& json, Scratch& scratch, STLImplantModel& r) {
    Read(json, scratch, static_cast<STLBaseData&>(r));
    r.implants = json.Ids("implants");
}

void Read(const JsonFields& json, Scratch& scratch, STLExtendedData& r) {
    Read(json, scratch, static_cast<STLBaseData&>(r));
    VisitHead(r, FromMap{r.jsonData});
    r.uuid = json.Text("uuid");
    r.sellingCode = json.Text("sellingCode");
    r.s3ObjectRef = json.Text("s3ObjectRef");
    r.sha256Hash = json.Text("sha256Hash");
    r.stlBoundingBox = json.Numbers("stlBoundingBox");
    r.stlDataId = json.Integer("stlDataId");
    r.revisionId = json.Integer("revisionId");
}

void Read(const JsonFields& json, Scratch& scratch, STLImplant& r) {
    Read(json, scratch, static_cast<STLExtendedData&>(r));
    VisitScrew(r, FromMap{r.jsonData});
    r.abutmentIds = json.Ids("abutmentIds");
    r.scanAbutmentIds = json.Ids("scanAbutmentIds");
    r.sleeveIds = json.Ids("sleeveIds");
    r.extrusionIds = IdsOrMap(json, r.jsonData, "extrusionIds");
    r.defaultSleeveId = json.OptionalInteger("defaultSleeveId");
    r.defaultExtrusionId = json.OptionalInteger("defaultExtrusionId");
    if (!r.defaultExtrusionId) r.defaultExtrusionId = ToId(r.jsonData.value(QStringLiteral("defaultExtrusionId")));
}

void Read(const JsonFields& json, Scratch& scratch, STLAbutment& r) {
    Read(json, scratch, static_cast<STLExtendedData&>(r));
    VisitAbutment(r, FromMap{r.jsonData});
    r.secondaryAbutmentIds = json.Ids("secondaryAbutmentIds");
    r.secondaryScanAbutmentIds = json.Ids("secondaryScanAbutmentIds");
}

void Read(const JsonFields& json, Scratch& scratch, STLPin& r) {
    Read(json, scratch, static_cast<STLExtendedData&>(r));
    VisitScrew(r, FromMap{r.jsonData});
    r.defaultModelId = json.OptionalInteger("defaultModelId");
    if (!r.defaultModelId) r.defaultModelId = json.OptionalInteger("defaultExtrusionId");
    if (!r.defaultModelId) r.defaultModelId = ToId(r.jsonData.value(QStringLiteral("defaultModelId")));
    if (!r.defaultModelId) r.defaultModelId = ToId(r.jsonData.value(QStringLiteral("defaultExtrusionId")));
    r.defaultSleeveId = json.OptionalInteger("defaultSleeveId");
    r.extrusionIds = IdsOrMap(json, r.jsonData, "extrusionIds");
    r.sleeveIds = json.Ids("sleeveIds");
}

void Read(const JsonFields& json, Scratch& scratch, STLSleeve& r) {
    Read(json, scratch, static_cast<STLExtendedData&>(r));
    r.type = static_cast<std::int32_t>(json.Integer("type"));
    r.inverseStlDataId = json.Integer("inverseStlDataId");
    r.inverses3ObjectRef = json.Text("inverses3ObjectRef");
    r.inverseSha256Hash = json.Text("inverseSha256Hash");
    r.inverseStlBoundingBox = json.Numbers("inverseStlBoundingBox");
    if (r.inverseStlDataId == 0)
        r.inverseStlDataId = r.jsonData.value(QStringLiteral("inverse_stl_data_id")).toLongLong();
    VisitSleeve(r, FromMap{r.jsonData});
}

void Read(const JsonFields& json, Scratch& scratch, STLExtrusion& r) {
    Read(json, scratch, static_cast<STLExtendedData&>(r));
    r.modelType = static_cast<std::int32_t>(json.Integer("modelType"));
    VisitExtrusion(r, FromMap{r.jsonData});
}

class Reader {
public:
    template <class Record>
    void ReadList(const char* name, const simdjson::dom::array& array, QList<Record>& list) {
        const std::vector<simdjson::dom::element> items(array.begin(), array.end());
        list.reserve(static_cast<int>(items.size()));
        for (std::size_t i = 0; i < items.size(); ++i) list.append(Record());
        std::vector<char> bad(items.size(), 0);
        const auto records = list.begin();
        stllib::ParallelFor(items.size(), [&](std::size_t i) {
            Record& record = records[static_cast<int>(i)];
            try {
                Read(JsonFields(items[i].get_object().value()), m_scratch.local(), record);
            } catch (const simdjson::simdjson_error& error) {
                bad[i] = 1;
                Skip(name, i, record.name, error.what());
            }
        });
        if (std::find(bad.begin(), bad.end(), 1) == bad.end()) return;
        QList<Record> good;
        for (std::size_t i = 0; i < items.size(); ++i)
            if (!bad[i]) good.append(list[static_cast<int>(i)]);
        list = good;
    }

    QStringList Skipped() {
        m_skipped.sort();
        return m_skipped;
    }

private:
    void Skip(const char* list, std::size_t position, const QString& name, const char* why) {
        const QString text = QStringLiteral("%1, entry %2 \"%3\": %4").arg(list).arg(position + 1).arg(name, why);
        qDebug().noquote() << "Left out of the catalogue:" << text;
        const std::lock_guard lock(m_mutex);
        m_skipped.append(text);
    }

    tbb::enumerable_thread_specific<Scratch> m_scratch;
    std::mutex m_mutex;
    QStringList m_skipped;
};

}  // namespace

std::optional<STLCatalogue> parseCatalogue(const char* data, std::size_t length, QStringList* skipped) {
    try {
        simdjson::dom::parser parser;
        simdjson::dom::element root;
        if (const auto error = parser.parse(data, length).get(root)) {
            qDebug() << "simdjson parse error:" << simdjson::error_message(error);
            return std::nullopt;
        }
        STLCatalogue catalogue;
        if (!root.is_object()) return catalogue;
        Reader reader;
        ForEachList(catalogue, [&](const char* name, auto& list) {
            simdjson::dom::array array;
            if (!root[name].get_array().get(array)) reader.ReadList(name, array, list);
        });
        if (skipped) *skipped = reader.Skipped();
        return catalogue;
    } catch (const std::exception& error) {
        qDebug() << "simdjson parse exception:" << error.what();
        return std::nullopt;
    }
}

}  // namespace ssc::stlapi::simdjson_parser
