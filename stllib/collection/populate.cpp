/*
 * Fills a library collection from a catalogue, replacing what it held. Most records are converted
 * one to one and in parallel, while extrusions and sleeves are taken one by one, so that repeated
 * ids can be dropped and the records sorted into those for implants and those for pins. Sleeve
 * models and pin models are not read from the catalogue but derived from the sleeves and pins. The
 * indexes are not touched here.
 */
#include <unordered_set>

#include "stllib/collection/ParallelFor.h"
#include "stllib/collection/STLLibraryCollection.h"
#include "stllib/collection/convert.h"

namespace stllib::impl {

namespace api = ssc::stlapi;

namespace {

// The output gets its full size first, so that each call writes only its own slot and the order of
// the input is kept. `convert` may run on several threads at once and must not change shared
// state.
template <class Record, class In, class F>
void ConvertAll(const QList<In>& in, std::vector<Record>& out, F&& convert) {
    out.clear();
    out.resize(static_cast<std::size_t>(in.size()));
    ParallelFor(out.size(), [&](std::size_t i) { out[i] = convert(in.at(static_cast<int>(i))); });
}

/// A manufacturer's sleeves of one kind make one sleeve model, told from real ids by bit 62.
quint64 SleeveModelId(const api::STLSleeve& sleeve) {
    // Twice the manufacturer's id leaves the lowest bit free for the kind: 21 and type 1 give 2^62
    // + 43. This holds as long as the doubled id stays below bit 62. convertBack.cpp reverses it,
    // so both must change together.
    return (quint64(1) << 62) + 2 * static_cast<quint64>(sleeve.pId) + static_cast<quint64>(sleeve.type & 1);
}

/// Whether a record may come in: each id once, those without an id always.
class Once {
public:
    // Asking also records the id, so ask once per record. The ids 5, 0, 5, 0 give yes, yes, no,
    // yes.
    bool operator()(api::Id id) { return id == 0 || m_seen.insert(id).second; }

private:
    std::unordered_set<api::Id> m_seen;
};

template <class Model, class Item>
void LinkModels(std::vector<Model>& models, const std::vector<Item>& items, std::vector<std::int64_t> Model::*ids) {
    std::unordered_map<quint64, std::vector<std::int64_t>> byModel;
    for (const Item& item : items) byModel[item.pId].push_back(static_cast<std::int64_t>(item.id));
    for (Model& model : models) {
        const auto found = byModel.find(model.id);
        // Copied rather than moved, as two models with the same id both get the list. A model
        // without items keeps what it had.
        if (found != byModel.end()) model.*ids = found->second;
    }
}

void AddSleeves(STLLibraryCollection& out, const api::STLCatalogue& in, const QHash<api::Id, QString>& names) {
    Once isNew;
    std::unordered_set<quint64> models;
    for (const api::STLSleeve& record : in.sleeves) {
        if (!isNew(record.id)) continue;
        STLSleeve sleeve = TypeConverter::convertSleeve(record);
        sleeve.pId = SleeveModelId(record);
        // The first sleeve of each group creates the model and lends it its JSON data.
        if (models.insert(sleeve.pId).second) {
            STLBaseData model;
            model.id = sleeve.pId;
            model.name = names.value(record.pId, sleeve.manufacturerName);
            model.jsonData = sleeve.jsonData;
            model.pId = static_cast<quint64>(record.pId);
            (record.type != 0 ? out.implantSleeveModels : out.pinSleeveModels).push_back(model);
        }
        out.sleeves.push_back(std::move(sleeve));
    }
}

}  // namespace

void TypeConverter::populateLibraryFromCatalogue(STLLibraryCollection& out, const api::STLCatalogue& in) {
    ConvertAll(in.manufacturers, out.manufacturers, convertManufacturer);
    ConvertAll(in.implantModels, out.implantModels, convertImplantModel);
    ConvertAll(in.implants, out.implants, convertImplant);
    ConvertAll(in.abutmentModels, out.abutmentModels, convertAbutmentModel);
    ConvertAll(in.abutments, out.abutments, convertAbutment);
    ConvertAll(in.scanAbuts, out.scanAbutments, convertScanAbutment);
    ConvertAll(in.secAbuts, out.secondaryAbutments, convertSecondaryAbutment);
    ConvertAll(in.secScanAbuts, out.secondaryScanAbutments, convertSecondaryScanAbutment);
    ConvertAll(in.pins, out.pins, convertPin);

    QHash<api::Id, QString> names;
    for (const auto& manufacturer : in.manufacturers) names[manufacturer.id] = manufacturer.name;

    out.implantExtrusions.clear();
    out.pinExtrusions.clear();
    // Shared by both kinds, so an implant extrusion and a pin extrusion with the same id can't
    // both come in; the first one stays.
    Once isNew;
    for (const api::STLExtrusion& extrusion : in.extrusions)
        if (isNew(extrusion.id))
            (extrusion.modelType != 0 ? out.implantExtrusions : out.pinExtrusions)
                .push_back(convertExtrusion(extrusion));

    // AddSleeves only appends, so old content has to go first.
    out.sleeves.clear();
    out.implantSleeveModels.clear();
    out.pinSleeveModels.clear();
    AddSleeves(out, in, names);

    out.pinModels.clear();
    std::unordered_set<quint64> pinModels;
    // A pin's parent serves as both the model's id and its manufacturer: pins with parents 5, 5
    // and 8 give the models 5 and 8.
    for (const STLPin& pin : out.pins) {
        if (!pinModels.insert(pin.pId).second) continue;
        STLPinModel model;
        model.id = model.pId = pin.pId;
        model.name = names.value(static_cast<api::Id>(pin.pId), QStringLiteral("Pins"));
        out.pinModels.push_back(model);
    }
    // Needs the models and their parts already converted.
    LinkModels(out.implantModels, out.implants, &STLImplantModel::implantIds);
    LinkModels(out.abutmentModels, out.abutments, &STLAbutmentModel::abutmentIds);
}

}  // namespace stllib::impl
